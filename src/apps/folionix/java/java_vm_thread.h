// The thread that starts the Java VM and its extensions, tells them what happens in the program, and stops them. Calls
// of plug-ins have a thread of their own, so that a long one does not hold up the events.
//
// An extension may hang. Then the program goes on without it, and `Stop` fails: the object must never be destroyed.
#pragma once

#include <atomic>
#include <chrono>
#include <memory>
#include <mutex>
#include <set>

#include "apps/folionix/java/call_plx.h"
#include "base/java/java_actions.h"
#include "base/java/java_event.h"
#include "base/java/vm_config.h"
#include "base/text/cxstring.h"
#include "base/thread/event.h"
#include "base/thread/thread.h"

class CJavaVM final : private CZthThread {
 public:
  explicit CJavaVM(JavaVMConfig config);

  using CZthThread::start;
  /// Over, whether or not extensions run now.
  bool IsStartupDone() const;

  /// These are for any thread. An action that is refused is deleted.
  bool PostAction(std::unique_ptr<CThreadAction> action) { return actions_.post(std::move(action)); }
  /// Also waits until the work is done, but no longer than that. Does nothing while Java cannot listen.
  template <class Work>
  void PostAndWait(Work work, std::chrono::milliseconds patience) {
    if (!IsServing()) return;
    const auto done = std::make_shared<CZthEvent>(CZthEvent::Reset::kManual);
    // Called when the work has been done, and also when it is thrown away.
    std::shared_ptr<void> end(nullptr, [done](void*) { done->set(); });
    PostAction(newJavaEvent([work = std::move(work), end = std::move(end)] { work(); }));
    done->wait(static_cast<uint32_t>(patience.count()));
  }
  /// Whether there is a thread that hears of events.
  bool IsServing() const { return serving_ && !HasFailed(); }

  CCallPLXThread& GetCalls() { return calls_; }
  bool HasPLX(const CXString& plugInClass) const;

  /// Main thread only. Meanwhile it runs the actions that extensions wait for. False when a thread has not ended within
  /// the time.
  bool Stop(std::chrono::milliseconds patience);

 private:
  void run() override;
  bool CreateVM();
  bool StartExtensions();
  bool HasFailed() const;

  JavaVMConfig config_;
  /// Shared with the listeners that natives register.
  JavaActions& actions_ = javaEvents();
  CCallPLXThread calls_;
  std::atomic<bool> startupDone_ = false;
  std::atomic<bool> serving_ = false;
  mutable std::mutex lock_;
  std::set<CXString> plugIns_;  ///< Guarded by the lock.
};
