// Who may log on to a server, and what its other objects ask about users. Without a users catalog only the accounts of
// the machine and the server's administrator are known, and only the administrator sees catalogs.
#include <algorithm>
#include <set>

#include "access/database/remote/database_server.h"
#include "access/manager/callers.h"
#include "access/manager/db_manager_server.h"
#include "access/manager/manager_error.h"
#include "access/manager/served_assets.h"
#include "access/remote/rights.h"
#include "access/users/administration/names.h"
#include "access/users/authenticator.h"
#include "access/users/user_context_wrapper.h"
#include "access/users/user_rights.h"
#include "base/file/path.h"
#include "base/system/log_on.h"
#include "interfaces/users/permission_names.h"

namespace {

/// Names with "$" have a meaning of their own there.
bool canBeNamedByRoles(const CXString& catalog) {
  return !catalog.isEmpty() && catalog.length() <= kLongestRoleItem && !catalog.startsWith(u"$");
}

}  // namespace

std::shared_ptr<CAuthenticator> CDBManagerServer::authenticator() const {
  const std::scoped_lock guard(lock_);
  return authenticator_;
}

bool CDBManagerServer::bindAuthenticator(IDatabase* users) {
  if (const auto known = authenticator()) return known->openUsersCatalog(users);
  const auto created = std::make_shared<CAuthenticator>(*plugIns_, optionsMgr_.get());
  if (!created->openUsersCatalog(users)) return false;
  const std::scoped_lock guard(lock_);
  authenticator_ = created;
  return true;
}

// ---- Log-on

HRESULT CDBManagerServer::mayLogIn(IUserInfo* /*user*/, bool* allowed) {
  *allowed = !stopping_;
  return *allowed ? S_OK : fail(ManagerError::kStopping);
}

HRESULT CDBManagerServer::logIn(const CXString& userName, const CXString& password, bool* administrator) {
  const auto users = authenticator();
  if (users && !users->isAwaited()) return toResult(users->checkLogin(userName, password, administrator));
  {
    const ErrorSilencer thePasswordMayBeRight;
    if (secCheckPassword(userName, password, administrator)) return S_OK;
  }
  // Programs that log on again by themselves go on trying then, and ask for no other password.
  return fail(secIsAdministratorName(userName) ? ManagerError::kLogOnRefused : ManagerError::kNoUsersCatalog);
}

HRESULT CDBManagerServer::changePassword(const CXString& userName, const CXString& oldPassword,
                                         const CXString& newPassword) {
  const auto users = authenticator();
  if (!users) return fail(ManagerError::kNoUsersCatalog);
  return toResult(users->changePassword(userName, oldPassword, newPassword));
}

HRESULT CDBManagerServer::setUserContext(const CXString& userName, IUserInfo* user) {
  if (const auto users = authenticator()) return toResult(users->setUserContext(userName, user));
  const auto connection = queryInterface<IUserInfo5>(user);
  const auto context = makeObject<CUserContextWrapper>();
  return connection && context->initialize(userContextPack(userName, user))
             ? connection->setUserContext(context->unknown())
             : E_FAIL;
}

CInterfacePtr<IPack> CDBManagerServer::userContextPack(const CXString& userName, IUserInfo* user) const {
  using namespace user_context_key;
  const auto users = authenticator();
  const auto present = remote::presentRights(user);
  // Once a user has been renamed or removed, somebody else may have the name.
  const bool isByName = !present || present->isAdministrator();
  if (!isByName && !present->userKey.isEmpty()) return newPack(present->toPack().bytes());
  if (isByName && users && users->isBound()) return users->getUserContextPack(userName);
  const callers::Caller caller = callers::describe(user);
  const uint32_t flags = (caller.isAdministrator ? kUserIsAdministrator : 0) | (caller.isGuest ? kUserIsGuest : 0);
  return packs::record(kLoginName, userName, kFlags, flags, kFieldValues, static_cast<IPack*>(newRecordPack()));
}

HRESULT CDBManagerServer::getUserPackByKey(const CXString& key, IPack** pack) {
  const auto users = authenticator();
  return users ? users->getUserPackByKey(key).handOut(pack) : S_OK;
}

// ---- What users may do

HRESULT CDBManagerServer::getRecordFilter(int32_t catalogID, IUserInfo* user, LayoutKind kind, IQuery** filter) {
  *filter = nullptr;
  if (!user) return fail(ManagerError::kNotLoggedOn);
  if (callers::describe(user).isAdministrator) return S_OK;
  const auto item = findItem(catalogID);
  if (!item) return S_OK;
  const auto users = authenticator();
  return toResult(users && users->getCatalogFilterQuery(user, item->database, kind, filter));
}

HRESULT CDBManagerServer::getPermission(const CXString& userName, IDatabase* database, const CXString& permission,
                                        bool* granted) {
  *granted = false;
  const auto users = authenticator();
  CXString catalog;
  if (!users || (database && FAILED(database->getCatalogName(&catalog)))) return E_FAIL;
  return toResult(users->hasPermission(userName, database ? &catalog : nullptr, permission, granted));
}

bool CDBManagerServer::isOtherOpenAs(const CXString& name, const CXString& location, Others others) const {
  const ErrorSilencer whatIsClosingHasNoName;
  return std::ranges::any_of(items(), [&](const Item& item) {
    CXString other;
    return catalogLocation(item->location) != catalogLocation(location) && (others == Others::kAll || item->shared) &&
           SUCCEEDED(item->database->getCatalogName(&other)) && other.equals(name, kCompareIgnoreCase);
  });
}

std::optional<bool> CDBManagerServer::hasOtherCatalogNamed(const CXString& name, const CXString& location,
                                                           Others others) const {
  if (isOtherOpenAs(name, location, others)) return true;
  const auto listed = list_->load();
  if (!listed) return std::nullopt;
  std::set<CXString> known{catalogLocation(location)};
  for (const Item& item : items()) known.insert(catalogLocation(item->location));
  return std::ranges::any_of(*listed, [&](const ListedCatalog& entry) {
    return !known.contains(catalogLocation(entry.location)) && (others == Others::kAll || entry.shared) &&
           entry.knownName().equals(name, kCompareIgnoreCase);
  });
}

HRESULT CDBManagerServer::checkCatalogName(int32_t catalogID, const CXString& oldName, const CXString& newName) {
  if (newName.equals(oldName, kCompareIgnoreCase)) return S_OK;
  const auto users = authenticator();
  const auto named = users && users->hasRoles() ? users->isCatalogNamed(newName) : std::optional(false);
  if (!named) return E_FAIL;
  const auto item = findItem(catalogID);
  const auto other = hasOtherCatalogNamed(newName, item ? item->location : CXString());
  if (!other) return E_FAIL;
  return *named || !canBeNamedByRoles(newName) || *other ? fail(ManagerError::kCatalogNameTaken, newName) : S_OK;
}

HRESULT CDBManagerServer::renameCatalog(int32_t catalogID, const CXString& oldName, const CXString& newName) {
  const auto users = authenticator();
  {
    // The name may come from the catalog that this one mirrors. Roles go with what their users have: a backup that is
    // listed beside its original neither keeps them nor takes them along.
    const ErrorSilencer theRolesKeepTheOldOne;
    const auto item = findItem(catalogID);
    if (item) list_->noteName(item->location, newName);
    const bool isFree = SUCCEEDED(checkCatalogName(catalogID, oldName, newName));
    if (!isFree || hasOtherCatalogNamed(oldName, item ? item->location : CXString(), Others::kShared).value_or(true)) {
      if (users && isFree) users->copyFilters(oldName, newName);
      if (users) users->rightsHaveChanged();
      return S_OK;
    }
  }
  return toResult(users && users->renameCatalog(oldName, newName));
}

bool CDBManagerServer::isMeantByRoles(const CDBNotifyItem& item) const {
  const ErrorSilencer theRolesStayAsTheyAre;
  CXString name;
  return item.shared || (SUCCEEDED(item.database->getCatalogName(&name)) &&
                         hasOtherCatalogNamed(name, item.location, Others::kShared) == false);
}

HRESULT CDBManagerServer::followCategory(int32_t catalogID, const CategoryRename& rename) {
  const auto users = authenticator();
  const auto item = findItem(catalogID);
  return toResult(!users || !users->hasRoles() || !item || !isMeantByRoles(*item) ||
                  users->followCategory(item->database, rename));
}

HRESULT CDBManagerServer::keepFilterNames(int32_t catalogID) {
  const auto users = authenticator();
  const auto item = findItem(catalogID);
  return toResult(!users || !users->hasRoles() || !item || !isMeantByRoles(*item) ||
                  users->keepFilterNames(item->database));
}

HRESULT CDBManagerServer::checkCategoryDeletion(int32_t catalogID, int32_t categoryID) {
  const auto users = authenticator();
  const auto item = findItem(catalogID);
  return toResult(!users || !users->hasRoles() || !item || users->checkCategoryDeletion(item->database, categoryID));
}

void CDBManagerServer::letRolesFollow(const ListedCatalog& former) {
  const ErrorSilencer theRolesKeepTheOldOne;
  const auto users = authenticator();
  const auto open = items();
  const auto item = std::ranges::find(open, former.location, &CDBNotifyItem::location);
  CXString name;
  if (!users || !users->isBound() || !former.shared || former.name.isEmpty() || item == open.end() ||
      FAILED((*item)->database->getCatalogName(&name)) || name.equals(former.name, kCompareIgnoreCase)) {
    return;
  }
  const auto isTaken = [&](const CXString& wanted) {
    return hasOtherCatalogNamed(wanted, former.location, Others::kShared).value_or(true);
  };
  if (!canBeNamedByRoles(name) || users->isCatalogNamed(name).value_or(true) || isTaken(former.name) || isTaken(name)) {
    return;
  }
  users->renameCatalog(former.name, name);
}

HRESULT CDBManagerServer::getUserFieldString(const CXString& userName, const GUID& field, bool* exists,
                                             CXString* value) {
  const auto users = authenticator();
  return toResult(users && users->getUserFieldString(userName, field, exists, value));
}

HRESULT CDBManagerServer::getUserFieldLong(const CXString& userName, const GUID& field, bool* exists, int32_t* value) {
  const auto users = authenticator();
  return toResult(users && users->getUserFieldLong(userName, field, exists, value));
}

// ---- For the options manager

HRESULT CDBManagerServer::isUserConnected(const CXString& userKey, bool* connected) {
  *connected = false;
  for (const Item& item : items()) {
    const auto stub = item->holdsUsers ? nullptr : item->sink.as<IDatabaseServer2>();
    if (stub && FAILED(stub->isUserConnected(userKey, connected))) return E_FAIL;
    if (*connected) break;
  }
  return S_OK;
}

HRESULT CDBManagerServer::renameSettingsSetName(FourCC kind, const CXString& oldName, const CXString& newName) {
  const auto users = authenticator();
  return toResult(!users || users->renameSettingsSetName(kind, oldName, newName));
}

HRESULT CDBManagerServer::removeSettingsSetName(FourCC kind, const CXString& name) {
  const auto users = authenticator();
  return toResult(!users || users->removeSettingsSetName(kind, name));
}

// ---- For the asset-store manager

HRESULT CDBManagerServer::IsLoggedOn(IUserInfo* user, bool* loggedOn) {
  *loggedOn = callers::describe(user).isValid && !stopping_;
  return S_OK;
}

HRESULT CDBManagerServer::MayUseAsset(IUserInfo* user, IAsset* asset, AssetUse use, bool* allowed) {
  *allowed = false;
  const auto stores = stores_.get();
  if (!stores || (!callers::describe(user).isAdministrator && !served_assets::isOpenToUsers(asset, use))) return S_OK;
  for (const Item& item : items()) {
    const ErrorSilencer quiet;
    if (!hasAccess(*item, user)) continue;
    const auto may = [&](const char16_t* permission) {
      return remote::hasCatalogPermission(user, item->database, permission);
    };
    if (use != AssetUse::kView && !may(permission::kTransferAssets)) continue;
    if (modifies(use) && !may(permission::kModifyRecords)) continue;
    CInterfacePtr<IQuery> filter;
    if (FAILED(getRecordFilter(item->id, user, LayoutKind::kRecords, filter.out()))) continue;
    // What lies in an archive may have got another name since it was cataloged. Who may take the whole may take it.
    const bool takesWhole = may(permission::kTransferAssets);
    for (CInterfacePtr<IAsset> part = asset; part && !*allowed;
         part = takesWhole ? served_assets::containerOf(stores, part) : nullptr) {
      *allowed = served_assets::isAssetOfRecord(item->database, filter, stores, part);
    }
    if (*allowed) break;
  }
  return S_OK;
}

HRESULT CDBManagerServer::MayReachFile(IUserInfo* user, const CXString& path, AssetUse use, bool* allowed) {
  *allowed = callers::describe(user).isAdministrator || served_assets::isFileOpenToUsers(nativePath(path), use);
  return S_OK;
}

HRESULT CDBManagerServer::HasPermission(const CXString& userName, const CXString& permission, const CXString& catalog,
                                        bool* granted) {
  *granted = false;
  const auto users = authenticator();
  return toResult(users && users->hasPermission(userName, catalog.isEmpty() ? nullptr : &catalog, permission, granted));
}
