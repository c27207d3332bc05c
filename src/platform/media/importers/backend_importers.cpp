// SGI and Targa. Their headers are read here, so that describing a file loads nothing;
// FFmpeg decodes the pixels.
#include "platform/media/backend.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/source_reader.h"

namespace media {
namespace {

using namespace std::string_view_literals;

// Carries the description that an open function has read from the header, and leaves the pixels to
// the backend. It keeps a reference, so the source must outlive it.
class BackendImporter final : public Importer {
 public:
  BackendImporter(ByteSource& source, const ImageInfo& info) : source_(source) { info_ = info; }

  void decode(RowSink& sink) override { decodeWithBackend(info_, source_, sink); }

 private:
  ByteSource& source_;
};

}  // namespace

// Called for decoding only, so a missing backend does not keep a file from being described.
const Backend& requireBackend() {
  const Backend* backend = loadBackend();
  require(backend != nullptr, Status::kUnavailable);
  return *backend;
}

// Compares the size with the amount of data first, before the backend is loaded and the whole
// source is read into memory.
void decodeWithBackend(const ImageInfo& info, ByteSource& source, RowSink& sink) {
  requireDataFor(info.size, source, kMostPixelsPerBackendByte);
  requireBackend().decodeStill(info, SourceReader(source, std::endian::big).block(source.size()), sink);
}

std::unique_ptr<Importer> openSgi(ByteSource& source, const FileHead& head) {
  constexpr uint64_t kSampleBytesField = 3;
  // The first signature ends in a zero byte, which would be lost without the sv suffix; the second
  // has none.
  if (!startsWith(head, "\x01\xDA\x00"sv) && !startsWith(head, "\x01\xDA\x01")) return nullptr;
  SourceReader reader(source, std::endian::big, kSampleBytesField);
  ImageInfo info{.format = ImageFormat::kSgi, .bitsPerSample = reader.u8() * 8U};
  reader.skip(sizeof(uint16_t));
  // Braces evaluate from left to right, so the width is read before the height.
  info.size = {reader.u16(), reader.u16()};
  const uint16_t channels = reader.u16();
  if (channels < 3) info.model = ColorModel::kGrey;
  // One channel is grey, two are grey with alpha, three are colour and four are colour with alpha.
  info.hasAlpha = channels == 2 || channels == 4;
  return std::make_unique<BackendImporter>(source, info);
}

// Targa has no signature at its start, so several header fields have to make sense together before
// the file is accepted.
std::unique_ptr<Importer> openTarga(ByteSource& source, const FileHead& head) {
  enum Field { kHasMap = 1, kType = 2, kMapDepth = 7, kWidth = 12, kDepth = 16, kDescriptor = 17, kEnd = 18 };
  enum Type { kMapped = 1, kTrueColor = 2, kGrey = 3, kRunLength = 8 };
  constexpr uint8_t kAlphaBits = 0x0F;
  const auto isDepth = [](uint8_t bits) { return bits == 15 || (bits >= 8 && bits <= 32 && bits % 8 == 0); };
  // Drops the run-length bit: type 10 becomes 2, true colour. The backend gets the whole file and
  // sees the bit itself.
  const int type = head[kType] & ~kRunLength;
  // A true-colour or grey file may carry a map too, but a mapped one must.
  const bool mapFits = head[kHasMap] == 1 ? isDepth(head[kMapDepth]) : head[kHasMap] == 0 && type != kMapped;
  if (source.size() <= kEnd || type < kMapped || type > kGrey || !mapFits || !isDepth(head[kDepth])) return nullptr;

  SourceReader reader(source, std::endian::little, kWidth);
  ImageInfo info{.format = ImageFormat::kTarga, .size = {reader.u16(), reader.u16()}};
  if (info.size.empty()) return nullptr;
  if (type == kMapped) info.model = ColorModel::kPalette;
  if (type == kGrey) info.model = ColorModel::kGrey;
  // Alpha needs both a pixel with room for it and a descriptor that states alpha bits.
  info.hasAlpha = head[kDepth] == (type == kGrey ? 16 : 32) && (head[kDescriptor] & kAlphaBits) != 0;
  return std::make_unique<BackendImporter>(source, info);
}

}  // namespace media
