// The stubs of the catalog's tables, lists, browsers and collections. Each client gets its own.
#include "access/database/database_error.h"
#include "access/database/remote/database_server.h"
#include "access/database/remote/protocol.h"
#include "access/remote/query_pack.h"
#include "access/tables/remote/record_browser_protocol.h"
#include "base/com/registry.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/remote_classes.h"

namespace key = database_key;

namespace {

// Null on failure. With a filter, the interface that can apply it is a must: without it the call
// fails rather than fall back to a collection that shows everything. `unfiltered` matters just
// when there is a filter. The caller has to close() the collection.
CInterfacePtr<ICollection> newCollectionFor(IDatabase* database, IQuery* query, bool unfiltered, IQuery* filter) {
  CInterfacePtr<ICollection> collection;
  if (!filter) {
    database->createCollection(query, collection.out());
    return collection;
  }
  const auto restricted = queryInterface<IEnterpriseDatabase>(database);
  if (!restricted) {
    fail(DatabaseError::kMissingInterface);
    return nullptr;
  }
  restricted->createCollection(query, unfiltered, filter, collection.out());
  return collection;
}

// The count comes first because the IDs are asked for as a range: with 250 records, 250 IDs from
// position 0.
HRESULT getAllIDs(ICollection* collection, IUnsortedIDList** ids) {
  int32_t count = 0;
  return SUCCEEDED(collection->getCount(&count)) ? collection->getRecordIDs(0, count, ids) : E_FAIL;
}

/// The records of the collection, which is not needed any more.
HRESULT browseAndClose(ICollection* collection, IIDList* fields, IRecordBrowser** browser) {
  // Closes the collection on every way out, the failures included, so callers must not use or
  // close it afterwards.
  const ScopeGuard close([&] { collection->close(); });
  CInterfacePtr<IUnsortedIDList> found;
  if (FAILED(getAllIDs(collection, found.out()))) return E_FAIL;
  const auto ids = id_lists::read(found);
  // The collection gives its IDs as an unsorted list, but newRecordBrowser() takes the other kind,
  // so they are read out and put into a new list.
  const auto sorted = ids ? newIDList(*ids) : nullptr;
  return sorted ? collection->newRecordBrowser(sorted, fields, browser) : E_FAIL;
}

}  // namespace

// Creates the stub, ties it to the object it serves and hands out its sink. Classes without
// IPartStub, which need no context, are served too. newSink is written last, so after an earlier
// failure the client gets no half-prepared stub.
HRESULT CDatabaseServer::handOutStub(const CLSID& stubClass, IUnknown* served, const PartContext& context,
                                     IMessageSink** newSink) {
  const auto stub = createInstance<ISetBaseObject>(stubClass);
  if (!stub) return fail(DatabaseError::kComponentNotCreated);
  const auto part = stub.as<IPartStub>();
  // The context goes in before the object, so that the stub knows its user and his rights by the
  // time it has something to serve.
  if ((part && FAILED(part->initialize(context))) || FAILED(stub->setBaseObject(served))) return E_FAIL;
  return stub.as<IMessageSink>().handOut(newSink);
}

// The comparison ignores case, so no other spelling gets round it. deleteMirrorEntry() uses this
// too.
bool CDatabaseServer::checkDeletable(const CXString& table) {
  const bool isNeeded = table.equals(table_name::kAssetRecords, kCompareIgnoreCase) ||
                        table.equals(table_name::kCategories, kCompareIgnoreCase);
  return !isNeeded || reportError(AccessError::kNotAllowed, table);
}

HRESULT CDatabaseServer::deleteTable(const Request& request) {
  const auto name = packs::get<CXString>(request.pack, key::kTable);
  return name && checkDeletable(*name) ? request.object->deleteTable(*name) : E_FAIL;
}

HRESULT CDatabaseServer::newRecordBrowser(const Request& request) {
  const auto query = remote::loadQuery(packs::getPack(request.pack, key::kQuery), this, request.user);
  const auto fieldIDs = packs::get<std::vector<int32_t>>(request.pack, key::kFields);
  const auto fields = fieldIDs ? newIDList(*fieldIDs) : nullptr;
  CXString table;
  if (!query || !fields || FAILED(query->getTableName(&table))) return E_FAIL;

  // Before the filter, which may then be newer.
  const auto rights = remote::presentRights(request.user);
  CInterfacePtr<IQuery> filter;
  CInterfacePtr<IRecordBrowser> browser;
  if (FAILED(getUserFilter(request.user, table, filter.out()))) return E_FAIL;
  // Where a filter applies, the browser is made from the IDs of a filtered collection; otherwise
  // the database makes it straight from the query.
  if (filter) {
    const auto collection = newCollectionFor(request.object, query, false, filter);
    if (!collection || FAILED(browseAndClose(collection, fields, browser.out()))) return E_FAIL;
  } else if (FAILED(request.object->createRecordBrowser(query, fields, browser.out()))) {
    return E_FAIL;
  }
  // The number of records travels in the reply, beside the stub.
  int32_t count = 0;
  if (FAILED(browser->browseCount(&count)) ||
      FAILED(packs::record(record_browser_key::kCount, count).handOut(request.reply))) {
    return E_FAIL;
  }
  return handOutStub(CLSID_RecordBrowserServer, browser,
                     {.tableName = table, .catalog = this, .user = request.user, .rights = rights}, request.newSink);
}

// S_OK with a null list means that no filter applies and the user may see everything. That is not
// the same as an empty list, which means that he may see none of the records found. Callers have
// to tell the two apart.
HRESULT CDatabaseServer::findVisibleRecords(IUserInfo* user, IQuery* query, IUnsortedIDList** ids) {
  *ids = nullptr;
  CInterfacePtr<IQuery> filter;
  const auto database = served();
  if (!database || FAILED(getUserFilter(user, table_name::kAssetRecords, filter.out()))) return E_FAIL;
  if (!filter) return S_OK;
  const auto collection = newCollectionFor(database, query, false, filter);
  if (!collection) return E_FAIL;
  const ScopeGuard close([&] { collection->close(); });
  return getAllIDs(collection, ids);
}

HRESULT CDatabaseServer::newCollection(const Request& request) {
  const auto query = remote::loadQuery(packs::getPack(request.pack, key::kQuery), this, request.user);
  CXString table;
  if (!query || FAILED(query->getTableName(&table))) return E_FAIL;
  const bool holdsCategories = table == table_name::kCategories;

  // Before the filter, which may then be newer.
  const auto rights = remote::presentRights(request.user);
  CInterfacePtr<IQuery> filter;
  if (FAILED(getUserFilter(request.user, table, filter.out()))) return E_FAIL;
  const auto collection = newCollectionFor(request.object, query, false, filter);
  if (!collection) return E_FAIL;
  // Without a filter all categories are there already, and the tree is complete.
  if (holdsCategories && filter) {
    // The collection gains the ancestors of what the user may see, without which there is no tree.
    CInterfacePtr<IPack> tree;
    const auto restricted = collection.as<IEnterpriseCollection>();
    if (!restricted || FAILED(restricted->getCollectionCategories(1, tree.out()))) {
      // Closed by hand, since a guard would also close it on success, when the stub goes on using
      // it.
      collection->close();
      return E_FAIL;
    }
  }

  // Newer clients hear of categories through the collection itself.
  const bool isTold =
      !holdsCategories || (!clients_.hasProductCode(request.user) && !clients_.isNewerClient(request.user));
  // The rights are those read before the filter. The owner's target is left null for clients that
  // need no separate word about categories.
  const PartContext context{.tableName = table,
                            .catalog = this,
                            .user = request.user,
                            .rights = rights,
                            .ownerTarget = isTold ? clients_.getTargetOfUser(request.user) : nullptr};
  const HRESULT result = handOutStub(CLSID_CollectionServer, collection, context, request.newSink);
  // Without a stub nobody else would close the collection. After success it has to stay open for
  // the client.
  if (FAILED(result)) collection->close();
  return result;
}

// The engine names a pair of classes. The server's half is created here and given the catalog; the
// class of the client's half goes into the reply, so that the client can create it.
HRESULT CDatabaseServer::openDialog(const Request& request) {
  const auto engine = request.object.as<IDatabasePrivate>();
  CLSID server;
  CLSID client;
  if (!engine || FAILED(engine->getPropertiesDialogClassIDs(&server, &client))) return E_FAIL;
  const auto stub = createInstance<ISetBaseObject>(server);
  if (!stub || FAILED(stub->setBaseObject(request.object)) ||
      FAILED(packs::record(key::kDialogClass, client).handOut(request.reply))) {
    return E_FAIL;
  }
  return stub.as<IMessageSink>().handOut(request.newSink);
}
