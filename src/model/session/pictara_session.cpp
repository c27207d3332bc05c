// A session's life, its user, and the collections that it makes.
#include "model/session/pictara_session.h"

#include "base/com/registry.h"
#include "base/file/file_error.h"
#include "base/file/path.h"
#include "base/product/product_info.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/record_cache.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/network/server_identity.h"
#include "interfaces/network/user_info.h"
#include "interfaces/options/option_keys.h"
#include "interfaces/users/user_context.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/catalog_opening.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/plug_in_fields.h"
#include "model/files/collection_file.h"
#include "model/session/app_env.h"
#include "model/session/new_collection.h"
#include "model/session/pictara.h"
#include "platform/system/file_system.h"
#include "services/classes_error.h"
#include "services/sets/default_sets.h"
#include "services/sinks/notify_prefs.h"
#include "services/users/user_context.h"
#include "services/utilities/identifiers.h"
#include "services/utilities/option_path.h"

namespace {

CZthRecursiveLock localSessionLock;
/// Holds a reference. It is no smart pointer, so that nothing is released after the components have gone.
CPictaraSession* localSession = nullptr;

CInterfacePtr<IOptionsMgr> connectToOptionsMgr(IUserInfo* user) {
  const auto connections = CPictara::g_pIConnectionManager.as<IConnectionManager3>();
  CXString address;
  if (!connections || FAILED(user->getServerName(&address))) return nullptr;

  CInterfacePtr<IUnknown> proxy;
  const auto connect = [&](const CXString& to) {
    return SUCCEEDED(connections->createRemoteObject(CLSID_OptionsMgrClient, CLSID_OptionsMgr, to, user, proxy.out()));
  };
  const int32_t colon = address.indexOf(u':');
  if (!connect(address) && colon != CXString::kNotFound) {
    uerIgnoreError();
    const CXString atUsualPort = address.substring(0, colon);
    const auto identity = connections.as<IServerIdentity>();
    if (!identity || SUCCEEDED(identity->recognizeServer(CLSID_OptionsMgr, atUsualPort, address))) connect(atUsualPort);
  }
  return proxy.as<IOptionsMgr>();
}

}  // namespace

CPictaraSession* CPictaraSession::peekLocalPictaraSession() {
  const std::scoped_lock guard(localSessionLock);
  if (!localSession) {
    auto session = makeObject<CPictaraSession>();
    if (session->initialize(0, nullptr, nullptr)) localSession = session.detach();
  }
  return localSession;
}

void CPictaraSession::releaseLocalPictaraSession() {
  const std::scoped_lock guard(localSessionLock);
  if (CPictaraSession* session = std::exchange(localSession, nullptr)) session->Release();
}

CPictaraSession::CPictaraSession() : CObjectHeap("PictaraSession") {}

CPictaraSession::~CPictaraSession() { reset(); }

bool CPictaraSession::initialize(int32_t kind, IUserInfo* user, IServerDatabases* server) {
  if (!CPictara::g_bInited) return fail(ClassesError::kNotStarted);
  kind_ = kind;
  open_ = user ? logOnRemotely(user, server) : logOnLocally();
  if (open_ && listenToOptions() && createUserContext()) return true;
  open_ = false;
  return fail(ClassesError::kSessionNotStarted);
}

bool CPictaraSession::logOnLocally() {
  const auto user = createInstance<IUserInfo>(CLSID_UserInfo);
  const CXString name = getLocalUserName();
  if (!user || FAILED(user->setName(name)) || FAILED(user->setUserName(name))) return false;
  userInfo_.set(user);

  const std::scoped_lock guard(localSessionLock);
  if (!CPictara::g_pIOptionsMgr) {
    const auto manager = createInstance<IOptionsMgr>(CLSID_OptionsMgr);
    if (manager && installDefaultSets(manager)) CPictara::g_pIOptionsMgr = manager;
  }
  optionsMgr_.set(CPictara::g_pIOptionsMgr);
  return CPictara::g_pIOptionsMgr != nullptr;
}

bool CPictaraSession::logOnRemotely(IUserInfo* user, IServerDatabases* server) {
  userInfo_.set(user);
  CInterfacePtr<IOptionsMgr> options;
  if (const auto managers = queryInterface<IServerDatabases5>(server)) {
    managers->getOptionsMgr(options.out());
  } else {
    options = connectToOptionsMgr(user);
  }
  optionsMgr_.set(options);

  CInterfacePtr<IUserContext> context;
  const auto users = queryInterface<IServerDatabases3>(server);
  if (!options || (users && FAILED(users->getUserContext(context.out())))) return false;
  serverUser_.set(context);
  return true;
}

bool CPictaraSession::listenToOptions() {
  deliversOnMainThread_ = productInfo().hasUI && !productInfo().isAnyServer();
  const CNotifyPrefs::PathProc onChange = [](void* context, const CXString& path) {
    if (const auto session = WeakSelf<CPictaraSession>::from(context)) session->preferencesChangedProc(path);
  };
  const auto sink = makeObject<CNotifyPrefs>(deliversOnMainThread_ ? Delivery::kMainThread : Delivery::kDirect,
                                             CNotifyPrefs::Context{self_.context()}, onChange);
  if (FAILED(sink->registerTo(this))) return false;
  sink_.set(sink);
  CXString id;
  return getUserUID(&id) &&
         SUCCEEDED(sink->addPreferencesChangeListenerPath(optionsPathStep(option_key::kSharedSets))) &&
         SUCCEEDED(sink->addPreferencesChangeListenerPath(getUserOptionsPath(id)));
}

void CPictaraSession::stopListening() {
  if (const auto sink = sink_.take()) sink->unregister();
}

bool CPictaraSession::createUserContext() {
  const auto context = makeObject<CUserContext>();
  if (!context->initialize(this, true, serverUser_.get())) return false;
  userContext_.set(context);
  return true;
}

void CPictaraSession::reset() {
  open_ = false;
  stopListening();
  clearAllAppEnvs();
  optionsMgr_.take();
  recordCache_.take();
  userInfo_.take();
  serverUser_.take();
  userContext_.take();
  const std::scoped_lock guard(lock_, pendingLock_);
  pendingPaths_.clear();
  options_.release();
  temporaryOptions_.release();
}

void CPictaraSession::ClearChilds() {
  stopListening();
  clearAllAppEnvs();
  userContext_.take();
}

CUserContext* CPictaraSession::peekUserContext() const { return userContext_.peek(); }

IUserInfo* CPictaraSession::peekIUserInfo() const { return userInfo_.peek(); }

IUserContext* CPictaraSession::peekIUserContext() const { return serverUser_.peek(); }

IOptionsMgr* CPictaraSession::peekIOptionsMgr() const { return optionsMgr_.peek(); }

IRecordCache* CPictaraSession::peekIRecordCache() const { return recordCache_.peek(); }

void CPictaraSession::setRecordCache(IRecordCache* cache) { recordCache_.set(cache); }

bool CPictaraSession::getLoginName(CXString* name) {
  const auto context = serverUser_.get();
  const auto user = userInfo_.get();
  if (!open_ || !user) return false;
  if (context && SUCCEEDED(context->getLoginName(name)) && !name->isEmpty()) return true;
  return SUCCEEDED(user->getUserName(name));
}

bool CPictaraSession::getUserUID(CXString* id) { return open_ && ::getUserUID(serverUser_.get(), id); }

bool CPictaraSession::setDefaultLanguage(uint8_t language) {
  if (const auto user = userInfo_.get()) {
    const auto speaker = user.as<IUserInfo5>();
    if (!speaker || FAILED(speaker->setLanguage(language))) return false;
  }
  const auto proxy = optionsMgr_.get().as<IOptionsMgrClient>();
  return !proxy || SUCCEEDED(proxy->setLanguage(language));
}

bool CPictaraSession::newMultiCatalogCollection(CMultiCatalogCollection** collection) {
  return open_ &&
         newEmptyCollection(this, nullptr, CPictara::g_pILocalDBMgrCommands.as<IDBSuperCollection>(), collection);
}

bool CPictaraSession::newCatalogCollection(const CXString& path, CCatalogCollection** collection) {
  using namespace catalog_opening;
  *collection = nullptr;
  // The engine would replace it, and nobody is asked here.
  if (!platform::isMissing(nativePath(path), platform::Links::kKeep)) {
    return failFileOperation(Error::kFileError, path);
  }
  const auto commands = CPictara::g_pILocalDBMgrCommands.as<IDBCommandsSilent>();
  CXString engine;
  CInterfacePtr<IDatabase> database;
  if (!open_ || !commands || FAILED(commands->getSelectorName(CLSID_DBSelector, &engine)) ||
      FAILED(commands->newCatalogSilent(engine, {}, path, database.out()))) {
    return false;
  }
  // Opening gives a catalog its root categories and the fields of the current structure.
  if (FAILED(database->closeCatalog()) ||
      FAILED(CPictara::g_pILocalDBMgrCommands->openCatalogFile(newFileRef(path), database.out())) ||
      !makeUsableOrClose(database)) {
    return false;
  }
  const auto catalog = announceDatabase(database) ? openLocalCatalog(this, database) : nullptr;
  if (catalog && addPlugInFields(catalog)) {
    return giveRef(newOwningCollection(this, this, catalog, true), collection);
  }
  database->closeCatalog();
  return false;
}

bool CPictaraSession::openCollection(const CXString& path, CMultiCatalogCollection** collection) {
  *collection = nullptr;
  CCollectionSpec spec;
  CRefPtr<CMultiCatalogCollection> opened;
  const auto status = platform::fileStatus(path.toUtf8());
  // A role may hide some of its records.
  const auto hasMore = [&] { return opened->isRemote() || spec.catalogIDs.contains(kSkippedCatalog); };
  return open_ && CCollectionFileMCC::Load(path, &spec, opened.out(), nullptr) &&
         (!spec.filePack || CCollectionFileMCC::loadCollectionFromPack(opened->peekIAssetTagSuperCollection(), nullptr,
                                                                       &spec.catalogIDs, spec.filePack)) &&
         opened->noteFile(path, status, hasMore()) && giveRef(opened, collection);
}
