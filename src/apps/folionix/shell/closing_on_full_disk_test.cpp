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

// Closes a collection window while its changes can't be written, and checks how often the user is
// asked and where each answer leads. The tests create catalogs in a temporary folder, open a
// window over them and add a record through the catalog's own interface. They put a FullDisk in
// place only after that, so that what fails is the saving that closing asks for. DoClose doesn't
// return before its questions are settled, so a callback or a timer answers them from within that
// call.
class ClosingOnFullDisk : public GuiTest {
 protected:
  CCollectionWindow* open(const std::vector<std::string>& paths) {
    CRefPtr<CMultiCatalogCollection> collection;
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    for (const std::string& each : paths) require(collection->addCatalogCollection(shell::openCatalogFile(each)));
    auto* window = new CCollectionWindow(&application);
    require(window->OpenCollection(collection, nullptr));
    settleEvents();
    return window;
  }

  CCollectionWindow* open() { return open({path}); }

  void add(CCollectionWindow* window, int32_t catalog = 0) {
    CInterfacePtr<IAssetTag> tag;
    require(SUCCEEDED(window->GetCatalogAt(catalog)->peekICatalog()->newAssetTag(tag.out())) &&
            SUCCEEDED(tag.as<IAssetInformation>()->setString(record_field_uid::kRecordName, u"late")) &&
            SUCCEEDED(tag->saveRecord()));
  }

  // The places of the buttons in the question that closing asks: the remedy, then Cancel, then
  // discarding.
  static constexpr int32_t kTryAgain = 1, kCancel = 2, kDiscard = 3;

  records_testing::StartedModel model;
  TempFolder folder;
  const std::string path = folder / "Test.kcf";
};

TEST_F(ClosingOnFullDisk, AsksWhileTheWindowIsThere) {
  records_testing::OpenCatalog(path).collection->reset();
  for (const int32_t answer : {kTryAgain, kDiscard}) {
    CCollectionWindow* window = open();
    const auto alive = window->GetWeakPointer();
    add(window);
    // Optional, so that the disk can get room again while the question is still open.
    std::optional<FullDisk> disk(std::in_place);
    {
      const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(kCancel); });
      EXPECT_FALSE(window->DoClose());
      EXPECT_TRUE(window->IsCollectionOpen());
    }
    int questions = 0;
    const WhenDialogShows user([&](CUI_Dialog& question) {
      ++questions;
      // Comes before the answer, as the saving is tried again right after it.
      if (answer == kTryAgain) disk.reset();
      question.EndDialog(answer);
    });
    EXPECT_TRUE(window->DoClose());
    EXPECT_TRUE(runUntil([&] { return alive.expired(); }));
    EXPECT_EQ(questions, 1);
  }
  CCollectionWindow* window = open();
  // One record, not two: the first round saved its record after trying again, and the second
  // discarded its own.
  EXPECT_EQ(window->GetFirstRecordView()->GetCollectionData()->CountRecords(), 1);
  window->DoClose();
}

TEST_F(ClosingOnFullDisk, AsksAnewOnceTheWindowHasStayedOpen) {
  const std::string other = folder / "Other.kcf";
  for (const std::string& each : {path, other}) records_testing::OpenCatalog(each).collection->reset();
  CCollectionWindow* window = open({path, other});
  const auto alive = window->GetWeakPointer();
  for (const int32_t catalog : {0, 1}) add(window, catalog);
  const FullDisk disk;
  const auto countQuestions = [&](std::array<int32_t, 2> answers) {
    size_t questions = 0;
    std::weak_ptr<ZT_Window> answered;  // May take a while to close.
    gui::Timer user([&] {
      CUI_Dialog* const dialog = frontDialog();
      if (!dialog || !dialog->GetWindow()->IsVisible() || dialog->GetWindow() == answered.lock().get()) return;
      // Without this a dialog that is slow to go would use up the answer meant for the next one.
      answered = dialog->GetWindow()->GetWeakPointer();
      dialog->EndDialog(answers.at(questions++));
    });
    user.start(std::chrono::milliseconds(20));
    EXPECT_EQ(window->DoClose(), answers.back() == kDiscard);
    return questions;
  };
  EXPECT_EQ(countQuestions({kDiscard, kCancel}), 2u);
  // The canceled attempt has dropped the loss accepted for the first catalog, so both ask again.
  EXPECT_EQ(countQuestions({kDiscard, kDiscard}), 2u) << "as the user may have gone on working";
  EXPECT_TRUE(runUntil([&] { return alive.expired(); }));
}

}  // namespace
