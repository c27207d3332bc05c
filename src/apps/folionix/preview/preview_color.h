// Matches a picture that has an ICC profile to the screen, and marks what a printer cannot reproduce. Any thread.
#pragma once

#include <span>

#include "platform/gui/image.h"
#include "services/preferences/application_preferences.h"

struct IICCPixmap;

struct PreviewColorSettings {
  bool operator==(const PreviewColorSettings&) const = default;

  tPreviewDisplay displayMode = tPreviewDisplay::kPlain;
  gui::Color alarmColor{0, 0, 255};
  /// The description of the printer's profile.
  CXString printerProfile{};
};

/// Whether the picture has a valid profile for its own colour space.
bool CanMatchPixmap(IICCPixmap* pixmap);
/// Null after a failure, which is reported. Without the printer's profile nothing is marked.
gui::Image MatchPixmap(IICCPixmap* pixmap, const PreviewColorSettings& settings);
