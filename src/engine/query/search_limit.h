// Ends a client's search that nobody waits for any more, or that takes too long. Searches of the program itself have no
// limit, but they too let writers in that wait.
#pragma once

#include <chrono>

#include "base/thread/asker_scope.h"

namespace query {

/// One search, with those that its conditions need. They share its time.
class [[nodiscard]] SearchLimit {
 public:
  explicit SearchLimit(std::chrono::steady_clock::duration mostTime = std::chrono::minutes(1));
  SearchLimit(const SearchLimit&) = delete;
  SearchLimit& operator=(const SearchLimit&) = delete;
  ~SearchLimit();

  /// To be called between two conditions, and between two records that are read, but not while positions in an index
  /// are at hand: others may write meanwhile. Throws when the search is to end.
  static void check();

 private:
  static thread_local const SearchLimit* current_;

  const SearchLimit* const outer_;
  const AskerScope::IsWaiting* const isWaiting_;
  const std::chrono::steady_clock::time_point end_;
};

}  // namespace query
