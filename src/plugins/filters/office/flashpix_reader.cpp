/*
 * Finds the size by way of two property sets: the global one gives the number of stores, and the
 * contents of one store give width and height.
 */
#include "plugins/filters/office/flashpix_reader.h"

std::optional<media::Size> ReadFlashPixSize(const CStructStorage& document) {
  constexpr uint32_t kStoreCount = 0x00010101;
  constexpr uint32_t kWidth = 0x01000002;
  constexpr uint32_t kHeight = 0x01000003;
  const auto info = document.OpenPropertySet(property_set::kGlobalInfo);
  // A missing set and a missing number both count as no stores.
  const int32_t count = info ? info->Read(kStoreCount).GetLong().value_or(0) : 0;
  if (count == 0) return std::nullopt;

  // The first one is the image itself. Where it is gone, the last is the nearest to it.
  const auto storeName = [](int32_t number) { return CXString::formatted(u"Data Object Store %06d", number); };
  // The number is padded to six digits: 1 gives "Data Object Store 000001".
  auto store = document.OpenStorage(storeName(1));
  if (!store) store = document.OpenStorage(storeName(count));
  const auto image = store ? store->OpenPropertySet(property_set::kImageContents) : std::nullopt;
  const auto width = image ? image->Read(kWidth).GetULONG() : std::nullopt;
  const auto height = image ? image->Read(kHeight).GetULONG() : std::nullopt;
  // One side alone is no size.
  return width && height ? std::optional(media::Size{*width, *height}) : std::nullopt;
}
