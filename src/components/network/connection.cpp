#include "components/network/connection.h"

#include <stdexcept>

#include "base/error/error.h"
#include "base/security/thread_context.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "components/network/channel.h"
#include "components/network/target.h"

namespace network {
namespace {

using namespace std::chrono_literals;

/// While this much waits to be handled, the peer is not read from.
constexpr size_t kBacklogLimit = 64 << 20;
constexpr size_t kBytesPerWaitingMessage = 512;

/// A post's handler may need a lock that the waiting caller holds: a reply goes ahead when the lane stands that long.
constexpr auto kLaneStallLimit = 5s;

/// How long a peer that reads slowly may hold a shared thread. Then its queue grows, up to the limit that cuts it off.
constexpr auto kSlowReaderLimit = 2s;

/// How often a main thread that waits for callbacks runs the actions that they post to it.
constexpr auto kMainThreadTurn = 20ms;

thread_local bool threadRunsLane = false;

template <class Condition, class Test>
bool waitUntil(Condition& changed, std::unique_lock<std::mutex>& guard, Deadline deadline, bool serveActions,
               Test done) {
  if (!serveActions || !isMainThread()) return changed.wait_until(guard, deadline, done);
  while (!changed.wait_until(guard, std::min(deadline, Clock::now() + kMainThreadTurn), done)) {
    if (Clock::now() >= deadline) return false;
    guard.unlock();
    runMainThreadActions();
    guard.lock();
  }
  return true;
}

}  // namespace

struct Connection::Call {
  std::condition_variable answered;
  Pack reply;
  uint64_t postsBefore = 0;
};

/// A message that counts towards the backlog for as long as it lives.
struct Connection::Incoming {
  ~Incoming() {
    const std::scoped_lock guard(connection->lock_);
    connection->backlogBytes_ -= cost();
    connection->progressed_.notify_all();
  }

  size_t cost() const { return pack.bytes().size() + kBytesPerWaitingMessage; }
  int32_t number(FourCC key) const { return pack.view().getLong(key).value_or(0); }

  std::shared_ptr<Connection> connection;
  Pack pack;
  CInterfacePtr<ITarget> sender;
};

Connection::Connection(std::shared_ptr<Hub> hub, IChannel* channel, Side side, IUserInfo* user)
    : hub_(std::move(hub)), channel_(channel), channelControl_(channel_.as<IChannel2>()), side_(side), user_(user) {
  hub_->exports.open(this);
}

Connection::~Connection() { hub_->exports.close(this); }

// ---- Sending

HRESULT Connection::post(const OutgoingMessage& message) { return send(newMessage(Kind::kPost), message); }

HRESULT Connection::call(const OutgoingMessage& message, Deadline deadline, IPack** reply, ITarget** newTarget) {
  if (FAILED(channelControl_->waitForRoom(deadline))) return E_FAIL;

  Call call;
  int32_t sequence = 0;
  {
    const std::scoped_lock guard(lock_);
    sequence = lastSequence_ = lastSequence_ % INT32_MAX + 1;
    calls_[sequence] = &call;
  }
  Pack request = newMessage(Kind::kRequest);
  if (!request.putLong(key::kSequence, sequence) || FAILED(send(std::move(request), message))) {
    const std::scoped_lock guard(lock_);
    calls_.erase(sequence);
    return E_FAIL;
  }
  if (!waitForReply(call, sequence, message.caller != nullptr, deadline)) {
    return fail(open_ ? NetworkError::kTimeout : NetworkError::kConnectionLost);
  }
  waitForPosts(call.postsBefore);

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

bool Connection::waitForReply(Call& call, int32_t sequence, bool expectsCallbacks, Deadline deadline) {
  std::unique_lock guard(lock_);
  waitUntil(call.answered, guard, deadline, expectsCallbacks, [&] { return call.reply || !open_; });
  calls_.erase(sequence);
  return static_cast<bool>(call.reply);
}

void Connection::waitForPosts(uint64_t count) {
  if (threadRunsLane) return;
  std::unique_lock guard(lock_);
  while (laneDone_ < count) {
    const uint64_t before = laneDone_;
    if (!waitUntil(progressed_, guard, Clock::now() + kLaneStallLimit, true, [&] { return laneDone_ != before; }))
      return;
  }
}

void Connection::releaseTarget(int32_t target) {
  const ErrorSilencer quiet;
  Pack message = newMessage(Kind::kRelease);
  if (message.putLong(key::kTarget, target)) channel_->send(message.bytes());
}

void Connection::quit() {
  const ErrorSilencer quiet;
  channel_->send(newMessage(Kind::kQuit).bytes());
  channelControl_->closeWhenSent();
}

void Connection::letGo() {
  if (--holders_ == 0 && side_ == Side::kClient) quit();
}

int32_t Connection::exportObject(IMessageSink* sink) {
  const int32_t id = hub_->exports.add({sink, shared_from_this(), Export::Role::kServerObject});
  if (!id) tellGone(sink);
  return id;
}

// ---- Receiving

void Connection::read() {
  while (route(receiveMessage(channel_, {kMaxFrameSize}))) {
    std::unique_lock guard(lock_);
    if (!progressed_.wait(guard, CZthThread::currentStopToken(), [&] { return backlogBytes_ < kBacklogLimit; })) break;
  }
  end();
}

bool Connection::route(Pack message) {
  const auto self = shared_from_this();
  switch (kindOf(message)) {
    case Kind::kReply:
      takeReply(std::move(message));
      return true;
    case Kind::kRequest: {
      const auto request = admit(std::move(message));
      std::unique_lock guard(lock_);
      // A client's request must not overtake its posts. A server's may: their handlers could be waiting for it.
      const bool behindPosts = side_ == Side::kServer && laneDone_ != laneAdded_;
      guard.unlock();
      behindPosts ? addToLane([self, request] { self->dispatch(request); }) : dispatch(request);
      return true;
    }
    case Kind::kPost:
      addToLane([self, post = admit(std::move(message))] {
        CInterfacePtr<IPack> ignoredReply;
        CInterfacePtr<IMessageSink> ignoredSink;
        self->deliver(self->findSink(*post), *post, ignoredReply.out(), ignoredSink.out());
      });
      return true;
    case Kind::kRelease:
      addToLane([self, release = admit(std::move(message))] { self->dropExport(release->number(key::kTarget)); });
      return true;
    default:
      return false;
  }
}

Connection::IncomingPtr Connection::admit(Pack message) {
  const IncomingPtr incoming(new Incoming{shared_from_this(), std::move(message)});
  if (const int32_t caller = incoming->number(key::kCaller)) incoming->sender = makeTarget(shared_from_this(), caller);
  const std::scoped_lock guard(lock_);
  backlogBytes_ += incoming->cost();
  return incoming;
}

void Connection::takeReply(Pack reply) {
  std::unique_lock guard(lock_);
  if (auto waiting = calls_.extract(reply.view().getLong(key::kSequence).value_or(0))) {
    Call& call = *waiting.mapped();
    call.reply = std::move(reply);
    call.postsBefore = laneAdded_;
    call.answered.notify_one();
    return;
  }
  guard.unlock();
  // The caller has given up, so nobody will hold the object that was made for it.
  if (const auto orphan = reply.view().getLong(key::kTarget)) releaseTarget(*orphan);
}

void Connection::dispatch(const IncomingPtr& request) {
  WorkerPool& pool = request->pack.view().has(key::kLongTask) ? hub_->longTasks : hub_->dispatchers;
  pool.submit([request] { request->connection->answer(*request, request->connection->findSink(*request)); });
}

void Connection::answer(const Incoming& request, IMessageSink* sink) {
  CInterfacePtr<IPack> body;
  CInterfacePtr<IMessageSink> newSink;
  HRESULT result = deliver(sink, request, body.out(), newSink.out());

  Pack reply = newMessage(Kind::kReply);
  if (SUCCEEDED(result) && packs::LockedBytes(body).bytes().size() > kMaxFrameSize - kBytesPerWaitingMessage) {
    result = fail(NetworkError::kMessageTooLarge);
  }
  if (SUCCEEDED(result) && !putBody(reply, body)) result = E_FAIL;
  if (FAILED(result)) {
    putFailure(reply, result);
  } else if (newSink) {
    newSink->setConnectionManager(hub_->manager());
    reply.putLong(key::kTarget, exportObject(newSink));
  }
  reply.putLong(key::kSequence, request.number(key::kSequence));
  channelControl_->waitForRoom(Clock::now() + kSlowReaderLimit);
  channel_->send(reply.bytes());
}

CInterfacePtr<IMessageSink> Connection::findSink(const Incoming& message) {
  const auto found = hub_->exports.find(message.number(key::kTarget));
  return found && found->connection.get() == this ? found->sink : nullptr;
}

HRESULT Connection::deliver(IMessageSink* sink, const Incoming& message, IPack** reply, IMessageSink** newSink) {
  const int32_t code = message.number(key::kCode);
  if (!sink) return fail(NetworkError::kObjectGone);
  if (code == kMessagePeerGone) return fail(NetworkError::kProtocolViolation);

  if (side_ == Side::kServer) uscSetCurrentUserInfo(user_);
  const ScopeGuard finish([&] {
    uscSetCurrentUserInfo(nullptr);
    hub_->noteHandled();
  });
  HRESULT result = E_FAIL;
  try {
    result = sink->handleMessage(user_, code, bodyOf(message.pack), message.sender, reply, newSink);
  } catch (const std::bad_alloc&) {
    return fail(Error::kOutOfMemory);
  } catch (const std::logic_error&) {
    // A container has refused a count or an index from the peer, which must not end the process.
    return fail(Error::kBadArgument);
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
  if (side_ == Side::kServer) uscSetCurrentUserInfo(user_);
  sink->handleMessage(user_, kMessagePeerGone, nullptr, nullptr, ignoredReply.out(), ignoredSink.out());
  uscSetCurrentUserInfo(nullptr);
  hub_->noteHandled();
}

void Connection::end() {
  channel_->close();
  {
    const std::scoped_lock guard(lock_);
    open_ = false;
    for (const auto& [sequence, call] : calls_) call->answered.notify_one();
  }
  addToLane([self = shared_from_this()] {
    for (const auto& sink : self->hub_->exports.close(self.get())) self->tellGone(sink);
  });
}

// ---- The lane

void Connection::addToLane(std::function<void()> job) {
  std::unique_lock guard(lock_);
  lane_.push_back(std::move(job));
  const bool wasIdle = laneAdded_++ == laneDone_;
  guard.unlock();
  const auto run = [self = shared_from_this()] { self->runLane(); };
  if (wasIdle && !hub_->dispatchers.submit(run)) run();
}

void Connection::runLane() {
  const ScopedValue onLane(threadRunsLane, true);
  std::unique_lock guard(lock_);
  while (!lane_.empty()) {
    auto job = std::move(lane_.front());
    lane_.pop_front();
    guard.unlock();
    job();
    job = nullptr;
    uerResetError_func();
    guard.lock();
    ++laneDone_;
    progressed_.notify_all();
  }
}

}  // namespace network
