#include "access/remote/server_target_list.h"

#include <algorithm>

#include "access/access_error.h"
#include "access/remote/registration.h"
#include "access/remote/remote_error.h"
#include "base/time/time_value.h"
#include "base/values/pack_access.h"
#include "interfaces/network/cut_off.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/user_context.h"

using namespace remote;

namespace {

/// Each costs everybody time whenever there is something to tell. A program registers once for each of its proxies.
constexpr ptrdiff_t kMostOfOneClient = 1000;

using Entry = CServerTargetList::CRegisteredTarget;

bool isAdministrator(const Entry& entry) {
  bool administrator = false;
  return entry.user && SUCCEEDED(entry.user->getAdministrator(nullptr, &administrator)) && administrator;
}

CXString userNameOf(const Entry& entry) {
  CXString name;
  if (entry.user) entry.user->getUserName(&name);
  return name;
}

bool isConnected(const Entry& entry) {
  bool connected = false;
  return SUCCEEDED(entry.target->isConnected(&connected)) && connected;
}

void endConnectionsOf(const std::vector<Entry>& clients) {
  const ErrorSilencer quiet;
  for (const Entry& entry : clients) {
    if (const auto connection = entry.target.as<ICutOff>()) connection->cutOff();
  }
}

CXString withoutPort(const CXString& address) {
  const std::u16string_view text = address;
  const size_t colon = text.rfind(u':');
  return colon == text.npos || colon == 0 ? address : CXString(text.substr(0, colon));
}

}  // namespace

HRESULT CServerTargetList::handleRegistration(IPack* request, IUserInfo* user, ITarget* sender, IPack** reply) {
  if (!request) return fail(AccessError::kBadArgument);
  const auto command = packs::get<int32_t>(request, registration::kCommand);
  if (!command) return E_FAIL;

  if (*command == registration::kUnregister) {
    const auto id = packs::get<int32_t>(request, registration::kID);
    if (!id) return E_FAIL;
    extract([&](const Entry& entry) { return entry.registrationID == *id && entry.user == user; });
    return S_OK;
  }
  if (*command != registration::kRegister) return fail(AccessError::kUnknownMessage);

  Entry entry{.target = sender, .user = user};
  if (!sender) return fail(AccessError::kNoTarget);
  if (!packs::readIfPresent(request, registration::kProductCode, &entry.productCode) ||
      !packs::readIfPresent(request, registration::kProtocolVersion, &entry.protocolVersion)) {
    return E_FAIL;
  }
  const std::scoped_lock guard(lock_);
  if (std::ranges::count(targets_, user, [](const Entry& known) { return known.user.get(); }) >= kMostOfOneClient) {
    return fail(RemoteError::kAlreadyRegistered);
  }
  entry.registrationID = ++lastRegistrationID_;
  targets_.push_back(entry);
  return packs::record(registration::kID, entry.registrationID).handOut(reply);
}

// ---- Notices

void CServerTargetList::broadcast(int32_t code, IPack* pack) { broadcastTo(everybody(), code, pack); }

void CServerTargetList::broadcastTo(const Selector& selector, int32_t code, IPack* pack) {
  const ErrorSilencer quiet;
  bool allReached = true;
  {
    const std::scoped_lock guard(lock_);
    for (const Entry& entry : targets_) {
      if (selector(entry) && FAILED(entry.target->post(code, pack))) allReached = false;
    }
  }
  if (!allReached) removeDeadTargets();
}

void CServerTargetList::disconnectClients(IPack* notice, const Selector& selector, double deadline) {
  const ErrorSilencer quiet;
  const std::scoped_lock guard(lock_);
  for (Entry& entry : targets_) {
    if (!selector(entry)) continue;
    entry.target->post(registration::kPleaseDisconnect, notice);
    entry.disconnectDeadline = deadline;
  }
}

CServerTargetList::Selector CServerTargetList::everybody() {
  return [](const Entry&) { return true; };
}

CServerTargetList::Selector CServerTargetList::othersThan(IUserInfo* asking) {
  return [=](const Entry& entry) { return entry.user && entry.user != asking && !isAdministrator(entry); };
}

CServerTargetList::Selector CServerTargetList::registeredAs(int32_t registrationID) {
  return [=](const Entry& entry) { return entry.registrationID == registrationID; };
}

CServerTargetList::Selector CServerTargetList::userNamed(const CXString& name) {
  return [=](const Entry& entry) { return entry.user && userNameOf(entry).equals(name, kCompareIgnoreCase); };
}

// ---- Leaving

// Targets are released outside the lock.
std::vector<Entry> CServerTargetList::extract(const Selector& selector) {
  std::vector<Entry> extracted;
  const std::scoped_lock guard(lock_);
  const auto gone = std::ranges::stable_partition(targets_, [&](const Entry& entry) { return !selector(entry); });
  extracted.assign(std::move_iterator(gone.begin()), std::move_iterator(gone.end()));
  targets_.erase(gone.begin(), gone.end());
  return extracted;
}

std::vector<Entry> CServerTargetList::extractExpired() {
  const double now = oiuCurrentPreciseTime();
  return extract([&](const Entry& entry) { return entry.disconnectDeadline && *entry.disconnectDeadline < now; });
}

void CServerTargetList::closeExpiredTargets() {
  const ErrorSilencer quiet;
  for (const Entry& entry : extractExpired()) {
    const auto connection = closeByQuit_ ? entry.target.as<ITarget3>() : nullptr;
    connection ? connection->quitConnection() : entry.target->closeConnection();
  }
}

void CServerTargetList::closeTargets(const Selector& selector) {
  const ErrorSilencer quiet;
  for (const Entry& entry : extract(selector)) entry.target->post(kMessagePeerGone, nullptr);
}

void CServerTargetList::cutOffExpired() { endConnectionsOf(extractExpired()); }

void CServerTargetList::cutOff(const Selector& selector) { endConnectionsOf(extract(selector)); }

void CServerTargetList::removeDeadTargets() {
  const ErrorSilencer quiet;
  extract([](const Entry& entry) { return !isConnected(entry); });
}

// ---- Questions

int32_t CServerTargetList::getCount() const {
  const std::scoped_lock guard(lock_);
  return static_cast<int32_t>(targets_.size());
}

std::vector<CInterfacePtr<IUserInfo>> CServerTargetList::getUsers() const {
  std::vector<CInterfacePtr<IUserInfo>> users;
  const std::scoped_lock guard(lock_);
  for (const Entry& entry : targets_) users.push_back(entry.user);
  return users;
}

CServerTargetList::ClientCounts CServerTargetList::getClientCounts(IUserInfo* asking) const {
  const std::scoped_lock guard(lock_);
  return {static_cast<int32_t>(targets_.size()), static_cast<int32_t>(std::ranges::count_if(targets_, isAdministrator)),
          static_cast<int32_t>(std::ranges::count_if(targets_, othersThan(asking)))};
}

std::optional<int32_t> CServerTargetList::findAdministrator() const {
  const std::scoped_lock guard(lock_);
  const auto found = std::ranges::find_if(targets_, isAdministrator);
  return found == targets_.end() ? std::nullopt : std::optional(found->registrationID);
}

std::optional<CServerTargetList::ClientInfo> CServerTargetList::getClientInfo(int32_t index) const {
  Entry entry;
  {
    const std::scoped_lock guard(lock_);
    if (index >= 0 && static_cast<size_t>(index) < targets_.size()) entry = targets_[index];
  }
  if (!entry.target) {
    fail(RemoteError::kPastTheEnd);
    return std::nullopt;
  }
  CXString host;
  if (entry.user) entry.user->getServerName(&host);
  return ClientInfo{userNameOf(entry), withoutPort(host), isAdministrator(entry), entry.registrationID};
}

std::optional<Entry> CServerTargetList::findUser(IUserInfo* user) const {
  const std::scoped_lock guard(lock_);
  const auto found = std::ranges::find(targets_, user, [](const Entry& entry) { return entry.user.get(); });
  return found == targets_.end() ? std::nullopt : std::optional(*found);
}

bool CServerTargetList::hasProductCode(IUserInfo* user) const {
  const auto entry = findUser(user);
  return !entry || entry->productCode != 0;
}

bool CServerTargetList::isNewerClient(IUserInfo* user) const {
  constexpr int32_t kLastOldVersion = 4;
  const auto entry = findUser(user);
  return entry && entry->protocolVersion > kLastOldVersion;
}

CInterfacePtr<ITarget> CServerTargetList::getTargetOfUser(IUserInfo* user) const {
  const auto entry = findUser(user);
  return entry ? entry->target : nullptr;
}

bool CServerTargetList::hasTimeToLeave(IUserInfo* user) const {
  const double now = oiuCurrentPreciseTime();
  const std::scoped_lock guard(lock_);
  return std::ranges::any_of(targets_, [&](const Entry& entry) {
    return entry.user == user && entry.disconnectDeadline && *entry.disconnectDeadline > now;
  });
}

bool CServerTargetList::isUserConnected(const CXString& userKey) const {
  if (userKey.isEmpty()) return false;
  const std::scoped_lock guard(lock_);
  return std::ranges::any_of(targets_, [&](const Entry& entry) {
    const auto user = entry.user.as<IUserContext2>();
    CXString key;
    return user && SUCCEEDED(user->getUniqueUserID(&key)) && key == userKey;
  });
}
