#include "services/databases/catalog_utilities.h"

#include <map>

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/table_names.h"

namespace {

CXString nameFromFile(IDatabase* database) {
  CXString path;
  if (FAILED(database->getFilePath(&path))) return {};
  const CXString file = ofiGetBaseName(path);
  if (file.endsWith(u"Users.kcf", kCompareIgnoreCase)) return u"$Users";
  if (file.endsWith(u"UsersAndGroups.kcf", kCompareIgnoreCase)) return u"$UsersAndGroups";
  return file;
}

}  // namespace

void duGetNonEmptyCatalogName(IDatabase* database, CXString* name, bool store) {
  const ErrorSilencer silence;
  CXString found;
  if (!database || FAILED(database->getCatalogName(&found))) return;
  if (found.isEmpty()) {
    found = nameFromFile(database);
    if (store && !found.isEmpty()) database->setCatalogName(found);
  }
  if (name) *name = found;
}

bool isBuiltInCategoryField(const GUID& field) {
  // Their GUIDs differ only in the first part, which counts up from the name's to the parent ID's.
  GUID inFamily = category_field_uid::kName;
  inFamily.Data1 = field.Data1;
  return field == inFamily && field >= category_field_uid::kName && field <= category_field_uid::kParentID;
}

bool duIsFieldDeletable(const GUID& field) {
  using namespace record_field_uid;
  return field != kAssetRef && field != kAssetID && field != kAssetModificationID && field != kCategories &&
         !isBuiltInCategoryField(field);
}

CInterfacePtr<IDatabase> databaseOf(ICatalog* catalog) {
  CInterfacePtr<IDatabase> database;
  if (catalog) catalog->getDatabase(database.out());
  return database;
}

bool duGetDatabaseID(IDatabase* database, int32_t* id) {
  if (const auto remote = queryInterface<IRemoteDatabase>(database)) return SUCCEEDED(remote->getDatabaseID(id));
  const auto direct = queryInterface<IDirectDatabase>(database);
  return direct && SUCCEEDED(direct->getSerial(id));
}

std::unique_lock<std::recursive_mutex> lockNewCategories(IDatabase* database) {
  static std::mutex listLock;
  static auto& locks = *new std::map<int32_t, std::recursive_mutex>;  // Threads may outlast the static objects.
  const ErrorSilencer silence;
  int32_t id = 0;
  duGetDatabaseID(database, &id);
  std::unique_lock guard(listLock);
  auto& lock = locks[id];
  guard.unlock();
  return std::unique_lock(lock);
}

CInterfacePtr<IQuery> newRecordQuery(QueryType type) {
  const auto query = newQuery(table_name::kAssetRecords);
  return query && SUCCEEDED(query->setQueryType(type)) ? query : nullptr;
}
