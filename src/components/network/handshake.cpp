#include "components/network/handshake.h"

#include <sodium.h>

#include <algorithm>

#include "base/config/common_preferences.h"
#include "base/error/error.h"
#include "base/system/event_log.h"
#include "base/system/log_on.h"
#include "base/text/case_folding.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "components/network/frame_cipher.h"
#include "components/network/server_key.h"
#include "components/network/socket.h"
#include "components/network/target.h"
#include "components/network/user_info.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/users/user_context.h"

namespace network {
namespace {

/// All that a stranger may make the server hold.
constexpr size_t kMaxHandshakeFrame = 16 << 10;

constexpr FourCC kOldPassword = "OldP"_fcc;
constexpr FourCC kNewPassword = "NewP"_fcc;

/// A failed answer has raised its error, and counts as none.
Pack expect(IChannel* channel, Kind kind, Deadline deadline) {
  Pack message = receiveMessage(channel, {kMaxHandshakeFrame, deadline});
  if (!message) return {};
  if (kindOf(message) != kind) {
    fail(NetworkError::kProtocolViolation);
    return {};
  }
  return kind != Kind::kAccepted || SUCCEEDED(resultOf(message)) ? std::move(message) : Pack();
}

bool checkVersion(PackView message) {
  return message.getLong(key::kVersion) >= kDefaultProtocolVersion || reportError(NetworkError::kProtocolViolation);
}

// ---- Keys

/// Made for one connection by each side. The client seals its log-on to the server's; both agree on the session's keys.
class KeyPair {
 public:
  KeyPair() {
    if (sodium_init() >= 0) crypto_box_keypair(public_.data(), secret_.data());
  }
  KeyPair(const KeyPair&) = delete;
  KeyPair& operator=(const KeyPair&) = delete;
  ~KeyPair() { sodium_memzero(secret_.data(), secret_.size()); }

  ByteSpan publicKey() const { return public_; }

  CInterfacePtr<IPack> unseal(ByteSpan sealed) const {
    if (sealed.size() <= crypto_box_SEALBYTES) return nullptr;
    std::vector<uint8_t> plain(sealed.size() - crypto_box_SEALBYTES);
    const ScopeGuard forget([&] { sodium_memzero(plain.data(), plain.size()); });
    if (crypto_box_seal_open(plain.data(), sealed.data(), sealed.size(), public_.data(), secret_.data()) != 0)
      return nullptr;
    const Pack checked = Pack::fromBytes(plain);
    return checked ? newPack(checked.bytes()) : nullptr;
  }

  /// False for a key that is none.
  bool agree(Side side, ByteSpan peer, SessionKeys* keys) const {
    static_assert(crypto_kx_PUBLICKEYBYTES == crypto_box_PUBLICKEYBYTES);
    static_assert(crypto_kx_SESSIONKEYBYTES == std::tuple_size_v<FrameKey>);
    const auto derive = side == Side::kServer ? crypto_kx_server_session_keys : crypto_kx_client_session_keys;
    return (peer.size() == crypto_kx_PUBLICKEYBYTES &&
            derive(keys->receive.data(), keys->send.data(), public_.data(), secret_.data(), peer.data()) == 0) ||
           reportError(NetworkError::kProtocolViolation);
  }

 private:
  std::array<uint8_t, crypto_box_PUBLICKEYBYTES> public_{};
  std::array<uint8_t, crypto_box_SECRETKEYBYTES> secret_{};
};

// ---- The client

/// The server's answer to the opening. None, with an error, unless it comes from the server that is meant.
Pack askForOffer(IChannel* channel, int32_t protocolVersion, const CLSID& serverClass, const ServerCheck& isMeant,
                 Deadline deadline) {
  Pack opening = newMessage(Kind::kOpen);
  if (!opening.putLong(key::kVersion, protocolVersion) || !opening.putGUID(key::kServerClass, serverClass) ||
      FAILED(channel->send(opening.bytes()))) {
    return {};
  }
  Pack offer = expect(channel, Kind::kAccepted, deadline);
  if (!offer || !checkVersion(offer)) return {};
  const auto serverKey = findServerKey(offer);
  return serverKey && isMeant(*serverKey) ? std::move(offer) : Pack();
}

/// The client's own key goes into the seal too. So nobody on the way can put another one beside it, and have the
/// session.
bool putSealedCredentials(Pack& message, IUserInfo* user, ByteSpan publicKey, ByteSpan ownKey) {
  if (publicKey.size() != crypto_box_PUBLICKEYBYTES || sodium_init() < 0) return fail(NetworkError::kProtocolViolation);
  const auto credentials = packs::save(user);
  if (!credentials || !packs::put(credentials, key::kPublicKey, ownKey)) return false;

  bool change = false;
  CXString oldPassword;
  CXString newPassword;
  if (const auto changes = queryInterface<IUserInfo4>(user))
    changes->getPasswordChange(&change, &oldPassword, &newPassword);
  if (change && !packs::put(credentials, kOldPassword, oldPassword, kNewPassword, newPassword)) return false;

  const packs::LockedBytes plain(credentials);
  std::vector<uint8_t> sealed(plain.bytes().size() + crypto_box_SEALBYTES);
  if (crypto_box_seal(sealed.data(), plain.bytes().data(), plain.bytes().size(), publicKey.data()) != 0) {
    return fail(NetworkError::kProtocolViolation);
  }
  return message.putBytes(key::kSealed, sealed) && message.putBytes(key::kPublicKey, ownKey);
}

// ---- The server

/// Older clients send their key beside the seal only.
bool hasSealedKey(IPack* credentials, ByteSpan clientKey) {
  if (!packs::has(credentials, key::kPublicKey)) return true;
  const auto sealed = packs::get<std::vector<uint8_t>>(credentials, key::kPublicKey);
  return (sealed && std::ranges::equal(*sealed, clientKey)) || reportError(HandshakeError::kAltered);
}

bool authenticate(IMessageSink* server, CUserInfo* user, IPack* credentials) {
  CXString name;
  CXString password;
  user->getUserName(&name);
  user->getPassword(&password);
  const ScopeGuard forget([&] { user->setPassword({}); });

  bool allowed = true;
  const auto guard = queryInterface<ILoginGuard>(server);
  if (guard && (FAILED(guard->mayLogIn(user, &allowed)) || !allowed)) return false;

  if (const auto newPassword = packs::find<CXString>(credentials, kNewPassword)) {
    const auto changer = queryInterface<IUserAuthentication2>(server);
    const auto oldPassword = packs::find<CXString>(credentials, kOldPassword);
    if (!changer || !oldPassword || FAILED(changer->changePassword(name, *oldPassword, *newPassword))) return false;
    password = *newPassword;
  }

  bool administrator = false;
  const auto checker = queryInterface<IUserAuthentication>(server);
  if (checker ? FAILED(checker->logIn(name, password, &administrator))
              : !secCheckPassword(name, password, &administrator)) {
    return false;
  }
  user->setAdministrator(administrator);

  const auto contexts = queryInterface<IUserAuthentication3>(server);
  return !contexts || SUCCEEDED(contexts->setUserContext(name, user));
}

/// The identity that the client claims, with what the server knows better put in its place.
CInterfacePtr<CUserInfo> describeClient(IPack* credentials, IChannel* channel, int32_t protocolVersion) {
  const auto user = makeObject<CUserInfo>();
  if (!credentials || FAILED(user->loadFromPack(credentials))) return nullptr;

  Endpoint peer;
  queryInterface<IChannel2>(channel)->getPeer(&peer);
  user->setServerName(addressText(dottedText(peer.address), peer.port));

  int32_t version = 0;
  user->getClientVersion(&version, nullptr);
  user->setClientVersion(version, protocolVersion);
  return user;
}

bool authenticateInTurn(Hub& hub, IChannel* channel, IMessageSink* server, CUserInfo* user, IPack* credentials,
                        Deadline deadline) {
  Endpoint peer;
  CXString name;
  queryInterface<IChannel2>(channel)->getPeer(&peer);
  user->getUserName(&name);
  const auto turn = hub.logOnTurns.take(peer.address, name, deadline);
  if (!turn) return fail(NetworkError::kTimeout);
  if (authenticate(server, user, credentials)) return true;
  turn.delayRefusal();
  return fail(NetworkError::kLogOnRefused);  // Unless the server object has given a reason of its own.
}

/// However the user has written the name.
CXString accountOf(IUserInfo* user) {
  const ErrorSilencer quiet;
  CXString key;
  const auto context = queryInterface<IUserContext2>(user);
  if (context && SUCCEEDED(context->getUniqueUserID(&key)) && !key.isEmpty()) return key;
  user->getUserName(&key);
  return text::stripUpper(key.view());
}

/// For the administrator's log: "192.168.1.7:50112 (ann)".
CXString describe(IUserInfo* user) {
  CXString address;
  CXString name;
  user->getServerName(&address);
  user->getUserName(&name);
  return name.isEmpty() ? address : address + u" (" + name + u")";
}

std::shared_ptr<Connection> admitClient(const std::shared_ptr<Hub>& hub, IChannel* channel) {
  const Deadline deadline = Clock::now() + std::chrono::seconds(CCommonPreferences::getConnectingClientTimeout());
  const Pack opening = expect(channel, Kind::kOpen, deadline);
  if (!opening || !checkVersion(opening)) return nullptr;
  const auto server = hub->serverObject(opening.view().getGUID(key::kServerClass).value_or(GUID_NULL));
  if (!server) {
    fail(NetworkError::kUnknownServerClass);
    return nullptr;
  }

  const KeyPair keys;
  Pack offer = newMessage(Kind::kAccepted);
  if (!offer.putLong(key::kVersion, hub->protocolVersion) || !offer.putBytes(key::kPublicKey, keys.publicKey()) ||
      (hub->serverKey && !hub->serverKey->sign(offer)) || FAILED(channel->send(offer.bytes()))) {
    return nullptr;
  }
  const Pack request = expect(channel, Kind::kLogOn, deadline);
  if (!request) return nullptr;

  const auto credentials = keys.unseal(request.view()[key::kSealed].data());
  const int32_t version = *opening.view().getLong(key::kVersion);
  const auto user = describeClient(credentials, channel, version);
  SessionKeys sessionKeys;
  if (!user) {
    fail(NetworkError::kLogOnRefused);
    return nullptr;
  }
  const ByteSpan clientKey = request.view()[key::kPublicKey].data();
  if (!hasSealedKey(credentials, clientKey) || !keys.agree(Side::kServer, clientKey, &sessionKeys) ||
      !authenticateInTurn(*hub, channel, server, user, credentials, deadline)) {
    return nullptr;
  }

  bool administrator = false;
  user->getAdministrator(nullptr, &administrator);
  if (!hub->admit(channel, {accountOf(user), administrator})) {
    fail(NetworkError::kServerFull);
    return nullptr;
  }

  const auto connection = std::make_shared<Connection>(hub, channel, Side::kServer, user, version);
  Pack welcome = newMessage(Kind::kAccepted);
  welcome.putBool(key::kAdministrator, administrator);
  welcome.putLong(key::kTarget, connection->exportObject(server));
  channel->send(welcome.bytes());
  queryInterface<IChannel2>(channel)->startEncryption(sessionKeys);
  return connection;
}

}  // namespace

CInterfacePtr<ITarget> logOn(const std::shared_ptr<Hub>& hub, const CInterfacePtr<IChannel>& channel,
                             const CLSID& serverClass, IUserInfo* user, const ServerCheck& isMeant, Deadline deadline) {
  const Pack offer = askForOffer(channel, hub->protocolVersion, serverClass, isMeant, deadline);
  const KeyPair keys;
  SessionKeys sessionKeys;
  Pack request = newMessage(Kind::kLogOn);
  if (!offer || !keys.agree(Side::kClient, offer.view()[key::kPublicKey].data(), &sessionKeys) ||
      !putSealedCredentials(request, user, offer.view()[key::kPublicKey].data(), keys.publicKey()) ||
      FAILED(channel->send(request.bytes()))) {
    return nullptr;
  }
  const Pack welcome = expect(channel, Kind::kAccepted, deadline);
  if (!welcome) return nullptr;
  channel.as<IChannel2>()->startEncryption(sessionKeys);
  user->setAdministrator(welcome.view().getBool(key::kAdministrator).value_or(false));

  const auto connection =
      std::make_shared<Connection>(hub, channel, Side::kClient, user, *offer.view().getLong(key::kVersion));
  if (!hub->startReading(channel, [connection] { return connection->read(); })) {
    fail(NetworkError::kNotRunning);
    return nullptr;
  }
  return makeTarget(connection, welcome.view().getLong(key::kTarget).value_or(0));
}

bool checkServer(IChannel* channel, const CLSID& serverClass, const ServerCheck& isMeant, Deadline deadline) {
  return static_cast<bool>(askForOffer(channel, kCurrentProtocolVersion, serverClass, isMeant, deadline));
}

bool serveClient(const std::shared_ptr<Hub>& hub, const CInterfacePtr<IChannel>& channel) {
  if (const auto connection = admitClient(hub, channel)) {
    channel.as<IChannel2>()->setIdleTimeout(std::chrono::seconds(CCommonPreferences::getClientIdleTimeout()));
    const CXString client = describe(connection->user());
    oslReportEvent(EventKind::kInformation, EventNumber::kChannelConnected, client);
    connection->whenEnded([client] {
      const bool timedOut = isPendingError(NetworkError::kTimeout);
      oslReportEvent(EventKind::kInformation,
                     timedOut ? EventNumber::kChannelTimeout : EventNumber::kChannelDisconnected, client);
    });
    return connection->read();
  }
  Pack refusal = newMessage(Kind::kAccepted);
  putFailure(refusal, E_FAIL);
  channel->send(refusal.bytes());
  return false;
}

}  // namespace network
