#include "cataloging/progress/cataloging_progress_dialog.h"

#include <thread>

#include "cataloging/progress/cataloging_progress.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

using CatalogingProgressDialog = GuiTest;

TEST_F(CatalogingProgressDialog, ShowsWhatIsPushedAndCancels) {
  constexpr int32_t kTotalItem = 5;
  constexpr int32_t kAddedItem = 7;
  auto* dialog = CCatalogingProgressDialog::create(nullptr, nullptr, true);
  ASSERT_TRUE(dialog);
  CCatalogingProgress progress(nullptr, nullptr, nullptr, true, dialog);
  dialog->setCatalogingProgress(&progress);
  progress.setTotalCount(2);
  for (const auto method : {kAssetAdded, kAssetFailed}) {
    progress.startCatalogingAsset(u"name");
    progress.endCatalogingAsset(method);
  }
  EXPECT_EQ(dialog->GetItemText(kTotalItem), u"2");
  EXPECT_EQ(dialog->GetItemText(kAddedItem), u"1");

  EXPECT_FALSE(ZT_Desktop::Instance()->ModalWindowOpen());
  settleEvents();
  EXPECT_FALSE(dialog->GetWindow()->GetWindowProperty().GetShellStyle().closeBox);
  clickCloseBox(*dialog->GetWindow()->GetShell());
  settleEvents();
  EXPECT_FALSE(progress.getCanceled());
  clickItem(*dialog, kDialogCancel);
  settleEvents();
  EXPECT_TRUE(progress.getCanceled());
  dialog->setCatalogingProgress(nullptr);
  CCatalogingProgressDialog::DoIdle();
}

TEST_F(CatalogingProgressDialog, FoldsUpBySectionsAndStretchesTheFieldValues) {
  enum Item : int32_t { kTime = 4, kFieldValues = 13, kCounts = 15, kDetails = 16 };
  for (const bool counting : {true, false}) {
    auto* dialog = CCatalogingProgressDialog::create(nullptr, nullptr, counting);
    ASSERT_TRUE(dialog);
    ZT_Window* window = dialog->GetWindow();
    const ZT_Size whole = window->GetSize();
    const auto dragTo = [&](int32_t height) {
      window->SetSize(ZT_Size(whole.Width() + 50, height));
      dialog->pumpMessages();
      EXPECT_EQ(window->GetSize().Width(), whole.Width());
      return window->GetSize().Height();
    };
    const auto topOf = [&](Item id) {
      tDialogItemRec* item = nullptr;
      return dialog->GetItemByID(id, &item) ? item->y : -1;
    };
    const int32_t valuesHeight = dialog->GetItemPane(kFieldValues)->Height();
    EXPECT_EQ(dragTo(1), topOf(counting ? kTime : kCounts));
    EXPECT_LE(dialog->GetItemPane(kDialogCancel)->GetPortBoundsRect().bottom(), window->GetSize().Height());
    EXPECT_EQ(dragTo(topOf(kCounts) + 2), topOf(kCounts));
    EXPECT_EQ(dragTo(topOf(kDetails) + 10), topOf(kDetails));
    EXPECT_EQ(dragTo(whole.Height() + 40), whole.Height() + 40);
    EXPECT_EQ(dialog->GetItemPane(kFieldValues)->Height(), valuesHeight + 40);
    EXPECT_TRUE(window->GetWindowProperty().GetShellStyle().minimizeBox);
    CCatalogingProgressDialog::deleteThis(dialog);
  }
}

TEST_F(CatalogingProgressDialog, AppearsBehindAQuestion) {
  auto* dialog = CCatalogingProgressDialog::create(openWindow("Owner"), nullptr, true);
  ASSERT_TRUE(dialog);
  dialog->SetThread(true);
  const WhenDialogShows user([dialog](CUI_Dialog& question) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    CCatalogingProgressDialog::DoIdle();
    EXPECT_TRUE(dialog->GetWindow()->IsVisible());
    EXPECT_GT(question.GetWindow()->GetFrontOrder(), dialog->GetWindow()->GetFrontOrder());
    clickCloseBox(*question.GetWindow()->GetShell());
  });
  dlgShowDialog(kDlgIconNone, u"Stop that?", kDlgOK);
  CCatalogingProgressDialog::deleteThis(dialog);
}

TEST(RemainingTime, IsRoundedUpAndCoarserWhenLong) {
  EXPECT_EQ(remainingTimeText(42), u"45 seconds");
  EXPECT_EQ(remainingTimeText(65), u"1 minute, 5 seconds");
  EXPECT_EQ(remainingTimeText(3725), u"1 hour, 2 minutes");
  EXPECT_EQ(remainingTimeText(7322), u"2 hours, 2 minutes");
}

}  // namespace
