// The work of a thread that calls Java for the program: one action after the other, in the order in which they came.
// Safe to use from any thread.
#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>

#include "base/thread/thread_action.h"

class JavaActions {
 public:
  ~JavaActions() { close(); }

  /// For an action that nobody waits for. False, and it is deleted, when the queue has been closed.
  bool post(std::unique_ptr<CThreadAction> action);

  /// Runs the actions on the calling thread. After `finish` it returns as soon as none is left.
  void run();
  void finish();

  /// Refuses actions from now on, and deletes those that have not begun.
  void close();

 private:
  CThreadAction* waitForNext();

  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<CThreadAction*> actions_;
  bool finishing_ = false;
  bool closed_ = false;
};

/// Events for Java objects wait here. Whoever runs Java runs it: the host of extensions, or the Java program's system.
JavaActions& javaEvents();
