/*
 * Reads and writes the Macintosh data that AppleDouble and AppleSingle files carry. Each reader
 * finds its entry in the file's head by ID, then reads or opens the bytes that the entry points
 * to. Numbers are big-endian, and text is Mac Roman. FinderInfo turns the Finder's bytes into
 * fields and back, while headerFor and entryBytes build the parts that findEntry can read again.
 */
#include "plugins/sdk/mac/apple_double.h"

#include <algorithm>

#include "base/bytes/byte_writer.h"
#include "base/error/error.h"
#include "base/text/encoding.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"

namespace {

constexpr size_t kCodeLength = 4;
constexpr size_t kPlaceSize = 6;  ///< Of the icon, and its window's number.
constexpr uint64_t kLongestComment = 64 << 10;

// A code with a zero byte in it, or one that cannot be decoded, counts as none.
CXString codeText(std::string_view code) {
  if (code.find('\0') != code.npos) return {};
  return text::decode(kEncodingMacRoman, code).value_or(u"");
}

// The way back from codeText: whatever does not encode to exactly four bytes, the empty code
// included, becomes four zeros, so the fields after it keep their places.
std::string codeBytes(const CXString& code) {
  std::string bytes = text::encode(kEncodingMacRoman, code.view()).value_or("");
  if (bytes.size() != kCodeLength) bytes.assign(kCodeLength, '\0');
  return bytes;
}

}  // namespace

// Reads 4 + 4 + 2 + 6 = 16 bytes, so the second half of kSize is neither needed nor looked at. One
// check after the last read covers them all.
std::optional<FinderInfo> FinderInfo::fromBytes(ByteSpan bytes) {
  ByteReader reader(bytes, ByteOrder::kBig);
  const CXString type = codeText(reader.text(kCodeLength));
  const CXString creator = codeText(reader.text(kCodeLength));
  const uint16_t flags = reader.u16();
  reader.skip(kPlaceSize);
  if (!reader.ok()) return std::nullopt;
  return FinderInfo{type, creator, flags};
}

std::vector<uint8_t> FinderInfo::toBytes() const {
  ByteWriter writer(ByteOrder::kBig);
  // The set bits put -1 in both coordinates of the icon's place. That makes 14 bytes, and 18 zeros
  // fill up the rest.
  writer.text(codeBytes(type)).text(codeBytes(creator)).u16(flags).u32(UINT32_MAX);
  return writer.zeros(kSize - writer.size()).take();
}

namespace apple_double {
namespace {

constexpr uint32_t kDoubleMagic = 0x00051607;
constexpr uint32_t kSingleMagic = 0x00051600;
constexpr uint32_t kVersion = 0x00020000;
constexpr size_t kFillerSize = 16;
constexpr size_t kHeaderSize = 26;

std::optional<Entry> findEntry(IDataStream* file, EntryID id) {
  const uint64_t size = streams::size(file).value_or(0);
  // A file may be shorter than the head, so no more is asked for than it has.
  const auto head = streams::readRange(file, 0, std::min<uint64_t>(size, kHeadSize));
  return head ? apple_double::findEntry(*head, size, id) : std::nullopt;
}

std::optional<std::vector<uint8_t>> readEntry(IDataStream* file, EntryID id, uint64_t limit) {
  const auto entry = findEntry(file, id);
  return entry ? streams::readRange(file, entry->offset, std::min<uint64_t>(entry->length, limit)) : std::nullopt;
}

}  // namespace

std::optional<Entry> findEntry(ByteSpan head, uint64_t fileSize, EntryID id) {
  ByteReader reader(head.first(std::min(head.size(), kHeadSize)), ByteOrder::kBig);
  const uint32_t magic = reader.u32();
  if (magic != kDoubleMagic && magic != kSingleMagic) return std::nullopt;
  // The version is passed over unchecked. With the magic before it and the count after it, that
  // makes the 26 bytes of kHeaderSize.
  reader.skip(sizeof kVersion + kFillerSize);
  // The count comes from the file, so the bytes at hand limit the loop too: 512 bytes hold at most
  // 40 whole entries behind the header.
  for (int count = reader.u16(); count > 0 && reader.has(1, kEntrySize); --count) {
    const size_t place = reader.position();
    const auto found = static_cast<EntryID>(reader.u32());
    const uint32_t offset = reader.u32();
    const uint32_t length = reader.u32();
    // Added in 64 bits, since 0xFFFFFFF0 + 0x20 would wrap to 0x10 in 32 and pass. An entry that
    // reaches past the file's end is passed over, and the search goes on.
    if (found == id && uint64_t{offset} + length <= fileSize) return Entry{offset, length, place};
  }
  return std::nullopt;
}

// Both numbers must fit in 32 bits, the width of their fields.
std::vector<uint8_t> entryBytes(EntryID id, size_t offset, size_t length) {
  ByteWriter writer(ByteOrder::kBig);
  return writer.u32(static_cast<uint32_t>(id))
      .u32(static_cast<uint32_t>(offset))
      .u32(static_cast<uint32_t>(length))
      .take();
}

std::vector<uint8_t> headerFor(size_t forkLength, bool withFinderInfo) {
  const size_t count = withFinderInfo ? 2 : 1;
  // 26 + 12 = 38 with one entry, 50 with two. A fork of 100 bytes then puts the Finder data at
  // 150.
  const size_t forkOffset = kHeaderSize + count * kEntrySize;
  ByteWriter writer(ByteOrder::kBig);
  writer.u32(kDoubleMagic).u32(kVersion).zeros(kFillerSize).u16(static_cast<uint16_t>(count));
  writer.bytes(entryBytes(EntryID::kResourceFork, forkOffset, forkLength));
  if (withFinderInfo) writer.bytes(entryBytes(EntryID::kFinderInfo, forkOffset + forkLength, FinderInfo::kSize));
  return writer.take();
}

CInterfacePtr<IDataStream> openEntry(IDataStream* file, EntryID id) {
  const ErrorSilencer quiet;
  const auto entry = findEntry(file, id);
  return entry && entry->length > 0 ? newSubStream(file, entry->offset, entry->length) : nullptr;
}

std::optional<FinderInfo> readFinderInfo(IDataStream* file) {
  const ErrorSilencer quiet;
  const auto bytes = readEntry(file, EntryID::kFinderInfo, FinderInfo::kSize);
  return bytes ? FinderInfo::fromBytes(*bytes) : std::nullopt;
}

std::optional<CXString> readComment(IDataStream* file) {
  const ErrorSilencer quiet;
  const auto bytes = readEntry(file, EntryID::kComment, kLongestComment);
  // The test for emptiness also guards front() below.
  if (!bytes || bytes->empty()) return std::nullopt;
  // Some programs put the length before the text.
  const bool hasLength = bytes->front() + size_t{1} == bytes->size();
  ByteReader reader(*bytes);
  // Skips one byte or none: five bytes that begin with 4 are a length and four characters.
  reader.skip(hasLength);
  return text::decode(kEncodingMacRoman, reader.text(reader.remaining()));
}

}  // namespace apple_double
