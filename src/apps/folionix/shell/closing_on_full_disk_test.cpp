// Closing a window whose changes can't be saved.
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "model/catalog/catalog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "tests/support/full_disk.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"

using records_testing::require;

namespace {

class ClosingOnFullDisk : public GuiTest {
 protected:
  CCollectionWindow* open() {
    CRefPtr<CMultiCatalogCollection> collection;
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    require(collection->addCatalogCollection(shell::openCatalogFile(path)));
    auto* window = new CCollectionWindow(&application);
    require(window->OpenCollection(collection, nullptr));
    settleEvents();
    return window;
  }

  void add(CCollectionWindow* window) {
    CInterfacePtr<IAssetTag> tag;
    require(SUCCEEDED(window->GetCatalogAt(0)->peekICatalog()->newAssetTag(tag.out())) &&
            SUCCEEDED(tag.as<IAssetInformation>()->setString(record_field_uid::kRecordName, u"late")) &&
            SUCCEEDED(tag->saveRecord()));
  }

  records_testing::StartedModel model;
  TempFolder folder;
  const std::string path = folder / "Test.kcf";
};

TEST_F(ClosingOnFullDisk, AsksWhileTheWindowIsThere) {
  constexpr int32_t kTryAgain = 1, kCancel = 2, kDiscard = 3;
  records_testing::OpenCatalog(path).collection->reset();
  for (const int32_t answer : {kTryAgain, kDiscard}) {
    CCollectionWindow* window = open();
    const auto alive = window->GetWeakPointer();
    add(window);
    std::optional<FullDisk> disk(std::in_place);
    {
      const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(kCancel); });
      EXPECT_FALSE(window->DoClose());
      EXPECT_TRUE(window->IsCollectionOpen());
    }
    int questions = 0;
    const WhenDialogShows user([&](CUI_Dialog& question) {
      ++questions;
      if (answer == kTryAgain) disk.reset();
      question.EndDialog(answer);
    });
    EXPECT_TRUE(window->DoClose());
    EXPECT_TRUE(runUntil([&] { return alive.expired(); }));
    EXPECT_EQ(questions, 1);
  }
  CCollectionWindow* window = open();
  EXPECT_EQ(window->GetFirstRecordView()->GetCollectionData()->CountRecords(), 1);
  window->DoClose();
}

}  // namespace
