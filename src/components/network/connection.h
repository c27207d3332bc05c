// One end of a connection whose log-on has succeeded. Safe to call from any thread.
//
// One thread at a time reads, and sorts what arrives: replies wake their callers, and everything else goes to the
// connection's lanes. To spare waking another thread, a caller reads its reply itself when nobody else reads, and a
// server's reader handles a request that comes alone. Whatever fails there for want of memory or threads ends this
// connection, and no other.
#pragma once

#include "base/thread/asker_scope.h"
#include "components/network/backlog.h"
#include "components/network/hub.h"
#include "components/network/lane.h"
#include "components/network/wire.h"
#include "interfaces/network/request_group.h"
#include "interfaces/network/user_info.h"

namespace network {

enum class Side { kClient, kServer };

struct OutgoingMessage {
  int32_t target = 0;
  int32_t code = 0;
  IPack* body = nullptr;
  IMessageSink* caller = nullptr;
  bool longTask = false;
};

class Connection : public std::enable_shared_from_this<Connection> {
 public:
  /// `peerVersion` is the protocol version of the other end.
  Connection(std::shared_ptr<Hub> hub, IChannel* channel, Side side, IUserInfo* user, int32_t peerVersion = 0);
  ~Connection();

  Hub& hub() const { return *hub_; }
  IUserInfo* user() const { return user_; }
  int32_t peerVersion() const { return peerVersion_; }
  /// All addresses of this machine's own loopback count as one.
  Endpoint peer() const;
  bool isOpen() const { return open_; }
  /// Whether it has ended, and neither side had said that it would.
  bool wasCutOff() const { return !open_ && !hasQuit_; }

  /// The body of a reader thread. False when the connection has ended, and true when others read on.
  bool read();
  /// To be set before the first `read`. It is called on the thread that found the end, with its error pending.
  void whenEnded(std::function<void()> notify) { whenEnded_ = std::move(notify); }

  /// For the stand-in. False when it need not watch the connection any more: somebody reads, if need be a reader thread
  /// from now on. With `patient` that is started only when nobody has read since the last call.
  bool needsWatching(bool patient);

  HRESULT post(const OutgoingMessage& message);
  HRESULT call(const OutgoingMessage& message, Deadline deadline, IPack** reply, ITarget** newTarget);
  /// As `IRequestGroup` says.
  void callAll(int32_t target, std::span<GroupedRequest> requests, Deadline deadline);
  void releaseTarget(int32_t target);
  void quit();
  void cutOff();

  /// Makes a server object reachable; 0, with the object told so, when the connection has ended.
  int32_t exportObject(IMessageSink* sink);

  /// A client's connection ends when the last holder has left.
  void hold() { ++holders_; }
  void letGo();

 private:
  struct Call;
  using CallPtr = std::shared_ptr<Call>;
  struct Incoming;
  using IncomingPtr = std::shared_ptr<Incoming>;
  /// What a reader does after a message.
  enum class Next { kEnd, kRead, kLeave };

  HRESULT send(Pack envelope, const OutgoingMessage& message);
  /// Null when the request could not be sent.
  CallPtr beginCall(const OutgoingMessage& message, Deadline deadline);
  HRESULT finishCall(Call& call, bool expectsCallbacks, Deadline deadline, IPack** reply, ITarget** newTarget);
  bool waitForReply(Call& call, bool expectsCallbacks, Deadline deadline);
  void askForSignOfLife();
  /// Waits for the next message. A server gives up a client that is silent for long.
  void waitAndStayKnown();

  bool startReading();
  void stopReading();
  void readOn();
  /// Until the reply has come, or the deadline.
  void readReply(const Call& call, Deadline deadline);
  /// One message. `alone` takes a request that the reader is to handle itself; it may be null.
  Next receive(IncomingPtr* alone);
  Next route(Pack message, FrameShare memory, IncomingPtr* alone);
  Next takeReply(Pack reply);
  void dispatch(const IncomingPtr& request, bool here = false);
  void answer(const Incoming& request, IMessageSink* sink);
  /// Makes the peer's user the thread's until the result goes out of scope.
  auto beginHandling();
  HRESULT deliver(IMessageSink* sink, const Incoming& message, IPack** reply, IMessageSink** newSink);
  CInterfacePtr<IMessageSink> findSink(const Incoming& message);
  void dropExport(int32_t target);
  void tellGone(IMessageSink* sink);
  void end();

  /// Handles something behind all posts that have come before it.
  void addToPosts(std::function<void()> job);
  template <class Step>
  void guarded(const Step& step);

  const std::shared_ptr<Hub> hub_;
  const CInterfacePtr<IChannel> channel_;
  const CInterfacePtr<IChannel2> channelControl_;
  const Side side_;
  const CInterfacePtr<IUserInfo> user_;
  const int32_t peerVersion_;
  std::atomic<bool> open_ = true;
  /// For an answer to a request.
  const AskerScope::IsWaiting peerWaits_ = [this] { return open_ && hub_->wantsAnswers(); };
  std::atomic<bool> hasQuit_ = false;  ///< One of the two sides.
  std::atomic<int32_t> holders_ = 0;

  Backlog backlog_;
  const std::shared_ptr<Lane> posts_;
  const std::shared_ptr<Lane> requests_;
  const std::shared_ptr<Lane> longTasks_;

  std::mutex lock_;
  std::unordered_map<int32_t, CallPtr> calls_;
  int32_t lastSequence_ = 0;

  bool isRead_ = false;     ///< For good once the connection has ended.
  bool isWatched_ = false;  ///< By the stand-in.
  bool wasRead_ = false;    ///< Since the stand-in last asked.
  std::function<void()> whenEnded_;
  Deadline nextSign_;  ///< For the thread that reads.
};

}  // namespace network
