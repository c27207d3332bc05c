#include "model/record/picture_bytes.h"

#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/pixmap/pixmap_operations.h"

namespace {

constexpr double kJpegQuality = 0.5;

std::optional<BytesValue> jpegOf(IPixmap* picture) {
  const auto operations = queryInterface<IPixmapOperations>(picture);
  const auto stream = newMemoryStream();
  uint64_t size = 0;
  if (!operations || !stream || FAILED(operations->writeJPEG(kJpegQuality, stream)) || FAILED(stream->setPosition(0)) ||
      FAILED(stream->getSize(&size))) {
    return std::nullopt;
  }
  BytesValue bytes(size);
  return SUCCEEDED(stream->read(bytes.data(), size)) ? std::optional(std::move(bytes)) : std::nullopt;
}

}  // namespace

std::optional<BytesValue> getPixmap(const GUID& field, IAssetInformation* record) {
  bool present = false;
  CInterfacePtr<IPixmap> picture;
  const bool read =
      SUCCEEDED(record->hasValue(field, &present)) && present && SUCCEEDED(record->getPixmap(field, picture.out()));
  return read ? jpegOf(picture) : std::nullopt;
}

std::optional<BytesValue> getPixmap(const GUID& field, ICategories* categories, int32_t categoryID) {
  bool present = false;
  CInterfacePtr<IPixmap> picture;
  const bool read = SUCCEEDED(categories->hasFieldValue(categoryID, field, &present)) && present &&
                    SUCCEEDED(categories->getPixmapValue(categoryID, field, picture.out()));
  return read ? jpegOf(picture) : std::nullopt;
}
