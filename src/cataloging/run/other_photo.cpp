#include "cataloging/run/other_photo.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <functional>
#include <numeric>
#include <optional>
#include <vector>

#include "base/file/path.h"
#include "base/text/cxstring.h"
#include "base/values/value_objects.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "operations/selection/asset_copy.h"
#include "platform/media/photo_moment.h"
#include "platform/media/still_image.h"

namespace cataloging {
namespace {

/// Letters, tables and drawings, on which people go on working under the same name. Devices and other programs give the
/// same names to what they make, over and over.
bool isWorkedOn(std::string_view name) {
  constexpr std::u16string_view kExtensions[] = {
      u".txt", u".rtf",  u".md",  u".htm",  u".html", u".xml", u".csv", u".tex", u".doc", u".docx", u".xls", u".xlsx",
      u".ppt", u".pptx", u".odt", u".ods",  u".odp",  u".odg", u".psd", u".psb", u".xcf", u".kra",  u".ora", u".ai",
      u".eps", u".svg",  u".cdr", u".indd", u".idml", u".qxd", u".qxp", u".sla", u".fh7", u".fh8",  u".fh9", u".fh10"};
  const CXString extension = name.substr(std::min(name.rfind('.'), name.size()));
  return std::ranges::any_of(kExtensions,
                             [&](std::u16string_view known) { return extension.equals(known, kCompareIgnoreCase); });
}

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

/// Of a picture in as many parts along each side.
template <uint32_t kParts>
using Shades = std::array<uint8_t, kParts * kParts>;

template <uint32_t kParts>
std::optional<Shades<kParts>> shadesOf(IPixmap* picture, int32_t quarterTurns) {
  Shades<kParts> shades{};
  CInterfacePtr<IPixmap> reduced;
  if (FAILED(componentsFactory()->newPixmap(reduced.out()))) return std::nullopt;
  const auto operations = reduced.as<IPixmapOperations>();
  const bool isDrawn = SUCCEEDED(operations->setFormat(8, kParts, kParts)) &&
                       SUCCEEDED(operations->copyFromPixmap(picture, 0, 0, kParts, kParts)) &&
                       (quarterTurns == 0 || operations->rotate(quarterTurns) == S_OK) &&
                       SUCCEEDED(reduced->getPixels(0, 0, kParts, kParts, shades.size(), shades.data()));
  return isDrawn ? std::optional(shades) : std::nullopt;
}

}  // namespace

bool areOtherPhotos(const std::string& path, const std::string& otherPath) {
  const std::string moment = media::photoMomentOf(path);
  const std::string other = moment.empty() ? moment : media::photoMomentOf(otherPath);
  return !other.empty() && !media::areOfOneMoment(moment, other, media::Clocks::kMayBeHoursApart) &&
         !holdSamePicture(path, otherPath);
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

bool lookAlike(IPixmap* thumbnail, IPixmap* other) {
  constexpr uint32_t kParts = 16;
  constexpr int kMostApart = 8;  // Records keep thumbnails as JPEGs.
  const auto isAsDark = [](uint8_t a, uint8_t b) { return std::abs(a - b) <= kMostApart; };
  const auto known = shadesOf<kParts>(thumbnail, 0);
  for (const int32_t quarterTurns : {0, 1, 2, 3}) {
    const auto shades = known ? shadesOf<kParts>(other, quarterTurns) : std::nullopt;
    if (!shades || std::ranges::equal(*known, *shades, isAsDark)) return true;
  }
  return false;
}

int differenceOf(IPixmap* thumbnail, IPixmap* other) {
  constexpr uint32_t kParts = 128;
  int least = INT_MAX;
  const auto known = shadesOf<kParts>(thumbnail, 0);
  for (const int32_t quarterTurns : {0, 1, 2, 3}) {
    const auto shades = known ? shadesOf<kParts>(other, quarterTurns) : std::nullopt;
    if (!shades) break;
    least = std::min(least, std::transform_reduce(known->begin(), known->end(), shades->begin(), 0, std::plus(),
                                                  [](int a, int b) { return std::abs(a - b); }));
  }
  return least;
}

}  // namespace cataloging
