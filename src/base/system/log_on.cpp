#include "base/system/log_on.h"

#include <sodium.h>

#include "base/config/config_keys.h"
#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/security/md5.h"
#include "base/text/encoding.h"
#include "platform/system/accounts.h"

namespace {

bool isAdministratorPassword(const CXString& password) {
  const std::string bytes = text::encode(kEncodingUtf8, password).value();
  char digest[kMD5TextSize];
  MD5String(digest, bytes.data(), bytes.size());
  const std::string stored = config::kAdministratorPassword.text().toUtf8();
  return stored.size() == kMD5TextSize - 1 && ::sodium_memcmp(stored.data(), digest, stored.size()) == 0;
}

/// "domain\account" is tried as it stands, as directory services know it, and then as a local account.
bool isAccountPassword(const CXString& userName, const CXString& password) {
  const int32_t separator = userName.indexOf(u'\\');
  if (separator > 0 && platform::verifyAccount(userName.toUtf8(), password.toUtf8())) return true;
  return platform::verifyAccount(userName.substring(separator + 1).toUtf8(), password.toUtf8());
}

}  // namespace

bool secCheckPassword(const CXString& userName, const CXString& password, bool* isAdministrator) {
  const ProductInfo& product = productInfo();
  const bool namesAdministrator =
      product.isServer && userName.equals(config::kAdministrator.text(), kCompareIgnoreCase);
  if (isAdministrator) *isAdministrator = namesAdministrator;

  const bool admitsAccounts = product.isServer && !product.isServerApplication;
  if (namesAdministrator ? isAdministratorPassword(password) : admitsAccounts && isAccountPassword(userName, password))
    return true;
  return fail(Error::kLogOnRefused, userName);
}
