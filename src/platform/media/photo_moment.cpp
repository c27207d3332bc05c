/*
 * Reads the moment a photo or movie was taken as one line of text, and compares such texts. The
 * first bytes of a file choose the way: TIFF structures go straight to the Exif reader, JPEG files
 * are searched for their Exif block, and files made of boxes are walked down to their Exif part or
 * movie header. What fails on the way ends as an empty text. The comparisons need no file: they
 * split a text into time, fraction and camera, and treat a missing fraction or camera as agreeing
 * with whatever the other text says.
 */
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

// Stands in front of a movie's creation time. It doesn't parse as a date, so two movies are of one
// moment only if their texts are equal.
constexpr std::string_view kMovieMoment = "movie of ";
constexpr uint64_t kMostExif = 1 << 18;

// Shortens the count to what the source holds behind the position, and the result to what was
// really read. A position behind the end gives an empty vector, so callers may pass offsets from a
// file unchecked.
std::vector<uint8_t> bytesAt(ByteSource& source, uint64_t position, uint64_t count) {
  std::vector<uint8_t> bytes(std::min(source.size() - std::min(position, source.size()), count));
  bytes.resize(source.readAt(position, bytes));
  return bytes;
}

/// Where the photo itself comes first, so does its Exif data. Empty if there is none.
std::vector<uint8_t> exifBlockIn(ByteSource& source) {
  // The literal needs its suffix: the two zeros belong to the signature, and a plain C string
  // would end before them.
  constexpr std::string_view kSignature = "Exif\0\0"sv;
  const std::vector<uint8_t> start = bytesAt(source, 0, kMostExif);
  const auto found = std::ranges::search(start, kSignature);
  // The rest behind the signature is where the TIFF structure starts. Without a match the search
  // ends at the end of the data, which makes this range empty.
  return {found.end(), start.end()};
}

std::string momentInExifBlock(ByteSource& source) {
  const std::vector<uint8_t> block = exifBlockIn(source);
  MemorySource exif(block);
  return block.empty() ? std::string() : readExifMoment(exif);
}

/// Stands behind the header of a list of boxes, and visits each with its content.
template <class Visit>
void visitInnerBoxes(std::span<const uint8_t> boxes, const Visit& visit) {
  // A box starts with its size in four bytes, big-endian and counting its own header of eight,
  // then four bytes of type. The check keeps a size of 0 from looping forever and a size beyond
  // the list from reaching outside it.
  while (!boxes.empty()) {
    MemorySource source(boxes);
    SourceReader reader(source, std::endian::big);
    const uint64_t size = reader.u32();
    require(size >= 8 && size <= boxes.size());
    visit(boxes.subspan(4, 4), boxes.subspan(8, size - 8));
    boxes = boxes.subspan(size);
  }
}

/// Photos like these list their parts, of which the Exif data is one. Some programs write it behind the picture.
std::string momentInParts(ByteSource& source, std::span<const uint8_t> list) {
  constexpr size_t kFlags = 4;
  std::optional<uint32_t> exifPart;
  std::span<const uint8_t> places;
  // The list of places may come before or after the list of parts, so both are gathered first and
  // joined by the part's number below. `places` points into `list`, which has to live as long.
  visitInnerBoxes(list.subspan(std::min(list.size(), kFlags)), [&](auto type, std::span<const uint8_t> content) {
    if (startsWith(type, "iloc")) places = content;
    if (!startsWith(type, "iinf") || content.size() < 8) return;
    // Behind a byte of version and three of flags stands the number of entries, in two bytes for
    // version 0 and in four otherwise. That makes 6 or 8 bytes to pass.
    visitInnerBoxes(content.subspan(content[0] == 0 ? 6 : 8), [&](auto, std::span<const uint8_t> part) {
      MemorySource partSource(part);
      SourceReader reader(partSource, std::endian::big);
      // From version 3 on, a part's number takes four bytes instead of two. The two bytes skipped
      // after it stand between the number and the type.
      const bool isLong = reader.u8() > 2;
      reader.skip(3);
      const uint32_t number = isLong ? reader.u32() : reader.u16();
      reader.skip(2);
      if (startsWith(reader.block(4), "Exif")) exifPart = number;
    });
  });
  if (!exifPart) return {};

  MemorySource placeSource(places);
  SourceReader reader(placeSource, std::endian::big);
  // Reads a big-endian number of as many bytes as the file has declared. For 0 bytes it reads
  // nothing and gives 0, which is how absent fields such as a missing base count as 0.
  const auto number = [&](int byteCount) {
    uint64_t value = 0;
    for (int index = 0; index < byteCount; ++index) value = value << 8 | reader.u8();
    return value;
  };
  const uint8_t version = reader.u8();
  reader.skip(3);
  // Four widths in bytes, packed into four bits each. 0x4400 means offsets and lengths of 4 bytes,
  // no base and no index. In version 0 the lowest four bits are not used.
  const uint16_t sizes = reader.u16();
  const int offsetSize = sizes >> 12;
  const int lengthSize = sizes >> 8 & 15;
  const int baseSize = sizes >> 4 & 15;
  const int indexSize = version == 0 ? 0 : sizes & 15;
  for (uint64_t left = number(version < 2 ? 2 : 4); left > 0; --left) {
    const uint64_t part = number(version < 2 ? 2 : 4);
    // Versions 1 and 2 have two more bytes here than version 0.
    reader.skip(version == 0 ? 2 : 4);
    const uint64_t base = number(baseSize);
    const uint64_t pieces = number(2);
    // Entries of other parts have to be passed in full, or the next one would be read from the
    // wrong place. With widths of 4 and 4 and no index, an entry of one piece has 8 bytes left.
    if (part != exifPart || pieces == 0) {
      reader.skip(pieces * (indexSize + offsetSize + lengthSize));
      continue;
    }
    reader.skip(indexSize);
    // Takes the first piece alone, and reads up to the limit instead of the stated length, since a
    // TIFF structure finds its data by offsets from its own start.
    const std::vector<uint8_t> block = bytesAt(source, base + number(offsetSize), kMostExif);
    // Programs write various things in front.
    for (size_t start = 0; start < std::min<size_t>(block.size(), 16); ++start) {
      const auto rest = std::span(block).subspan(start);
      if (!startsWith(rest, "II*\0"sv) && !startsWith(rest, "MM\0*"sv)) continue;
      MemorySource exif(rest);
      return readExifMoment(exif);
    }
    return {};
  }
  return {};
}

std::string momentInBoxes(ByteSource& source) {
  constexpr uint64_t kMostListed = 1 << 20;
  std::string moment;
  visitBoxes(source, [&](std::span<const uint8_t> type, SourceReader& reader, uint64_t) {
    if (startsWith(type, "meta")) {
      // The reader stands behind the box's header here, so going back 8 bytes reaches the size
      // again. The limit keeps a damaged size from loading a large part of the file.
      const uint64_t start = reader.position();
      reader.seek(start - 8);
      const uint64_t size = reader.u32();
      require(size >= 8 && size <= kMostListed);
      moment = momentInParts(source, bytesAt(source, start, size - 8));
      return true;
    }
    if (!startsWith(type, "mvhd")) return false;
    // Any version but 0 stores its times in 64 bits, of which the upper half comes first. A time
    // of 0 means that none was set, and leaves the moment empty.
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
  // Splits "2024:05:01 10:00:00.42 Kodak K 10" into "2024:05:01 10:00:00", "42" and "Kodak K 10".
  // Without a dot the whole text is time, and the other two stay empty. The parts are views, so
  // the text must outlive them.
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

// Reads the time as if it were UTC, whatever the local zone is. Differences are then free of
// daylight saving, and `movedBy` can turn the seconds back the same way. Gives nothing for a
// movie's text.
std::optional<int64_t> secondsOf(std::string_view time) {
  std::tm parts{};
  if (!::strptime(std::string(time).c_str(), "%Y:%m:%d %H:%M:%S", &parts)) return std::nullopt;
  return ::timegm(&parts);
}

/// One may tell it more exactly.
bool haveOneFraction(const MomentParts& a, const MomentParts& b) {
  // "42" agrees with "420" and with an empty fraction, but not with "43".
  return a.fraction.starts_with(b.fraction) || b.fraction.starts_with(a.fraction);
}

}  // namespace

std::string photoMomentOf(const std::string& path) {
  const auto source = openFileSource(path);
  return source ? photoMomentOf(*source) : std::string();
}

std::string photoMomentOf(ByteSource& source) {
  FileHead head{};
  if (source.readAt(0, head) == 0) return {};
  // Damaged files make the readers fail at some depth. Here that becomes an empty text, as for a
  // file that has no moment.
  const auto moment = catchFailure([&] { return momentIn(source, head); });
  return moment ? *moment : std::string();
}

bool hasExifBlock(const std::string& path) {
  const auto source = openFileSource(path);
  return source && !exifBlockIn(*source).empty();
}

std::optional<int64_t> secondsBetween(std::string_view moment, std::string_view other) {
  const MomentParts a(moment);
  const MomentParts b(other);
  // An empty camera is part of every other, and "K 10" is part of "Kodak K 10", so a shortened or
  // dropped name still agrees.
  const auto isPartOf = [](std::string_view part, std::string_view whole) { return whole.find(part) != whole.npos; };
  const bool areAlike = haveOneFraction(a, b) && (isPartOf(a.camera, b.camera) || isPartOf(b.camera, a.camera));
  if (!areAlike || a.time.empty() || b.time.empty()) return std::nullopt;
  // Equal texts are settled before parsing, which lets two movies with the same creation time
  // match.
  if (a.time == b.time) return 0;
  const auto time = secondsOf(a.time);
  const auto otherTime = secondsOf(b.time);
  return time && otherTime ? std::optional(*otherTime - *time) : std::nullopt;
}

// Replaces the time and keeps the rest of the text as it is: 3600 seconds turn "2024:05:01
// 23:30:00.42 K 10" into "2024:05:02 00:30:00.42 K 10". A moment whose time cannot be parsed comes
// back unchanged.
std::string movedBy(int64_t seconds, std::string_view moment) {
  const std::string_view time = MomentParts(moment).time;
  const auto former = secondsOf(time);
  if (!former) return std::string(moment);
  const std::time_t present = *former + seconds;
  std::tm parts{};
  char text[32];
  const size_t length = std::strftime(text, sizeof text, "%Y:%m:%d %H:%M:%S", ::gmtime_r(&present, &parts));
  return std::string(text, length).append(moment.substr(time.size()));
}

bool areOfOneMoment(std::string_view moment, std::string_view other, Clocks clocks) {
  const auto apart = secondsBetween(moment, other);
  return apart &&
         (*apart == 0 || (clocks == Clocks::kMayBeHoursApart && platform::isOtherTimeZone(std::abs(*apart), 0)));
}

// "42" is exact, while "00" and an empty fraction are not.
bool isExact(std::string_view moment) {
  return MomentParts(moment).fraction.find_first_not_of('0') !=
         std::string_view::npos;  // Some cameras write only these.
}

bool isExactBeside(std::string_view moment, std::string_view other) {
  const MomentParts parts(moment);
  // "00" counts if the other photo has, say, "42" and the same camera: then the zeros are a
  // measured value. An empty fraction stays inexact even so.
  return isExact(moment) || (!parts.fraction.empty() && isExact(other) && parts.camera == MomentParts(other).camera);
}

bool areOfOtherParts(std::string_view moment, std::string_view other) {
  return isExact(moment) && isExact(other) && !haveOneFraction(MomentParts(moment), MomentParts(other));
}

bool isOfClock(std::string_view moment) {
  // A real photo taken on the full hour is refused too, since its text looks like that of a dated
  // scan.
  const MomentParts parts(moment);
  return !parts.camera.empty() && !parts.time.ends_with(":00:00");
}

bool isMovieMoment(const std::string& moment, std::string_view path) {
  // Some raw photos are built like movies, and nobody exports these.
  const std::string_view ending = path.substr(std::min(path.rfind('.'), path.size()));
  return moment.starts_with(kMovieMoment) && ending != ".CR3" && ending != ".cr3";
}

uint64_t playedSizeOf(const std::string& path) {
  const auto source = openFileSource(path);
  if (!source) return 0;
  const auto played = catchFailure([&] {
    uint64_t sum = 0;
    visitBoxes(*source, [&](std::span<const uint8_t> type, SourceReader& reader, uint64_t size) {
      if (!startsWith(type, "mdat")) return false;
      // If the content reaches beyond the end of the file, the whole count fails and the result is
      // 0, not the sum so far.
      require(size <= source->size() - reader.position());
      sum += size;
      return false;
    });
    return sum;
  });
  return played ? *played : 0;
}

}  // namespace media
