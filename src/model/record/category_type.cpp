#include "model/record/category_type.h"

#include "base/text/cxstring.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/record/records_error.h"
#include "platform/com/interface_ptr.h"

namespace {

bool requireValue(ICategories* categories, int32_t id, const GUID& field) {
  bool present = false;
  if (FAILED(categories->hasFieldValue(id, field, &present))) return false;
  return present || reportError(RecordsError::kCategoryDataMissing);
}

bool require(ICategories* categories, int32_t id, const GUID& field, int32_t* number) {
  return requireValue(categories, id, field) && SUCCEEDED(categories->getLongValue(id, field, number));
}

bool require(ICategories* categories, int32_t id, const GUID& field, CXString* text) {
  return requireValue(categories, id, field) && SUCCEEDED(categories->getStringValue(id, field, text));
}

bool makeRelated(ICategories* categories, int32_t id) {
  int32_t originalID = 0;
  bool exists = false;
  if (!require(categories, id, category_field_uid::kOriginalID, &originalID)) return false;
  if (FAILED(categories->categoryExists(originalID, &exists))) return false;
  if (!exists || originalID == id) return fail(RecordsError::kCategoryDataMissing);
  return SUCCEEDED(categories->makeRelatedCategory(id, originalID));
}

bool makeNumberedFolder(ICategories* categories, int32_t id) {
  int32_t volumeID = 0;
  int32_t directoryID = 0;
  return require(categories, id, category_field_uid::kMacintoshVolumeID, &volumeID) &&
         require(categories, id, category_field_uid::kMacintoshDirectoryID, &directoryID) &&
         SUCCEEDED(categories->setMacDirectory(id, volumeID, directoryID));
}

bool makeMaster(ICategories* categories, int32_t id) {
  const auto masters = queryInterface<ICategories2>(categories);
  return masters && SUCCEEDED(masters->makeMasterCategory(id, false));
}

}  // namespace

bool changeCategoryType(ICategories* categories, int32_t categoryID, CategoryType type) {
  CXString place;
  switch (type) {
    case CategoryType::kOrdinary:
      return SUCCEEDED(categories->makeNormalCategory(categoryID));
    case CategoryType::kRelated:
      return makeRelated(categories, categoryID);
    case CategoryType::kNumbered:
      return makeNumberedFolder(categories, categoryID);
    case CategoryType::kFolder:
      return require(categories, categoryID, category_field_uid::kWindowsFolderPath, &place) &&
             SUCCEEDED(categories->setWindowsFolder(categoryID, place));
    case CategoryType::kURI:
      return require(categories, categoryID, category_field_uid::kURLFolderPath, &place) &&
             SUCCEEDED(categories->setURLFolder(categoryID, place));
    case CategoryType::kMaster:
      return makeMaster(categories, categoryID);
  }
  return fail(RecordsError::kDoesNotApply);
}
