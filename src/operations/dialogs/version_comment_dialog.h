// The dialog for the comment of a version. `ask` may be called from any thread.
#pragma once

#include "operations/dialogs/operation_dialog.h"
#include "operations/selection/versions.h"

/// Changes nothing after a cancel.
class CVersionCommentDlg final : public OperationDialog {
 public:
  /// Without `sameForAll` the version exists already, and the choices of a check-in are disabled.
  static bool ask(const CXString& assetName, CheckInNote* note, bool* sameForAll);

  CVersionCommentDlg(const CXString& assetName, CheckInNote* note, bool* sameForAll);
  void ExitDialog(bool ok) override;

 private:
  CheckInNote* const note_;
  bool* const sameForAll_;
};
