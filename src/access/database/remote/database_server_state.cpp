// The catalog's name, properties and settings, and its backups.
#include <set>

#include "access/database/database_error.h"
#include "access/database/database_settings.h"
#include "access/database/remote/database_server.h"
#include "access/database/remote/protocol.h"
#include "access/manager/catalog_list.h"
#include "access/manager/server_volumes.h"
#include "access/remote/progress_link.h"
#include "access/remote/remote_error.h"
#include "access/remote/rights.h"
#include "base/resources/module_resources.h"
#include "base/security/thread_context.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/users/permission_names.h"
#include "platform/system/file_system.h"
#include "services/triggers/trigger_manager.h"
#include "services/utilities/identifiers.h"

namespace key = database_key;

namespace {

/// Held from the check of a new name until the catalog has it. Else two catalogs could get the same name at once.
std::mutex newNames;

// Equal only if both type and bytes agree, so a number and a text that happen to have the same
// bytes still differ.
struct Item {
  FourCC type = 0;
  std::vector<uint8_t> data;
  bool operator==(const Item&) const = default;
};

/// Nothing for one that is missing or can't be read.
std::optional<Item> itemOf(IPack* pack, FourCC key) {
  Item item;
  int32_t length = 0;
  if (!packs::has(pack, key) || FAILED(pack->recGetItemInfo(key, &item.type, &length))) return std::nullopt;
  // The length just learnt sets the size of the buffer, and goes into recGetData() again as the
  // room there is.
  item.data.resize(length);
  return SUCCEEDED(pack->recGetData(key, item.data.data(), &length)) ? std::optional(std::move(item)) : std::nullopt;
}

/// Gives `changed` the item that `stored` has, or has not.
bool keepStored(IPack* stored, FourCC key, IPack* changed) {
  // Deleting comes first so that an item which `stored` lacks ends up missing in `changed` as
  // well. The next line then has nothing to add.
  if (packs::has(changed, key) && FAILED(changed->recDeleteItem(key))) return false;
  if (!packs::has(stored, key)) return true;
  // Copied as raw bytes with its type, so this works for items of any type.
  const auto item = itemOf(stored, key);
  return item && SUCCEEDED(changed->recPutData(key, item->type, item->data.data(), item->data.size()));
}

/// Programs send all properties back, and somebody else may have changed some since this one has read them.
bool keepWhatOthersChanged(IPack* stored, IPack* known, IPack* changed) {
  // Keys of both packs are needed: one that somebody else has added is in `stored` alone, one that
  // this program has added is in `changed` alone.
  std::set<FourCC> keys;
  for (IPack* const pack : {stored, changed}) {
    for (int32_t index = 0, count = packs::count(pack); index < count; ++index) {
      FourCC key = 0;
      if (FAILED(pack->recGetKeyAt(index, &key))) return false;
      keys.insert(key);
    }
  }
  // An item that the program sends back as it got it takes the stored value; one that it has
  // changed stays. If it knew 1 and 2 is stored by now, sending 1 gives 2, but sending 3 gives 3.
  // An item in neither `known` nor `changed` counts as unchanged too, so what others have added is
  // kept.
  return std::ranges::all_of(
      keys, [&](FourCC key) { return itemOf(known, key) != itemOf(changed, key) || keepStored(stored, key, changed); });
}

/// Whoever does not manage the mirroring gets its settings without the password for the other server.
bool withoutMirrorPassword(IUserInfo* user, IDatabase* catalog, IPack* properties) {
  // The password lies two packs deep, in the configuration within the mirroring. Where a level or
  // the password itself is missing, there is nothing to take out, and that is a success.
  const auto mirroring = packs::findPack(properties, catalog_property::kMirroring);
  const auto configuration = mirroring ? packs::findPack(mirroring, mirror_key::kConfiguration) : nullptr;
  if (!configuration || !packs::has(configuration, mirror_key::kPassword) ||
      remote::hasCatalogPermission(user, catalog, permission::kManageCatalogMirroring)) {
    return true;
  }
  // Put back from the inside out, so that the change reaches `properties` even if the inner packs
  // are copies. On false the callers send no answer at all, rather than one that might still have
  // the password.
  return SUCCEEDED(configuration->recDeleteItem(mirror_key::kPassword)) &&
         packs::put(mirroring, mirror_key::kConfiguration, configuration) &&
         packs::put(properties, catalog_property::kMirroring, mirroring);
}

// Null if the table can't be opened or the plug-ins make no checks for it. The caller has to
// close() what it gets.
CInterfacePtr<CTableTransactions> approvalOf(const CServerPlugIns& plugIns, IDatabase* database, IUserInfo* user,
                                             const CXString& tableName) {
  CInterfacePtr<ITable> table;
  if (FAILED(database->getTable(tableName, table.out()))) return nullptr;
  return plugIns.createTableTransactions(database, user, tableName, table);
}

}  // namespace

// ---- Identity

HRESULT CDatabaseServer::answerName(const Request& request) {
  CXString name;
  if (FAILED(request.object->getCatalogName(&name))) return E_FAIL;
  // Just the answer gets this text; the catalog itself stays nameless.
  if (name.isEmpty()) name = moduleString(DatabaseText::kNamelessCatalog);
  return packs::record(key::kName, name).handOut(request.reply);
}

// Without a manager any name will do. The present name goes along with the new one, so the manager
// can tell the two apart. Callers hold newNames from this check until the name is set.
bool CDatabaseServer::checkName(IDatabase* database, const CXString& name) {
  const auto manager = manager_.get().as<IDBManagerServer4>();
  CXString present;
  return !manager || (SUCCEEDED(database->getCatalogName(&present)) &&
                      SUCCEEDED(manager->checkCatalogName(catalogID_, present, name)));
}

HRESULT CDatabaseServer::setName(const Request& request) {
  const auto name = packs::get<CXString>(request.pack, key::kName);
  const std::scoped_lock naming(newNames);
  return name && checkName(request.object, *name) ? request.object->setCatalogName(*name) : E_FAIL;
}

/// Its digest, with which a client checks what its user types. Whoever may change nothing has no use for it.
HRESULT CDatabaseServer::answerPassword(const Request& request) {
  using namespace permission;
  constexpr const char16_t* kChanges[] = {kModifyRecords, kModifyCategories, kModifyCatalogSettings};
  // One of the three permissions is enough. With none of them the password is not even read, and
  // the request still succeeds, with an empty item.
  const bool mayChange = std::ranges::any_of(kChanges, [&](const char16_t* permission) {
    return remote::hasCatalogPermission(request.user, request.object, permission);
  });
  CXString password;
  if (mayChange && FAILED(request.object->getWriteAccessPassword(&password))) return E_FAIL;
  return packs::record(key::kPassword, password).handOut(request.reply);
}

HRESULT CDatabaseServer::setPassword(const Request& request) {
  const auto password = packs::get<CXString>(request.pack, key::kPassword);
  return password ? request.object->setWriteAccessPassword(*password) : E_FAIL;
}

// The flag is always sent, the file reference only if there is one. A reference that exists but
// can't be saved makes the request fail, instead of looking like a missing one.
HRESULT CDatabaseServer::answerFileRef(const Request& request) {
  CInterfacePtr<IFileRef> file;
  bool known = false;
  if (FAILED(request.object->getFileRef(file.out(), &known))) return E_FAIL;
  const auto reply = packs::record(key::kHasFileRef, known);
  if (!reply) return E_FAIL;
  const auto saved = file ? packs::save(file) : nullptr;
  return !file || (saved && packs::put(reply, key::kFileRef, saved)) ? reply.handOut(request.reply) : E_FAIL;
}

HRESULT CDatabaseServer::makeTableName(const Request& request) {
  const auto wanted = packs::get<CXString>(request.pack, key::kTable);
  CXString name;
  if (!wanted || FAILED(request.object->makeUniqueTableName(*wanted, &name))) return E_FAIL;
  return packs::record(key::kTable, name).handOut(request.reply);
}

HRESULT CDatabaseServer::getCommandsClass(const Request& request) {
  const auto engine = request.object.as<IDatabasePrivate>();
  CLSID commands;
  if (!engine || FAILED(engine->getCommandsClassID(&commands))) return E_FAIL;
  return packs::record(key::kCommandsClass, commands).handOut(request.reply);
}

// The figure comes from the connection manager and not from the catalog. It is filed under the
// message's own code, not under one of the keys used elsewhere.
HRESULT CDatabaseServer::getActivity(const Request& request) {
  const auto services = connections_.get().as<IConnectionMgrServices>();
  if (!services) return fail(AccessError::kNullResult);
  double activity = 0;
  if (FAILED(services->getActivity(&activity))) return E_FAIL;
  return packs::record(database_message::kGetActivity, activity).handOut(request.reply);
}

HRESULT CDatabaseServer::getGroups(const Request& request) {
  const auto groups = request.object.as<IGroups>();
  return groups ? groups->getGroups(request.reply) : fail(DatabaseError::kComponentNotCreated);
}

HRESULT CDatabaseServer::setGroups(const Request& request) {
  const auto groups = request.object.as<IGroups>();
  return groups ? groups->setGroups(request.pack) : fail(DatabaseError::kComponentNotCreated);
}

// ---- Settings

HRESULT CDatabaseServer::getStoredProperties(const Request& request) {
  // Readers share the lock; setStoredProperties() and setSettings() take it alone, so nobody reads
  // properties that are half changed.
  const std::shared_lock guard(settingsLock_);
  CInterfacePtr<IPack> properties;
  if (FAILED(request.object->getCatalogProperties(properties.out())) ||
      !withoutMirrorPassword(request.user, request.object, properties)) {
    return E_FAIL;
  }
  // Remembers what this user was shown, after the password has been taken out, as the basis on
  // which setStoredProperties() tells his changes from those of others. Without a user there is
  // nobody to remember it for.
  if (request.user) knownProperties_.put(request.user, packs::clone(properties));
  return properties.handOut(request.reply);
}

/// Where the user may not change an item, it stays as it is.
HRESULT CDatabaseServer::setStoredProperties(const Request& request) {
  using namespace catalog_property;
  // Held from reading the stored properties until the merged ones are written. Otherwise a change
  // made in between would be overwritten unseen.
  const std::scoped_lock guard(settingsLock_);
  const auto may = [&](const char16_t* permission) {
    return remote::hasCatalogPermission(request.user, request.object, permission);
  };
  CInterfacePtr<IPack> stored;
  // The merging works on a copy, because the request as it was sent is still needed below.
  const auto wanted = packs::clone(request.pack);
  if (!wanted || FAILED(request.object->getCatalogProperties(stored.out()))) return E_FAIL;
  if (request.user) {
    const auto known = knownProperties_.latest(request.user);
    if (known && !keepWhatOthersChanged(stored, known, wanted)) return E_FAIL;
    // What the client sent is remembered, not the merged result, since the client still shows its
    // own values. Say it knew 1, somebody stored 2, and it sends 1 again and again: 2 stays each
    // time. Had 2 been remembered, the second 1 would look like a change and replace it.
    knownProperties_.put(request.user, packs::clone(request.pack));
  }
  // Comes after the merging, so that the permissions have the last word on these items.
  if (!may(permission::kModifyCentralAssetLocation)) {
    for (const FourCC item : {kAssetLocationMode, kAssetLocation, kAssetLocationOption}) {
      if (!keepStored(stored, item, wanted)) return E_FAIL;
    }
  }
  // Also saves the mirror's password: a user without this permission was given the mirroring
  // without it, and what he sends back would otherwise remove it.
  if (!may(permission::kManageCatalogMirroring) && !keepStored(stored, kMirroring, wanted)) return E_FAIL;
  return request.object->setCatalogProperties(wanted);
}

HRESULT CDatabaseServer::getSettings(const Request& request) {
  const std::shared_lock guard(settingsLock_);
  CatalogSharing sharing{.catalogID = catalogID_};
  // A catalog without a manager, or one the manager can't answer for, is reported as not shared;
  // the settings are sent all the same.
  if (const auto manager = manager_.get()) {
    const ErrorSilencer elseItIsNotShared;
    if (SUCCEEDED(manager->isShared(catalogID_, &sharing.shared))) {
      manager->isWebShared(catalogID_, &sharing.webShared);
    }
  }
  // Read under the same lock as the settings, so the two belong together. The client has to send
  // this version back in setSettings().
  const auto version = settingsVersion_.of(request.object);
  const auto settings = version ? readCatalogProperties(request.object, sharing) : nullptr;
  return settings && packs::put(settings, settings_key::kVersion, *version) &&
                 withoutMirrorPassword(request.user, request.object, settings)
             ? settings.handOut(request.reply)
             : E_FAIL;
}

HRESULT CDatabaseServer::setSettings(const Request& request) {
  const std::scoped_lock guard(settingsLock_);
  int32_t catalogID = 0;
  int32_t version = 0;
  if (!packs::read(request.pack, settings_key::kCatalogID, &catalogID, settings_key::kVersion, &version)) return E_FAIL;
  // The pack names the catalog it was read from, so that settings of one catalog are not applied
  // to another.
  if (catalogID != catalogID_) return fail(AccessError::kBadArgument);
  // Nothing is merged here, unlike in setStoredProperties(). If two clients both read version 7
  // and the first one saves, countChange() moves the version on, and the second is refused until
  // it has read the settings anew.
  if (version != settingsVersion_.of(request.object)) return fail(DatabaseError::kSettingsChangedMeanwhile);
  const auto manager = manager_.get();
  const auto shared = packs::find<int32_t>(request.pack, settings_key::kShared);
  bool isShared = false;
  // Only a real change of sharing takes an administrator. Clients send the value along with
  // everything else, so one that equals the present state passes for all.
  if (manager && shared &&
      (FAILED(manager->isShared(catalogID_, &isShared)) ||
       (isShared != (*shared != 0) && !remote::checkAdministrator(request.user)))) {
    return E_FAIL;
  }
  // Without a name, or with an empty one, the present one stays.
  const auto name = packs::find<CXString>(request.pack, settings_key::kName);
  // Locked only if the name changes, and then held to the end of the method, since the name is not
  // set until applyCatalogProperties(). settingsLock_ is already held here; whoever needs both
  // locks must take them in this order.
  std::unique_lock naming(newNames, std::defer_lock);
  CXString present;
  if (name && !name->isEmpty() && (FAILED(request.object->getCatalogName(&present)) || *name != present)) {
    naming.lock();
    if (!checkName(request.object, *name)) return E_FAIL;
  }

  CInterfacePtr<IProgress> progress;
  if (!remote::createProgressServer(request.sender, &progress)) return E_FAIL;
  uscSetCurrentProgress(progress);
  // Runs on every way out. Declared after `progress`, it runs before that is released, so no
  // current progress is left pointing to an object that is gone.
  const ScopeGuard done([] { uscSetCurrentProgress(nullptr); });

  const auto webShared = packs::find<int32_t>(request.pack, settings_key::kWebShared);
  // Items that the request lacks leave the sharing as it is. If setShared() fails, web sharing is
  // not touched.
  if (manager && ((shared && FAILED(manager->setShared(catalogID_, *shared != 0))) ||
                  (webShared && FAILED(manager->setWebShared(catalogID_, *webShared != 0))))) {
    return E_FAIL;
  }

  SettingsServer server;
  // The first two arguments don't matter, as the permission is looked up for the whole catalog.
  // The function refers to `request`, so `server` must not outlive this call.
  server.hasPermission = [&](const CXString&, const CXString&, const CXString& permission) {
    return remote::hasCatalogPermission(request.user, request.object, permission);
  };
  CXString userName;
  if (request.user) request.user->getUserName(&userName);
  const auto view = viewOf(request.user, request.object);
  // The name is taken from the connected user and put in by the server, so it does not depend on
  // what the client sent.
  if (!view || !packs::put(request.pack, settings_key::kUserName, userName)) return E_FAIL;
  CInterfacePtr<CTableTransactions> recordChecks;
  // Without plug-ins there are no checks and recordFields stays null. With plug-ins, failing to
  // get the checks refuses the request, so the settings are not changed unchecked.
  if (const CServerPlugIns* plugIns = tablePlugIns()) {
    recordChecks = approvalOf(*plugIns, request.object, request.user, table_name::kAssetRecords);
    if (!recordChecks) return E_FAIL;
  }
  const ScopeGuard closeChecks([&] {
    if (recordChecks) recordChecks->close();
  });
  server.recordFields = recordChecks;
  // These belong to the view, so closeChecks leaves them alone.
  server.categoryFields = view->categoryChecks;
  if (FAILED(keepFilterNames()) || !applyCatalogProperties(request.pack, request.object, server)) return E_FAIL;

  // From here on the settings are in place. What follows can't make the request fail, and its
  // errors are silenced, so the client is not told of a failure after a successful change.
  settingsVersion_.countChange();
  const ErrorSilencer theSettingsAreChanged;
  keepFilterNames();  // Also of what is new.
  CXString userID;
  getUserUIDForCurrentUser(&userID);
  CTriggerManager::getInstance()->catalogSettingsChanged(request.object, userID);
  return S_OK;
}

// ---- Backups

HRESULT CDatabaseServer::backUp(const Request& request) {
  CXString path;
  CXString options;
  if (!packs::read(request.pack, key::kBackupPath, &path, key::kBackupOptions, &options)) return E_FAIL;
  // Converted before any check, so that the checks and the backup itself all work with the same
  // path.
  path = catalogPath(path);
  // Stays false if the question fails, and the user is then treated like anybody else: he may
  // write only where server_volumes allows copies.
  bool administrator = false;
  request.user->getAdministrator(nullptr, &administrator);
  if (!administrator && !server_volumes::mayHoldCopies(path)) return fail(AccessError::kNotAllowed, path);

  const auto target = newFileRef(path);
  const auto file = request.object.as<IQorDB>();
  if (!target || !file) return fail(DatabaseError::kMissingInterface);
  const std::string native = osFileSpec(path).toUtf8();
  // An existing file is overwritten only if it is a catalog. A path at which there is no file yet
  // is fine.
  if (!platform::isMissing(native) && !server_volumes::isCatalogFile(native)) {
    return fail(DatabaseError::kUnknownFileKind);
  }
  CInterfacePtr<IProgress> progress;
  if (!remote::createProgressServer(request.sender, &progress)) return E_FAIL;
  CXString words = options;
  words.toLower();
  // The word may stand anywhere in the options and in any case: "Minimal" is found as well. The
  // minimal backup takes the file reference, the full one the path.
  return words.contains(u"minimal") ? file->writeMinimalBackup(target, progress)
                                    : request.object->backupTo(path, nullptr, progress);
}
