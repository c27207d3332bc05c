// Real local catalogs, opened through the data model, for the tests of records and collections.
#pragma once

#include <stdexcept>

#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/database/db_commands.h"
#include "interfaces/fields/common_fields.h"
#include "model/catalog/catalog_collection.h"
#include "model/record/field.h"
#include "model/record/fields.h"
#include "model/record/record.h"
#include "model/record/records.h"
#include "model/record/records_error.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "services/values/asset_xref_field.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"

/// The call answers false and records `error`.
#define EXPECT_REFUSED(call, error) EXPECT_FAILS(toResult(call), error)

namespace records_testing {

// The default argument is evaluated where `require` is called, so the message names the failing
// line of the test or helper. An exception also works in constructors and in functions that return
// a value, where the fatal assertions of GoogleTest can't be used.
inline void require(bool succeeded, std::source_location where = std::source_location::current()) {
  if (succeeded) return;
  throw std::runtime_error(std::string(where.file_name()) + ":" + std::to_string(where.line()) + ": error " +
                           std::to_string(pendingErrorCode()));
}

// Has to be alive before an OpenCatalog is made, as that uses the global managers of CPictara. If
// starting fails, the constructor throws and exitModule isn't called.
struct StartedModel {
  StartedModel() { require(CPictara::initModule()); }
  ~StartedModel() { CPictara::exitModule(); }
};

/// Opens the catalog at a path, or creates it.
struct OpenCatalog {
  explicit OpenCatalog(const std::string& path, bool create = true) {
    if (create) {
      const auto commands = CPictara::g_pILocalDBMgrCommands.as<IDBCommandsSilent>();
      require(SUCCEEDED(commands->newCatalogSilent({}, {}, path, database.out())));
      // The new catalog is closed and opened again below, so a created catalog and an existing one
      // reach the tests in the same way.
      database->closeCatalog();
    }
    const auto persistence = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr3>();
    require(SUCCEEDED(persistence->openLocalDatabase(path, CLSID_QorDatabase, database.out())));
    require(CCatalogCollection::createFromLocalDatabase(database, collection.out()));
    require(collection->getRecords(records.out()));
    catalog = collection->peekICatalog();
    require(SUCCEEDED(catalog->getRecordLayout(layout.out())));
  }

  /// `fill(IAssetTag*)` sets further values.
  int32_t add(const CXString& name, const std::function<void(IAssetTag*)>& fill = {}) {
    // `fill` runs after the name is set and may replace it. The record is saved before its ID is
    // asked for, and then joins the collection's set, which `records` shares, so countRecord
    // includes it.
    CInterfacePtr<IAssetTag> tag;
    int32_t id = 0;
    require(SUCCEEDED(catalog->newAssetTag(tag.out())));
    require(SUCCEEDED(tag.as<IAssetInformation>()->setString(record_field_uid::kRecordName, name)));
    if (fill) fill(tag);
    require(SUCCEEDED(tag->saveRecord()) && SUCCEEDED(tag->getRecordID(&id)));
    require(SUCCEEDED(collection->peekIAssetTagCollection()->addAssetTag(tag)));
    return id;
  }

  // Makes a new CRecord on each call. Tests rely on this to change a record through one object and
  // look at it through another.
  CRefPtr<CRecord> record(int32_t id) {
    CRefPtr<CRecord> found;
    require(records->getRecordByID(id, {}, found.out()));
    return found;
  }

  // Members are destroyed in reverse order, so the records and the collection let go of the
  // catalog and the database before these are released.
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<ICatalog> catalog;
  CInterfacePtr<ITableLayout> layout;
  CRefPtr<CCatalogCollection> collection;
  CRefPtr<CRecords> records;
};

/// Gives a record links to records of its own catalog.
inline auto linksTo(std::vector<int32_t> ids) {
  // The IDs are captured by value, because the function is called by `add` after the parameter is
  // gone.
  return [ids](IAssetTag* tag) {
    CAssetXRefField links;
    for (const int32_t id : ids) links.appendAssetXRefThisCatalog(CXString(id), id, kContainmentRelation);
    const auto bytes = links.getData();
    queryInterface<IAssetInformation>(tag)->setBinary(record_field_uid::kRelatedSubAssets, bytes.data(), bytes.size());
  };
}

// The CFields object is released on return, and the field lives on by its own reference.
inline CRefPtr<CField> fieldOf(CRecord* record, const GUID& uid) {
  CRefPtr<CFields> fields;
  CRefPtr<CField> field;
  require(record->getFields(fields.out()) && fields->getFieldByID(uid, field.out()));
  return field;
}

inline FieldValue valueOf(CField* field) {
  FieldValue value;
  require(field->getValue(&value));
  return value;
}

inline std::string nameOf(CRecord* record) {
  CXString name;
  require(record->getName(&name));
  return name.toUtf8();
}

}  // namespace records_testing
