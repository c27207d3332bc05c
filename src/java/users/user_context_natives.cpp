#include "services/users/user_context.h"

#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/engine/master_table.h"
#include "java/peers.h"
#include "java/users/name_list.h"
#include "model/catalog/catalog.h"
#include "model/categories/category.h"
#include "model/record/record.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"

namespace {

using Names = std::vector<CXString>;
using OptionalCatalog = jni::Optional<CCatalog>;

// ---- Permissions and conversions. Without a catalog they are those for the server.

/// False for a catalog that has closed, which must not count as none.
bool findCatalog(CCatalog* catalog, CInterfacePtr<ICatalog>* found) {
  if (!catalog) return true;
  *found = catalog->peekICatalog();
  return *found || fail(ClassesError::kNotOpen);
}

bool hasPermission(CUserContext& user, const CXString& permission, OptionalCatalog catalog, bool* granted) {
  CInterfacePtr<ICatalog> open;
  if (!findCatalog(catalog.object, &open)) return false;
  *granted = user.hasPermission(permission, open.get());
  return true;
}

bool hasRecordPermission(CUserContext& user, const CXString& permission, CRecord* record, bool* granted) {
  CInterfacePtr<IAssetTag> tag;
  if (!record->getIAssetTag(tag.out())) return false;
  *granted = user.hasPermission(permission, tag.get());
  return true;
}

bool hasCategoryPermission(CUserContext& user, const CXString& permission, CCategory* category, bool* granted) {
  CInterfacePtr<ICategories> categories;
  int32_t id = 0;
  if (!category->getICategories(categories.out()) || !category->getID(&id)) return false;
  *granted = user.hasPermission(permission, categories.get(), id);
  return true;
}

bool getPermissions(CUserContext& user, CCatalog* catalog, Names* names) {
  CInterfacePtr<ICatalog> open;
  return findCatalog(catalog, &open) &&
         getNames(names, [&](IPack** list) { return user.getAllPermissions(open, list); });
}

bool getServerPermissions(CUserContext& user, Names* names) {
  return getNames(names, [&](IPack** list) { return user.getAllServerPermissions(list); });
}

bool countConversions(CUserContext& user, OptionalCatalog catalog, int32_t* count) {
  CInterfacePtr<ICatalog> open;
  return findCatalog(catalog.object, &open) && user.countConversions(count, open);
}

enum class Conversion { kName, kModule, kParameters };

template <Conversion wanted>
bool getConversion(CUserContext& user, int32_t index, OptionalCatalog catalog, CXString* text) {
  const auto ifWanted = [text](Conversion part) { return part == wanted ? text : nullptr; };
  CInterfacePtr<ICatalog> open;
  return findCatalog(catalog.object, &open) &&
         user.getIndConversion(index, ifWanted(Conversion::kName), ifWanted(Conversion::kModule),
                               ifWanted(Conversion::kParameters), open);
}

template <FourCC kind>
bool getSetNames(CUserContext& user, CCatalog* catalog, Names* names) {
  CInterfacePtr<ICatalog> open;
  CRefPtr<CPictaraSession> session;
  CUserContext::Names found;
  if (!findCatalog(catalog, &open) || !user.getPictaraSession(session.out()) ||
      !user.getSetNames(open, session, kind, &found)) {
    return false;
  }
  names->assign(found.begin(), found.end());
  return true;
}

// ---- The user's own record

/// `value` stays empty when the user has none.
template <class T, class... Language>
void readValue(const CUserContext& user, const GUID& field, std::optional<T>* value, Language... language) {
  const ErrorSilencer silence;
  T found{};
  if (user.getFieldValue(field, language..., &found)) *value = std::move(found);
}

/// Null for a type that has no form in Java, too.
bool getFieldValue(CUserContext& user, const GUID& field, uint8_t language, jobject* object) {
  JNIEnv* env = nullptr;
  int32_t type = 0;
  if (!jniAttachCurrentThread(&env) || !user.getFieldType(field, &type)) return false;
  const auto convert = [&]<class T>(std::optional<T> value, auto toObject, auto... ofLanguage) {
    readValue(user, field, &value, ofLanguage...);
    return !value || toObject(env, *value, object);
  };
  const auto toText = [](JNIEnv* vm, const CXString& text, jobject* result) {
    return to_jstring(vm, text, reinterpret_cast<jstring*>(result));
  };
  switch (static_cast<BaseType>(type)) {
    case BaseType::kString:
      return convert(std::optional<CXString>(), toText, language);
    case BaseType::kBool:
      return convert(std::optional<bool>(), to_jBoolean);
    case BaseType::kInteger:
      return convert(std::optional<int32_t>(), to_jInteger);
    case BaseType::kReal:
      return convert(std::optional<double>(), to_jDouble);
    case BaseType::kDate:
      return convert(std::optional<uint32_t>(), to_jdate);
    case BaseType::kStringList: {
      std::optional<int32_t> entry;
      readValue(user, field, &entry);
      if (!entry) return true;
      if (language == 0) return to_jInteger(env, *entry, object);
      CXString text;
      return user.getFieldValue(field, language, &text) && toText(env, text, object);
    }
    default:
      return true;
  }
}

using User = java::UserContext;
constexpr JavaMethod kNatives[] = {
    {User::finalizeNative, finalizeNative},
    {User::getPictaraSession, native<&CUserContext::getPictaraSession>()},
    {User::getLoginName, native<&CUserContext::getLoginName>()},
    {User::getUniqueUserID1, native<&CUserContext::getUniqueUserID>()},
    {User::isGuestN, native<&CUserContext::isGuest>()},

    {User::findFieldByName, native<&CUserContext::findFieldByName>()},
    {User::getFieldName, native<&CUserContext::getFieldName>()},
    {User::getFieldType, native<&CUserContext::getFieldType>()},
    {User::getFieldValue, native<getFieldValue>()},

    {User::hasPermission, native<hasPermission>()},
    {User::hasRecordPermission1, native<hasRecordPermission>()},
    {User::hasCategoryPermission1, native<hasCategoryPermission>()},
    {User::getPermissionsN, native<getPermissions>()},
    {User::getServerPermissionsN, native<getServerPermissions>()},

    {User::countConversions, native<countConversions>()},
    {User::getIndConversionName, native<getConversion<Conversion::kName>>()},
    {User::getIndConversionModule, native<getConversion<Conversion::kModule>>()},
    {User::getIndConversionParameter, native<getConversion<Conversion::kParameters>>()},

    {User::getRecordViewSetNames1, native<getSetNames<set_kind::kRecordView>>()},
    {User::getCategoryViewSetNames1, native<getSetNames<set_kind::kCategoryView>>()},
    {User::getAssetHandlingSetNames1, native<getSetNames<set_kind::kAssetHandling>>()},
    {User::getAssetActionNames1, native<getSetNames<set_kind::kAssetAction>>()},
    {User::getRecordQueryNames1, native<getSetNames<set_kind::kRecordQuery>>()},
    {User::getCategoryQueryNames1, native<getSetNames<set_kind::kCategoryQuery>>()},
    {User::getMetadataTemplateNames1, native<getSetNames<set_kind::kMetadataTemplate>>()},
    {User::getPrintSetNames1, native<getSetNames<set_kind::kPrint>>()},
    {User::getPermissionTemplateNames1, native<getSetNames<set_kind::kPermissionTemplate>>()},
    {User::getRecordFilterNames1, native<getSetNames<set_kind::kRecordFilter>>()},
};

}  // namespace

CJNIClassRegistration java::UserContext::registration = javaClass<java::UserContext, kNatives>();
