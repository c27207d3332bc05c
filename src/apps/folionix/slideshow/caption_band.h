// The strip below the pictures of a slide show, with one caption at a time. Main thread only.
#pragma once

#include "apps/folionix/slideshow/slide_show_prefs.h"
#include "platform/gui/font.h"
#include "platform/gui/image.h"

namespace gui {
class Port;
}

namespace slideshow {

/// The number under which a family is kept in the settings. It follows from the name alone, so it outlasts the
/// installing of other fonts.
int16_t fontNumberOf(std::u16string_view family);

class CaptionBand {
 public:
  static int32_t heightFor(const Settings& settings);

  CaptionBand(const Settings& settings, const gui::Rect& bounds);

  void setText(const CXString& text);
  /// Where the text lies so many seconds into its time, from its place of rest.
  gui::Point offsetAt(double seconds, double length) const;
  void draw(gui::Port& port, gui::Point offset) const;

 private:
  bool has(uint32_t flags) const { return (settings_.captionFlags & flags) == flags; }
  gui::TextFormat format() const;
  gui::Font fontFor(const CXString& text) const;
  void stamp(const CXString& text, const gui::Font& font, gui::Point shift, gui::Color color);

  const Settings settings_;
  const gui::Rect bounds_;
  const gui::FontDescription font_;
  /// The text is set in this size, and then squeezed or stretched to the bounds.
  const gui::Size setSize_;
  gui::Image text_;
};

}  // namespace slideshow
