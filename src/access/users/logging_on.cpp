#include "access/catalog/record_values.h"
#include "access/users/as_server.h"
#include "access/users/authenticator.h"
#include "access/users/principals.h"
#include "access/users/user_build.h"
#include "access/users/user_context_wrapper.h"
#include "access/users/user_error.h"
#include "base/config/config_keys.h"
#include "base/error/error_state.h"
#include "base/security/passwords.h"
#include "base/system/log_on.h"
#include "base/time/time_value.h"
#include "base/util/scope_guard.h"
#include "base/values/value_objects.h"

using namespace user_field_uid;

namespace {

constexpr int64_t kSecondsPerDay = 86'400;

/// The value, if the catalog has the field and the record a value in it. Reading fails only for a damaged one.
template <class T>
struct Value {
  bool read = true;
  std::optional<T> found;
};

template <class T, class Getter>
Value<T> valueOf(const UserFields& fields, IRecord* user, const GUID& guid, const Getter& getter) {
  const auto field = fields.idOf(guid);
  if (!field || !record_values::has(user, *field)) return {};
  T value{};
  if (FAILED(getter(*field, &value))) return {.read = false};
  return {.found = value};
}

Value<int32_t> numberOf(const UserFields& fields, IRecord* user, const GUID& guid) {
  return valueOf<int32_t>(fields, user, guid,
                          [&](int32_t field, int32_t* value) { return user->getLong(field, value); });
}

Value<uint32_t> dateOf(const UserFields& fields, IRecord* user, const GUID& guid) {
  return valueOf<uint32_t>(fields, user, guid,
                           [&](int32_t field, uint32_t* value) { return record_values::getDate(user, field, value); });
}

Value<bool> flagOf(const UserFields& fields, IRecord* user, const GUID& guid) {
  return valueOf<bool>(fields, user, guid, [&](int32_t field, bool* value) { return user->getBool(field, value); });
}

Value<CXString> textOf(const UserFields& fields, IRecord* user, const GUID& guid) {
  return valueOf<CXString>(fields, user, guid,
                           [&](int32_t field, CXString* value) { return user->getString(field, value); });
}

/// Stores some values of a user's record and leaves the others.
bool store(const UserFields& fields, IRecord* user, const std::function<bool(IRecord* change)>& fill) {
  const auto change = newRecord();
  int32_t id = 0;
  return change && fill(change) && SUCCEEDED(user->getRecordID(&id)) &&
         SUCCEEDED(fields.table().table->updateRecord(id, change));
}

/// A field that the catalog lacks is passed over.
bool putDate(const UserFields& fields, IRecord* change, const GUID& guid, uint32_t time) {
  const auto field = fields.idOf(guid);
  return !field || SUCCEEDED(change->putLong(*field, static_cast<int32_t>(time)));
}

bool stampPasswordDate(const UserFields& fields, IRecord* user) {
  const auto field = fields.idOf(kPasswordChanged);
  if (!field || record_values::has(user, *field)) return true;
  return store(fields, user,
               [&](IRecord* change) { return putDate(fields, change, kPasswordChanged, oiuCurrentTime()); });
}

/// One that is kept elsewhere can't be changed here, so that its user would stay locked out.
bool isPasswordExpired(const UserFields& fields, IRecord* user) {
  if (providerOf(fields, user) != kBuiltInProvider.classID) return false;
  const auto options = numberOf(fields, user, kPasswordOptions);
  const auto changed = dateOf(fields, user, kPasswordChanged);
  const int64_t days = config::kPasswordsExpire.integer();
  if (options.found && (*options.found & password_option::kMustChange)) return true;
  if (!options.read || (options.found && (*options.found & password_option::kNeverExpires))) return false;
  return changed.found && days != 0 && *changed.found + days * kSecondsPerDay < oiuCurrentTime();
}

}  // namespace

std::optional<CLSID> providerOf(const UserFields& fields, IRecord* user) {
  const auto entry = numberOf(fields, user, kProvider);
  const auto password = textOf(fields, user, kPassword);
  if (!entry.read || !password.read) return std::nullopt;
  if (entry.found) return fields.providerOf(*entry.found);
  return (password.found == kUseSystemAccount ? kSystemAccountProvider : kBuiltInProvider).classID;
}

AccountState accountStateOf(const UserFields& fields, IRecord* user) {
  const auto active = flagOf(fields, user, kActive);
  const auto expiry = dateOf(fields, user, kExpiryDate);
  return {.isActive = active.read && expiry.read && active.found.value_or(true), .expiryDate = expiry.found};
}

bool isAdministratorName(const CXString& name) { return secIsAdministratorName(name); }

CXString loginNameFor(const CXString& name) { return name.isEmpty() ? config::kGuest.text() : name; }

bool isGuestName(const CXString& name) {
  return name.isEmpty() || name.equals(config::kGuest.text(), kCompareIgnoreCase);
}

// ---- Log-on

bool CAuthenticator::checkLogin(const CXString& name, const CXString& password, bool* administrator) {
  const CXString loginName = loginNameFor(name);
  *administrator = isAdministratorName(loginName);
  if (*administrator) return secCheckPassword(loginName, password, nullptr);
  if (!isBound()) return false;

  const AsServer server;
  const auto known = fields();
  const auto user = findUserRecord(loginName);
  if (!known || !user) return false;
  if (!name.isEmpty()) {
    if (!*user) {
      if (!users::checkDirectoryPassword(plugIns_, loginName, password, nullptr)) return fail(UserError::kLogOnRefused);
    } else if (!verifyPassword(loginName, password, *user)) {
      return false;
    } else if (isPasswordExpired(*known, *user)) {
      return fail(UserError::kPasswordMustChange);
    }
  }
  if (*user && !checkAccountActive(loginName, *user)) return false;

  const auto rights = findUser(loginName);
  return rights && (!rights->rights->userKey.isEmpty() || reportError(UserError::kLogOnRefused));
}

bool CAuthenticator::verifyPassword(const CXString& name, const CXString& password, IRecord* user) {
  const auto known = fields();
  const auto provider = known ? providerOf(*known, user) : std::nullopt;
  if (!provider) return false;
  if (*provider == kBuiltInProvider.classID) {
    CXString digest = textOf(*known, user, kPassword).found.value_or(CXString());
    if (digest.isEmpty() && !uscHashString({}, kHashGuard, &digest)) return false;
    if (passwordHasDigest(password, digest)) return stampPasswordDate(*known, user);
  } else if (*provider == kSystemAccountProvider.classID
                 ? secCheckAccount(name, password)
                 : users::checkDirectoryPassword(plugIns_, name, password, &*provider)) {
    return true;
  }
  return fail(UserError::kLogOnRefused);
}

bool CAuthenticator::checkAccountActive(const CXString& name, IRecord* user) {
  const auto known = fields();
  if (!known) return false;
  const AccountState state = accountStateOf(*known, user);
  if (state.mayLogOn()) return true;
  const auto active = known->idOf(kActive);
  if (state.isActive && active &&
      store(*known, user, [&](IRecord* change) { return SUCCEEDED(change->putBool(*active, false)); })) {
    announceUserUpdated(name);
  }
  return fail(UserError::kAccountInactive, name);
}

bool AccountState::mayLogOn() const { return isActive && (!expiryDate || *expiryDate >= oiuCurrentTime()); }

// ---- Passwords

bool CAuthenticator::changePassword(const CXString& name, const CXString& oldPassword, const CXString& newPassword) {
  if (isGuestName(name)) return fail(AccessError::kNotAllowed, name);
  const AsServer server;
  const std::scoped_lock guard(changeLock_);
  const auto known = fields();
  const auto user = findUserRecord(name);
  if (!known || !user) return false;
  if (!*user) return fail(UserError::kLogOnRefused);
  // Elsewhere it cannot be changed, and asking there for the old one could take long.
  if (providerOf(*known, *user) != kBuiltInProvider.classID) return fail(AccessError::kNotAllowed, name);
  if (!verifyPassword(name, oldPassword, *user)) return false;

  const auto options = numberOf(*known, *user, kPasswordOptions);
  if (!options.read) return false;
  const int32_t flags = options.found.value_or(0);
  if (flags & password_option::kMayNotChange) return fail(AccessError::kNotAllowed, name);
  int32_t record = 0;
  if (FAILED((*user)->getRecordID(&record))) return false;
  changesOwnPassword_ = record;
  const ScopeGuard done([this] { changesOwnPassword_ = 0; });
  return store(*known, *user, [&](IRecord* change) {
    const auto passwordField = known->idOf(kPassword);
    CXString digest;
    return uscHashString(newPassword, kHashGuard, &digest) &&
           (!passwordField || SUCCEEDED(change->putString(*passwordField, digest))) &&
           putDate(*known, change, kPasswordChanged, oiuCurrentTime()) &&
           (!(flags & password_option::kMustChange) ||
            SUCCEEDED(change->putLong(*known->idOf(kPasswordOptions), flags & ~password_option::kMustChange)));
  });
}

void CAuthenticator::passwordChanged(int32_t userRecord) {
  if (userRecord == changesOwnPassword_) return;
  known_.endConnectionsOf(userRecord);
  known_.dropRecord(userRecord);  // They ask again only after a change.
}

// ---- The context of a connection

/// The rights of a connection's user as they are now. They end with the account, also when a new one gets its name, and
/// with the password that an administrator replaces.
class CAuthenticator::ConnectedUser {
 public:
  ConnectedUser(std::weak_ptr<CAuthenticator> authenticator, KnownUserPtr user, uint64_t changes, uint32_t endings)
      : authenticator_(std::move(authenticator)), endings_(endings), user_(std::move(user)), changes_(changes) {}

  std::shared_ptr<const UserRights> rights() {
    const auto authenticator = authenticator_.lock();
    const auto [user, changes] = state();
    // The administrator is no user of the catalog, and may do everything even without it.
    if (user->rights->isAdministrator()) return user->rights;
    if (!authenticator) return UserRights::nobody();
    if (authenticator->isAwaited()) return rightsOf(isKnown_ ? user : nullptr);
    const uint64_t now = authenticator->known_.changes();
    return rightsOf(now == changes && !user->isExpired() ? user : renewed(*authenticator, user, now));
  }

 private:
  std::pair<KnownUserPtr, uint64_t> state() {
    const std::scoped_lock guard(lock_);
    return {user_, changes_};
  }

  KnownUserPtr renewed(CAuthenticator& authenticator, const KnownUserPtr& user, uint64_t changes) {
    const ErrorSilencer whoCannotBeFoundMayDoNothing;
    const AsServer server;
    KnownUserPtr found;
    const auto failure = SavedError::of([&] { found = authenticator.findUserByKey(user->rights->userKey); });
    const bool isSame = found && found->recordID == user->recordID;
    hasOldPassword_ = isSame && authenticator.known_.endingsOf(found->recordID) != endings_;
    const bool isKnown = isSame && !hasOldPassword_;
    // A catalog that can't be read just now says nothing about it.
    if (found || failure.code() == static_cast<int32_t>(UserError::kNoUserForKey)) isKnown_ = isKnown;
    if (!isKnown) return nullptr;
    const std::scoped_lock guard(lock_);
    user_ = found;
    changes_ = changes;
    return found;
  }

  std::shared_ptr<const UserRights> rightsOf(const KnownUserPtr& user) const {
    static const auto withOldPassword = std::make_shared<const UserRights>(UserRights{.hasOldPassword = true});
    if (user && user->account.mayLogOn()) return user->rights;
    return !user && hasOldPassword_ ? withOldPassword : UserRights::nobody();
  }

  const std::weak_ptr<CAuthenticator> authenticator_;
  const uint32_t endings_;
  std::atomic<bool> isKnown_ = true;  ///< When the catalog was last asked.
  std::atomic<bool> hasOldPassword_ = false;
  std::mutex lock_;
  KnownUserPtr user_;
  uint64_t changes_;
};

bool CAuthenticator::setUserContext(const CXString& name, IUserInfo* connection) {
  const AsServer server;
  const auto target = queryInterface<IUserInfo5>(connection);
  if (!target) return fail(AccessError::kBadArgument);
  const uint64_t changes = known_.changes();
  const auto user = findUser(loginNameFor(name));
  if (!user) return false;
  const uint32_t endings = known_.endingsOf(user->recordID);
  const auto connected = std::make_shared<ConnectedUser>(weak_from_this(), user, changes, endings);
  const auto context = makeObject<CUserContextWrapper>([connected] { return connected->rights(); });
  return SUCCEEDED(target->setUserContext(context->unknown()));
}
