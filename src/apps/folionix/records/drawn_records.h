// What a list of records has drawn at each place. It knows this for some time past, since a press of the mouse may have
// waited for a busy program while the list changed.
#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"

class DrawnRecords {
 public:
  using Time = std::chrono::steady_clock::time_point;

  void note(int32_t place, const tRecordRec& record, Time now) { add(records_[place], record, now); }
  /// Behind so many places nothing is drawn.
  void noteEnd(int32_t count, Time now);
  /// When the places are no longer where they were.
  void clear() { records_.clear(); }

  std::optional<tRecordRec> find(int32_t place) const { return find(place, Time::max()); }
  /// Null where nothing was drawn. Where it has been drawn only since, that is what it was aimed at.
  std::optional<tRecordRec> find(int32_t place, Time time) const;
  /// From the first place on, without gaps.
  std::vector<tRecordRec> findAll(Time time) const;

 private:
  struct Drawn {
    std::optional<tRecordRec> record;
    Time since;
  };

  static void add(std::vector<Drawn>& drawn, const std::optional<tRecordRec>& record, Time now);

  std::map<int32_t, std::vector<Drawn>> records_;
};
