#include "operations/catalogs/catalog_helpers.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/pack/pack.h"
#include "base/product/product_info.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/network/user_info.h"
#include "interfaces/values/id_list.h"
#include "interfaces/values/query.h"
#include "model/session/pictara.h"
#include "services/utilities/utils.h"

namespace {

constexpr int32_t kStrictUsage = 3;

CInterfacePtr<IPack> readReference(std::span<const uint8_t> reference) {
  const Pack checked = Pack::fromBytes(reference);
  return checked ? newPack(checked.bytes()) : nullptr;
}

CInterfacePtr<IDatabase> openDatabase(IPack* pack) {
  const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr3>();
  CInterfacePtr<IDatabase> database;
  if (!manager || !pack) return nullptr;
  if (updGetProductHasUI()) {
    const ErrorSilencer quiet;
    if (SUCCEEDED(manager->openDatabase(pack, database.out(), nullptr, false))) return database;
  }
  manager->openDatabase(pack, database.out(), nullptr, updGetProductHasUI());
  return database;
}

}  // namespace

bool duSaveToDisk(ICatalog* catalog) {
  const auto database = databaseOf(catalog);
  const auto file = database.as<IQorDB>();
  return database && (!file || SUCCEEDED(file->commitForShutdown()));
}

bool duGetPersistPackByCatalog(ICatalog* catalog, IPack** pack) {
  const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr3>();
  const auto database = databaseOf(catalog);
  bool remote = false;
  CInterfacePtr<IUserInfo> user;
  return manager && database && SUCCEEDED(catalog->getIsRemote(&remote)) &&
         (!remote || SUCCEEDED(catalog->getUserInfo(user.out()))) &&
         SUCCEEDED(manager->getPersistPack(database, user, pack));
}

std::optional<std::vector<uint8_t>> catalogReferenceOf(ICatalog* catalog) {
  CInterfacePtr<IPack> pack;
  if (!duGetPersistPackByCatalog(catalog, pack.out())) return std::nullopt;
  if (packs::has(pack, persist_key::kPassword) && FAILED(pack->recDeleteItem(persist_key::kPassword)))
    return std::nullopt;
  if (FAILED(pack->swapByteOrder(true))) return std::nullopt;
  return packs::bytes(pack);
}

bool isCatalogAt(ICatalog* catalog, std::span<const uint8_t> reference) {
  const ErrorSilencer quiet;
  const auto wanted = readReference(reference);
  const auto location = packs::findPack(wanted, persist_key::kLocation);
  const auto persistence = databaseOf(catalog).as<IPersistence>();
  CInterfacePtr<IPack> own;
  bool same = false;
  return location && persistence && duGetPersistPackByCatalog(catalog, own.out()) &&
         packs::find<CXString>(own, persist_key::kAddress) == packs::find<CXString>(wanted, persist_key::kAddress) &&
         SUCCEEDED(persistence->isSameLocation(location, &same)) && same;
}

bool duOpenDatabaseByReference(std::span<const uint8_t> reference, IDatabase** database) {
  return SUCCEEDED(openDatabase(readReference(reference)).handOut(database));
}

bool duGetConnectInfoByReference(std::span<const uint8_t> reference, int32_t* catalogID, CXString* address,
                                 CXString* userName, CXString* password) {
  const auto pack = readReference(reference);
  if (!packs::has(pack, persist_key::kAddress)) return false;
  const auto remote = openDatabase(pack).as<IRemoteDatabase>();
  const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr2>();
  CXString texts[3];
  if (!remote || !manager || FAILED(manager->getConnectParams(pack, &texts[0], &texts[1], &texts[2])) ||
      FAILED(remote->getDatabaseID(catalogID))) {
    return false;
  }
  std::tie(*address, *userName, *password) = std::tie(texts[0], texts[1], texts[2]);
  return true;
}

bool duSetPreferredServer(IAssetStoreMgr* stores, ICatalog* catalog) {
  const auto database = databaseOf(catalog);
  if (!database) return false;
  const auto servers = queryInterface<IAssetStoreMgr4>(stores);
  if (!servers || !database.as<IRemoteDatabase>()) return true;

  CInterfacePtr<IPack> pack;
  CXString address;
  CXString alternate;
  return duGetPersistPackByCatalog(catalog, pack.out()) &&
         packs::read(pack, persist_key::kAddress, &address, persist_key::kNumericAddress, &alternate) &&
         SUCCEEDED(servers->AddRemoteServer(address, alternate));
}

bool duCatalogIsStrict(ICatalog* catalog) {
  CInterfacePtr<ICatalogProperties> properties;
  int32_t usage = 0;
  return SUCCEEDED(catalog->getPropertiesObject(properties.out())) &&
         SUCCEEDED(properties->getCentralAssetLocationUsage(&usage)) && usage == kStrictUsage;
}

bool duGetDatabaseID(ICatalog* catalog, int32_t* id) { return duGetDatabaseID(databaseOf(catalog), id); }

bool isReachable(ICatalog* catalog) {
  const ErrorSilencer quiet;
  CInterfacePtr<IDatabase> database;
  bool accessible = false;
  return catalog && SUCCEEDED(catalog->getDatabase(database.out())) &&
         SUCCEEDED(database->queryWritable(&accessible)) && accessible;
}

bool duCreateRecordLayoutIDList(ICatalog* catalog, IIDList** fields) {
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  int32_t count = 0;
  if (!layout || FAILED(layout->getFieldCount(&count))) return false;
  std::vector<int32_t> ids(count);
  for (int32_t i = 0; i < count; ++i) {
    GUID field;
    if (FAILED(layout->getIndFieldGUID(i, &field)) || FAILED(layout->getFieldID(field, &ids[i]))) return false;
  }
  ids.push_back(pseudo_field::kAssetNotes);
  return SUCCEEDED(newIDList(ids).handOut(fields));
}

bool duCreateAssetTagCollection(ICatalog* catalog, IAssetTagCollection** collection) {
  return CUtils::getIAssetTagCollection(nullptr, catalog, QueryType::kAllRecords, collection);
}

bool allFoundRecords(ICatalog* catalog, IQuery* query, const std::function<bool(IAssetTag* record)>& test,
                     std::span<const GUID> fields) {
  const ErrorSilencer quiet;
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  std::vector<int32_t> wanted;
  for (const GUID& field : fields) {
    int32_t id = 0;
    if (layout && SUCCEEDED(layout->getFieldID(field, &id))) wanted.push_back(id);
  }
  const auto inOneAnswer = wanted.empty() ? nullptr : newIDList(wanted);
  CInterfacePtr<IAssetTagCollection> records;
  if (FAILED(catalog->newAssetTagCollection(query, records.out()))) return false;
  const ScopeGuard close([&] { records->close(); });
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> list;
  if (FAILED(records->countRecords(&count)) || FAILED(records->getRecordIDs(0, count, list.out()))) return false;
  const auto ids = id_lists::read(list);
  return ids && std::ranges::all_of(*ids, [&](int32_t id) {
           CInterfacePtr<IAssetTag> record;
           return SUCCEEDED(records->getAssetTagByID(id, inOneAnswer, record.out())) && test(record);
         });
}

bool allRecordsInCategory(ICatalog* catalog, int32_t categoryID, const std::function<bool(IAssetTag* record)>& test,
                          std::span<const GUID> fields) {
  const auto query = newQuery(table_name::kAssetRecords);
  return query &&
         SUCCEEDED(query->addLinkCondition(Combination::kAnd, nullptr, table_name::kCategories,
                                           table_name::kRecordCategoryRelations, QueryOperator::kEqual, categoryID,
                                           nullptr, 0)) &&
         allFoundRecords(catalog, query, test, fields);
}

CInterfacePtr<ICatalog> catalogOf(IAssetTag* record) {
  CInterfacePtr<ICatalog> catalog;
  if (const auto changes = queryInterface<IAssetTagChangeInfo>(record)) changes->getCatalog(catalog.out());
  return catalog;
}

bool duGetCatalogID(IAssetTag* record, int32_t* id) { return duGetDatabaseID(catalogOf(record), id); }

bool duGetRecordName(IAssetTag* record, CXString* name, bool preferAssetName) {
  const ErrorSilencer quiet;
  *name = CXString();
  const auto values = queryInterface<IAssetInformation>(record);
  const auto read = [&](const GUID& field) {
    bool present = false;
    return values && SUCCEEDED(values->hasValue(field, &present)) && present &&
           SUCCEEDED(values->getString(field, name));
  };
  GUID first = record_field_uid::kRecordName;
  GUID second = record_field_uid::kAssetName;
  if (preferAssetName) std::swap(first, second);
  return (read(first) && !name->isEmpty()) || read(second);
}

bool duGetNewAssetTag(ICatalog* catalog, IAssetTagCollection* collection, IAssetTag** record, int32_t recordID) {
  CInterfacePtr<IIDList> fields;
  return duCreateRecordLayoutIDList(catalog, fields.out()) &&
         SUCCEEDED(collection->getAssetTagByID(recordID, fields, record));
}

std::optional<std::vector<uint8_t>> readBinaryValue(IAssetInformation* record, const GUID& field) {
  bool present = false;
  uint32_t size = 0;
  if (!record || FAILED(record->hasValue(field, &present)) ||
      (present && FAILED(record->getBinarySize(field, &size)))) {
    return std::nullopt;
  }
  std::vector<uint8_t> bytes(size);
  if (size && FAILED(record->getBinary(field, bytes.data(), size, &size))) return std::nullopt;
  return bytes;
}

bool StringToDate(const CXString& text, uint32_t* time) { return CUtils::StringToDate(text, time); }
