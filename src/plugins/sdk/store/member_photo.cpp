#include "plugins/sdk/store/member_photo.h"

#include <algorithm>
#include <array>
#include <vector>

#include "base/error/error_state.h"
#include "base/security/md5.h"
#include "base/values/stream_access.h"
#include "platform/media/photo_moment.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/media/stream_source.h"

namespace {

constexpr char kSeparator = '\n';

/// Of the first bytes of a JPEG's picture, which stay when something is written about it. Empty for other formats.
std::string pictureDigest(media::ByteSource& source) {
  constexpr uint8_t kMarker = 0xFF;
  constexpr uint8_t kPicture = 0xDA;
  constexpr size_t kCompared = 16 << 10;
  std::array<uint8_t, 4> segment;
  uint64_t position = 2;
  while (source.readAt(position, segment) == segment.size() && segment[0] == kMarker) {
    position += uint64_t{2} + (segment[2] << 8 | segment[3]);
    if (segment[1] != kPicture) continue;
    std::vector<uint8_t> picture(kCompared);
    picture.resize(source.readAt(position, picture));
    const auto digest = md5Of(picture);
    return {digest.begin(), digest.end()};
  }
  return {};
}

}  // namespace

std::string photoMarkOf(IAssetAccess* member) {
  constexpr uint64_t kStart = 1 << 20;  // Photos tell it there, and the rest of a movie would take long to unpack.
  const ErrorSilencer quiet;
  const auto data = filter::openData(member);
  const auto size = data ? streams::size(data) : std::nullopt;
  if (!size) return {};
  StreamSource start(data, std::min(*size, kStart));
  const std::string moment = media::photoMomentOf(start);
  return moment.empty() || media::isMovieMoment(moment, "") ? "" : moment + kSeparator + pictureDigest(start);
}

std::string_view pictureIn(std::string_view photoMark) {
  const size_t separator = photoMark.find(kSeparator);
  return separator == photoMark.npos ? std::string_view() : photoMark.substr(separator + 1);
}

bool isOtherPhoto(IAssetAccess* member, PackView formerMark) {
  const std::string former(formerMark.data().begin(), formerMark.data().end());
  const std::string present = former.empty() ? former : photoMarkOf(member);
  if (present.empty()) return false;
  const auto momentIn = [](std::string_view mark) { return mark.substr(0, mark.find(kSeparator)); };
  const bool hasSamePicture = !pictureIn(former).empty() && pictureIn(former) == pictureIn(present);
  return !hasSamePicture &&
         !media::areOfOneMoment(momentIn(former), momentIn(present), media::Clocks::kMayBeHoursApart);
}
