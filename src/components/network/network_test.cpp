#include <gtest/gtest.h>
#include <poll.h>
#include <signal.h>
#include <sys/resource.h>
#include <zlib.h>

#include <cstdarg>
#include <future>
#include <latch>
#include <numeric>

#include "base/com/registry.h"
#include "base/config/config_keys.h"
#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/product/product_info.h"
#include "base/security/thread_context.h"
#include "base/settings/prefs.h"
#include "base/system/system_paths.h"
#include "base/thread/asker_scope.h"
#include "base/time/time_value.h"
#include "base/values/pack_access.h"
#include "components/network/channel.h"
#include "components/network/host_cache.h"
#include "components/network/socket.h"
#include "components/network/wire.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/network/server_identity.h"
#include "interfaces/notify/update_source.h"
#include "interfaces/values/progress.h"
#include "platform/system/file_system.h"
#include "tests/support/bare_client.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/test_runtime.h"

using namespace network;
using namespace std::chrono_literals;

namespace {

constexpr CLSID kServerClass = "7E570000-0000-0000-0000-000000000001"_guid;
constexpr FourCC kValue = "Valu"_fcc;
constexpr uint32_t kPatienceMs = 120'000;

enum Request : int32_t {
  kEcho = 100,
  kWhoAmI,
  kFail,
  kReserve,
  kOpenChild,
  kCountGone,
  kClose,
  kPostToCaller,
  kAskCaller,
  kWork,
  kMeet,
  kHang,
  kWorkWhileAwaited,
  kDie,
  kFindTarget,
  kThrow,
  kGetPicture,
  kFloodCaller,
  kGetPeakMemory,
  kStop
};

template <class Test>
bool eventually(Test holds) {
  for (const auto deadline = BareClient::patience(); Clock::now() < deadline; std::this_thread::sleep_for(5ms)) {
    if (holds()) return true;
  }
  return false;
}

int32_t takeError() { return SavedError::take().code(); }
template <class E>
constexpr int32_t number(E error) {
  return static_cast<int32_t>(error);
}

class TestServer final : public ComObject<IMessageSink, IUserAuthentication, IUserAuthentication2> {
 public:
  HRESULT logIn(const CXString& name, const CXString& password, bool* administrator) override {
    const std::scoped_lock guard(lock_);
    *administrator = name == "root";
    return toResult(password == password_);
  }

  HRESULT changePassword(const CXString&, const CXString& oldPassword, const CXString& newPassword) override {
    const std::scoped_lock guard(lock_);
    if (oldPassword != password_) return E_FAIL;
    password_ = newPassword;
    return S_OK;
  }

  HRESULT setConnectionManager(IUnknown* manager) override {
    targets_ = queryInterface<IConnectionManager6>(manager);
    return S_OK;
  }

  HRESULT handleMessage(IUserInfo*, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override {
    switch (code) {
      case kMessagePeerGone:
        ++gone_;
        return S_OK;
      case kEcho:
        return CInterfacePtr(request).handOut(reply);
      case kWhoAmI:
        return describeCurrentUser(reply);
      case kFail:
        return fail(Error::kFileNotFound, "holiday.jpg");
      case kReserve:
        return toResult(!std::vector<int32_t>(*packs::get<int32_t>(request, kValue)).empty());
      case kOpenChild:
        return newChild().handOut(newSink);
      case kCountGone:
        return packs::record(kValue, gone_.load()).handOut(reply);
      case kPostToCaller:
        for (int32_t i = 0; i < 2000; ++i) sender->post(i, nullptr);
        return S_OK;
      case kAskCaller:
        return sender->sendAndWait(kEcho, request, nullptr, reply, nullptr, kPatienceMs);
      case kWork:
        return workUntilCancelled(sender);
      case kMessageCancelProgress:
        return progress_.as<IProgress2>()->cancel();
      case kMeet:
        meeting_.arrive_and_wait();
        return S_OK;
      case kHang:
        stopped.wait(false);
        return S_OK;
      case kWorkWhileAwaited:
        gone_ += eventually([] { return !(*AskerScope::current())(); });
        return S_OK;
      case kDie:
        return ::raise(SIGKILL);
      case kFindTarget:
        return targets_->getTargetSink(*packs::get<int32_t>(request, kValue), CInterfacePtr<IMessageSink>().out());
      case kThrow:
        throw std::system_error(std::make_error_code(std::errc::resource_unavailable_try_again));
      case kGetPicture:
        return packs::record(kValue, std::vector<uint8_t>(4 << 20)).handOut(reply);
      case kFloodCaller:
        return floodCaller(sender);
      case kGetPeakMemory: {
        rusage usage{};
        ::getrusage(RUSAGE_SELF, &usage);
        return packs::record(kValue, int64_t{usage.ru_maxrss} << 10).handOut(reply);
      }
      case kStop:
        stopped = true;
        stopped.notify_all();
        return S_OK;
      default:
        return E_FAIL;
    }
  }

  std::atomic<bool> stopped = false;

 private:
  static HRESULT describeCurrentUser(IPack** reply) {
    CInterfacePtr<IUserInfo> user;
    CXString name;
    bool administrator = false;
    if (!uscGetCurrentUserInfo(user.out())) return E_FAIL;
    user->getUserName(&name);
    user->getAdministrator(nullptr, &administrator);
    return packs::record(kValue, name + (administrator ? "!" : "")).handOut(reply);
  }

  CInterfacePtr<IMessageSink> newChild() {
    return makeObject<FunctionSink>([this](int32_t code, IPack*, IPack**) {
      if (code == kMessagePeerGone) ++gone_;
      return code == kClose ? kSinkClosed : S_OK;
    });
  }

  /// With more than may wait to be handled.
  static HRESULT floodCaller(ITarget* client) {
    const auto megabyte = packs::record(kValue, std::vector<uint8_t>(1 << 20));
    for (int32_t i = 0; i < 66; ++i) client->post(i, megabyte);
    return S_OK;
  }

  HRESULT workUntilCancelled(ITarget* client) {
    progress_.as<IMessageClient>()->attachTarget(client);
    progress_->init(nullptr, true, true);
    progress_->setMaximum(7);
    progress_->addValue(7);
    return toResult(eventually([&] {
      bool cancelled = false;
      progress_->isCancelled(&cancelled);
      return cancelled;
    }));
  }

  std::mutex lock_;
  CXString password_ = "secret";
  std::atomic<int32_t> gone_ = 0;
  std::latch meeting_{4};
  CInterfacePtr<IProgress> progress_ = createInstance<IProgress>(CLSID_ProgressServer);
  CInterfacePtr<IConnectionManager6> targets_;
};

/// At an address, and with that many files open at most.
const ProcessStep kServe("serve", [](const StepArguments& arguments) {
  configurePortOf(arguments[0]);
  if (arguments.size() > 1) {
    const rlimit files{std::stoul(arguments[1]), std::stoul(arguments[1])};
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &files), 0);
  }
  const auto manager = startConnectionManager(true);
  const auto server = makeObject<TestServer>();
  ASSERT_EQ(manager->registerServerObject(kServerClass, server), S_OK);
  server->stopped.wait(false);
  manager->shutdown(kPatienceMs);
});

/// The server runs in a process of its own.
class Network : public testing::Test {
 protected:
  Network() : server_(kServe.start({address_.toUtf8()})) {}
  explicit Network(const char* openFiles) : server_(kServe.start({address_.toUtf8(), openFiles})) {}

  void SetUp() override {
    ASSERT_TRUE(eventually([&] { return (target_ = logOn("ann", "secret")) || !takeError(); }));
    ASSERT_TRUE(target_);
  }

  void TearDown() override {
    uerResetError_func();
    if (SUCCEEDED(target_->post(kStop, nullptr))) {
      EXPECT_TRUE(server_.wait());
    }
    uerResetError_func();
  }

  CInterfacePtr<ITarget> logOn(const char* name, const char* password) {
    return client_.logOn(kServerClass, newUser(name, password));
  }

  static CInterfacePtr<IPack> ask(ITarget* target, int32_t code, IPack* request = nullptr,
                                  IMessageSink* caller = nullptr) {
    CInterfacePtr<IPack> reply;
    if (FAILED(target->sendAndWait(code, request, caller, reply.out(), nullptr, kPatienceMs))) return nullptr;
    return reply ? reply : newRecordPack();
  }

  CInterfacePtr<ITarget> openChild() {
    CInterfacePtr<ITarget> child;
    target_->sendAndWait(kOpenChild, nullptr, nullptr, nullptr, child.out(), kPatienceMs);
    return child;
  }

  bool wasCutOff() const {
    bool cutOff = false;
    return SUCCEEDED(target_.as<ITarget5>()->wasCutOff(&cutOff)) && cutOff;
  }

  int32_t countGone() { return packs::get<int32_t>(ask(target_, kCountGone), kValue).value_or(-1); }

  const CXString address_ = configureFreePort();
  StepProcess server_;
  BareClient client_;
  CInterfacePtr<ITarget> target_;
};

TEST_F(Network, TheServerAloneDecidesWhoLogsOnAndAsWhat) {
  EXPECT_FALSE(logOn("ann", "wrong"));
  EXPECT_EQ(takeError(), number(NetworkError::kLogOnRefused));
  EXPECT_FALSE(client_.logOn(CLSID_Pack, newUser("ann", "secret")));
  EXPECT_EQ(takeError(), number(NetworkError::kUnknownServerClass));

  const auto pretender = newUser("bob", "secret");
  pretender->setAdministrator(true);
  EXPECT_EQ(packs::get<CXString>(ask(client_.logOn(kServerClass, pretender), kWhoAmI), kValue), "bob");
  EXPECT_EQ(packs::get<CXString>(ask(logOn("root", "secret"), kWhoAmI), kValue), "root!");

  const CXString oldPassword = "secret";
  const CXString newPassword = "better";
  pretender.as<IUserInfo4>()->setPasswordChange(true, &oldPassword, &newPassword);
  EXPECT_TRUE(client_.logOn(kServerClass, pretender));
  EXPECT_TRUE(logOn("bob", "better"));
  EXPECT_FALSE(logOn("bob", "secret"));
}

TEST_F(Network, WhoeverGuessesPasswordsHoldsUpNobodyElse) {
  const auto start = Clock::now();
  std::vector<std::future<void>> guesses;
  for (int i = 0; i < 3; ++i) {
    guesses.push_back(std::async(std::launch::async, [] {
      BareClient guesser;
      EXPECT_FALSE(guesser.logOn(kServerClass, newUser("Eve", "wrong")));
      EXPECT_EQ(takeError(), number(NetworkError::kLogOnRefused));
    }));
  }
  EXPECT_TRUE(logOn("bob", "secret"));
  EXPECT_EQ(guesses.back().wait_for(0s), std::future_status::timeout);
  for (auto& guess : guesses) guess.get();
  EXPECT_GE(Clock::now() - start, 3s);
}

/// Logs on with these keys beside the seal and in it. An empty one is left out.
int32_t errorOfLogOn(const std::vector<uint8_t>& sentKey, const std::vector<uint8_t>& sealedKey) {
  const auto channel = BareClient::openChannel();
  Pack opening = newMessage(Kind::kOpen);
  opening.putLong(key::kVersion, kCurrentProtocolVersion);
  opening.putGUID(key::kServerClass, kServerClass);
  channel->send(opening.bytes());
  const Pack offer = receiveMessage(channel, {16 << 10, BareClient::patience()});
  const auto credentials = packs::save(newUser("ann", "secret"));
  if (!sealedKey.empty()) packs::put(credentials, key::kPublicKey, std::span(sealedKey));
  const packs::LockedBytes user(credentials);
  std::vector<uint8_t> sealed(user.bytes().size() + crypto_box_SEALBYTES);
  EXPECT_EQ(crypto_box_seal(sealed.data(), user.bytes().data(), user.bytes().size(),
                            offer.view()[key::kPublicKey].data().data()),
            0);
  Pack request = newMessage(Kind::kLogOn);
  request.putBytes(key::kSealed, sealed);
  if (!sentKey.empty()) request.putBytes(key::kPublicKey, sentKey);
  channel->send(request.bytes());
  const Pack answer = receiveMessage(channel, {16 << 10, BareClient::patience()});
  return resultOf(answer) == S_OK ? 0 : takeError();
}

TEST_F(Network, TheSessionBelongsToTheKeyInTheSeal) {
  const std::vector<uint8_t> own(crypto_box_PUBLICKEYBYTES, 9);
  const std::vector<uint8_t> other(crypto_box_PUBLICKEYBYTES, 5);
  EXPECT_EQ(errorOfLogOn(own, own), 0);
  EXPECT_EQ(errorOfLogOn(own, {}), 0) << "an older client";
  EXPECT_EQ(errorOfLogOn(other, own), number(HandshakeError::kAltered));
  EXPECT_EQ(errorOfLogOn({}, {}), number(NetworkError::kProtocolViolation));
}

TEST_F(Network, CarriesLargePacksAndErrors) {
  std::vector<int32_t> numbers(5'000'000);
  std::iota(numbers.begin(), numbers.end(), 0);
  const auto echoed = ask(target_, kEcho, packs::record(kValue, std::span<const int32_t>(numbers)));
  EXPECT_TRUE(packs::get<std::vector<int32_t>>(echoed, kValue) == numbers);

  EXPECT_FALSE(ask(target_, kFail));
  EXPECT_TRUE(isPendingError(Error::kFileNotFound));
  EXPECT_EQ(CXString(pendingErrorParameter()), "holiday.jpg");
  CInterfacePtr<IOrvidErrorInfo> error;
  ASSERT_EQ(takePendingErrorInfo(error.out()), S_OK);
  CXString module;
  error->getModuleName(&module);
  EXPECT_EQ(module, "Tests");
}

TEST_F(Network, AnExceptionFailsOnlyItsRequest) {
  EXPECT_FALSE(ask(target_, kReserve, packs::record(kValue, -1)));
  EXPECT_EQ(takeError(), static_cast<int32_t>(Error::kBadArgument));
  EXPECT_FALSE(ask(target_, kThrow));
  EXPECT_EQ(takeError(), number(NetworkError::kHandlerFailed));
  EXPECT_TRUE(ask(target_, kWhoAmI));
}

TEST_F(Network, EachObjectHearsOnceThatItsClientHasGone) {
  EXPECT_TRUE(ask(openChild(), kEcho));
  EXPECT_EQ(countGone(), 1) << "released";

  auto closed = openChild();
  for (const int32_t code : {kClose, kEcho}) {
    EXPECT_FALSE(ask(closed, code));
    EXPECT_EQ(takeError(), number(NetworkError::kObjectGone));
  }
  closed = nullptr;
  EXPECT_EQ(countGone(), 2) << "closed, then released";

  const auto other = logOn("bob", "secret");
  EXPECT_FALSE(ask(other, kMessagePeerGone)) << "a peer cannot fake it";
  uerResetError_func();
  other.as<ITarget3>()->quitConnection();
  EXPECT_TRUE(eventually([&] { return countGone() == 3; }));
}

TEST_F(Network, ARequestLearnsThatNobodyWaitsForItAnyMore) {
  {
    BareClient leaving;
    const auto other = leaving.logOn(kServerClass, newUser("bob", "secret"));
    EXPECT_EQ(other->sendAndWait(kWorkWhileAwaited, nullptr, nullptr, nullptr, nullptr, 50), E_FAIL);
    EXPECT_EQ(countGone(), 0);
  }
  uerResetError_func();
  EXPECT_TRUE(eventually([&] { return countGone() == 2; })) << "the request, and the server object";
}

TEST_F(Network, AConnectionHoldsOnlySoManyObjects) {
  constexpr size_t kFarTooMany = 100'000;
  std::vector<CInterfacePtr<ITarget>> children;
  for (auto child = openChild(); child && children.size() < kFarTooMany; child = openChild()) {
    children.push_back(std::move(child));
  }
  EXPECT_EQ(takeError(), number(NetworkError::kTooManyObjects));
  EXPECT_TRUE(ask(children.front(), kEcho));
  children.pop_back();
  EXPECT_TRUE(ask(openChild(), kEcho));
}

TEST_F(Network, ATargetBelongsToItsUser) {
  const auto child = openChild();
  int32_t id = 0;
  child.as<ITarget2>()->getTargetID(&id);
  EXPECT_TRUE(ask(logOn("ann", "secret"), kFindTarget, packs::record(kValue, id)));

  const auto stranger = logOn("bob", "secret");
  EXPECT_FALSE(ask(stranger, kFindTarget, packs::record(kValue, id)));
  CInterfacePtr<IUnknown> connection;
  stranger.as<ITarget2>()->getConnection(connection.out());
  child.as<ITarget2>()->setConnection(connection);
  EXPECT_FALSE(ask(child, kEcho));
}

TEST_F(Network, PostsComeInOrderBeforeTheReplyAndCallbacksReachAWaitingClient) {
  std::vector<int32_t> posted;
  const auto collector = makeObject<FunctionSink>([&](int32_t code, IPack*, IPack**) {
    posted.push_back(code);
    return S_OK;
  });
  ASSERT_TRUE(ask(target_, kPostToCaller, nullptr, collector));
  ASSERT_EQ(posted.size(), 2000u);
  EXPECT_TRUE(std::ranges::is_sorted(posted));

  const auto oracle =
      makeObject<FunctionSink>([](int32_t, IPack*, IPack** reply) { return packs::record(kValue, 42).handOut(reply); });
  EXPECT_EQ(packs::get<int32_t>(ask(target_, kAskCaller, nullptr, oracle), kValue), 42);
  EXPECT_TRUE(eventually([&] { return collector->AddRef() && collector->Release() == 1; })) << "the server lets go";
}

TEST_F(Network, AReplyPassesThePostsThatWaitForIt) {
  std::atomic<int> answered = 0;
  const auto curious = makeObject<FunctionSink>([&](int32_t code, IPack*, IPack**) {
    if (code == 0) answered += ask(target_, kWhoAmI) != nullptr;
    return S_OK;
  });
  EXPECT_TRUE(ask(target_, kFloodCaller, nullptr, curious));
  EXPECT_TRUE(eventually([&] { return answered == 1; }));
}

TEST_F(Network, RequestsOfOneConnectionRunInParallel) {
  std::vector<std::future<bool>> meetings;
  for (int i = 0; i < 4; ++i) meetings.push_back(std::async(std::launch::async, [&] { return !!ask(target_, kMeet); }));
  for (auto& meeting : meetings) EXPECT_TRUE(meeting.get());
}

class CancelAtTheEnd final : public ComObject<IProgress> {
 public:
  HRESULT init(const CXString* title, bool, bool withBar) override { return note(!title && withBar ? "bar" : "?"); }
  HRESULT setMaximum(int32_t maximum) override { return note(" of " + std::to_string(maximum)); }
  HRESULT setText(const CXString&) override { return note("?"); }
  HRESULT setValue(int32_t value) override { return note(" at " + std::to_string(value)); }
  HRESULT addValue(int32_t) override { return note("?"); }
  HRESULT isCancelled(bool* cancelled) override {
    *cancelled = log.ends_with("at 7");
    return S_OK;
  }

  std::string log;

 private:
  HRESULT note(const std::string& event) {
    log += event;
    return S_OK;
  }
};

TEST_F(Network, ProgressReachesTheClientAndItsCancelTheServer) {
  const auto shown = makeObject<CancelAtTheEnd>();
  const auto relay = createInstance<IMessageSink>(CLSID_ProgressClient);
  relay.as<ISetProgress>()->setProgress(shown);
  relay.as<IMessageClient>()->attachTarget(target_);
  EXPECT_EQ(target_->sendLongTask(kWork, nullptr, relay, nullptr, nullptr, kPatienceMs), S_OK);
  EXPECT_EQ(shown->log, "bar of 7 at 7");
}

TEST_F(Network, ATimeoutLeavesTheConnectionUsableAndAKilledServerEndsTheWait) {
  EXPECT_EQ(target_->sendAndWait(kHang, nullptr, nullptr, nullptr, nullptr, 50), E_FAIL);
  EXPECT_EQ(takeError(), number(NetworkError::kTimeout));
  EXPECT_TRUE(ask(target_, kWhoAmI));

  const auto told = std::make_shared<std::atomic<int>>(0);
  const auto listener = makeObject<FunctionSink>([told](int32_t code, IPack*, IPack**) {
    *told += code == kMessagePeerGone;
    return S_OK;
  });
  EXPECT_FALSE(ask(target_, kDie, nullptr, listener));
  EXPECT_EQ(takeError(), number(NetworkError::kConnectionLost));
  EXPECT_TRUE(eventually([&] { return *told == 1; }));
  EXPECT_TRUE(wasCutOff());
}

TEST_F(Network, AServerThatEndsSaysSo) {
  target_->post(kStop, nullptr);
  EXPECT_TRUE(eventually([&] {
    bool connected = true;
    return SUCCEEDED(target_->isConnected(&connected)) && !connected;
  }));
  EXPECT_FALSE(wasCutOff());
}

TEST_F(Network, GivesUpAServerThatIsSilentButNoneThatWorksForLong) {
  constexpr uint32_t kBeyondAllSilence = 32'000;
  const StepProcess other = kServe.start({configureFreePort().toUtf8()});
  CInterfacePtr<ITarget> halted;
  ASSERT_TRUE(eventually([&] { return (halted = logOn("ann", "secret")) || !takeError(); }));
  ASSERT_TRUE(halted);
  ::kill(other.id(), SIGSTOP);
  auto outcome = std::async(std::launch::async, [&] {
    EXPECT_FAILS(halted->sendAndWait(kWhoAmI, nullptr, nullptr, nullptr, nullptr, 2 * kBeyondAllSilence),
                 NetworkError::kConnectionLost);
  });
  EXPECT_EQ(target_->sendAndWait(kHang, nullptr, nullptr, nullptr, nullptr, kBeyondAllSilence), E_FAIL);
  EXPECT_EQ(takeError(), number(NetworkError::kTimeout));
  outcome.get();
  EXPECT_TRUE(ask(target_, kWhoAmI));
}

std::vector<uint8_t> frame(std::span<const uint8_t> body, uint32_t header) {
  std::vector<uint8_t> bytes;
  for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(header >> shift);
  bytes.insert(bytes.end(), body.begin(), body.end());
  return bytes;
}

std::vector<uint8_t> compressedFrame(std::span<const uint8_t> plain) {
  uLongf size = ::compressBound(plain.size());
  std::vector<uint8_t> packed(size);
  ::compress(packed.data(), &size, plain.data(), plain.size());
  return frame(std::span(packed).first(size), size | 1u << 31);
}

Socket connectSocket() {
  Socket socket = Socket::open(SOCK_STREAM);
  const sockaddr_in address = toSocketAddress(BareClient::server());
  EXPECT_EQ(::connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
  return socket;
}

bool serverHangsUp(const Socket& socket) {
  char ignored[256];
  while (socket.waitFor(POLLIN, BareClient::patience())) {
    if (::recv(socket.get(), ignored, sizeof ignored, 0) <= 0) return true;
  }
  return false;
}

TEST_F(Network, AHostilePeerLosesOnlyItsOwnConnection) {
  std::string timeoutPreference;
  ASSERT_TRUE(CPrefs().getConfigInfo("ConnectTimeout", &timeoutPreference, nullptr, nullptr));
  CPrefs().setPrefInteger(timeoutPreference, 1);

  const std::vector<uint8_t> noise(40, 0xEE);
  const Pack early = newMessage(Kind::kRequest);
  const std::pair<const char*, std::vector<uint8_t>> attacks[] = {
      {"oversized", frame({}, INT32_MAX)},
      {"no pack", frame(noise, noise.size())},
      {"no deflate stream", frame(noise, noise.size() | 1u << 31)},
      {"bomb", compressedFrame(std::vector<uint8_t>(8 << 20))},
      {"request before log-on", frame(early.bytes(), early.bytes().size())},
      {"truncated", frame(noise, 100)},
      {"silent", {}},
  };
  for (const auto& [name, bytes] : attacks) {
    const Socket socket = connectSocket();
    ::send(socket.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
    EXPECT_TRUE(serverHangsUp(socket)) << name;
    EXPECT_TRUE(ask(target_, kWhoAmI)) << name;
  }
  CPrefs().prefDeleteValue(timeoutPreference);
}

/// What clients may do to a server while another works with it.
class BusyNetwork : public Network {
 protected:
  static constexpr int64_t kMemoryLimit = int64_t{3} << 29;
  /// Far less than a second where the machine has nothing else to do.
  static constexpr auto kSoon = 10s;

  /// Nobody waits for long, and the server has not taken all memory.
  template <class Attack>
  void expectAnswersDuring(Attack attack) {
    const auto attacking = std::async(std::launch::async, attack);
    Clock::duration slowest{};
    for (bool over = false; !over;) {
      over = attacking.wait_for(10ms) == std::future_status::ready;
      const auto start = Clock::now();
      EXPECT_TRUE(ask(target_, kWhoAmI));
      EXPECT_TRUE(SUCCEEDED(target_->sendLongTask(kWhoAmI, nullptr, nullptr, nullptr, nullptr, kPatienceMs)));
      slowest = std::max(slowest, Clock::now() - start);
    }
    EXPECT_LT(slowest, kSoon);
    RecordProperty("slowestAnswerMs", std::chrono::duration_cast<std::chrono::milliseconds>(slowest).count());
    EXPECT_LT(packs::get<int64_t>(ask(target_, kGetPeakMemory), kValue), kMemoryLimit);
  }

  /// A log-on of its own, over a given channel.
  CInterfacePtr<ITarget> logOnApart(CInterfacePtr<IChannel> channel = BareClient::openChannel()) {
    return others_.emplace_back().logOn(kServerClass, newUser("eve", "secret"), std::move(channel));
  }

 private:
  std::deque<BareClient> others_;
};

TEST_F(BusyNetwork, AClientThatFillsEveryLaneHoldsUpNobodyElse) {
  expectAnswersDuring([&] {
    const ErrorSilencer quiet;
    for (int client = 0; client < 20; ++client) {
      const auto target = logOnApart();
      for (int i = 0; i < 20; ++i) target->sendAndWait(kHang, nullptr, nullptr, nullptr, nullptr, 1);
      target->sendLongTask(kHang, nullptr, nullptr, nullptr, nullptr, 1);
      target->post(kHang, nullptr);
    }
  });
}

/// Takes no more frames once its user has logged on.
class DeafChannel : public ComObject<IChannel, IChannel2> {
 public:
  explicit DeafChannel(CInterfacePtr<IChannel> channel = BareClient::openChannel()) : channel_(std::move(channel)) {}

  HRESULT attach(int) override { return E_FAIL; }
  HRESULT send(std::span<const uint8_t> body) override { return channel_->send(body); }
  HRESULT receive(const FrameLimits& limits, std::vector<uint8_t>* body) override {
    if (++received_ <= 2) return channel_->receive(limits, body);
    closed_.wait(false);
    return E_FAIL;
  }
  HRESULT close() override {
    closed_ = true;
    closed_.notify_all();
    return channel_->close();
  }
  HRESULT closeWhenSent() override { return close(); }
  HRESULT waitForFrame(Deadline deadline) override {
    while (!closed_ && Clock::now() < deadline) std::this_thread::sleep_for(5ms);
    return S_FALSE;
  }
  HRESULT waitForRoom(Deadline) override { return S_OK; }
  HRESULT setIdleTimeout(std::chrono::seconds) override { return S_OK; }
  HRESULT getPeer(Endpoint* peer) override { return channel_.as<IChannel2>()->getPeer(peer); }
  HRESULT getSilence(std::chrono::milliseconds* silence) override {
    return channel_.as<IChannel2>()->getSilence(silence);
  }
  HRESULT startEncryption(const SessionKeys& keys) override { return channel_.as<IChannel2>()->startEncryption(keys); }

 private:
  const CInterfacePtr<IChannel> channel_;
  int received_ = 0;
  std::atomic<bool> closed_ = false;
};

/// The same, and sends nothing more either.
class HangingChannel final : public DeafChannel {
 public:
  using DeafChannel::DeafChannel;
  HRESULT send(std::span<const uint8_t> body) override { return ++sent_ <= 2 ? DeafChannel::send(body) : S_OK; }

 private:
  std::atomic<int> sent_ = 0;
};

TEST_F(BusyNetwork, ClientsThatNeverReadAreCutOff) {
  expectAnswersDuring([&] {
    const ErrorSilencer quiet;
    for (int client = 0; client < 6; ++client) {
      const auto target = logOnApart(makeObject<DeafChannel>());
      for (int i = 0; i < 30; ++i) target->sendAndWait(kGetPicture, nullptr, nullptr, nullptr, nullptr, 1);
    }
    std::this_thread::sleep_for(3s);
  });
}

TEST_F(BusyNetwork, SilentConnectionsKeepNobodyOut) {
  std::vector<Socket> silent;
  expectAnswersDuring([&] {
    for (int i = 0; i < 3000; ++i) silent.push_back(connectSocket());
  });
  std::vector<std::future<bool>> workers;
  for (int i = 0; i < 50; ++i) {
    workers.push_back(
        std::async(std::launch::async, [] { return !!BareClient().logOn(kServerClass, newUser("w", "secret")); }));
  }
  for (auto& worker : workers) EXPECT_TRUE(worker.get());
}

class SmallNetwork : public Network {
 protected:
  SmallNetwork() : Network("400") {}
};

TEST_F(SmallNetwork, OneUserLeavesPlacesToOthers) {
  constexpr size_t kEnough = 400;
  std::vector<CInterfacePtr<ITarget>> connections;
  const auto fill = [&](const char* name) {
    const size_t before = connections.size();
    while (connections.size() < kEnough) {
      auto connection = logOn(name, "secret");
      if (!connection) break;
      connections.push_back(std::move(connection));
    }
    EXPECT_EQ(takeError(), number(NetworkError::kServerFull)) << name;
    return connections.size() - before;
  };
  const size_t first = fill("eve");
  const size_t second = fill("bob");
  EXPECT_GT(first, 50u);
  EXPECT_NEAR(static_cast<double>(second), static_cast<double>(first) / 2, 2);
  EXPECT_EQ(fill("EVE"), 0u);
  for (const char* other : {"carl", "dora"}) EXPECT_TRUE(logOn(other, "secret")) << other;

  // Whatever everybody does, an administrator gets in.
  for (int i = 0; i < 20; ++i) fill(("user" + std::to_string(i)).c_str());
  EXPECT_FALSE(logOn("new", "secret"));
  takeError();
  EXPECT_TRUE(logOn("root", "secret"));
}

TEST_F(BusyNetwork, FramesThatInflateToGigabytesEndOnlyTheirConnections) {
  const auto bomb = compressedFrame(std::vector<uint8_t>(kMaxFrameSize));
  std::vector<Socket> sockets;
  expectAnswersDuring([&] {
    for (int i = 0; i < 12; ++i) {
      const Socket& socket = sockets.emplace_back(connectSocket());
      const auto channel = makeObject<CChannel>();
      channel->attach(::dup(socket.get()));
      ASSERT_TRUE(logOnApart(channel));
      ::send(socket.get(), bomb.data(), bomb.size(), MSG_NOSIGNAL);
    }
    for (const Socket& socket : sockets) EXPECT_TRUE(serverHangsUp(socket));
  });
}

TEST_F(Network, TheManagerFindsTheServerUnlessItHidesAndAttachesAProxy) {
  const auto manager = startConnectionManager(false);
  int32_t search = 0;
  CXString found;
  uint32_t addressNumber = 0;
  uint32_t flags = 0;
  const auto isFound = [&] {
    return manager.as<IConnectionManager7>()->getNextServer(search, &found, &addressNumber, &flags) == S_OK;
  };
  CPrefs().setPrefInteger(config::kEnableBroadcast.preference, 0);
  ASSERT_EQ(manager->searchServers(kServerClass, &search), S_OK);
  std::this_thread::sleep_for(100ms);
  EXPECT_FALSE(isFound());
  CPrefs().setPrefInteger(config::kEnableBroadcast.preference, 1);
  ASSERT_EQ(manager->searchServers(kServerClass, &search), S_OK);
  ASSERT_TRUE(eventually(isFound));
  EXPECT_EQ(flags, kServerOffersClass);

  const auto user = newUser("root", "secret");
  CInterfacePtr<IUnknown> proxy;
  EXPECT_EQ(manager->connect(CLSID_ProgressServer, kServerClass, found, user, proxy.out()), S_OK);
  bool administrator = false;
  user->getAdministrator(nullptr, &administrator);
  EXPECT_TRUE(administrator);

  EXPECT_EQ(manager->connect(CLSID_ProgressServer, kServerClass, "127.0.0.1:70000", user, proxy.out()), E_FAIL);
  EXPECT_EQ(takeError(), number(NetworkError::kBadAddress));
  manager->shutdown(0);
  EXPECT_EQ(manager->connect(CLSID_ProgressServer, kServerClass, address_, user, proxy.out()), E_FAIL);
  EXPECT_EQ(takeError(), number(NetworkError::kNotRunning));
}

TEST_F(Network, AServerIsRecognizedByItsKeyUnderAnotherAddress) {
  const auto manager = startConnectionManager(false);
  const auto identity = manager.as<IServerIdentity>();
  CInterfacePtr<IUnknown> proxy;
  const auto connect = [&](const CXString& address) {
    return manager->connect(CLSID_ProgressServer, kServerClass, address, newUser("ann", "secret"), proxy.out());
  };
  ASSERT_EQ(connect(address_), S_OK);
  const CXString sameServer = AddressParts(address_).withHost("localhost");
  EXPECT_EQ(identity->recognizeServer(kServerClass, sameServer, address_), S_OK);

  // A server with a key of its own. Who was never met may be anybody.
  ASSERT_TRUE(platform::removeFile(nativePath(ospGetUserConfDir()) + "/server.key"));
  const CXString otherServer = configureFreePort();
  // While the process starts, the settings that it shares may name the default port, where another server may run.
  const Endpoint endpoint = BareClient::server();
  const StepProcess process = kServe.start({otherServer.toUtf8()});
  ASSERT_TRUE(eventually([&] { return BareClient::openChannel(endpoint) || !takeError(); }));
  EXPECT_EQ(identity->recognizeServer(kServerClass, otherServer, address_), E_FAIL);
  EXPECT_EQ(takeError(), number(HandshakeError::kServerChanged));
  EXPECT_EQ(identity->recognizeServer(kServerClass, otherServer, "stranger"), S_OK);
  EXPECT_EQ(connect(otherServer), S_OK);
  EXPECT_EQ(connect(sameServer), S_OK);
}

TEST_F(Network, AServerIsFoundAtItsNewAddress) {
  const auto manager = startConnectionManager(false);
  constexpr HostAddress kNoMachine = 0xFFFFFFFF;
  hostCacheStore("localhost", kNoMachine, HostOrigin::kForward, oiuCurrentTime());
  CInterfacePtr<IUnknown> proxy;
  EXPECT_EQ(manager->connect(CLSID_ProgressServer, kServerClass, AddressParts(address_).withHost("localhost"),
                             newUser("ann", "secret"), proxy.out()),
            S_OK);
  HostAddress known = kNoMachine;
  EXPECT_TRUE(hostCacheFindAddress("localhost", &known, oiuCurrentTime()) && isLoopback(known));
}

/// What an administrator reads; `syslog` below writes it.
struct SystemLog {
  bool has(const std::string& text) {
    const std::scoped_lock guard(lock);
    return std::ranges::any_of(lines, [&](const std::string& line) { return line.find(text) != std::string::npos; });
  }
  std::mutex lock;
  std::vector<std::string> lines;
} systemLog;

// So it is while the server ends, and when it gets no more threads.
TEST(ConnectionTest, ARequestThatIsHandledWithinAnotherLeavesThatItsUser) {
  int ends[2];
  ASSERT_EQ(::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends), 0);
  const auto channel = makeObject<CChannel>();
  const auto peer = makeObject<CChannel>();
  channel->attach(ends[0]);
  peer->attach(ends[1]);
  const auto hub = std::make_shared<Hub>(kCurrentProtocolVersion, [] { return nullptr; });
  hub->dispatchers.stop();
  const auto connection =
      std::make_shared<Connection>(hub, channel, Side::kServer, newUser("inner", ""), kCurrentProtocolVersion);
  const auto currentName = [] {
    CInterfacePtr<IUserInfo> user;
    CXString name = "the server itself";
    if (uscGetCurrentUserInfo(user.out())) user->getUserName(&name);
    return name;
  };
  CXString handledFor;
  const int32_t id = connection->exportObject(makeObject<FunctionSink>([&](int32_t, IPack*, IPack**) {
    handledFor = currentName();
    return S_OK;
  }));
  Pack request = newMessage(Kind::kRequest);
  request.putLong(key::kSequence, 1);
  request.putLong(key::kTarget, id);
  peer->send(request.bytes());
  peer->send(newMessage(Kind::kQuit).bytes());
  peer->closeWhenSent();

  uscSetCurrentUserInfo(newUser("outer", ""));
  connection->read();
  EXPECT_EQ(handledFor, "inner");
  EXPECT_EQ(currentName(), "outer");
  uscSetCurrentUserInfo(nullptr);
}

TEST(ConnectionManager, LogsWhoComesAndWhyHeGoes) {
  ProductInfo product = testProductInfo();
  product.isServer = true;
  updSetInfo(product);
  const CXString address = configureFreePort();
  const std::string port = address.toUtf8().substr(address.toUtf8().find(':') + 1);
  const auto manager = startConnectionManager(true);
  EXPECT_TRUE(systemLog.has("Listen to port " + port));
  EXPECT_FALSE(startConnectionManager(true));
  EXPECT_TRUE(systemLog.has("Cannot listen to port " + port));
  manager->registerServerObject(kServerClass, makeObject<FunctionSink>([](int32_t, IPack*, IPack**) { return S_OK; }));

  const std::vector<uint8_t> halfAFrame = {0, 0, 0, 100, 1};
  const std::tuple<const char*, config::Key, std::vector<uint8_t>> silentClients[] = {
      {"ann", config::kClientAnswerTimeout, halfAFrame}, {"bob", config::kClientIdleTimeout, {}}};
  for (const auto& [name, timeout, bytes] : silentClients) {
    CPrefs().setPrefInteger(std::string(timeout.preference), 1);
    BareClient client;
    const Socket socket = connectSocket();
    const auto channel = makeObject<CChannel>();
    channel->attach(::dup(socket.get()));
    const auto target = client.logOn(kServerClass, newUser(name, ""), makeObject<HangingChannel>(channel));
    ASSERT_TRUE(target);
    ::send(socket.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
    const std::string user = std::string(" (") + name + ")";
    EXPECT_TRUE(eventually([&] { return systemLog.has(user + ", closing channel."); })) << name;
    EXPECT_TRUE(systemLog.has(user + " connected.")) << name;
    CPrefs().prefDeleteValue(std::string(timeout.preference));
  }
  BareClient().logOn(kServerClass, newUser("eve", ""));
  EXPECT_TRUE(eventually([&] { return systemLog.has(" (eve) disconnected."); }));
}

TEST(ConnectionManager, KeepsAClientThatHasNothingToSay) {
  configureFreePort();
  const auto manager = startConnectionManager(true);
  manager->registerServerObject(kServerClass, makeObject<FunctionSink>([](int32_t, IPack*, IPack**) { return S_OK; }));
  CPrefs().setPrefInteger(std::string(config::kClientIdleTimeout.preference), 3);
  BareClient client;
  const auto target = client.logOn(kServerClass, newUser("ann", ""));
  ASSERT_TRUE(target);
  std::this_thread::sleep_for(5s);
  bool connected = false;
  target->isConnected(&connected);
  EXPECT_TRUE(connected);
}

TEST(Channel, ReadsCompressedFramesAndCutsOffAPeerThatNeverReads) {
  int ends[2];
  ASSERT_EQ(::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends), 0);
  const Socket peer(ends[1]);
  const auto channel = makeObject<CChannel>();
  channel->attach(ends[0]);

  const std::vector<uint8_t> megabyte(1 << 20, 7);
  const auto bytes = compressedFrame(megabyte);
  ::send(peer.get(), bytes.data(), bytes.size(), 0);
  std::vector<uint8_t> received;
  EXPECT_EQ(channel->receive({megabyte.size()}, &received), S_OK);
  EXPECT_TRUE(received == megabyte);

  int taken = 0;
  while (taken < 1000 && channel->send(megabyte) == S_OK) ++taken;
  EXPECT_LT(taken, 100);
  EXPECT_EQ(takeError(), number(NetworkError::kConnectionLost));
}

using Frame = std::vector<uint8_t>;

/// What a channel with this key sends.
std::vector<Frame> encryptedFrames(const SessionKeys& keys, const std::vector<Frame>& bodies) {
  int ends[2];
  EXPECT_EQ(::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends), 0);
  const Socket line(ends[1]);
  const auto channel = makeObject<CChannel>();
  channel->attach(ends[0]);
  channel->startEncryption(keys);
  std::vector<Frame> frames;
  for (const Frame& body : bodies) {
    EXPECT_EQ(channel->send(body), S_OK);
    Frame& frame = frames.emplace_back(1000);
    frame.resize(::recv(line.get(), frame.data(), frame.size(), 0));
  }
  return frames;
}

TEST(Channel, TakesOnlyThePeersNextEncryptedFrame) {
  SessionKeys server;
  SessionKeys client;
  server.send.fill(7);
  client.receive = server.send;
  const std::vector<Frame> bodies = {{1, 2, 3}, {4, 5}};
  const auto frames = encryptedFrames(server, bodies);
  for (uint8_t number = 0; number < 2; ++number) {
    const Frame& frame = frames[number];
    const uint8_t nonce[crypto_aead_chacha20poly1305_IETF_NPUBBYTES] = {number};
    Frame plain(bodies[number].size());
    ASSERT_EQ(frame.size(), 4 + plain.size() + 16);
    EXPECT_EQ(frame[3], plain.size() + 16);
    EXPECT_EQ(crypto_aead_chacha20poly1305_ietf_decrypt(plain.data(), nullptr, nullptr, frame.data() + 4,
                                                        frame.size() - 4, frame.data(), 4, nonce, server.send.data()),
              0);
    EXPECT_EQ(plain, bodies[number]);
  }

  const auto changed = [&](size_t position, uint8_t bits) {
    Frame frame = frames[0];
    frame[position] ^= bits;
    return frame;
  };
  const std::pair<std::vector<Frame>, size_t> lines[] = {
      {frames, 2},          {{frames[1]}, 0},        {{frames[0], frames[0]}, 1},
      {{changed(5, 1)}, 0}, {{changed(0, 0x80)}, 0}, {{{0, 0, 0, 2, 1, 1}}, 0},
  };
  for (const auto& [sent, expected] : lines) {
    int ends[2];
    ASSERT_EQ(::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends), 0);
    const Socket line(ends[1]);
    const auto channel = makeObject<CChannel>();
    channel->attach(ends[0]);
    channel->startEncryption(client);
    for (const Frame& frame : sent) ::send(line.get(), frame.data(), frame.size(), 0);
    ::shutdown(line.get(), SHUT_WR);
    size_t taken = 0;
    for (Frame body; channel->receive({100}, &body) == S_OK; ++taken) EXPECT_EQ(body, bodies[taken]);
    EXPECT_EQ(taken, expected);
    takeError();
  }
}

TEST(Channel, TakesMoreFramesBehindOneThatIsLargerThanItsQueue) {
  int ends[2];
  ASSERT_EQ(::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends), 0);
  const Socket peer(ends[1]);
  const auto channel = makeObject<CChannel>();
  channel->attach(ends[0]);

  EXPECT_EQ(channel->send(std::vector<uint8_t>(66 << 20)), S_OK);
  EXPECT_EQ(channel->send(newMessage(Kind::kRelease).bytes()), S_OK);
}

TEST(ConnectionManager, CallsIdleListenersUntilTheyLeave) {
  struct Listener : ComObject<INotifyIdle> {
    HRESULT onIdle(bool* moreWork) override {
      *moreWork = ++calls > 0;
      return S_OK;
    }
    std::atomic<int64_t> calls = 0;
  };
  const auto listener = makeObject<Listener>();
  const auto source = startConnectionManager(false).as<IUpdateSource>();
  source->addListener(INotifyIdle::kIID, listener);
  EXPECT_TRUE(eventually([&] { return listener->calls > 100; }));
  source->removeListener(listener);
  const int64_t calls = listener->calls;
  source.as<IConnectionManager>()->shutdown(0);
  EXPECT_EQ(listener->calls, calls);
}

}  // namespace

/// In place of the C library's.
extern "C" void syslog(int, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  char line[1024];
  std::vsnprintf(line, sizeof line, format, arguments);
  va_end(arguments);
  const std::scoped_lock guard(systemLog.lock);
  systemLog.lines.push_back(line);
}
