/*
 * Fills a record from a metafile and draws it, as a thumbnail or at its own size. Both methods
 * take the format number as a MetafileKind, let ReadMetafileInfo check the stream against it, and
 * leave the drawing to RenderMetafile, which plays the file on a new canvas.
 */
#include "plugins/filters/metafile/wmf_reader.h"

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "plugins/filters/metafile/metafile_info.h"
#include "plugins/sdk/canvas/canvas_pixmap.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/metafile/metafile.h"

namespace {

using namespace record_field_uid;

// The order must be that of MetafileKind, because the index is cast to it: 0 is plain, 1 enhanced
// and 2 placeable.
constexpr tFormatInfoRec kFormats[] = {
    {"wmf", 200, "WMF ", "ogle"}, {"emf", 201, "EMF ", "ogle"}, {"apm", 202, "APM ", "ogle"}};
constexpr uint64_t kLargestMetafile = 256 << 20;

CInterfacePtr<IPixmap> RenderMetafile(IDataStream* stream, MetafileKind kind, gui::Size size) {
  const ErrorSilencer silence;
  const auto bytes = streams::readAll(stream, kLargestMetafile);
  if (!bytes) return nullptr;
  const auto pixmap = makeObject<CCanvasPixmap>();
  // The player gets only the metafile proper. The 22 bytes skipped are there, because the header
  // has been read before.
  const size_t start = kind == MetafileKind::kPlaceable ? kPlaceableHeaderSize : 0;
  const bool isDrawn = SUCCEEDED(pixmap->Open(size.width, size.height, 24)) &&
                       PlayMetafile(ByteSpan(*bytes).subspan(start), pixmap->canvas(), pixmap->canvas().bounds());
  return isDrawn ? pixmap.as<IPixmap>() : nullptr;
}

gui::Size thumbnailPixels(const tMetafileInfo& info, double side) {
  // The longer side gets the wanted length, and smaller drawings grow to it: 640x480 for a side of
  // 256 is scaled by 0.4 to 256x192.
  const double scale = side / std::max(info.pixelWidth, info.pixelHeight);
  return CanvasFitSize(info.pixelWidth * scale, info.pixelHeight * scale);
}

}  // namespace

CWmfReader::CWmfReader() : CFilterModule(filter::kPictureFields, kFormats) {}

HRESULT CWmfReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  const auto kind = static_cast<MetafileKind>(format);
  const auto stream = filter::openData(asset);
  tMetafileInfo info;
  if (!ReadMetafileInfo(stream, kind, &info)) return E_FAIL;
  SetFileFormatField(record, format);
  filter::storeReal(record, kWidth, info.width);
  filter::storeReal(record, kHeight, info.height);
  filter::storeReal(record, kHorizontalResolution, info.kResolution);
  filter::storeReal(record, kVerticalResolution, info.kResolution);
  filter::storeEntry(record, kColorMode, color_mode::kColor);
  if (!filter::wants(record, kThumbnail)) return S_OK;
  const auto drawing = RenderMetafile(stream, kind, thumbnailPixels(info, filter::thumbnailSize(options())));
  // A drawing that fails only leaves the thumbnail out; the fields from the header stand, and the
  // call succeeds.
  if (drawing) record->setPixmap(kThumbnail, drawing);
  return S_OK;
}

// The requested width and height are ignored: the picture comes at 96 pixels per inch, or at
// 640x480 for a plain metafile.
HRESULT CWmfReader::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t, int32_t,
                                   void** object) {
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  const auto kind = static_cast<MetafileKind>(format);
  const auto stream = filter::openData(asset);
  tMetafileInfo info;
  if (!ReadMetafileInfo(stream, kind, &info)) return E_FAIL;
  return filter::handOutObject(RenderMetafile(stream, kind, {info.pixelWidth, info.pixelHeight}), object);
}
