// A window over the whole screen that shows a movie's frames, as large as they fit. Main thread only.
#pragma once

#include <functional>

#include "platform/gui/image.h"
#include "platform/gui/widget.h"
#include "platform/gui/window_shell.h"

class MovieScreen final : private gui::MessageHandler {
 public:
  /// Called for each key. A click counts as the space bar, and closing the window as Escape.
  using KeyHandler = std::function<void(uint16_t key, bool isCharacter)>;

  /// `frame` must outlive the window. `onKey` may destroy it.
  MovieScreen(const gui::Image& frame, gui::Size movieSize, gui::Color background, KeyHandler onKey);

  gui::Rect PictureRect() const;
  void Refresh() { content_.invalidate(PictureRect(), false); }

 private:
  gui::Result handleMessage(const gui::Message& message) override;

  const gui::Image& frame_;
  const gui::Size movieSize_;
  const gui::Color background_;
  const KeyHandler onKey_;
  gui::Widget content_{nullptr};
  const std::unique_ptr<gui::WindowShell> shell_;
};
