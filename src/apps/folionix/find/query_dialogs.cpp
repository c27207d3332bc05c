#include "apps/folionix/find/query_dialogs.h"

#include <algorithm>

#include "apps/folionix/find/texts.h"
#include "base/resources/module_resources.h"
#include "framework/text/text_field.h"
#include "framework/windows/window.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/generic_dialogs.h"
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
    const bool staysShared = queries_.mayCreateShared() && queries_.isShared(name_);
    SetCheckValue(kSharedBox, onlyShared || staysShared ? kCheckOn : kCheckOff);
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
        mode_(mode),
        chosen_(chosen) {
    for (const CXString& name : queries.deletableNames()) listed_.push_back({name, queries.isShared(name)});
  }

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
    for (const Listed& query : listed_) {
      const CXString shared = moduleString(finding::Text::kSharedQuery);
      List().InsertTextItem(query.shared ? CXString::formatted(shared, query.name) : query.name, List().GetItemCount());
    }
    return true;
  }
  void ListenForMessage(ZT_Message& message) override {
    if (message.GetType() == kMessageType_ListClick && List().CountSelected() > 0) return EndDialog(kDialogOK);
    CUI_Dialog::ListenForMessage(message);
  }
  void EnableButtons() override { EnableItem(kDialogOK, List().CountSelected() > 0); }
  void ExitDialog(bool ok) override {
    std::vector<Listed> selected;
    for (int32_t index = 0; ok && index < std::ssize(listed_); ++index) {
      if (List().IsSelected(index)) selected.push_back(listed_[index]);
    }
    if (selected.empty()) return;
    if (mode_ == QueryChoice::kLoad) {
      *chosen_ = selected.front().name;
    } else if (confirmDeleting(selected)) {
      for (const Listed& query : selected) queries_.remove(query.name, query.shared);
    }
  }

 private:
  struct Listed {
    CXString name;
    bool shared;
  };

  static constexpr int32_t kList = 4;

  static bool confirmDeleting(const std::vector<Listed>& queries) {
    using finding::Text;
    const CXString deletion = moduleString(Text::kDelete);
    CXString question =
        queries.size() == 1
            ? CXString::formatted(moduleString(Text::kAskDeleteQuery), queries.front().name)
            : CXString::formatted(moduleString(Text::kAskDeleteQueries), static_cast<int32_t>(queries.size()));
    if (std::ranges::any_of(queries, &Listed::shared)) question += " " + moduleString(Text::kAskDeleteShared);
    return dlgShowDialog2(kDlgIconWarning, question, &deletion, kDlgCancel, {}, {}, kDlgCancel) == &deletion;
  }

  CUI_Listview& List() { return *GetItemPane<CUI_ListControl>(kList)->GetListview(); }

  const SavedQueries& queries_;
  std::vector<Listed> listed_;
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
