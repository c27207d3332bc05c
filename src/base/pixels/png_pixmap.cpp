/*
 * Loads a PNG from memory, a stream or an asset and serves rectangles of its pixels. The sources
 * are wrapped in a CBaseDL and meet in Load, which decodes into a pixel map when the picture fits
 * the memory limit and can be allocated, and otherwise into a temporary file. Both stores hold
 * rows without padding, so getPixels uses the same offsets for either.
 */
#include "base/pixels/png_pixmap.h"

#include "base/error/error.h"
#include "base/pixels/png_decoder.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"

namespace {

template <class Source>
bool create(bool (CPNGPixmap::*load)(Source), Source source, IPixmap** pixmap) {
  const auto object = makeObject<CPNGPixmap>();
  // The object is handed out only after a successful load; otherwise `pixmap` is not touched here.
  return (object.get()->*load)(source) && SUCCEEDED(object.handOut(pixmap));
}

CInterfacePtr<IDataStream> newTemporaryStream() {
  const auto file = newFileRef();
  CInterfacePtr<IDataStream> stream;
  // A failure leaves the stream null, which decodeToFile checks.
  if (file && SUCCEEDED(file->makeTemporary(nullptr))) file->openStream(StreamMode::kReadWrite, stream.out());
  return stream;
}

}  // namespace

bool CPNGPixmap::CreateFromAssetAccess(IAssetAccess* asset, IPixmap** pixmap) {
  return create(&CPNGPixmap::LoadFromAssetAccess, asset, pixmap);
}

bool CPNGPixmap::CreateFromDataStream(IDataStream* stream, IPixmap** pixmap) {
  return create(&CPNGPixmap::LoadFromDataStream, stream, pixmap);
}

bool CPNGPixmap::CreateFromHandle(ConstHandle png, IPixmap** pixmap) {
  return CreateFromMemory(handleBytes(png), pixmap);
}

bool CPNGPixmap::CreateFromMemory(ByteSpan png, IPixmap** pixmap) {
  return create(&CPNGPixmap::LoadFromMemory, png, pixmap);
}

bool CPNGPixmap::LoadFromMemory(ByteSpan png) {
  // The reader lives only for this call. Load decodes the whole picture, so the caller's bytes are
  // not needed afterwards.
  CBaseDL data;
  return data.OpenFromMemory(png) && Load(data);
}

bool CPNGPixmap::LoadFromDataStream(IDataStream* stream) {
  CBaseDL data;
  return data.OpenFromDataStream(stream) && Load(data);
}

bool CPNGPixmap::LoadFromAssetAccess(IAssetAccess* asset) {
  CBaseDL data;
  return data.OpenFromAssetAccess(asset) && Load(data);
}

bool CPNGPixmap::Load(CBaseDL& data) {
  // The old picture goes first, so a failed load cannot leave its pixels behind under new
  // dimensions.
  map_ = {};
  rowFile_.release();
  pixels::PngDecoder decoder(data);
  if (!decoder.readHeader()) return false;
  depth_ = decoder.depth();
  width_ = decoder.width();
  height_ = decoder.height();

  OwnedPixelMap map;
  if (decoder.rowBytes() * height_ <= memoryLimit_) {
    // Running out of memory is no error here, because the picture can still go to a file.
    const ErrorSilencer silence;
    // Byte alignment adds no padding at depths 8 and 24, as getPixels relies on.
    upmNewPixelMap(decoder.width(), decoder.height(), decoder.depth(), RowAlignment::kByte, depth_ > 8, false, map);
  }
  // Covers both a picture over the limit and a failed allocation. No row has been read yet, so the
  // decoder can still start from the top.
  if (!map.pixels) return decodeToFile(decoder);
  if (!decoder.readInto(map)) return false;
  map_ = std::move(map);
  return true;
}

bool CPNGPixmap::decodeToFile(pixels::PngDecoder& decoder) {
  const auto file = newTemporaryStream();
  if (!file) return false;
  std::vector<uint8_t> row(decoder.rowBytes());
  for (int pass = 0; pass < decoder.passes(); ++pass) {
    for (uint64_t offset = 0; offset < height_ * row.size(); offset += row.size()) {
      // Later passes of an interlaced picture only add pixels, so the row must hold what the
      // earlier passes wrote. The first pass has nothing to read back.
      if (pass > 0 && !streams::readAt(file, offset, row)) return false;
      if (!decoder.readRow(row.data()) || FAILED(file->setPosition(offset)) || !streams::write(file, row)) return false;
    }
  }
  if (!decoder.finish()) return false;
  // Kept only once the picture is complete; an earlier failure leaves rowFile_ empty.
  rowFile_ = file;
  return true;
}

HRESULT CPNGPixmap::getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) {
  if (!isLoaded()) return E_FAIL;
  *depth = depth_;
  *width = width_;
  *height = height_;
  return S_OK;
}

HRESULT CPNGPixmap::getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                              void* buffer) {
  const PixelRect block{left, top, right, bottom};
  // Checked before anything is copied, since the loop trusts the rectangle and the buffer size.
  if (!isLoaded() || !block.liesWithin(width_, height_) || !block.fitsBuffer(depth_, bufferSize)) return E_FAIL;
  const size_t count = packedRowBytes(depth_, block.width());
  auto* out = static_cast<uint8_t*>(buffer);
  for (uint32_t y = top; y < bottom; ++y, out += count) {
    // In a 24-bit picture 10 pixels wide, the pixel at column 2 of row 1 starts at 30 + 6 = 36.
    const uint64_t offset = y * packedRowBytes(depth_, width_) + packedRowBytes(depth_, left);
    if (map_.pixels) {
      std::copy_n(map_.row(0) + offset, count, out);
    } else if (!streams::readAt(rowFile_, offset, {out, count})) {
      // Rows already copied stay in the buffer, so its content is not to be used after a failure.
      return E_FAIL;
    }
  }
  return S_OK;
}

HRESULT CPNGPixmap::getQuality(int32_t* quality) {
  *quality = quality_;
  return S_OK;
}

// The value is kept for getQuality; neither loading nor getPixels depends on it.
HRESULT CPNGPixmap::setQuality(int32_t quality) {
  quality_ = quality;
  return S_OK;
}
