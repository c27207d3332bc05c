/*
 * Drives the database engine through its COM class and turns failed results into exceptions that
 * name the step. The two free functions each take a fresh engine object, let it create or open the
 * file, and hand on its IDatabase interface. The class methods then work on that one object until
 * reopen puts another in its place.
 */
#include "tests/support/test_catalog.h"

#include <stdexcept>

#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/fields/built_in_fields.h"

namespace {

// The number in the message is the pending error, not `result`, so call this before anything else
// can change that error.
void require(HRESULT result, const std::string& step) {
  if (FAILED(result)) throw std::runtime_error(step + " failed with error " + std::to_string(pendingErrorCode()));
}

CInterfacePtr<IQorDB> newCatalogObject() {
  const auto object = createInstance<IQorDB>(CLSID_QorDatabase);
  // Without this check a class that cannot be made would show only as a null pointer in the
  // callers.
  require(toResult(object != nullptr), "loading the engine");
  return object;
}

}  // namespace

CInterfacePtr<IDatabase> createTestCatalog(const std::string& path) {
  const auto object = newCatalogObject();
  require(object->createWithLayout(nullptr, newFileRef(path)), "creating " + path);
  return object.as<IDatabase>();
}

CInterfacePtr<IDatabase> openTestCatalog(const std::string& path) {
  const auto object = newCatalogObject();
  require(object->open(newFileRef(path)), "opening " + path);
  return object.as<IDatabase>();
}

TestCatalog::~TestCatalog() { catalog_->closeCatalog(); }

CInterfacePtr<ITable> TestCatalog::table(const CXString& name) const {
  CInterfacePtr<ITable> found;
  require(catalog_->getTable(name, found.out()), "finding the table " + name.toUtf8());
  return found;
}

int32_t TestCatalog::addRecord(const CXString& recordName) const {
  const auto record = newRecord();
  int32_t id = 0;
  require(record->putString(record_field_id::kRecordName, recordName), "naming a record");
  require(table()->addRecord(record, &id), "adding a record");
  return id;
}

int32_t TestCatalog::addCategory(const CXString& name, int32_t parentID) const {
  int32_t id = 0;
  require(as<IDBCategories>()->createCategory(parentID, name, &id), "adding a category");
  return id;
}

void TestCatalog::reopen() {
  // Closing comes first, so that the old object is done with the file before the new one opens it.
  require(catalog_->closeCatalog(), "closing the catalog");
  catalog_ = openTestCatalog(path());
}
