#include "apps/folionix/records/rating.h"

#include <algorithm>
#include <cstdlib>

#include "apps/folionix/records/collection_data.h"
#include "platform/gui/port.h"

namespace rating {

int32_t starsOf(const std::vector<tValueListEntry>& entries, size_t index) {
  const std::string text = entries[index].text.toUtf8();
  char* end = nullptr;
  const long number = std::strtol(text.c_str(), &end, 10);
  const bool isNumber = end != text.c_str();
  // Other programs give -1 to what is rejected.
  return static_cast<int32_t>(std::clamp<long>(isNumber ? number : static_cast<long>(index) + 1, 0, kMostStars));
}

int32_t mostStarsOf(const std::vector<tValueListEntry>& entries) {
  // An import may have added an entry behind the last.
  int32_t most = 0;
  for (size_t index = 0; index < entries.size(); ++index) most = std::max(most, starsOf(entries, index));
  return most;
}

std::optional<size_t> entryFor(const std::vector<tValueListEntry>& entries, int32_t stars) {
  std::optional<size_t> nearest;
  for (size_t index = 0; index < entries.size(); ++index) {
    const int32_t own = starsOf(entries, index);
    if (own >= stars && (!nearest || own < starsOf(entries, *nearest))) nearest = index;
  }
  return nearest;
}

void drawStars(gui::Port& port, const gui::Rect& area, int32_t stars, int32_t mostStars, const StarLook& look) {
  const gui::PortStateGuard state(port);
  port.state().textBackground = gui::TextBackground::kTransparent;
  port.state().font = gui::Font({.pixelSize = look.width});
  for (int32_t star = 0; star < mostStars; ++star) {
    port.state().textColor = star < stars ? look.filled : look.empty;
    port.drawText(gui::Rect::at({area.left + star * look.width, area.top}, {look.width, area.height()}), u"\u2605",
                  {.alignment = gui::Alignment::kCenter, .singleLine = true, .centerVertically = true});
  }
}

}  // namespace rating
