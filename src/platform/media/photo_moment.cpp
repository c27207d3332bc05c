#include "platform/media/photo_moment.h"

#include <algorithm>

#include "platform/media/importers/exif.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/source_reader.h"

namespace media {
namespace {

using namespace std::string_view_literals;

/// Where the photo itself comes first, so does its Exif data.
std::string momentInExifBlock(ByteSource& source) {
  constexpr std::string_view kSignature = "Exif\0\0"sv;
  constexpr uint64_t kSearched = 1 << 18;
  std::vector<uint8_t> start(std::min(source.size(), kSearched));
  start.resize(source.readAt(0, start));
  const auto found = std::ranges::search(start, kSignature);
  if (found.empty()) return {};
  MemorySource exif({found.end(), start.end()});
  return readExifMoment(exif);
}

/// Movies, and photos that are built like them.
std::string momentInBoxes(ByteSource& source) {
  constexpr int kMostBoxes = 1000;
  SourceReader reader(source, std::endian::big);
  uint64_t next = 0;
  for (int count = 0; count < kMostBoxes && next < source.size(); ++count) {
    reader.seek(next);
    uint64_t size = reader.u32();
    std::array<uint8_t, 4> type{};
    reader.read(type);
    if (size == 1) size = uint64_t{reader.u32()} << 32 | reader.u32();
    if (startsWith(type, "meta")) return momentInExifBlock(source);
    if (startsWith(type, "mvhd")) {
      const bool isLong = reader.u8() != 0;
      reader.skip(3);
      const uint64_t high = isLong ? reader.u32() : 0;
      const uint64_t created = high << 32 | reader.u32();
      return created != 0 ? "movie of " + std::to_string(created) : std::string();
    }
    const bool isOuter = startsWith(type, "moov");
    require(isOuter || (size >= reader.position() - next && size <= source.size()));
    next = isOuter ? reader.position() : next + size;
  }
  return {};
}

std::string momentIn(ByteSource& source, const FileHead& head) {
  // Most raw formats have the structure of TIFF, under signatures of their own.
  if (startsWith(head, "II") || startsWith(head, "MM")) return readExifMoment(source);
  if (startsWith(head, "\xFF\xD8") || startsWith(head, "FUJIFILM")) return momentInExifBlock(source);
  return startsWith(std::span(head).subspan(4), "ftyp") ? momentInBoxes(source) : std::string();
}

}  // namespace

std::string photoMomentOf(const std::string& path) {
  const auto source = openFileSource(path);
  FileHead head{};
  if (!source || source->readAt(0, head) == 0) return {};
  const auto moment = catchFailure([&] { return momentIn(*source, head); });
  return moment ? *moment : std::string();
}

}  // namespace media
