// A collection window on real, cataloged picture files, for the tests and the benchmark of previews.
#pragma once

#include "apps/folionix/preview/preview_pixmap_view.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "tests/support/gui.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

class PreviewRig {
 public:
  PreviewRig() {
    CRefPtr<CMultiCatalogCollection> collection;
    records_testing::require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()) &&
                             collection->addCatalogCollection(catalog_.collection));
    owner = new CCollectionWindow(&program.application);
    records_testing::require(owner->OpenCollection(collection, nullptr));
  }

  std::string addFile(const std::string& name, ByteSpan bytes) {
    paths_.push_back(files_.write(name, std::string(bytes.begin(), bytes.end())));
    return paths_.back().toUtf8();
  }

  /// Makes records of the added files, in their order.
  void catalogFiles() {
    const size_t count = paths_.size();
    owner->CatalogPaths(std::exchange(paths_, {}));
    records_testing::require(program.runUntil([&] { return !owner->IsCataloging(); }));
    records().CatchUp();
    records_testing::require(records().SortByField(record_field_uid::kRecordName) &&
                             data().CountRecords() == static_cast<int32_t>(count));
  }

  CRecordView& records() const { return *owner->GetCurrentRecordView(); }
  CCollectionData& data() const { return *records().GetCollectionData(); }
  COrvidPreviewView& view() const { return window->GetPreviewView(); }
  CPreviewPixmapView& picture() const { return view().GetPixmapView(); }

  void openPreview(int32_t index) {
    window = CPreviewWindow::OpenForRecord(*data().GetRecordAt(index), *owner);
    program.runUntil([this] { return !view().IsWaitingForDisk(); });
    settleEvents();
  }

  /// As from a menu, and until the record that it asks for is shown.
  void command(int32_t number) {
    ZT_M_Commander::SendMenuCommand(number);
    program.runUntil([this] { return !view().IsLoadPending() && !view().IsWaitingForDisk(); });
  }

 private:
  records_testing::StartedModel model_;
  TempFolder files_;
  records_testing::OpenCatalog catalog_{files_ / "pictures.kcf"};
  std::vector<CXString> paths_;

 public:
  TestProgram program;
  CCollectionWindow* owner = nullptr;
  CPreviewWindow* window = nullptr;
};
