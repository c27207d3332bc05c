#include "apps/folionix/shell/write_access.h"

#include "apps/folionix/shell/catalog_files.h"
#include "base/error/error.h"
#include "base/error/error_codes.h"
#include "interfaces/users/permission_names.h"
#include "model/catalog/catalog_collection.h"
#include "model/session/pictara_session.h"
#include "tests/support/gui.h"
#include "tests/support/started_model.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_resources.h"

namespace {

TEST(WriteAccess, ALockedCatalogAsksForItsPasswordUntilItIsGiven) {
  const StartedModel model;
  const TestCatalog file;
  file->setWriteAccessPassword("sesame");
  file->closeCatalog();
  TestProgram program;
  const auto records = shell::openCatalogFile(file.path());
  ASSERT_TRUE(records);
  ICatalog* catalog = records->peekICatalog();
  CRefPtr<CPictaraSession> session;
  ASSERT_TRUE(records->getPictaraSession(session.out()));
  const auto takesRecords = [&] { return shell::allowsNow(session, catalog, permission::kCreateRecords); };
  EXPECT_TRUE(shell::isEditable(session, catalog) && !takesRecords());

  {
    const ErrorKeeper keep;
    const WhenDialogShows user([](CUI_Dialog& dialog) { clickItem(dialog, kDialogCancel); });
    EXPECT_FALSE(shell::unlockForEditing(catalog));
    EXPECT_TRUE(isPendingError(Error::kUserCancel));
    uerResetError_func();
  }
  constexpr int32_t kPassword = 11;
  const WhenDialogShows user([](CUI_Dialog& dialog) {
    dialog.SetItemText(kPassword, "sesame");
    dialog.EnableButtons();
    clickItem(dialog, kDialogOK);
  });
  EXPECT_TRUE(shell::unlockForEditing(catalog));
  EXPECT_TRUE(takesRecords());
}

}  // namespace
