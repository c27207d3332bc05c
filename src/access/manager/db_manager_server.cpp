#include "access/manager/db_manager_server.h"

#include <algorithm>
#include <thread>

#include "access/database/database_direct.h"
#include "access/database/database_migration.h"
#include "access/database/remote/database_server.h"
#include "access/database/remote/protocol.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_protocol.h"
#include "access/manager/server_volumes.h"
#include "access/notify/listening.h"
#include "access/users/authenticator.h"
#include "access/users/users_migration.h"
#include "base/com/registry.h"
#include "base/config/common_preferences.h"
#include "base/error/error_state.h"
#include "base/file/file_error.h"
#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "base/system/event_log.h"
#include "interfaces/database/broken_off_file.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/users/users_catalog.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "services/databases/catalog_utilities.h"

namespace {

/// So that clients can write down what they have in hand.
constexpr std::chrono::milliseconds kLastWrites(2400);
constexpr char16_t kUsersCatalogName[] = u"$Users";
constexpr char16_t kDefaultUsersCatalog[] = u"Users.kcf";
constexpr CLSID kBuiltInEngine = CLSID_DBSelector;
const ListedCatalog kDefaultUsers{.engine = kBuiltInEngine, .location = kDefaultUsersCatalog, .holdsUsers = true};

std::mutex currentLock;
/// Not owned.
CDBManagerServer* current = nullptr;

/// Another one after each start: whoever still has the number of a catalog from before must not reach a different one.
int32_t firstCatalogID() {
  constexpr uint32_t kHighest = 1 << 30;
  return static_cast<int32_t>(GUID::generate().Data1 % kHighest) + 1;
}

/// Only an administrator may close catalogs, and the server itself is one.
CInterfacePtr<IUserInfo> serverItself() {
  auto user = createInstance<IUserInfo>(CLSID_UserInfo);
  if (user) user->setAdministrator(true);
  return user;
}

}  // namespace

// ---- One open catalog

CDBNotifyItem::CDBNotifyItem(CDBManagerServer* manager, int32_t id, IDatabase* database, const ListedCatalog& origin)
    : id(id),
      database(database),
      engine(origin.engine),
      location(origin.location),
      holdsUsers(origin.holdsUsers),
      shared(origin.shared),
      webShared(origin.webShared),
      manager_(manager) {}

HRESULT CDBNotifyItem::hasClosed() { return toResult(manager_->catalogClosed(id)); }

ListedCatalog CDBNotifyItem::listed() const { return {engine, location, shared, webShared, holdsUsers}; }

// ---- Life

CDBManagerServer::CDBManagerServer() : nextID_(firstCatalogID()) {
  const std::scoped_lock guard(currentLock);
  current = this;
}

CDBManagerServer::~CDBManagerServer() = default;

CInterfacePtr<CDBManagerServer> CDBManagerServer::getCurrent() {
  const std::scoped_lock guard(currentLock);
  return CInterfacePtr<CDBManagerServer>::adopt(current && current->tryAddRef() ? current : nullptr);
}

void CDBManagerServer::finalRelease() {
  {
    const std::scoped_lock guard(currentLock);
    if (current == this) current = nullptr;
  }
  releaseServices();
  for (const Item& item : items()) listening::stop<INotifyClosing>(item->database, item.get());
}

HRESULT CDBManagerServer::setEnvironment2(IOptions* options, IAssetStoreMgr* stores, IFilterMgr* filters,
                                          IOptionsMgr* optionsMgr) {
  options_.set(options);
  stores_.set(stores);
  filters_.set(filters);
  optionsMgr_.set(optionsMgr);
  // They keep this object until it stops.
  if (const auto hosted = queryInterface<IHostedAssetStoreMgr>(stores)) hosted->SetHost(this);
  if (const auto hosted = queryInterface<IHostedOptionsMgr>(optionsMgr)) hosted->setHost(this);
  return S_OK;
}

HRESULT CDBManagerServer::start() {
  {
    const std::scoped_lock guard(lock_);
    if (!plugIns_) plugIns_ = std::make_shared<CServerPlugIns>();
  }
  plugIns_->initialize(this);
  const auto listed = list_->renewLocations() && listUsersAsSuch() ? list_->load() : std::nullopt;
  if (!listed) return E_FAIL;
  listedAtStart_ = *listed;
  // Where they could not be listed.
  if (std::ranges::none_of(*listed, &ListedCatalog::holdsUsers)) listedAtStart_.push_back(kDefaultUsers);
  for (const ListedCatalog& entry : listedAtStart_) {
    WaitingCatalog waiting(entry, WaitingCatalog::Was::kNotYetOpen);
    if (!openWaitingCatalog(waiting)) waiting_.push_back(waiting);
  }
  for (const ListedCatalog& entry : listedAtStart_) letRolesFollow(entry);
  return S_OK;
}

bool CDBManagerServer::listUsersAsSuch() {
  const auto listed = list_->load();
  if (!listed) return false;
  if (std::ranges::any_of(*listed, &ListedCatalog::holdsUsers)) return true;
  const auto entry = std::ranges::find(*listed, CXString(kDefaultUsersCatalog), &ListedCatalog::location);
  const ErrorSilencer theLogTellsWhenItIsServed;
  if (entry != listed->end()) {
    const auto name = readName(*entry);
    return !name || !isUsersCatalogName(*name) || list_->put(kDefaultUsers);
  }
  const CXString path = catalogPath(kDefaultUsersCatalog);
  const auto setup = createInstance<IUsersCatalogSetup>(CLSID_UsersCatalogSetup);
  if (setup) setup->createUsersCatalog(path);
  if (!platform::isMissing(nativePath(path))) list_->put(kDefaultUsers);
  return true;
}

CInterfacePtr<IDatabase> CDBManagerServer::open(const ListedCatalog& entry) {
  const auto commands = selectors_.getDBCommandsByCLSID(entry.engine).as<IDBCmdsSilentSpecific>();
  CInterfacePtr<IDatabase> database;
  const bool opened = commands && SUCCEEDED(commands->openCatalogSilent(catalogPath(entry.location), database.out()));
  return opened ? database : nullptr;
}

std::optional<CXString> CDBManagerServer::openListedCatalog(const ListedCatalog& entry) {
  const ErrorKeeper keepForTheLog;
  uerIgnoreError();
  const auto database = open(entry);
  if (database && publishDatabase(database, entry)) {
    // Without users the catalog is served all the same, to the administrator.
    if (entry.holdsUsers) bindAuthenticator(database);
    uerIgnoreError();
    return std::nullopt;
  }
  const CXString reason = takePendingErrorText();
  return reason.isEmpty() ? u"???" : reason;
}

bool CDBManagerServer::openWaitingCatalog(WaitingCatalog& waiting) {
  const CXString& location = waiting.entry().location;
  const auto reason = openListedCatalog(waiting.entry());
  if (reason && waiting.isNews(*reason)) {
    oslReportEvent(EventKind::kError, EventNumber::kCannotOpenDatabase, catalogPath(location) + u": " + *reason);
  }
  return !reason;
}

HRESULT CDBManagerServer::setConnectionManager(IUnknown* manager) {
  if (!manager || services_.get()) return S_OK;
  services_.set(manager);
  listening::start<INotifyIdle>(manager, this);
  for (const Item& item : items()) item->sink->setConnectionManager(manager);
  return S_OK;
}

void CDBManagerServer::releaseServices() {
  if (const auto services = services_.set(nullptr)) listening::stop<INotifyIdle>(services.get(), this);
}

HRESULT CDBManagerServer::onIdle(bool* moreWork) {
  const auto services = services_.get().as<IConnectionMgrServices>();
  double activity = 0;
  if (services && clients_.getCount() > 0 && SUCCEEDED(services->getActivity(&activity))) {
    clients_.broadcast(manager_message::kActivity, packs::record(manager_key::kActivity, activity));
  }
  std::unique_lock guard(lock_);
  const auto plugIns = plugIns_;
  guard.unlock();
  if (plugIns && plugIns->hasPendingWork()) *moreWork = true;
  if (const auto options = optionsMgr_.get().as<INotifyIdle>()) options->onIdle(moreWork);

  if (!stopping_) {
    reopenBrokenOffCatalogs();
    openWaitingCatalogs();
  }
  // The users catalog is needed as long as somebody works with another one.
  if (stopping_) {
    const auto open = items();
    if (std::ranges::all_of(open, &CDBNotifyItem::holdsUsers)) closeCatalogs(open, ServerStop::kAtOnce, false);
  }
  return S_OK;
}

/// A disk that has failed for a moment must not keep anybody from a catalog that is sound, nor whoever copies a backup
/// over it. Its clients wait meanwhile.
void CDBManagerServer::reopenBrokenOffCatalogs() {
  for (const Item& item : items()) {
    bool brokenOff = false;
    bool overwritten = false;
    const auto file = item->database.as<IBrokenOffFile>();
    if (!file || FAILED(file->isBrokenOff(&brokenOff)) || FAILED(file->isOverwritten(&overwritten))) continue;
    if (!brokenOff && !overwritten) continue;
    item->reopens = true;
    // With the name that roles know it by.
    const ListedCatalog entry = list_->find(item->location).value_or(item->listed());
    if (const auto users = item->holdsUsers ? authenticator() : nullptr) users->awaitUsersCatalog();
    closeCatalogs({item}, ServerStop::kAtOnce, false);
    WaitingCatalog waiting(entry, overwritten ? WaitingCatalog::Was::kOverwritten : WaitingCatalog::Was::kServed);
    // Without the users nobody can log on, so that is tried at once.
    if (!item->holdsUsers || overwritten || !openWaitingCatalog(waiting)) waiting_.push_back(std::move(waiting));
  }
}

void CDBManagerServer::openWaitingCatalogs() {
  std::erase_if(waiting_, [this](WaitingCatalog& waiting) {
    if (!waiting.isReady()) return false;
    const ListedCatalog& entry = waiting.entry();
    const auto isEntry = [&](const CXString& location) {
      return catalogLocation(location) == catalogLocation(entry.location);
    };
    // Somebody may have added it himself, or taken it off the list.
    if (std::ranges::any_of(items(), isEntry, &CDBNotifyItem::location)) return true;
    const auto listed = list_->load();
    if (!listed) return false;
    if (std::ranges::none_of(*listed, isEntry, &ListedCatalog::location)) return true;
    if (!openWaitingCatalog(waiting)) return false;
    letRolesFollow(entry);
    if (entry.holdsUsers) std::ranges::for_each(listedAtStart_, [this](const auto& former) { letRolesFollow(former); });
    return true;
  });
}

// ---- Stopping

HRESULT CDBManagerServer::stop2(ServerStop mode, bool restarts) {
  stopping_ = true;
  auto open = items();
  if (mode == ServerStop::kAtOnce && !open.empty()) {
    for (const Item& item : open) {
      CInterfacePtr<IPack> reply;
      CInterfacePtr<IMessageSink> none;
      const ErrorSilencer quiet;
      item->sink->handleMessage(nullptr, database_message::kCommitForShutdown, nullptr, nullptr, reply.out(),
                                none.out());
    }
    std::this_thread::sleep_for(kLastWrites);
    open = items();
  }
  std::ranges::stable_partition(open, [](const Item& item) { return !item->holdsUsers; });
  const bool onlyUsers = std::ranges::all_of(open, [](const Item& item) { return item->holdsUsers; });
  if (mode == ServerStop::kWithNotice && !onlyUsers) {
    std::erase_if(open, [](const Item& item) { return item->holdsUsers; });
  }
  closeCatalogs(open, onlyUsers ? ServerStop::kAtOnce : mode, restarts);

  if (mode == ServerStop::kAtOnce) {
    releaseServices();
    if (const auto hosted = stores_.get().as<IHostedAssetStoreMgr>()) hosted->SetHost(nullptr);
    if (const auto hosted = optionsMgr_.get().as<IHostedOptionsMgr>()) hosted->setHost(nullptr);
  }
  const auto options = optionsMgr_.get().as<IOptionsMgr4>();
  return options ? options->flush() : S_OK;
}

void CDBManagerServer::closeCatalogs(const std::vector<Item>& catalogs, ServerStop mode, bool restarts) {
  const bool notice = mode == ServerStop::kWithNotice;
  const auto delay = notice ? static_cast<int32_t>(CCommonPreferences::getShutdownTimeout()) : 0;
  const CXString text =
      notice ? moduleString(restarts ? ManagerText::kServerRestarts : ManagerText::kServerStops) : CXString();
  for (const Item& item : catalogs) {
    const auto request = packs::record(database_key::kDelay, delay, database_key::kNotice, text);
    CInterfacePtr<IPack> reply;
    CInterfacePtr<IMessageSink> none;
    const ErrorSilencer quiet;
    if (auto* const stub = dynamic_cast<CDatabaseServer*>(item->sink.get())) stub->keepClientsWaiting();
    item->sink->handleMessage(serverItself(), database_message::kClose, request, nullptr, reply.out(), none.out());
  }
}

// ---- The open catalogs

std::vector<CDBManagerServer::Item> CDBManagerServer::items() const {
  const std::scoped_lock guard(lock_);
  return items_;
}

CDBManagerServer::Item CDBManagerServer::findItem(int32_t catalogID) const {
  const std::scoped_lock guard(lock_);
  const auto found = std::ranges::find_if(items_, [&](const Item& item) { return item->id == catalogID; });
  return found == items_.end() ? nullptr : *found;
}

CDBManagerServer::Item CDBManagerServer::requireItem(int32_t catalogID) const {
  auto item = findItem(catalogID);
  if (!item) fail(ManagerError::kNoSuchCatalog);
  return item;
}

bool CDBManagerServer::prepare(IDatabase* database, const ListedCatalog& origin, CXString* quotedName) {
  // Clients rely on what they have been answered, even if the server fails the next moment.
  if (const auto file = queryInterface<IQorDB>(database)) file->saveAtOnce();
  const bool ready = origin.holdsUsers ? migrateUsersCatalog(database, *plugIns_) : migrateCatalog(database);
  CXString name;
  duGetNonEmptyCatalogName(database, &name, true);
  *quotedName = CXString(u"\"") + name + u"\"";
  return ready;
}

void CDBManagerServer::noteName(const CDBNotifyItem& item) {
  const ErrorSilencer servedAllTheSame;
  CXString name;
  if (FAILED(item.database->getCatalogName(&name))) return;
  list_->noteName(item.location, name);
  warnOfSameName(item, name);
}

void CDBManagerServer::warnOfSameName(const CDBNotifyItem& item, const CXString& name) const {
  if (!item.shared || !isOtherOpenAs(name, item.location, Others::kShared)) return;
  oslReportEvent(EventKind::kWarning, EventNumber::kSharedCatalogName, name);
}

CDBManagerServer::Item CDBManagerServer::publishDatabase(IDatabase* database, const ListedCatalog& origin) {
  CXString name;
  int32_t id = 0;
  if (!database || !prepare(database, origin, &name)) {
    oslReportEvent(EventKind::kError, EventNumber::kCannotOpenDatabase, name);
    return nullptr;
  }
  {
    const std::scoped_lock guard(lock_);
    id = nextID_++;
  }
  const auto item = makeObject<CDBNotifyItem>(this, id, database, origin);
  const auto stub =
      makeObject<CDatabaseServer>(plugIns_, unknown(), id, [=, this](IUserInfo* user) { return mayOpen(id, user); });
  item->sink = stub;
  if (!origin.holdsUsers) {
    item->numbers = makeObject<RecordNumbers>(list_, origin.location);
    item->numbers->follow(database);
  }
  const bool served = SUCCEEDED(stub->setBaseObject(database));
  if (served) {
    const std::scoped_lock guard(lock_);
    items_.push_back(item);
  }
  if (!served || !listening::start<INotifyClosing>(database, item.get())) {
    const std::scoped_lock guard(lock_);
    std::erase(items_, item);
    oslReportEvent(EventKind::kError, EventNumber::kCannotOpenDatabase, name);
    return nullptr;
  }
  if (const auto services = services_.get()) stub->setConnectionManager(services);
  oslReportEvent(EventKind::kInformation, EventNumber::kDatabaseOpened, name);
  noteName(*item);
  return item;
}

bool CDBManagerServer::catalogClosed(int32_t catalogID) {
  Item item;
  bool last = false;
  {
    const std::scoped_lock guard(lock_);
    const auto found = std::ranges::find_if(items_, [&](const Item& open) { return open->id == catalogID; });
    if (found != items_.end()) {
      item = *found;
      items_.erase(found);
      last = items_.empty();
    }
  }
  if (!item) return fail(ManagerError::kNoSuchCatalog);
  listening::stop<INotifyClosing>(item->database, item.get());
  if (item->numbers) item->numbers->finish();
  if (!stopping_) return item->reopens || list_->remove(item->location);
  if (last) {
    std::shared_ptr<CAuthenticator> released;
    const std::scoped_lock guard(lock_);
    std::swap(released, authenticator_);
  }
  return true;
}

HRESULT CDBManagerServer::getDatabaseCount(int32_t* count) {
  *count = static_cast<int32_t>(items().size());
  return S_OK;
}

HRESULT CDBManagerServer::getDatabase(int32_t catalogID, IDatabase** database) {
  *database = nullptr;
  const auto item = requireItem(catalogID);
  return item ? item->database.handOut(database) : E_FAIL;
}

HRESULT CDBManagerServer::getDatabaseAt(int32_t index, IDatabase** database) {
  *database = nullptr;
  const auto open = items();
  if (index < 0 || index >= std::ssize(open)) return fail(ManagerError::kPastTheEnd);
  return open[index]->database.handOut(database);
}

HRESULT CDBManagerServer::isShared(int32_t catalogID, bool* shared) {
  const auto item = findItem(catalogID);
  *shared = item && item->shared;
  return S_OK;
}

HRESULT CDBManagerServer::isWebShared(int32_t catalogID, bool* shared) {
  const auto item = findItem(catalogID);
  *shared = item && item->webShared;
  return S_OK;
}

bool CDBManagerServer::changeSharing(int32_t catalogID, std::atomic<bool> CDBNotifyItem::*flag, bool value) {
  const auto item = findItem(catalogID);
  if (!item) return true;
  const bool before = (item.get()->*flag).exchange(value);
  if (before == value) return true;
  const bool listed = list_->put(item->listed());
  if (!listed) item.get()->*flag = before;
  if (const auto users = authenticator()) users->rightsHaveChanged();
  return listed;
}

HRESULT CDBManagerServer::setShared(int32_t catalogID, bool shared) {
  if (!changeSharing(catalogID, &CDBNotifyItem::shared, shared)) return E_FAIL;
  const ErrorSilencer isSharedAllTheSame;
  const auto item = findItem(catalogID);
  CXString name;
  if (item && SUCCEEDED(item->database->getCatalogName(&name))) warnOfSameName(*item, name);
  return S_OK;
}

HRESULT CDBManagerServer::setWebShared(int32_t catalogID, bool shared) {
  return toResult(changeSharing(catalogID, &CDBNotifyItem::webShared, shared));
}

bool CDBManagerServer::isUsersCatalogName(const CXString& name) {
  return name.startsWith(kUsersCatalogName, kCompareIgnoreCase);
}

std::optional<CXString> CDBManagerServer::readName(const ListedCatalog& entry) {
  const auto database = open(entry);
  if (!database) return std::nullopt;
  CXString name;
  duGetNonEmptyCatalogName(database, &name, false);
  const ErrorSilencer whatWasOnlyReadHasNothingToSave;
  database->closeCatalog();
  return name;
}

void CDBManagerServer::takeEntryAlong(const CXString& name, const CXString& location) {
  const auto isMissing = [](const CXString& listed) {
    return platform::isMissing(nativePath(catalogPath(listed)), platform::Links::kKeep);
  };
  const auto listed = list_->load();
  const auto present = list_->find(location);
  // Whoever first makes a copy, and later removes the old file, adds it twice.
  if (!listed || (present && present->shared)) return;
  // The folder may be on such a disk itself, unless its users have moved to the same place.
  const auto users = std::ranges::find_if(*listed, &ListedCatalog::holdsUsers);
  const CXString usersFile = users == listed->end() ? CXString(kDefaultUsersCatalog) : users->location;
  const std::string newFolder = platform::parentPath(nativePath(catalogPath(location)));
  if (isMissing(usersFile) &&
      platform::isMissing(platform::joinPath(newFolder, platform::fileName(nativePath(usersFile))))) {
    return;
  }
  const auto open = items();
  const auto entry = std::ranges::find_if(*listed, [&](const ListedCatalog& other) {
    return other.holdsUsers == isUsersCatalogName(name) && !other.location.contains(u"/") &&
           other.knownName().equals(name, kCompareIgnoreCase) && isMissing(other.location) &&
           std::ranges::find(open, other.location, &CDBNotifyItem::location) == open.end();
  });
  if (entry != listed->end()) list_->move(entry->location, location);
}

HRESULT CDBManagerServer::addToCatalogList(const CXString& location, const CLSID& engine, CXString* takenName) {
  takenName->clear();
  const std::string file = nativePath(catalogPath(location));
  // One that is open elsewhere cannot be read now, and opening it says so.
  if (!platform::isFileHeld(file) && !server_volumes::isCatalogFile(file)) {
    if (platform::File::open(file, platform::FileAccess::kRead) || errno == EISDIR || errno == EINVAL ||
        errno == ENXIO) {
      return fail(ManagerError::kNotACatalog, CXString(file));
    }
    return toResult(failFileOperation(Error::kReadWriteFailed, CXString(file)));
  }
  if (!checkListable(location) || !list_->renewLocations()) return E_FAIL;
  const auto name = readName(list_->find(location).value_or(ListedCatalog{.engine = engine, .location = location}));
  if (!name) return E_FAIL;
  takeEntryAlong(*name, location);
  const auto listed = list_->load();
  if (!listed) return E_FAIL;
  const auto isMeant = [&](const ListedCatalog& other) {
    return catalogLocation(other.location) == catalogLocation(location);
  };
  std::vector<ListedCatalog> others = *listed;
  if (std::ranges::none_of(others, &ListedCatalog::holdsUsers) &&
      !platform::isMissing(nativePath(catalogPath(kDefaultUsersCatalog)))) {
    others.push_back(kDefaultUsers);
  }
  std::erase_if(others, isMeant);

  const auto present = std::ranges::find_if(*listed, isMeant);
  ListedCatalog entry = present == listed->end() ? ListedCatalog{.engine = engine, .location = location} : *present;
  const auto hasItsName = [&](const ListedCatalog& other) {
    const ErrorSilencer thenTheListTells;
    return readName(other).value_or(other.knownName()).equals(*name, kCompareIgnoreCase);
  };
  entry.name = *name;
  entry.holdsUsers |= isUsersCatalogName(*name) && std::ranges::none_of(others, &ListedCatalog::holdsUsers);
  if (entry.holdsUsers) {
    entry.shared = false;
  } else if (!entry.shared) {
    entry.shared = std::ranges::none_of(others, hasItsName);
    if (!entry.shared) *takenName = *name;
  }
  return toResult(list_->put(entry));
}

HRESULT CDBManagerServer::getWebPublishedIDs(int32_t* ids, int32_t* count) {
  const int32_t capacity = ids ? *count : 0;
  *count = 0;
  for (const Item& item : items()) {
    if (!item->webShared) continue;
    if (*count < capacity) ids[*count] = item->id;
    ++*count;
  }
  return S_OK;
}

HRESULT CDBManagerServer::getWebPublishedDatabase(int32_t catalogID, IDatabase** database) {
  *database = nullptr;
  const auto item = requireItem(catalogID);
  if (!item) return E_FAIL;
  if (!item->webShared) return S_OK;
  const std::scoped_lock guard(lock_);
  return plugIns_ ? makeObject<CDatabaseDirect>(item->database, plugIns_).handOut(database)
                  : item->database.handOut(database);
}

CInterfacePtr<IPack> CDBManagerServer::listCatalogNames() {
  const auto names = newListPack();
  for (const Item& item : items()) {
    CXString name;
    if (!names || FAILED(item->database->getCatalogName(&name)) ||
        FAILED(names->listAppendData(pack_type::kUnicode, name.data(), name.length() * sizeof(char16_t))))
      return nullptr;
  }
  return names;
}

CInterfacePtr<IDatabase> CDBManagerServer::findShared(const CXString& name) const {
  for (const Item& item : items()) {
    CXString found;
    if (item->shared && SUCCEEDED(item->database->getCatalogName(&found)) && found.equals(name, kCompareIgnoreCase)) {
      return item->database;
    }
  }
  return nullptr;
}

std::vector<tServerModuleDesc> CDBManagerServer::getServerPlugInModules(const IID& iid) const {
  const std::scoped_lock guard(lock_);
  return plugIns_ ? plugIns_->getModulesOffering(iid) : std::vector<tServerModuleDesc>();
}
