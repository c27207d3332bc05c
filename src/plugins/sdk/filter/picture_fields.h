// The fields that every picture fills, and one way to fill them. A filter's table is these rows and its own:
//
//   constexpr auto kFields = joinFields(filter::kPictureFields, std::to_array<tFieldInfoRec>({{kTitle, kString,
//   201}}));
#pragma once

#include <array>
#include <functional>
#include <optional>

#include "interfaces/fields/common_fields.h"
#include "platform/media/picture.h"
#include "plugins/sdk/module/field_support.h"

struct IAssetInformation;
struct IPixmap;

namespace filter {

inline constexpr tFieldValueRec kColorModes[] = {
    {color_mode::kBlackAndWhite, 20010}, {color_mode::kGrayscale, 20011}, {color_mode::kColor, 20012}};

/// Their names are in the kit's Strings.fields.xml.
inline constexpr std::array<tFieldInfoRec, 7> kPictureFields = {{
    {record_field_uid::kFileFormat, BaseType::kString, 20001},
    {record_field_uid::kColorMode, BaseType::kStringList, 20002, kColorModes},
    {record_field_uid::kHorizontalResolution, BaseType::kReal, 20003},
    {record_field_uid::kVerticalResolution, BaseType::kReal, 20004},
    {record_field_uid::kWidth, BaseType::kReal, 20005},
    {record_field_uid::kHeight, BaseType::kReal, 20006},
    {record_field_uid::kThumbnail, BaseType::kPicture, 20007},
}};

/// In pixels per inch. What is no resolution, such as the 0 of many files, counts as that of a screen.
struct Resolution {
  double horizontal = 72;
  double vertical = horizontal;
};

/// Whether the record takes any of these fields, apart from the file format. Nothing when it cannot tell.
std::optional<bool> wantsPicture(IAssetInformation* record);

/// Everything but the file format and the thumbnail. `colorMode` is one of `color_mode`.
bool storeMeasures(IAssetInformation* record, media::Size size, Resolution resolution, int32_t colorMode);

/// The same with a thumbnail, which is made only when it is wanted. False also when there is none; the other values
/// are then stored all the same.
bool storePicture(IAssetInformation* record, media::Size size, Resolution resolution, int32_t colorMode,
                  const std::function<CInterfacePtr<IPixmap>()>& thumbnail);

}  // namespace filter
