/*
 * Tells by its first bytes whether a source is a movie or a sound: the head is compared with known
 * signatures, still pictures in the same container are taken out again, and a head without a match
 * may still be a transport stream.
 */
#include <algorithm>
#include <array>

#include "platform/media/byte_source.h"
#include "platform/media/formats.h"

namespace media {
namespace {

using namespace std::string_view_literals;

struct Signature {
  size_t offset;
  std::string_view bytes;
};

constexpr size_t kHeadBytes = 16;

constexpr Signature kMovies[] = {
    {4, "ftyp"},
    {4, "moov"},
    {4, "mdat"},
    {8, "AVI "},
    {8, "WAVE"},
    {8, "AIFF"},
    {8, "AIFC"},
    {0, "OggS"},
    {0, "fLaC"},
    {0, "ID3"},
    {0, ".snd"},
    {0, "FLV\x01"},
    {0, "\x1A\x45\xDF\xA3"},  // Matroska
    {0, "\x30\x26\xB2\x75"},  // ASF
    {0, "\0\0\x01\xBA"sv},    // MPEG program stream
    {0, "\0\0\x01\xB3"sv},    // MPEG video
};

// These also match "ftyp" in kMovies, so they must be able to veto it: "ftypheic" is refused,
// "ftypisom" accepted.
constexpr Signature kStills[] = {
    {4, "ftyphei"}, {4, "ftypmif1"}, {4, "ftypavif"}, {4, "ftypcrx "}, {4, "ftypjp"},
};

/// Each packet of a transport stream begins with the same byte.
bool beginsWithPackets(ByteSource& source) {
  constexpr uint8_t kSync = 0x47;
  constexpr size_t kPacket = 188;
  // Two packets and the first byte of a third, to check positions 0, 188 and 376.
  std::array<uint8_t, 2 * kPacket + 1> packets{};
  return source.readAt(0, packets) == packets.size() && packets[0] == kSync && packets[kPacket] == kSync &&
         packets[2 * kPacket] == kSync;
}

}  // namespace

bool IsRegisteredMediaFile(ByteSource& source) {
  std::array<uint8_t, kHeadBytes> bytes{};
  // With 16 bytes present, substr can't start beyond the end.
  if (source.readAt(0, bytes) < bytes.size()) return false;
  const std::string_view head(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  const auto matches = [head](const Signature& signature) {
    return head.substr(signature.offset).starts_with(signature.bytes);
  };
  if (std::ranges::any_of(kMovies, matches)) return std::ranges::none_of(kStills, matches);
  return beginsWithPackets(source);
}

}  // namespace media
