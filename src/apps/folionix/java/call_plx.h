// The thread on which plug-ins answer commands, one after the other.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "base/java/java_actions.h"
#include "base/text/cxstring.h"
#include "base/thread/thread.h"

class CCallPLXThread final : private CZthThread {
 public:
  CCallPLXThread() : CZthThread("Java calls") {}

  using CZthThread::join;
  using CZthThread::start;

  /// Waits for the answer. When the plug-in fails, `errorText` says why. False when there is nobody to answer, or no
  /// longer. On the main thread the user can go on working meanwhile. From any thread.
  bool CallPLX(const CXString& plugInClass, const CXString& command, CXString* result, CXString* errorText);
  /// Nobody waits any longer for the commands that have been given.
  void ReleaseCallers();

  /// The thread ends after the commands that it has.
  void RequestStop() { actions_.finish(); }
  /// Refuses commands from now on.
  void Close();

 private:
  class Call;

  void run() override { actions_.run(); }

  JavaActions actions_;
  std::mutex lock_;
  std::vector<std::shared_ptr<Call>> waiting_;  ///< Guarded by the lock.
};
