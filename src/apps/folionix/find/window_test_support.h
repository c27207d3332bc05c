// A collection window on a real catalog, for the tests of what finds records in it.
#pragma once

#include <gtest/gtest.h>

#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/values/value_objects.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "tests/support/gui.h"
#include "tests/support/started_model.h"
#include "tests/support/test_catalog.h"

class WindowOnCatalog : public testing::Test {
 protected:
  void TearDown() override { close(); }

  void open() {
    if (!std::exchange(handedOver_, true)) catalog->closeCatalog();
    openFile(catalog.path());
  }

  void openFile(const CXString& path) {
    CRefPtr<CMultiCatalogCollection> collection;
    ASSERT_TRUE(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    ASSERT_TRUE(collection->addCatalogCollection(shell::openCatalogFile(path)));
    window = new CCollectionWindow(&program.application);
    ASSERT_TRUE(window->OpenCollection(collection, nullptr));
  }

  void close() {
    if (!window) return;
    const auto alive = window->GetWeakPointer();
    std::exchange(window, nullptr)->DoClose();
    ASSERT_TRUE(program.runUntil([&] { return alive.expired(); }));
  }

  int32_t found() const { return window->GetFirstRecordView()->GetCollectionData()->CountRecords(); }

  const StartedModel model;
  const TestCatalog catalog;
  TestProgram program;
  CCollectionWindow* window = nullptr;

 private:
  bool handedOver_ = false;
};
