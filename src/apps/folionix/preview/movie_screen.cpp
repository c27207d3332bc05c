/*
 * Covers the screen with a frameless window, paints the owner's current frame into it, and hands
 * keys, clicks and closing to one callback. It keeps no copy of the frame, so the owner changes
 * its image and then calls Refresh. The callback may destroy the window in the middle of a
 * message.
 */
#include "apps/folionix/preview/movie_screen.h"

#include "apps/folionix/preview/movie_zoom.h"
#include "framework/windows/mdi_main_window.h"
#include "platform/gui/full_screen.h"
#include "platform/gui/port.h"

namespace {

gui::WindowShell* mainShell() {
  const ZT_MDIMainWindow* main = ZT_MDIMainWindow::Instance();
  return main ? main->GetShell() : nullptr;
}

}  // namespace

// Sides of at least 1 keep zero out of the ratios in PictureRect. The widget is declared before
// the shell, so it exists when the shell is made and outlives it.
MovieScreen::MovieScreen(const gui::Image& frame, gui::Size movieSize, gui::Color background, KeyHandler onKey)
    : frame_(frame),
      movieSize_{std::max(movieSize.width, 1), std::max(movieSize.height, 1)},
      background_(background),
      onKey_(std::move(onKey)),
      // It stays above the main window, but below the dialogs, which take its keys.
      shell_(gui::WindowShell::makeTopLevel(content_, {.role = gui::WindowRole::kFrameless}, mainShell())) {
  content_.setHandler(this);
  shell_->setTitle(u"SlideShow");
  gui::coverScreen(*shell_);
  shell_->setVisible(true);
  shell_->activate();
  content_.setFocus();
}

// The smaller of the two ratios wins: 640 by 480 on a screen of 1920 by 1080 is scaled by 1080/480
// to 1440 by 1080, with 240 free at the left and right.
gui::Rect MovieScreen::PictureRect() const {
  const gui::Size room = content_.size();
  const MovieZoom zoom = std::min(MovieZoom{room.width, movieSize_.width}, MovieZoom{room.height, movieSize_.height});
  const gui::Size size = zoom.scaled(movieSize_);
  return gui::Rect::at({(room.width - size.width) / 2, (room.height - size.height) / 2}, size);
}

gui::Result MovieScreen::handleMessage(const gui::Message& message) {
  // Captures a copy of the handler, because the call may destroy this object and onKey_ with it.
  // Nothing after the call may touch a member.
  const auto press = [onKey = onKey_](uint16_t key, bool isCharacter) {
    onKey(key, isCharacter);
    return 0;
  };
  switch (message.code) {
    case gui::MessageCode::kPaint:
      // Refresh asks for no erasing, so a new frame is drawn straight over the last one without a
      // flash of background.
      if (message.erase) content_.port().fill(message.area, {background_});
      content_.port().drawImage(frame_, frame_.bounds(), PictureRect());
      return 0;
    case gui::MessageCode::kKeyDown:
      // A key that types something comes again as a character.
      return message.isCharacter ? gui::Widget::passOn(message) : press(message.key, false);
    case gui::MessageCode::kChar:
      return message.isCharacter ? press(message.key, true) : 0;
    case gui::MessageCode::kLeftButtonDown:
      return press(gui::kKeySpace, true);
    case gui::MessageCode::kClose:
      return press(gui::kKeyEscape, false);
    default:
      return gui::kNotHandled;
  }
}
