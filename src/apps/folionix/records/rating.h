// What the entries of a list of ratings stand for, and how stars look. Main thread only.
#pragma once

#include <optional>
#include <vector>

#include "platform/gui/types.h"

struct tValueListEntry;

namespace gui {
class Port;
}

namespace rating {

inline constexpr int32_t kMostStars = 50;
inline constexpr gui::Color kStarColor{0xF5, 0xA6, 0x0A};

/// The number in the entry's text or, when that is none, its place in the list.
int32_t starsOf(const std::vector<tValueListEntry>& entries, size_t index);
/// 0 for an empty list.
int32_t mostStarsOf(const std::vector<tValueListEntry>& entries);
/// The one with so many stars, or else with the fewest of those that have more, wherever it stands in the list.
std::optional<size_t> entryFor(const std::vector<tValueListEntry>& entries, int32_t stars);

struct StarLook {
  int32_t width = 0;
  gui::Color filled = kStarColor;
  gui::Color empty;
};

/// Side by side from the left of `area`, in the middle of its height.
void drawStars(gui::Port& port, const gui::Rect& area, int32_t stars, int32_t mostStars, const StarLook& look);

}  // namespace rating
