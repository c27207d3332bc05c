#include "apps/folionix/find/query_dialogs.h"

#include "apps/folionix/find/texts.h"
#include "base/resources/module_resources.h"
#include "framework/text/text_field.h"
#include "framework/windows/window.h"
#include "ui/dialogs/dialog.h"
#include "ui/list/list_control.h"

namespace {

using finding::SavedQueries;

class CSaveQueryDialog final : public CUI_Dialog {
 public:
  CSaveQueryDialog(ZT_Window* owner, const SavedQueries& queries, CXString& name, bool& shared)
      : CUI_Dialog(nullptr, "Dlg SaveQuery", &GetModuleRsrcFile()->module, nullptr, owner),
        queries_(queries),
        name_(name),
        shared_(shared) {}

  bool InitDialog() override {
    SetHelpID(u"d_QuerySave");
    SetItemText(kNameField, name_);
    const bool onlyShared = queries_.mayCreateShared() && !queries_.mayManageOwn();
    SetCheckValue(kSharedBox, onlyShared ? kCheckOn : kCheckOff);
    EnableItem(kSharedBox, queries_.mayCreateShared() && !onlyShared);
    return true;
  }
  void OnDialogShow() override { GetItemPane<ZT_TextField_SingleLine>(kNameField)->SelectAll(); }
  void EnableButtons() override { EnableItem(kDialogOK, !GetItemText(kNameField).trimmed().isEmpty()); }
  void ExitDialog(bool ok) override {
    if (!ok) return;
    name_ = GetItemText(kNameField).trimmed();
    shared_ = GetCheckValue(kSharedBox) == kCheckOn;
  }

 private:
  enum Item { kNameField = 5, kSharedBox = 6 };

  const SavedQueries& queries_;
  CXString& name_;
  bool& shared_;
};

class CChooseQueryDialog final : public CUI_Dialog {
 public:
  CChooseQueryDialog(QueryChoice mode, ZT_Window* owner, const SavedQueries& queries, CXString* chosen)
      : CUI_Dialog(nullptr, "Dlg ChooseQuery", &GetModuleRsrcFile()->module, nullptr, owner),
        queries_(queries),
        names_(queries.deletableNames()),
        mode_(mode),
        chosen_(chosen) {}

  bool InitDialog() override {
    SetHelpID(u"d_QueryDel");
    if (mode_ == QueryChoice::kDelete) {
      GetWindow()->SetTitle_Unicode(moduleString(finding::Text::kDeleteQueriesTitle));
      SetItemText(kDialogOK, moduleString(finding::Text::kDelete));
    } else {
      List().SetSingleSelect();
    }
    List().SetNonVirtual();
    List().SetSorted(false);
    List().AddListener(this);
    for (const CXString& name : names_) List().InsertTextItem(name, List().GetItemCount());
    return true;
  }
  void ListenForMessage(ZT_Message& message) override {
    if (message.GetType() == kMessageType_ListClick && List().CountSelected() > 0) return EndDialog(kDialogOK);
    CUI_Dialog::ListenForMessage(message);
  }
  void EnableButtons() override { EnableItem(kDialogOK, List().CountSelected() > 0); }
  void ExitDialog(bool ok) override {
    for (int32_t index = 0; ok && index < std::ssize(names_); ++index) {
      if (!List().IsSelected(index)) continue;
      if (mode_ == QueryChoice::kDelete) {
        queries_.remove(names_[index]);
      } else {
        *chosen_ = names_[index];
      }
    }
  }

 private:
  static constexpr int32_t kList = 4;

  CUI_Listview& List() { return *GetItemPane<CUI_ListControl>(kList)->GetListview(); }

  const SavedQueries& queries_;
  const std::vector<CXString> names_;
  const QueryChoice mode_;
  CXString* const chosen_;
};

}  // namespace

bool RunSaveQueryDialog(ZT_Window* owner, const SavedQueries& queries, CXString* name, bool* shared) {
  return CSaveQueryDialog(owner, queries, *name, *shared).DoModalDialog() == kDialogOK;
}

bool RunChooseQueryDialog(QueryChoice mode, ZT_Window* owner, const SavedQueries& queries, CXString* name) {
  return CChooseQueryDialog(mode, owner, queries, name).DoModalDialog() == kDialogOK;
}
