// The application classes, started for the length of a test. The test program must need all modules.
#pragma once

#include <stdexcept>

#include "base/error/error.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "tests/support/test_catalog.h"

/// What fails here throws, which fails the test.
class StartedModel {
 public:
  StartedModel() { require(CPictara::initModule() && (session = CPictara::peekLocalPictaraSession())); }
  StartedModel(const StartedModel&) = delete;
  StartedModel& operator=(const StartedModel&) = delete;
  ~StartedModel() { CPictara::exitModule(); }

  /// All records of the catalog.
  static CRefPtr<CCatalogCollection> collectionOf(const TestCatalog& catalog) {
    CRefPtr<CCatalogCollection> collection;
    require(CCatalogCollection::createFromLocalDatabase(catalog.get(), collection.out()));
    return collection;
  }

  static CRefPtr<CCatalog> catalogIn(CCatalogCollection* collection) {
    CRefPtr<CCatalog> catalog;
    require(collection->getCatalog(catalog.out()));
    return catalog;
  }

  CPictaraSession* session = nullptr;

 private:
  static void require(bool succeeded) {
    if (!succeeded) throw std::runtime_error("the model failed with error " + std::to_string(pendingErrorCode()));
  }
};

/// The error with which an operation has failed, and which is then no longer pending; -1 if it has succeeded.
inline int32_t errorOfCall(bool succeeded) {
  const int32_t code = succeeded ? -1 : pendingErrorCode();
  uerIgnoreError();
  return code;
}
