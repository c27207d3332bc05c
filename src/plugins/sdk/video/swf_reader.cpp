// The header of Flash movies.
#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/video/mpeg_pixmap.h"
#include "plugins/sdk/video/video_reader.h"

namespace {

constexpr uint64_t kHeadBytes = 1024;
constexpr size_t kSignatureBytes = 8;

/// What follows the signature and the length, unpacked; empty for another file.
std::vector<uint8_t> readHead(IDataStream* stream) {
  const ErrorSilencer silence;
  const auto head = filter::readHead(stream, kHeadBytes);
  if (!head || head->size() <= kSignatureBytes || (*head)[1] != 'W' || (*head)[2] != 'S') return {};
  const ByteSpan body = ByteSpan(*head).subspan(kSignatureBytes);
  // F marks a plain body and C one packed by zlib; any other first letter is turned down.
  if (head->front() == 'F') return {body.begin(), body.end()};
  if (head->front() != 'C') return {};
  std::vector<uint8_t> unpacked(kHeadBytes);
  const auto codec = newZLibCodec();
  auto packedSize = static_cast<uint32_t>(body.size());
  auto size = static_cast<uint32_t>(unpacked.size());
  // The rest of the file is missing, so this cannot end well.
  if (codec) codec->decompressPart(body.data(), &packedSize, unpacked.data(), &size, false);
  // `size` starts as the room of 1024 bytes and is then taken as what came out. Without a codec
  // the zeros stay, and ReadSwfInfo refuses them for their empty rectangle.
  unpacked.resize(std::min<size_t>(size, kHeadBytes));
  return unpacked;
}

}  // namespace

bool CVideoReader::ReadSwfInfo(VideoInfo& info) {
  constexpr uint32_t kTwipsPerPixel = 20;
  const std::vector<uint8_t> head = readHead(stream_);
  if (head.empty()) return false;
  StreamBits bits(newMemoryStream(head));
  // These five bits tell how long each of the four sides is. With 15 the rectangle takes 5 + 4 *
  // 15 = 65 bits, and the frame rate begins at byte 9.
  const uint32_t sideBits = bits.ReadBits(5);
  const uint32_t left = bits.ReadBits(sideBits);
  const uint32_t right = bits.ReadBits(sideBits);
  const uint32_t top = bits.ReadBits(sideBits);
  const uint32_t bottom = bits.ReadBits(sideBits);
  bits.AlignToByte();
  if (!bits.ok() || left >= right || top >= bottom) return false;
  // A width of 11000 twips gives 550 pixels; a remainder is dropped.
  fillIn(info.size, media::Size{(right - left) / kTwipsPerPixel, (bottom - top) / kTwipsPerPixel});

  ByteReader reader(head);
  reader.seek(bits.position());
  // Fixed point with 8 bits behind the point: 0x1800 gives 24.
  const double frameRate = reader.u16() / 256.0;
  const uint16_t frames = reader.u16();
  fillIn(info.frameRate, frameRate);
  if (frameRate > 0) fillIn(info.duration, frames / frameRate);
  // Asked before the colour is read, so a head that ends behind the frame count still counts as
  // known.
  const bool known = reader.ok();
  reader.skip(2);  // Of the tag with the colour.
  reader.readInto(backgroundColour_);
  return known;
}

// The frame is one solid colour. ReadSwfInfo has to run first for it to be the movie's own.
CInterfacePtr<IPixmap> CVideoReader::GetSwfFrame(media::Size size) const {
  const auto frame = makeObject<CMPEGPixmap>();
  return SUCCEEDED(frame->InitSolidColour(size, backgroundColour_)) ? frame : nullptr;
}
