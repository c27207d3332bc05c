// The few Exif tags that decide how a picture is shown, and those that tell it from all others.
#pragma once

#include <span>
#include <string>

#include "platform/media/byte_source.h"
#include "platform/media/picture.h"

namespace media {

struct ExifLayout {
  Orientation orientation = Orientation::kUpright;
  /// Pixels per inch; 0 when not given.
  double horizontalResolution = 0;
  double verticalResolution = 0;
};

/// Reads a block that starts with a TIFF header. Damage ends the reading but is no failure.
ExifLayout readExifLayout(std::span<const uint8_t> block);

/// When the photo was taken, to the fraction of a second that is known, and the camera. The source starts with a TIFF
/// header. Empty when the time is missing.
std::string readExifMoment(ByteSource& source);

/// Upright for a value that the standard does not define.
Orientation orientationFromTag(uint32_t value);

}  // namespace media
