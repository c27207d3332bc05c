#include "base/system/log_on.h"

#include "base/config/config_keys.h"
#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/security/passwords.h"
#include "platform/system/accounts.h"

/// "domain\account" is tried as it stands, as directory services know it, and then as a local account.
bool secCheckAccount(const CXString& userName, const CXString& password) {
  const int32_t separator = userName.indexOf(u'\\');
  if (separator > 0 && platform::verifyAccount(userName.toUtf8(), password.toUtf8())) return true;
  return platform::verifyAccount(userName.substring(separator + 1).toUtf8(), password.toUtf8());
}

bool secCheckPassword(const CXString& userName, const CXString& password, bool* isAdministrator) {
  const ProductInfo& product = productInfo();
  const bool namesAdministrator =
      product.isServer && userName.equals(config::kAdministrator.text(), kCompareIgnoreCase);
  if (isAdministrator) *isAdministrator = namesAdministrator;

  const bool admitsAccounts = product.isServer && !product.isServerApplication;
  if (namesAdministrator ? passwordHasDigest(password, config::kAdministratorPassword.text())
                         : admitsAccounts && secCheckAccount(userName, password))
    return true;
  return fail(Error::kLogOnRefused, userName);
}
