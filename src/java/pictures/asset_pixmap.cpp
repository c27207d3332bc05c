#include "java/pictures/asset_pixmap.h"

#include "base/error/error.h"
#include "base/pixels/thumbnail.h"
#include "base/values/value_objects.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/environments.h"
#include "interfaces/assets/filter_mgr.h"
#include "java/pictures/picture_format.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/pack/orvid_package.h"

namespace {

using Pixmap = CInterfacePtr<IPixmap>;

Pixmap previewOf(CAsset* asset, const CXString& handlingSet, uint32_t size) {
  const auto access = asset->access();
  CRefPtr<CPictaraSession> session;
  Pixmap pixmap;
  if (!access || !asset->getPictaraSession(session.out())) return nullptr;
  const CAppEnv* const environment = cataloging::environmentOf(session.get(), handlingSet);
  if (!environment) return nullptr;
  const auto side = static_cast<int32_t>(std::min<uint32_t>(size, INT32_MAX));
  environment->filterMgr->GetAssetObject(access, IPixmap::kIID, side, side, pixmap.outVoid(), nullptr);
  return pixmap;
}

/// In the new format, as the filter's own pixmap cannot be changed.
Pixmap copyOf(IPixmap* source, const PictureFormat& format, int32_t turns) {
  Pixmap copy;
  if (FAILED(componentsFactory()->newPixmap(copy.out()))) return nullptr;
  const auto operations = copy.as<IPixmapOperations>();
  const bool done = operations && SUCCEEDED(format.apply(operations)) &&
                    SUCCEEDED(operations->copyFromPixmap(source, 0, 0, format.width, format.height)) &&
                    operations->rotate(turns) == S_OK;
  return done ? copy : nullptr;
}

bool putPixels(COrvidPackage* pack, IPixmap* pixmap) {
  PictureFormat format;
  if (!format.read(pixmap)) return false;
  if (format.byteCount() > INT32_MAX) return fail(Error::kOutOfMemory);
  std::vector<uint8_t> pixels(format.byteCount());
  if (FAILED(
          pixmap->getPixels(0, 0, format.width, format.height, static_cast<uint32_t>(pixels.size()), pixels.data()))) {
    return false;
  }
  const bool isGrey = format.depth <= 8;
  if (isGrey) std::ranges::transform(pixels, pixels.begin(), [](uint8_t value) { return ~value; });
  return pack->putItemData(thumbnail::kData, pack_type::kByte, pixels) &&
         pack->putInt32(thumbnail::kColorKind, isGrey ? thumbnail::kGrey : thumbnail::kColor) &&
         pack->putInt32(thumbnail::kCompression, thumbnail::kUncompressed) &&
         pack->putInt32(thumbnail::kWidth, static_cast<int32_t>(format.width)) &&
         pack->putInt32(thumbnail::kHeight, static_cast<int32_t>(format.height)) &&
         pack->putInt32(thumbnail::kDepth, static_cast<int32_t>(format.depth)) &&
         pack->putInt32(thumbnail::kHighQuality, 1);
}

}  // namespace

bool createPixmapFromAsset(CAsset* asset, const CXString& handlingSet, uint32_t size, uint32_t rotation,
                           COrvidPackage** result) {
  Pixmap pixmap = previewOf(asset, handlingSet, size);
  PictureFormat format;
  if (!pixmap || !format.read(pixmap)) return false;
  const bool isTooLarge = size > 0 && std::max(format.width, format.height) > size;
  const int32_t turns = quarterTurns(rotation);
  if (isTooLarge || turns != 0) pixmap = copyOf(pixmap, isTooLarge ? format.fittedInto(size) : format, turns);
  const auto package = makeObject<COrvidPackage>();
  return pixmap && package->initializeAsRecord() && putPixels(package.get(), pixmap) &&
         SUCCEEDED(package.handOut(result));
}
