#include <gtest/gtest.h>

#include "operations/dialogs/delete_records_dialog.h"
#include "operations/dialogs/export_format_dialog.h"
#include "operations/dialogs/version_comment_dialog.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"

namespace {

class OperationDialogs : public GuiTest {
 protected:
  static int32_t confirm(CUI_Dialog&& dialog) {
    const WhenDialogShows user([](CUI_Dialog& shown) { shown.EndDialog(kDialogOK); });
    return dialog.DoModalDialog();
  }
};

TEST_F(OperationDialogs, OfferWhatTheCallerProposes) {
  bool utf8 = true;
  EXPECT_EQ(confirm(CExportFormatDialog(&utf8)), kDialogOK);
  EXPECT_TRUE(utf8);

  CheckInNote note{.user = "ann", .keepCheckedOut = true};
  bool sameForAll = true;
  EXPECT_EQ(confirm(CVersionCommentDlg("a.jpg", &note, &sameForAll)), kDialogOK);
  EXPECT_TRUE(note.keepCheckedOut && !sameForAll);

  const std::vector<CDeleteRecordsDlg::Row> records = {{"a.jpg", "Photos"}};
  EXPECT_EQ(confirm(CDeleteRecordsDlg(records)), kDialogOK);
  const WhenDialogShows hastyUser([](CUI_Dialog&) { pressKey("Return"); });
  EXPECT_EQ(CDeleteRecordsDlg(records).DoModalDialog(), kDialogCancel);
}

}  // namespace
