/*
 * Shows the two dialogs of the copy action: one edits its parameters, the other lists the finished
 * copies and reveals those selected. In the parameters dialog the destination and the catalog
 * settings go into the pack as soon as they are chosen, while the path fields and check boxes are
 * only read when the user confirms. The list dialog addresses the copies by row number, so its
 * rows must stay in the order of the collection.
 */
#include "plugins/stores/native_file/dialogs.h"

#include "plugins/sdk/module/plug_in_dialog.h"
#include "plugins/sdk/processor/parameters.h"
#include "plugins/stores/native_file/native_file_store.h"
#include "ui/list/list_control.h"
#include "ui/list/list_view.h"

namespace native_file {
namespace {

class CFileAssetStoreParametersDlg final : public PlugInDialog {
 public:
  CFileAssetStoreParametersDlg(const CNativeFileStore& action, IParametersDialog* cataloger, IPack* parameters)
      : PlugInDialog("DlgParamsFileAssetStore"), action_(action), cataloger_(cataloger), parameters_(parameters) {}

  // The destination is switched off for typing because it only mirrors the parameters; it changes
  // through the choose button. Without a cataloger both catalog items are hidden, since nothing
  // could carry out or edit that step.
  bool InitDialog() override {
    EnableItem(kDestination, false);
    showDestination();
    SetItemText(kMacPath, pathUnder(kMacPathKey));
    SetItemText(kUnixPath, pathUnder(kUnixPathKey));
    SetCheckValue(kShowList, packs::find<bool>(parameters_, kShowListKey).value_or(false));
    SetCheckValue(kCatalog, packs::find<bool>(parameters_, kCatalogKey).value_or(false));
    ShowHideItem(kCatalog, cataloger_ != nullptr);
    ShowHideItem(kCatalogSettings, cataloger_ != nullptr);
    FocusItem(kChoose);
    return true;
  }

  void EnableButtons() override { EnableItem(kCatalogSettings, isChecked(kCatalog)); }

  void ListenForMessage(ZT_Message& message) override {
    const int32_t item = clickedItem(message);
    if (item == kChoose && action_.chooseDestination(parameters_)) showDestination();
    // Ticking the box for the first time opens the settings at once, as there are none to catalog
    // with. Once some are stored, ticking it again opens nothing, and only the settings button
    // does.
    const bool firstUse = item == kCatalog && isChecked(kCatalog) && !hasCatalogSettings();
    if (firstUse || item == kCatalogSettings) editCatalogSettings();
    CUI_Dialog::ListenForMessage(message);
  }

  void ExitDialog(bool ok) override {
    if (!ok) return;
    storePath(kMacPath, kMacPathKey);
    storePath(kUnixPath, kUnixPathKey);
    packs::put(parameters_, kShowListKey, isChecked(kShowList), kCatalogKey, isChecked(kCatalog));
  }

 private:
  // The dialog's items are addressed by these numbers, so they have to agree with the definition
  // of `DlgParamsFileAssetStore`.
  enum Item : int32_t {
    kChoose = 4,
    kDestination = 5,
    kMacPath = 8,
    kUnixPath = 11,
    kShowList = 12,
    kCatalog = 13,
    kCatalogSettings = 14
  };

  bool isChecked(Item item) { return GetCheckValue(item) == kCheckOn; }

  // Goes through `RefFromParameters`, so that the user sees the place the action would really use,
  // also where the parameters name none and the default applies.
  void showDestination() { SetItemText(kDestination, locationOf(action_.RefFromParameters(parameters_))); }

  // Prefers the text kept for display, then the plain path; where neither is stored the field
  // stays empty.
  CXString pathUnder(FourCC key) const {
    const auto place = packs::findPack(parameters_, key);
    return packs::find<CXString>(place, kDisplayKey)
        .value_or(packs::find<CXString>(place, kPathKey).value_or(CXString()));
  }

  // An unchanged text isn't written back, because the new record holds nothing but a path and
  // would replace whatever else is stored under the key, such as a display text.
  void storePath(Item item, FourCC key) {
    const CXString path = GetItemText(item);
    if (!path.isEmpty() && path != pathUnder(key)) packs::put(parameters_, key, packs::record(kPathKey, path).get());
  }

  bool hasCatalogSettings() const { return packs::count(packs::findPack(parameters_, kCatalogSettingsKey)) > 0; }

  void editCatalogSettings() {
    const auto current = packs::findPack(parameters_, kCatalogSettingsKey);
    // The cataloger fills a pack of its own, which replaces the stored settings only after
    // success; a cancelled edit leaves them as they were.
    const auto edited = newRecordPack();
    if (cataloger_ && SUCCEEDED(cataloger_->EditParameters(current.as<IPackSDK>(), edited.as<IPackSDK>()))) {
      packs::put(parameters_, kCatalogSettingsKey, edited.get());
    }
  }

  const CNativeFileStore& action_;
  IParametersDialog* const cataloger_;
  IPack* const parameters_;
};

class FileListDlg final : public PlugInDialog {
 public:
  explicit FileListDlg(IAssetAccessCollection* copies) : PlugInDialog("DlgFileList"), copies_(copies) {}

  bool InitDialog() override {
    auto* const control = GetItemPane<CUI_ListControl>(kList);
    int32_t count = 0;
    if (!control || FAILED(copies_->GetCount(&count))) return false;
    list_ = control->GetListview();
    list_->SetNonVirtual();
    // Row n must stay copy n, since `ListenForMessage` uses the row number to fetch the copy from
    // the collection. Sorting the rows would reveal the wrong files.
    list_->SetSorted(false);
    list_->DeleteAllItems();
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IAssetAccess> copy;
      CXString name;
      if (FAILED(copies_->GetItem(index, copy.out())) || FAILED(copy->GetName(&name))) return false;
      list_->InsertTextItem(name, index);
    }
    list_->SelectOne(0);
    SetCancelButton(kDialogOK);
    return true;
  }

  void EnableButtons() override { EnableItem(kReveal, list_ && list_->CountSelected() > 0); }

  void ListenForMessage(ZT_Message& message) override {
    if (clickedItem(message) != kReveal) return CUI_Dialog::ListenForMessage(message);
    // Goes through all selected rows, but stops at the first copy that can't be fetched or
    // revealed.
    for (int32_t index = 0; index < list_->GetItemCount(); ++index) {
      CInterfacePtr<IAssetAccess> copy;
      if (list_->IsSelected(index) && (FAILED(copies_->GetItem(index, copy.out())) || FAILED(copy->Reveal()))) return;
    }
  }

 private:
  enum Item : int32_t { kList = 11, kReveal = 20 };

  IAssetAccessCollection* const copies_;
  CUI_Listview* list_ = nullptr;
};

}  // namespace

HRESULT showParameters(const CNativeFileStore& action, IParametersDialog* cataloger, IPackSDK* source,
                       IPackSDK* result) {
  return editParameters<CFileAssetStoreParametersDlg>(source, result, action, cataloger);
}

void showFileList(IAssetAccessCollection* copies) { runModally<FileListDlg>(copies); }

}  // namespace native_file
