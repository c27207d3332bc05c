/*
 * Turns the first 128 bytes of a stream into a MacBinaryHeader and back. Reading takes the fork
 * lengths and dates first, since the plausibility test for heads without a signature needs the
 * lengths, and decodes the names only once the head is accepted. Writing puts out no signature, so
 * a written head is recognised by that same test. Both directions rely on the one table of byte
 * offsets.
 */
#include "plugins/stores/mac_binary/mac_binary_header.h"

#include <algorithm>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/error/error.h"
#include "base/text/encoding.h"
#include "base/values/stream_access.h"

namespace {

constexpr uint32_t kSecondsFrom1904To1970 = 2'082'844'800;
// A name of 63 bytes fills bytes 2 to 64 and ends just before the type at 65.
constexpr size_t kLongestName = 63;
constexpr size_t kLongestWrittenName = 31;
constexpr uint32_t kLongestFork = 0x7FFFFF;
constexpr std::string_view kSignature = "mBIN";

enum Offset : size_t {
  kNameLength = 1,
  kName = 2,
  kType = 65,
  kFlagsHigh = 73,
  kFirstZero = 74,
  kSecondZero = 82,
  kForkLengths = 83,
  kFlagsLow = 101,
  kSignatureAt = 102,
  kEndOfReserved = 116,
};

/// Older dates are kept as they are.
uint32_t fromMacTime(uint32_t time) { return time >= kSecondsFrom1904To1970 ? time - kSecondsFrom1904To1970 : time; }

// Cuts at the first zero byte, so four zeros give an empty text.
CXString codeText(std::string_view code) {
  return text::decode(kEncodingMacRoman, code.substr(0, code.find('\0'))).value_or(u"");
}

/// Four characters, or zeros for a text of another length.
std::string codeBytes(const CXString& code) {
  const auto bytes = text::encode(kEncodingMacRoman, code.view());
  return bytes && bytes->size() == 4 ? *bytes : std::string(4, '\0');
}

/// Older files have no signature, so nearly all that must be zero in them is looked at. Pictures that begin with black
/// pixels can look alike, but then have no forks.
bool looksLikeHeader(ByteSpan head, const MacBinaryHeader& header, uint64_t fileSize) {
  const size_t nameLength = head[kNameLength];
  // The end is that of the last fork without its padding, so a file that lacks the final padding
  // still passes. With 300 data bytes and 10 in the resource fork it is 128 + 300 + 84 + 10 = 522.
  const uint64_t end = header.resourceLength > 0 ? header.resourceOffset() + header.resourceLength
                                                 : uint64_t{MacBinaryHeader::kSize} + header.dataLength;
  const auto isZero = [](uint8_t byte) { return byte == 0; };
  // The length is checked before the name is cut out, because a length byte of up to 255 would
  // reach past the 128 bytes. Asking for an end above 128 refuses a head whose forks are both
  // empty.
  return head[0] == 0 && head[kFirstZero] == 0 && head[kSecondZero] == 0 && nameLength >= 1 &&
         nameLength <= kLongestName && std::ranges::none_of(head.subspan(kName, nameLength), isZero) &&
         std::ranges::all_of(head.subspan(kSignatureAt, kEndOfReserved - kSignatureAt), isZero) &&
         header.resourceLength <= kLongestFork && end > MacBinaryHeader::kSize && fileSize >= end;
}

}  // namespace

std::optional<MacBinaryHeader> MacBinaryHeader::read(IDataStream* file) {
  const ErrorSilencer quiet;
  uint8_t bytes[kSize];
  const auto fileSize = streams::size(file);
  // A file of exactly 128 bytes is refused too, as nothing follows its head.
  if (!fileSize || *fileSize <= kSize || !streams::readAt(file, 0, bytes)) return std::nullopt;

  MacBinaryHeader header;
  ByteReader reader(bytes, ByteOrder::kBig);
  reader.seek(kForkLengths);
  header.dataLength = reader.u32();
  header.resourceLength = reader.u32();
  header.created = fromMacTime(reader.u32());
  header.modified = fromMacTime(reader.u32());
  reader.seek(kSignatureAt);
  if (!reader.consume(kSignature) && !looksLikeHeader(bytes, header, *fileSize)) return std::nullopt;

  reader.seek(kName);
  // With a signature the name length has not been checked, so it is limited to the 126 bytes left
  // in the head.
  const auto name = text::decode(kEncodingMacRoman, reader.text(std::min<size_t>(bytes[kNameLength], kSize - kName)));
  reader.seek(kType);
  header.type = codeText(reader.text(4));
  header.creator = codeText(reader.text(4));
  header.finderFlags = static_cast<uint16_t>(bytes[kFlagsHigh] << 8 | bytes[kFlagsLow]);
  if (!name) return std::nullopt;
  header.name = *name;
  return header;
}

std::vector<uint8_t> MacBinaryHeader::toBytes() const {
  const std::string stored = text::encode(kEncodingMacRoman, name.view()).value_or("").substr(0, kLongestWrittenName);
  ByteWriter bytes(ByteOrder::kBig);
  // The size is taken after the name has been written, since C++17 evaluates the earlier calls of
  // a chain first. The zeros then reach exactly to byte 65.
  bytes.u8(0).u8(static_cast<uint8_t>(stored.size())).text(stored).zeros(kType - bytes.size());
  // The nine zeros fill bytes 74 to 82, whose first and last looksLikeHeader checks.
  bytes.text(codeBytes(type)).text(codeBytes(creator)).u8(finderFlags >> 8).zeros(kForkLengths - kFirstZero);
  bytes.u32(dataLength).u32(resourceLength);
  bytes.u32(created + kSecondsFrom1904To1970).u32(modified + kSecondsFrom1904To1970);
  // From byte 99 on all is zero, which includes bytes 102 to 115 that a head without a signature
  // must have empty.
  return bytes.zeros(kSize - bytes.size()).take();
}
