/*
 * Reads and changes the orientation marks and the thumbnail of a TIFF structure, working on its
 * own copy of the bytes. The link at offset 4 names the picture's directory, and the four bytes
 * after its entries name the thumbnail's. A lookup runs from entriesOf through findEntry to the
 * offset of an entry, where value and setValue then work in place. A directory that needs one more
 * entry is written anew at the end instead of being widened. The first byte decides the byte
 * order, which number and put apply to what they read and write.
 */
#include "operations/selection/exif_block.h"

#include <algorithm>

namespace {

constexpr size_t kHeaderSize = 8;
constexpr size_t kFirstLink = 4;
constexpr size_t kLinkSize = 4;
constexpr size_t kCountSize = 2;
constexpr size_t kEntrySize = 12;
constexpr size_t kEntryType = 2;
constexpr size_t kEntryValue = 8;
constexpr uint16_t kShortType = 3;

constexpr uint16_t kOrientationTag = 0x0112;
constexpr uint16_t kThumbnailOffsetTag = 0x0201;
constexpr uint16_t kThumbnailLengthTag = 0x0202;

}  // namespace

// Data that do not start with 'M', empty ones included, are read with the lowest byte first.
ExifBlock::ExifBlock(std::span<const uint8_t> tiff)
    : bytes_(tiff.begin(), tiff.end()), bigEndian_(!tiff.empty() && tiff[0] == 'M') {}

std::optional<uint8_t> ExifBlock::orientation(Part part) const {
  const auto entry = findTag(part, kOrientationTag);
  return entry ? std::optional(static_cast<uint8_t>(value(*entry))) : std::nullopt;
}

bool ExifBlock::setOrientation(Part part, uint8_t orientation) {
  const auto entry = findTag(part, kOrientationTag);
  if (entry) setValue(*entry, orientation);
  return entry.has_value();
}

/// A copy of the directory that also has the mark goes to the end, so that no other offset changes.
bool ExifBlock::addOrientation(uint8_t orientation) {
  const auto entries = entriesOf(Part::kPicture);
  // The link to the next directory is copied too, so its four bytes have to be there.
  if (!entries || entries->end + kLinkSize > bytes_.size()) return false;
  const std::vector<uint8_t> former = bytes_;
  // TIFF wants directories to start at even offsets.
  if (bytes_.size() % 2 != 0) bytes_.push_back(0);
  const size_t moved = bytes_.size();
  // They are sorted by their tags.
  const size_t place =
      findEntry(Part::kPicture, [](size_t tag) { return tag > kOrientationTag; }).value_or(entries->end);
  // Copies from the former bytes, since bytes_ may move in memory while it grows.
  const auto copy = [&](size_t from, size_t to) {
    bytes_.insert(bytes_.end(), former.begin() + ptrdiff_t(from), former.begin() + ptrdiff_t(to));
  };
  // Two entries take 24 bytes, so 24 / 12 + 1 writes a count of 3.
  append((entries->end - entries->begin) / kEntrySize + 1, kCountSize);
  copy(entries->begin, place);
  append(kOrientationTag, 2);
  append(kShortType, 2);
  append(1, 4);
  // A short value fills the first two bytes of the four-byte field; the next line pads the rest.
  append(orientation, 2);
  append(0, 2);
  // Takes the link after the entries along, so the thumbnail's directory can still be reached.
  copy(place, entries->end + kLinkSize);
  // From here on the header names the copy. The former directory remains as unused bytes.
  put(kFirstLink, moved, kLinkSize);
  return true;
}

std::span<const uint8_t> ExifBlock::thumbnail() const {
  const auto start = findTag(Part::kThumbnail, kThumbnailOffsetTag);
  const auto length = findTag(Part::kThumbnail, kThumbnailLengthTag);
  if (!start || !length || value(*start) + value(*length) > bytes_.size()) return {};
  return std::span(bytes_).subspan(value(*start), value(*length));
}

// Call it only while thumbnail() is not empty, since the place and the length entry are taken from
// it.
void ExifBlock::replaceThumbnail(std::span<const uint8_t> jpeg) {
  const auto start = bytes_.begin() + (thumbnail().data() - bytes_.data());
  // Clears the old data first, so that nothing of them is left behind a shorter thumbnail.
  std::fill_n(start, thumbnail().size(), uint8_t{0});
  std::ranges::copy(jpeg, start);
  setValue(*findTag(Part::kThumbnail, kThumbnailLengthTag), jpeg.size());
}

// A link of 0 lies below kHeaderSize, so entriesNamedAt then finds no directory. The thumbnail's
// bytes stay where they are.
void ExifBlock::unlinkThumbnail() {
  const auto entries = entriesOf(Part::kPicture);
  if (entries && entries->end + kLinkSize <= bytes_.size()) put(entries->end, 0, kLinkSize);
}

std::optional<ExifBlock::Entries> ExifBlock::entriesNamedAt(size_t link) const {
  if (link + kLinkSize > bytes_.size()) return std::nullopt;
  const size_t start = number(link, kLinkSize);
  if (start < kHeaderSize || start + kCountSize > bytes_.size()) return std::nullopt;
  const size_t begin = start + kCountSize;
  // A directory at 8 with two entries gives 10 and 34, and the next link is at 34. The end may lie
  // beyond the data, so those who use it check that themselves.
  return Entries{begin, begin + number(start, kCountSize) * kEntrySize};
}

std::optional<ExifBlock::Entries> ExifBlock::entriesOf(Part part) const {
  const auto first = entriesNamedAt(kFirstLink);
  return part == Part::kPicture || !first ? first : entriesNamedAt(first->end);
}

/// Of a directory that is cut off, those that are there count.
template <class Test>
std::optional<size_t> ExifBlock::findEntry(Part part, const Test& test) const {
  const auto entries = entriesOf(part);
  // Without a directory the search starts at the end of the data and so looks at nothing.
  for (size_t at = entries ? entries->begin : bytes_.size(); at + kEntrySize <= bytes_.size() && at < entries->end;
       at += kEntrySize) {
    if (test(number(at, 2))) return at;
  }
  return std::nullopt;
}

std::optional<size_t> ExifBlock::findTag(Part part, uint16_t tag) const {
  return findEntry(part, [tag](size_t each) { return each == tag; });
}

size_t ExifBlock::valueSize(size_t entry) const { return number(entry + kEntryType, 2) == kShortType ? 2 : 4; }
size_t ExifBlock::value(size_t entry) const { return number(entry + kEntryValue, valueSize(entry)); }
void ExifBlock::setValue(size_t entry, size_t value) { put(entry + kEntryValue, value, valueSize(entry)); }

size_t ExifBlock::number(size_t offset, size_t size) const {
  size_t value = 0;
  // The bytes 01 12 give 0x0112 with the highest byte first and 0x1201 otherwise.
  for (size_t i = 0; i < size; ++i) value |= size_t{bytes_[offset + i]} << shift(i, size);
  return value;
}

void ExifBlock::put(size_t offset, size_t value, size_t size) {
  for (size_t i = 0; i < size; ++i) bytes_[offset + i] = static_cast<uint8_t>(value >> shift(i, size));
}

void ExifBlock::append(size_t value, size_t size) {
  bytes_.resize(bytes_.size() + size);
  put(bytes_.size() - size, value, size);
}
