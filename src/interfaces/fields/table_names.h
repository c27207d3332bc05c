// The tables that every new catalog has.
#pragma once

namespace table_name {

inline constexpr char16_t kAssetRecords[] = u"AssetRecords";
inline constexpr char16_t kCategories[] = u"Categories";
/// Only in catalogs of the old format; the current one keeps a record's categories in the record.
inline constexpr char16_t kRecordCategoryRelations[] = u"RecordCategoryRelations";

// String lists
inline constexpr char16_t kCategoryType[] = u"CategoryType";
inline constexpr char16_t kColorMode[] = u"ColorMode";
inline constexpr char16_t kLabel[] = u"Label";
inline constexpr char16_t kRating[] = u"Rating";
inline constexpr char16_t kStatus[] = u"Status";
inline constexpr char16_t kThumbnailRotation[] = u"ThumbnailRotation";

}  // namespace table_name
