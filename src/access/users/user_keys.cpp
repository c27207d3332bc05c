#include "access/users/user_keys.h"

#include "access/access_error.h"
#include "interfaces/users/users_catalog.h"
#include "services/utilities/identifiers.h"

namespace {

constexpr uint32_t kProviderStart = 2;
constexpr uint32_t kProviderLength = 38;
constexpr uint32_t kIDStart = kProviderStart + kProviderLength + 1;

CXString makeKey(char16_t kind, const CLSID& provider, const CXString& id) {
  return CXString(kind) + u":" + guidToLowerCaseString(provider) + u":" + id;
}

}  // namespace

CXString makeUserKey(const CLSID& provider, const CXString& id) { return makeKey(u'U', provider, id); }
CXString makeRoleKey(const CXString& name) { return makeKey(u'R', kBuiltInProvider.classID, name); }

std::optional<PrincipalKey> parsePrincipalKey(const CXString& key) {
  const bool isShaped = key.length() >= kIDStart && key[1] == u':' && key[kIDStart - 1] == u':';
  const auto provider = isShaped ? GUID::parse(key.substring(kProviderStart, kProviderLength).toUtf8()) : std::nullopt;
  const bool isRole = isShaped && key[0] == u'R';
  if (provider && (isRole ? *provider == kBuiltInProvider.classID : key[0] == u'U')) {
    return PrincipalKey{isRole, *provider, key.substring(kIDStart)};
  }
  fail(AccessError::kBadArgument);
  return std::nullopt;
}
