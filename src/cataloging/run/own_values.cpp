#include "cataloging/run/own_values.h"

#include <cstdlib>
#include <utility>

#include "base/time/time_value.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "operations/saving/record_saving.h"
#include "services/utilities/identifiers.h"

namespace cataloging {
namespace {

using namespace record_field_uid;

CInterfacePtr<IPixmap> thumbnailOf(IAssetInformation* record, uint32_t* width, uint32_t* height) {
  CInterfacePtr<IPixmap> thumbnail;
  uint32_t depth = 0;
  const bool isRead = hasValue(record, kThumbnail) && SUCCEEDED(record->getPixmap(kThumbnail, thumbnail.out())) &&
                      SUCCEEDED(thumbnail->getDimensions(&depth, width, height));
  return isRead ? thumbnail : nullptr;
}

/// Another program may have turned the picture itself meanwhile. The sizes are those of thumbnails, and rounded.
bool haveChangedPlaces(uint32_t width, uint32_t height, uint32_t newWidth, uint32_t newHeight) {
  const auto difference = [](uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    return std::abs(int64_t{a} * b - int64_t{c} * d);
  };
  return difference(width, newWidth, height, newHeight) < difference(width, newHeight, height, newWidth);
}

/// Answers how far the thumbnail is turned now.
int32_t turnAgain(const CCatalogerAssetTag& tag, IAssetInformation* record, const TurnedThumbnail& former) {
  if (former.quarterTurns == 0 || !tag.isWritten(kThumbnail)) return former.quarterTurns;
  const ErrorSilencer quiet;
  uint32_t width = 0;
  uint32_t height = 0;
  const auto thumbnail = thumbnailOf(record, &width, &height);
  const auto operations = thumbnail.as<IPixmapOperations>();
  const bool isTurned = operations && !haveChangedPlaces(former.width, former.height, width, height) &&
                        operations->rotate(former.quarterTurns) == S_OK &&
                        SUCCEEDED(record->setPixmap(kThumbnail, thumbnail));
  return isTurned ? former.quarterTurns : 0;
}

bool describeThumbnail(IAssetInformation* tag, IAssetInformation* record) {
  if (!hasValue(record, kThumbnail)) return true;
  uint32_t width = 0;
  uint32_t height = 0;
  const auto thumbnail = thumbnailOf(record, &width, &height);
  if (!thumbnail) return false;
  tag->setLong(kThumbnailWidth, static_cast<int32_t>(width));
  tag->setLong(kThumbnailHeight, static_cast<int32_t>(height));
  const auto operations = thumbnail.as<IPixmapOperations>();
  int32_t mean = 0;
  int32_t deviation = 0;
  return operations && SUCCEEDED(operations->measure(&mean, &deviation)) &&
         SUCCEEDED(tag->setLong(kThumbnailMean, mean)) && SUCCEEDED(tag->setLong(kThumbnailStddev, deviation));
}

bool derivePixels(IAssetInformation* tag, IAssetInformation* record, const GUID& lengthField,
                  const GUID& resolutionField, const GUID& pixelsField) {
  if (!wants(tag, pixelsField) || !hasValue(record, lengthField) || !hasValue(record, resolutionField)) return true;
  double inches = 0;
  double resolution = 0;
  if (FAILED(record->getDouble(lengthField, &inches)) || FAILED(record->getDouble(resolutionField, &resolution))) {
    return false;
  }
  const double pixels = inches * resolution + 0.5;
  const bool plausible = pixels >= 0 && pixels <= INT32_MAX;
  return !plausible || SUCCEEDED(tag->setLong(pixelsField, static_cast<int32_t>(pixels)));
}

}  // namespace

void followAssetName(IAssetAccess* asset, IAssetInformation* record) {
  const ErrorSilencer quiet;
  const auto recordName = textOf(record, kRecordName);
  const auto name = getAssetName(asset);
  if (name && recordName && recordName == textOf(record, kAssetName) && name != recordName) {
    record->setString(kRecordName, *name);
  }
}

bool readAssetInformation(ICatalog* catalog, IAssetAccess* asset, CCatalogerAssetTag* tag) {
  const HostModuleScope host(tag);
  if (wants(tag, kRecordName)) {
    const auto name = getAssetName(asset);
    if (!name || FAILED(tag->setString(kRecordName, *name))) return false;
  }
  if (wants(tag, kUserName)) {
    CXString user;
    if (FAILED(catalog->getUserName(&user))) return false;
    // A local catalog has no users of its own.
    if (user.isEmpty()) user = getLocalUserName();
    if (!user.isEmpty() && FAILED(tag->setString(kUserName, user))) return false;
  }
  const uint32_t now = oiuCurrentTime();
  return SUCCEEDED(tag->setDate(kRecordCreated, now)) && SUCCEEDED(tag->setDate(kRecordModified, now)) &&
         duInitVersionHistoryIfEmpty(asset, tag);
}

TurnedThumbnail turnedThumbnailOf(IAssetInformation* record) {
  const ErrorSilencer quiet;
  TurnedThumbnail turned;
  if (!hasValue(record, kThumbnailRotation) ||
      FAILED(record->getStringListValue(kThumbnailRotation, &turned.quarterTurns)) || turned.quarterTurns == 0 ||
      !thumbnailOf(record, &turned.width, &turned.height)) {
    return {};
  }
  if (turned.quarterTurns % 2 != 0) std::swap(turned.width, turned.height);
  return turned;
}

bool postProcessAssetInformation(CCatalogerAssetTag* tag, IAssetInformation* record, const TurnedThumbnail& former) {
  const HostModuleScope host(tag);
  const int32_t quarterTurns = turnAgain(*tag, record, former);
  return describeThumbnail(tag, record) && SUCCEEDED(tag->setStringListValue(kThumbnailRotation, quarterTurns)) &&
         derivePixels(tag, record, kWidth, kHorizontalResolution, kHorizontalPixels) &&
         derivePixels(tag, record, kHeight, kVerticalResolution, kVerticalPixels);
}

}  // namespace cataloging
