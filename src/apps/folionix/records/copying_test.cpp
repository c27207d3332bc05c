// What a record view copies and cuts.
#include <thread>

#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/commands.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "operations/selection/selection_helper.h"
#include "tests/support/gui.h"
#include "tests/support/temp_folder.h"

using namespace records_testing;

namespace {

using Copying = GuiTest;

// Selects 499 of 500 records and starts a cut, during which another thread changes the selection
// to the one remaining record. The cut must still take the 499 it began with, so that just the
// first record is left.
TEST_F(Copying, CutsTheSameRecordsThatItCopiesWhateverIsClickedMeanwhile) {
  constexpr int32_t kRecords = 500;
  const StartedModel model;
  const TempFolder folder;
  OpenCatalog catalog(folder / "Photos.kcf");
  for (int32_t number = 0; number < kRecords; ++number) catalog.add(CXString(number));
  CRefPtr<CMultiCatalogCollection> collection;
  require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
  require(collection->addCatalogCollection(catalog.collection));
  ZT_Window* window = openWindow(u"Records", {740, 460});
  auto* view = new CRecordView(window, window, collection, nullptr);
  view->SetSize(window->GetSize());
  require(view->initialize());
  settleEvents();

  const CCollectionData& data = *view->GetCollectionData();
  const tRecordRec clicked = data.GetRecordAt(0).value();
  view->GetRecordList()->SelectRecords(data.GetRecordsAt(1, kRecords - 1));
  // Waits until the command's helper is running, so that the selection changes in the middle of
  // the cut. The stop token lets the loop end even if no helper ever runs.
  std::jthread user([&](const std::stop_token& stop) {
    while (!CSelectionHelper::IsSelectionHelperRunning() && !stop.stop_requested()) std::this_thread::yield();
    data.GetSelection()->selectAll(false);
    data.SelectRecords({&clicked, 1});
  });
  view->HandleCommand(kCmd_Cut);
  // Assigning an empty thread asks the old one to stop and joins it, so the records are compared
  // only after it has finished.
  user = {};
  EXPECT_EQ(data.GetRecordsAt(0, kRecords), std::vector{clicked});

  delete window;
  collection->close();
}

}  // namespace
