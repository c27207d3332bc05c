// Real catalogs for the tests of fields, categories and collection files.
#pragma once

#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/fields/field_error.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "tests/support/managed_catalog.h"
#include "tests/support/results.h"

/// The call answers false and records `error`, which is then dropped.
#define EXPECT_REFUSED(call, error) EXPECT_FAILS(toResult(call), error)

/// A catalog object, with no session.
class BareCatalog {
 public:
  BareCatalog() { EXPECT_OK(catalog->initialize(database.get(), nullptr, nullptr, nullptr)); }
  ~BareCatalog() { catalog->close(); }

  const ManagedCatalog database;
  const CInterfacePtr<ICatalog> catalog = createInstance<ICatalog>(CLSID_Catalog);
};

/// Runs the application classes for one test.
class SessionTest : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(CPictara::initModule()) << "error " << pendingErrorCode(); }
  void TearDown() override { CPictara::exitModule(); }

  CRefPtr<CCatalogCollection> newCatalog(std::string_view name = "Test.kcf") const {
    CRefPtr<CCatalogCollection> collection;
    if (!CPictara::peekLocalPictaraSession()->newCatalogCollection(folder_ / name, collection.out())) {
      throw std::runtime_error("No catalog: error " + std::to_string(pendingErrorCode()));
    }
    return collection;
  }

  const TempFolder folder_;
};
