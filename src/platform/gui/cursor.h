// Mouse cursors, by the numbers that the program's modules use for them. Main thread only.
#pragma once

#include <cstdint>
#include <optional>

namespace gui {

enum class Cursor : uint32_t {
  kSplit = 901,
  kHand = 902,
  kArrow = 32512,
  kIBeam = 32513,
  kWait = 32514,
  kCross = 32515,
  kUpArrow = 32516,
  kSizeFallingDiagonal = 32642,
  kSizeRisingDiagonal = 32643,
  kSizeHorizontal = 32644,
  kSizeVertical = 32645,
  kSizeAll = 32646,
  kForbidden = 32648,
  kPointingHand = 32649,
  kBusy = 32650,
  kHelp = 32651,
};

std::optional<Cursor> cursorWithNumber(uint32_t number);

/// Shows `cursor` over the whole program until another is shown or the mouse enters another widget,
/// and answers the one it replaced. Does nothing off the main thread or without a user interface.
Cursor showCursor(Cursor cursor);
Cursor shownCursor();

}  // namespace gui
