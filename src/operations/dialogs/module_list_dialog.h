// Lets the user choose one of several plug-ins.
#pragma once

#include "base/containers/list_of.h"
#include "interfaces/plugins/filter.h"
#include "interfaces/plugins/plug_in_module.h"
#include "operations/dialogs/operation_dialog.h"
#include "platform/com/interface_ptr.h"

struct tModuleSelectorEntry {
  CInterfacePtr<IPlugInModule> module;
  CLSID id{};
  /// For one of a filter's formats: its number, and its name, which is shown instead of the plug-in's.
  int32_t format = kNoFormat;
  CXString name{};
};

/// From any thread. An empty list and a cancel report `Error::kUserCancel`. With nobody to ask it succeeds and leaves
/// `*chosen`. `title` may be null.
bool showModuleListDialog(const CListOf<tModuleSelectorEntry>& modules, tModuleSelectorEntry* chosen,
                          const CXString* title = nullptr, bool alwaysAsk = false);

class CSelectAssetConverterDlog final : public OperationDialog {
 public:
  CSelectAssetConverterDlog(const CListOf<tModuleSelectorEntry>& modules, tModuleSelectorEntry* chosen,
                            const CXString* title);
  bool InitDialog() override;
  void EnableButtons() override;
  void ExitDialog(bool ok) override;

 private:
  const CListOf<tModuleSelectorEntry>& modules_;
  tModuleSelectorEntry* const chosen_;
  CUI_Listview* list_ = nullptr;
};
