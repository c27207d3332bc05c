/*
 * Stores a picture's colour mode, resolutions and sides in a record, and a thumbnail if one is
 * wanted. Control runs from storePicture through storeMeasures to storeSide, once per axis, and
 * each step runs only when the one before succeeded. A false result can therefore leave the
 * earlier fields stored.
 */
#include "plugins/sdk/filter/picture_fields.h"

#include <cmath>

#include "base/error/error.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace filter {
namespace {

using namespace record_field_uid;

bool storeSide(IAssetInformation* record, uint32_t pixels, double resolution, const GUID& side, const GUID& density) {
  const bool isUsable = std::isfinite(resolution) && resolution > 0;
  // Zero, negative, infinite and NaN values give way to the default of 72, so the division below
  // has a positive divisor: 144 pixels at 0 become 2 inches.
  const double used = isUsable ? resolution : Resolution().horizontal;
  return storeReal(record, density, used) && storeReal(record, side, pixels / used);
}

}  // namespace

std::optional<bool> wantsPicture(IAssetInformation* record) {
  constexpr GUID kFields[] = {kColorMode, kHorizontalResolution, kVerticalResolution, kWidth, kHeight, kThumbnail};
  return wantsAny(record, kFields);
}

bool storeMeasures(IAssetInformation* record, media::Size size, Resolution resolution, int32_t colorMode) {
  return storeEntry(record, kColorMode, colorMode) &&
         storeSide(record, size.width, resolution.horizontal, kWidth, kHorizontalResolution) &&
         storeSide(record, size.height, resolution.vertical, kHeight, kVerticalResolution);
}

bool storePicture(IAssetInformation* record, media::Size size, Resolution resolution, int32_t colorMode,
                  const std::function<CInterfacePtr<IPixmap>()>& thumbnail) {
  if (!storeMeasures(record, size, resolution, colorMode)) return false;
  if (!wants(record, kThumbnail)) return true;
  // Stands ahead of the callback so that it covers both making the thumbnail and handing it over.
  const ErrorSilencer silence;
  const auto pixmap = thumbnail();
  return pixmap && SUCCEEDED(record->setPixmap(kThumbnail, pixmap));
}

}  // namespace filter
