// Asks whether the original assets are to be used, or the results of an asset action. The choice is remembered.
#pragma once

#include "operations/dialogs/operation_dialog.h"

class CPictaraSession;
struct IAssetTagSuperCollection;

class CUseAssetActionDialog final : public OperationDialog {
 public:
  /// From any thread. Without a `selection` no actions are offered. The results change only with `kDialogOK`.
  static int32_t DoUseAssetActionDialog(const CXString& title, CPictaraSession* session,
                                        IAssetTagSuperCollection* selection, bool* useOriginal, CXString* actionName);

  CUseAssetActionDialog(const CXString& title, CPictaraSession* session, IAssetTagSuperCollection* selection,
                        bool* useOriginal, CXString* actionName);
  bool InitDialog() override;
  void EnableButtons() override;
  void ExitDialog(bool ok) override;

 private:
  CPictaraSession* const session_;
  IAssetTagSuperCollection* const selection_;
  bool* const useOriginal_;
  CXString* const actionName_;
  bool hasActions_ = false;
};
