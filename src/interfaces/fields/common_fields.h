// Fields that several plug-ins fill, or that the host treats specially, though a new catalog has no column for them.
#pragma once

#include "interfaces/fields/built_in_fields.h"

namespace record_field_uid {

inline constexpr GUID kCategories = "AF4B2E0C-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kResourceForkSize = "AF4B2E15-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kAuthor = "AF4B2E2B-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kSource = "AF4B2E3B-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kTitle = "AF4B2E43-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kDuration = "AF4B2E68-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kCheckOutUser = "AF4B2E6D-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kCheckOutAsset = "AF4B2E6F-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kDocumentText = "50B69355-0FA0-4D6C-85D1-FCBD11883221"_guid;

}  // namespace record_field_uid

/// The entries of the field `kColorMode`.
namespace color_mode {

inline constexpr int32_t kBlackAndWhite = 0;
inline constexpr int32_t kGrayscale = 1;
inline constexpr int32_t kColor = 2;

}  // namespace color_mode
