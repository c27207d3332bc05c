/*
 * Makes pixmaps from the pictures that an EPS file can hold. MakeEPSPreview() either takes a
 * stored thumbnail or goes through the image data, the TIFF part, an embedded JPEG and finally the
 * drawing, until one gives a result; null means that the next form is tried. The attempts share
 * document.reader and may leave it anywhere, so a search through it begins with a rewind.
 * FillColorSyncPreview() uses the same raster without matching its colours, and
 * MakeMacPictPreview() needs no document.
 */
#include "plugins/filters/eps/eps_preview.h"

#include <algorithm>

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "platform/media/color_matching.h"
#include "platform/media/still_image.h"
#include "plugins/filters/eps/artwork.h"
#include "plugins/filters/eps/eps_raster.h"
#include "plugins/sdk/canvas/canvas_pixmap.h"
#include "plugins/sdk/mac/mac_res_file.h"
#include "plugins/sdk/media/stream_source.h"
#include "plugins/sdk/metadata/photoshop_resources.h"
#include "plugins/sdk/pixmaps/ai_thumbnail_pixmap.h"
#include "plugins/sdk/pixmaps/color_sync_pixmap.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"

namespace {

using Pixmap = CInterfacePtr<IPixmap>;

// Any failure becomes null, so that the caller can go on to another form. The swap applies to
// pixels of three bytes; grey ones stay as they are.
Pixmap drawStill(media::ByteSource& source, media::Size size, bool swapsRedAndBlue = false) {
  auto image = media::StillImage::open(source);
  auto picture = image ? image->draw(size) : media::Result<media::Picture>(image.status());
  if (!picture) return nullptr;
  if (swapsRedAndBlue && picture->channels == 3) {
    for (size_t i = 0; i + 2 < picture->pixels.size(); i += 3) std::swap(picture->pixels[i], picture->pixels[i + 2]);
  }
  return makeObject<CGWorldPixmap>(std::move(*picture));
}

std::optional<EPSRaster> drawRaster(EPSDocument& document, media::Size size, EPSColors colors) {
  if (document.hasPlates()) {
    // Plates that are missing or do not fit together give nothing, and then the file's own image
    // data are tried.
    if (auto composed = ComposeDCSPlates(document.plates(), size, colors)) return composed;
  }
  return DecodeImageData(document.reader, size, colors);
}

Pixmap MakeTIFFPreview(EPSDocument& document, media::Size size) {
  const auto& header = document.reader.dosHeader();
  // An offset or length of 0 stands for no TIFF part.
  if (!header || header->tiff.offset == 0 || header->tiff.length == 0) return nullptr;
  const auto tiff = newSubStream(document.reader.stream(), header->tiff.offset, header->tiff.length);
  const auto length = tiff ? streams::size(tiff) : std::nullopt;
  if (!length) return nullptr;
  StreamSource source(tiff, *length);
  return drawStill(source, size);
}

/// One program puts a whole JPEG file between its own comments.
Pixmap MakeRevivPreview(EPSDocument& document, media::Size size) {
  constexpr std::string_view kJpegStart = "\xFF\xD8";
  CPSData& reader = document.reader;
  if (!document.info.creator.starts_with("Reviv") || !reader.PSRewind()) return nullptr;
  std::string text;
  while (reader.PSGetLine(&text)) {
    std::string_view line = text;
    if (!PSMatchPrefix(line, "%%BeginBinary:")) continue;
    // The announced length is held between 0 and what is left of the file before memory is taken:
    // 5000 with 3000 bytes left becomes 3000.
    const auto length = std::min<uint64_t>(std::max(PSGetInteger(line), 0), reader.remaining());
    std::vector<uint8_t> data(length);
    if (!reader.read(data)) return nullptr;
    const std::string_view bytes(reinterpret_cast<const char*>(data.data()), data.size());
    // Other bytes may stand before the JPEG data, so its start marker is searched for.
    const size_t start = bytes.find(kJpegStart);
    if (start == bytes.npos) return nullptr;
    media::MemorySource source(ByteSpan(data).subspan(start));
    return drawStill(source, size);
  }
  return nullptr;
}

Pixmap drawArtwork(EPSDocument& document, media::Size size) {
  // 10000 by 8000 is halved twice, to 2500 by 2000, as 5000 by 4000 is still above 16777216
  // pixels. A very narrow size can reach 0 on one side, which size.empty() catches below.
  constexpr uint64_t kMostPixels = 16 << 20;
  while (size.area() > kMostPixels) size = {size.width / 2, size.height / 2};
  const auto pixmap = makeObject<CCanvasPixmap>();
  const auto width = static_cast<int32_t>(size.width);
  const auto height = static_cast<int32_t>(size.height);
  if (size.empty() || FAILED(pixmap->Open(width, height, 24))) return nullptr;
  return RenderIllustrator(document.reader, pixmap->canvas(), {0, 0, width, height}) ? Pixmap(pixmap.get()) : nullptr;
}

// Compares the longer sides, so 160 by 120 is enough for 120 by 160.
bool isLargeEnough(media::Size found, media::Size wanted) {
  return std::max(found.width, found.height) >= std::max(wanted.width, wanted.height);
}

// Takes the old resource first, whose red and blue are exchanged. The size stands behind four
// skipped bytes, and the JPEG data begin at byte 28. Without either resource there are no bytes to
// read, and ok() ends the attempt.
Pixmap MakePhotoshopThumbnail(const EPSDocument& document, media::Size size, bool checksSize) {
  using namespace metadata::photoshop_resource;
  constexpr size_t kHeaderSize = 28;
  const auto& resources = document.info.photoshopResources;
  std::vector<uint8_t> found = metadata::findPhotoshopResource(resources, kOldThumbnail);
  const bool isOld = !found.empty();
  if (!isOld) found = metadata::findPhotoshopResource(resources, kThumbnail);
  ByteReader reader(found, ByteOrder::kBig);
  reader.skip(sizeof(uint32_t));
  const media::Size stored{reader.u32(), reader.u32()};
  reader.seek(kHeaderSize);
  if (!reader.ok() || (checksSize && !isLargeEnough(stored, size))) return nullptr;
  media::MemorySource source(reader.rest());
  return drawStill(source, size, isOld);
}

Pixmap MakeAI7Thumbnail(CPSData& reader, media::Size size, bool checksSize) {
  std::string text;
  std::string_view line;
  if (!reader.PSRewind()) return nullptr;
  do {
    if (!reader.PSGetLine(&text) || !text.starts_with('%')) return nullptr;
    // Set again after each read, since it is a view of `text`, which PSGetLine() overwrites.
    line = text;
  } while (!PSMatchPrefix(line, "%AI7_Thumbnail:"));
  const int32_t width = PSGetInteger(line);
  const int32_t height = PSGetInteger(line);
  const int32_t bits = PSGetInteger(line);
  if (width <= 0 || height <= 0 || bits <= 0) return nullptr;
  const media::Size stored{static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
  // Rejected when both sides are too small: 128 by 64 still passes for 100 by 100.
  if (checksSize && stored.width < size.width && stored.height < size.height) return nullptr;

  if (!reader.PSGetLine(&text) || !text.starts_with("%%BeginData:")) return nullptr;
  std::vector<uint8_t> data;
  // The hex digits stand behind a percent sign. The end of the file also ends the loop, and the
  // bytes so far are used.
  while (reader.PSGetLine(&text) && text.starts_with('%') && !text.starts_with("%%EndData")) {
    if (!PSHexToBytes(std::string_view(text).substr(1), text.size(), data)) return nullptr;
  }
  return newAIThumbnailPixmap(data, stored.width, stored.height, bits);
}

}  // namespace

Pixmap MakeEPSPreview(EPSDocument& document, EPSPreview kind, media::Size size) {
  const ErrorSilencer silence;
  if (kind != EPSPreview::kPicture) {
    const bool checksSize = kind == EPSPreview::kLargeStoredThumbnail;
    const Pixmap stored = MakePhotoshopThumbnail(document, size, checksSize);
    return stored ? stored : MakeAI7Thumbnail(document.reader, size, checksSize);
  }
  if (auto raster = drawRaster(document, size, EPSColors::kForScreen)) {
    // Pictures in other spaces are shown without the profile.
    if (raster->space == IccColorSpace::kCmyk) media::matchColors(raster->picture, document.profile());
    return makeObject<CGWorldPixmap>(std::move(raster->picture));
  }
  for (const auto make : {MakeTIFFPreview, MakeRevivPreview, drawArtwork}) {
    if (const Pixmap preview = make(document, size)) return preview;
  }
  return nullptr;
}

Pixmap MakeMacPictPreview(IAssetAccess* asset) {
  constexpr FourCC kPicture = "PICT"_fcc;
  const ErrorSilencer silence;
  CMacResFile fork;
  Handle data = nullptr;
  // Two fixed numbers go before whatever picture comes first. The pixmap is made while `fork` is
  // still open, since the handle came from it.
  if (!fork.Open(asset) || !(fork.GetResource(kPicture, 256, &data) || fork.GetResource(kPicture, 130, &data) ||
                             fork.GetIndResource(kPicture, 0, &data))) {
    return nullptr;
  }
  Pixmap pixmap;
  return SUCCEEDED(CGWorldPixmap::CreateFromPicture(handleBytes(data), pixmap.out())) ? pixmap : nullptr;
}

CInterfacePtr<IICCPixmap> FillColorSyncPreview(EPSDocument& document) {
  const ErrorSilencer silence;
  // Lab stays Lab here, and the profile goes along with the pixmap instead of being applied.
  auto raster = drawRaster(document, {}, EPSColors::kAsStored);
  if (!raster) return nullptr;
  return makeObject<CColorSyncPixmap>(std::move(raster->picture), raster->space, document.profile());
}
