// Binding, rights, closing, and the database's notifications.
#include "access/catalog/catalog_obj.h"

#include "access/catalog/catalog_object_error.h"
#include "access/notify/listener_lists.h"
#include "access/notify/listening.h"
#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/security/password_hash.h"
#include "base/thread/main_thread.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/fields/table_names.h"
#include "platform/com/answer.h"
#include "services/databases/catalog_utilities.h"
#include "services/databases/unsaved_changes.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

enum class Text : int32_t {
  kNotSaved = 114,  ///< The parameters are the catalog and the reason.
  kTryAgain = 115,
  kDiscardChanges = 116,
};

bool isWriteAccessPassword(IDatabase* database, const CXString& password) {
  CXString stored;
  return SUCCEEDED(database->getWriteAccessPassword(&stored)) && passwordMatches(stored, password);
}

/// A catalog that closes drops what it cannot save, as on a full disk. So the user may make room before. False if the
/// user gives the changes up.
bool saveBeforeClosing(IDatabase* database) {
  if (!isMainThread() || !updGetProductHasUI()) return true;
  const CXString tryAgain = moduleString(Text::kTryAgain);
  const CXString discard = moduleString(Text::kDiscardChanges);
  const CXString closed = u"!";  // Escape must not discard anything.
  while (const auto reason = duSaveOrExplain(database)) {
    if (LossAccepted::isFor(database)) return false;
    CXString name;
    duGetNonEmptyCatalogName(database, &name, false);
    const CXString question = CXString::formatted(moduleString(Text::kNotSaved), name, *reason);
    const DialogLabel answer = dlgShowDialog(kDlgIconError, question, &tryAgain, &closed, &discard);
    if (answer == &discard || answer == kDlgNoButton) return false;
  }
  return true;
}

}  // namespace

std::shared_ptr<const BoundDatabase> CCatalogObj::open() const {
  auto binding = binding_.get();
  if (!binding) {
    wasCutOff_ ? reportError(CatalogObjectError::kConnectionLost) : reportError(Error::kCatalogNotOpen);
  }
  return binding;
}

HRESULT CCatalogObj::initialize(IDatabase* database, IUserInfo* user, const CXString* password, IRecordCache* cache) {
  if (!allGiven(database)) return E_FAIL;
  const auto binding = std::make_shared<BoundDatabase>(BoundDatabase{database, user, cache, nullptr});
  binding->records = binding->openTable(table_name::kAssetRecords);
  Rights rights;
  if (!binding->records || !rights.readFrom(*binding, password)) return E_FAIL;
  const auto cacheUser = cache ? binding->records.as<ISetCache>() : nullptr;
  if (cacheUser && FAILED(cacheUser->setCache(database, table_name::kAssetRecords, cache))) return E_FAIL;

  rights_.set(rights);
  if (const auto previous = binding_.set(binding)) {
    listening::stop<INotifyClosing, INotifyDBProperties>(previous->database, this);
  }
  if (listening::start<INotifyClosing, INotifyDBProperties>(database, this)) return S_OK;
  listening::stop<INotifyClosing, INotifyDBProperties>(database, this);
  binding_.take();
  return E_FAIL;
}

HRESULT CCatalogObj::initializeFromManager(int32_t catalogID, IUserInfo* user, const CXString* password,
                                           IRecordCache* cache, IDBManagerServer3* manager) {
  if (!allGiven(manager)) return E_FAIL;
  manager_.set(manager);
  catalogID_ = catalogID;
  CInterfacePtr<IDatabase> database;
  if (FAILED(manager->getDatabase(catalogID, database.out()))) return E_FAIL;
  return initialize(database, user, password, cache);
}

bool CCatalogObj::getUserFilter(LayoutKind kind, IUserInfo* user, IQuery** filter) const {
  const auto manager = manager_.get();
  return !manager || SUCCEEDED(manager->getRecordFilter(catalogID_, user, kind, filter));
}

HRESULT CCatalogObj::getDatabase(IDatabase** database) {
  const auto catalog = open();
  return catalog && allGiven(database) ? catalog->database.handOut(database) : E_FAIL;
}

HRESULT CCatalogObj::getIsRemote(bool* remote) {
  const auto catalog = open();
  return catalog ? answer(remote, catalog->isRemote()) : E_FAIL;
}

HRESULT CCatalogObj::getUserInfo(IUserInfo** user) {
  const auto catalog = open();
  if (!catalog || !allGiven(user)) return E_FAIL;
  *user = CInterfacePtr(catalog->user).detach();
  return S_OK;
}

HRESULT CCatalogObj::getUserName(CXString* name) {
  const auto catalog = open();
  if (!catalog || !allGiven(name)) return E_FAIL;
  return catalog->user ? catalog->user->getName(name) : answer(name, CXString());
}

// ---- Rights

bool CCatalogObj::Rights::readFrom(const BoundDatabase& catalog, const CXString* password) {
  granted = catalog_rights::kAll;
  fullAccess = true;
  const auto remote = catalog.database.as<IRemoteDatabase>();
  if ((remote && FAILED(remote->getUserRights(&granted, &fullAccess, nullptr))) ||
      FAILED(catalog.database->isReadOnly(&readOnly)) || FAILED(catalog.database->hasWriteAccessPassword(&locked))) {
    return false;
  }
  if (locked && password) locked = !isWriteAccessPassword(catalog.database, *password);
  return true;
}

int32_t CCatalogObj::Rights::effective() const {
  using namespace catalog_rights;
  return readOnly || locked ? (granted & ~(kWrite | kAdminister)) | kReadOnly : granted;
}

CCatalogObj::Rights CCatalogObj::presentRights() const {
  Rights rights = rights_.get();
  const auto catalog = binding_.get();
  const auto remote = catalog ? catalog->database.as<IRemoteDatabase>() : nullptr;
  if (remote) remote->getUserRights(&rights.granted, &rights.fullAccess, nullptr);
  return rights;
}

HRESULT CCatalogObj::getAccessRights(int32_t* rights) {
  return open() ? answer(rights, presentRights().effective()) : E_FAIL;
}

HRESULT CCatalogObj::getIsLocked(bool* locked) { return answer(locked, rights_.get().locked); }

HRESULT CCatalogObj::getHasFullAccess(bool* full) { return answer(full, presentRights().fullAccess); }

HRESULT CCatalogObj::unlock(const CXString& password) {
  const auto catalog = open();
  bool readOnly = false;
  if (!catalog || FAILED(catalog->database->isReadOnly(&readOnly)) || readOnly) return E_FAIL;
  if (!isWriteAccessPassword(catalog->database, password)) return E_FAIL;
  Rights rights = rights_.get();
  rights.locked = false;
  rights_.set(rights);
  return S_OK;
}

// ---- Closing

HRESULT CCatalogObj::addOpenReference() {
  ++openCount_;
  return S_OK;
}

void CCatalogObj::closeSharedCategories() {
  if (const auto categories = categories_.take()) categories->close();
}

HRESULT CCatalogObj::close() {
  const CInterfacePtr<CCatalogObj> self(this);
  if (--openCount_ > 0) return S_OK;
  closeSharedCategories();
  const auto catalog = binding_.get();
  if (!catalog) return S_OK;
  const ErrorSilencer mode(saveBeforeClosing(catalog->database) ? uerGetMode() : uerMode::kSilent);
  return catalog->database->closeCatalog();
}

HRESULT CCatalogObj::hasClosed() {
  const CInterfacePtr<CCatalogObj> self(this);
  if (const auto present = binding_.get()) wasCutOff_ = present->wasCutOff();
  const auto catalog = binding_.take();
  if (!catalog) return fail(Error::kCatalogNotOpen);
  closeSharedCategories();
  listening::stop<INotifyDBProperties, INotifyClosing>(catalog->database, this);
  properties_.take();
  closingListeners_.notify(&INotifyClosing::hasClosed);
  return S_OK;
}

// ---- Notifications

HRESULT CCatalogObj::addListener(const IID& iid, IUnknown* listener) {
  if (iid == INotifyClosing::kIID) return toResult(SUCCEEDED(listening::addExactly(listener, closingListeners_)));
  return addListenerTo(iid, listener, propertyListeners_);
}

HRESULT CCatalogObj::removeListener(IUnknown* listener) {
  removeListenerFrom(listener, closingListeners_, propertyListeners_);
  return S_OK;
}

HRESULT CCatalogObj::nameChanged(const CXString& name) {
  propertyListeners_.notify(&INotifyDBProperties::nameChanged, name);
  return S_OK;
}

HRESULT CCatalogObj::writeAccessPasswordChanged() {
  // Without a password nobody could unlock the catalog any more.
  const auto catalog = binding_.get();
  bool hasPassword = true;
  if (const ErrorSilencer itStaysLocked;
      catalog && SUCCEEDED(catalog->database->hasWriteAccessPassword(&hasPassword)) && !hasPassword) {
    Rights rights = rights_.get();
    rights.locked = false;
    rights_.set(rights);
  }
  propertyListeners_.notify(&INotifyDBProperties::writeAccessPasswordChanged);
  return S_OK;
}

HRESULT CCatalogObj::catalogPropertiesChanged() {
  if (const auto cached = properties_.get()) cached->load();
  propertyListeners_.notify(&INotifyDBProperties::catalogPropertiesChanged);
  return S_OK;
}

HRESULT CCatalogObj::isDamaged() {
  propertyListeners_.notify(&INotifyDBProperties::isDamaged);
  return S_OK;
}

HRESULT CCatalogObj::userPermsChanged() {
  propertyListeners_.notify(&INotifyDBProperties::userPermsChanged);
  return S_OK;
}

HRESULT CCatalogObj::accessibleHasChanged(bool /*accessible*/) { return S_OK; }

// ---- Sharing

template <class Use>
HRESULT CCatalogObj::onServer(Use use) {
  const auto catalog = open();
  const auto remote = catalog ? catalog->database.as<IRemoteDatabase>() : nullptr;
  CInterfacePtr<IServerDatabases> server;
  int32_t id = 0;
  if (!remote || FAILED(remote->getServer(server.out())) || FAILED(remote->getDatabaseID(&id))) return E_FAIL;
  return use(server.get(), id);
}

HRESULT CCatalogObj::getAllowSharing(bool* shared) {
  if (!allGiven(shared)) return E_FAIL;
  return onServer([&](IServerDatabases* server, int32_t id) { return server->getSharing(id, shared); });
}

HRESULT CCatalogObj::allowSharing() {
  return onServer([](IServerDatabases* server, int32_t id) { return server->setSharing(id, true); });
}

HRESULT CCatalogObj::disallowSharing() {
  const auto catalog = open();
  const auto remote = catalog ? catalog->database.as<IRemoteDatabase>() : nullptr;
  bool administers = false;
  if (!remote || FAILED(remote->getUserRights(nullptr, &administers, nullptr))) return E_FAIL;
  // Without a message, the user is asked for one and for the delay. Others are refused, and then nobody has to leave.
  if (administers && FAILED(remote->disconnectAllClients(0, nullptr))) return E_FAIL;
  return onServer([](IServerDatabases* server, int32_t id) { return server->setSharing(id, false); });
}

HRESULT CCatalogObj::getPublishToWWW(bool* published) {
  if (!allGiven(published)) return E_FAIL;
  return onServer([&](IServerDatabases* server, int32_t id) { return server->getWebSharing(id, published); });
}

HRESULT CCatalogObj::setPublishToWWW(bool published) {
  return onServer([&](IServerDatabases* server, int32_t id) { return server->setWebSharing(id, published); });
}
