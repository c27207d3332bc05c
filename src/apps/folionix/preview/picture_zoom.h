// How large a preview picture is shown. A scale of 1 is one pixel on screen for each of the picture. No state.
#pragma once

#include <optional>

#include "platform/gui/types.h"
#include "services/preferences/application_preferences.h"

/// The values of tPreviewPreferencesRec::imageSize.
enum class PictureFit : int32_t { kNone = 0, kWhole = 1, kFixedSize = 2, kWidth = 3, kHeight = 4, kSizeKind = 5 };

inline PictureFit fitOf(const tPreviewPreferencesRec& preferences) { return PictureFit{preferences.imageSize}; }
/// Preferences that fit in that way whether the picture is smaller or larger than its room.
tPreviewPreferencesRec alwaysFitting(PictureFit fit);
/// Whether the scale depends on the room.
bool followsRoom(PictureFit fit);

double fittingScale(gui::Size picture, gui::Size room, const tPreviewPreferencesRec& preferences);
/// The scale at which the longer side has `length` pixels.
double scaleForLength(gui::Size picture, int32_t length);
/// The nearest scale that the picture may have; nothing for one so thin that none will do.
std::optional<double> limitedScale(gui::Size picture, double scale);
gui::Size scaledSize(gui::Size picture, double scale);
gui::Rect centeredIn(const gui::Rect& area, gui::Size size);
