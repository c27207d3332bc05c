/*
 * Lets a thread that reads for long hand its access to waiting writers between portions. Living
 * scopes form a chain for each thread, from current_ outwards. Once a writer waits and 5 ms of
 * reading have passed, toWriters() prepares the whole chain, lets go of the innermost scope's
 * accesses, and then asks each scope whether its work can go on.
 */
#include "engine/storage/giving_way.h"

#include "engine/storage/container_interfaces.h"
#include "engine/storage/io/guarded.h"

namespace storage {
namespace {

/// Long enough for reading to go on beside somebody who writes all the time.
constexpr std::chrono::milliseconds kPortion{5};

}  // namespace

thread_local GivingWay* GivingWay::current_ = nullptr;

// Accesses add up only for the same file: 1 here and 2 outside make 3 to let go.
GivingWay::GivingWay(IPhysicalFile* file, int32_t accesses, std::function<bool()> isReady,
                     std::function<void()> prepare)
    : outer_(current_),
      file_(file),
      accesses_(accesses + (outer_ && outer_->file_ == file_ ? outer_->accesses_ : 0)),
      isReady_(std::move(isReady)),
      prepare_(std::move(prepare)),
      readsSince_(outer_ ? outer_->readsSince_ : Clock::now()) {
  current_ = this;
}

GivingWay::~GivingWay() {
  // Otherwise the outer scope would count time from before the last writer was let in.
  if (outer_) outer_->readsSince_ = readsSince_;
  current_ = outer_;
}

bool GivingWay::isDue() {
  return current_ && current_->file_->isWriterWaiting() && Clock::now() - current_->readsSince_ >= kPortion;
}

void GivingWay::toWriters() {
  if (!isDue()) return;
  GivingWay* const self = current_;
  for (GivingWay* scope = self; scope; scope = scope->outer_) {
    // Emptied before the call, so that it runs once.
    if (const auto prepare = std::exchange(scope->prepare_, {})) prepare();
  }
  check(self->file_->letWriterIn(self->accesses_));
  self->readsSince_ = Clock::now();
  for (const GivingWay* scope = self; scope; scope = scope->outer_) {
    require(!scope->isReady_ || scope->isReady_(), Fault::kInterrupted);
  }
}

}  // namespace storage
