#include <charconv>

#include "access/layout/field_table.h"
#include "access/users/user_build.h"
#include "access/users/user_keys.h"
#include "access/users/user_rights.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/text/system_string.h"
#include "interfaces/users/users_catalog.h"

using namespace user_context_key;

namespace users {
namespace {

/// A text that the directory hands out.
template <class Object, class Getter, class... Arguments>
std::optional<CXString> textFrom(Object* object, Getter getter, const Arguments&... arguments) {
  char16_t* text = nullptr;
  if (FAILED((object->*getter)(arguments..., &text))) return std::nullopt;
  return CXString(UStringPtr(text).get());
}

template <class Number>
std::optional<Number> parse(const CXString& text) {
  const std::string digits = text.toUtf8();
  Number number{};
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  return error == std::errc() && end != digits.data() ? std::optional(number) : std::nullopt;
}

bool putValue(Pack& values, FourCC key, int32_t type, const CXString& text, bool* stored) {
  *stored = true;
  switch (static_cast<BaseType>(type)) {
    case BaseType::kString:
      return values.putString(key, text);
    case BaseType::kInteger:
      return values.putLong(key, parse<int32_t>(text).value_or(0));
    case BaseType::kReal:
      return values.putDouble(key, parse<double>(text).value_or(0));
    case BaseType::kInt64:
      return values.putInt64(key, parse<int64_t>(text).value_or(0));
    default:
      *stored = false;
      return true;
  }
}

std::optional<FourCC> findDefinition(PackView definitions, const GUID& field) {
  for (const PackItem& item : definitions) {
    if (item.value.getGUID(kFieldGUID) == field) return item.key;
  }
  return std::nullopt;
}

std::optional<FourCC> addDirectoryFieldDefinition(IUserFieldDefs* fields, const GUID& field, Pack& definitions) {
  int32_t type = 0;
  if (FAILED(fields->GetFieldType(field, &type))) return std::nullopt;
  Pack names = Pack::record();
  for (const uint8_t language : nameLanguages()) {
    const auto name =
        language == kLanguageNone ? std::nullopt : textFrom(fields, &IUserFieldDefs::GetFieldName, field, language);
    if (name && !name->isEmpty() && !names.putString(language, *name)) return std::nullopt;
  }
  FourCC key = 0;
  while (key == 0 || definitions.view().has(key)) key = GUID::generate().Data1;
  Pack definition = Pack::record();
  const bool added = definition.putLong(kFieldType, type) && definition.putLong(kFieldFlags, 1) &&
                     definition.putGUID(kFieldGUID, field) && definition.putPack(kFieldNames, names) &&
                     definitions.putPack(key, definition);
  return added ? std::optional(key) : std::nullopt;
}

bool mergeDirectoryFields(const CLSID& directory, IUserFieldDefs* fields, IUserFields* known, UserBuild* user) {
  int32_t count = 0;
  if (FAILED(fields->GetCount(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    GUID field;
    if (FAILED(fields->GetFieldID(index, &field))) return false;
    auto key = findDefinition(user->definitions, field);
    if (!key) key = addDirectoryFieldDefinition(fields, field, user->definitions);
    if (!key) return false;
    if (user->values.view().has(*key)) continue;
    const auto text = directoryValue(known, field);
    const int32_t type = user->definitions.view()[*key].getLong(kFieldType).value_or(-1);
    bool stored = false;
    if (!text || !putValue(user->values, *key, type, *text, &stored)) return false;
    user->fromDirectory |= stored;
  }
  if (!user->userKey.isEmpty()) return true;
  const auto id = directoryValue(known, user_field_uid::kUserID);
  if (id && !id->isEmpty()) user->userKey = makeUserKey(directory, *id);
  return id.has_value();
}

bool mergeDirectoryGroups(IUserFields* known, UserBuild* user) {
  int32_t count = 0;
  if (FAILED(known->GetGroupCount(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    const auto group = textFrom(known, &IUserFields::GetGroupName, index);
    if (!group) return false;
    const auto role = user->tree->findRole(*group);
    if (!role || std::ranges::count(user->roles, *role) != 0) continue;
    user->roles.push_back(*role);
    user->fromDirectory = true;
  }
  return true;
}

}  // namespace

bool loadDirectoryUser(const CServerPlugIns& plugIns, UserBuild* user) {
  if (user->loginName.isEmpty()) return true;
  for (const tServerModuleDesc& directory : plugIns.getModulesOffering(IAuthenticator::kIID)) {
    if (user->provider && *user->provider != directory.classID) continue;
    const auto authenticator = directory.module.as<IAuthenticator>();
    CInterfacePtr<IUserFields> known;
    {
      const ErrorSilencer othersMayKnowTheUser;
      if (FAILED(authenticator->GetUserFields(user->loginName.data(), known.out())) || !known) continue;
    }
    CInterfacePtr<IUserFieldDefs> fields;
    if (FAILED(authenticator->GetFieldDefinitions(fields.out())) || !fields ||
        !mergeDirectoryFields(directory.classID, fields, known, user) || !mergeDirectoryGroups(known, user)) {
      return fail(Error::kBadArgument);
    }
  }
  return true;
}

bool checkDirectoryPassword(const CServerPlugIns& plugIns, const CXString& name, const CXString& password,
                            const CLSID* provider) {
  const ErrorSilencer oneRefusalIsReported;
  const auto directories = plugIns.getModulesOffering(IAuthenticator::kIID);
  return std::ranges::any_of(directories, [&](const tServerModuleDesc& directory) {
    return (!provider || directory.classID == *provider) &&
           SUCCEEDED(directory.module.as<IAuthenticator>()->CheckPassword(name.data(), password.data()));
  });
}

CInterfacePtr<IUserFields> findDirectoryUser(const CServerPlugIns& plugIns, const CLSID& directory,
                                             const CXString& id) {
  const ErrorSilencer callersReportIt;
  CInterfacePtr<IUserFields> user;
  for (const tServerModuleDesc& module : plugIns.getModulesOffering(IAuthenticator2::kIID)) {
    if (module.classID != directory) continue;
    if (FAILED(module.module.as<IAuthenticator2>()->GetUser(id.data(), user.out()))) return nullptr;
    break;
  }
  return user;
}

std::optional<CXString> directoryValue(IUserFields* user, const GUID& field) {
  return textFrom(user, &IUserFields::GetValue, field);
}

std::optional<CXString> directoryLoginName(const CServerPlugIns& plugIns, const CLSID& directory, const CXString& id) {
  const auto user = findDirectoryUser(plugIns, directory, id);
  return user ? directoryValue(user, user_field_uid::kLoginName) : std::nullopt;
}

CXString joinDisplayName(std::span<const CXString> parts) {
  CXString name;
  for (const CXString& part : parts) {
    if (part.isEmpty()) continue;
    if (!name.isEmpty()) name += u' ';
    name += part;
  }
  return name;
}

std::optional<CXString> getDirectoryDisplayName(IUserFields* user) {
  std::vector<CXString> parts;
  for (const GUID& field : user_field_uid::kNameParts) {
    const auto part = directoryValue(user, field);
    if (!part) return std::nullopt;
    parts.push_back(*part);
  }
  const CXString name = joinDisplayName(parts);
  return name.isEmpty() ? directoryValue(user, user_field_uid::kUserID) : name;
}

}  // namespace users
