// Fields that several plug-ins fill, or that the host treats specially, though a new catalog has no column for them.
#pragma once

#include "interfaces/fields/built_in_fields.h"

namespace record_field_uid {

inline constexpr GUID kCategories = "AF4B2E0C-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kResourceForkSize = "AF4B2E15-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kPageCount = "AF4B2E28-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kAuthor = "AF4B2E2B-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kColorProfile = "AF4B2E2D-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kFonts = "AF4B2E32-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kColors = "AF4B2E33-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kSource = "AF4B2E3B-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kTitle = "AF4B2E43-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kDuration = "AF4B2E68-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kCheckOutUser = "AF4B2E6D-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kCheckOutDate = "AF4B2E6E-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kCheckOutAsset = "AF4B2E6F-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kThumbnailWidth = "A187F29D-D1F4-4581-B05F-C94F97F6D705"_guid;
inline constexpr GUID kThumbnailHeight = "0BC13111-5DD0-4F6C-BE94-2059FBBE5FA5"_guid;
/// Of the asset from which the record's asset was copied into the catalog's folder.
inline constexpr GUID kSourceAssetID = "32BB2908-B0D3-4776-AD9A-96953A157AAF"_guid;
inline constexpr GUID kSourceAssetName = "345B73BF-DF8C-474C-A5B2-71C81C2E0BD8"_guid;
inline constexpr GUID kSourceAssetRef = "67E920E5-CD3D-4AC2-B89D-499A26FACBD0"_guid;
/// Text: the source's state, size and identity, each with `kSourceFile` before the next one, and the copy's state.
inline constexpr GUID kSourceAssetState = "FEC753C8-7B95-47B2-9C59-A253CAF5795E"_guid;
inline constexpr char16_t kSourceFile = u'|';
inline constexpr GUID kVersionHistory = "AF4B2E70-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kDocumentText = "50B69355-0FA0-4D6C-85D1-FCBD11883221"_guid;

}  // namespace record_field_uid

/// The entries of the field `kColorMode`.
namespace color_mode {

inline constexpr int32_t kBlackAndWhite = 0;
inline constexpr int32_t kGrayscale = 1;
inline constexpr int32_t kColor = 2;

}  // namespace color_mode
