// The messages that a record table's stub takes, those about its records, and its notices. Those about its fields are
// in table_server_fields.cpp.
#include "access/tables/remote/table_server.h"

#include <algorithm>
#include <array>

#include "access/catalog/record_values.h"
#include "access/database/table_direct.h"
#include "access/remote/progress_link.h"
#include "access/remote/query_pack.h"
#include "access/tables/remote/table_protocol.h"
#include "access/users/password_value.h"
#include "base/thread/asker_scope.h"
#include "base/values/id_list_access.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/fields/built_in_fields.h"

using namespace remote;
namespace message = table_message;
namespace key = table_key;

namespace {

// Carries out a client's requests on one table. `messages()` ties each message to a handler and to
// the right it takes, and `setBaseObject` chooses the table that is served. The record handlers
// build a record or query from the request, use `checkChangeable` or `findForUser` to narrow it to
// what the user may touch, and pass it to the table. Categories also live in the catalog's tree,
// so their changes run through `withTree` and, where needed, the catalog's `changeCategory`.
// Record events take the opposite way, out to the client through `broadcast`.
CInterfacePtr<IRecord> recordFrom(IPack* values) {
  auto record = newRecord();
  return record && SUCCEEDED(record->loadRecordFromPack(values)) ? record : nullptr;
}

// A missing pack and one that cannot be loaded both give null, so callers need one test. Requests
// to add a record do not come this way, as their whole pack is the record.
CInterfacePtr<IRecord> valuesOf(IPack* request) {
  const auto values = packs::getPack(request, key::kValues);
  return values ? recordFrom(values) : nullptr;
}

/// Whether storing the values would replace or remove that of the field.
bool changes(IRecord* values, int32_t field) {
  bool removed = false;
  const auto removedFields = newIDList();
  // A value that is to be removed is not among the values but in the list of undefined fields. For
  // a record that clears the name, `has` is false, yet the name's ID is in that list, so the
  // result is true.
  return record_values::has(values, field) || (SUCCEEDED(values->getUndefinedFieldIDs(removedFields)) &&
                                               SUCCEEDED(removedFields->findID(field, &removed, nullptr)) && removed);
}

/// Whether a category with these values would be another one in the catalog's tree.
bool changesTree(IRecord* values) {
  using namespace category_field_id;
  // An update that touches none of these four fields leaves the tree as it is, which spares
  // rebuilding it.
  return std::ranges::any_of(std::array{kName, kParentID, kOriginalID, kCategoryType},
                             [&](int32_t field) { return changes(values, field); });
}

// No value means that the search failed, while an empty list means that nothing matched. Callers
// must keep the two apart.
std::optional<std::vector<int32_t>> findIDs(ITable* table, IQuery* query) {
  const auto browsing = queryInterface<ITableBrowsing>(table);
  const auto found = newIDList();
  return browsing && SUCCEEDED(browsing->findRecords(query, found)) ? id_lists::read(found) : std::nullopt;
}

/// Changes each record that the query has found. Others get their turn in between, and what they have changed may be no
/// longer what it asks for.
bool forEachStillFound(ITable* table, IQuery* query, std::span<const int32_t> ids,
                       const std::function<HRESULT(int32_t)>& change) {
  const auto browsing = queryInterface<ITableBrowsing>(table);
  return browsing && std::ranges::all_of(ids, [&](int32_t id) {
           const auto found = newIDList(std::array{id});
           // Each ID is tested against the query alone, right before its change. With 4, 7 and 9,
           // if 7 has ceased to match by its turn, it is gone from `found` and is passed over as a
           // success. A test or change that fails ends the loop, and the IDs after it are not
           // tried.
           return found && SUCCEEDED(browsing->keepFound(query, found)) &&
                  (!id_lists::contains(found, id) || SUCCEEDED(change(id)));
         });
}

}  // namespace

// Wraps a handler so that the tree is read anew once, after the whole request, however many
// categories it changed. A failed change leaves the tree alone.
template <auto change>
HRESULT CTableServer::withTree(const Request& request) {
  if (FAILED((this->*change)(request))) return E_FAIL;
  if (context().tableName != table_name::kCategories) return S_OK;
  // Requests to add or delete carry no `kValues`, so `values` is null and the tree is rebuilt. The
  // same goes for values that cannot be read. Only values that are known to leave the tree
  // unchanged skip it.
  const auto values = packs::has(request.pack, key::kValues) ? valuesOf(request.pack) : nullptr;
  const auto tree = database().as<IDBCategoriesPrivate>();
  return !tree || (values && !changesTree(values)) ? S_OK : tree->rebuildCategoryCache();
}

std::span<const CTableServer::Message> CTableServer::messages() const {
  using enum Takes;
  static constexpr Right kEverybody = Right::kEverybody;
  // Static, because the returned span refers to it after the call. Messages that change the
  // table's setup name their right here. Changes of records do not, since what is allowed depends
  // on the record; their handlers test that.
  static constexpr Message kMessages[] = {
      {message::kSetRecordRecovery, &CTableServer::setRecordRecovery, kPack, kMayChangeSettings},
      {message::kGetRecordRecovery, &CTableServer::getRecordRecovery},
      {message::kAddRecord, &CTableServer::withTree<&CTableServer::addRecord>, kPack},
      {message::kUpdateRecord, &CTableServer::withTree<&CTableServer::updateRecord>, kPack},
      {message::kUpdateByQuery, &CTableServer::withTree<&CTableServer::updateByQuery>, kPack},
      {message::kDeleteRecord, &CTableServer::withTree<&CTableServer::deleteRecord>, kPack},
      {message::kDeleteByQuery, &CTableServer::withTree<&CTableServer::deleteByQuery>, kPack},
      {message::kCountRecords, &CTableServer::countRecords},
      {message::kSetIndexKind, &CTableServer::setIndexKind, kPack, kMayChangeSettings},
      {message::kGetIndexKind, &CTableServer::getIndexKind, kPack},
      {message::kBuildIndex, &CTableServer::buildIndex, kPack, kMayChangeSettings},
      {message::kAddField, &CTableServer::addField, kPack, kMayChangeSettings},
      {message::kDeleteField, &CTableServer::deleteField, kPack, kMayChangeSettings},
      {message::kCountFields, &CTableServer::countFields},
      {message::kGetFieldAt, &CTableServer::getFieldAt, kPack},
      {message::kNewFieldID, &CTableServer::newFieldID, kNothing, kMayChangeSettings},
      {message::kHasFieldProperties, &CTableServer::hasFieldProperties},
      {message::kSetDisplayName, &CTableServer::setDisplayName, kPack, kMayChangeSettings},
      {message::kGetDisplayName, &CTableServer::getDisplayName, kPack},
      {message::kSetFieldGUID, &CTableServer::setFieldGUID, kPack, kMayChangeSettings},
      {message::kGetFieldGUID, &CTableServer::getFieldGUID, kPack},
      {message::kFindFieldByGUID, &CTableServer::findFieldByGUID, kPack},
      {message::kSetFieldProperties, &CTableServer::setFieldProperties, kPack, kMayChangeSettings},
      {message::kSetTableProperties, &CTableServer::setTableProperties, kPack, kMayChangeSettings},
      {message::kGetTableProperties, &CTableServer::getTableProperties},
      {message::kDescribeFields, &CTableServer::describeFields, kPack},
      {message::kRegistration, &CTableServer::registerClient, kPack, kEverybody},
      {message::kCountRecoverable, &CTableServer::countRecoverable},
      {message::kCanRecover, &CTableServer::canRecover},
      {message::kRecoverRecords, &CTableServer::recoverRecords, kNothing, kMayChangeSettings},
  };
  return kMessages;
}

// Must succeed before requests can be handled, as the handlers find the table chosen here in
// `request.object`.
HRESULT CTableServer::setBaseObject(IUnknown* object) {
  const auto table = queryInterface<ITable>(object);
  if (!table) return fail(AccessError::kBadArgument);
  const CXString& name = context().tableName;
  const CServerPlugIns* modules = context().catalog ? context().catalog->tablePlugIns() : nullptr;
  // Only these two tables of a catalog are put behind the server's modules. Others, and tables
  // without modules, are served as they are.
  if (!modules || (name != table_name::kAssetRecords && name != table_name::kCategories)) return serve(table);

  const auto catalog = database();
  const auto checks = catalog ? modules->createTableTransactions(catalog, context().user, name, table) : nullptr;
  // The wrapper takes the place of the table, so changes made by the handlers pass the modules'
  // checks. If the checks cannot be created, the call fails instead of serving the table without
  // them.
  return checks ? serve(makeObject<CTableDirect>(table, catalog, checks)) : E_FAIL;
}

// ---- Records. The engine tests what the user may do with those of the catalog.

HRESULT CTableServer::setRecordRecovery(const Request& request) {
  const auto keepDeleted = packs::get<bool>(request.pack, key::kFlag);
  return keepDeleted ? request.object->setRecordRecovery(*keepDeleted) : E_FAIL;
}

HRESULT CTableServer::getRecordRecovery(const Request& request) {
  return answerWith(request, &ITable::getRecordRecovery, key::kFlag);
}

HRESULT CTableServer::addRecord(const Request& request) {
  // A category that comes this way would escape the engine's test.
  if (!holdsAssets() && !checkPermission(request, permission::kCreateCategories)) return E_FAIL;
  const auto record = recordFrom(request.pack);
  int32_t id = 0;
  // The order matters: the password is digested before the record is stored, and `id` is valid
  // only once `addRecord` has succeeded.
  if (!record || !digestPassword(request, record) || FAILED(request.object->addRecord(record, &id))) return E_FAIL;
  if (context().catalog) context().catalog->noteAdded(request.user, context().tableName, id);
  return packs::record(key::kRecordID, id).handOut(request.reply);
}

// True without any work for tables other than the asset records. Otherwise it works on `values`
// themselves, so it has to run before they are stored.
bool CTableServer::digestPassword(const Request& request, IRecord* values) const {
  return !holdsAssets() || digestPasswordValue(request.object.template as<IFieldProperties>(), values);
}

HRESULT CTableServer::checkChangeable(const Request& request, int32_t id) const {
  // Without a catalog there are no roles to ask, so each record counts as changeable.
  return context().catalog ? context().catalog->checkChangeable(request.user, context().tableName, id) : S_OK;
}

HRESULT CTableServer::updateRecord(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, key::kChangedRecordID);
  return id && SUCCEEDED(checkChangeable(request, *id)) ? storeValues(request, *id) : E_FAIL;
}

// The shared end of `updateRecord` and `updateByQuery`. It does not test whether the user may
// change the record; callers do that first, through `checkChangeable` or `findForUser`.
HRESULT CTableServer::storeValues(const Request& request, int32_t id) {
  // Read from the request for each ID, not handed in by `updateByQuery`. The digest and
  // `keepHiddenCategories` work on these values, and the latter depends on the record, so the
  // result for one must not be carried over to the next.
  const auto values = valuesOf(request.pack);
  if (!values || !digestPassword(request, values)) return E_FAIL;
  if (context().catalog && holdsAssets() &&
      FAILED(context().catalog->keepHiddenCategories(request.user, request.object, id, values))) {
    return E_FAIL;
  }
  // Only a category whose place or name in the tree changes needs the catalog's help. Everything
  // else goes straight to the table.
  if (!context().catalog || context().tableName != table_name::kCategories || !changesTree(values)) {
    return request.object->updateRecord(id, values);
  }
  CXString newName;
  // Stays empty when the update brings no name, for instance when it only gives the category
  // another parent.
  if (record_values::has(values, category_field_id::kName)) values->getString(category_field_id::kName, &newName);
  // The update and the rebuilding are handed over as one step, with the table first, because the
  // tree is read from what is stored there. No tree counts as success.
  return context().catalog->changeCategory(id, newName, [&] {
    if (FAILED(request.object->updateRecord(id, values))) return E_FAIL;
    const auto tree = database().as<IDBCategoriesPrivate>();
    return tree ? tree->rebuildCategoryCache() : S_OK;
  });
}

// Has three outcomes for callers to tell apart. A failure ends the request; success with `ids`
// unset lets the query go to the table unchanged; success with a list, even an empty one, limits
// the request to those records.
HRESULT CTableServer::findForUser(const Request& request, IQuery* query,
                                  std::optional<std::vector<int32_t>>* ids) const {
  if (!context().catalog) return S_OK;
  if (context().tableName == table_name::kCategories) {
    *ids = findIDs(request.object, query);
    // A refused category is left out without a word. If the query finds 3, 5 and 8 and the user
    // may not change 5, the list becomes 3 and 8, and no error is reported for 5.
    const ErrorSilencer othersStay;
    if (*ids) std::erase_if(**ids, [&](int32_t id) { return FAILED(checkChangeable(request, id)); });
    return toResult(ids->has_value());
  }
  CInterfacePtr<IUnsortedIDList> visible;
  if (!holdsAssets()) return S_OK;
  if (FAILED(context().catalog->findVisibleRecords(request.user, query, visible.out()))) return E_FAIL;
  // No list from the catalog means that the user sees everything, so `ids` stays unset.
  if (visible) *ids = id_lists::read(visible);
  // A list that was given but cannot be read is a failure. Passing it off as "no list" would open
  // all records to the query.
  return toResult(!visible || *ids);
}

HRESULT CTableServer::updateByQuery(const Request& request) {
  const auto query = remote::loadQuery(packs::getPack(request.pack, key::kQuery), context().catalog, request.user);
  const auto values = query ? valuesOf(request.pack) : nullptr;
  std::optional<std::vector<int32_t>> ids;
  if (!values || !digestPassword(request, values) || FAILED(findForUser(request, query, &ids))) return E_FAIL;
  // The table can do it in one call only if nothing limits the records and the values do not touch
  // the categories of assets. Otherwise the records are stored one by one.
  if (!ids && (!holdsAssets() || !changes(values, pseudo_field::kCategories)))
    return request.object->updateRecordsByQuery(query, values);

  // Each record may have other categories that the user does not see.
  if (!ids) ids = findIDs(request.object, query);
  const AskerScope allAreChangedOrNone(nullptr);
  return toResult(ids &&
                  forEachStillFound(request.object, query, *ids, [&](int32_t id) { return storeValues(request, id); }));
}

HRESULT CTableServer::deleteRecord(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, key::kChangedRecordID);
  return id && SUCCEEDED(checkChangeable(request, *id)) ? removeRecord(request, *id) : E_FAIL;
}

// The shared end of `deleteRecord` and `deleteByQuery`. A category must also pass
// `checkCategoryDeletion`, and the catalog then runs the removal with an empty new name. The tree
// is not rebuilt here, because `withTree` does so after the request.
HRESULT CTableServer::removeRecord(const Request& request, int32_t id) {
  const auto remove = [&] { return request.object->deleteRecord(id); };
  if (!context().catalog || context().tableName != table_name::kCategories) return remove();
  return SUCCEEDED(context().catalog->checkCategoryDeletion(request.user, id))
             ? context().catalog->changeCategory(id, {}, remove)
             : E_FAIL;
}

HRESULT CTableServer::deleteByQuery(const Request& request) {
  const auto query = remote::loadQuery(request.pack, context().catalog, request.user);
  std::optional<std::vector<int32_t>> ids;
  if (!query || FAILED(findForUser(request, query, &ids))) return E_FAIL;
  // No list means no limit for this user, so the table deletes in one call.
  if (!ids) return request.object->deleteRecordsByQuery(query);
  const AskerScope allAreDeletedOrNone(nullptr);
  return toResult(
      forEachStillFound(request.object, query, *ids, [&](int32_t id) { return removeRecord(request, id); }));
}

/// Only those that the user may see.
HRESULT CTableServer::countRecords(const Request& request) {
  // A query for all records is sent through `findForUser`, so that counting follows the same rules
  // as changing.
  const auto all = newQuery(context().tableName);
  std::optional<std::vector<int32_t>> ids;
  if (!all || FAILED(all->setQueryType(QueryType::kAllRecords)) || FAILED(findForUser(request, all, &ids))) {
    return E_FAIL;
  }
  // With ten categories of which three are refused, the answer is 7. An empty list gives 0, which
  // differs from having no list, where the table's own count is sent.
  if (ids) return packs::record(key::kCount, static_cast<int32_t>(ids->size())).handOut(request.reply);
  return answerWith(request, &ITable::getRecordCount, key::kCount);
}

HRESULT CTableServer::countRecoverable(const Request& request) {
  return answerWith(request, &ITable::getRecoverableCount, key::kCount);
}

HRESULT CTableServer::canRecover(const Request& request) {
  return answerWith(request, &ITable::canRecoverRecords, key::kFlag);
}

HRESULT CTableServer::recoverRecords(const Request& request) {
  CInterfacePtr<IProgress> progress;
  // The progress goes back to the sender of the request. If that link cannot be made, recovery is
  // not started.
  return createProgressServer(request.sender, &progress) ? request.object->recoverDeletedRecords(progress) : E_FAIL;
}

// ---- Notices

HRESULT CTableServer::recordAdded(int32_t id) {
  // Only the ID travels, here and in the next two notices, not the record's values.
  return broadcast(notice::kRecordAdded, packs::record(key::kRecordID, id));
}

HRESULT CTableServer::recordUpdated(int32_t id) {
  return broadcast(notice::kRecordUpdated, packs::record(key::kRecordID, id));
}

HRESULT CTableServer::recordDeleted(int32_t id) {
  return broadcast(notice::kRecordDeleted, packs::record(key::kRecordID, id));
}
