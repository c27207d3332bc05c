// Slows down whoever guesses passwords: the log-ons of one name from one address are checked one after the other, and
// whoever is refused has to wait before the next is. Nobody else waits. Safe to call from any thread.
#pragma once

#include <condition_variable>
#include <mutex>
#include <set>

#include "base/text/cxstring.h"
#include "components/network/transport.h"

namespace network {

class LogOnTurns {
 public:
  /// The exclusive right to try a name from an address, until it is destroyed.
  class Turn {
   public:
    Turn(Turn&& other) noexcept : turns_(std::exchange(other.turns_, nullptr)), who_(std::move(other.who_)) {}
    Turn& operator=(Turn&&) = delete;
    ~Turn();

    explicit operator bool() const { return turns_ != nullptr; }
    /// Returns early when the server stops.
    void delayRefusal() const;

   private:
    friend class LogOnTurns;
    using Who = std::pair<HostAddress, std::u16string>;

    Turn(LogOnTurns* turns, Who who) : turns_(turns), who_(std::move(who)) {}

    LogOnTurns* turns_;
    Who who_;
  };

  /// Empty when the server stops, or the deadline has passed first.
  Turn take(HostAddress address, const CXString& name, Deadline deadline);
  void stop();

 private:
  std::mutex lock_;
  std::condition_variable changed_;
  std::set<Turn::Who> taken_;
  bool stopped_ = false;
};

}  // namespace network
