#include "access/users/user_context_wrapper.h"

#include "access/access_error.h"
#include "access/users/grants.h"
#include "access/users/set_permissions.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/users/permission_names.h"
#include "model/session/pictara_session.h"
#include "services/permissions/permissions.h"
#include "services/preferences/preferences.h"

using namespace user_context_key;

namespace {

/// In the names of a field, and in the value of a string-list field, which holds its own names.
constexpr FourCC kNeutral = 0;
constexpr FourCC kFirstLanguage = 1;

template <class T>
HRESULT answerWith(T* result, std::optional<T> value) {
  if (!value) return E_FAIL;
  *result = std::move(*value);
  return S_OK;
}

CInterfacePtr<IPack> listOf(const CListOf<CXString>& names) {
  Pack list = Pack::list();
  for (const CXString& name : names) {
    if (!list.appendString(name)) return nullptr;
  }
  return newPack(list.bytes());
}

// ---- The user's own fields

struct Field {
  explicit operator bool() const { return static_cast<bool>(definition); }
  bool isList() const { return definition.getLong(kFieldType) == static_cast<int32_t>(BaseType::kStringList); }

  PackView definition;
  PackView value;
};

/// None, with an error, when the user has no such field.
Field findField(const UserRights& user, const GUID& field) {
  for (const PackItem& definition : user.definitions()) {
    if (definition.value.getGUID(kFieldGUID) == field) return {definition.value, user.values()[definition.key]};
  }
  fail(AccessError::kFieldNotFound);
  return {};
}

std::optional<std::u16string> textIn(PackView texts, uint8_t language) {
  const auto text = texts.getString(language);
  return text ? text : texts.getString(kFirstLanguage);
}

bool isCalled(PackView names, const CXString& name) {
  for (const PackItem& item : names) {
    if (item.value.asString() == name.view()) return true;
  }
  return false;
}

/// What is granted in the catalog, or in all of them.
std::optional<CListOf<CXString>> grantedIn(const CCachedProperties& granted, const CXString& catalog) {
  const CXString allCatalogs = permission::kAllCatalogs;
  CListOf<CXString> names;
  CListOf<CXString> everywhere;
  if (!granted.getObjectNames(&names, &catalog) || !granted.getObjectNames(&everywhere, &allCatalogs)) {
    return std::nullopt;
  }
  for (const CXString& name : everywhere) {
    if (!names.contains(name)) names.append(name);
  }
  return names;
}

/// Of an object of one of the two kinds that know their catalog.
template <class Interface>
std::optional<CXString> catalogNameOf(IUnknown* object) {
  const auto owner = queryInterface<Interface>(object);
  CInterfacePtr<ICatalog> catalog;
  CXString name;
  const bool known =
      owner && SUCCEEDED(owner->getCatalog(catalog.out())) && catalog && SUCCEEDED(catalog->getCatalogName(&name));
  return known ? std::optional(name) : std::nullopt;
}

}  // namespace

bool CUserContextWrapper::initialize(IPack* pack) {
  auto rights = UserRights::fromPack(pack);
  if (!rights) return false;
  source_ = [rights = std::move(rights)] { return rights; };
  return true;
}

// ---- Who the user is

HRESULT CUserContextWrapper::getLoginName(CXString* name) {
  *name = rights()->loginName;
  return S_OK;
}

HRESULT CUserContextWrapper::getUniqueUserID(CXString* id) {
  *id = rights()->userKey;
  return S_OK;
}

HRESULT CUserContextWrapper::getUserFlags(uint32_t* flags) {
  *flags = rights()->flags;
  return S_OK;
}

HRESULT CUserContextWrapper::countRoles(int32_t* count) {
  *count = static_cast<int32_t>(rights()->roleNames.size());
  return S_OK;
}

HRESULT CUserContextWrapper::getIndRoleUniqueID(int32_t index, CXString* id) {
  return toResult(CListOf<CXString>(rights()->roleKeys).getAt(index, id));
}

HRESULT CUserContextWrapper::getIndRoleName(int32_t index, CXString* name) {
  return toResult(CListOf<CXString>(rights()->roleNames).getAt(index, name));
}

// ---- Permissions

HRESULT CUserContextWrapper::hasCatalogPermission(const CXString& permission, const CXString& catalog, bool* granted) {
  *granted = rights()->hasCatalogPermission(permission, catalog);
  return S_OK;
}

HRESULT CUserContextWrapper::hasServerPermission(const CXString& permission, bool* granted) {
  *granted = rights()->hasServerPermission(permission);
  return S_OK;
}

HRESULT CUserContextWrapper::getAllPermissions(const CXString& catalog, IPack** names) {
  if (catalog.isEmpty()) return fail(AccessError::kBadArgument);
  const auto granted = grantedIn(rights()->granted(grant::kPermissions), catalog);
  return granted ? listOf(*granted).handOut(names) : E_FAIL;
}

HRESULT CUserContextWrapper::getAllServerPermissions(IPack** names) {
  CListOf<CXString> granted;
  return rights()->granted(grant::kServerPermissions).getObjectNames(&granted) ? listOf(granted).handOut(names)
                                                                               : E_FAIL;
}

HRESULT CUserContextWrapper::hasPermissionFor(const CXString& permission, const std::optional<CXString>& catalog,
                                              const std::function<HRESULT(CPermissions*)>& readOwn, bool* granted) {
  const auto user = rights();
  *granted = user->isAdministrator() || (catalog && user->hasCatalogPermission(permission, *catalog));
  if (*granted) return S_OK;
  CPermissions own;
  if (FAILED(readOwn(&own))) return E_FAIL;
  *granted = own.hasPermission(this, permission);
  return S_OK;
}

HRESULT CUserContextWrapper::hasRecordPermission(const CXString& permission, IUnknown* record, bool* granted) {
  const auto readOwn = [&](CPermissions* own) {
    const auto information = queryInterface<IAssetInformation5>(record);
    return information ? information->getPermissions(own) : E_FAIL;
  };
  return hasPermissionFor(permission, catalogNameOf<IAssetTagChangeInfo>(record), readOwn, granted);
}

HRESULT CUserContextWrapper::hasCategoryPermission(const CXString& permission, IUnknown* categories, int32_t categoryID,
                                                   bool* granted) {
  const auto readOwn = [&](CPermissions* own) {
    const auto information = queryInterface<ICategories3>(categories);
    return information ? information->getCategoryPermissions(categoryID, own) : E_FAIL;
  };
  return hasPermissionFor(permission, catalogNameOf<ICategories3>(categories), readOwn, granted);
}

HRESULT CUserContextWrapper::hasRecordPreselection(const CXString* catalog, bool* restricted) {
  const auto user = rights();
  *restricted = !user->isAdministrator() && user->roles->liveQueries.isRestricted(catalog, LayoutKind::kRecords);
  return S_OK;
}

HRESULT CUserContextWrapper::hasCategoryPreselection(const CXString* catalog, bool* restricted) {
  const auto user = rights();
  *restricted = !user->isAdministrator() && user->roles->liveQueries.isRestricted(catalog, LayoutKind::kCategories);
  return S_OK;
}

HRESULT CUserContextWrapper::countConversions(int32_t* count, const CXString* catalog) {
  CListOf<CXString> names;
  if (!rights()->granted(grant::kConversions).getObjectNames(&names, catalog)) return E_FAIL;
  *count = names.count();
  return S_OK;
}

HRESULT CUserContextWrapper::getIndConversion(int32_t index, CXString* name, CXString* module, CXString* parameters,
                                              const CXString* catalog) {
  CListOf<CXString> names;
  CXString conversion;
  return toResult(rights()->granted(grant::kConversions).getObjectNames(&names, catalog) &&
                  names.getAt(index, &conversion) &&
                  CCachedProperties::parseConversionString(conversion, name, module, parameters));
}

// ---- The user's own fields

HRESULT CUserContextWrapper::getFieldType(const GUID& field, int32_t* type) {
  const auto user = rights();
  return answerWith(type, findField(*user, field).definition.getLong(kFieldType));
}

HRESULT CUserContextWrapper::getFieldBoolValue(const GUID& field, bool* value) {
  const auto user = rights();
  return answerWith(value, findField(*user, field).value.asBool());
}

HRESULT CUserContextWrapper::getFieldDoubleValue(const GUID& field, double* value) {
  const auto user = rights();
  return answerWith(value, findField(*user, field).value.as<double>());
}

HRESULT CUserContextWrapper::getFieldLongRaw(const GUID& field, int32_t* value) {
  const auto user = rights();
  return answerWith(value, findField(*user, field).value.as<int32_t>());
}

HRESULT CUserContextWrapper::getFieldLongValue(const GUID& field, int32_t* value) {
  const auto user = rights();
  const Field found = findField(*user, field);
  return answerWith(value, found.isList() ? found.value.getLong(kNeutral) : found.value.as<int32_t>());
}

HRESULT CUserContextWrapper::getFieldStringValue(const GUID& field, uint8_t language, CXString* value) {
  value->clear();
  const auto user = rights();
  const Field found = findField(*user, field);
  const auto text = found.isList() ? textIn(found.value, language) : found.value.asString();
  if (!text) return E_FAIL;
  *value = *text;
  return S_OK;
}

HRESULT CUserContextWrapper::getFieldName(const GUID& field, uint8_t language, CXString* name) {
  name->clear();
  const auto user = rights();
  const Field found = findField(*user, field);
  if (const auto text = textIn(found.definition[kFieldNames], language)) *name = *text;
  return toResult(static_cast<bool>(found));
}

HRESULT CUserContextWrapper::findFieldByName(const CXString& name, GUID* field) {
  const auto user = rights();
  for (const PackItem& definition : user->definitions()) {
    const auto id = definition.value.getGUID(kFieldGUID);
    if (!id || !isCalled(definition.value[kFieldNames], name)) continue;
    *field = *id;
    return S_OK;
  }
  return fail(AccessError::kFieldNotFound);
}

// ---- Named sets

HRESULT CUserContextWrapper::getSetNames(const CXString& catalog, CPictaraSession* session, FourCC kind, bool ownSets,
                                         bool sharedSets, CListOf<CXString>* names) {
  names->removeAll();
  const SetPermissions* permissions = permissionsOf(kind);
  CRefPtr<CPreferences> preferences;
  if (!permissions || !session || !session->getPreferences(preferences.out())) return E_FAIL;

  const auto user = rights();
  const int32_t wanted = (ownSets ? static_cast<int32_t>(SetScope::kUser) : 0) |
                         (sharedSets ? static_cast<int32_t>(SetScope::kShared) : 0);
  if (user->hasCatalogPermission(accessAllPermission(*permissions), catalog)) {
    return toResult(preferences->getSetNames(kind, static_cast<SetScope>(wanted), names));
  }
  if (ownSets && !preferences->getSetNames(kind, SetScope::kUser, names)) return E_FAIL;
  if (!sharedSets) return S_OK;

  const auto granted = grantedIn(user->granted(kind), catalog);
  if (!granted) return E_FAIL;
  for (const CXString& name : *granted) {
    if (!names->contains(name)) names->append(name);
  }
  return S_OK;
}

HRESULT CUserContextWrapper::isSetAllowedOnServer(FourCC kind, const CXString& setName, bool* allowed) {
  const SetPermissions* permissions = permissionsOf(kind);
  if (!permissions) return E_FAIL;
  const auto user = rights();
  *allowed =
      user->hasServerPermission(accessAllPermission(*permissions)) || user->granted(kind).containsObjectName(setName);
  return S_OK;
}

HRESULT CUserContextWrapper::isSetAllowed(FourCC kind, const CXString& setName, bool* allowed) {
  constexpr bool kInAnyCatalog = true;
  const SetPermissions* permissions = permissionsOf(kind);
  if (!permissions) return E_FAIL;
  const auto user = rights();
  *allowed = user->isAdministrator() ||
             user->granted(grant::kPermissions)
                 .containsObjectName(accessAllPermission(*permissions), nullptr, kInAnyCatalog) ||
             user->granted(kind).containsObjectName(setName, nullptr, kInAnyCatalog);
  return S_OK;
}

HRESULT CUserContextWrapper::checkSetOperation(FourCC kind, const CXString& setName, SetOperation operation,
                                               bool* allowed) {
  const auto user = rights();
  const auto asks = [=](SetOperation single) {
    return (static_cast<uint32_t>(operation) & static_cast<uint32_t>(single)) != 0;
  };
  *allowed = user->isAdministrator();
  if (*allowed) return S_OK;

  const SetPermissions* names = permissionsOf(kind);
  if (!names) {
    *allowed = asks(SetOperation::kManageOwn);
    return S_OK;
  }
  if (!asks(SetOperation::kManageOwn)) {
    const bool onServer = kind == set_kind::kCollection || kind == set_kind::kSchedulerJob;
    const HRESULT result =
        onServer ? isSetAllowedOnServer(kind, setName, allowed) : isSetAllowed(kind, setName, allowed);
    if (FAILED(result) || !*allowed) return result;
  }
  const auto may = [&](SetOperation single, const char16_t* verb, const char16_t* object) {
    return !asks(single) || user->hasServerPermission(CXString(verb) + object);
  };
  *allowed = may(SetOperation::kModifyShared, u"$ModifyShared", names->shared) &&
             may(SetOperation::kCreateShared, u"$CreateShared", names->shared) &&
             may(SetOperation::kDeleteShared, u"$DeleteShared", names->shared) &&
             (names->hasDefault || !asks(SetOperation::kSetDefault)) &&
             may(SetOperation::kSetDefault, u"$SetDefaultShared", names->shared) &&
             may(SetOperation::kManageOwn, u"$ManageUser", names->own);
  return S_OK;
}
