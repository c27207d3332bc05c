/*
 * Keeps for each place a short history of what was drawn there and since when, oldest first, and
 * finds the entry that held at a given time.
 */
#include "apps/folionix/records/drawn_records.h"

#include <algorithm>

namespace {

/// Whoever scrolls changes each place many times a second.
constexpr size_t kMostRemembered = 32;

}  // namespace

void DrawnRecords::add(std::vector<Drawn>& drawn, const std::optional<tRecordRec>& record, Time now) {
  // Redrawing the same record keeps its first time, so the history is used up by changes alone.
  if (!drawn.empty() && drawn.back().record == record) return;
  if (drawn.size() == kMostRemembered) drawn.erase(drawn.begin());
  drawn.push_back({record, now});
}

void DrawnRecords::noteEnd(int32_t count, Time now) {
  // An empty entry is added instead of erasing the place, so that earlier times still find their
  // record.
  for (auto place = records_.lower_bound(count); place != records_.end(); ++place) add(place->second, {}, now);
}

std::optional<tRecordRec> DrawnRecords::find(int32_t place, Time time) const {
  const auto found = records_.find(place);
  if (found == records_.end()) return std::nullopt;
  const std::vector<Drawn>& drawn = found->second;
  // With entries since 10 and 20, time 15 finds the first and 20 the second; 5 finds the first
  // too. The history is never empty, since a place is created together with its first entry.
  const auto later = std::ranges::upper_bound(drawn, time, {}, &Drawn::since);
  return later == drawn.begin() ? later->record : std::prev(later)->record;
}

std::vector<tRecordRec> DrawnRecords::findAll(Time time) const {
  std::vector<tRecordRec> all;
  for (int32_t place = 0; const auto record = find(place, time); ++place) all.push_back(*record);
  return all;
}
