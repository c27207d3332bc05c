/*
 * Finds frames by name in the body of an ID3 tag. A caller first has the ten header bytes read,
 * then hands over the body, which is kept in memory and walked from its start at every search. The
 * three versions differ in name length, size encoding and flags, and the helpers of the search
 * settle these from the stored version.
 */
#include "plugins/filters/mp3/id3_frames.h"

#include <algorithm>

namespace {

constexpr uint8_t kUnsynchronised = 0x80;
constexpr uint8_t kExtendedHeader = 0x40;
constexpr uint8_t kFooter = 0x10;

// Of a frame in version 4.
constexpr uint16_t kFrameUnsynchronised = 2;
constexpr uint16_t kFrameHasLength = 1;

/// Four bytes that keep their highest bits clear.
constexpr uint32_t fromGroupsOf7(uint32_t value) {
  // Closes the gaps of one bit between the bytes: 00 00 02 01 becomes 0x100 + 1 = 257.
  return (value & 0x7F) | (value & 0x7F00) >> 1 | (value & 0x7F0000) >> 2 | (value & 0x7F000000) >> 3;
}

/// Writers put a zero byte behind every 255, so that players find no sound in a tag.
void resynchronise(std::vector<uint8_t>& bytes) {
  size_t kept = 0;
  for (size_t i = 0; i < bytes.size(); ++i) {
    // Looking at the byte before is possible in place, since writing never overtakes reading. FF
    // 00 00 becomes FF 00: just the first zero goes.
    const bool isInserted = i > 0 && bytes[i] == 0 && bytes[i - 1] == 0xFF;
    if (!isInserted) bytes[kept++] = bytes[i];
  }
  bytes.resize(kept);
}

size_t extendedHeaderSize(uint8_t version, ByteSpan body) {
  const uint32_t size = ByteReader(body, ByteOrder::kBig).u32();
  // Version 3 does not count the four bytes of the size itself, version 4 does: a stored 6 means
  // 10 bytes or 6.
  return version == 3 ? size_t{size} + sizeof size : fromGroupsOf7(size);
}

bool isPadding(std::string_view name) {
  // Also true for an empty name, which is how leadsOn recognises the end of the body.
  return std::ranges::all_of(name, [](char letter) { return letter == 0; });
}

bool isFrameName(std::string_view name) {
  return std::ranges::all_of(name, [](char c) { return (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9'); });
}

}  // namespace

std::optional<Id3Frames::Header> Id3Frames::readHeader(ByteSpan bytes) {
  ByteReader reader(bytes, ByteOrder::kBig);
  if (!reader.consume("ID3")) return std::nullopt;
  Header header{.version = reader.u8()};
  reader.skip(1);
  header.flags = reader.u8();
  header.size = fromGroupsOf7(reader.u32());
  header.hasFooter = header.version == 4 && (header.flags & kFooter) != 0;
  return reader.ok() ? std::optional(header) : std::nullopt;
}

Id3Frames::Id3Frames(const Header& header, std::vector<uint8_t> body)
    : version_(header.version), body_(std::move(body)) {
  isWhollyUnsynchronised_ = (header.flags & kUnsynchronised) != 0;
  // In version 4 the frame sizes count the bytes as stored, so there contentOf does this frame by
  // frame. Before that it must precede the next line, as start_ is an offset into the cleaned
  // body.
  if (isWhollyUnsynchronised_ && version_ < 4) resynchronise(body_);
  if (version_ >= 3 && header.flags & kExtendedHeader) start_ = extendedHeaderSize(version_, body_);
}

std::optional<std::vector<uint8_t>> Id3Frames::find(std::string_view name, const Test& test) const {
  ByteReader reader(body_, ByteOrder::kBig);
  reader.skip(start_);
  while (reader.ok() && !reader.atEnd()) {
    const std::string_view found = reader.text(nameSize());
    const uint32_t size = readSize(reader);
    const uint16_t flags = hasShortNames() ? 0 : reader.u16();
    if (!reader.ok() || isPadding(found)) break;
    // The last frame of a body that was cut short yields what is left of it.
    const ByteSpan content = reader.bytes(std::min<size_t>(size, reader.remaining()));
    if (found != name) continue;
    auto whole = contentOf(content, flags);
    // Without a test the first frame of the name ends the search, even an unreadable one; with a
    // test the search goes on past those.
    if (!test || (whole && test(*whole))) return whole;
  }
  return std::nullopt;
}

uint32_t Id3Frames::readSize(ByteReader& reader) const {
  if (hasShortNames()) {
    const uint32_t high = reader.u8();
    return high << 16 | reader.u16();
  }
  const uint32_t plain = reader.u32();
  return version_ == 4 ? sizeInVersion4(reader, plain) : plain;
}

/// Sizes are in groups of 7 bits, but some programs write them as in version 3.
uint32_t Id3Frames::sizeInVersion4(const ByteReader& reader, uint32_t plain) const {
  // A high bit cannot occur in groups of 7, so this is a plain number.
  if (plain & 0x80808080) return plain;
  const uint32_t grouped = fromGroupsOf7(plain);
  // 00 00 01 00 is 128 in groups and 256 plain. The plain reading wins only if it alone leads to
  // something sensible; sizes below 128 are the same in both.
  return !leadsOn(reader, grouped) && leadsOn(reader, plain) ? plain : grouped;
}

/// Whether another frame, the padding or the end follows a frame of this size, whose flags are next.
bool Id3Frames::leadsOn(const ByteReader& reader, uint32_t size) const {
  ByteReader next(reader);
  // Works on a copy, so the caller's reader stays before the flags. The 64-bit sum cannot wrap for
  // a huge size.
  if (!next.skip(sizeof(uint16_t) + uint64_t{size})) return false;
  const std::string_view name = next.text(std::min(nameSize(), next.remaining()));
  return isPadding(name) || (name.size() == nameSize() && isFrameName(name));
}

std::optional<std::vector<uint8_t>> Id3Frames::contentOf(ByteSpan bytes, uint16_t flags) const {
  const uint16_t understood = version_ == 4 ? kFrameUnsynchronised | kFrameHasLength : 0;
  if (flags & ~understood) return std::nullopt;
  // Four bytes with the length stand before the content and are not part of it.
  if (flags & kFrameHasLength) bytes = bytes.subspan(std::min(bytes.size(), sizeof(uint32_t)));
  std::vector<uint8_t> content(bytes.begin(), bytes.end());
  const bool isUnsynchronised = version_ == 4 && (isWhollyUnsynchronised_ || flags & kFrameUnsynchronised);
  if (isUnsynchronised) resynchronise(content);
  return content;
}
