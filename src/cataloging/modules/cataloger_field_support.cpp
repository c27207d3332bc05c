/*
 * Serves the descriptions of a fixed set of fields from two constant tables, one for records and
 * one for categories. `fieldsOf` picks the table by the object's `LayoutKind`; an index is a
 * position in it, and `find` turns a GUID into the row from which the other methods read. Names
 * are kept as string numbers and loaded from the module's resources in the language asked for.
 * Nothing changes after construction, so threads can share an object without a lock.
 */
#include "cataloging/modules/cataloger_field_support.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "interfaces/fields/common_fields.h"
#include "operations/catalogs/catalog_helpers.h"

// One row of the field tables. The rows are constants with static storage, so a pointer from
// `find` stays valid after the call.
struct CCatalogerFieldSupport::Field {
  struct Value {
    // Reported as `valueID`; it need not match the value's position in the list.
    int32_t id;
    uint32_t nameString;
  };

  GUID uid;
  BaseType type;
  ValueInterpretation interpretation;
  /// As IFieldSupport2 answers them.
  uint32_t flags;
  uint32_t nameString;
  // Filled only in the `kStringList` rows.
  std::span<const Value> values{};
};

namespace {

using Field = CCatalogerFieldSupport::Field;
using Value = Field::Value;
using enum BaseType;
using enum ValueInterpretation;
namespace record = record_field_uid;
namespace category = category_field_uid;

constexpr Value kStatusValues[] = {{0, 46067}};
constexpr Value kThumbnailRotationValues[] = {{0, 227}, {1, 228}, {2, 229}, {3, 230}};
// IDs start at 1 here, so index 0 answers ID 1 and index 7 answers ID 8.
constexpr Value kLabelValues[] = {{1, 271}, {2, 272}, {3, 273}, {4, 274}, {5, 275}, {6, 276}, {7, 277}, {8, 278}};
constexpr Value kRatingValues[] = {{1, 281}, {2, 282}, {3, 283}, {4, 284}, {5, 285}};
// The IDs are not in ascending order: index 2 gives 24 and index 3 gives 8.
constexpr Value kCategoryTypeValues[] = {{0, 211}, {4, 212}, {24, 213}, {8, 214}, {40, 215}};

// Row order is the order in which `GetFieldUID` lists the fields, so a row inserted in the middle
// shifts the index of those after it. `record::kLabel` and `record::kRating` are field GUIDs,
// while the bare `kLabel` and `kRating` in the same rows come from `ValueInterpretation`.
constexpr Field kRecordFields[] = {
    {record::kAnnotation, kAudio, kNone, 0x29, 46066},
    {record::kStatus, kStringList, kNone, 0x2B, 46067, kStatusValues},
    {record::kDontDelete, kBool, kNone, 0x29, 46068},
    {record::kRecordName, kString, kNone, 0x2F, 46049},
    {record::kAssetRef, kData, kAssetReference, 0x28, 46053},
    {record::kUserName, kString, kNone, 0x2B, 46052},
    {record::kThumbnailMean, kInteger, kNone, 0x2A, 46055},
    {record::kThumbnailStddev, kInteger, kNone, 0x2A, 46054},
    {record::kRecordCreated, kDate, kNone, 0x2A, 46050},
    {record::kRecordModified, kDate, kNone, 0x0, 46051},
    {record::kCheckOutUser, kString, kNone, 0x0, 46056},
    {record::kCheckOutDate, kDate, kNone, 0x0, 46057},
    {record::kCheckOutAsset, kData, kAssetReference, 0x0, 46058},
    {record::kVersionHistory, kString, kNone, 0x28, 46059},
    {record::kRelatedMasterAssets, kData, kNone, 0x51, 46065},
    {record::kRelatedSubAssets, kData, kNone, 0x51, 46074},
    {record::kHorizontalPixels, kInteger, kNone, 0x2A, 210},
    {record::kVerticalPixels, kInteger, kNone, 0x2A, 216},
    {record::kThumbnailWidth, kInteger, kNone, 0x2A, 267},
    {record::kThumbnailHeight, kInteger, kNone, 0x2A, 268},
    {record::kThumbnailRotation, kStringList, kNone, 0x28, 217, kThumbnailRotationValues},
    {record::kLabel, kStringList, kLabel, 0x2B, 270, kLabelValues},
    {record::kRating, kStringList, kRating, 0x2B, 279, kRatingValues},
    {record::kSourceAssetName, kString, kNone, 0x2E, 286},
    {record::kSourceAssetRef, kData, kAssetReference, 0x28, 287},
    {record::kSourceAssetID, kInteger, kNone, 0x2A, 288},
};

// Positions count here as well: index 3 is `kCategoryType`, the one row of this table with a value
// list.
constexpr Field kCategoryFields[] = {
    {category::kName, kString, kNone, 0x28, 202},
    {category::kParentID, kInteger, kNone, 0x28, 203},
    {category::kOriginalID, kInteger, kNone, 0x28, 204},
    {category::kCategoryType, kStringList, kNone, 0x28, 205, kCategoryTypeValues},
    {category::kMacintoshDirectoryID, kInteger, kNone, 0x28, 206},
    {category::kMacintoshVolumeID, kInteger, kNone, 0x28, 207},
    {category::kWindowsFolderPath, kString, kNone, 0x28, 208},
    {category::kURLFolderPath, kString, kNone, 0x28, 209},
    {category::kAutoSyncOn, kBool, kNone, 0x28, 147},
    {category::kAutoSyncUser, kString, kNone, 0x28, 148},
    {category::kAutoSyncNextStart, kDate, kNone, 0x28, 149},
    {category::kAutoSyncPeriod, kInteger, kPeriod, 0x28, 150},
    {category::kAutoSyncAssetHandlingSet, kString, kNone, 0x28, 151},
    {category::kFolderReference, kData, kNone, 0x28, 152},
    {category::kAutoSyncPermissionsTemplate, kString, kNone, 0x28, 160},
};

std::span<const Field> fieldsOf(LayoutKind table) {
  // Any kind other than categories gets the record table.
  if (table == LayoutKind::kCategories) return kCategoryFields;
  return kRecordFields;
}

// Copies the member that `column` points to, so that type, flags and interpretation share one null
// check. For a null field `value` stays untouched, and `find` has already reported the error.
template <class T>
HRESULT getColumn(const Field* field, T Field::*column, T* value) {
  if (field) *value = field->*column;
  return toResult(field != nullptr);
}

}  // namespace

// Only the record object makes a second object. That one is made for the categories and gets null
// here, which ends the recursion.
CCatalogerFieldSupport::CCatalogerFieldSupport(LayoutKind table)
    : table_(table),
      categoryFields_(table == LayoutKind::kRecords ? makeObject<CCatalogerFieldSupport>(LayoutKind::kCategories)
                                                    : nullptr) {}

const Field* CCatalogerFieldSupport::find(const GUID& uid) const {
  for (const Field& field : fieldsOf(table_)) {
    if (field.uid == uid) return &field;
  }
  reportError(Error::kBadArgument);
  return nullptr;
}

HRESULT CCatalogerFieldSupport::GetFieldCount(int32_t* count) {
  *count = static_cast<int32_t>(fieldsOf(table_).size());
  return S_OK;
}

HRESULT CCatalogerFieldSupport::GetFieldUID(int32_t index, GUID* uid) {
  if (index < 0 || index >= std::ssize(fieldsOf(table_))) return fail(Error::kBadArgument);
  *uid = fieldsOf(table_)[index].uid;
  return S_OK;
}

HRESULT CCatalogerFieldSupport::GetFieldName(const GUID& uid, uint8_t language, bool* found, CXString* name) {
  const Field* field = find(uid);
  if (!field) return E_FAIL;
  // A name that cannot be loaded is no failure: the call succeeds with `found` false, and only an
  // unknown GUID gives `E_FAIL`.
  name->loadRsrc(GetModuleRsrcFile(), field->nameString, language);
  *found = !name->isEmpty();
  return S_OK;
}

HRESULT CCatalogerFieldSupport::GetFieldType(const GUID& uid, BaseType* type) {
  return getColumn(find(uid), &Field::type, type);
}

HRESULT CCatalogerFieldSupport::GetFieldFlags(const GUID& uid, uint32_t* flags) {
  return getColumn(find(uid), &Field::flags, flags);
}

HRESULT CCatalogerFieldSupport::GetFieldValueInterpretation(const GUID& uid, ValueInterpretation* interpretation) {
  return getColumn(find(uid), &Field::interpretation, interpretation);
}

HRESULT CCatalogerFieldSupport::GetFieldValueCount(const GUID& uid, int32_t* count) {
  const Field* field = find(uid);
  // A known field without a list succeeds with 0, while the rating field gives 5.
  if (field) *count = static_cast<int32_t>(field->values.size());
  return toResult(field != nullptr);
}

HRESULT CCatalogerFieldSupport::GetFieldValueName(const GUID& uid, uint8_t language, int32_t index, int32_t* valueID,
                                                  CXString* name, bool* found) {
  const Field* field = find(uid);
  // Thumbnail rotation has four values, so index 3 passes and 4 fails; a field without a list
  // fails for any index.
  if (!field || index < 0 || index >= std::ssize(field->values)) return fail(Error::kBadArgument);
  *valueID = field->values[index].id;
  name->loadRsrc(GetModuleRsrcFile(), field->values[index].nameString, language);
  *found = true;
  return S_OK;
}

HRESULT CCatalogerFieldSupport::GetCategoryFieldSupport(IFieldSupport** fields) {
  // Either branch yields a temporary pointer, so the member itself is left as it was.
  return (categoryFields_ ? categoryFields_ : CInterfacePtr<IFieldSupport>(this)).handOut(fields);
}

bool duGetFieldSupport(LayoutKind table, IFieldSupport** fields) {
  return SUCCEEDED(makeObject<CCatalogerFieldSupport>(table).handOut(fields));
}
