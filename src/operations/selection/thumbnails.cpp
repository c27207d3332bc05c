#include "operations/selection/thumbnails.h"

#include "interfaces/pixmap/pixmap.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"

using record_field_uid::kThumbnail;
using record_field_uid::kThumbnailRotation;

int32_t thumbnailRotationOf(const SelectedRecord& record) {
  int32_t turns = 0;
  if (selection::hasValue(record, kThumbnailRotation)) record.values->getStringListValue(kThumbnailRotation, &turns);
  return normalizedTurns(turns);
}

bool transformThumbnail(const SelectedRecord& record, int32_t quarterTurns, bool flipHorizontal, bool flipVertical) {
  const int32_t turns = normalizedTurns(quarterTurns);
  const bool flips = flipHorizontal || flipVertical;
  if (turns == 0 && !flips) return true;

  CInterfacePtr<IPixmap> picture;
  if (FAILED(record.values->getPixmap(kThumbnail, picture.out()))) return false;
  const auto rotator = picture.as<IPixmapOperations>();
  const auto flipper = picture.as<IPixmapOperations2>();
  if (!rotator || !flipper || (turns != 0 && rotator->rotate(turns) != S_OK) ||
      (flips && FAILED(flipper->flip(flipHorizontal, flipVertical)))) {
    return false;
  }
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  return SUCCEEDED(record.values->setPixmap(kThumbnail, picture)) &&
         SUCCEEDED(picture->getDimensions(&depth, &width, &height)) &&
         selection::setLongIfTaken(record, record_field_uid::kThumbnailWidth, static_cast<int32_t>(width)) &&
         selection::setLongIfTaken(record, record_field_uid::kThumbnailHeight, static_cast<int32_t>(height));
}

bool rotateThumbnail(const SelectedRecord& record, int32_t quarterTurns) {
  const int32_t rotation = normalizedTurns(thumbnailRotationOf(record) + quarterTurns);
  return transformThumbnail(record, quarterTurns) &&
         (!selection::takesValue(record, kThumbnailRotation) ||
          SUCCEEDED(record.values->setStringListValue(kThumbnailRotation, rotation)));
}

bool optimizeThumbnail(const SelectedRecord& record) {
  CInterfacePtr<IPixmap> picture;
  if (FAILED(record.values->getPixmap(kThumbnail, picture.out()))) return false;
  const auto operations = picture.as<IPixmapOperations>();
  return operations && operations->optimize() == S_OK && SUCCEEDED(record.values->setPixmap(kThumbnail, picture));
}

bool CSelectionHelper::RotateSelectedThumbnails(int32_t quarterTurns) {
  const auto rotate = [=](const SelectedRecord& record) {
    return rotateThumbnail(record, quarterTurns) && selection::save(record);
  };
  return DoOnSelectionHelper({SelectionText::kRotating, 0, rotate});
}

bool CSelectionHelper::OptimizeSelectedThumbnails() {
  const auto optimize = [](const SelectedRecord& record) {
    return optimizeThumbnail(record) && selection::save(record);
  };
  return DoOnSelectionHelper({SelectionText::kOptimizing, 0, optimize});
}
