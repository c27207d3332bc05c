// What the connections of one running connection manager share. Safe to call from any thread.
#pragma once

#include <atomic>
#include <condition_variable>
#include <map>
#include <set>

#include "components/network/export_table.h"
#include "components/network/lobby.h"
#include "components/network/log_on_turns.h"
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

  /// Gives a channel a reader thread, and closes the channel when `read` returns. False when there are too many.
  bool startReading(const CInterfacePtr<IChannel>& channel, std::function<void()> read);
  /// The same for a client that has not logged on: it waits in the lobby, and does not count until `admit`.
  bool startGreeting(const CInterfacePtr<IChannel>& channel, std::function<void()> greet);
  bool admit(IChannel* channel);

  void noteHandled();
  /// Whether a message has been handled since the last call, waiting at most that long for one.
  bool waitForHandled(std::chrono::milliseconds timeout);

  /// Gives queued frames until the deadline to leave.
  void stop(Deadline deadline);

  const int32_t protocolVersion;
  ExportTable exports;
  LogOnTurns logOnTurns;
  WorkerPool dispatchers{"Network dispatch", kDispatchThreads};

 private:
  /// Enough for more than a hundred connections that do all they may.
  static constexpr size_t kDispatchThreads = 2048;
  static constexpr size_t kMaxChannels = 2000;

  bool startThread(const CInterfacePtr<IChannel>& channel, std::function<void()> read);

  std::atomic<bool> running_ = true;
  WorkerPool readers_{"Network reader", kMaxChannels + Lobby::kCapacity};
  Lobby lobby_;

  std::mutex lock_;
  std::condition_variable changed_;
  std::function<CInterfacePtr<IUnknown>()> findManager_;
  std::map<CLSID, CInterfacePtr<IMessageSink>> serverObjects_;
  std::set<IChannel*> channels_;  ///< Each is kept alive by its reader.
  bool handled_ = false;
};

}  // namespace network
