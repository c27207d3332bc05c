// Requests, and what the proxy knows of its catalog.
#include "access/database/remote/database_client.h"

#include "access/database/database_error.h"
#include "access/database/remote/protocol.h"
#include "access/remote/category_protocol.h"
#include "access/remote/progress_link.h"
#include "access/remote/remote_error.h"
#include "base/com/registry.h"
#include "base/error/error_codes.h"
#include "base/memory/handle.h"
#include "base/product/product_info.h"
#include "base/values/pack_access.h"
#include "interfaces/database/remote_classes.h"

namespace message = database_message;
namespace key = database_key;

namespace {

/// Locations are compared without the slashes that lead to their server.
std::u16string_view withoutLeadingSlashes(std::u16string_view text) {
  return text.substr(std::min(text.find_first_not_of(u'/'), text.size()));
}

}  // namespace

CDatabaseClient::CDatabaseClient(IUnknown* server, const RemoteCatalogAccess& access)
    : CGDBObject("DatabaseClient"), databaseID_(access.databaseID), access_(access), server_(server) {}

HRESULT CDatabaseClient::attachTarget(ITarget* target) {
  return target ? setTarget(target, message::kRegistration) : fail(AccessError::kNullResult);
}

/// The server's version is known to its database manager, and the state of the line to the target.
HRESULT CDatabaseClient::forwardQuery(const IID& iid, void** object) {
  CInterfacePtr<IUnknown> other;
  if (iid == IServerInfo::kIID) other = server();
  if (iid == ITarget5::kIID) other = getTarget();
  return other ? other->QueryInterface(iid, object) : E_NOINTERFACE;
}

// ---- Sending

CDatabaseClient::Answer CDatabaseClient::ask(int32_t code, IPack* request) const {
  Answer answer;
  const auto target = getTarget();
  if (!target) {
    fail(AccessError::kNotConnected);
    return answer;
  }
  answer.succeeded =
      SUCCEEDED(target->sendAndWait(code, request, nullptr, answer.pack.out(), answer.target.out(), timeout()));
  return answer;
}

HRESULT CDatabaseClient::tell(int32_t code, IPack* request) const {
  return toResult(request && ask(code, request).succeeded);
}

HRESULT CDatabaseClient::work(int32_t code, IPack* request, IProgress* progress, uint32_t timeoutMs) const {
  const auto target = getTarget();
  if (!target) return fail(AccessError::kNotConnected);
  CInterfacePtr<IMessageSink> progressClient;
  if (!request || !remote::createProgressClient(progress, &progressClient)) return E_FAIL;
  CInterfacePtr<IPack> reply;
  return target->sendLongTask(code, request, progressClient, reply.out(), nullptr, timeoutMs);
}

HRESULT CDatabaseClient::fetchPack(int32_t code, IPack** pack) const {
  const Answer answer = ask(code);
  if (!answer) return E_FAIL;
  return answer.pack ? answer.pack.handOut(pack) : fail(AccessError::kNullResult);
}

HRESULT CDatabaseClient::askForCategories(int32_t code, IPack* request, IPack** reply) {
  const Answer answer = ask(code, request);
  if (!answer || !reply) return toResult(answer.succeeded);
  return answer.pack ? answer.pack.handOut(reply) : fail(AccessError::kNullResult);
}

HRESULT CDatabaseClient::makeMasterCategory(int32_t id) {
  return tell(category_message::kMakeMaster, packs::record(category_key::kID, id));
}

HRESULT CDatabaseClient::checkCategoryDeletion(int32_t id) {
  const ErrorKeeper keepErrors;
  if (SUCCEEDED(tell(category_message::kCheckDeletion, packs::record(category_key::kID, id)))) return S_OK;
  // An older server only says so when it comes to the category. Or somebody else has been quicker.
  if (!isPendingError(AccessError::kUnknownMessage) && !isPendingError(Error::kRecordNotFound) &&
      !isPendingError(Error::kCategoryNotFound)) {
    return E_FAIL;
  }
  uerIgnoreError();
  return S_OK;
}

// ---- Caches

/// `ask()` puts the server's answer into `*value`.
template <class T, class Ask>
HRESULT CDatabaseClient::cached(std::optional<T> Cache::*member, T* value, const Ask& ask) {
  if (!value) return fail(AccessError::kNullResult);
  uint32_t changesBefore = 0;
  {
    const std::scoped_lock guard(lock_);
    if (cache_.*member) {
      *value = *(cache_.*member);
      return S_OK;
    }
    changesBefore = changes_;
  }
  if (!isClosed()) {
    const ErrorSilencer thenNothingIsKept;
    registerForNotices();
  }
  if (FAILED(ask())) return E_FAIL;
  const bool isTold = isRegistered();
  const std::scoped_lock guard(lock_);
  if (isTold && changes_ == changesBefore) cache_.*member = *value;
  return S_OK;
}

template <class T>
HRESULT CDatabaseClient::fetchCached(std::optional<T> Cache::*member, int32_t code, FourCC key, T* value) {
  return cached(member, value, [&] { return fetch(code, key, value); });
}

HRESULT CDatabaseClient::queryDamaged(bool* damaged) {
  return fetchCached(&Cache::damaged, message::kIsDamaged, message::kIsDamaged, damaged);
}

HRESULT CDatabaseClient::queryWritable(bool* accessible) {
  // Asking says why there is no answer.
  if (wasCutOff()) return fetch(message::kIsAccessible, message::kIsAccessible, accessible);
  return fetchCached(&Cache::accessible, message::kIsAccessible, message::kIsAccessible, accessible);
}

HRESULT CDatabaseClient::getCatalogName(CXString* name) {
  if (FAILED(fetchCached(&Cache::name, message::kGetName, key::kName, name))) return E_FAIL;
  const std::scoped_lock guard(lock_);
  lastName_ = *name;
  return S_OK;
}

HRESULT CDatabaseClient::setCatalogName(const CXString& name) {
  if (FAILED(tell(message::kSetName, packs::record(key::kName, name)))) return E_FAIL;
  change([](Cache& cache) { cache.name.reset(); });
  return S_OK;
}

// These two never change while a catalog is open.

HRESULT CDatabaseClient::isReadOnly(bool* readOnly) {
  if (!readOnly) return fail(AccessError::kNullResult);
  {
    const std::scoped_lock guard(lock_);
    if (readOnly_) {
      *readOnly = *readOnly_;
      return S_OK;
    }
  }
  if (FAILED(fetch(message::kIsReadOnly, message::kIsReadOnly, readOnly))) return E_FAIL;
  const std::scoped_lock guard(lock_);
  readOnly_ = *readOnly;
  return S_OK;
}

HRESULT CDatabaseClient::getFilePath(CXString* path) {
  if (!path) return fail(AccessError::kNullResult);
  {
    const std::scoped_lock guard(lock_);
    if (location_) {
      *path = *location_;
      return S_OK;
    }
  }
  if (FAILED(fetch(message::kGetLocation, key::kLocation, path))) return E_FAIL;
  const std::scoped_lock guard(lock_);
  location_ = *path;
  return S_OK;
}

// ---- Plain questions and orders

HRESULT CDatabaseClient::getContainerMark(bool* marked) {
  return fetch(message::kGetContainerMark, message::kGetContainerMark, marked);
}

HRESULT CDatabaseClient::hasWriteAccessPassword(bool* present) {
  return fetch(message::kHasPassword, message::kHasPassword, present);
}

HRESULT CDatabaseClient::getWriteAccessPassword(CXString* stored) {
  return fetch(message::kGetPassword, key::kPassword, stored);
}

HRESULT CDatabaseClient::setWriteAccessPassword(const CXString& password) {
  return tell(message::kSetPassword, packs::record(key::kPassword, password));
}

HRESULT CDatabaseClient::removeWriteAccessPassword() { return toResult(ask(message::kRemovePassword).succeeded); }

HRESULT CDatabaseClient::getFileRef(IFileRef** file, bool* known) {
  if (!file) return fail(AccessError::kNullResult);
  *file = nullptr;
  const Answer answer = ask(message::kGetFileRef);
  bool hasFileRef = false;
  if (!answer || !packs::read(answer.pack, key::kHasFileRef, &hasFileRef)) return E_FAIL;
  if (known) *known = hasFileRef;
  if (!packs::has(answer.pack, key::kFileRef)) return S_OK;
  const auto reference = newFileRef();
  return packs::load(reference, packs::getPack(answer.pack, key::kFileRef)) ? reference.handOut(file) : E_FAIL;
}

HRESULT CDatabaseClient::getCatalogProperties(IPack** properties) {
  if (!properties) return fail(AccessError::kNullResult);
  *properties = nullptr;
  CInterfacePtr<IPack> kept;
  const auto ask = [&] { return fetchPack(message::kGetStoredProperties, kept.out()); };
  if (FAILED(cached(&Cache::storedProperties, &kept, ask))) return E_FAIL;
  const std::scoped_lock guard(lock_);
  return packs::clone(kept).handOut(properties);
}

HRESULT CDatabaseClient::setCatalogProperties(IPack* properties) {
  if (!properties) return fail(AccessError::kNullResult);
  const HRESULT result = tell(message::kSetStoredProperties, properties);
  change([](Cache& cache) { cache.storedProperties.reset(); });
  return result;
}

HRESULT CDatabaseClient::getUserPermissions(IPack** permissions) {
  return fetchPack(message::kGetUserPermissions, permissions);
}

HRESULT CDatabaseClient::setUserPermissions(IPack* permissions) {
  return permissions ? tell(message::kSetUserPermissions, permissions) : fail(AccessError::kNullResult);
}

HRESULT CDatabaseClient::getGroups(IPack** groups) { return fetchPack(message::kGetGroups, groups); }

HRESULT CDatabaseClient::setGroups(IPack* groups) {
  return groups ? tell(message::kSetGroups, groups) : fail(AccessError::kNullResult);
}

HRESULT CDatabaseClient::getProperties(IPack** properties) { return fetchPack(message::kGetSettings, properties); }

HRESULT CDatabaseClient::setProperties(IPack* properties) {
  constexpr uint32_t kNoLimit = 0;
  if (!properties) return fail(AccessError::kNullResult);
  CInterfacePtr<IProgress> progress;
  if (updGetProductHasUI()) {
    const ErrorSilencer worksWithout;
    progress = createInstance<IProgress>(CLSID_ProgressDialog);
  }
  return work(message::kSetSettings, properties, progress, kNoLimit);
}

HRESULT CDatabaseClient::storeAsDefaultLayout() { return toResult(ask(message::kStoreDefaultLayout).succeeded); }

HRESULT CDatabaseClient::reloadDefaultLayout() { return toResult(ask(message::kResetDefaultLayout).succeeded); }

HRESULT CDatabaseClient::processIdle(bool* moreWork) {
  if (moreWork) *moreWork = false;
  return S_OK;
}

HRESULT CDatabaseClient::sendServerModuleMessage(const CXString& module, const CXString& message,
                                                 const CXString& parameters, CXString* reply) {
  const auto request =
      packs::record(key::kModule, module, key::kModuleMessage, message, key::kModuleParameter, parameters);
  return request ? fetch(message::kTextToModule, key::kModuleReply, reply, request) : E_FAIL;
}

HRESULT CDatabaseClient::sendServerModuleData(const CXString& module, const void* data, uint32_t length, void** reply) {
  if (!reply || (!data && length)) return fail(AccessError::kNullResult);
  *reply = nullptr;
  const std::span bytes(static_cast<const uint8_t*>(data), length);
  const auto request = packs::record(key::kModule, module, key::kModuleMessage, bytes);
  std::vector<uint8_t> answer;
  if (!request || FAILED(fetch(message::kDataToModule, key::kModuleReply, &answer, request)) ||
      !ommNewPtr(static_cast<int32_t>(answer.size()), reply)) {
    return E_FAIL;
  }
  std::ranges::copy(answer, static_cast<uint8_t*>(*reply));
  return S_OK;
}

// ---- Finding the catalog again

HRESULT CDatabaseClient::getClassID(CLSID* id) {
  if (!getTarget()) return fail(AccessError::kNotConnected);
  *id = CLSID_DatabaseClient;
  return S_OK;
}

HRESULT CDatabaseClient::saveLocation(IPack** location) {
  if (!location) return fail(AccessError::kNullResult);
  *location = nullptr;
  CXString path;
  if (FAILED(getFilePath(&path))) return E_FAIL;
  return packs::record(kClassKey, CLSID_DatabaseClient, kLocationKey, path).handOut(location);
}

HRESULT CDatabaseClient::loadLocation(IPack*) {
  return getTarget() ? fail(RemoteError::kNotOffered) : fail(AccessError::kNotConnected);
}

HRESULT CDatabaseClient::isSameLocation(IPack* location, bool* same) {
  if (!getTarget()) return fail(AccessError::kNotConnected);
  if (!same) return fail(AccessError::kNullResult);
  *same = false;
  if (!packs::has(location, kClassKey) || !packs::has(location, kLocationKey)) return S_OK;
  CLSID classID;
  CXString other;
  if (!packs::read(location, kClassKey, &classID, kLocationKey, &other)) return E_FAIL;
  if (classID != CLSID_DatabaseClient) return S_OK;
  CXString own;
  if (FAILED(getFilePath(&own))) return E_FAIL;
  *same = withoutLeadingSlashes(own) == withoutLeadingSlashes(other);
  return S_OK;
}

// ---- The server's side

CInterfacePtr<IUnknown> CDatabaseClient::server() const {
  const std::scoped_lock guard(lock_);
  return server_;
}

HRESULT CDatabaseClient::getDatabaseID(int32_t* id) {
  *id = databaseID_;
  return S_OK;
}

HRESULT CDatabaseClient::getServer(IServerDatabases** databases) {
  const auto manager = server().as<IServerDatabases>();
  return manager ? manager.handOut(databases) : E_FAIL;
}

RemoteCatalogAccess CDatabaseClient::access() {
  std::optional<RemoteCatalogAccess> present;
  if (accessIsOld_.exchange(false)) {
    const ErrorSilencer aCatalogThatIsLostCloses;
    const auto user = server().as<IServerUser>();
    if (user) present = user->accessTo(databaseID_);
  }
  const std::scoped_lock guard(lock_);
  if (present) access_ = *present;
  return access_;
}

HRESULT CDatabaseClient::getUserRights(int32_t* permissions, bool* administrator, bool* guest) {
  const RemoteCatalogAccess present = access();
  if (permissions) *permissions = present.permissions;
  if (administrator) *administrator = present.isAdministrator;
  if (guest) *guest = present.isGuest;
  return S_OK;
}

HRESULT CDatabaseClient::getServerActivity(double* activity) {
  return fetch(message::kGetActivity, message::kGetActivity, activity);
}
