#include "access/options/options_mgr_client.h"

#include "access/options/options_mgr.h"
#include "access/options/options_protocol.h"
#include "base/error/error.h"
#include "base/values/pack_access.h"

using namespace options_request_key;

namespace {

constexpr uint32_t kAnswerTimeout = 30 * 60 * 1000;
constexpr std::chrono::seconds kCounterLifetime(15);

constexpr int32_t codeOf(OptionsRequest request) { return static_cast<int32_t>(request); }

int32_t kindNumber(FourCC kind) {
  const auto found = std::ranges::find(kNumberedSetKinds, kind);
  return static_cast<int32_t>(found == std::end(kNumberedSetKinds) ? kind : found - std::begin(kNumberedSetKinds));
}

}  // namespace

HRESULT COptionsMgrClient::attachTarget(ITarget* target) { return setTarget(target, options_message::kRegister); }

// ---- Requests

CInterfacePtr<ITarget> COptionsMgrClient::connectedTarget() const {
  auto target = getTarget();
  bool connected = false;
  return target && SUCCEEDED(target->isConnected(&connected)) && connected ? target : nullptr;
}

bool COptionsMgrClient::send(int32_t code, IPack* request, CInterfacePtr<IPack>* reply) const {
  const auto target = connectedTarget();
  return target && request &&
         SUCCEEDED(
             target->sendAndWait(code, request, nullptr, reply ? reply->out() : nullptr, nullptr, kAnswerTimeout)) &&
         (!reply || *reply);
}

bool COptionsMgrClient::learnCounter(IPack* reply, uint32_t* counter) {
  if (!packs::read(reply, kChangeCounter, counter)) return false;
  const std::scoped_lock guard(lock_);
  lastCounter_ = *counter;
  lastCheck_ = Clock::now();
  return true;
}

void COptionsMgrClient::expectChange() {
  const std::scoped_lock guard(lock_);
  lastCheck_.reset();
}

HRESULT COptionsMgrClient::getOptions(const CXString& userName, IPack** options, uint32_t* changeCounter) {
  CInterfacePtr<IPack> reply;
  uint32_t counter = 0;
  if (!send(codeOf(OptionsRequest::kReadOptions), packs::record(kUserName, userName), &reply) ||
      !learnCounter(reply, &counter) || (options && FAILED(packs::getPack(reply, kSet).handOut(options)))) {
    return E_FAIL;
  }
  if (changeCounter) *changeCounter = counter;
  return S_OK;
}

HRESULT COptionsMgrClient::putOptions(const CXString& userName, IPack* options) {
  const bool sent = send(codeOf(OptionsRequest::kWriteOptions), packs::record(kUserName, userName, kOptions, options));
  expectChange();
  return toResult(sent);
}

HRESULT COptionsMgrClient::setLRU(const CXString& userName, IPack* recentValues) {
  const bool sent =
      send(codeOf(OptionsRequest::kWriteRecentValues), packs::record(kUserName, userName, kRecentValues, recentValues));
  expectChange();
  return toResult(sent);
}

HRESULT COptionsMgrClient::copySet(const CXString& userName, FourCC kind, const CXString& source,
                                   const CXString& newName, bool shared) {
  return toResult(
      send(codeOf(OptionsRequest::kCopySet), packs::record(kUserName, userName, kKind, kindNumber(kind), kOldName,
                                                           source, kNewName, newName, kShared, shared)));
}

HRESULT COptionsMgrClient::renameSet(const CXString& userName, FourCC kind, const CXString& oldName,
                                     const CXString& newName) {
  return toResult(send(codeOf(OptionsRequest::kRenameSet), packs::record(kUserName, userName, kKind, kindNumber(kind),
                                                                         kOldName, oldName, kNewName, newName)));
}

HRESULT COptionsMgrClient::deleteSet(const CXString& userName, FourCC kind, const CXString& name) {
  return toResult(send(codeOf(OptionsRequest::kDeleteSet),
                       packs::record(kUserName, userName, kKind, kindNumber(kind), kName, name)));
}

HRESULT COptionsMgrClient::newSet(const CXString& userName, FourCC kind, const CXString& name, bool shared,
                                  IPack* set) {
  return toResult(send(codeOf(OptionsRequest::kNewSet), packs::record(kUserName, userName, kName, name, kKind,
                                                                      kindNumber(kind), kShared, shared, kSet, set)));
}

HRESULT COptionsMgrClient::hasChangedSince(const CXString& userName, uint32_t changeCounter, bool* changed) {
  {
    const std::scoped_lock guard(lock_);
    *changed = changeCounter != lastCounter_;
    if (*changed || (lastCheck_ && Clock::now() - *lastCheck_ <= kCounterLifetime)) return S_OK;
  }
  CInterfacePtr<IPack> reply;
  uint32_t counter = 0;
  if (!send(codeOf(OptionsRequest::kGetChangeCounter), packs::record(kUserName, userName), &reply) ||
      !learnCounter(reply, &counter)) {
    return E_FAIL;
  }
  *changed = changeCounter != counter;
  return S_OK;
}

HRESULT COptionsMgrClient::getUserOptionAtPath(const CXString& userName, const CXString& path, IPack** value) {
  CInterfacePtr<IPack> reply;
  if (!send(codeOf(OptionsRequest::kGetAtPath),
            packs::record(kVersion, kOptionsProxyVersion, kUserName, userName, kPath, path), &reply)) {
    return E_FAIL;
  }
  return value ? packs::getPack(reply, kValue).handOut(value) : S_OK;
}

HRESULT COptionsMgrClient::setUserOptionAtPath(const CXString& userName, const CXString& path, IPack* value) {
  const bool sent = send(codeOf(OptionsRequest::kSetAtPath), packs::record(kVersion, kOptionsProxyVersion, kUserName,
                                                                           userName, kPath, path, kValue, value));
  expectChange();
  return toResult(sent);
}

// ---- Listeners. No lock is held while the server answers: the thread that reads its answer may be calling a listener.

HRESULT COptionsMgrClient::addListener(const CXString& path, INotifyPrefsChanged* listener) {
  if (!listeners_.addListener(path, listener)) return E_FAIL;
  {
    const std::scoped_lock guard(lock_);
    if (watchedPaths_.contains(path)) return S_OK;
  }
  const auto request = packs::record(kVersion, kOptionsProxyVersion, kPath, path);
  if (!connectedTarget() || FAILED(ensureRegistered(this)) || !send(options_message::kAddListener, request)) {
    removeListener(path, listener);
    return E_FAIL;
  }
  {
    const std::scoped_lock guard(lock_);
    watchedPaths_.insert(path);
  }
  leaveUnusedPaths();  // It may have been removed meanwhile.
  return S_OK;
}

HRESULT COptionsMgrClient::removeListener(const CXString& path, INotifyPrefsChanged* listener) {
  if (!listeners_.removeListener(path, listener)) return E_FAIL;
  leaveUnusedPaths();
  return S_OK;
}

HRESULT COptionsMgrClient::removeListenerEverywhere(INotifyPrefsChanged* listener) {
  listeners_.removeListenerEverywhere(listener);
  leaveUnusedPaths();
  return S_OK;
}

/// Posts stay in front of the requests that follow them, so a path that is wanted again is watched again.
void COptionsMgrClient::leaveUnusedPaths() {
  const ErrorSilencer quiet;
  const std::scoped_lock guard(lock_);
  listeners_.purgeEmpty();
  const auto target = connectedTarget();
  std::erase_if(watchedPaths_, [&](const CXString& path) {
    if (listeners_.hasListeners(path)) return false;
    if (target) {
      target->post(options_message::kRemoveListener, packs::record(kVersion, kOptionsProxyVersion, kPath, path));
    }
    return true;
  });
  if (!listeners_.hasEntries()) unregisterFromServer();
}

HRESULT COptionsMgrClient::handleMessage(IUserInfo*, int32_t code, IPack* pack, ITarget*, IPack**, IMessageSink**) {
  if (code != options_message::kOptionChanged) return S_OK;
  expectChange();
  CXString path;
  CXString listenerPath;
  if (!packs::read(pack, kPath, &path) || !packs::readIfPresent(pack, kListenerPath, &listenerPath)) return E_FAIL;
  listeners_.notify(path, &listenerPath);
  return S_OK;
}

// ---- Others

HRESULT COptionsMgrClient::importOptionsPack(IPack* options) {
  return toResult(COptionsMgr::storeFetchedOptions(options));
}

HRESULT COptionsMgrClient::setLanguage(uint8_t language) {
  const ErrorSilencer quiet;
  send(options_message::kSetLanguage, packs::record(kLanguage, language));
  return S_OK;
}
