/*
 * Turns an asset into a new picture file in a stream. ConvertPixels opens the source as rows, lets
 * resolvedFor express all sizes and crops in pixels, has drawn pages redrawn if they are to grow,
 * and then writes the result. At the end it reports a failure, or remarks on what the new file
 * lacks. ExportIptc separately fetches a record's descriptions through the filters, in the form
 * that PictureDescription carries.
 */
#include "plugins/processors/pixel/conversion.h"

#include <cmath>

#include "base/error/error.h"
#include "base/error/error_state.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/pixmap/drawn_pixmap.h"
#include "plugins/processors/pixel/pixmap_utils.h"
#include "plugins/sdk/metadata/embedded_metadata.h"

namespace {

// In dots per inch, for pictures whose stated resolution is below 1. It also keeps the divisor in
// pixelsOf from being zero.
constexpr double kDefaultResolution = 72;

template <class Interface>
CInterfacePtr<Interface> pictureOf(IFilterMgr* filters, IAssetAccess* source) {
  CInterfacePtr<Interface> picture;
  filters->GetAssetObject(source, Interface::kIID, kEveryPixel, kEveryPixel, picture.outVoid(), nullptr);
  return picture;
}

// The pixmap is set only when the picture was opened without its profile. Otherwise there is
// nothing to redraw, and redrawIfEnlarged leaves the rows alone.
struct SourcePicture {
  std::unique_ptr<PictureRows> rows;
  uint32_t pages = 1;  ///< The rows are those of the first one.
  CInterfacePtr<IPixmap> pixmap{};
};

uint32_t countPages(IUnknown* picture) {
  const auto paged = queryInterface<IMultiPage>(picture);
  uint32_t count = 1;
  // A picture that has no IMultiPage, or cannot tell its pages, counts as one page.
  return paged && SUCCEEDED(paged->GetPageCount(&count)) ? count : 1;
}

SourcePicture openPicture(IFilterMgr* filters, IAssetAccess* source, bool withProfile) {
  if (withProfile) {
    // Failing to get a picture with its profile is no error yet, since the plain way follows. The
    // silence ends with this block, so an error from the second attempt is still reported.
    const ErrorSilencer quiet;
    const auto picture = pictureOf<IColorSyncPixmap>(filters, source);
    if (auto rows = rowsOf(picture.as<IICCPixmap>())) return {std::move(rows), countPages(picture)};
  }
  const auto picture = pictureOf<IPixmap>(filters, source);
  return {rowsOf(picture), countPages(picture), picture};
}

/// The pages of such a file are frames of an animation, or layers that the first page shows together.
bool isOnePicture(IAssetAccess* source) {
  const ErrorSilencer quiet;
  CInterfacePtr<IDataStream> data;
  std::array<uint8_t, 4> head{};
  // A file that cannot be opened or read does not count as one picture, so the remark about
  // lacking pages is still made.
  if (FAILED(source->OpenDataStream(StreamMode::kRead, data.out())) || !streams::readAt(data, 0, head)) return false;
  const std::string_view start(reinterpret_cast<const char*>(head.data()), head.size());
  // "GIF8" is the common start of both GIF versions, and "8BPS" starts a Photoshop file.
  return start == "GIF8" || start == "8BPS";
}

/// One direction of the picture.
struct Axis {
  double pixels;  ///< Without what is cut off.
  double resolution;
};

// Percentages refer to the source's pixels, while lengths depend on the resolution of the new
// file: 2 inches at 300 dots give 600 pixels.
double pixelsOf(double value, SizeUnit unit, const Axis& source, double targetResolution) {
  switch (unit) {
    case SizeUnit::kPercent:
      return source.pixels * value / 100;
    case SizeUnit::kInches:
      return targetResolution * value;
    case SizeUnit::kCentimetres:
      return targetResolution * value / kCentimetresPerInch;
    case SizeUnit::kPicas:
      return targetResolution * value / kPicasPerInch;
    case SizeUnit::kPercentOfPaper:
      // Keeps the size on paper: 600 pixels at 150 dots per inch are 4 inches, so 100 percent at a
      // target of 300 gives 1200 pixels.
      return targetResolution * source.pixels * value / 100 / source.resolution;
    case SizeUnit::kPixels:
      break;
  }
  return value;
}

double cropPixelsOf(double value, SizeUnit unit, const Axis& source) {
  if (unit == SizeUnit::kPercentOfPaper) return value;
  // Crops are measured on the source, hence its own resolution, and are rounded to whole pixels: a
  // quarter inch at 150 dots is 37.5 and becomes 38.
  return std::floor(pixelsOf(value, unit, source, source.resolution) + 0.5);
}

/// However long the other side, something is left of this one.
double atLeastOnePixel(double pixels) { return pixels > 0 ? std::max(pixels, 1.0) : pixels; }

/// How much larger than its source the new picture becomes.
double enlargementOf(const PictureFormat& source, const CParameters& resolved) {
  // Compares with what is left after cropping: 800 pixels less 100 on either side leave 600, so a
  // width of 1200 is an enlargement of 2.
  const double across = resolved.width / (source.width - resolved.cropLeft - resolved.cropRight);
  const double down = resolved.height / (source.height - resolved.cropTop - resolved.cropBottom);
  // Without a box both sides are met, and the larger factor decides how much detail is needed. In
  // a box the picture must fit both ways, so the smaller one counts, and a box that may not
  // enlarge never causes a redraw.
  if (!resolved.isBox) return std::max(across, down);
  return resolved.enlarge ? std::min(across, down) : 1;
}

/// A page that is to become larger is drawn anew: magnified, its small print would be illegible.
void redrawIfEnlarged(SourcePicture& source, CParameters& resolved) {
  // A copy, because the rows it comes from are replaced below while the old size is still needed.
  const PictureFormat before = source.rows->format();
  const double longSide = std::max(before.width, before.height) * enlargementOf(before, resolved);
  const auto drawn = source.pixmap.as<IDrawnPixmap>();
  // Crops that leave nothing make the factor infinite or not a number. The negated comparison
  // catches the second case and the INT32_MAX limit the first, before the cast.
  if (!drawn || !(longSide > std::max(before.width, before.height)) || longSide > INT32_MAX ||
      FAILED(drawn->Redraw(static_cast<uint32_t>(std::ceil(longSide))))) {
    return;
  }
  source.rows = rowsOf(source.pixmap);
  // ConvertPixels tests the rows again, so a failure here ends as a failed conversion.
  if (!source.rows) return;
  const PictureFormat& now = source.rows->format();
  // Crops count source pixels and must grow with the page: 10 of 500 become 20 of 1000. The width
  // and height describe the new file and stay.
  resolved.cropLeft *= double(now.width) / before.width;
  resolved.cropRight *= double(now.width) / before.width;
  resolved.cropTop *= double(now.height) / before.height;
  resolved.cropBottom *= double(now.height) / before.height;
}

}  // namespace

std::vector<uint8_t> ExportIptc(IAssetStoreMgr* stores, IFilterMgr* filters, IAssetInformation* record) {
  const ErrorSilencer quiet;
  const auto stream = newMemoryStream(metadata::kIptcMarker);
  CInterfacePtr<IAssetAccess> asset;
  // The filter writes into a memory stream that is passed off as an asset and begins with the
  // marker. Any failure gives an empty result, without an error.
  if (!stream || FAILED(stores->CreateStreamAssetAccess({.name = u"PctIPTC", .data = stream}, asset.out())) ||
      FAILED(filters->WriteAssetInformation(record, asset))) {
    return {};
  }
  return iptcDatasetsIn(streams::readAll(stream, metadata::kLargestBlock).value_or(std::vector<uint8_t>()));
}

std::vector<uint8_t> iptcDatasetsIn(std::vector<uint8_t> exported) {
  constexpr size_t kMarkerSize = metadata::kIptcMarker.size();
  // The size is tested first, so there is a byte after the marker to look at. Only the marker's
  // own first byte is accepted there; a marker with nothing behind it gives nothing.
  if (exported.size() <= kMarkerSize || exported[kMarkerSize] != metadata::kIptcMarker.front()) return {};
  exported.erase(exported.begin(), exported.begin() + kMarkerSize);
  return exported;
}

CParameters resolvedFor(const PictureFormat& picture, const PictureDescription& description, CParameters parameters) {
  const auto resolutionOf = [&](double stated) {
    // A resolution above 1 in the parameters overrides what the picture states about itself.
    if (parameters.sourceResolution > 1) return parameters.sourceResolution;
    return stated >= 1 ? stated : kDefaultResolution;
  };
  Axis across{double(picture.width), resolutionOf(description.horizontalResolution)};
  Axis down{double(picture.height), resolutionOf(description.verticalResolution)};

  // Crops come first, as their percentages refer to the full picture; sizes then refer to what is
  // left. Of 1000 pixels, a left crop of 10 percent leaves 900, and a width of 50 percent is then
  // 450.
  parameters.cropLeft = cropPixelsOf(parameters.cropLeft, parameters.cropUnit, across);
  parameters.cropRight = cropPixelsOf(parameters.cropRight, parameters.cropUnit, across);
  parameters.cropTop = cropPixelsOf(parameters.cropTop, parameters.cropUnit, down);
  parameters.cropBottom = cropPixelsOf(parameters.cropBottom, parameters.cropUnit, down);
  parameters.cropUnit = SizeUnit::kPixels;
  across.pixels -= parameters.cropLeft + parameters.cropRight;
  down.pixels -= parameters.cropTop + parameters.cropBottom;

  // Must be settled before the sizes, which use the new resolution for lengths. 50 percent of 300
  // dots gives 150; where the two directions differ, the higher one counts.
  if (parameters.resolutionMode == ResolutionMode::kPercent) {
    parameters.resolution *= std::max(across.resolution, down.resolution) / 100;
    parameters.resolutionMode = ResolutionMode::kPerInch;
  }
  parameters.width = pixelsOf(parameters.width, parameters.widthUnit, across, parameters.resolution);
  parameters.height = pixelsOf(parameters.height, parameters.heightUnit, down, parameters.resolution);
  parameters.widthUnit = parameters.heightUnit = SizeUnit::kPixels;
  // A side that is left out follows the other.
  if (parameters.width >= 1 && parameters.height == 0) {
    // Uses the cropped sides, so the proportions are those of the visible part: 900 by 600 with a
    // width of 450 gives a height of 300. If both sides are 0, neither branch applies.
    parameters.height = down.pixels * parameters.width / across.pixels;
  } else if (parameters.height >= 1 && parameters.width == 0) {
    parameters.width = across.pixels * parameters.height / down.pixels;
  }
  // A picture of 10000 by 20 made 100 wide would be 0.2 pixels high and gets 1. Zero stays zero,
  // as it stands for a side left out.
  parameters.width = atLeastOnePixel(parameters.width);
  parameters.height = atLeastOnePixel(parameters.height);
  return parameters;
}

bool ConvertPixels(IFilterMgr* filters, IAssetAccess* source, const CParameters& parameters,
                   const PictureDescription& description, IDataStream* stream) {
  SourcePicture picture = openPicture(filters, source, parameters.keepProfile);
  CParameters resolved;
  if (picture.rows) {
    resolved = resolvedFor(picture.rows->format(), description, parameters);
    redrawIfEnlarged(picture, resolved);
  }
  // The stream is emptied only once there are rows, so a source that cannot be opened leaves the
  // old content in place. After that, a failed write does not bring it back.
  const bool converted = picture.rows && SUCCEEDED(stream->setPosition(0)) && SUCCEEDED(stream->setSize(0)) &&
                         WritePixmapToStream(*picture.rows, resolved,
                                             parameters.storeIptc ? ByteSpan(description.iptc) : ByteSpan(), stream);
  const auto name = [source] {
    CXString text;
    source->GetName(&text);
    return text;
  };
  // An error that is already pending tells the cause more exactly and is not replaced.
  if (!converted && pendingErrorCode() == 0) fail(PixelError::kNotConverted, name());
  // Who takes the new file for the whole letter or film may delete the old one.
  if (converted && description.isDocument && !picture.pixmap.as<IDrawnPixmap>()) {
    // At most one remark is made, and this one goes before the others. A picture with IDrawnPixmap
    // is exempt here but may still get the remark about its pages.
    remarkOnce(PixelError::kOnlyPreview, name());
  } else if (converted && picture.pages > 1 && !isOnePicture(source)) {
    // Only now is the source opened again to look at its first bytes, and only if it has more than
    // one page.
    remarkOnce(PixelError::kLacksPages, name());
  } else if (converted && description.isPlayed) {
    remarkOnce(PixelError::kOnlyStill, name());
  }
  return converted;
}
