/*
 * Checks the password for changes from two sides: by calling the shell functions directly, and by
 * dropping a file on the category tree of a real window. Both tests set the password on a new
 * catalog file, close it and open it again through the shell. WhenDialogShows plays the user, so
 * its handler has to exist before the call that brings up the dialog.
 */
#include "apps/folionix/shell/write_access.h"

#include "apps/folionix/categories/category_test_support.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "base/error/error_codes.h"
#include "interfaces/users/permission_names.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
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
  // The two answers differ on a locked catalog: isEditable counts what the password would allow,
  // allowsNow only the present state.
  EXPECT_TRUE(shell::isEditable(session, catalog) && !takesRecords());

  {
    // The block ends the life of the cancelling handler, so that the one below answers the second
    // dialog. The pending error is reset for the same reason: the second half starts without it.
    const ErrorKeeper keep;
    const WhenDialogShows user([](CUI_Dialog& dialog) { clickItem(dialog, kDialogCancel); });
    EXPECT_FALSE(shell::unlockForEditing(catalog));
    EXPECT_TRUE(isPendingError(Error::kUserCancel));
    uerResetError_func();
  }
  // Has to match the item number in PasswordDialog, which is out of reach in an unnamed namespace.
  constexpr int32_t kPassword = 11;
  const WhenDialogShows user([](CUI_Dialog& dialog) {
    dialog.SetItemText(kPassword, "sesame");
    // OK is enabled only while the password item holds text, so the buttons are brought up to date
    // before the click.
    dialog.EnableButtons();
    clickItem(dialog, kDialogOK);
  });
  EXPECT_TRUE(shell::unlockForEditing(catalog));
  EXPECT_TRUE(takesRecords());
}

TEST(WriteAccess, ALockedCatalogTakesNoFilesThatAreDroppedOnItsCategories) {
  const records_testing::StartedModel model;
  const TestCatalog file;
  file->setWriteAccessPassword("sesame");
  file->closeCatalog();
  const std::string photo = file.folder().write("photo.txt", "text");
  TestProgram program;
  CRefPtr<CMultiCatalogCollection> collection;
  ASSERT_TRUE(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()) &&
              collection->addCatalogCollection(shell::openCatalogFile(file.path())));
  auto* window = new CCollectionWindow(&program.application);
  ASSERT_TRUE(window->OpenCollection(collection, nullptr));
  settleEvents();

  bool isAsked = false;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    isAsked = true;
    clickItem(dialog, kDialogCancel);
  });
  CTreeView& tree = *window->GetCategoryView()->GetCurrentTree();
  const categories_testing::FixedData files(gui::kFormatFiles, gui::packFileList(std::vector{photo}));
  const gui::DragState onCatalog{tree.GetPlatformWindow()->toScreen(ZT_Point(30, 8)), 0, gui::kDropCopy};
  // The drag is accepted although the catalog is locked, since the password could still be given
  // after the drop.
  ASSERT_EQ(tree.GetDropTarget()->dragEnter(files, onCatalog), gui::kDropCopy);
  tree.GetDropTarget()->drop(files, onCatalog);
  // Waiting for the question alone would be too early: records could still arrive while the window
  // is cataloging, and the count of 0 below would prove nothing.
  EXPECT_TRUE(program.runUntil([&] { return isAsked && !window->IsCataloging(); }));
  EXPECT_EQ(window->GetFirstRecordView()->GetCollectionData()->CountTotalRecords(), 0);
  // Taken before the close, because the window may be gone afterwards; its expiry shows that the
  // window has really been destroyed.
  const auto alive = window->GetWeakPointer();
  window->DoClose();
  EXPECT_TRUE(program.runUntil([&] { return alive.expired(); }));
}

}  // namespace
