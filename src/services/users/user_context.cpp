#include "services/users/user_context.h"

#include "base/system/host.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/database/database.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/permission_names.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/preferences/preferences.h"
#include "services/utilities/identifiers.h"

namespace {

constexpr std::u16string_view kWritePermissions[] = {
    permission::kCreateRecords,
    permission::kModifyRecords,
    permission::kModifyRecordAssetReference,
    permission::kModifyRecordPermissions,
    permission::kModifyCategoryPermissions,
    permission::kDeleteRecords,
    permission::kCreateCategories,
    permission::kModifyCategories,
    permission::kDeleteCategories,
    permission::kCheckoutAssets,
};

bool catalogAllows(ICatalog* catalog, const CXString& permission) {
  CInterfacePtr<IDatabase> database;
  bool readOnly = false;
  if (FAILED(catalog->getDatabase(database.out())) || !database || FAILED(database->isReadOnly(&readOnly)))
    return false;
  return !readOnly || std::ranges::count(kWritePermissions, permission.view()) == 0;
}

/// Calls `work` with the catalog's name, or with null when there is no catalog.
template <class Work>
bool withName(ICatalog* catalog, Work work) {
  CXString name;
  return (!catalog || SUCCEEDED(catalog->getCatalogName(&name))) && work(catalog ? &name : nullptr);
}

}  // namespace

bool CUserContext::initialize(CPictaraSession* session, bool child, IUserContext* serverUser) {
  session_.reset(session, child);
  serverUser_.set(serverUser);
  loginName_.clear();
  isAdministrator_ = false;
  if (IUserInfo* user = session ? session->peekIUserInfo() : nullptr) {
    user->getUserName(&loginName_);
    user->getAdministrator(nullptr, &isAdministrator_);
  }
  if (loginName_.isEmpty() && serverUser) serverUser->getLoginName(&loginName_);
  if (loginName_.isEmpty()) loginName_ = osuGetUserName();
  return true;
}

void CUserContext::reset() {
  serverUser_.take();
  session_.reset();
}

template <class Context, class... Parameters, class... Args>
bool CUserContext::ask(HRESULT (Context::*question)(Parameters...), const Args&... args) const {
  const auto user = serverUser_.get();
  if (!user) return fail(ClassesError::kNoUserContext);
  const auto context = user.as<Context>();
  return context && SUCCEEDED((context.get()->*question)(args...));
}

bool CUserContext::getLoginName(CXString* name) const {
  *name = loginName_;
  return true;
}

bool CUserContext::getUniqueUserID(CXString* id) const { return getUserUID(serverUser_.get(), id); }

bool CUserContext::isGuest(bool* guest) const {
  uint32_t flags = 0;
  const bool known = ask(&IUserContext::getUserFlags, &flags);
  *guest = (flags & kUserIsGuest) != 0;
  return known;
}

bool CUserContext::countRoles(int32_t* count) const { return ask(&IUserContext2::countRoles, count); }

bool CUserContext::getIndRoleUniqueID(int32_t index, CXString* id) const {
  return ask(&IUserContext2::getIndRoleUniqueID, index, id);
}

bool CUserContext::getIndRoleName(int32_t index, CXString* name) const {
  return ask(&IUserContext2::getIndRoleName, index, name);
}

bool CUserContext::hasPermission(const CXString& permission, ICatalog* catalog) const {
  if (catalog && !catalogAllows(catalog, permission)) return false;
  return isLocal() || isAdministrator_ ||
         withName(catalog, [&](const CXString* name) { return hasPermission(permission, name); });
}

bool CUserContext::hasPermission(const CXString& permission, const CXString* catalogName) const {
  if (isLocal()) return true;
  bool granted = false;
  const bool answered = catalogName ? ask(&IUserContext::hasCatalogPermission, permission, *catalogName, &granted)
                                    : ask(&IUserContext::hasServerPermission, permission, &granted);
  return answered && granted;
}

bool CUserContext::hasPermission(const CXString& permission, IAssetTag* record) const {
  const auto info = queryInterface<IAssetTagChangeInfo>(record);
  CInterfacePtr<ICatalog> catalog;
  if (!info || FAILED(info->getCatalog(catalog.out())) || !catalog) return isLocal();
  bool granted = false;
  return catalogAllows(catalog, permission) &&
         (isLocal() || (ask(&IUserContext2::hasRecordPermission, permission, record, &granted) && granted));
}

bool CUserContext::hasPermission(const CXString& permission, ICategories* categories, int32_t categoryID) const {
  bool granted = false;
  return isLocal() ||
         (ask(&IUserContext2::hasCategoryPermission, permission, categories, categoryID, &granted) && granted);
}

bool CUserContext::getAllPermissions(ICatalog* catalog, IPack** names) const {
  return withName(catalog, [&](const CXString* name) {
    return ask(&IUserContext2::getAllPermissions, name ? *name : CXString(), names);
  });
}

bool CUserContext::getAllServerPermissions(IPack** names) const {
  return ask(&IUserContext2::getAllServerPermissions, names);
}

bool CUserContext::hasRecordPreselection(bool* restricted, ICatalog* catalog) const {
  *restricted = false;
  return isLocal() || withName(catalog, [&](const CXString* name) {
           return ask(&IUserContext::hasRecordPreselection, name, restricted);
         });
}

bool CUserContext::hasCategoryPreselection(bool* restricted, ICatalog* catalog) const {
  *restricted = false;
  return isLocal() || withName(catalog, [&](const CXString* name) {
           return ask(&IUserContext::hasCategoryPreselection, name, restricted);
         });
}

bool CUserContext::countConversions(int32_t* count, ICatalog* catalog) const {
  return withName(catalog, [&](const CXString* name) { return ask(&IUserContext::countConversions, count, name); });
}

bool CUserContext::getIndConversion(int32_t index, CXString* name, CXString* module, CXString* parameters,
                                    ICatalog* catalog) const {
  return withName(catalog, [&](const CXString* catalogName) {
    return ask(&IUserContext::getIndConversion, index, name, module, parameters, catalogName);
  });
}

bool CUserContext::findFieldByName(const CXString& name, GUID* field) const {
  return ask(&IUserContext::findFieldByName, name, field);
}

bool CUserContext::getFieldType(const GUID& field, int32_t* type) const {
  return ask(&IUserContext::getFieldType, field, type);
}

bool CUserContext::getFieldName(const GUID& field, uint8_t language, CXString* name) const {
  return ask(&IUserContext::getFieldName, field, language, name);
}

bool CUserContext::getFieldValue(const GUID& field, uint8_t language, CXString* value) const {
  return ask(&IUserContext::getFieldStringValue, field, language, value);
}

bool CUserContext::getFieldValue(const GUID& field, int32_t* value) const {
  return ask(&IUserContext::getFieldLongValue, field, value);
}

bool CUserContext::getFieldValue(const GUID& field, uint32_t* value) const {
  int32_t raw = 0;
  if (!ask(&IUserContext::getFieldLongRaw, field, &raw)) return false;
  *value = static_cast<uint32_t>(raw);
  return true;
}

bool CUserContext::getFieldValue(const GUID& field, double* value) const {
  return ask(&IUserContext::getFieldDoubleValue, field, value);
}

bool CUserContext::getFieldValue(const GUID& field, bool* value) const {
  return ask(&IUserContext::getFieldBoolValue, field, value);
}

bool CUserContext::getSetNames(ICatalog* catalog, CPictaraSession* session, FourCC kind, Names* names) const {
  if (isLocal()) {
    CRefPtr<CPreferences> preferences;
    return session && session->getPreferences(preferences.out()) &&
           preferences->getSetNames(kind, SetScope::kAll, names);
  }
  return withName(catalog, [&](const CXString* name) {
    return ask(&IUserContext2::getSetNames, name ? *name : CXString(), session, kind, true, true, names);
  });
}
