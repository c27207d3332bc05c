/*
 * Decides log-ons and changes the administrator's password. secCheckPassword sends the
 * administrator's name to the stored hash, and other names to the accounts of the machine, unless
 * the product is a server application. A stored digest still admits its password and is then
 * replaced by a hash.
 */
#include "base/system/log_on.h"

#include <mutex>

#include "base/config/common_preferences.h"
#include "base/config/config_keys.h"
#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/security/password_hash.h"
#include "base/security/passwords.h"
#include "base/settings/prefs.h"
#include "platform/system/accounts.h"

namespace {

// When the save fails, the preference already holds the new hash. The caller has to deal with
// that.
bool storeHash(const CXString& hash) {
  const config::Key& setting = config::kAdministratorPassword;
  return CPrefs().setPrefString(setting.preference, hash) && CCommonPreferences::save(setting);
}

bool isAdministratorPassword(const CXString& password) {
  // Each check takes 64 MB.
  static std::mutex checking;
  // Held for the whole check, so that simultaneous log-ons do not add up their memory.
  const std::scoped_lock oneAtATime(checking);
  const CXString stored = config::kAdministratorPassword.text();
  if (isPasswordHash(stored)) return passwordMatches(stored, password);
  if (!passwordHasDigest(password, stored)) return false;
  // The password has already matched, so trouble with hashing or saving must not surface as an
  // error of this log-on.
  const ErrorSilencer theDigestWillDo;
  const auto hash = hashPassword(password);
  // Another process may have stored a new password meanwhile.
  if (hash && config::kAdministratorPassword.text() == stored) storeHash(*hash);
  return true;
}

}  // namespace

bool secIsAdministratorName(const CXString& userName) {
  return !userName.isEmpty() && userName.equals(config::kAdministrator.text(), kCompareIgnoreCase);
}

bool secSetAdministratorPassword(const CXString& password) {
  const CXString former = config::kAdministratorPassword.text();
  const auto hash = hashPassword(password);
  // Without a hash nothing was changed, and the answer is false. Only a failed save goes on to put
  // the former value back.
  if (!hash || storeHash(*hash)) return hash.has_value();
  // A running server would take the new one until it starts anew.
  CPrefs().setPrefString(config::kAdministratorPassword.preference, former);
  return false;
}

/// "domain\account" is tried as it stands, as directory services know it, and then as a local account.
bool secCheckAccount(const CXString& userName, const CXString& password) {
  const int32_t separator = userName.indexOf(u'\\');
  if (separator > 0 && platform::verifyAccount(userName.toUtf8(), password.toUtf8())) return true;
  // Without a backslash the separator is -1, and the substring from 0 is the whole name.
  return platform::verifyAccount(userName.substring(separator + 1).toUtf8(), password.toUtf8());
}

bool secCheckPassword(const CXString& userName, const CXString& password, bool* isAdministrator) {
  const ProductInfo& product = productInfo();
  const bool namesAdministrator = product.isServer && secIsAdministratorName(userName);
  // Set before the check, so it also holds after a refusal.
  if (isAdministrator) *isAdministrator = namesAdministrator;

  const bool admitsAccounts = product.isServer && !product.isServerApplication;
  if (namesAdministrator ? isAdministratorPassword(password) : admitsAccounts && secCheckAccount(userName, password))
    return true;
  return fail(Error::kLogOnRefused, userName);
}
