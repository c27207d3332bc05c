/*
 * Checks the stripping of labels, the colours of frames, and the saving and restoring of window
 * positions. The label cases need no window, while the other tests use the GUI fixture.
 */
#include "framework/graphics/canvas.h"
#include "platform/gui/port.h"
#include "platform/gui/screen.h"
#include "tests/support/gui.h"
#include "ui/helpers/drawing.h"
#include "ui/helpers/labels.h"
#include "ui/helpers/windows.h"

namespace {

TEST(Labels, LoseTheirMarks) {
  const struct {
    void (*strip)(CXString&);
    CXString label;
    CXString expected;
  } cases[] = {
      {[](CXString& label) { StripUIString(label, true); }, "Save &As...\tCtrl+S", "Save As"},
      {[](CXString& label) { StripUIString(label, false); }, "A && B...\tCtrl+S", "A  B..."},
      {RemoveFirstAmpersandPrefix, "Fish && &Chips", "Fish && Chips"},
      {StripBracketShortcutUIString, "Open (&O)", "Open "},
      {StripBracketShortcutUIString, "Open (&O", "Open (&O"},
  };
  // Each case is copied, because strip changes the label in place and the table is const.
  for (auto [strip, label, expected] : cases) {
    strip(label);
    EXPECT_EQ(label, expected);
  }
}

using Helpers = GuiTest;

TEST_F(Helpers, AFrameStandsOutFromItsBackground) {
  // White has brightness 255, above 225, so its light edge is 255 - 30 = 225 and its dark one 255
  // / 2 = 127. Black gives (0 + 255) / 2 = 127 and 0 + 80 = 80.
  for (const auto& [background, light, dark] : {std::tuple{gui::kWhite, 225, 127}, {gui::kBlack, 127, 80}}) {
    gui::Image image({20, 20}, background);
    gui::Port port(image);
    ZT_Canvas canvas(&port);
    canvas.SetBackgroundColor(background);
    Draw3DFrame(&canvas, {5, 5, 15, 15}, true);
    // The left line lies one pixel outside the rectangle, at 5 - 1 = 4.
    EXPECT_EQ(image.pixel({4, 10}).red, light);
    EXPECT_EQ(image.pixel({15, 10}).red, dark);
  }
}

TEST_F(Helpers, ASavedPositionComesBackOnTheScreen) {
  ZT_Window* window = openWindow("Placed");
  // A horizontal position too far right resets both coordinates to 100, whereas one that is just
  // too low is moved up.
  const std::pair<ZT_Point, ZT_Point> cases[] = {
      {{30, 40}, {30, 40}}, {{9000, 9000}, {100, 100}}, {{200, 9000}, {200, gui::virtualScreenSize().height - 100}}};
  for (const auto& [saved, restored] : cases) {
    window->DoMoveTo(saved);
    SaveWindowPosition(window, "Test");
    window->DoMoveTo({1, 1});
    RestoreWindowPosition(window, "Test");
    EXPECT_EQ(window->GetWindowLocation(), restored);
  }
}

}  // namespace
