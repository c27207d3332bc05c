// When and with which camera a photo was taken, or a movie. Editors keep that, so it tells an edited photo from another
// one that has the same name. No state.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace media {

class ByteSource;

/// A text that no other moment has. Empty for a file that doesn't tell, or that cannot be read.
std::string photoMomentOf(const std::string& path);
std::string photoMomentOf(ByteSource& source);
/// Whether a JPEG file still has what cameras and scanners write into it, with a moment or without.
bool hasExifBlock(const std::string& path);

enum class Clocks {
  kAgree,
  kMayBeHoursApart,  ///< As when the time zone of a journey has been corrected since.
};

/// Whether both may be of one photo. Some editors keep the time, but drop its fraction, or what they say of the camera.
bool areOfOneMoment(std::string_view moment, std::string_view other, Clocks clocks = Clocks::kAgree);
/// Whether it tells the part of the second, so that no other photo of a burst has it.
bool isExact(std::string_view moment);
/// The same also for a whole second where that of another photo shows that the camera tells fractions.
bool isExactBeside(std::string_view moment, std::string_view other);
/// Whether each tells another part of the second, as the photos of a burst do. Who corrects a clock keeps that, or has
/// a program that writes zeros.
bool areOfOtherParts(std::string_view moment, std::string_view other);
/// Whether a camera's clock has told the second. People date scans to a day or an hour, often whole series to one.
bool isOfClock(std::string_view moment);
/// From the first to the other one, if both may come from one camera, and so from one photo whose clock was corrected.
std::optional<int64_t> secondsBetween(std::string_view moment, std::string_view other);
/// As it would be if the camera's clock had been that much later.
std::string movedBy(int64_t seconds, std::string_view moment);
/// Whether the file is a movie, whose moment changes each time somebody exports it.
bool isMovieMoment(const std::string& moment, std::string_view path);
/// How many bytes of a movie, or a raw photo that is built like one, are pictures and sound. These stay as they are
/// while texts are written into it. 0 for one that is cut off, and for most other files.
uint64_t playedSizeOf(const std::string& path);

}  // namespace media
