/*
 * Finds one picture of an MPEG video stream by time and decodes it. One walk over the start codes
 * serves both the measuring of the duration and the search: it keeps a running time and the places
 * of the latest headers, and hands both to a callback with each picture header it can read. The
 * search yields only places. Decoding goes back to them and parses the headers again, since the
 * walk may have left those of a later picture in the shared state.
 */
#include "plugins/sdk/video/mpeg_video.h"

#include <cmath>

namespace {

constexpr uint32_t kStandsAlone = 1;
/// How far a picture may lie from the wanted time.
constexpr double kEarliest = 0.4;
constexpr double kLatest = 1;
constexpr uint64_t kMeasuredBytes = 32 << 20;

/// The time codes of groups put right what counting pictures got wrong, as long as the two are close.
double corrected(double time, double group, double wanted) {
  // A count of 10.4 at a group of 10.0 falls back to 10.0, while 11.5 is too far off and stays. A
  // group in the wanted second is believed however far the count is from it.
  const bool drifted = group != 0 && group < time && time < group + 1;
  return drifted || std::floor(group) == wanted ? group : time;
}

}  // namespace

bool CMpegVideo::OpenMpegStream() {
  bits_.seek(0);
  if (!bits_.FindStartCode(mpeg::kSequence, mpeg::kHeaderSearchBytes)) return false;
  bits_.skipBits(mpeg::kStartCodeBits);
  return ParseSequenceHeader() && ParseExtensionsAndUserData();
}

template <class Visit>
void CMpegVideo::walk(double wanted, Visit&& visit) {
  PicturePlace here;
  double time = 0;
  bits_.seek(0);
  while (const auto code = bits_.SkipToNextStartCode()) {
    const uint64_t place = bits_.position();
    bits_.skipBits(mpeg::kStartCodeBits);
    if (*code == mpeg::kSequenceEnd) return;
    if (*code == mpeg::kSequence && ParseSequenceHeader()) {
      // The group before a new sequence header is forgotten here, so decodeAt never pairs the two.
      here = {.sequence = place};
    } else if (*code == mpeg::kGroup) {
      here.group = place;
      time = corrected(time, ParseGopHeader(), wanted);
    } else if (*code == mpeg::kPicture && ParsePictureHeader()) {
      here.picture = place;
      if (!visit(here, time)) return;
      // Added after the visit, so the callback gets the time at which the picture starts. At 25
      // frames a second a frame adds 0.04 and a single field 0.02.
      if (sequence_.frameRate > 0) time += (picture_.isFrame() ? 1 : 0.5) / sequence_.frameRate;
    }
    // What follows a bad header may be sound.
    if (!bits_.ok()) bits_.seek(place + 4);
  }
}

double CMpegVideo::measureDuration() {
  constexpr double kNoTime = -1;
  double duration = 0;
  uint64_t measured = bits_.size();
  walk(kNoTime, [&](const PicturePlace& here, double time) {
    duration = time + (sequence_.frameRate > 0 ? 1 / sequence_.frameRate : 0);
    if (here.picture < kMeasuredBytes) return true;
    measured = here.picture;
    return false;
  });
  // A stream of 96 MiB whose first 32 MiB last 60 seconds gives 180. Without a picture that far
  // in, `measured` is the whole size and nothing is scaled.
  return measured > 0 ? duration * static_cast<double>(bits_.size()) / static_cast<double>(measured) : 0;
}

std::optional<CMpegVideo::PicturePlace> CMpegVideo::SeekMpegPicture(double seconds) {
  std::optional<PicturePlace> found;
  std::optional<PicturePlace> earlier;
  std::optional<PicturePlace> middle;
  std::optional<PicturePlace> middleOfAnyType;
  bool passed = false;
  walk(seconds, [&](const PicturePlace& here, double time) {
    passed = time > seconds + kLatest;
    if (passed) return false;
    const bool inSecondHalf = here.picture >= bits_.size() / 2;
    if (inSecondHalf && !middleOfAnyType) middleOfAnyType = here;
    if (picture_.type != kStandsAlone) return true;
    // For second 5 the first such picture from 4.6 on is taken. One at 4.5 is only kept as
    // `earlier`, and serves once a picture of any type lies behind 6.
    if (seconds <= time + kEarliest) {
      found = here;
      return false;
    }
    earlier = here;
    if (inSecondHalf && !middle) middle = here;
    return true;
  });
  if (found || passed) return found ? found : earlier;
  // The stream ends before that time. Some have no picture that stands alone, only parts of pictures that do.
  return middle ? middle : earlier ? earlier : middleOfAnyType;
}

bool CMpegVideo::DecodeMpegVideoFrame(double seconds) {
  const auto place = SeekMpegPicture(seconds);
  return place && decodeAt(*place);
}

bool CMpegVideo::decodeAt(const PicturePlace& place) {
  userData_.clear();
  // The parsers begin behind the start code, hence the 4 bytes here and below.
  bits_.seek(place.sequence + 4);
  if (!ParseSequenceHeader() || !ParseExtensionsAndUserData()) return false;
  if (place.group) {
    bits_.seek(*place.group + 4);
    ParseGopHeader();
    ParseExtensionsAndUserData();
  }
  bits_.seek(place.picture + 4);
  return ParsePictureHeader() && ParseExtensionsAndUserData() && DecodePictureData();
}
