// A collection window on a real catalog, with its information panel, for the tests and the benchmark of that panel.
#pragma once

#include "apps/folionix/info/info_sub_view.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "tests/support/gui.h"

namespace info_testing {

using records_testing::require;

class InfoDesk : public TestProgram {
 public:
  /// Without a window yet.
  InfoDesk() { frame->SetSize({1400, 1000}); }
  explicit InfoDesk(const std::vector<std::string>& catalogs) : InfoDesk() { openFiles(catalogs); }

  void openFiles(const std::vector<std::string>& catalogs) {
    CRefPtr<CMultiCatalogCollection> collection;
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    for (const std::string& path : catalogs) require(collection->addCatalogCollection(shell::openCatalogFile(path)));
    open(collection);
  }
  /// With the file of a saved collection and what it says, if it is one.
  void open(const CRefPtr<CMultiCatalogCollection>& collection, const CXString& file = {},
            const CCollectionSpec* spec = nullptr) {
    window = new CCollectionWindow(&application);
    if (spec) window->SetCollectionFile(file);
    require(window->OpenCollection(collection, spec));
    settleEvents();
  }

  CInfoView& view(LayoutKind kind = LayoutKind::kRecords) const {
    auto* panel = dynamic_cast<CInfoSubView*>(window->FindMiniView(CInfoSubView::ViewID(kind)));
    require(panel != nullptr);
    return *panel->GetInfoView();
  }
  CInfoContents& contents() const { return view().GetContents(); }

  /// By their positions in the window. The panel follows from the event loop.
  void select(const std::vector<int32_t>& positions) const {
    window->GetCurrentRecordView()->CatchUp();
    CRecordListView& list = *window->GetCurrentRecordView()->GetRecordList();
    list.ExternalFastSelectAll(false);
    for (const int32_t position : positions) list.SetSelectItem(position, true);
    list.BroadcastSelectionChanged();
  }

  void show(const std::vector<int32_t>& positions) {
    select(positions);
    const auto selected = CInfoView::SelectionOf(*window, LayoutKind::kRecords);
    require(runUntil([&] { return view().GetShownItems().ids() == selected && !contents().IsLoading(); }));
  }

  CCollectionWindow* window = nullptr;
};

}  // namespace info_testing
