/*
 * Reads parts that are scattered over the pages of a file, and the blocks inside them. open()
 * comes first, as it sets the byte order and size that the rest depends on. read() maps a position
 * in a part to a page through the part's list and keeps the last page cached; the block functions
 * build on it. nextBlock() walks from header to header and searches when one is damaged, and
 * loadBlock() then checks and swaps the content.
 */
#include "operations/old_catalogs/paged_file.h"

#include <numeric>

#include "base/file/path.h"
#include "operations/old_catalogs/old_catalog_error.h"

namespace {

constexpr std::string_view kBigEndianType = ".kcf";
constexpr std::string_view kLittleEndianType = "fck.";
constexpr uint64_t kLastIDAt = 4;
constexpr uint64_t kRecordCountAt = 8;

}  // namespace

// The type decides the order in which the version is read: ".kcf" with 00 06 and "fck." with 06 00
// both give 6.
std::optional<PagedFile::Head> PagedFile::readHead(const platform::File& file) {
  std::array<uint8_t, kHeadSize> bytes;
  if (!file || file.readAt(0, bytes.data(), bytes.size()) != bytes.size()) return std::nullopt;
  ByteReader reader(bytes);
  const std::string_view type = reader.text(kBigEndianType.size());
  if (type != kBigEndianType && type != kLittleEndianType) return std::nullopt;
  reader.setOrder(type == kBigEndianType ? ByteOrder::kBig : ByteOrder::kLittle);
  return Head{reader.order(), reader.u16()};
}

// Leaves no error of its own, so it can be used to try one version after another.
bool PagedFile::hasVersion(const CXString& path, uint16_t version, size_t headerSize) {
  const auto file = platform::File::open(nativePath(path), platform::FileAccess::kRead);
  const auto head = readHead(file);
  return head && head->version == version && file.size().value_or(0) >= headerSize;
}

bool PagedFile::open(const CXString& path, uint16_t version) {
  file_ = platform::File::open(nativePath(path), platform::FileAccess::kRead);
  if (!file_) return fail(Error::kFileNotFound, path, SystemError{errno});
  const auto head = readHead(file_);
  if (!head || head->version < version) return fail(OldCatalogError::kNotAnOldCatalog, path);
  if (head->version > version) return fail(OldCatalogError::kTooNew, path);
  order_ = head->order;
  size_ = file_.size().value_or(0);
  return true;
}

std::vector<uint8_t> PagedFile::readAt(uint64_t offset, size_t count) const {
  std::vector<uint8_t> bytes(count);
  // Shorter than asked for at the end of the file, and empty if reading fails.
  bytes.resize(file_.readAt(offset, bytes.data(), count).value_or(0));
  return bytes;
}

// Fills the whole destination in any case, with zeros for what is missing, and returns false then.
// With pages of 32768 bytes, position 40000 is byte 7232 of the part's second page.
bool PagedFile::read(const PagedPart& part, uint64_t position, MutableByteSpan destination) {
  bool isWhole = true;
  while (!destination.empty()) {
    const uint64_t index = position / kPageSize;
    const uint64_t inPage = position % kPageSize;
    const size_t count = std::min<size_t>(destination.size(), kPageSize - inPage);
    if (index >= part.pages.size() || !isInFile(part.pages[index])) {
      std::ranges::fill(destination.first(count), 0);
      isWhole = false;
    } else {
      const uint32_t page = part.pages[index];
      // Checked for a cached page too, because the cache does not show where the file ended.
      isWhole = isWhole && uint64_t{page} * kPageSize + inPage + count <= size_;
      if (cachedPage_ != page) {
        const size_t found = file_.readAt(uint64_t{page} * kPageSize, cached_.data(), kPageSize).value_or(0);
        // Otherwise the end of a short page would keep bytes of the page cached before.
        std::ranges::fill(std::span(cached_).subspan(found), 0);
        cachedPage_ = page;
      }
      std::copy_n(cached_.begin() + static_cast<ptrdiff_t>(inPage), count, destination.begin());
    }
    destination = destination.subspan(count);
    position += count;
  }
  return isWhole;
}

std::optional<uint32_t> PagedFile::readRecordCount(const PagedPart& part) {
  std::array<uint8_t, sizeof(uint32_t)> word;
  // A part without pages has no records, and the zeros from read() say so. With pages, a failure
  // means that the number is unknown.
  if (!read(part, kRecordCountAt, word) && !part.pages.empty()) return std::nullopt;
  return loadValue<uint32_t>(word.data(), order_);
}

uint32_t PagedFile::readLastID(const PagedPart& part) {
  std::array<uint8_t, sizeof(uint32_t)> word;
  return read(part, kLastIDAt, word) ? loadValue<uint32_t>(word.data(), order_) : 0;
}

// A length is believed only if the whole file could hold so much, before anything is allocated for it.
bool PagedFile::readHeader(const PagedPart& part, uint64_t position, tDbBlockHeader* block) {
  // The first condition keeps the subtraction in the second from wrapping around.
  if (part.end < tDbBlockHeader::kSize || position > part.end - tDbBlockHeader::kSize) return false;
  std::array<uint8_t, tDbBlockHeader::kSize> bytes;
  read(part, position, bytes);
  ByteReader reader(bytes, order_);
  *block = {reader.u32(), reader.u32(), reader.u32(), reader.u32(), reader.u32()};
  // A header holds its own position, which tells it from other data. The limit of INT32_MAX lets
  // loadBlock() cast the length.
  return block->selfOffset == position && block->length <= part.end - position - tDbBlockHeader::kSize &&
         block->length <= std::min<uint64_t>(size_, INT32_MAX);
}

bool PagedFile::findBlock(const PagedPart& part, uint64_t position, tDbBlockHeader* block) {
  std::vector<uint8_t> window(kPageSize);
  while (position + tDbBlockHeader::kSize <= part.end) {
    const uint64_t index = position / kPageSize;
    if (index >= part.pages.size()) return false;
    if (!isInFile(part.pages[index])) {
      // A missing page would read as zeros, so the search goes on at the next one.
      position = (index + 1) * kPageSize;
      continue;
    }
    read(part, position, window);
    // Stops three bytes before the end of the window, and the next window begins there, so a
    // number across the border is found.
    for (size_t at = 0; at + sizeof(uint32_t) <= window.size(); ++at, ++position) {
      if (loadValue<uint32_t>(&window[at], order_) == position && readHeader(part, position, block)) return true;
    }
  }
  return false;
}

bool PagedFile::nextBlock(const PagedPart& part, tDbBlockHeader* block) {
  // A zero offset asks for the first block, which follows the part's own header. With headers of
  // 20 bytes, a block at 20 with 100 bytes is followed by one at 140.
  const uint64_t position = block->selfOffset == 0
                                ? tDbBlockHeader::kSize
                                : uint64_t{block->selfOffset} + tDbBlockHeader::kSize + block->length;
  return readHeader(part, position, block) || findBlock(part, position + 1, block);
}

Pack PagedFile::loadBlock(const PagedPart& part, const tDbBlockHeader& block) {
  const ErrorSilencer toldByTheCaller;
  Pack pack(OwnedHandle::create(static_cast<int32_t>(block.length)).detach());
  if (!pack) return {};
  const MutableByteSpan bytes = handleBytes(pack.get());
  read(part, uint64_t{block.selfOffset} + tDbBlockHeader::kSize, bytes);
  // The sum wraps at 32 bits. Zeros in place of lost bytes lower it, so the result of read() is
  // not needed. A damaged block is dropped before upkSwap() works on it.
  if (std::accumulate(bytes.begin(), bytes.end(), uint32_t{0}) != block.checksum) return {};
  if (order_ != ByteOrder::kNative && !upkSwap(pack.get(), true)) return {};
  return pack;
}
