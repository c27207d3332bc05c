// What the connections of one running connection manager share. Safe to call from any thread.
#pragma once

#include <atomic>
#include <condition_variable>
#include <map>

#include "components/network/export_table.h"
#include "components/network/idle_source.h"
#include "components/network/lobby.h"
#include "components/network/log_on_turns.h"
#include "components/network/server_key.h"
#include "components/network/stand_in.h"
#include "components/network/transport.h"
#include "components/network/worker_pool.h"

namespace network {

class Hub {
 public:
  /// `findManager` answers null once the manager is going, and is not called after `stop`.
  Hub(int32_t version, std::function<CInterfacePtr<IUnknown>()> findManager)
      : protocolVersion(version), findManager_(std::move(findManager)) {}

  bool running() const { return running_; }
  CInterfacePtr<IUnknown> manager();

  void setServerObject(const CLSID& serverClass, CInterfacePtr<IMessageSink> sink);
  CInterfacePtr<IMessageSink> serverObject(const CLSID& serverClass);

  /// Answers whether others read on from the channel; else it is closed.
  using Reader = std::function<bool()>;

  /// Who has logged on to a server.
  struct Account {
    CXString key;
    bool isAdministrator = false;
  };

  /// To be called before the first client comes: takes no more than the files that the process may have open allow.
  void limitClients();

  /// Gives the channel of a client's own connection a reader thread. False when there are too many.
  bool startReading(const CInterfacePtr<IChannel>& channel, Reader read);
  /// The same for a client that has not logged on: it waits in the lobby, and does not count until `admit`.
  bool startGreeting(const CInterfacePtr<IChannel>& channel, Reader greet);
  /// False when there are too many, or so many of this user that others could not come.
  bool admit(IChannel* channel, const Account& account);
  /// Closes the channels that administrators have logged on.
  void endAdministrators();
  /// Gives a channel another reader thread. After `stop`, when the channel has been closed, the calling thread finds
  /// that out.
  void readOn(const CInterfacePtr<IChannel>& channel, Reader read);

  /// Called around the handling of each message.
  void noteHandling();
  void noteHandled();
  /// The share of the time since the last call in which any message was being handled.
  double takeActivity();
  /// Whether a message has been handled since the last call, waiting at most that long for one.
  bool waitForHandled(std::chrono::milliseconds timeout);

  /// From now on nobody waits for the answers of requests, and those that notice end early.
  void giveUpRequests() { wantsAnswers_ = false; }
  bool wantsAnswers() const { return wantsAnswers_; }

  /// Gives queued frames until the deadline to leave.
  void stop(Deadline deadline);

  const int32_t protocolVersion;
  /// What the server proves itself with. Set before the first client comes.
  std::shared_ptr<const ServerKey> serverKey;
  /// Hears of each message. Set before the first one comes.
  std::shared_ptr<IdleSource> idle;
  ExportTable exports;
  LogOnTurns logOnTurns;
  std::atomic<int64_t> requestsSent = 0;
  WorkerPool dispatchers{"Network dispatch", kDispatchThreads};
  StandIn standIn;

 private:
  /// Enough for more than a hundred connections that do all they may.
  static constexpr size_t kDispatchThreads = 2048;
  static constexpr size_t kMaxChannels = 2000;
  /// Of these places, one in so many is for an administrator.
  static constexpr size_t kPlacesPerAdministrator = 40;
  /// Open catalogs, and the files that clients read.
  static constexpr size_t kOtherFiles = 1500;

  void forget(const CInterfacePtr<IChannel>& channel);
  std::function<void()> readingJob(const CInterfacePtr<IChannel>& channel, Reader read);
  bool startThread(const CInterfacePtr<IChannel>& channel, Reader read);
  void bookTime();

  std::atomic<bool> running_ = true;
  std::atomic<bool> wantsAnswers_ = true;
  /// A connection can have one thread that reads, and one that has left the reading for a request.
  WorkerPool readers_{"Network reader", 2 * kMaxChannels + Lobby::kCapacity};
  Lobby lobby_;

  std::mutex lock_;
  std::condition_variable changed_;
  std::function<CInterfacePtr<IUnknown>()> findManager_;
  std::map<CLSID, CInterfacePtr<IMessageSink>> serverObjects_;
  size_t maxChannels_ = kMaxChannels;
  std::map<IChannel*, Account> channels_;  ///< Each is kept alive by its reader.
  bool handled_ = false;

  int32_t beingHandled_ = 0;
  Clock::time_point booked_ = Clock::now();
  Clock::duration busyTime_{};
  Clock::duration wholeTime_{};
};

}  // namespace network
