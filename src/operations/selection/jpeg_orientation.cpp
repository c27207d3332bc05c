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
constexpr uint8_t kExifSegment = 0xE1;
constexpr uint8_t kStartOfScan = 0xDA;
constexpr std::array<uint8_t, 6> kExifSignature = {'E', 'x', 'i', 'f', 0, 0};
constexpr size_t kTiffHeaderSize = 8;
constexpr size_t kEntrySize = 12;
constexpr size_t kEntryValueOffset = 8;
constexpr uint32_t kOrientationTag = 0x0112;

/// The offset of the low byte of the orientation, within the TIFF structure of an Exif segment.
std::optional<size_t> findOrientationInTiff(std::span<const uint8_t> tiff) {
  if (tiff.size() < kTiffHeaderSize) return std::nullopt;
  const bool bigEndian = tiff[0] == 'M';
  const auto number = [&](size_t offset, size_t size) {
    size_t value = 0;
    for (size_t i = 0; i < size; ++i) value = value << 8 | tiff[offset + (bigEndian ? i : size - 1 - i)];
    return value;
  };
  const size_t directory = number(4, 4);
  if (directory + 2 > tiff.size()) return std::nullopt;
  size_t entry = directory + 2;
  for (size_t left = number(directory, 2); left > 0 && entry + kEntrySize <= tiff.size(); --left, entry += kEntrySize) {
    if (number(entry, 2) == kOrientationTag) return entry + kEntryValueOffset + (bigEndian ? 1 : 0);
  }
  return std::nullopt;
}

std::optional<size_t> findOrientation(std::span<const uint8_t> jpeg) {
  for (size_t at = 2; at + 4 <= jpeg.size() && jpeg[at] == kMarker && jpeg[at + 1] != kStartOfScan;) {
    if (jpeg[at + 1] == kMarker) {
      ++at;
      continue;
    }
    const size_t end = at + 2 + (size_t{jpeg[at + 2]} << 8 | jpeg[at + 3]);
    const size_t tiff = at + 4 + kExifSignature.size();
    if (end > jpeg.size()) break;
    if (jpeg[at + 1] == kExifSegment && tiff <= end &&
        std::ranges::equal(jpeg.subspan(at + 4, kExifSignature.size()), kExifSignature)) {
      const auto offset = findOrientationInTiff(jpeg.subspan(tiff, end - tiff));
      return offset ? std::optional(tiff + *offset) : std::nullopt;
    }
    at = end;
  }
  return std::nullopt;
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
  if (const auto at = findOrientation(jpeg); at && jpeg[*at] >= 1 && jpeg[*at] <= std::size(kToUpright)) {
    transform = composeTransforms(kToUpright[jpeg[*at] - 1], transform);
  }
  std::vector<uint8_t> result(jpeg.begin(), jpeg.end());
  if (transform != kNone) {
    Handle handle = nullptr;
    if (!jpegTransformBuffer(jpeg, transform, true, handle)) return std::nullopt;
    const OwnedHandle transformed(handle);
    result.assign(transformed.bytes().begin(), transformed.bytes().end());
  }
  if (const auto at = findOrientation(result)) result[*at] = 1;
  return result;
}
