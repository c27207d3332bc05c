// What people hear of an import that has brought in only some of its records.
#include <gmock/gmock.h>

#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "tests/support/gui.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_resources.h"

using records_testing::require;

namespace {

// Each test gets a window on a new catalog, into which import() brings a small record list while
// it answers the dialogs.
class PartialImport : public GuiTest {
 protected:
  PartialImport() {
    // The window opens the same file by its path, so the connection made by the fixture is closed
    // first.
    catalog_->closeCatalog();
    CRefPtr<CMultiCatalogCollection> collection;
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    require(collection->addCatalogCollection(shell::openCatalogFile(catalog_.path())));
    window_ = new CCollectionWindow(&application);
    require(window_->OpenCollection(collection, nullptr));
    settleEvents();
  }

  ~PartialImport() override {
    const auto closed = window_->GetWeakPointer();
    window_->DoClose();
    // The catalog and the folder are destroyed after this body, so it waits until the window is
    // really gone.
    runUntil([&] { return closed.expired(); });
  }

  /// What all the dialogs say.
  std::string import(const std::string& lines) {
    constexpr int32_t kMessage = 5;
    folder_.write("list.kre",
                  "v5.0 Orvid(r) Pictara(r) Record Export\r%Fieldnames\rRecord Name\tNotes\r%Data\r" + lines);
    std::string said;
    std::vector<std::unique_ptr<WhenDialogShows>> steps;
    const std::function<void(CUI_Dialog&)> read = [&](CUI_Dialog& dialog) {
      const std::string text = dialog.GetItemText(kMessage).toUtf8();
      said += text;
      if (!text.empty()) dialog.EndDialog(kDialogOK);
      // Each dialog sets up the watcher for the next one. The watchers are held by pointer, so the
      // one now running stays in place when the vector grows.
      steps.push_back(std::make_unique<WhenDialogShows>(read));
    };
    steps.push_back(std::make_unique<WhenDialogShows>(read));
    window_->Import(shell::DocumentKind::kRecordExport, folder_ / "list.kre");
    // Drops the error that an import may leave, so that it doesn't reach the next import of the
    // same test.
    uerIgnoreError();
    return said;
  }

  records_testing::StartedModel model_;
  TestCatalog catalog_;
  TempFolder folder_;
  CCollectionWindow* window_ = nullptr;
};

TEST_F(PartialImport, SaysHowManyRecordsAreThereAlready) {
  constexpr char kWarning[] = "The first records (2) are in the catalog";
  // The header names two fields and "short" has only one. Two full rows come before it, hence the
  // 2; the row after it isn't counted. With the short row first, or with none, the sentence must
  // not appear.
  EXPECT_THAT(import("a\tx\rb\ty\rshort\rc\tz\r"), testing::HasSubstr(kWarning));
  for (const char* lines : {"short\ra\tx\r", "a\tx\rb\ty\r"}) {
    EXPECT_THAT(import(lines), testing::Not(testing::HasSubstr("first records"))) << lines;
  }
}

}  // namespace
