/*
 * Picks one store from several candidates, by a modal list if somebody can be asked. The dialog
 * only yields a row number, which ChooseAssetStore uses as an index into the candidates. It shows
 * the dialog on the main thread, and falls back on the first candidate where there is no one to
 * ask.
 */
#include "access/assets/stores/store_chooser.h"

#include "access/assets/common/asset_error.h"
#include "access/assets/common/modules.h"
#include "base/language/language.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/system/desktop.h"
#include "base/thread/main_thread.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/modal_dialog.h"
#include "ui/list/list_control.h"
#include "ui/list/list_view.h"

namespace assets {
namespace {

class CSelectAssetStoreDlog final : public CUI_Dialog {
 public:
  explicit CSelectAssetStoreDlog(const StoreList& candidates)
      : CUI_Dialog(nullptr, "Dlg ChooseAssetStore", &GetModuleRsrcFile()->module), candidates_(candidates) {}

  // Valid only after InitDialog has set the list.
  int32_t selected() const { return list_->GetTheOnlySelectedItem(); }

  bool InitDialog() override {
    auto* control = GetItemPane<CUI_ListControl>(kStoreList);
    if (!control) return false;
    list_ = control->GetListview();
    list_->SetNonVirtual();
    list_->SetSingleSelect();
    for (const auto& store : candidates_) {
      CXString name;
      store.as<IPlugInModule>()->GetName(uiuGetModuleDefaultLanguage(), &name);
      // Appending keeps the rows in the order of the candidates, so a row number is also the index
      // of its store.
      list_->InsertTextItem(name, list_->GetItemCount());
    }
    FocusItem(kStoreList);
    return true;
  }

  void EnableButtons() override { EnableItem(kDialogOK, selected() != kNoItem); }

  void ListenForMessage(ZT_Message& message) override {
    // At once, since Return may arrive within the same step of the modal loop.
    if (message.GetType() == kMessageType_Selection) EnableButtons();
    const int32_t item = clickedItem(message);
    if (item == kHelpButton) {
      CApplicationMgr().ShowHelp(u"d_selAStore");
    } else if (item != kDialogOK || selected() != kNoItem) {
      CUI_Dialog::ListenForMessage(message);
    }
  }

 private:
  enum Item : int32_t { kHelpButton = 3, kStoreList = 4 };

  // Refers to the caller's list, which must outlive the dialog.
  const StoreList& candidates_;
  CUI_Listview* list_ = nullptr;
};

}  // namespace

HRESULT ChooseAssetStore(const StoreList& candidates, CInterfacePtr<IAssetStore>& chosen) {
  if (candidates.empty()) return fail(AssetError::kNoAssetStore);
  int32_t index = 0;
  const auto ask = [&] {
    // True with the index still at 0 means the first candidate; false is kept for a user who
    // cancels.
    if (!CUI_Dialog::CanAskUser()) return true;
    CSelectAssetStoreDlog dialog(candidates);
    if (dialog.DoModalDialog() != kDialogOK) return false;
    index = dialog.selected();
    return true;
  };
  // A single candidate needs no question. Off the main thread, a product without a user interface
  // takes the first, and otherwise the question is passed to the main thread, where it writes to
  // the index of this call.
  if (candidates.size() > 1 && !(isMainThread() ? ask() : !updGetProductHasUI() || callInMainThread(ask))) {
    return cancelled();
  }
  chosen = candidates[index];
  return S_OK;
}

}  // namespace assets
