// Whether somebody has turned a photo whose record does not know of it yet: another program, or this one before the
// line to the record's catalog broke.
#pragma once

#include <cstdint>
#include <span>

#include "base/pixels/jpeg_utilities.h"

struct SelectedRecord;

/// Compares the photo with the record's thumbnail, by which the user asks for the turn. False in case of doubt, as for
/// a picture that looks the same either way.
bool isTurnedAlready(const SelectedRecord& record, std::span<const uint8_t> photo, JpegTransform transform);
