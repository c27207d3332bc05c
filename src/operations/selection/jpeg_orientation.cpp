#include "operations/selection/jpeg_orientation.h"

#include <algorithm>
#include <array>

#include "base/error/error.h"
#include "base/pixels/pixel_map_jpeg.h"
#include "base/pixels/pixel_transforms.h"
#include "operations/selection/exif_block.h"

namespace {

using enum JpegTransform;

/// What each transformation does to (x, y), with y running down; row by row.
using Matrix = std::array<int, 4>;
constexpr Matrix kMatrices[] = {{1, 0, 0, 1},   {-1, 0, 0, 1}, {1, 0, 0, -1},  {0, 1, 1, 0},
                                {0, -1, -1, 0}, {0, -1, 1, 0}, {-1, 0, 0, -1}, {0, 1, -1, 0}};

/// What makes a picture upright, for the orientations from 1 to 8.
constexpr JpegTransform kToUpright[] = {kNone,      kFlipHorizontal, kRotate180,  kFlipVertical,
                                        kTranspose, kRotate90,       kTransverse, kRotate270};

constexpr uint8_t kMarker = 0xFF;
constexpr uint8_t kNoMarker = 0;  ///< What follows a 0xFF that is data.
constexpr uint8_t kTemporaryMarker = 1;
constexpr uint8_t kFirstRestart = 0xD0;
constexpr uint8_t kEndOfImage = 0xD9;
constexpr uint8_t kStartOfScan = 0xDA;
constexpr uint8_t kJfifSegment = 0xE0;
constexpr uint8_t kExifSegment = 0xE1;
constexpr size_t kLongestSegment = 0xFFFF;
constexpr std::array<uint8_t, 6> kExifSignature = {'E', 'x', 'i', 'f', 0, 0};
constexpr uint8_t kUpright = 1;

/// Thumbnails besides that of the Exif data: an extension of JFIF, and one of the resources of image editors.
constexpr std::string_view kExtension{"JFXX\0", 5};
constexpr uint8_t kResourceSegment = 0xED;
constexpr std::string_view kResources{"Photoshop 3.0\0", 14};
constexpr std::string_view kResourceType = "8BIM";

/// Some programs believe the orientation in the XMP data before that in the Exif data.
constexpr std::string_view kXmpSignature{"http://ns.adobe.com/xap/1.0/\0", 29};
constexpr std::string_view kXmpOrientation = "tiff:Orientation";
/// Where in the stored picture somebody is to be seen.
constexpr std::string_view kXmpPlaces[] = {"mwg-rs:Area", "MPReg:Rectangle", "Iptc4xmpExt:RegionBoundary"};
constexpr size_t kThumbnailResources[] = {0x0409, 0x040C};
constexpr size_t kThumbnailHeaderSize = 28;

using Bytes = std::vector<uint8_t>;
using Part = ExifBlock::Part;

/// A marker segment: from its marker to its end.
struct Segment {
  size_t start;
  size_t end;
  uint8_t code;

  /// Of an Exif segment.
  size_t tiff() const { return start + 4 + kExifSignature.size(); }
};

/// The first one from `at` on. What lies before it, such as the data of a scan, is skipped.
std::optional<Segment> nextSegment(std::span<const uint8_t> jpeg, size_t at) {
  while (true) {
    at = static_cast<size_t>(std::ranges::find(jpeg.subspan(std::min(at, jpeg.size())), kMarker) - jpeg.begin());
    if (at + 2 > jpeg.size()) return std::nullopt;
    const uint8_t code = jpeg[at + 1];
    if (code == kMarker || code == kNoMarker) {
      at += code == kMarker ? 1 : 2;
      continue;
    }
    if (code == kTemporaryMarker || (code >= kFirstRestart && code <= kEndOfImage)) return Segment{at, at + 2, code};
    if (at + 4 > jpeg.size()) return std::nullopt;
    const size_t end = at + 2 + (size_t{jpeg[at + 2]} << 8 | jpeg[at + 3]);
    return end <= jpeg.size() ? std::optional(Segment{at, end, code}) : std::nullopt;
  }
}

/// Answers for each segment before the picture whether it is the one.
template <class Test>
std::optional<Segment> findSegment(std::span<const uint8_t> jpeg, const Test& test) {
  auto segment = nextSegment(jpeg, 2);
  while (segment && segment->code != kStartOfScan && !test(*segment)) segment = nextSegment(jpeg, segment->end);
  return segment && segment->code != kStartOfScan ? segment : std::nullopt;
}

bool isExif(std::span<const uint8_t> jpeg, const Segment& segment) {
  return segment.code == kExifSegment && segment.tiff() <= segment.end &&
         std::ranges::equal(jpeg.subspan(segment.start + 4, kExifSignature.size()), kExifSignature);
}

std::optional<Segment> findExif(std::span<const uint8_t> jpeg) {
  return findSegment(jpeg, [jpeg](const Segment& segment) { return isExif(jpeg, segment); });
}

/// A picture without Exif data has an empty directory.
ExifBlock exifOf(std::span<const uint8_t> jpeg, const std::optional<Segment>& segment) {
  static constexpr uint8_t kEmptyTiff[] = {'M', 'M', 0, 42, 0, 0, 0, 8, 0, 0, 0, 0, 0, 0};
  return ExifBlock(segment ? jpeg.subspan(segment->tiff(), segment->end - segment->tiff()) : kEmptyTiff);
}

/// Whether the file holds more than its first picture and padding: a video, or the picture for the other eye.
bool holdsMore(std::span<const uint8_t> jpeg) {
  auto segment = nextSegment(jpeg, 2);
  while (segment && segment->code != kEndOfImage) segment = nextSegment(jpeg, segment->end);
  const auto rest = jpeg.subspan(segment ? segment->end : jpeg.size());
  return std::ranges::any_of(rest, [&](uint8_t byte) { return byte != rest.front(); });
}

/// Whether XMP data would name other people once the pixels have been turned.
bool namesPlaces(std::string_view xmp) {
  return std::ranges::any_of(kXmpPlaces, [&](std::string_view place) { return xmp.find(place) != xmp.npos; });
}

bool namesPlaces(std::span<const uint8_t> jpeg) {
  const auto namesAny = [jpeg](const Segment& segment) {
    return segment.code == kExifSegment &&
           namesPlaces({reinterpret_cast<const char*>(jpeg.data()) + segment.start, segment.end - segment.start});
  };
  return findSegment(jpeg, namesAny).has_value();
}

JpegTransform toUpright(std::optional<uint8_t> orientation) {
  return orientation && *orientation >= kUpright && *orientation <= std::size(kToUpright)
             ? kToUpright[*orientation - kUpright]
             : kNone;
}

uint8_t orientationFor(JpegTransform toUpright) {
  return static_cast<uint8_t>(std::ranges::find(kToUpright, toUpright) - kToUpright + kUpright);
}

/// Nothing when the picture's Exif data leave no room for the mark, or go on in a second segment.
std::optional<Bytes> markedWith(std::span<const uint8_t> jpeg, uint8_t orientation, uint8_t thumbnailOrientation) {
  const auto former = findExif(jpeg);
  ExifBlock exif = exifOf(jpeg, former);
  exif.setOrientation(Part::kThumbnail, thumbnailOrientation);
  if (!exif.setOrientation(Part::kPicture, orientation)) {
    const auto next = former ? nextSegment(jpeg, former->end) : std::nullopt;
    if ((next && isExif(jpeg, *next)) || !exif.addOrientation(orientation)) return std::nullopt;
  }
  const size_t length = 2 + kExifSignature.size() + exif.bytes().size();
  if (length > kLongestSegment) return std::nullopt;

  Bytes segment = {kMarker, kExifSegment, static_cast<uint8_t>(length >> 8), static_cast<uint8_t>(length)};
  segment.insert(segment.end(), kExifSignature.begin(), kExifSignature.end());
  segment.insert(segment.end(), exif.bytes().begin(), exif.bytes().end());
  // A JFIF segment has to stay the first.
  const auto first = nextSegment(jpeg, 2);
  const size_t free = first && first->start == 2 && first->code == kJfifSegment ? first->end : 2;
  const auto upTo = jpeg.first(former ? former->start : free);
  const auto from = jpeg.subspan(former ? former->end : free);
  Bytes result(upTo.begin(), upTo.end());
  result.insert(result.end(), segment.begin(), segment.end());
  result.insert(result.end(), from.begin(), from.end());
  return result;
}

/// What makes the picture upright.
JpegTransform uprightTransformOf(std::span<const uint8_t> jpeg) {
  return toUpright(exifOf(jpeg, findExif(jpeg)).orientation(Part::kPicture));
}

/// Coded anew, since few thumbnails have sides that could be turned without loss.
OwnedHandle turnedThumbnail(std::span<const uint8_t> jpeg, JpegTransform transform) {
  OwnedPixelMap picture;
  OwnedHandle result = OwnedHandle::create();
  if (jpeg.empty() || !result || !upmNewDisplayPixelMapFromJPEG(jpeg, RowAlignment::kByte, 0, 0, picture) ||
      !transformPixels(picture, transform)) {
    return {};
  }
  for (const int32_t quality : {90, 80, 70, 55, 40}) {
    if (upmPixelMapToJPEG(picture, quality, result) && result.bytes().size() <= jpeg.size()) return result;
  }
  return {};
}

/// Other programs show the thumbnail as they do the picture, so one that cannot follow it has to go.
void turnThumbnail(ExifBlock& exif, JpegTransform transform) {
  exif.setOrientation(Part::kThumbnail, kUpright);
  if (transform == kNone) return;
  if (const OwnedHandle turned = turnedThumbnail(exif.thumbnail(), transform)) {
    exif.replaceThumbnail(turned.bytes());
  } else {
    exif.unlinkThumbnail();
  }
}

size_t numberAt(std::span<const uint8_t> bytes, size_t at, size_t size) {
  size_t value = 0;
  for (const uint8_t byte : bytes.subspan(at, size)) value = value << 8 | byte;
  return value;
}

void putNumber(Bytes& bytes, size_t at, size_t size, size_t value) {
  for (; size > 0; value >>= 8) bytes[at + --size] = static_cast<uint8_t>(value);
}

bool beginsWith(std::span<const uint8_t> bytes, std::string_view text) {
  return bytes.size() >= text.size() && std::equal(text.begin(), text.end(), bytes.begin());
}

/// JPEG data from `data` to `end`, in a part of the segment that can go without harm to the others.
struct OtherThumbnail {
  size_t start;
  size_t data;
  size_t end;
  size_t next;
  bool hasHeader;
};

std::optional<OtherThumbnail> findThumbnailResource(std::span<const uint8_t> jpeg, const Segment& segment) {
  constexpr size_t kNameAt = 6;
  const auto bytes = jpeg.first(segment.end);
  for (size_t at = segment.start + 4 + kResources.size(); at + kNameAt < bytes.size();) {
    // The name has its length in front, and both an even size.
    const size_t sizeAt = at + kNameAt + (bytes[at + kNameAt] / 2 + 1) * 2;
    if (!beginsWith(bytes.subspan(at), kResourceType) || sizeAt + 4 > bytes.size()) break;
    const size_t data = sizeAt + 4;
    const size_t size = numberAt(bytes, sizeAt, 4);
    if (size > bytes.size() - data) break;  // It goes on in the next segment.
    const size_t next = std::min(data + size + size % 2, bytes.size());
    if (std::ranges::count(kThumbnailResources, numberAt(bytes, at + 4, 2)) != 0 && size > kThumbnailHeaderSize) {
      return OtherThumbnail{at, data + kThumbnailHeaderSize, data + size, next, true};
    }
    at = next;
  }
  return std::nullopt;
}

/// The header names the size of the picture, of a row, of all pixels and of the JPEG data.
void describeTurned(Bytes& jpeg, size_t header, JpegTransform transform, size_t size) {
  constexpr size_t kWidthAt = 4, kHeightAt = 8, kRowAt = 12, kPixelsAt = 16, kSizeAt = 20, kDepthAt = 24;
  size_t width = numberAt(jpeg, header + kWidthAt, 4);
  size_t height = numberAt(jpeg, header + kHeightAt, 4);
  if (kMatrices[static_cast<size_t>(transform)][0] == 0) std::swap(width, height);
  const size_t row = (width * numberAt(jpeg, header + kDepthAt, 2) + 31) / 32 * 4;
  putNumber(jpeg, header + kWidthAt, 4, width);
  putNumber(jpeg, header + kHeightAt, 4, height);
  putNumber(jpeg, header + kRowAt, 4, row);
  putNumber(jpeg, header + kPixelsAt, 4, row * height);
  putNumber(jpeg, header + kSizeAt, 4, size);
}

std::optional<OtherThumbnail> findOtherThumbnail(std::span<const uint8_t> jpeg, const Segment& segment) {
  const size_t start = std::min(segment.start + 4, segment.end);
  const auto content = jpeg.subspan(start, segment.end - start);
  if (segment.code == kResourceSegment && beginsWith(content, kResources)) return findThumbnailResource(jpeg, segment);
  if (segment.code != kJfifSegment || !beginsWith(content, kExtension)) return std::nullopt;
  // A byte tells its format.
  const size_t data = std::min(start + kExtension.size() + 1, segment.end);
  return OtherThumbnail{segment.start, data, segment.end, segment.end, false};
}

bool turnInPlace(Bytes& jpeg, const OtherThumbnail& thumbnail, JpegTransform transform) {
  const auto place = std::span(jpeg).subspan(thumbnail.data, thumbnail.end - thumbnail.data);
  const OwnedHandle turned = turnedThumbnail(place, transform);
  if (!turned) return false;
  std::ranges::fill(place, uint8_t{0});
  std::ranges::copy(turned.bytes(), place.begin());
  if (thumbnail.hasHeader) {
    describeTurned(jpeg, thumbnail.data - kThumbnailHeaderSize, transform, turned.bytes().size());
  }
  return true;
}

/// As with the Exif data's, one that cannot follow the picture goes.
void turnOtherThumbnails(Bytes& jpeg, JpegTransform transform) {
  const ErrorSilencer quiet;
  for (auto segment = nextSegment(jpeg, 2); segment && segment->code != kStartOfScan;
       segment = nextSegment(jpeg, segment->end)) {
    const auto found = findOtherThumbnail(jpeg, *segment);
    if (!found || turnInPlace(jpeg, *found, transform)) continue;
    jpeg.erase(jpeg.begin() + ptrdiff_t(found->start), jpeg.begin() + ptrdiff_t(found->next));
    segment->end -= found->next - found->start;
    if (segment->end > segment->start) putNumber(jpeg, segment->start + 2, 2, segment->end - segment->start - 2);
  }
}

/// Of the value that follows the property's name at `at`, as an attribute or an element. Nothing behind an end tag.
std::optional<size_t> digitBehind(std::string_view xmp, size_t at) {
  const size_t digit = xmp.find_first_not_of(" \t\r\n=\"'>", at);
  return digit != xmp.npos && digit > at && xmp[digit] >= '1' && xmp[digit] <= '8' ? std::optional(digit)
                                                                                   : std::nullopt;
}

void setXmpOrientation(Bytes& jpeg, uint8_t orientation) {
  for (auto segment = nextSegment(jpeg, 2); segment && segment->code != kStartOfScan;
       segment = nextSegment(jpeg, segment->end)) {
    if (segment->code != kExifSegment || segment->end - segment->start < 4) continue;
    const auto content = std::span(jpeg).subspan(segment->start + 4, segment->end - segment->start - 4);
    if (!beginsWith(content, kXmpSignature)) continue;
    const std::string_view xmp(reinterpret_cast<const char*>(content.data()), content.size());
    for (size_t at = 0; (at = xmp.find(kXmpOrientation, at)) != xmp.npos;) {
      at += kXmpOrientation.size();
      if (const auto digit = digitBehind(xmp, at)) content[*digit] = static_cast<uint8_t>('0' + orientation);
    }
  }
}

}  // namespace

JpegTransform composeTransforms(JpegTransform first, JpegTransform second) {
  const Matrix& a = kMatrices[static_cast<size_t>(second)];
  const Matrix& b = kMatrices[static_cast<size_t>(first)];
  const Matrix product = {a[0] * b[0] + a[1] * b[2], a[0] * b[1] + a[1] * b[3], a[2] * b[0] + a[3] * b[2],
                          a[2] * b[1] + a[3] * b[3]};
  return static_cast<JpegTransform>(std::ranges::find(kMatrices, product) - kMatrices);
}

std::optional<std::vector<uint8_t>> transformShownPicture(std::span<const uint8_t> jpeg, JpegTransform transform,
                                                          std::string_view xmpBeside) {
  const ExifBlock former = exifOf(jpeg, findExif(jpeg));
  const auto orientation = former.orientation(Part::kPicture);
  const auto ofThumbnail = former.orientation(Part::kThumbnail);
  const JpegTransform forThumbnail = composeTransforms(toUpright(ofThumbnail ? ofThumbnail : orientation), transform);
  transform = composeTransforms(toUpright(orientation), transform);
  if (transform != kNone &&
      (holdsMore(jpeg) || namesPlaces(jpeg) || namesPlaces(xmpBeside) || !jpegTransformIsPerfect(jpeg, transform))) {
    auto marked = markedWith(jpeg, orientationFor(transform), orientationFor(forThumbnail));
    if (marked) setXmpOrientation(*marked, orientationFor(transform));
    return marked;
  }
  std::vector<uint8_t> result(jpeg.begin(), jpeg.end());
  if (transform != kNone) {
    OwnedHandle turned;
    if (!jpegTransformBuffer(jpeg, transform, false, *turned.out())) return std::nullopt;
    result.assign(turned.bytes().begin(), turned.bytes().end());
    turnOtherThumbnails(result, transform);
  }
  if (const auto segment = findExif(result)) {
    ExifBlock exif = exifOf(result, segment);
    exif.setOrientation(Part::kPicture, kUpright);
    turnThumbnail(exif, forThumbnail);
    std::ranges::copy(exif.bytes(), result.begin() + ptrdiff_t(segment->tiff()));
  }
  setXmpOrientation(result, kUpright);
  return result;
}

std::optional<PixelSize> shownSize(std::span<const uint8_t> jpeg) {
  PixelSize size;
  if (!jpegGetInfoBuffer(jpeg, &size.width, &size.height, nullptr)) return std::nullopt;
  const bool liesOnItsSide = kMatrices[static_cast<size_t>(uprightTransformOf(jpeg))][0] == 0;
  if (liesOnItsSide) std::swap(size.width, size.height);
  return size;
}

bool transformPixels(PixelMap& picture, JpegTransform transform) {
  const bool isMirrored = transform == kTranspose || transform == kTransverse;
  const int32_t turns = transform >= kRotate90 ? static_cast<int32_t>(transform) - static_cast<int32_t>(kRotate90) + 1
                                               : int32_t{isMirrored};
  return upmRotatePixelMap(picture, turns) &&
         upmFlipPixelMap(picture, transform == kFlipHorizontal || transform == kTranspose,
                         transform == kFlipVertical || transform == kTransverse);
}

OwnedPixelMap shownPicture(std::span<const uint8_t> jpeg, int32_t wantedSide) {
  OwnedPixelMap picture;
  const bool succeeded = upmNewDisplayPixelMapFromJPEG(jpeg, RowAlignment::kByte, wantedSide, wantedSide, picture) &&
                         transformPixels(picture, uprightTransformOf(jpeg));
  return succeeded ? std::move(picture) : OwnedPixelMap();
}
