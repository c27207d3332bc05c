// Calls idle listeners a few times a second, and once a second after a second without messages. It does not own them:
// once `remove` has returned, the listener is not being called, other than by the caller itself. Safe to call from any
// thread.
#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "base/thread/thread.h"
#include "interfaces/notify/update_source.h"

namespace network {

class IdleSource final : private CZthThread {
 public:
  IdleSource() : CZthThread("Network idle") {}
  ~IdleSource() override { stop(); }

  /// The thread sleeps while there is no listener.
  using CZthThread::start;
  using CZthThread::stop;

  void add(INotifyIdle* listener);
  void remove(IUnknown* listener);

  /// One round on the calling thread, unless one is under way. True when a listener has more to do.
  bool notifyAll();

  /// Said for each message.
  void noteActivity();

 private:
  void run() override;
  /// Until the next round is due.
  void pause();

  std::mutex lock_;
  std::condition_variable_any changed_;
  std::vector<INotifyIdle*> listeners_;
  INotifyIdle* beingCalled_ = nullptr;
  std::thread::id caller_;
  int32_t quietRounds_ = 0;
  std::atomic<bool> active_ = false;
  std::atomic<bool> resting_ = false;
};

}  // namespace network
