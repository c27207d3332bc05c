// Colours that the self-drawn panes derive from the desktop's theme. Any thread.
#pragma once

#include "platform/gui/system_colors.h"

namespace theme {

/// `percent` of `tint` over `base`.
constexpr gui::Color mixed(gui::Color base, gui::Color tint, int32_t percent) {
  const auto mix = [percent](uint8_t from, uint8_t to) {
    return static_cast<uint8_t>(from + (to - from) * percent / 100);
  };
  return {mix(base.red, tint.red), mix(base.green, tint.green), mix(base.blue, tint.blue)};
}

inline gui::Color face() { return gui::systemColor(gui::SystemColor::kButtonFace); }
inline gui::Color accent() { return gui::systemColor(gui::SystemColor::kHighlight); }
inline gui::Color text(bool enabled = true) {
  return gui::systemColor(enabled ? gui::SystemColor::kButtonText : gui::SystemColor::kGrayText);
}
/// The hairline of frames, bars and separators.
inline gui::Color line() { return mixed(face(), text(), 20); }

}  // namespace theme
