// The messages of the stub, its life, and what it tells its clients.
#include "access/database/remote/database_server.h"

#include "access/access_error.h"
#include "access/database/database_error.h"
#include "access/database/remote/protocol.h"
#include "access/notify/listening.h"
#include "access/remote/category_protocol.h"
#include "access/remote/progress_link.h"
#include "access/remote/remote_error.h"
#include "access/remote/rights.h"
#include "base/values/pack_access.h"
#include "interfaces/database/id_pair_table.h"
#include "interfaces/database/remote_classes.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/users/permission_names.h"
#include "services/databases/repair_copy.h"

namespace message = database_message;
namespace key = database_key;

namespace {

// Answers the messages of clients for one catalog and passes its notifications on to them.
// handleMessage deals with departed peers and registrations itself and leaves the rest to the
// base, for which messages() pairs codes with handlers; many handlers are templates over a method
// of IDatabase. Answers about users are remembered per user and dropped when a peer goes or the
// catalog closes. Closing can start on either side: closeNow closes the catalog too, while
// hasClosed follows a catalog that has closed by itself. onIdle does the delayed work, such as
// sending expired clients away and finishing a pending close.
template <class Value>
Value valueOf(HRESULT (IDatabase::*)(Value*));
// Like valueOf, it is named only inside decltype and never called. It lets the compiler read a
// type from a method's signature: getTable takes an ITable**, so Part is ITable.
template <class Part>
Part partOf(HRESULT (IDatabase::*)(const CXString&, Part**));

}  // namespace

CDatabaseServer::CDatabaseServer(std::shared_ptr<const CServerPlugIns> plugIns, IUnknown* manager, int32_t catalogID,
                                 Admission mayOpen)
    : plugIns_(std::move(plugIns)), catalogID_(catalogID), mayOpen_(std::move(mayOpen)) {
  // Stays empty if the manager is null or lacks IDBManagerServer3. admit then lets everybody in,
  // and nameChanged has nobody to tell but the clients.
  manager_.set(queryInterface<IDBManagerServer3>(manager));
}

// ---- Messages

template <auto getter, FourCC itemKey>
HRESULT CDatabaseServer::answerWith(const Request& request) {
  // The type follows from the getter: one that takes a bool* gives a bool here. The braces give it
  // a defined value before the call.
  decltype(valueOf(getter)) value{};
  if (FAILED((request.object.get()->*getter)(&value))) return E_FAIL;
  return packs::record(itemKey, value).handOut(request.reply);
}

template <auto getter>
HRESULT CDatabaseServer::answerWithPack(const Request& request) {
  // The getter writes straight into the reply, so its pack goes out without a wrapping record.
  return (request.object.get()->*getter)(request.reply);
}

template <auto change>
HRESULT CDatabaseServer::order(const Request& request) {
  return (request.object.get()->*change)();
}

template <auto change>
HRESULT CDatabaseServer::orderWithPack(const Request& request) {
  return (request.object.get()->*change)(request.pack);
}

template <auto work>
HRESULT CDatabaseServer::maintain(const Request& request) {
  CInterfacePtr<IProgress> progress;
  // Progress goes back to the client that sent the request. If the link can't be made, the work is
  // not begun.
  if (!remote::createProgressServer(request.sender, &progress)) return E_FAIL;
  // Drops what was read from the tables before the work, which may change them.
  fieldDescriptions_.clearAll();
  return (request.object.get()->*work)(progress);
}

template <auto work>
HRESULT CDatabaseServer::repair(const Request& request) {
  // The work goes through maintain as a callback, so a repair gets the same progress link and
  // cleared descriptions as compacting.
  return duRepairKeepingCopy(request.object, [&] { return maintain<work>(request); });
}

template <auto opener, const CLSID& stubClass>
HRESULT CDatabaseServer::openPart(const Request& request) {
  const auto name = packs::get<CXString>(request.pack, key::kTable);
  CInterfacePtr<decltype(partOf(opener))> part;
  if (!name || FAILED((request.object.get()->*opener)(*name, part.out()))) return E_FAIL;
  // An opener may succeed without giving a part. The reply then has no new sink, and the client's
  // attach refuses an answer without a target.
  return part ? handOutStub(stubClass, part, {.tableName = *name, .catalog = this, .user = request.user},
                            request.newSink)
              : S_OK;
}

/// Old catalogs keep the categories of their records there, also those that a user may not see.
HRESULT CDatabaseServer::openIDPairs(const Request& request) {
  // Null means that the view could not be made. That refuses the request, so an unknown view is
  // not taken for an unlimited one.
  const auto view = viewOf(request.user, request.object);
  if (!view) return E_FAIL;
  if (view->categories) return fail(AccessError::kNotAllowed);
  return openPart<&IDatabase::getIDPairTable, CLSID_IDPairTableServer>(request);
}

// Pairs a code with its handler and, where given, with what it takes and the right it needs.
// Registration and departed peers are absent because handleMessage deals with them first. The
// category changes name no right here; changeCategoriesBy passes them on with `approved` false,
// and its template argument carries the code.
std::span<const CDatabaseServer::Message> CDatabaseServer::messages() const {
  using Self = CDatabaseServer;
  // Static, because the returned span only points to the entries and must stay valid after the
  // call.
  static constexpr Message kMessages[] = {
      // State and identity
      {message::kIsAccessible, &Self::answerWith<&IDatabase::queryWritable, message::kIsAccessible>},
      {message::kIsReadOnly, &Self::answerWith<&IDatabase::isReadOnly, message::kIsReadOnly>},
      {message::kIsDamaged, &Self::answerWith<&IDatabase::queryDamaged, message::kIsDamaged>},
      {message::kGetContainerMark, &Self::answerWith<&IDatabase::getContainerMark, message::kGetContainerMark>},
      {message::kHasPassword, &Self::answerWith<&IDatabase::hasWriteAccessPassword, message::kHasPassword>},
      {message::kGetPassword, &Self::answerPassword},
      {message::kSetPassword, &Self::setPassword, Takes::kPack, kChangeSettings},
      {message::kRemovePassword, &Self::order<&IDatabase::removeWriteAccessPassword>, Takes::kNothing, kChangeSettings},
      {message::kGetName, &Self::answerName},
      {message::kSetName, &Self::setName, Takes::kPack, kChangeSettings},
      {message::kGetLocation, &Self::answerWith<&IDatabase::getFilePath, key::kLocation>},
      {message::kGetFileRef, &Self::answerFileRef},
      {message::kGetStoredProperties, &Self::getStoredProperties},
      {message::kSetStoredProperties, &Self::setStoredProperties, Takes::kPack, kChangeSettings},
      {message::kGetSettings, &Self::getSettings},
      {message::kSetSettings, &Self::setSettings, Takes::kPack, kChangeSettings},
      {message::kGetUserPermissions, &Self::answerWithPack<&IDatabase::getUserPermissions>},
      {message::kSetUserPermissions, &Self::orderWithPack<&IDatabase::setUserPermissions>, Takes::kPack,
       kChangeSettings},
      {message::kGetGroups, &Self::getGroups},
      {message::kSetGroups, &Self::setGroups, Takes::kPack, kChangeSettings},
      {message::kMakeTableName, &Self::makeTableName, Takes::kPack},
      {message::kGetCommandsClass, &Self::getCommandsClass},
      {message::kGetActivity, &Self::getActivity},

      // Maintenance
      {message::kCanCompact, &Self::answerWith<&IDatabase::canCompact, message::kCanCompact>},
      {message::kCompact, &Self::maintain<&IDatabase::compact>, Takes::kNothing, kChangeSettings},
      {message::kCanRepair, &Self::answerWith<&IDatabase::canRepair, key::kCanRepair>},
      {message::kRepair, &Self::repair<&IDatabase::repairCatalog>, Takes::kNothing, kChangeSettings},
      {message::kCanRebuild, &Self::answerWith<&IDatabase::canRebuild, message::kCanRebuild>},
      {message::kRebuild, &Self::repair<&IDatabase::repairCatalogLocally>, Takes::kNothing, kChangeSettings},
      {message::kCanBackup, &Self::answerWith<&IDatabase::canBackup, message::kCanBackup>},
      {message::kBackup, &Self::backUp, Takes::kPack, kBackUp},
      {message::kStoreDefaultLayout, &Self::order<&IDatabase::storeAsDefaultLayout>, Takes::kNothing,
       Right::kAdministrator},
      {message::kResetDefaultLayout, &Self::order<&IDatabase::reloadDefaultLayout>, Takes::kNothing,
       Right::kAdministrator},

      // Parts
      {message::kOpenTable, &Self::openPart<&IDatabase::getTable, CLSID_TableServer>, Takes::kPack},
      {message::kCreateTable, &Self::openPart<&IDatabase::createTable, CLSID_TableServer>, Takes::kPack,
       kChangeSettings},
      {message::kCreateFieldTable, &Self::openPart<&IDatabase::createTableKind1, CLSID_TableServer>, Takes::kPack,
       kChangeSettings},
      {message::kOpenStringList, &Self::openPart<&IDatabase::getStringListTable, CLSID_StringListTableServer>,
       Takes::kPack},
      {message::kCreateStringList, &Self::openPart<&IDatabase::createStringListTable, CLSID_StringListTableServer>,
       Takes::kPack, kChangeSettings},
      {message::kOpenIDPairs, &Self::openIDPairs, Takes::kPack},
      {message::kCreateIDPairs, &Self::openPart<&IDatabase::createIDPairTable, CLSID_IDPairTableServer>, Takes::kPack,
       kChangeSettings},
      {message::kDeleteTable, &Self::deleteTable, Takes::kPack, kChangeSettings},
      {message::kNewRecordBrowser, &Self::newRecordBrowser, Takes::kPack},
      {message::kNewCollection, &Self::newCollection, Takes::kPack},
      {message::kFindHiddenAssets, &Self::findHiddenAssets, Takes::kPack},
      {message::kHasHiddenRecord, &Self::hasHiddenRecord, Takes::kPack},
      {message::kHasDialog, &Self::answerWith<&IDatabase::hasPropertiesDialog, key::kHasDialog>},
      {message::kOpenDialog, &Self::openDialog},

      // Categories
      {category_message::kExport, &Self::exportCategories},
      {category_message::kAdd, &Self::changeCategoriesBy<category_message::kAdd>, Takes::kPack},
      {category_message::kAddRelated, &Self::changeCategoriesBy<category_message::kAddRelated>, Takes::kPack},
      {category_message::kAddNumbered, &Self::changeCategoriesBy<category_message::kAddNumbered>, Takes::kPack},
      {category_message::kAddFolder, &Self::changeCategoriesBy<category_message::kAddFolder>, Takes::kPack},
      {category_message::kAddURI, &Self::changeCategoriesBy<category_message::kAddURI>, Takes::kPack},
      {category_message::kDelete, &Self::changeCategoriesBy<category_message::kDelete>, Takes::kPack},
      {category_message::kCheckDeletion, &Self::checkDeletion, Takes::kPack},
      {category_message::kMove, &Self::changeCategoriesBy<category_message::kMove>, Takes::kPack},
      {category_message::kMakeOrdinary, &Self::changeCategoriesBy<category_message::kMakeOrdinary>, Takes::kPack},
      {category_message::kMakeRelated, &Self::changeCategoriesBy<category_message::kMakeRelated>, Takes::kPack},
      {category_message::kMakeNumbered, &Self::changeCategoriesBy<category_message::kMakeNumbered>, Takes::kPack},
      {category_message::kMakeFolder, &Self::changeCategoriesBy<category_message::kMakeFolder>, Takes::kPack},
      {category_message::kMakeURI, &Self::changeCategoriesBy<category_message::kMakeURI>, Takes::kPack},
      {category_message::kMakeMaster, &Self::changeCategoriesBy<category_message::kMakeMaster>, Takes::kPack},
      {category_message::kRename, &Self::changeCategoriesBy<category_message::kRename>, Takes::kPack},

      // Clients
      {message::kCountClients, &Self::countClients},
      {message::kFindAdministrator, &Self::findAdministrator},
      {message::kGetClient, &Self::getClient, Takes::kPack},
      {message::kDisconnectAll, &Self::disconnectAll, Takes::kPack, kChangeSettings},
      {message::kDisconnectClient, &Self::disconnectClient, Takes::kPack, Right::kAdministrator},
      {message::kDisconnectUser, &Self::disconnectUser, Takes::kPack, Right::kAdministrator},
      {message::kClose, &Self::closeOnRequest, Takes::kPack, Right::kAdministrator},
      {message::kPing, &Self::ping},
      {message::kCommitForShutdown, &Self::commitForShutdown},

      // Server modules and mirroring
      {message::kTextToModule, &Self::sendToModule, Takes::kPack},
      {message::kDataToModule, &Self::sendToModule, Takes::kPack},
      {message::kBeginMirrorReload, &Self::beginMirrorReload, Takes::kNothing, kMirror},
      {message::kEndMirrorReload, &Self::endMirrorReload, Takes::kNothing, kMirror},
      {message::kAddMirrorEntry, &Self::addMirrorEntry, Takes::kPack, kMirror},
      {message::kUpdateMirrorEntry, &Self::updateMirrorEntry, Takes::kPack, kMirror},
      {message::kDeleteMirrorEntry, &Self::deleteMirrorEntry, Takes::kPack, kMirror},
      {message::kCountMirrorEntries, &Self::countMirrorEntries, Takes::kPack, kMirror},
      {message::kGetMirrorEntry, &Self::getMirrorEntry, Takes::kPack, kMirror},
  };
  return kMessages;
}

HRESULT CDatabaseServer::admit(IUserInfo* user) {
  // Whoever answers lives as long as the manager.
  const auto manager = manager_.get();
  // With no check to make, no manager left or no user given, nobody is turned away.
  if (!mayOpen_ || !manager || !user) return S_OK;
  // Whoever has only been given time to finish is asked for again, until he has left.
  bool isLeaving = false;
  // For a user with time to leave, the lambda gives false without calling mayOpen_, so no consent
  // is remembered that would outlast his time.
  const bool mayStay = admitted_.get(user, [&] {
    isLeaving = clients_.hasTimeToLeave(user);
    return !isLeaving && mayOpen_(user);
  });
  // For a leaving user, mayStay is false and isLeaving true, so mayOpen_ is asked here, outside
  // the remembered answers. For a user who was plainly refused, isLeaving stays false and the
  // refusal stands without a second question.
  return toResult(mayStay || (isLeaving && mayOpen_(user)));
}

bool CDatabaseServer::mayUse(Right right, const Request& request) {
  const auto check = [&](const char16_t* permission) {
    return remote::checkCatalogPermission(request.user, request.object, permission);
  };
  // The three rights of this class, numbered 16 to 18, are looked up as permissions of the user on
  // this catalog. Others, such as kAdministrator, are left to the base.
  if (right == kChangeSettings) return check(permission::kModifyCatalogSettings);
  if (right == kBackUp) return check(permission::kBackupAdmin);
  if (right == kMirror) return check(permission::kManageCatalogMirroring);
  return Stub::mayUse(right, request);
}

HRESULT CDatabaseServer::handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                                       IMessageSink** newSink) {
  // Comes before the test for an open catalog, so the entries of a user are released even after
  // closing.
  if (code == kMessagePeerGone) {
    // One client of many.
    clients_.removeDeadTargets();
    views_.forget(user);
    admitted_.forget(user);
    toldOfRights_.forget(user);
    knownProperties_.forget(user);
    openRecords_.forget(user);
    return S_OK;
  }
  // A request to close a catalog that is already closed has reached its aim and succeeds.
  // Everything else learns that the sink is closed.
  if (!served()) return code == message::kClose ? S_OK : kSinkClosed;
  if (code != message::kRegistration) {
    return Stub::handleMessage(user, code, request, sender, reply, newSink);
  }
  // From here on the client hears of every change.
  if (user) tellOfNewRights(user);
  const HRESULT result = clients_.handleRegistration(request, user, sender, reply);
  // The catalog may have closed, and told those who were registered, in the meantime.
  if (!served()) clients_.closeAllTargets();
  return result;
}

// ---- Life

HRESULT CDatabaseServer::setBaseObject(IUnknown* object) {
  const auto database = queryInterface<IDatabase>(object);
  if (!database) return fail(AccessError::kBadArgument);
  // The category messages need this interface, so a catalog without it is refused at once and not
  // at the first such message.
  if (!database.as<IDBCategories>()) return fail(DatabaseError::kComponentNotCreated);
  {
    // nameChanged writes the same field under this lock. The block ends before listening starts,
    // so the lock is not held while other objects are called.
    const std::scoped_lock guard(nameLock_);
    database->getCatalogName(&name_);
  }
  if (!listening::start<INotifyClosing, INotifyDBProperties>(database, this)) {
    return fail(DatabaseError::kMissingInterface);
  }
  // Comes last, so an object that failed one of the checks above is not served.
  return Stub::setBaseObject(database);
}

/// Called for every client that opens the catalog, with the same object.
HRESULT CDatabaseServer::setConnectionManager(IUnknown* manager) {
  // Only the call that fills the empty reference starts listening. If three clients open the
  // catalog, onIdle is still registered once. After closing, served() gives nothing and no
  // listening begins.
  if (manager && served() && connections_.setIfEmpty(manager)) listening::start<INotifyIdle>(manager, this);
  return S_OK;
}

/// The connection manager does not keep its listeners alive.
void CDatabaseServer::stopIdling() {
  // Taking the reference also empties it, so a second call does nothing. Both closed and
  // finalRelease call this.
  if (const auto connections = connections_.take()) listening::stop<INotifyIdle>(connections.get(), this);
}

// Undoes what setBaseObject and setConnectionManager have started, and drops what was remembered
// for users of this catalog.
void CDatabaseServer::closed(IDatabase* database) {
  closingPending_ = false;
  stopIdling();
  listening::stop<INotifyClosing, INotifyDBProperties>(database, this);
  views_.forgetAll();
  admitted_.forgetAll();
  toldOfRights_.forgetAll();
  knownProperties_.forgetAll();
  manager_.set(nullptr);
}

void CDatabaseServer::closeNow() {
  // Fetched before close(), after which served() no longer gives the catalog that must be closed
  // at the end.
  const auto database = served();
  // Clients that are to wait for the catalog must be cut off before closeAllTargets, which ends
  // the proxies for good.
  if (clientsWait_) clients_.cutOff(CServerTargetList::everybody());
  close();
  clients_.closeAllTargets();
  // By now closed has stopped the listening, so the catalog's own notice of closing doesn't come
  // back to hasClosed.
  if (database) database->closeCatalog();
}

HRESULT CDatabaseServer::hasClosed() {
  const CInterfacePtr<IUnknown> self = unknown();  // The catalog's reference may be the last.
  // The catalog is already closing here, so unlike closeNow this doesn't call closeCatalog.
  close();
  clients_.closeAllTargets();
  return S_OK;
}

HRESULT CDatabaseServer::onIdle(bool* moreWork) {
  const auto database = served();
  if (!database) return S_OK;
  // A catalog that waits to be closed gets no more idle work. If the work fails, the round ends
  // here, and the clients are looked after in a later one.
  if (!closingPending_ && FAILED(database->processIdle(moreWork))) return E_FAIL;
  // Clients whose time is up are only cut off if they are to wait for the catalog, and otherwise
  // lose their proxies.
  clientsWait_ ? clients_.cutOffExpired() : clients_.closeExpiredTargets();
  closeForRefused();
  // Rights are compared in idle rounds, so a change reaches a user's programs with some delay and
  // not at the moment it is made.
  for (const auto& user : clients_.getUsers()) tellOfNewRights(user);
  idleParts_.notify(&INotifyIdle::onIdle, moreWork);
  if (!closingPending_) return S_OK;
  // Dead targets go first, so a client that vanished without a word can't hold up the close. With
  // two targets, one of them dead, the count is 1 and the catalog stays open; once the other
  // leaves, a later round finds 0 and closes.
  clients_.removeDeadTargets();
  if (clients_.getCount() == 0) closeNow();
  return S_OK;
}

// ---- For the stubs of the catalog's parts

HRESULT CDatabaseServer::getDatabase(IDatabase** database) {
  // Holds a reference of its own, so the catalog can't vanish between the test and handing it out.
  const auto open = served();
  return open ? open.handOut(database) : fail(AccessError::kNoTarget);
}

const CServerPlugIns* CDatabaseServer::tablePlugIns() {
  // The pointer is borrowed: plugIns_ owns the object and is fixed for the life of this stub. Null
  // tells a table stub that it has no transaction modules to ask.
  return plugIns_ && plugIns_->hasTableTransactionModules() ? plugIns_.get() : nullptr;
}

HRESULT CDatabaseServer::getFieldDescriptions(ITable* table, const CXString& tableName, int32_t language,
                                              IPack** list) {
  // Kept by table name and language. clearFieldDescriptions drops those of one table, maintain
  // drops all.
  return fieldDescriptions_.get(table, tableName, language).handOut(list);
}

HRESULT CDatabaseServer::isAdministratorConnected(bool* connected) {
  *connected = clients_.findAdministrator().has_value();
  return S_OK;
}

HRESULT CDatabaseServer::isUserConnected(const CXString& userKey, bool* connected) {
  *connected = clients_.isUserConnected(userKey);
  return S_OK;
}

// ---- What the catalog tells

HRESULT CDatabaseServer::tellClients(int32_t code, IPack* pack) {
  // The result doesn't depend on the clients, so a catalog that notifies this stub isn't told of
  // one that can't be reached.
  clients_.broadcast(code, pack);
  return S_OK;
}

HRESULT CDatabaseServer::nameChanged(const CXString& name) {
  tellClients(message::kNameChanged, packs::record(key::kName, name));
  // Starts as the new name and is swapped with the stored one. If name_ is "A" and the new name
  // "B", name_ ends as "B" and oldName as "A", which the manager needs to find the entry.
  CXString oldName = name;
  {
    // Held for the swap only; the manager is called without the lock.
    const std::scoped_lock guard(nameLock_);
    std::swap(name_, oldName);
  }
  // Only a manager with IDBManagerServer4 can rename. With an older one, or none, the change still
  // counts as successful.
  const auto manager = manager_.get().as<IDBManagerServer4>();
  return manager ? manager->renameCatalog(catalogID_, oldName, name) : S_OK;
}

// This notice and the ones below without a pack tell only that something has changed; the new
// state is not sent along.
HRESULT CDatabaseServer::writeAccessPasswordChanged() { return tellClients(message::kPasswordChanged, nullptr); }
HRESULT CDatabaseServer::catalogPropertiesChanged() { return tellClients(message::kPropertiesChanged, nullptr); }
HRESULT CDatabaseServer::isDamaged() { return tellClients(message::kIsDamaged, nullptr); }
HRESULT CDatabaseServer::userPermsChanged() { return tellClients(message::kUserPermissionsChanged, nullptr); }

HRESULT CDatabaseServer::accessibleHasChanged(bool accessible) {
  // Here the new state goes along, under the same key as in the answer to the question
  // kIsAccessible, so a client can read both alike.
  return tellClients(message::kIsAccessible, packs::record(message::kIsAccessible, accessible));
}
