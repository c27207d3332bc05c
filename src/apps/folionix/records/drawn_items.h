// What a list or a tree has drawn at each place. It knows this for some time past, since a press of the mouse may have
// waited for a busy program while the rows changed.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <map>
#include <optional>
#include <vector>

/// `Item` is what names one, wherever it moves.
template <class Item>
class DrawnItems {
 public:
  using Time = std::chrono::steady_clock::time_point;

  void note(int32_t place, const Item& item, Time now) { add(items_[place], item, now); }
  /// Behind so many places nothing is drawn.
  void noteEnd(int32_t count, Time now) {
    for (auto place = items_.lower_bound(count); place != items_.end(); ++place) add(place->second, {}, now);
  }
  /// When the places are no longer where they were.
  void clear() { items_.clear(); }

  std::optional<Item> find(int32_t place) const { return find(place, Time::max()); }
  /// Null where nothing was drawn. Where it has been drawn only since, that is what it was aimed at.
  std::optional<Item> find(int32_t place, Time time) const {
    const auto found = items_.find(place);
    if (found == items_.end()) return std::nullopt;
    const std::vector<Drawn>& drawn = found->second;
    const auto later = std::ranges::upper_bound(drawn, time, {}, &Drawn::since);
    return later == drawn.begin() ? later->item : std::prev(later)->item;
  }
  /// From the first place on, without gaps.
  std::vector<Item> findAll(Time time) const {
    std::vector<Item> all;
    for (int32_t place = 0; const auto item = find(place, time); ++place) all.push_back(*item);
    return all;
  }

 private:
  /// Whoever scrolls changes each place many times a second.
  static constexpr size_t kMostRemembered = 32;

  struct Drawn {
    std::optional<Item> item;
    Time since;
  };

  static void add(std::vector<Drawn>& drawn, const std::optional<Item>& item, Time now) {
    if (!drawn.empty() && drawn.back().item == item) return;
    if (drawn.size() == kMostRemembered) drawn.erase(drawn.begin());
    drawn.push_back({item, now});
  }

  std::map<int32_t, std::vector<Drawn>> items_;
};
