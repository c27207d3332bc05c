#include "platform/media/photo_moment.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <optional>

#include "platform/media/importers/exif.h"
#include "platform/media/importers/movie_boxes.h"
#include "platform/system/file_on_disk.h"

namespace media {
namespace {

using namespace std::string_view_literals;

constexpr std::string_view kMovieMoment = "movie of ";

/// Where the photo itself comes first, so does its Exif data. Some photos have a list of their parts before both, which
/// names it as well.
std::string momentInExifBlock(ByteSource& source) {
  constexpr std::string_view kSignature = "Exif\0\0"sv;
  constexpr uint64_t kSearched = 1 << 18;
  std::vector<uint8_t> start(std::min(source.size(), kSearched));
  start.resize(source.readAt(0, start));
  std::span<const uint8_t> rest = start;
  while (true) {
    const auto found = std::ranges::search(rest, kSignature);
    if (found.empty()) return {};
    rest = {found.end(), rest.end()};
    if (!startsWith(rest, "II") && !startsWith(rest, "MM")) continue;
    MemorySource exif({rest.begin(), rest.end()});
    return readExifMoment(exif);
  }
}

std::string momentInBoxes(ByteSource& source) {
  std::string moment;
  visitBoxes(source, [&](std::span<const uint8_t> type, SourceReader& reader) {
    if (startsWith(type, "meta")) {
      moment = momentInExifBlock(source);
      return true;
    }
    if (!startsWith(type, "mvhd")) return false;
    const bool isLong = reader.u8() != 0;
    reader.skip(3);
    const uint64_t high = isLong ? reader.u32() : 0;
    const uint64_t created = high << 32 | reader.u32();
    if (created != 0) moment = std::string(kMovieMoment) + std::to_string(created);
    return true;
  });
  return moment;
}

std::string momentIn(ByteSource& source, const FileHead& head) {
  // Most raw formats have the structure of TIFF, under signatures of their own.
  if (startsWith(head, "II") || startsWith(head, "MM")) return readExifMoment(source);
  if (startsWith(head, "\xFF\xD8") || startsWith(head, "FUJIFILM")) return momentInExifBlock(source);
  return startsWith(std::span(head).subspan(4), "ftyp") ? momentInBoxes(source) : std::string();
}

/// As `readExifMoment` puts them together. That of a movie is all time.
struct MomentParts {
  explicit MomentParts(std::string_view moment) : time(moment.substr(0, moment.find('.'))) {
    std::string_view rest = moment.substr(std::min(time.size() + 1, moment.size()));
    fraction = rest.substr(0, rest.find(' '));
    rest.remove_prefix(fraction.size());
    camera = rest.substr(std::min(rest.find_first_not_of(' '), rest.size()));
  }

  std::string_view time;
  std::string_view fraction;
  std::string_view camera;
};

std::optional<int64_t> secondsOf(std::string_view time) {
  std::tm parts{};
  if (!::strptime(std::string(time).c_str(), "%Y:%m:%d %H:%M:%S", &parts)) return std::nullopt;
  return ::timegm(&parts);
}

}  // namespace

std::string photoMomentOf(const std::string& path) {
  const auto source = openFileSource(path);
  return source ? photoMomentOf(*source) : std::string();
}

std::string photoMomentOf(ByteSource& source) {
  FileHead head{};
  if (source.readAt(0, head) == 0) return {};
  const auto moment = catchFailure([&] { return momentIn(source, head); });
  return moment ? *moment : std::string();
}

std::optional<int64_t> secondsBetween(std::string_view moment, std::string_view other) {
  const MomentParts a(moment);
  const MomentParts b(other);
  const auto isPartOf = [](std::string_view part, std::string_view whole) { return whole.find(part) != whole.npos; };
  const bool areAlike = (a.fraction.starts_with(b.fraction) || b.fraction.starts_with(a.fraction)) &&
                        (isPartOf(a.camera, b.camera) || isPartOf(b.camera, a.camera));
  if (!areAlike || a.time.empty() || b.time.empty()) return std::nullopt;
  if (a.time == b.time) return 0;
  const auto time = secondsOf(a.time);
  const auto otherTime = secondsOf(b.time);
  return time && otherTime ? std::optional(*otherTime - *time) : std::nullopt;
}

bool areOfOneMoment(std::string_view moment, std::string_view other, Clocks clocks) {
  const auto apart = secondsBetween(moment, other);
  return apart &&
         (*apart == 0 || (clocks == Clocks::kMayBeHoursApart && platform::isOtherTimeZone(std::abs(*apart), 0)));
}

bool isMovieMoment(const std::string& moment) { return moment.starts_with(kMovieMoment); }

}  // namespace media
