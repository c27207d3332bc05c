// The fields that every new catalog has. Outside a record a field is known by its UID, inside by its ID. The IDs here
// are those that a new catalog gives; in any other catalog, look the ID up by the UID.
#pragma once

#include <cstdint>

#include "platform/com/four_cc.h"
#include "platform/com/guid.h"

namespace record_field_uid {

inline constexpr GUID kRecordName = "AF4B2E00-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kFileFormat = "AF4B2E0D-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kHorizontalResolution = "AF4B2E0F-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kVerticalResolution = "AF4B2E10-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kRecordModified = "AF4B2E02-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kAssetName = "AF4B2E69-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kAssetCreated = "AF4B2E05-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kAssetModified = "AF4B2E06-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kDataSize = "AF4B2E14-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kWidth = "AF4B2E11-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kHeight = "AF4B2E12-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kDontDelete = "AF4B2E04-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kUserName = "AF4B2E08-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kRecordCreated = "AF4B2E01-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kSoftware = "AF4B2E09-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kThumbnail = "AF4B2E0A-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kAssetRef = "AF4B2E16-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kDescription = "AF4B2E0B-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kAssetID = "AF4B2E23-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kAssetModificationID = "AF4B2E24-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kThumbnailMean = "AF4B2E25-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kThumbnailStddev = "AF4B2E26-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kColorMode = "AF4B2E0E-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kStatus = "AF4B2E07-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kFolderName = "AF4B2E5E-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kVolumeName = "AF4B2E6A-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kServerName = "AF4B2E6B-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kAnnotation = "AF4B2E6C-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kHorizontalPixels = "05F6F3F0-833A-45A0-ADE4-8E48542F37EF"_guid;
inline constexpr GUID kVerticalPixels = "A89E881E-DF7A-4C7C-9BF7-840BF3DF707E"_guid;
inline constexpr GUID kThumbnailRotation = "15DD6C90-F424-4C4C-BEEF-58C16B24B674"_guid;
inline constexpr GUID kCaption = "AF4B2E34-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kKeywords = "9A82B761-D5A0-11D4-B4E4-0050BAEBA6C7"_guid;
inline constexpr GUID kCopyrightNotice = "AF4B2E2C-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kUnixFileIdentifier = "3F6E4112-31F0-4054-972F-E0AE98159C1C"_guid;
inline constexpr GUID kRelatedSubAssets = "AF4B2E71-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kRelatedMasterAssets = "AF4B2E72-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kLabel = "DCF3A0EE-E89E-41A9-9037-CF1AD5F46973"_guid;
inline constexpr GUID kRating = "1E29CA59-4022-43F3-9448-539A3DA4097C"_guid;

}  // namespace record_field_uid

namespace record_field_id {

inline constexpr int32_t kRecordName = "RcNm"_fcc;
inline constexpr int32_t kFileFormat = "FFmt"_fcc;
inline constexpr int32_t kHorizontalResolution = "HRes"_fcc;
inline constexpr int32_t kVerticalResolution = "VRes"_fcc;
inline constexpr int32_t kRecordModified = "RcMd"_fcc;
inline constexpr int32_t kAssetName = "AsNm"_fcc;
inline constexpr int32_t kAssetCreated = "ACrd"_fcc;
inline constexpr int32_t kAssetModified = "AMod"_fcc;
inline constexpr int32_t kDataSize = "DtSz"_fcc;
inline constexpr int32_t kWidth = "Widt"_fcc;
inline constexpr int32_t kHeight = "Heig"_fcc;
inline constexpr int32_t kDontDelete = "!del"_fcc;
inline constexpr int32_t kUserName = "User"_fcc;
inline constexpr int32_t kRecordCreated = "RcCd"_fcc;
inline constexpr int32_t kSoftware = "Sftw"_fcc;
inline constexpr int32_t kThumbnail = "Thmb"_fcc;
inline constexpr int32_t kAssetRef = "ARef"_fcc;
inline constexpr int32_t kDescription = "Desc"_fcc;
inline constexpr int32_t kAssetID = "AsID"_fcc;
inline constexpr int32_t kAssetModificationID = "AMID"_fcc;
inline constexpr int32_t kThumbnailMean = "ThMV"_fcc;
inline constexpr int32_t kThumbnailStddev = "ThSV"_fcc;
inline constexpr int32_t kColorMode = "ImKd"_fcc;
inline constexpr int32_t kStatus = "Stat"_fcc;
inline constexpr int32_t kFolderName = "FolN"_fcc;
inline constexpr int32_t kVolumeName = "VolN"_fcc;
inline constexpr int32_t kServerName = "SrvN"_fcc;
inline constexpr int32_t kAnnotation = "Anot"_fcc;
inline constexpr int32_t kHorizontalPixels = "PixX"_fcc;
inline constexpr int32_t kVerticalPixels = "PixY"_fcc;
inline constexpr int32_t kThumbnailRotation = "ThRo"_fcc;
inline constexpr int32_t kCaption = "ICap"_fcc;
inline constexpr int32_t kKeywords = "IKwd"_fcc;
inline constexpr int32_t kCopyrightNotice = "CoRt"_fcc;
inline constexpr int32_t kUnixFileIdentifier = "UnxF"_fcc;
inline constexpr int32_t kRelatedSubAssets = "CtdA"_fcc;
inline constexpr int32_t kRelatedMasterAssets = "CtrA"_fcc;
inline constexpr int32_t kLabel = "Labl"_fcc;
inline constexpr int32_t kRating = "Ratn"_fcc;

}  // namespace record_field_id

namespace category_field_uid {

inline constexpr GUID kName = "5251A740-727C-11D2-A73D-0000C000CDD3"_guid;
inline constexpr GUID kParentID = "5251A747-727C-11D2-A73D-0000C000CDD3"_guid;
inline constexpr GUID kOriginalID = "5251A746-727C-11D2-A73D-0000C000CDD3"_guid;
inline constexpr GUID kWindowsFolderPath = "5251A741-727C-11D2-A73D-0000C000CDD3"_guid;
inline constexpr GUID kURLFolderPath = "5251A745-727C-11D2-A73D-0000C000CDD3"_guid;
inline constexpr GUID kMacintoshVolumeID = "5251A742-727C-11D2-A73D-0000C000CDD3"_guid;
inline constexpr GUID kMacintoshDirectoryID = "5251A743-727C-11D2-A73D-0000C000CDD3"_guid;
inline constexpr GUID kAutoSyncOn = "F744337D-60FC-453D-BC9A-56617E9303BD"_guid;
inline constexpr GUID kAutoSyncUser = "1641ED5B-E0A4-4D8D-BF9B-2FA89206C543"_guid;
inline constexpr GUID kAutoSyncNextStart = "1BBC0812-6127-468C-AB56-F788F861A721"_guid;
inline constexpr GUID kAutoSyncPeriod = "AF1F07B5-40FA-404F-9BB8-3118B14FCA00"_guid;
inline constexpr GUID kAutoSyncAssetHandlingSet = "7B955746-2795-455B-B48F-2FBB53B42BD4"_guid;
inline constexpr GUID kFolderReference = "7B955747-2795-455B-B48F-2FBB53B42BD4"_guid;
inline constexpr GUID kAutoSyncPermissionsTemplate = "EB16215D-D6EC-4B68-8B74-59F556D0E99D"_guid;
inline constexpr GUID kCategoryType = "5251A744-727C-11D2-A73D-0000C000CDD3"_guid;

}  // namespace category_field_uid

namespace category_field_id {

inline constexpr int32_t kName = "Name"_fcc;
inline constexpr int32_t kParentID = "PrID"_fcc;
inline constexpr int32_t kOriginalID = "IrID"_fcc;
inline constexpr int32_t kWindowsFolderPath = "WPth"_fcc;
inline constexpr int32_t kURLFolderPath = "URLp"_fcc;
inline constexpr int32_t kMacintoshVolumeID = "VlID"_fcc;
inline constexpr int32_t kMacintoshDirectoryID = "DrID"_fcc;
inline constexpr int32_t kAutoSyncOn = "ASSy"_fcc;
inline constexpr int32_t kAutoSyncUser = "ASUs"_fcc;
inline constexpr int32_t kAutoSyncNextStart = "ASNS"_fcc;
inline constexpr int32_t kAutoSyncPeriod = "ASPd"_fcc;
inline constexpr int32_t kAutoSyncAssetHandlingSet = "ASHS"_fcc;
inline constexpr int32_t kFolderReference = "FRef"_fcc;
inline constexpr int32_t kAutoSyncPermissionsTemplate = "ASPT"_fcc;
inline constexpr int32_t kCategoryType = "Type"_fcc;

}  // namespace category_field_id

/// Whether this is one of the eight fields without which there is no category tree.
constexpr bool IsBuiltInFieldGUID(GUID uid) {
  const bool inRange = uid.Data1 >= category_field_uid::kName.Data1 && uid.Data1 <= category_field_uid::kParentID.Data1;
  uid.Data1 = category_field_uid::kName.Data1;
  return inRange && uid == category_field_uid::kName;
}

/// The keys of a field's properties pack.
namespace field_property {

inline constexpr FourCC kFlags = "fFlg"_fcc;
inline constexpr FourCC kValueInterpretation = "fVlI"_fcc;
inline constexpr FourCC kInitialValue = "fIVl"_fcc;
inline constexpr FourCC kMetadataLinks = "fMtL"_fcc;
inline constexpr FourCC kAssetLinks = "fLnk"_fcc;
inline constexpr FourCC kListSettings = "fESL"_fcc;
inline constexpr FourCC kRules = "ERLs"_fcc;

}  // namespace field_property

namespace field_flag {

inline constexpr int32_t kUserEditable = 0x01;
inline constexpr int32_t kUseInitialValue = 0x02;
inline constexpr int32_t kLinkWhenAdding = 0x04;
inline constexpr int32_t kLinkWhenUpdating = 0x08;
inline constexpr int32_t kLinkWhenSaving = 0x10;
inline constexpr int32_t kReadAllWhenAdding = 0x20;
inline constexpr int32_t kReadAllWhenUpdating = 0x40;
inline constexpr int32_t kLinkToAllMatching = 0x80;
inline constexpr int32_t kFieldLevelRights = 0x100;
inline constexpr int32_t kMandatory = 0x200;
inline constexpr int32_t kHideInSortPopup = 0x400;

}  // namespace field_flag

/// What a field's value means beyond its type.
enum class ValueInterpretation : int32_t {
  kNone = 0,
  kAssetReference = 1,
  kResolution = 2,
  kLength = 3,
  kDataSize = 4,
  kDateOnly = 5,
  kPeriod = 6,
  kLabel = 8,
  kRating = 9,
};
