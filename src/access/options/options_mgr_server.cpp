/*
 * Stands between one client's connection and the options manager that setBaseObject hands over.
 * Registration, listening and language messages are handled here, and other requests go on to the
 * manager's own message sink. Changes travel the other way: the manager calls prefsChanged, which
 * sends a notice to the registered clients. Before a manager is set, and once it is gone, messages
 * are answered with kSinkClosed.
 */
#include "access/options/options_mgr_server.h"

#include "access/access_error.h"
#include "access/options/options_protocol.h"
#include "base/values/pack_access.h"
#include "interfaces/network/user_info.h"
#include "services/utilities/identifiers.h"
#include "services/utilities/option_path.h"

using namespace options_request_key;

namespace {

constexpr int32_t kLongestFollowedPath = 1000;
constexpr size_t kMostFollowedPaths = 1000;

/// Whose options a path leads to. Nobody's for shared ones, and for the list of all users.
std::optional<CXString> ownerOf(const CXString& path) {
  std::u16string_view rest = path;
  OptionSelector selector;
  const ErrorSilencer aBadPathHasNoOwner;
  // Both calls read on in `rest`, so the first key must be taken before the selector that follows
  // it.
  if (optGetKeyUnicode(&rest) != option_key::kUsers || !optGetKeysValuesUnicode(&rest, &selector)) return std::nullopt;
  const auto owner = std::ranges::find(selector, option_key::kUserID, &OptionSelectorTerm::key);
  return owner == selector.end() ? std::nullopt : std::optional(owner->value);
}

}  // namespace

HRESULT COptionsMgrServer::setBaseObject(IUnknown* object) {
  const auto options = queryInterface<IOptionsMgr>(object);
  options_.set(options);
  return toResult(options != nullptr);
}

HRESULT COptionsMgrServer::close() {
  // The manager is taken out before its listeners are removed. A message that adds a listener
  // meanwhile then finds options_ empty and removes it again; in the other order it could stay
  // behind.
  const auto options = options_.set(nullptr);
  if (const auto notifier = options.as<INotifyOptionsMgr>()) notifier->removeListenerEverywhere(this);
  return kSinkClosed;
}

bool COptionsMgrServer::noteFollowed(const CXString& path) {
  const std::scoped_lock guard(followedLock_);
  // At the limit a path that is already followed still succeeds, so a client may ask for it twice;
  // only a new one, the 1001st, is refused.
  if (path.length() > kLongestFollowedPath || followed_.size() >= kMostFollowedPaths) return followed_.contains(path);
  followed_.insert(path);
  return true;
}

void COptionsMgrServer::noteLeft(const CXString& path) {
  const std::scoped_lock guard(followedLock_);
  followed_.erase(path);
}

HRESULT COptionsMgrServer::handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                                         IMessageSink** newSink) {
  if (code == kMessagePeerGone) return close();
  // One reference serves the whole message, even if close empties options_ on another thread
  // meanwhile.
  const auto options = options_.get();
  if (!options) return kSinkClosed;
  switch (code) {
    case options_message::kRegister:
      return clients_.handleRegistration(request, user, sender, reply);
    case options_message::kAddListener:
    case options_message::kRemoveListener: {
      const ErrorSilencer theClientWorksWithoutNotices;
      const auto path = packs::get<CXString>(request, kPath);
      const auto notifier = options.as<INotifyOptionsMgr>();
      if (path && notifier) {
        if (code == options_message::kRemoveListener) {
          noteLeft(*path);
          notifier->removeListener(*path, this);
        } else if (noteFollowed(*path)) {
          notifier->addListener(*path, this);
        }
        // The client may have gone meanwhile.
        if (!options_.get()) notifier->removeListenerEverywhere(this);
      }
      return S_OK;
    }
    case options_message::kSetLanguage: {
      const auto language = packs::get<int32_t>(request, kLanguage);
      const auto connection = queryInterface<IUserInfo5>(user);
      return language && connection ? connection->setLanguage(static_cast<uint8_t>(*language)) : E_FAIL;
    }
    default: {
      const auto requests = options.as<IMessageSink>();
      return requests ? requests->handleMessage(user, code, request, sender, reply, newSink)
                      : fail(AccessError::kUnknownMessage);
    }
  }
}

HRESULT COptionsMgrServer::prefsChanged(const CXString& changedPath, const CXString& registeredPath) {
  const auto notice = packs::record(kPath, changedPath, kListenerPath, registeredPath);
  if (!notice) return E_FAIL;
  const auto owner = ownerOf(changedPath);
  clients_.broadcastTo(
      [&](const CServerTargetList::CRegisteredTarget& client) {
        CXString key;
        // Shared changes reach every registered client. For a user's own options, a client whose
        // user's UID cannot be had is passed over.
        return !owner || (getUserUID(client.user, &key) && owner->equals(key, kCompareIgnoreCase));
      },
      options_message::kOptionChanged, notice);
  return S_OK;
}
