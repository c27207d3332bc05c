#include "cataloging/run/other_photo.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <numeric>
#include <optional>
#include <vector>

#include "base/file/path.h"
#include "base/text/cxstring.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "operations/selection/asset_copy.h"
#include "platform/media/photo_moment.h"
#include "platform/media/still_image.h"

namespace cataloging {
namespace {

std::optional<std::vector<uint8_t>> pixelsOf(const std::string& path) {
  constexpr media::Size kEnough{512, 512};
  const auto source = media::openFileSource(path);
  if (!source) return std::nullopt;
  auto image = media::StillImage::open(*source);
  if (!image) return std::nullopt;
  image->requireWholePicture();
  auto picture = image->draw(kEnough);
  return picture ? std::optional(std::move(picture->pixels)) : std::nullopt;
}

/// As when only what stands beside the picture has changed. False for what can't be read.
bool holdSamePicture(const std::string& path, const std::string& otherPath) {
  const auto pixels = pixelsOf(path);
  return pixels && pixels == pixelsOf(otherPath);
}

template <size_t kParts>
bool reduce(IPixmap* picture, int32_t quarterTurns, std::array<uint8_t, kParts>& shades) {
  const auto side = static_cast<uint32_t>(std::lround(std::sqrt(kParts)));
  CInterfacePtr<IPixmap> reduced;
  if (FAILED(componentsFactory()->newPixmap(reduced.out()))) return false;
  const auto operations = reduced.as<IPixmapOperations>();
  return SUCCEEDED(operations->setFormat(8, side, side)) &&
         SUCCEEDED(operations->copyFromPixmap(picture, 0, 0, side, side)) &&
         (quarterTurns == 0 || operations->rotate(quarterTurns) == S_OK) &&
         SUCCEEDED(reduced->getPixels(0, 0, side, side, shades.size(), shades.data()));
}

}  // namespace

bool isWorkedOn(std::string_view name) {
  constexpr std::u16string_view kExtensions[] = {
      u".txt", u".rtf",  u".md",  u".htm",  u".html", u".xml", u".csv", u".tex", u".doc", u".docx", u".xls", u".xlsx",
      u".ppt", u".pptx", u".odt", u".ods",  u".odp",  u".odg", u".psd", u".psb", u".xcf", u".kra",  u".ora", u".ai",
      u".eps", u".svg",  u".cdr", u".indd", u".idml", u".qxd", u".qxp", u".sla", u".fh7", u".fh8",  u".fh9", u".fh10"};
  const CXString extension = name.substr(std::min(name.rfind('.'), name.size()));
  return std::ranges::any_of(kExtensions,
                             [&](std::u16string_view known) { return extension.equals(known, kCompareIgnoreCase); });
}

bool showAnother(const std::string& source, const std::string& copy, bool isSameFile) {
  const std::string moment = media::photoMomentOf(source);
  const std::string other = media::photoMomentOf(copy);
  if (moment != other && !media::areOfOneMoment(moment, other)) {
    return moment.empty() || other.empty() || !holdSamePicture(source, copy);
  }
  const bool isEdited = !moment.empty() || isSameFile || isWorkedOn(platform::fileName(source));
  return !isEdited && !holdSameBytes(source, copy);
}

CInterfacePtr<IPixmap> thumbnailIn(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  CInterfacePtr<IPixmap> picture;
  if (values && hasValue(values, record_field_uid::kThumbnail)) {
    values->getPixmap(record_field_uid::kThumbnail, picture.out());
  }
  return picture;
}

std::optional<TurnedShades> turnedShadesOf(IPixmap* picture) {
  TurnedShades turned;
  for (int32_t quarterTurns = 0; quarterTurns < 4; ++quarterTurns) {
    if (!reduce(picture, quarterTurns, turned[quarterTurns])) return std::nullopt;
  }
  return turned;
}

bool lookAlike(const TurnedShades& thumbnail, const TurnedShades& other) {
  constexpr int kMostApart = 8;  // Records keep thumbnails as JPEGs.
  const auto isAsDark = [](uint8_t a, uint8_t b) { return std::abs(a - b) <= kMostApart; };
  return std::ranges::any_of(
      other, [&](const Shades& shades) { return std::ranges::equal(thumbnail.front(), shades, isAsDark); });
}

bool isTelling(const Shades& picture) {
  constexpr int kLeastContrast = 48;
  const auto [darkest, lightest] = std::ranges::minmax_element(picture);
  return *lightest - *darkest >= kLeastContrast;
}

int differenceOf(IPixmap* thumbnail, IPixmap* other) {
  std::array<uint8_t, 128 * 128> known;
  std::array<uint8_t, 128 * 128> shades;
  int least = INT_MAX;
  if (!reduce(thumbnail, 0, known)) return least;
  for (int32_t quarterTurns = 0; quarterTurns < 4 && reduce(other, quarterTurns, shades); ++quarterTurns) {
    least = std::min(least, std::transform_reduce(known.begin(), known.end(), shades.begin(), 0, std::plus(),
                                                  [](int a, int b) { return std::abs(a - b); }));
  }
  return least;
}

std::string endingOf(const std::string& path) {
  std::string ending(path.substr(std::min(path.rfind('.'), path.size())));
  std::ranges::transform(ending, ending.begin(), [](char letter) {
    return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
  });
  if (ending == ".jpeg") return ".jpg";
  return ending == ".tiff" ? ".tif" : ending;
}

bool isPicture(const std::string& path) {
  const auto source = isWorkedOn(platform::fileName(path)) ? nullptr : media::openFileSource(path);
  return source && media::StillImage::open(*source);
}

}  // namespace cataloging
