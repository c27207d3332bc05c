#include "base/pixels/jpeg_utilities.h"
#include "base/pixels/pixel_map_jpeg.h"
#include "base/pixels/pixel_transforms.h"
#include "base/pixels/png_utilities.h"
#include "base/pixels/thumbnail.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "cataloging/assets/asset.h"
#include "interfaces/assets/asset_access.h"
#include "java/peers.h"
#include "java/pictures/asset_pixmap.h"
#include "java/pictures/picture_format.h"
#include "services/pack/orvid_package.h"

namespace {

using Bytes = std::vector<uint8_t>;

/// The quality runs from 0 to 10.
bool getAsJPEG(COrvidPackage* picture, uint32_t size, uint32_t rotation, uint32_t quality, Bytes* jpeg) {
  if (size == 0) return fail(Error::kBadArgument);
  CInterfacePtr<IPack> pack;
  CInterfacePtr<IPixmap> pixmap;
  PictureFormat format;
  if (!picture->getData(pack.out()) || FAILED(componentsFactory()->newPixmapFromThumbnail(pack, pixmap.out())) ||
      !format.read(pixmap)) {
    return false;
  }
  const auto operations = pixmap.as<IPixmapOperations>();
  const auto stream = newMemoryStream();
  const PictureFormat wanted = format.fittedInto(size);
  if (!operations || !stream || (wanted != format && FAILED(wanted.apply(operations))) ||
      operations->rotate(quarterTurns(rotation)) != S_OK ||
      FAILED(operations->writeJPEG(std::min(quality / 10.0, 1.0), stream))) {
    return false;
  }
  auto bytes = streams::readAll(stream);
  if (bytes) *jpeg = std::move(*bytes);
  return bytes.has_value();
}

/// The quality runs from 0 to 10.
bool rotateJpeg(CDataStream* input, OutputStream output, int32_t rotation, uint32_t quality) {
  constexpr uint64_t kLongest = INT32_MAX;
  uint64_t size = 0;
  if (!input->getSize(&size) || !input->setPos(0)) return false;
  if (size > kLongest) return fail(Error::kBadArgument);
  Bytes jpeg(size);
  OwnedPixelMap map;
  if (!input->read(jpeg.data(), size)) return false;
  if (!upmNewDisplayPixelMapFromJPEG(jpeg, RowAlignment::kByte, 0, 0, map)) return fail(Error::kBadArgument);
  const auto percent = static_cast<int32_t>(std::clamp<uint64_t>(uint64_t{quality} * 10, 1, 100));
  return upmRotatePixelMap(map, rotation) && upmPixelMapToJPEGStream(map, percent, [&](ByteSpan piece) {
           return output.stream->write(piece.data(), piece.size());
         });
}

bool putPicture(COrvidPackage* pack, int32_t width, int32_t height, int32_t depth, bool isColor,
                thumbnail::Compression compression, const Bytes& data) {
  return pack->putInt32(thumbnail::kWidth, width) && pack->putInt32(thumbnail::kHeight, height) &&
         pack->putInt32(thumbnail::kDepth, depth) &&
         pack->putInt32(thumbnail::kColorKind, isColor ? thumbnail::kColor : thumbnail::kGrey) &&
         pack->putInt32(thumbnail::kCompression, compression) &&
         pack->putItemData(thumbnail::kData, pack_type::kByte, data);
}

bool putJPEG(COrvidPackage* pack, const Bytes& data) {
  int32_t width = 0;
  int32_t height = 0;
  int32_t depth = 0;
  if (!jpegGetInfoBuffer(data, &width, &height, &depth)) return fail(Error::kBadArgument);
  return putPicture(pack, width, height, depth, depth > 8, thumbnail::kJpeg, data);
}

bool putPNG(COrvidPackage* pack, const Bytes& data) {
  int32_t width = 0;
  int32_t height = 0;
  int32_t depth = 0;
  bool isColor = false;
  if (!pngGetInfoBuffer(data, width, height, depth, isColor)) return fail(Error::kBadArgument);
  return putPicture(pack, width, height, depth, isColor, thumbnail::kPng, data);
}

/// Null for an asset that cannot be read.
bool readJPEGInfo(CAsset* asset, IPack** info) {
  const auto access = [asset] {
    const ErrorSilencer silence;
    return asset->access();
  }();
  CInterfacePtr<IDataStream> stream;
  int32_t width = 0;
  int32_t height = 0;
  int32_t depth = 0;
  if (!access) return true;
  if (FAILED(access->OpenDataStream(StreamMode::kRead, stream.out()))) return false;
  if (!jpegGetInfoStream(stream, &width, &height, &depth)) return fail(Error::kBadArgument);
  return SUCCEEDED(
      packs::record(thumbnail::kWidth, width, thumbnail::kHeight, height, thumbnail::kDepth, depth).handOut(info));
}

using Class = java::Pixmap;
constexpr JavaMethod kNatives[] = {
    {Class::getAsJPEG, native<getAsJPEG>()},
    {Class::rotateJpeg, native<rotateJpeg>()},
    {Class::createPixmapPackFromJPEG, native<putJPEG>()},
    {Class::createPixmapPackFromPNG, native<putPNG>()},
    {Class::readJPEGInfoFromAsset1, native<readJPEGInfo>()},
    {Class::createFromAsset1, native<createPixmapFromAsset>()},
};

}  // namespace

CJNIClassRegistration java::Pixmap::registration = javaClass<java::Pixmap, kNatives>();
