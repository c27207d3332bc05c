/*
 * Builds a re-entrant read-write lock from one mutex, one condition variable and counts that the
 * mutex guards. Threads wait until the counts let them in, so whoever changes a count that others
 * wait for must notify them. `writersGone_` tells waiting readers that a writer has left since
 * they came, which gives them their turn before the next writer.
 */
#include "base/thread/locks.h"

#include <algorithm>
#include <utility>

bool CZthReadWriteLock::mayRead(std::thread::id thread) const {
  if (writeDepth_ > 0) return writer_ == thread;
  // A thread that already reads must get in even while a writer waits, since that writer waits for
  // it in turn.
  return waitingWriters_ == 0 || holders_ > 0 || std::ranges::find(readers_, thread) != readers_.end();
}

bool CZthReadWriteLock::mayWrite(std::thread::id thread) const {
  if (writeDepth_ > 0) return writer_ == thread;
  // Read locks of the thread itself don't count, which lets a reader become the writer.
  return admittedReaders_ == 0 && holders_ == 0 && waitingHolders_ == 0 &&
         std::ranges::all_of(readers_, [&](std::thread::id reader) { return reader == thread; });
}

void CZthReadWriteLock::waitToRead(std::unique_lock<std::mutex>& guard) {
  if (mayRead(std::this_thread::get_id())) return;
  const uint64_t writersBefore = writersGone_;
  const auto isAdmitted = [&] { return writersGone_ != writersBefore; };
  ++waitingReaders_;
  changed_.wait(guard, [&] { return writeDepth_ == 0 && (isAdmitted() || waitingWriters_ == 0 || holders_ > 0); });
  // `writeunlock` has moved admitted readers to the other count, so each leaves the one it is in
  // now.
  --(isAdmitted() ? admittedReaders_ : waitingReaders_);
}

void CZthReadWriteLock::readlock() {
  std::unique_lock guard(mutex_);
  waitToRead(guard);
  readers_.push_back(std::this_thread::get_id());
}

void CZthReadWriteLock::letWriterIn(int32_t depth) {
  const std::thread::id self = std::this_thread::get_id();
  std::unique_lock guard(mutex_);
  if (waitingWriters_ == 0 || writeDepth_ > 0 || std::ranges::count(readers_, self) != depth) return;
  // Without its entries the thread is a new reader to `waitToRead`, and so queues behind the
  // writer.
  std::erase(readers_, self);
  changed_.notify_all();
  waitToRead(guard);
  readers_.insert(readers_.end(), depth, self);
}

bool CZthReadWriteLock::tryReadlock() {
  const std::thread::id self = std::this_thread::get_id();
  const std::scoped_lock guard(mutex_);
  if (!mayRead(self)) return false;
  readers_.push_back(self);
  return true;
}

void CZthReadWriteLock::readunlock() {
  const std::scoped_lock guard(mutex_);
  const auto own = std::ranges::find(readers_, std::this_thread::get_id());
  if (own == readers_.end()) return;
  readers_.erase(own);
  // Readers and holders never wait for a reader to leave, only writers do.
  if (waitingWriters_ > 0) changed_.notify_all();
}

void CZthReadWriteLock::writelock() {
  const std::thread::id self = std::this_thread::get_id();
  std::unique_lock guard(mutex_);
  ++waitingWriters_;
  changed_.wait(guard, [&] { return mayWrite(self); });
  --waitingWriters_;
  writer_ = self;
  ++writeDepth_;
}

void CZthReadWriteLock::writeunlock() {
  const std::scoped_lock guard(mutex_);
  if (writeDepth_ == 0 || --writeDepth_ > 0) return;
  ++writersGone_;
  // With two readers waiting, this count becomes 2 and keeps writers out until both have woken and
  // taken their read locks.
  admittedReaders_ += std::exchange(waitingReaders_, 0);
  changed_.notify_all();
}

bool CZthReadWriteLock::holdWriters(std::chrono::milliseconds patience) {
  const std::thread::id self = std::this_thread::get_id();
  std::unique_lock guard(mutex_);
  ++waitingHolders_;
  const bool held = changed_.wait_for(guard, patience, [&] { return writeDepth_ == 0 || writer_ == self; });
  --waitingHolders_;
  if (held) ++holders_;
  // Needed either way: success lets in readers that a waiting writer held back, and giving up may
  // free the way for that writer.
  changed_.notify_all();
  return held;
}

void CZthReadWriteLock::releaseWriters() {
  const std::scoped_lock guard(mutex_);
  --holders_;
  changed_.notify_all();
}
