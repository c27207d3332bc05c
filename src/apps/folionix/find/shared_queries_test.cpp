// What a user does to queries that all users share.
#include <deque>

#include "apps/folionix/find/find_window.h"
#include "apps/folionix/find/query_dialogs.h"
#include "apps/folionix/find/window_test_support.h"
#include "base/error/error.h"
#include "framework/text/text_field.h"
#include "tests/support/gui_input.h"
#include "tests/support/test_resources.h"
#include "ui/list/list_control.h"

namespace {

using namespace finding;

class SharedQueries : public WindowOnCatalog {
 protected:
  using Step = std::function<void(CUI_Dialog&)>;

  void SetUp() override {
    catalog.addRecord("photo");
    open();
    find = window->ShowFindWindow(LayoutKind::kRecords);
    settleEvents();
    ASSERT_TRUE(saved().save("Team picks", {"old", true}, true));
  }

  SavedQueries saved() const { return {window->GetSession(), LayoutKind::kRecords}; }

  /// Each step is for the dialog that follows the one before.
  void answer(std::deque<Step> steps) {
    if (steps.empty()) return;
    const Step step = steps.front();
    steps.pop_front();
    user_.emplace_back([this, step, steps = std::move(steps)](CUI_Dialog& dialog) {
      answer(steps);
      step(dialog);
    });
  }

  void changeTeamPicks(const CXString& text, std::deque<Step> steps) {
    find->LoadQuery({"Team picks"});
    find->GetComplexField().SetText_Unicode(text);
    answer(std::move(steps));
    find->SaveQuery();
  }

  CFindWindow* find = nullptr;

 private:
  std::deque<WhenDialogShows> user_;
};

const auto pressReturn = [](CUI_Dialog&) { pressKey("Return"); };

TEST_F(SharedQueries, StaySharedUnlessTheUserSaysOtherwise) {
  changeTeamPicks("new", {pressReturn, pressReturn});
  EXPECT_EQ(saved().load({"Team picks"}), (QueryText{"new", true}));
  EXPECT_TRUE(saved().isShared("Team picks"));

  const auto dontShare = [](CUI_Dialog& dialog) {
    dialog.SetCheckValue(6, kCheckOff);
    pressKey("Return");
  };
  changeTeamPicks("mine", {dontShare, pressReturn});
  EXPECT_EQ(saved().load({"Team picks"}), (QueryText{"new", true}));
  changeTeamPicks("mine", {dontShare, [](CUI_Dialog& question) { question.EndDialog(1); }});
  EXPECT_EQ(saved().load({"Team picks"}), (QueryText{"mine", true}));
  EXPECT_FALSE(saved().isShared("Team picks"));
}

TEST_F(SharedQueries, AreNotReplacedByReturnWhenAnotherOneGetsTheirName) {
  const auto typeName = [](CUI_Dialog& dialog) {
    dialog.SetItemText(5, "Team picks");
    dialog.SetCheckValue(6, kCheckOn);
    pressKey("Return");
  };
  find->SetComplexView(true);
  find->GetComplexField().SetText_Unicode("other");
  for (int attempt = 0; attempt < 2; ++attempt) {
    answer({typeName, pressReturn});
    find->SaveQuery();
    EXPECT_EQ(saved().load({"Team picks"}), (QueryText{"old", true}));
  }
  answer({typeName, [](CUI_Dialog& question) { question.EndDialog(1); }});
  find->SaveQuery();
  EXPECT_EQ(saved().load({"Team picks"}), (QueryText{"other", true}));
}

TEST_F(SharedQueries, AreNotReplacedByReturnWhenSomebodyElseHasChangedThem) {
  find->LoadQuery({"Team picks"});
  ASSERT_TRUE(saved().save("Team picks", {"of others", true}, true));
  find->GetComplexField().SetText_Unicode("mine");
  answer({pressReturn, pressReturn});
  find->SaveQuery();
  EXPECT_EQ(saved().load({"Team picks"}), (QueryText{"of others", true}));
}

TEST_F(SharedQueries, AreMarkedAndNotDeletedByADoubleClick) {
  ASSERT_TRUE(saved().save("Mine", {"x", true}, false));
  const auto doubleClickLast = [](CUI_Dialog& dialog) {
    CUI_Listview& list = *dialog.GetItemPane<CUI_ListControl>(4)->GetListview();
    CXString own;
    CXString shared;
    list.GetItemText(0, own);
    list.GetItemText(1, shared);
    EXPECT_EQ(own, "Mine");
    EXPECT_EQ(shared, "Team picks (shared)");
    list.SelectOne(1);
    list.BroadcastMessage(ZT_Message(&list, kMessageType_ListClick, 0));
  };
  answer({doubleClickLast, pressReturn});
  RunChooseQueryDialog(QueryChoice::kDelete, window, saved());
  EXPECT_EQ(saved().names().size(), 2u);
  answer({doubleClickLast, [](CUI_Dialog& question) { question.EndDialog(1); }});
  RunChooseQueryDialog(QueryChoice::kDelete, window, saved());
  EXPECT_EQ(saved().names(), std::vector<CXString>{"Mine"});

  // Somebody else's change: the name now means another one.
  ASSERT_TRUE(saved().save("Team picks", {"own", true}, false));
  const ErrorSilencer silence;
  EXPECT_FALSE(saved().remove("Team picks", true));
  EXPECT_TRUE(saved().load({"Team picks"}));
}

}  // namespace
