// The headers of AVI files, for what the media layer doesn't tell.
#include "platform/com/four_cc.h"
#include "plugins/sdk/video/video_reader.h"

namespace {

// ReadBits takes the first byte as the highest, but AVI stores numbers lowest byte first: 38 00 00
// 00 becomes 56 after the swap. Codes such as "LIST" are compared unswapped.
uint32_t readNumber(StreamBits& bits) { return byteSwapped(bits.ReadBits(32)); }

/// Answers the number of streams; 0 for a bad header.
uint32_t readMainHeader(StreamBits& bits, VideoInfo& info) {
  constexpr uint32_t kLeastBytes = 56;
  constexpr double kMicroseconds = 1e6;
  const uint32_t size = readNumber(bits);
  // Counted from behind the size field. Seeking here at the end passes over whatever the header
  // holds beyond the fields read.
  const uint64_t end = bits.position() + size;
  const uint32_t period = readNumber(bits);
  // The period is a divisor below, so 0 has to be refused first.
  if (size < kLeastBytes || period == 0) return 0;
  fillIn(info.bitRate, readNumber(bits) * 8);
  // The period is the microseconds for a frame: 40000 gives 25 frames a second. A rate that is
  // already known stays.
  if (info.frameRate <= 0) info.frameRate = kMicroseconds / period;
  bits.skipBits(16 * 8);  // Padding, flags, number of frames, first frame.
  const uint32_t streams = readNumber(bits);
  bits.skipBits(32);
  fillIn(info.size.width, readNumber(bits));
  fillIn(info.size.height, readNumber(bits));
  const bool known = bits.ok();
  bits.seek(end);
  return known ? streams : 0;
}

void readSoundFormat(StreamBits& bits, uint32_t rate, VideoInfo& info) {
  bits.skipBits(16);
  fillIn(info.channels, byteSwapped(static_cast<uint16_t>(bits.ReadBits(16))));
  fillIn(info.sampleRate, readNumber(bits));
  fillIn(info.audioBitRate, readNumber(bits) * 8);
  fillIn(info.audioBitRate, rate * 8);  // This counts bytes only in some files.
}

// Expects to stand at the start of a list and, on success, leaves the reader at its end, where the
// next call begins.
bool readStreamList(StreamBits& bits, VideoInfo& info) {
  constexpr uint32_t kLeastBytes = 64;
  constexpr uint32_t kLeastHeaderBytes = 48;
  constexpr uint32_t kLeastSoundBytes = 16;
  constexpr uint32_t kLeastVideoBytes = 40;
  if (bits.ReadBits(32) != "LIST"_fcc) return false;
  const uint32_t size = readNumber(bits);
  const uint64_t end = bits.position() + size;
  if (size < kLeastBytes || bits.ReadBits(32) != "strl"_fcc || bits.ReadBits(32) != "strh"_fcc) return false;
  const uint32_t headerSize = readNumber(bits);
  const uint64_t headerEnd = bits.position() + headerSize;
  const uint32_t type = bits.ReadBits(32);
  const CXString codec = bits.readText(4);
  bits.skipBits(16 * 8);  // Flags, priority, first frame, unit of the rate.
  const uint32_t rate = readNumber(bits);
  // Only 28 bytes of the header were read, and it has at least 48, so the format has to be found
  // by its stated length.
  bits.seek(headerEnd);
  if (headerSize < kLeastHeaderBytes || bits.ReadBits(32) != "strf"_fcc) return false;

  const uint32_t formatSize = readNumber(bits);
  if (type == "auds"_fcc && formatSize >= kLeastSoundBytes) {
    readSoundFormat(bits, rate, info);
    fillIn(info.audioCodec, codec);
  } else if (type == "vids"_fcc && formatSize >= kLeastVideoBytes) {
    // Skips the format's own size field, which stands before the width.
    bits.skipBits(32);
    fillIn(info.size.width, readNumber(bits));
    fillIn(info.size.height, readNumber(bits));
    fillIn(info.videoCodec, codec);
  } else {
    // A stream that is neither sound nor video, or whose format is too short, makes
    // ParseAviHeaders fail as a whole.
    return false;
  }
  const bool known = bits.ok();
  bits.seek(end);
  return known;
}

}  // namespace

bool CVideoReader::ParseAviHeaders(VideoInfo& info) {
  // Runs before the file type is known, so these rates are corrected even when the answer is
  // false.
  if (info.bitRate > 0) {
    // A part that is larger than the whole was only a guess.
    if (info.videoBitRate > info.bitRate) info.videoBitRate = 0;
    if (info.audioBitRate > info.bitRate) info.audioBitRate = 0;
  }
  constexpr uint32_t kMostStreams = 2;
  StreamBits bits(stream_);
  bool isAvi = bits.ReadBits(32) == "RIFF"_fcc;
  bits.skipBits(32);
  isAvi = isAvi && bits.ReadBits(32) == "AVI "_fcc && bits.ReadBits(32) == "LIST"_fcc;
  bits.skipBits(32);
  if (!isAvi || bits.ReadBits(32) != "hdrl"_fcc || bits.ReadBits(32) != "avih"_fcc) return false;
  // A bad main header gives 0 streams: the loop is passed over and the answer is false. Streams
  // after the second are not looked at.
  const uint32_t streams = std::min(readMainHeader(bits, info), kMostStreams);
  for (uint32_t i = 0; i < streams; ++i) {
    if (!readStreamList(bits, info)) return false;
  }
  return streams > 0;
}
