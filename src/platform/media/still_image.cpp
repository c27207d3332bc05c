/*
 * Opens an image with the first importer that accepts its head, and draws it upright in the
 * colours that the caller wants. The importer describes and decodes the stored rows; `info_` holds
 * the upright description, from which `decode` derives the size of its sink. Failures thrown below
 * are caught at each call to the importer and become a status or a default.
 */
#include "platform/media/still_image.h"

#include <cmath>

#include "platform/media/color_matching.h"
#include "platform/media/importers/importer.h"

namespace media {
namespace {

/// Targa has no signature and PICT hardly one, so they come last.
constexpr ImporterOpener kOpeners[] = {openJpeg,      openPng, openTiff,  openGif, openBmp,
                                       openPhotoshop, openSgi, openTarga, openPict};

/// Limits on what a header may claim, which bound the time that a hostile file can cost.
constexpr uint32_t kMaxSide = 1'000'000;
constexpr uint64_t kMaxPixels = uint64_t{1} << 32;

// A NaN fails both comparisons, so it gives the default too.
double plausibleResolution(double pixelsPerInch) {
  constexpr double kHighest = 1e6;
  return pixelsPerInch >= 1 && pixelsPerInch <= kHighest ? pixelsPerInch : kDefaultResolution;
}

ImageInfo describeUpright(ImageInfo info) {
  require(!info.size.empty());
  // The area needs its own limit: 60,000 x 60,000 passes, but 100,000 x 100,000 does not, though
  // its sides are allowed.
  require(info.size.width <= kMaxSide && info.size.height <= kMaxSide && info.size.area() <= kMaxPixels,
          Status::kTooLarge);
  info.size = turned(info.size, info.orientation);
  info.horizontalResolution = plausibleResolution(info.horizontalResolution);
  info.verticalResolution = plausibleResolution(info.verticalResolution);
  if (swapsSides(info.orientation)) std::swap(info.horizontalResolution, info.verticalResolution);
  return info;
}

}  // namespace

StillImage::StillImage(std::unique_ptr<Importer> importer, const ImageInfo& info)
    : importer_(std::move(importer)), info_(info) {}
StillImage::StillImage(StillImage&&) noexcept = default;
StillImage& StillImage::operator=(StillImage&&) noexcept = default;
StillImage::~StillImage() = default;

Result<StillImage> StillImage::open(ByteSource& source) {
  return catchFailure([&] {
    FileHead head{};
    // A short source leaves the rest of the head zero.
    source.readAt(0, head);
    for (const ImporterOpener opener : kOpeners) {
      if (auto importer = opener(source, head)) {
        const ImageInfo info = describeUpright(importer->info());
        return StillImage(std::move(importer), info);
      }
    }
    throw Failure{Status::kUnknownFormat};
  });
}

uint32_t StillImage::pageCount() {
  const auto count = catchFailure([&] { return importer_->pageCount(); });
  return count ? *count : 1;
}

Status StillImage::selectPage(uint32_t page) {
  const auto select = [&](uint32_t index) {
    return catchFailure([&] {
      importer_->selectPage(index);
      return describeUpright(importer_->info());
    });
  };
  const auto selected = select(page);
  if (selected) {
    info_ = *selected;
    page_ = page;
  } else {
    // The failed attempt may have moved the importer already, so the old page is selected again to
    // match `info_`.
    static_cast<void>(select(page_));
  }
  return selected.status();
}

std::vector<uint8_t> StillImage::iccProfile() {
  auto profile = catchFailure([&] { return importer_->iccProfile(); });
  return profile ? std::move(*profile) : std::vector<uint8_t>{};
}

Result<Picture> StillImage::draw(Size box) {
  // The three ways to draw call each other without a circle: CMYK goes on to `drawMatched`, which
  // decodes its inks through `drawForProfile`, while Lab comes back from there and is decoded to
  // three channels here.
  return info_.model == ColorModel::kCmyk ? drawMatched(box) : decode(box, info_.isGrey() ? 1 : 3);
}

Result<Picture> StillImage::drawMatched(Size box) {
  if (info_.model == ColorModel::kLab) return draw(box);
  auto picture = drawForProfile(box);
  if (picture) matchColors(*picture, iccProfile());
  return picture;
}

Result<Picture> StillImage::drawForProfile(Size box) {
  if (info_.model == ColorModel::kLab) return decode(box, std::size(kLabWhite), true);
  return info_.model == ColorModel::kCmyk ? decode(box, kInkChannels) : draw(box);
}

Result<Picture> StillImage::decode(Size box, uint32_t channels, bool keepLab) {
  return catchFailure([&] {
    // The sink takes rows as they are stored, so the fitted size is turned back. An upright 3000 x
    // 20 that is stored on its side needs a sink of 20 x 3000.
    RowSink sink(turned(fitInside(info_.size, box), info_.orientation), channels, keepLab);
    importer_->decode(sink);
    if (isWholeRequired_) {
      require(sink.isWhole());
      importer_->requireWhole();
    }
    return makeUpright(sink.finish(), info_.orientation);
  });
}

}  // namespace media
