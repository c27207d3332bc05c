/*
 * Recognises an MP3 file by its first bytes, reads its tags and decodes the header of the first
 * sound frame. The constructor keeps the stream only if the check and the reading of tags succeed,
 * and GetFrameInfo() depends on that: the sizes of the tags tell it where the sound begins and how
 * many bytes it has. Errors are silenced throughout, so failure shows only in an empty result.
 */
#include "plugins/filters/mp3/mp3_reader.h"

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/media/mpeg_sound_rates.h"

namespace {

constexpr int32_t kReservedLayer = 0;
constexpr size_t kHeaderSize = 4;

/// Takes a header's fields from its highest bits on.
class Bits {
 public:
  // The counts taken from one header may add up to 32 at most.
  explicit Bits(uint32_t value) : value_(value) {}
  int32_t take(int count) {
    left_ -= count;
    return static_cast<int32_t>(value_ >> left_ & ((1U << count) - 1));
  }

 private:
  const uint32_t value_;
  int left_ = 32;
};

std::optional<tMP3FrameInfo> parseHeader(uint32_t header) {
  constexpr int kSyncBits = 11;
  Bits bits(header);
  // FF FB 90 64 passes with its eleven set bits and then gives version 3, layer 1, no checksum,
  // bit rate index 9 and sample rate index 0.
  if (bits.take(kSyncBits) != (1 << kSyncBits) - 1) return std::nullopt;
  // The initialisers run in this order.
  const tMP3FrameInfo info{.version = bits.take(2),
                           .layer = bits.take(2),
                           .isUnprotected = bits.take(1) != 0,
                           .bitRateIndex = bits.take(4),
                           .sampleRateIndex = bits.take(2),
                           .isPadded = bits.take(1) != 0,
                           .isPrivate = bits.take(1) != 0,
                           .channelMode = bits.take(2),
                           .modeExtension = bits.take(2),
                           .isCopyrighted = bits.take(1) != 0,
                           .isOriginal = bits.take(1) != 0,
                           .emphasis = bits.take(2)};
  // AAC files begin in the same way.
  return info.layer == kReservedLayer ? std::nullopt : std::optional(info);
}

}  // namespace

int32_t tMP3FrameInfo::bitRate() const { return mpegSoundBitRate(version, layer, bitRateIndex); }

int32_t tMP3FrameInfo::sampleRate() const { return mpegSoundSampleRate(version, sampleRateIndex); }

bool IsMP3Stream(IDataStream* stream) {
  const ErrorSilencer silence;
  std::array<uint8_t, kHeaderSize> start;
  // The size must exceed the four bytes of a header, so a header alone is refused.
  if (!stream || streams::size(stream).value_or(0) <= start.size() || !streams::readAt(stream, 0, start)) return false;
  // Either a tag or a layer III header: FB and FA are MPEG 1 without and with a checksum, F3 is
  // MPEG 2 without one.
  ByteReader reader(start);
  return reader.consume("ID3") || reader.consume("\xFF\xFB") || reader.consume("\xFF\xFA") ||
         reader.consume("\xFF\xF3");
}

CMP3Reader::CMP3Reader(IAssetAccess* asset) {
  const ErrorSilencer silence;
  const auto stream = filter::openData(asset);
  if (stream && IsMP3Stream(stream) && ReadTags(stream)) stream_ = stream;
}

std::optional<tMP3FrameInfo> CMP3Reader::GetFrameInfo() const {
  constexpr double kBytesPerKilobit = 125;
  const ErrorSilencer silence;
  std::array<uint8_t, kHeaderSize> header;
  if (!stream_ || !streams::readAt(stream_, GetID3v2Size(), header)) return std::nullopt;
  auto info = parseHeader(ByteReader(header, ByteOrder::kBig).u32());
  const auto size = streams::size(stream_);
  if (!info || !size) return std::nullopt;
  const uint64_t tags = GetID3v1Size() + GetID3v2Size();
  // Guards the unsigned subtraction and the division; otherwise the duration stays 0. At 128
  // kbit/s a second takes 16000 bytes, so 1600000 bytes of sound last 100 seconds.
  if (*size >= tags && info->bitRate() > 0) {
    info->duration = static_cast<double>(*size - tags) / (info->bitRate() * kBytesPerKilobit);
  }
  return info;
}
