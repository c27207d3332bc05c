// The 23 formats that are compound files, and which of them a file belongs to.
#pragma once

#include <optional>

#include "plugins/sdk/filter/filter_module.h"

namespace office {

/// The numbers are stored in asset handling sets.
enum Format : int32_t {
  kOutlookTemplate = 0,
  kPowerPointAddIn = 8,
  kPowerPointTemplate = 10,
  kPowerPointShow = 11,
  kPowerPointSlide = 12,
  kPowerPoint = 13,
  kExcelAddIn = 14,
  kExcelTemplate = 15,
  kExcel = 16,
  kWordWizard = 17,
  kWordTemplate = 18,
  kWord = 19,
  kOther = 20,
  kFlashPix = 21,
  kMixImage = 22,
};

enum class Family { kNone, kWord, kExcel, kPowerPoint, kFlashPix };

inline constexpr int32_t kFormatCount = 23;
extern const std::array<tFormatInfoRec, kFormatCount> kFormats;

/// What can be read from documents of a format, beyond what all of them say about themselves.
Family familyOf(int32_t format);
/// The number of a JPEG among the plug-in's resources.
std::optional<int32_t> builtInIconOf(int32_t format);

/// The one format that takes the file; nothing when it is no compound file.
std::optional<int32_t> formatOf(IAssetAccess* asset);
/// The id of the slide that the asset is. Its data may be the whole presentation.
std::optional<int32_t> slideIn(IAssetAccess* asset);

}  // namespace office
