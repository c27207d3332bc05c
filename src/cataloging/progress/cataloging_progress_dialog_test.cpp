#include "cataloging/progress/cataloging_progress_dialog.h"

#include "cataloging/progress/cataloging_progress.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"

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
  clickItem(*dialog, kDialogCancel);
  settleEvents();
  EXPECT_TRUE(progress.getCanceled());
  dialog->setCatalogingProgress(nullptr);
  CCatalogingProgressDialog::DoIdle();
}

TEST(RemainingTime, IsRoundedUpAndCoarserWhenLong) {
  EXPECT_EQ(remainingTimeText(42), u"45 seconds");
  EXPECT_EQ(remainingTimeText(65), u"1 minute, 5 seconds");
  EXPECT_EQ(remainingTimeText(3725), u"1 hour, 2 minutes");
  EXPECT_EQ(remainingTimeText(7322), u"2 hours, 2 minutes");
}

}  // namespace
