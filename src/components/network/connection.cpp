#include "components/network/connection.h"

#include <stdexcept>

#include "base/config/common_preferences.h"
#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/security/thread_context.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "components/network/channel.h"
#include "components/network/socket.h"
#include "components/network/target.h"
#include "components/network/waiting.h"
#include "components/progress/progress_dialog.h"

namespace network {
namespace {

using namespace std::chrono_literals;

constexpr size_t kBytesPerWaitingMessage = 512;

/// How many requests of one connection run at once. One whose caller has given up still counts.
constexpr size_t kParallelRequests = 16;

/// How long a peer that reads slowly may hold a shared thread. Then its queue grows, up to the limit that cuts it off.
constexpr auto kSlowReaderLimit = 2s;

/// A server that hangs and a line that is cut look like one that works for long. So a client whose request takes longer
/// than this asks for a sign of life, again and again, and gives the server up when it has got none for that long.
struct Patience {
  Clock::duration beforeSign;
  Clock::duration longestSilence;
};
constexpr Patience kPatience{10s, 30s};
/// While all windows stand still. They log on again by themselves, and nobody can so much as close them before that.
constexpr Patience kPatienceOfWindows{2s, 6s};

/// A command with its progress dialog had better outlast a line that stands still for a moment.
bool holdsUpWindows() { return isMainThread() && updGetProductHasUI() && !CProgressDialog::isFollowed(); }

/// So often a client asks for one without need, and earlier where the limit for silent clients is known to be short.
constexpr std::chrono::seconds kMostBetweenSigns = 30min;

Deadline nextSignOfLife() {
  const std::chrono::seconds limit(CCommonPreferences::getClientIdleTimeout());
  return Clock::now() + std::min<Clock::duration>(kMostBetweenSigns, Clock::duration(limit) / 3);
}

/// A request to this target asks for no more than that. No object has the number.
constexpr int32_t kNobody = 0;

/// A caller that handles posts must not wait for them.
thread_local bool threadHandlesPosts = false;

}  // namespace

struct Connection::Call {
  int32_t sequence = 0;
  std::condition_variable answered;
  Pack reply;
  uint64_t postsBefore = 0;
};

/// A message that is still to be handled.
struct Connection::Incoming {
  int32_t number(FourCC key) const { return pack.view().getLong(key).value_or(0); }

  std::shared_ptr<Connection> connection;
  FrameShare memory;
  Pack pack;
  CInterfacePtr<ITarget> sender;
};

Connection::Connection(std::shared_ptr<Hub> hub, IChannel* channel, Side side, IUserInfo* user, int32_t peerVersion)
    : hub_(std::move(hub)),
      channel_(channel),
      channelControl_(channel_.as<IChannel2>()),
      side_(side),
      user_(user),
      peerVersion_(peerVersion),
      posts_(std::make_shared<Lane>(hub_->dispatchers, 1)),
      requests_(std::make_shared<Lane>(hub_->dispatchers, kParallelRequests)),
      longTasks_(std::make_shared<Lane>(hub_->dispatchers, 1)),
      nextSign_(nextSignOfLife()) {
  hub_->exports.open(this);
}

Connection::~Connection() { hub_->exports.close(this); }

Endpoint Connection::peer() const {
  Endpoint peer;
  if (channelControl_) channelControl_->getPeer(&peer);
  if (isLoopback(peer.address)) peer.address = 0;
  return peer;
}

// ---- Sending

HRESULT Connection::post(const OutgoingMessage& message) { return send(newMessage(Kind::kPost), message); }

HRESULT Connection::call(const OutgoingMessage& message, Deadline deadline, IPack** reply, ITarget** newTarget) {
  const CallPtr call = beginCall(message, deadline);
  if (!call) return E_FAIL;
  ++hub_->requestsSent;
  return finishCall(*call, message.caller != nullptr, deadline, reply, newTarget);
}

void Connection::callAll(int32_t target, std::span<GroupedRequest> requests, Deadline deadline) {
  std::vector<CallPtr> calls;
  for (GroupedRequest& request : requests) {
    const auto send = [&] { calls.push_back(beginCall({target, request.code, request.request}, deadline)); };
    request.failure = SavedError::of(send);
  }
  ++hub_->requestsSent;
  for (size_t index = 0; index < calls.size(); ++index) {
    GroupedRequest& request = requests[index];
    if (!calls[index]) continue;
    request.failure = SavedError::of([&] {
      request.succeeded = SUCCEEDED(finishCall(*calls[index], false, deadline, request.reply.out(), nullptr));
    });
  }
}

Connection::CallPtr Connection::beginCall(const OutgoingMessage& message, Deadline deadline) {
  if (FAILED(channelControl_->waitForRoom(deadline))) return nullptr;
  auto call = std::make_shared<Call>();
  {
    const std::scoped_lock guard(lock_);
    call->sequence = lastSequence_ = lastSequence_ % INT32_MAX + 1;
    calls_[call->sequence] = call;
  }
  Pack request = newMessage(Kind::kRequest);
  if (request.putLong(key::kSequence, call->sequence) && SUCCEEDED(send(std::move(request), message))) return call;
  const std::scoped_lock guard(lock_);
  calls_.erase(call->sequence);
  return nullptr;
}

HRESULT Connection::finishCall(Call& call, bool expectsCallbacks, Deadline deadline, IPack** reply,
                               ITarget** newTarget) {
  if (!waitForReply(call, expectsCallbacks, deadline)) {
    return fail(open_ ? NetworkError::kTimeout : NetworkError::kConnectionLost);
  }
  if (!threadHandlesPosts) posts_->waitFor(call.postsBefore);

  if (reply) *reply = bodyOf(call.reply).detach();
  if (const auto id = call.reply.view().getLong(key::kTarget)) makeTarget(shared_from_this(), *id).handOut(newTarget);
  return resultOf(call.reply);
}

HRESULT Connection::send(Pack envelope, const OutgoingMessage& message) {
  const int32_t caller =
      message.caller ? hub_->exports.add({message.caller, shared_from_this(), Export::Role::kCaller}) : 0;
  const bool sent = envelope.putLong(key::kTarget, message.target) && envelope.putLong(key::kCode, message.code) &&
                    (!caller || envelope.putLong(key::kCaller, caller)) &&
                    (!message.longTask || envelope.putBool(key::kLongTask, true)) && putBody(envelope, message.body) &&
                    SUCCEEDED(channel_->send(envelope.bytes()));
  if (!sent && caller) hub_->exports.remove(caller, this);
  return toResult(sent);
}

bool Connection::waitForReply(Call& call, bool expectsCallbacks, Deadline deadline) {
  const Backlog::ExpectedReply expected(backlog_);
  const auto isOver = [&] { return call.reply || !open_; };
  const auto start = Clock::now();
  const Patience patience = holdsUpWindows() ? kPatienceOfWindows : kPatience;
  const bool servesActions = expectsCallbacks && isMainThread();
  const auto wait = [&](std::unique_lock<std::mutex>& guard, Deadline until) {
    if (!isRead_ && !servesActions && !isOver()) {
      isRead_ = true;
      guard.unlock();
      readReply(call, until);
      guard.lock();
    }
    return waitUntil(call.answered, guard, until, expectsCallbacks, isOver);
  };
  std::unique_lock guard(lock_);
  while (!wait(guard, std::min(deadline, Clock::now() + patience.beforeSign)) && Clock::now() < deadline) {
    if (side_ == Side::kServer) continue;
    guard.unlock();
    std::chrono::milliseconds silence{};
    channelControl_->getSilence(&silence);
    if (std::min<Clock::duration>(silence, Clock::now() - start) < patience.longestSilence) {
      askForSignOfLife();
    } else {
      channel_->close();
    }
    guard.lock();
  }
  calls_.erase(call.sequence);
  return static_cast<bool>(call.reply);
}

void Connection::askForSignOfLife() {
  const ErrorSilencer quiet;
  Pack question = newMessage(Kind::kRequest);
  if (question.putLong(key::kSequence, 0) && question.putLong(key::kTarget, kNobody)) channel_->send(question.bytes());
}

void Connection::waitAndStayKnown() {
  while (channelControl_->waitForFrame(nextSign_) != S_OK && Clock::now() >= nextSign_) {
    askForSignOfLife();
    nextSign_ = nextSignOfLife();
  }
}

void Connection::releaseTarget(int32_t target) {
  const ErrorSilencer quiet;
  Pack message = newMessage(Kind::kRelease);
  if (message.putLong(key::kTarget, target)) channel_->send(message.bytes());
}

void Connection::quit() {
  const ErrorSilencer quiet;
  hasQuit_ = true;
  channel_->send(newMessage(Kind::kQuit).bytes());
  channelControl_->closeWhenSent();
}

// Whoever reads finds the end. What has been answered still arrives.
void Connection::cutOff() { channelControl_->closeWhenSent(); }

void Connection::letGo() {
  if (--holders_ == 0 && side_ == Side::kClient) quit();
}

int32_t Connection::exportObject(IMessageSink* sink) {
  const int32_t id = hub_->exports.add({sink, shared_from_this(), Export::Role::kServerObject});
  if (!id) tellGone(sink);
  return id;
}

// ---- Receiving

bool Connection::read() {
  while (startReading()) {
    IncomingPtr request;
    Next next = Next::kRead;
    while (next == Next::kRead) next = receive(&request);
    if (next == Next::kEnd) {
      end();
      return false;
    }
    stopReading();
    if (!request) return true;
    dispatch(std::exchange(request, nullptr), true);
  }
  return true;
}

bool Connection::startReading() {
  const std::scoped_lock guard(lock_);
  return !std::exchange(isRead_, true);
}

void Connection::stopReading() {
  bool othersWait = false;
  {
    const std::scoped_lock guard(lock_);
    isRead_ = false;
    wasRead_ = true;
    othersWait = !calls_.empty();
    if (!othersWait && std::exchange(isWatched_, true)) return;
  }
  if (othersWait) {
    readOn();
  } else {
    hub_->standIn.watch(shared_from_this());
  }
}

void Connection::readReply(const Call& call, Deadline deadline) {
  const ErrorSilencer theCallerReportsTheEnd;
  while (!call.reply && Clock::now() < deadline && channelControl_->waitForFrame(deadline) == S_OK) {
    if (receive(nullptr) != Next::kEnd) continue;
    channel_->close();  // The next reader finds it so, and ends the connection.
    break;
  }
  stopReading();
}

void Connection::readOn() {
  hub_->readOn(channel_, [self = shared_from_this()] { return self->read(); });
}

bool Connection::needsWatching(bool patient) {
  {
    const std::scoped_lock guard(lock_);
    if (patient && !isRead_ && std::exchange(wasRead_, false)) return true;
    isWatched_ = false;
    if (isRead_) return false;
  }
  readOn();
  return false;
}

Connection::Next Connection::receive(IncomingPtr* alone) {
  Next next = Next::kEnd;
  guarded([&] {
    if (!backlog_.waitForRoom()) return;
    if (side_ == Side::kClient) waitAndStayKnown();
    FrameShare memory(backlog_);
    Pack message = receiveMessage(channel_, {.maxSize = kMaxFrameSize, .memory = &memory});
    if (!message || !memory.grow(kBytesPerWaitingMessage)) return;
    next = route(std::move(message), std::move(memory), alone);
  });
  return next;
}

Connection::Next Connection::route(Pack message, FrameShare memory, IncomingPtr* alone) {
  const Kind kind = kindOf(message);
  if (kind == Kind::kReply) return takeReply(std::move(message));
  if (kind == Kind::kQuit) hasQuit_ = true;
  if (kind != Kind::kRequest && kind != Kind::kPost && kind != Kind::kRelease) return Next::kEnd;

  const auto self = shared_from_this();
  const IncomingPtr incoming(new Incoming{self, std::move(memory), std::move(message), nullptr});
  if (kind == Kind::kRequest && incoming->number(key::kTarget) == kNobody) {
    const ErrorSilencer quiet;
    answer(*incoming, nullptr);
    return Next::kRead;
  }
  if (const int32_t caller = incoming->number(key::kCaller)) incoming->sender = makeTarget(self, caller);
  if (kind == Kind::kRelease) {
    addToPosts([self, incoming] { self->dropExport(incoming->number(key::kTarget)); });
  } else if (kind == Kind::kPost) {
    addToPosts([self, incoming] {
      CInterfacePtr<IPack> ignoredReply;
      CInterfacePtr<IMessageSink> ignoredSink;
      self->deliver(self->findSink(*incoming), *incoming, ignoredReply.out(), ignoredSink.out());
    });
  } else if (side_ == Side::kServer && !posts_->isIdle()) {
    // A client's request must not overtake its posts. A server's may: their handlers could be waiting for it.
    addToPosts([self, incoming] { self->dispatch(incoming); });
  } else if (alone && side_ == Side::kServer && channelControl_->waitForFrame({}) == S_FALSE) {
    *alone = incoming;
    return Next::kLeave;
  } else {
    dispatch(incoming);
  }
  return Next::kRead;
}

Connection::Next Connection::takeReply(Pack reply) {
  std::unique_lock guard(lock_);
  if (auto waiting = calls_.extract(reply.view().getLong(key::kSequence).value_or(0))) {
    const auto call = std::move(waiting.mapped());
    call->reply = std::move(reply);
    call->postsBefore = posts_->added();
    // The client's next caller reads its reply itself.
    const Next next = side_ == Side::kClient && calls_.empty() ? Next::kLeave : Next::kRead;
    guard.unlock();  // Else the caller would wake only to wait for the lock.
    call->answered.notify_one();
    return next;
  }
  guard.unlock();
  // The caller has given up, so nobody will hold the object that was made for it.
  if (const auto orphan = reply.view().getLong(key::kTarget)) releaseTarget(*orphan);
  return Next::kRead;
}

void Connection::dispatch(const IncomingPtr& request, bool here) {
  Lane& lane = request->pack.view().has(key::kLongTask) ? *longTasks_ : *requests_;
  const auto job = [self = shared_from_this(), request] {
    self->guarded([&] { self->answer(*request, self->findSink(*request)); });
  };
  if (!here || !lane.runHere(job)) lane.add(job);
}

void Connection::answer(const Incoming& request, IMessageSink* sink) {
  CInterfacePtr<IPack> body;
  CInterfacePtr<IMessageSink> newSink;
  HRESULT result = deliver(sink, request, body.out(), newSink.out());
  if (SUCCEEDED(result) && packs::LockedBytes(body).bytes().size() > kMaxFrameSize - kBytesPerWaitingMessage) {
    result = fail(NetworkError::kMessageTooLarge);
  }
  if (SUCCEEDED(result)) {
    const ErrorSilencer quiet;  // Before the body is copied, since a peer that does not read may have many waiting.
    channelControl_->waitForRoom(Clock::now() + kSlowReaderLimit);
  }

  Pack reply = newMessage(Kind::kReply);
  if (SUCCEEDED(result) && !putBody(reply, body)) result = E_FAIL;
  body.release();
  if (FAILED(result)) {
    putFailure(reply, result);
  } else if (newSink) {
    newSink->setConnectionManager(hub_->manager());
    if (const int32_t target = exportObject(newSink)) {
      reply.putLong(key::kTarget, target);
    } else {
      reply = newMessage(Kind::kReply);
      putFailure(reply, fail(NetworkError::kTooManyObjects));
    }
  }
  reply.putLong(key::kSequence, request.number(key::kSequence));
  channel_->send(reply.bytes());
}

CInterfacePtr<IMessageSink> Connection::findSink(const Incoming& message) {
  const auto found = hub_->exports.find(message.number(key::kTarget));
  return found && found->connection.get() == this ? found->sink : nullptr;
}

auto Connection::beginHandling() {
  // The thread may be in the middle of another request.
  CInterfacePtr<IUserInfo> former;
  uscGetCurrentUserInfo(former.out());
  if (side_ == Side::kServer) uscSetCurrentUserInfo(user_);
  hub_->noteHandling();
  return ScopeGuard([this, former] {
    uscSetCurrentUserInfo(former);
    hub_->noteHandled();
  });
}

HRESULT Connection::deliver(IMessageSink* sink, const Incoming& message, IPack** reply, IMessageSink** newSink) {
  const int32_t code = message.number(key::kCode);
  if (!sink) return fail(NetworkError::kObjectGone);
  // Only a server may say that one of its objects has gone.
  if (code == kMessagePeerGone && side_ == Side::kServer) return fail(NetworkError::kProtocolViolation);

  const auto finish = beginHandling();
  const AskerScope asker(side_ == Side::kServer ? &peerWaits_ : nullptr);
  HRESULT result = E_FAIL;
  try {
    result = sink->handleMessage(user_, code, bodyOf(message.pack), message.sender, reply, newSink);
  } catch (const std::bad_alloc&) {
    return fail(Error::kOutOfMemory);
  } catch (const std::logic_error&) {
    // A container has refused a count or an index from the peer, which must not end the process.
    return fail(Error::kBadArgument);
  } catch (const std::exception&) {
    return fail(NetworkError::kHandlerFailed);
  }
  if (result != kSinkClosed) return result;

  dropExport(message.number(key::kTarget));
  uerResetError_func();
  return fail(NetworkError::kObjectGone);
}

void Connection::dropExport(int32_t target) {
  if (const auto sink = hub_->exports.remove(target, this)) tellGone(sink);
}

void Connection::tellGone(IMessageSink* sink) {
  const ErrorSilencer quiet;
  CInterfacePtr<IPack> ignoredReply;
  CInterfacePtr<IMessageSink> ignoredSink;
  const auto finish = beginHandling();
  sink->handleMessage(user_, kMessagePeerGone, nullptr, nullptr, ignoredReply.out(), ignoredSink.out());
}

void Connection::end() {
  channel_->close();
  {
    const std::scoped_lock guard(lock_);
    open_ = false;
    for (const auto& [sequence, call] : calls_) call->answered.notify_one();
  }
  guarded([this] {
    addToPosts([self = shared_from_this()] {
      for (const auto& sink : self->hub_->exports.close(self.get())) self->guarded([&] { self->tellGone(sink); });
    });
  });
  if (whenEnded_) whenEnded_();
}

void Connection::addToPosts(std::function<void()> job) {
  posts_->add([self = shared_from_this(), job = std::move(job)] {
    const ScopedValue handling(threadHandlesPosts, true);
    self->guarded(job);
  });
}

template <class Step>
void Connection::guarded(const Step& step) {
  try {
    step();
  } catch (const std::exception&) {
    channel_->close();
  }
}

}  // namespace network
