/*
 * Links the limits of a thread through current_, so that a search nested in a client's search
 * keeps the outer end instead of starting its own time.
 */
#include "engine/query/search_limit.h"

#include "engine/storage/giving_way.h"
#include "engine/storage/io/guarded.h"

using std::chrono::steady_clock;
using storage::Fault;

namespace query {
namespace {

constexpr Fault kTookTooLong{8071};

}  // namespace

thread_local const SearchLimit* SearchLimit::current_ = nullptr;

SearchLimit::SearchLimit(steady_clock::duration mostTime)
    : outer_(current_),
      isWaiting_(AskerScope::current()),
      end_(outer_ && outer_->isWaiting_ ? outer_->end_ : steady_clock::now() + mostTime) {
  current_ = this;
}

SearchLimit::~SearchLimit() { current_ = outer_; }

void SearchLimit::check() {
  storage::GivingWay::toWriters();
  // Writers have had their turn by now, even when no limit applies.
  if (!current_ || !current_->isWaiting_) return;
  storage::require((*current_->isWaiting_)(), Fault::kInterrupted);
  storage::require(steady_clock::now() < current_->end_, kTookTooLong);
}

}  // namespace query
