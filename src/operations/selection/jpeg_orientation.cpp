#include "operations/selection/jpeg_orientation.h"

#include <algorithm>
#include <array>

#include "base/memory/handle.h"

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
constexpr uint8_t kJfifSegment = 0xE0;
constexpr uint8_t kExifSegment = 0xE1;
constexpr uint8_t kStartOfScan = 0xDA;
constexpr size_t kLongestSegment = 0xFFFF;
constexpr std::array<uint8_t, 6> kExifSignature = {'E', 'x', 'i', 'f', 0, 0};
constexpr size_t kTiffHeaderSize = 8;
constexpr size_t kFirstDirectoryField = 4;
constexpr size_t kEntrySize = 12;
constexpr size_t kEntryValueOffset = 8;
constexpr uint16_t kOrientationTag = 0x0112;
constexpr uint16_t kShortType = 3;
constexpr uint8_t kUpright = 1;

using Bytes = std::vector<uint8_t>;

/// A marker segment: from its marker to its end.
struct Segment {
  size_t start;
  size_t end;

  /// Of an Exif segment.
  size_t tiff() const { return start + 4 + kExifSignature.size(); }
};

/// The TIFF structure of an Exif segment. Reading past its end fails a check before.
class TiffBlock {
 public:
  explicit TiffBlock(std::span<const uint8_t> bytes)
      : bytes_(bytes.begin(), bytes.end()), bigEndian_(!bytes.empty() && bytes[0] == 'M') {
    if (bytes_.size() < kTiffHeaderSize) return;
    directory_ = number(kFirstDirectoryField, 4);
    if (directory_ + 2 > bytes_.size()) return;
    count_ = number(directory_, 2);
    isWhole_ = directory_ + 2 + count_ * kEntrySize + 4 <= bytes_.size();
  }

  /// The offset of the low byte of the orientation.
  std::optional<size_t> findOrientation() const {
    const auto entry = findEntry([](size_t tag) { return tag == kOrientationTag; });
    return entry ? std::optional(*entry + kEntryValueOffset + (bigEndian_ ? 1 : 0)) : std::nullopt;
  }

  /// A copy of the first directory that also has an orientation goes to the end, so that no other offset changes.
  std::optional<Bytes> withOrientation(uint8_t orientation) const {
    if (!isWhole_) return std::nullopt;
    TiffBlock result = *this;
    Bytes& bytes = result.bytes_;
    if (bytes.size() % 2 != 0) bytes.push_back(0);
    const size_t moved = bytes.size();
    const size_t entries = directory_ + 2;
    const size_t end = entries + count_ * kEntrySize;
    // They are sorted by their tags.
    const size_t place = findEntry([](size_t tag) { return tag > kOrientationTag; }).value_or(end);
    const auto copy = [&](size_t from, size_t to) {
      bytes.insert(bytes.end(), bytes_.begin() + ptrdiff_t(from), bytes_.begin() + ptrdiff_t(to));
    };
    result.append(count_ + 1, 2);
    copy(entries, place);
    result.append(kOrientationTag, 2);
    result.append(kShortType, 2);
    result.append(1, 4);
    result.append(orientation, 2);
    result.append(0, 2);
    copy(place, end + 4);
    result.put(kFirstDirectoryField, moved, 4);
    return bytes;
  }

 private:
  template <class Test>
  std::optional<size_t> findEntry(const Test& test) const {
    size_t entry = directory_ + 2;
    for (size_t left = count_; left > 0 && entry + kEntrySize <= bytes_.size(); --left, entry += kEntrySize) {
      if (test(number(entry, 2))) return entry;
    }
    return std::nullopt;
  }

  size_t shift(size_t index, size_t size) const { return 8 * (bigEndian_ ? size - 1 - index : index); }

  size_t number(size_t offset, size_t size) const {
    size_t value = 0;
    for (size_t i = 0; i < size; ++i) value |= size_t{bytes_[offset + i]} << shift(i, size);
    return value;
  }

  void put(size_t offset, size_t value, size_t size) {
    for (size_t i = 0; i < size; ++i) bytes_[offset + i] = static_cast<uint8_t>(value >> shift(i, size));
  }

  void append(size_t value, size_t size) {
    bytes_.resize(bytes_.size() + size);
    put(bytes_.size() - size, value, size);
  }

  Bytes bytes_;
  bool bigEndian_;
  size_t directory_ = 0;
  size_t count_ = 0;
  bool isWhole_ = false;
};

/// Answers for each segment before the picture whether it is the one.
template <class Test>
std::optional<Segment> findSegment(std::span<const uint8_t> jpeg, const Test& test) {
  for (size_t at = 2; at + 4 <= jpeg.size() && jpeg[at] == kMarker && jpeg[at + 1] != kStartOfScan;) {
    if (jpeg[at + 1] == kMarker) {
      ++at;
      continue;
    }
    const Segment segment{at, at + 2 + (size_t{jpeg[at + 2]} << 8 | jpeg[at + 3])};
    if (segment.end > jpeg.size()) break;
    if (test(segment)) return segment;
    at = segment.end;
  }
  return std::nullopt;
}

std::optional<Segment> findExif(std::span<const uint8_t> jpeg) {
  return findSegment(jpeg, [jpeg](const Segment& segment) {
    return jpeg[segment.start + 1] == kExifSegment && segment.tiff() <= segment.end &&
           std::ranges::equal(jpeg.subspan(segment.start + 4, kExifSignature.size()), kExifSignature);
  });
}

std::optional<size_t> findOrientation(std::span<const uint8_t> jpeg) {
  const auto exif = findExif(jpeg);
  if (!exif) return std::nullopt;
  const auto offset = TiffBlock(jpeg.subspan(exif->tiff(), exif->end - exif->tiff())).findOrientation();
  return offset ? std::optional(exif->tiff() + *offset) : std::nullopt;
}

uint8_t orientationOf(std::span<const uint8_t> jpeg) {
  const auto at = findOrientation(jpeg);
  return at && jpeg[*at] >= kUpright && jpeg[*at] <= std::size(kToUpright) ? jpeg[*at] : kUpright;
}

/// Nothing when the picture's Exif data leave no room for it.
std::optional<Bytes> markedWith(std::span<const uint8_t> jpeg, uint8_t orientation) {
  Bytes result(jpeg.begin(), jpeg.end());
  if (const auto at = findOrientation(jpeg)) {
    result[*at] = orientation;
    return result;
  }
  constexpr uint8_t kEmptyTiff[] = {'M', 'M', 0, 42, 0, 0, 0, kTiffHeaderSize, 0, 0, 0, 0, 0, 0};
  const auto exif = findExif(jpeg);
  const auto tiff =
      TiffBlock(exif ? jpeg.subspan(exif->tiff(), exif->end - exif->tiff()) : std::span<const uint8_t>(kEmptyTiff))
          .withOrientation(orientation);
  const size_t length = 2 + kExifSignature.size() + (tiff ? tiff->size() : 0);
  if (!tiff || length > kLongestSegment) return std::nullopt;

  Bytes segment = {kMarker, kExifSegment, static_cast<uint8_t>(length >> 8), static_cast<uint8_t>(length)};
  segment.insert(segment.end(), kExifSignature.begin(), kExifSignature.end());
  segment.insert(segment.end(), tiff->begin(), tiff->end());
  // A JFIF segment has to stay the first.
  const auto jfif = findSegment(jpeg, [jpeg](const Segment& each) { return jpeg[each.start + 1] == kJfifSegment; });
  const size_t start = exif ? exif->start : jfif && jfif->start == 2 ? jfif->end : 2;
  if (exif) result.erase(result.begin() + ptrdiff_t(exif->start), result.begin() + ptrdiff_t(exif->end));
  result.insert(result.begin() + ptrdiff_t(start), segment.begin(), segment.end());
  return result;
}

}  // namespace

JpegTransform composeTransforms(JpegTransform first, JpegTransform second) {
  const Matrix& a = kMatrices[static_cast<size_t>(second)];
  const Matrix& b = kMatrices[static_cast<size_t>(first)];
  const Matrix product = {a[0] * b[0] + a[1] * b[2], a[0] * b[1] + a[1] * b[3], a[2] * b[0] + a[3] * b[2],
                          a[2] * b[1] + a[3] * b[3]};
  return static_cast<JpegTransform>(std::ranges::find(kMatrices, product) - kMatrices);
}

std::optional<std::vector<uint8_t>> transformShownPicture(std::span<const uint8_t> jpeg, JpegTransform transform) {
  transform = composeTransforms(kToUpright[orientationOf(jpeg) - 1], transform);
  if (transform != kNone && !jpegTransformIsPerfect(jpeg, transform)) {
    return markedWith(jpeg, static_cast<uint8_t>(std::ranges::find(kToUpright, transform) - kToUpright + 1));
  }
  std::vector<uint8_t> result(jpeg.begin(), jpeg.end());
  if (transform != kNone) {
    Handle handle = nullptr;
    if (!jpegTransformBuffer(jpeg, transform, false, handle)) return std::nullopt;
    const OwnedHandle transformed(handle);
    result.assign(transformed.bytes().begin(), transformed.bytes().end());
  }
  if (const auto at = findOrientation(result)) result[*at] = kUpright;
  return result;
}

std::optional<PixelSize> shownSize(std::span<const uint8_t> jpeg) {
  PixelSize size;
  if (!jpegGetInfoBuffer(jpeg, &size.width, &size.height, nullptr)) return std::nullopt;
  const bool liesOnItsSide = kMatrices[static_cast<size_t>(kToUpright[orientationOf(jpeg) - 1])][0] == 0;
  if (liesOnItsSide) std::swap(size.width, size.height);
  return size;
}
