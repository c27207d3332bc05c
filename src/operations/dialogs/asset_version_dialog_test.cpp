#include "operations/dialogs/asset_version_dialog.h"

#include <gmock/gmock.h>

#include "tests/support/gui.h"
#include "tests/support/started_model.h"
#include "tests/support/test_resources.h"
#include "tests/support/versioned_asset.h"
#include "ui/list/list_control.h"
#include "ui/list/list_view.h"

namespace {

using testing::ElementsAre;

enum Item : int32_t {
  kDelete = 4,
  kEdit = 5,
  kDeleteAll = 6,
  kRollBack = 7,
  kList = 11,
  kNewComment = 12,
  kComment = 16
};

class VersionDialog : public GuiTest {
 protected:
  VersionDialog() {
    asset->versions = {{1, u"first"}, {2, u"second"}, {5, u"third"}};
    EXPECT_TRUE(model.session->getDefaultAppEnvByCatalogName({}, &record.env));
  }

  void run(VersionPurpose purpose, const std::function<void()>& steps) {
    const WhenDialogShows user([&](CUI_Dialog& shown) {
      steps();
      shown.EndDialog(kDialogOK);
    });
    CAssetVersionDlg shown(record, {purpose, true, true, u"ann"}, &outcome);
    dialog = &shown;
    EXPECT_EQ(shown.DoModalDialog(), kDialogOK);
  }

  void select(std::initializer_list<int32_t> rows) {
    CUI_Listview* list = dialog->GetItemPane<CUI_ListControl>(kList)->GetListview();
    list->DeselectAll();
    for (const int32_t row : rows) list->SetSelectItem(row, true);
    list->BroadcastSelectionChanged();
    dialog->EnableButtons();
  }

  /// `answer` runs in each dialog that the button opens.
  void press(int32_t item, const std::function<void(CUI_Dialog&)>& answer = {}) {
    gui::Timer user([&] {
      CUI_Dialog* front = frontDialog();
      if (front != dialog && front->GetWindow()->IsVisible()) answer(*front);
    });
    user.start(std::chrono::milliseconds(20));
    ZT_Message message(nullptr, kMessageType_Control, item);
    dialog->ListenForMessage(message);
  }

  static void agree(CUI_Dialog& question) { clickItem(question, 2); }
  static void refuse(CUI_Dialog& question) { clickItem(question, 1); }

  std::vector<int32_t> numbers() const {
    std::vector<int32_t> all;
    for (const auto& version : asset->versions) all.push_back(version.number);
    return all;
  }

  StartedModel model;
  const CInterfacePtr<VersionedAsset> asset = makeObject<VersionedAsset>();
  SelectedRecord record{.asset = asset};
  CAssetVersionDlg::Outcome outcome;
  CAssetVersionDlg* dialog = nullptr;
};

TEST_F(VersionDialog, AnswersTheChosenVersion) {
  run(VersionPurpose::kGet, [] {});
  EXPECT_EQ(outcome.selectedVersion, 5);
  run(VersionPurpose::kDelete, [this] { select({1}); });
  EXPECT_EQ(outcome.selectedVersion, 2);
  outcome = {};
  run(VersionPurpose::kDelete, [this] {
    select({1});
    press(kDeleteAll);
  });
  EXPECT_EQ(outcome.selectedVersion, kCurrentVersion);
}

TEST_F(VersionDialog, EditsACommentAndRollsBack) {
  run(VersionPurpose::kHistory, [this] {
    select({0});
    EXPECT_FALSE(dialog->GetItemPane(kRollBack)->IsEnabled());
    select({2});
    EXPECT_EQ(dialog->GetItemText(kComment), u"first");
    press(kEdit, [](CUI_Dialog& editor) {
      // The dialog may still be there at the timer's next turn.
      const CXString text = editor.GetItemText(kNewComment);
      if (text == u"first") editor.SetItemText(kNewComment, text + u" draft");
      clickItem(editor, kDialogOK);
    });
    EXPECT_EQ(asset->versions[0].comment, u"first draft");
    EXPECT_EQ(asset->inUse, kCurrentVersion);
    EXPECT_FALSE(outcome.didModifySomeVersion);
    press(kRollBack, agree);
    select({0});
    EXPECT_EQ(dialog->GetItemText(kComment), u"ann");
  });
  EXPECT_THAT(numbers(), ElementsAre(1, 2, 5, 6));
  EXPECT_TRUE(outcome.didModifySomeVersion && !outcome.didDeleteAllVersions);
}

TEST_F(VersionDialog, DeletesOnlyWhatTheUserConfirms) {
  run(VersionPurpose::kHistory, [this] {
    select({0, 2});
    press(kDelete, refuse);
    EXPECT_FALSE(outcome.didModifySomeVersion);
    select({0, 2});
    press(kDelete, agree);
    EXPECT_THAT(numbers(), ElementsAre(2));
    EXPECT_FALSE(outcome.didDeleteAllVersions);
    press(kDelete, agree);
  });
  EXPECT_TRUE(asset->versions.empty() && outcome.didDeleteAllVersions);
}

}  // namespace
