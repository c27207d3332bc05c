// The options that IOptions answers from the asset handling set or from the user's preferences.
#pragma once

#include "platform/com/guid.h"

namespace option_id {

inline constexpr GUID kThumbnailSize = "C50D5C30-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kThumbnailSource = "C50D5C31-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kThumbnailQuality = "C50D5C32-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kAddAndUpdate = "C50D5C33-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kHandleDuplicates = "C50D5C34-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kWhileCataloging = "C50D5C35-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kOptimizeThumbnail = "C50D5C36-68B5-11D2-8F2A-0000C0E166DC"_guid;
/// These two are kept with the values that the user has last used. The second is a list pack of asset references.
inline constexpr GUID kExcludeDamagedAssets = "C50D5C37-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kExcludedAssets = "C50D5C38-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kResolveLinkedAsset = "C50D5C39-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kCopyToCentralAssetLocation = "C50D5C3B-68B5-11D2-8F2A-0000C0E166DC"_guid;
/// Answered only by the record that is being cataloged, from its catalog.
inline constexpr GUID kUniqueCategoryNames = "C50D5C3D-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kSearchFlags = "C50D5C3F-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kSimilarityMeanValueRange = "C50D5C40-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kSimilarityStdDevRange = "C50D5C41-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kCatalogUnknownFormats = "C50D5C43-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kLargeThumbnailViewSize = "C50D5C44-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kMediumThumbnailViewSize = "C50D5C45-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kSmallThumbnailViewSize = "C50D5C46-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kAskVersionToGet = "C50D5C47-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kAskVersionToDelete = "C50D5C48-68B5-11D2-8F2A-0000C0E166DC"_guid;
inline constexpr GUID kDeleteAssetAfterCopy = "BACBC509-AB89-41F4-8FA9-19E9DEED834D"_guid;
inline constexpr GUID kUseCheckoutLocation = "86789261-B55D-4005-B7AA-05071C722346"_guid;
inline constexpr GUID kCheckoutLocation = "BA2EC509-063E-474D-A95E-BEF6DB5C17E6"_guid;
inline constexpr GUID kWriteMetadata = "CA4F2860-5A15-11D3-9F1B-0080AD783050"_guid;
inline constexpr GUID kCatalogMissingReferencedAssets = "62B2CBE5-E3D3-49E9-8E81-F4A7DDF39CBD"_guid;
inline constexpr GUID kCopySubAssetsToCollectionFolder = "89E09A99-A511-4A60-869C-B7C43B033D36"_guid;
/// The encoding that was chosen last. The other one loses what is not Western.
inline constexpr GUID kExportAsUTF8 = "9FF788D0-7258-11D3-BBED-0080AD78309B"_guid;

/// The bits of `kThumbnailQuality`: the kinds of picture whose thumbnails are made in high quality.
inline constexpr int32_t kQualityLineArt = 0x01;
inline constexpr int32_t kQualityGrayscale = 0x02;
inline constexpr int32_t kQualityColor = 0x04;

}  // namespace option_id
