// The definitions of the built-in fields and string lists, as constant tables.
#pragma once

#include <string_view>

#include "interfaces/engine/master_table.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/table_names.h"

namespace built_in {

/// Added to a `textNumber`, it gives the number of the translated text in the engine's string list.
inline constexpr int32_t kFirstText = 10000;

struct Field {
  /// All the flags that the field starts with.
  constexpr int32_t flags() const { return ownFlags | field_flag::kLinkWhenAdding | field_flag::kLinkToAllMatching; }

  int32_t id;
  GUID uid;
  std::u16string_view name;
  std::u16string_view displayName;  ///< For languages without a translation.
  int32_t textNumber;
  BaseType type;
  int32_t ownFlags;
  int32_t indexKind;
  ValueInterpretation interpretation = ValueInterpretation::kNone;
  std::u16string_view stringList = {};
};

struct ListEntry {
  std::u16string_view list;
  int32_t id;
  std::u16string_view text;
  int32_t textNumber;
};

using enum BaseType;
using field_flag::kLinkWhenUpdating;
using field_flag::kUserEditable;
using index_bits::kSuffixes;
using index_bits::kWholeValue;
inline constexpr int32_t kPlain = 0;
inline constexpr int32_t kNotIndexed = 0;

inline constexpr Field kRecordFields[] = {
    {record_field_id::kRecordName, record_field_uid::kRecordName, u"RecordName", u"Record Name", 112, kString,
     kUserEditable, kWholeValue | kSuffixes},
    {record_field_id::kFileFormat, record_field_uid::kFileFormat, u"FileFormat", u"File Format", 107, kString,
     kLinkWhenUpdating, kWholeValue | kSuffixes},
    {record_field_id::kHorizontalResolution, record_field_uid::kHorizontalResolution, u"HorizontalResolution",
     u"Horizontal Resolution", 109, kReal, kLinkWhenUpdating, kNotIndexed, ValueInterpretation::kResolution},
    {record_field_id::kVerticalResolution, record_field_uid::kVerticalResolution, u"VerticalResolution",
     u"Vertical Resolution", 110, kReal, kLinkWhenUpdating, kNotIndexed, ValueInterpretation::kResolution},
    {record_field_id::kRecordModified, record_field_uid::kRecordModified, u"RecordModified",
     u"Record Modification Date", 111, kDate, kLinkWhenUpdating, kWholeValue},
    {record_field_id::kAssetName, record_field_uid::kAssetName, u"AssetName", u"Asset Name", 113, kString,
     kLinkWhenUpdating, kWholeValue | kSuffixes},
    {record_field_id::kAssetCreated, record_field_uid::kAssetCreated, u"AssetCreated", u"Asset Creation Date", 149,
     kDate, kLinkWhenUpdating, kWholeValue},
    {record_field_id::kAssetModified, record_field_uid::kAssetModified, u"AssetModified", u"Asset Modification Date",
     150, kDate, kLinkWhenUpdating, kWholeValue},
    {record_field_id::kDataSize, record_field_uid::kDataSize, u"DataSize", u"File Data Size", 116, kInteger,
     kLinkWhenUpdating, kWholeValue, ValueInterpretation::kDataSize},
    {record_field_id::kWidth, record_field_uid::kWidth, u"Width", u"Image Width", 118, kReal, kLinkWhenUpdating,
     kNotIndexed, ValueInterpretation::kLength},
    {record_field_id::kHeight, record_field_uid::kHeight, u"Height", u"Image Height", 119, kReal, kLinkWhenUpdating,
     kNotIndexed, ValueInterpretation::kLength},
    {record_field_id::kDontDelete, record_field_uid::kDontDelete, u"DontDelete", u"Don't Delete Record", 103, kBool,
     kUserEditable | kLinkWhenUpdating, kNotIndexed},
    {record_field_id::kUserName, record_field_uid::kUserName, u"UserName", u"Cataloging User", 120, kString,
     kUserEditable | kLinkWhenUpdating, kWholeValue},
    {record_field_id::kRecordCreated, record_field_uid::kRecordCreated, u"RecordCreated", u"Record Creation Date", 121,
     kDate, kPlain, kWholeValue},
    {record_field_id::kSoftware, record_field_uid::kSoftware, u"Software", u"Software", 122, kString,
     kUserEditable | kLinkWhenUpdating, kWholeValue | kSuffixes},
    {record_field_id::kThumbnail, record_field_uid::kThumbnail, u"Thumbnail", u"Thumbnail", 123, kPicture,
     kUserEditable | kLinkWhenUpdating, kNotIndexed},
    {record_field_id::kAssetRef, record_field_uid::kAssetRef, u"AssetRef", u"Asset Reference", 104, kData,
     kLinkWhenUpdating, kNotIndexed, ValueInterpretation::kAssetReference},
    {record_field_id::kDescription, record_field_uid::kDescription, u"Description", u"Notes", 124, kString,
     kUserEditable | kLinkWhenUpdating, kSuffixes},
    {record_field_id::kAssetID, record_field_uid::kAssetID, u"AssetID", u"Asset Identifier", 144, kInteger,
     kLinkWhenUpdating, kWholeValue},
    {record_field_id::kAssetModificationID, record_field_uid::kAssetModificationID, u"AssetModificationID",
     u"Asset Modification State Identifier", 145, kString, kLinkWhenUpdating, kWholeValue},
    {record_field_id::kThumbnailMean, record_field_uid::kThumbnailMean, u"ThumbnailMean", u"Thumbnail Mean Value", 146,
     kInteger, kLinkWhenUpdating, kWholeValue},
    {record_field_id::kThumbnailStddev, record_field_uid::kThumbnailStddev, u"ThumbnailStddev",
     u"Thumbnail Standard Deviation", 147, kInteger, kLinkWhenUpdating, kWholeValue},
    {record_field_id::kColorMode, record_field_uid::kColorMode, u"ColorMode", u"Color Mode", 108, kStringList,
     kLinkWhenUpdating, kWholeValue, ValueInterpretation::kNone, table_name::kColorMode},
    {record_field_id::kStatus, record_field_uid::kStatus, u"Status", u"Status", 125, kStringList, kUserEditable,
     kWholeValue, ValueInterpretation::kNone, table_name::kStatus},
    {record_field_id::kFolderName, record_field_uid::kFolderName, u"FolderName", u"Folder Name", 127, kString,
     kLinkWhenUpdating, kWholeValue | kSuffixes},
    {record_field_id::kVolumeName, record_field_uid::kVolumeName, u"VolumeName", u"Volume Name", 129, kString,
     kLinkWhenUpdating, kWholeValue | kSuffixes},
    {record_field_id::kServerName, record_field_uid::kServerName, u"ServerName", u"Server Name", 128, kString,
     kLinkWhenUpdating, kWholeValue | kSuffixes},
    {record_field_id::kAnnotation, record_field_uid::kAnnotation, u"Annotation", u"Annotation", 148, kAudio,
     kUserEditable | kLinkWhenUpdating, kNotIndexed},
    {record_field_id::kHorizontalPixels, record_field_uid::kHorizontalPixels, u"HorizontalPixels", u"Horizontal Pixels",
     151, kInteger, kLinkWhenUpdating, kWholeValue},
    {record_field_id::kVerticalPixels, record_field_uid::kVerticalPixels, u"VerticalPixels", u"Vertical Pixels", 152,
     kInteger, kLinkWhenUpdating, kWholeValue},
    {record_field_id::kThumbnailRotation, record_field_uid::kThumbnailRotation, u"ThumbnailRotation",
     u"Thumbnail Rotation", 153, kStringList, kLinkWhenUpdating, kNotIndexed, ValueInterpretation::kNone,
     table_name::kThumbnailRotation},
    {record_field_id::kCaption, record_field_uid::kCaption, u"Caption", u"Caption", 154, kString,
     kUserEditable | kLinkWhenUpdating, kSuffixes},
    {record_field_id::kKeywords, record_field_uid::kKeywords, u"Keywords", u"Keywords", 155, kString,
     kUserEditable | kLinkWhenUpdating, kWholeValue | kSuffixes},
    {record_field_id::kCopyrightNotice, record_field_uid::kCopyrightNotice, u"Copyright Notice", u"Copyright Notice",
     157, kString, kUserEditable | kLinkWhenUpdating, kWholeValue | kSuffixes},
    {record_field_id::kUnixFileIdentifier, record_field_uid::kUnixFileIdentifier, u"Unix File Identifier",
     u"Unix File Identifier", 156, kInteger, kLinkWhenUpdating, kWholeValue},
    {record_field_id::kRelatedSubAssets, record_field_uid::kRelatedSubAssets, u"Related Sub Assets",
     u"Related Sub Assets", 158, kData, kUserEditable | kLinkWhenUpdating, kSuffixes},
    {record_field_id::kRelatedMasterAssets, record_field_uid::kRelatedMasterAssets, u"Related Master Assets",
     u"Related Master Assets", 159, kData, kUserEditable | kLinkWhenUpdating, kSuffixes},
    {record_field_id::kLabel, record_field_uid::kLabel, u"Label", u"Label", 160, kStringList,
     kUserEditable | kLinkWhenUpdating, kWholeValue, ValueInterpretation::kLabel, table_name::kLabel},
    {record_field_id::kRating, record_field_uid::kRating, u"Rating", u"Rating", 161, kStringList,
     kUserEditable | kLinkWhenUpdating, kWholeValue, ValueInterpretation::kRating, table_name::kRating},
};

inline constexpr Field kCategoryFields[] = {
    {category_field_id::kName, category_field_uid::kName, u"Name", u"Category Name", 1, kString, kUserEditable,
     kWholeValue | kSuffixes},
    {category_field_id::kParentID, category_field_uid::kParentID, u"ParentID", u"Parent ID", 8, kInteger, kPlain,
     kNotIndexed},
    {category_field_id::kOriginalID, category_field_uid::kOriginalID, u"OriginalID", u"Original ID", 7, kInteger,
     kPlain, kNotIndexed},
    {category_field_id::kWindowsFolderPath, category_field_uid::kWindowsFolderPath, u"WindowsFolderPath",
     u"Windows Directory Path", 2, kString, kPlain, kWholeValue},
    {category_field_id::kURLFolderPath, category_field_uid::kURLFolderPath, u"URLFolderPath", u"URL Directory Path", 3,
     kString, kPlain, kWholeValue},
    {category_field_id::kMacintoshVolumeID, category_field_uid::kMacintoshVolumeID, u"MacintoshVolumeID",
     u"Macintosh Volume ID", 4, kInteger, kPlain, kWholeValue},
    {category_field_id::kMacintoshDirectoryID, category_field_uid::kMacintoshDirectoryID, u"MacintoshDirectoryID",
     u"Macintosh Directory ID", 5, kInteger, kPlain, kWholeValue},
    {category_field_id::kAutoSyncOn, category_field_uid::kAutoSyncOn, u"AutoSync On", u"AutoSync On", 9, kBool,
     kUserEditable, kWholeValue},
    {category_field_id::kAutoSyncUser, category_field_uid::kAutoSyncUser, u"AutoSync User", u"AutoSync User", 10,
     kString, kUserEditable, kWholeValue},
    {category_field_id::kAutoSyncNextStart, category_field_uid::kAutoSyncNextStart, u"AutoSync Next Start",
     u"AutoSync Next Start", 11, kDate, kUserEditable, kNotIndexed},
    {category_field_id::kAutoSyncPeriod, category_field_uid::kAutoSyncPeriod, u"AutoSync Period", u"AutoSync Period",
     12, kInteger, kUserEditable, kNotIndexed, ValueInterpretation::kPeriod},
    {category_field_id::kAutoSyncAssetHandlingSet, category_field_uid::kAutoSyncAssetHandlingSet,
     u"AutoSync Asset Handling Set", u"AutoSync Asset Handling Set", 13, kString, kUserEditable, kNotIndexed},
    {category_field_id::kFolderReference, category_field_uid::kFolderReference, u"Folder Reference",
     u"Folder Reference", 14, kData, kPlain, kNotIndexed, ValueInterpretation::kAssetReference},
    {category_field_id::kAutoSyncPermissionsTemplate, category_field_uid::kAutoSyncPermissionsTemplate,
     u"AutoSync Permissions Template", u"AutoSync Permissions Template", 15, kString, kUserEditable, kNotIndexed},
    {category_field_id::kCategoryType, category_field_uid::kCategoryType, u"CategoryType", u"Category Type", 6,
     kStringList, kPlain, kWholeValue, ValueInterpretation::kNone, table_name::kCategoryType},
};

/// The texts of the labels are their colours.
inline constexpr ListEntry kListEntries[] = {
    {table_name::kStatus, 0, u"Status", 200},
    {table_name::kColorMode, 0, u"Line Art", 220},
    {table_name::kColorMode, 1, u"Grayscale", 221},
    {table_name::kColorMode, 2, u"Color", 222},
    {table_name::kCategoryType, 0, u"Normal Category", 50},
    {table_name::kCategoryType, 4, u"Related Category", 51},
    {table_name::kCategoryType, 24, u"Directory Category Windows", 52},
    {table_name::kCategoryType, 8, u"Directory Category Mac", 53},
    {table_name::kCategoryType, 40, u"URL Directory Category", 54},
    {table_name::kCategoryType, 64, u"Master Category", 55},
    {table_name::kThumbnailRotation, 0, u"0", 230},
    {table_name::kThumbnailRotation, 1, u"90", 231},
    {table_name::kThumbnailRotation, 2, u"180", 232},
    {table_name::kThumbnailRotation, 3, u"270", 233},
    {table_name::kLabel, 1, u"-34453", 234},
    {table_name::kLabel, 2, u"-214440", 235},
    {table_name::kLabel, 3, u"-990113", 236},
    {table_name::kLabel, 4, u"-4726689", 237},
    {table_name::kLabel, 5, u"6597630", 238},
    {table_name::kLabel, 6, u"-3106083", 239},
    {table_name::kLabel, 7, u"-4868683", 240},
    {table_name::kLabel, 8, u"-1", 241},
    {table_name::kRating, 1, u"1", 224},
    {table_name::kRating, 2, u"2", 225},
    {table_name::kRating, 3, u"3", 226},
    {table_name::kRating, 4, u"4", 227},
    {table_name::kRating, 5, u"5", 228},
};

}  // namespace built_in
