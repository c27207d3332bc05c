// Colours that the self-drawn panes take from the desktop's theme. Any thread.
#pragma once

#include "framework/graphics/rgb_color.h"
#include "platform/gui/system_colors.h"

/// A chosen colour, or a role whose colour the theme gives whenever it is asked for. A pane that keeps one of these
/// follows a desktop that turns dark.
class ThemedColor {
 public:
  constexpr ThemedColor(gui::SystemColor role) : role_(role), isRole_(true) {}
  constexpr ThemedColor(ZT_RGBColor color) : color_(color) {}
  constexpr ThemedColor(gui::Color color) : color_(color) {}
  /// For stored colours, in which the usual one stands for the theme's.
  static constexpr ThemedColor stored(gui::Color color, gui::Color usual, gui::SystemColor role) {
    return color == usual ? ThemedColor(role) : ThemedColor(color);
  }

  bool followsTheme() const { return isRole_; }
  ZT_RGBColor get() const { return isRole_ ? ZT_RGBColor(gui::systemColor(role_)) : color_; }
  operator gui::Color() const { return get(); }
  constexpr bool operator==(const ThemedColor&) const = default;

 private:
  ZT_RGBColor color_;
  gui::SystemColor role_{};
  bool isRole_ = false;
};

namespace theme {

/// `percent` of `tint` over `base`.
constexpr gui::Color mixed(gui::Color base, gui::Color tint, int32_t percent) {
  const auto mix = [percent](uint8_t from, uint8_t to) {
    return static_cast<uint8_t>(from + (to - from) * percent / 100);
  };
  return {mix(base.red, tint.red), mix(base.green, tint.green), mix(base.blue, tint.blue)};
}

constexpr bool isDark(gui::Color color) {
  constexpr int32_t kMiddle = 150'000;
  return 299 * color.red + 587 * color.green + 114 * color.blue < kMiddle;
}
/// The colour of text that can be read there.
constexpr gui::Color inkOn(gui::Color background) { return isDark(background) ? gui::kWhite : gui::kBlack; }
/// A colour that tells something, such as red or blue, as it can be read there.
constexpr gui::Color hintOn(gui::Color background, gui::Color hint) {
  constexpr int32_t kTowardsInk = 45;
  return isDark(background) ? mixed(hint, gui::kWhite, kTowardsInk) : hint;
}

inline gui::Color face() { return gui::systemColor(gui::SystemColor::kButtonFace); }
inline gui::Color accent() { return gui::systemColor(gui::SystemColor::kHighlight); }
inline gui::Color text(bool enabled = true) {
  return gui::systemColor(enabled ? gui::SystemColor::kButtonText : gui::SystemColor::kGrayText);
}
/// The black of a text that nobody gave another colour stands for the theme's.
inline gui::Color inkFor(gui::Color chosen) { return chosen == gui::kBlack ? text() : chosen; }
/// The hairline of frames, bars and separators.
inline gui::Color line() { return mixed(face(), text(), 20); }

/// Behind the rows of lists and trees, and what is written there.
inline gui::Color list() { return gui::systemColor(gui::SystemColor::kWindow); }
/// The selection of a pane that has the keyboard, or has not.
inline gui::Color selection(bool active) {
  return gui::systemColor(active ? gui::SystemColor::kHighlight : gui::SystemColor::kButtonShadow);
}
inline gui::Color selectedText(bool active) {
  return active ? gui::systemColor(gui::SystemColor::kHighlightText) : inkOn(selection(false));
}
/// Around the row that the keys move from.
inline gui::Color focusFrame() { return mixed(accent(), inkOn(list()), 35); }

}  // namespace theme
