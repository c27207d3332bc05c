// The tables, lists, collections and dialogs of a served catalog. Each is a proxy of its own.
#include "access/database/database_error.h"
#include "access/database/remote/database_client.h"
#include "access/database/remote/protocol.h"
#include "access/remote/served_catalog.h"
#include "access/tables/remote/record_browser_client.h"
#include "access/tables/remote/record_browser_protocol.h"
#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/id_pair_table.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/remote_classes.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/table.h"

namespace message = database_message;
namespace key = database_key;

namespace {

// Turns calls on a remote catalog into messages, and the targets that come back into local
// objects. A request is packed and sent with ask; a proxy is then made and attached to the target
// of the answer. Named tables and lists are also kept in parts_, so opening a name again gives the
// same object without a message, until deleteTable drops it. Record browsers and collections are
// not kept there. The questions about hidden records bring back plain values, and the dialog is
// created here from a class that the server names.
CInterfacePtr<IMessageClient> newProxy(const CLSID& proxyClass) {
  auto proxy = createInstance<IMessageClient>(proxyClass);
  if (!proxy) fail(DatabaseError::kComponentNotCreated);
  return proxy;
}

template <class Part>
HRESULT attach(IMessageClient* proxy, ITarget* target, Part** part) {
  // An answer can succeed and still bring no target. That becomes an error here, so a caller
  // doesn't get a proxy with nothing behind it.
  if (!target) return fail(AccessError::kNullResult);
  // The target is attached before the interface is handed out, so a proxy that refuses its target
  // doesn't reach the caller.
  return proxy && SUCCEEDED(proxy->attachTarget(target)) ? queryInterface<Part>(proxy).handOut(part) : E_FAIL;
}

}  // namespace

// ---- Tables and lists, by name

template <class Part>
HRESULT CDatabaseClient::openPart(int32_t code, const CLSID& proxyClass, const CXString& name, Part** part) {
  if (!part) return fail(AccessError::kNullResult);
  *part = nullptr;
  // Checked before the lookup, so a part kept from earlier is not handed out once the connection
  // is gone.
  if (!getTarget()) return fail(AccessError::kNotConnected);
  const auto known = parts_->find(name);
  if (!known) return createPart(code, proxyClass, name, part);
  // One name stands for one kind of part. If "A" was opened by getTable and is now asked for by
  // getStringListTable, the kept proxy lacks IStringListTable, and the call fails without a
  // message to the server.
  const auto asked = known.as<Part>();
  return asked ? asked.handOut(part) : fail(DatabaseError::kOtherKindOfTable);
}

// Serves openPart for a name not yet known, and the create methods directly. It doesn't look into
// parts_, so a request to create goes to the server even if the name is known here.
template <class Part>
HRESULT CDatabaseClient::createPart(int32_t code, const CLSID& proxyClass, const CXString& name, Part** part) {
  if (!part) return fail(AccessError::kNullResult);
  *part = nullptr;
  const auto request = packs::record(key::kTable, name);
  // A request that could not be packed leaves an empty answer, so both failures end at the same
  // test below.
  const Answer answer = request ? ask(code, request) : Answer();
  if (!answer) return E_FAIL;

  const auto proxy = newProxy(proxyClass);
  CInterfacePtr<Part> created;
  if (FAILED(attach(proxy, answer.target, created.out()))) return E_FAIL;
  // The part must close with its catalog.
  const auto closing = proxy.template as<INotifyClosing>();
  // A proxy without INotifyClosing is accepted as it is. One that has it must be registered, or
  // the call fails before the part gets into parts_.
  if (closing && FAILED(addListener(INotifyClosing::kIID, closing))) return E_FAIL;
  // Reached only with an attached and registered proxy, so later calls of openPart can hand the
  // entry out unchecked.
  parts_->put(name, created);
  return created.handOut(part);
}

HRESULT CDatabaseClient::getTable(const CXString& name, ITable** table) {
  return openPart(message::kOpenTable, CLSID_TableClient, name, table);
}

HRESULT CDatabaseClient::getStringListTable(const CXString& name, IStringListTable** table) {
  return openPart(message::kOpenStringList, CLSID_StringListTableClient, name, table);
}

HRESULT CDatabaseClient::getIDPairTable(const CXString& name, IIDPairTable** table) {
  return openPart(message::kOpenIDPairs, CLSID_IDPairTableClient, name, table);
}

HRESULT CDatabaseClient::createTable(const CXString& name, ITable** table) {
  return createPart(message::kCreateTable, CLSID_TableClient, name, table);
}

// Uses the same proxy class as createTable; only the message tells the server which kind to make.
HRESULT CDatabaseClient::createTableKind1(const CXString& name, ITable** table) {
  return createPart(message::kCreateFieldTable, CLSID_TableClient, name, table);
}

HRESULT CDatabaseClient::createStringListTable(const CXString& name, IStringListTable** table) {
  return createPart(message::kCreateStringList, CLSID_StringListTableClient, name, table);
}

HRESULT CDatabaseClient::createIDPairTable(const CXString& name, IIDPairTable** table) {
  return createPart(message::kCreateIDPairs, CLSID_IDPairTableClient, name, table);
}

HRESULT CDatabaseClient::deleteTable(const CXString& name) {
  // The server decides first. If it refuses, the proxy stays known under its name.
  if (FAILED(tell(message::kDeleteTable, packs::record(key::kTable, name)))) return E_FAIL;
  // Without this, openPart would go on handing out the proxy of the deleted table, even after a
  // new one got the same name.
  parts_->remove(name);
  return S_OK;
}

HRESULT CDatabaseClient::makeUniqueTableName(const CXString& wanted, CXString* name) {
  const auto request = packs::record(key::kTable, wanted);
  // The same key carries the wanted name in the request and the resulting name in the reply.
  return request ? fetch(message::kMakeTableName, key::kTable, name, request) : E_FAIL;
}

// ---- Queries

HRESULT CDatabaseClient::createRecordBrowser(IQuery* query, IIDList* fieldIDs, IRecordBrowser** browser) {
  if (!query || !fieldIDs || !browser) return fail(AccessError::kNullResult);
  *browser = nullptr;
  const auto saved = packs::save(query);
  const auto fields = id_lists::read(fieldIDs);
  // The query travels in its saved form and the fields as a list of numbers. The list is
  // dereferenced only after both have been read.
  const auto request = saved && fields ? packs::record(key::kQuery, saved, key::kFields, *fields) : nullptr;
  const Answer answer = request ? ask(message::kNewRecordBrowser, request) : Answer();
  if (!answer) return E_FAIL;
  // The count is optional: without a pack or without the key, the browser is made with no count
  // rather than with zero.
  const auto count = answer.pack ? packs::find<int32_t>(answer.pack, record_browser_key::kCount) : std::nullopt;
  return attach(makeObject<CRecordBrowserClient>(count), answer.target, browser);
}

HRESULT CDatabaseClient::createCollection(IQuery* query, ICollection** collection) {
  return createCollection(query, false, nullptr, collection);
}

HRESULT CDatabaseClient::createCollection(IQuery* query, bool unfiltered, IQuery*, ICollection** collection) {
  if (!query || !collection) return fail(AccessError::kNullResult);
  *collection = nullptr;
  const auto saved = packs::save(query);
  const auto request = saved ? packs::record(key::kUnfiltered, unfiltered, key::kQuery, saved) : nullptr;
  const Answer answer = request ? ask(message::kNewCollection, request) : Answer();
  CXString table;
  // The table name is read from the caller's own query, since the proxy class alone doesn't tell
  // what the collection holds.
  if (!answer || FAILED(query->getTableName(&table))) return E_FAIL;
  const auto proxy = newProxy(CLSID_CollectionClient);
  const auto ofCategories = table == table_name::kCategories ? proxy.as<ICategoryCollectionProxy>() : nullptr;
  // Set before attach, so the proxy already knows its kind when it gets its target.
  if (ofCategories) ofCategories->setHoldsCategories();
  return attach(proxy, answer.target, collection);
}

HRESULT CDatabaseClient::exportCollectionCategories(ICollection*, IPack**) { return fail(AccessError::kNoTarget); }

template <class Ask>
HRESULT CDatabaseClient::askForHidden(const Ask& ask) {
  HRESULT result = E_FAIL;
  // The error is caught first and looked at before it is reported, so that one particular code can
  // be dropped silently.
  const auto failure = SavedError::of([&] { result = ask(); });
  // An older server can't tell.
  if (failure.code() == static_cast<int32_t>(AccessError::kUnknownMessage)) return S_OK;
  failure.report();
  return result;
}

HRESULT CDatabaseClient::findHidden(IPack* assets, std::vector<int32_t>* hidden) {
  // Emptied first, because askForHidden may return S_OK without filling it. The caller then sees
  // no hidden assets.
  hidden->clear();
  const auto request = packs::record(key::kAssets, assets);
  return askForHidden([&] { return fetch(message::kFindHiddenAssets, key::kAssets, hidden, request); });
}

HRESULT CDatabaseClient::hasHiddenRecord(IPack* asset, bool* hidden) {
  *hidden = false;
  CXString name;
  const auto user = server().as<IServerUser>();
  if (FAILED(getCatalogName(&name))) return E_FAIL;
  // Saves the round trip for a user who can't miss records of this catalog. Without an IServerUser
  // the server is asked.
  if (user && !user->mayMissRecordsOf(name)) return S_OK;
  return askForHidden([&] { return fetch(message::kHasHiddenRecord, message::kHasHiddenRecord, hidden, asset); });
}

// ---- The engine's properties dialog

HRESULT CDatabaseClient::hasPropertiesDialog(bool* present) {
  return fetch(message::kHasDialog, key::kHasDialog, present);
}

HRESULT CDatabaseClient::showPropertiesDialog(intptr_t owner) {
  const Answer answer = ask(message::kOpenDialog);
  if (!answer) return E_FAIL;
  CLSID dialogClass;
  // Both are needed: the target to talk to, and the class of the dialog to create on this side.
  if (!answer.target || !packs::read(answer.pack, key::kDialogClass, &dialogClass)) {
    return fail(AccessError::kNullResult);
  }
  const auto dialog = createInstance<IUnknown>(dialogClass);
  // IMessageClient2 is preferred because it also takes the owner window. A dialog with only
  // IMessageClient is shown without one.
  if (const auto withOwner = dialog.as<IMessageClient2>()) return withOwner->attachTarget(answer.target, owner);
  const auto client = dialog.as<IMessageClient>();
  return client ? client->attachTarget(answer.target) : fail(DatabaseError::kMissingInterface);
}
