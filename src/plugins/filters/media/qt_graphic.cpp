/*
 * Turns the still image of an asset into record fields with a thumbnail, or into a pixmap. Both
 * questions rely on open(), which fills source_ and the decoder image_ that reads it; the drawing
 * functions work on these two and a size box. GetAssetInformation needs no open file when a
 * fitting thumbnail was read ahead. GetObject chooses the drawing function by interface and use,
 * and makePicture either draws at once or moves source and decoder into a paged picture. After
 * such a move another question has to start with open() again.
 */
#include "plugins/filters/media/qt_graphic.h"

#include "base/error/error.h"
#include "interfaces/fields/common_fields.h"
#include "plugins/filters/media/early_thumbnail.h"
#include "plugins/filters/media/paged_pixmap.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/media/stream_source.h"
#include "plugins/sdk/pixmaps/color_sync_pixmap.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"

namespace {

constexpr media::Size kPreviewBox{4095, 0};

// Black and white is asked for first, so that it keeps its own mode whatever isGrey() says of it.
int32_t colorModeOf(const media::ImageInfo& info) {
  if (info.model == media::ColorModel::kBlackAndWhite) return color_mode::kBlackAndWhite;
  return info.isGrey() ? color_mode::kGrayscale : color_mode::kColor;
}

IccColorSpace spaceOf(const media::ImageInfo& info) {
  if (info.model == media::ColorModel::kLab) return IccColorSpace::kLab;
  if (info.model == media::ColorModel::kCmyk) return IccColorSpace::kCmyk;
  return info.isGrey() ? IccColorSpace::kGrey : IccColorSpace::kRgb;
}

bool store(IAssetInformation* record, const media::ImageInfo& info,
           const std::function<CInterfacePtr<IPixmap>()>& thumbnail) {
  return filter::storePicture(record, info.size, {info.horizontalResolution, info.verticalResolution},
                              colorModeOf(info), thumbnail);
}

bool reportUnreadable(media::Status status) {
  return fail(MediaFilterError::kPictureUnreadable, static_cast<int32_t>(status));
}

/// Of a drawing the media layer knows only the pixels, not the lines, shapes and texts.
template <auto kDraw>
CInterfacePtr<IPixmap> draw(media::StillImage& image, media::ByteSource& source, media::Size box) {
  auto picture = (image.*kDraw)(box);
  const bool isDrawing = picture.status() == media::Status::kNoPicture;
  // Whoever wants a limited size takes what there is of a cut-off one.
  const bool isCutOff =
      picture.status() == media::Status::kDamaged && !box.empty() && image.info().format == media::ImageFormat::kPict;
  if (isDrawing || isCutOff) {
    // Draws from the bytes of the file instead, scaled to the box: a 600x300 drawing becomes
    // 256x128 for a side of 256. If this fails too, its status replaces the first one and is the
    // one reported.
    picture = CGWorldPixmap::DrawPicture(source, media::fitInside(image.info().size, box));
  }
  if (picture) return makeObject<CGWorldPixmap>(std::move(*picture));
  reportUnreadable(picture.status());
  return nullptr;
}

/// Colours are matched on every page or on none. Leaves the first page selected.
bool hasProfile(media::StillImage& image) {
  // Counts down so that page 0 is selected last. When a page without a profile ends the loop
  // early, the selection stays there, and GetObject then draws nothing.
  for (uint32_t page = image.pageCount(); page-- > 0;) {
    if (image.selectPage(page) != media::Status::kOk || image.iccProfile().empty()) return false;
  }
  return true;
}

// The source isn't needed here, but the parameter must stay: makePicture calls every drawing
// function with the same three arguments.
CInterfacePtr<IICCPixmap> drawWithProfile(media::StillImage& image, media::ByteSource&, media::Size box) {
  auto picture = image.drawForProfile(box);
  if (picture) return makeObject<CColorSyncPixmap>(std::move(*picture), spaceOf(image.info()), image.iccProfile());
  reportUnreadable(picture.status());
  return nullptr;
}

}  // namespace

bool CQTGraphic::open() {
  // The old decoder reads the old source, so it has to go before source_ is replaced.
  image_.reset();
  source_ = StreamSource::open(asset_);
  if (!source_) return false;
  auto opened = media::StillImage::open(*source_);
  if (!opened) return reportUnreadable(opened.status());
  image_ = std::move(*opened);
  return true;
}

HRESULT CQTGraphic::GetAssetInformation(IAssetInformation* record) {
  // No value means failure, while false means that there is nothing to do, which is a success
  // without opening the file.
  const auto wanted = filter::wantsPicture(record);
  if (!wanted) return E_FAIL;
  if (!*wanted) return S_OK;
  const uint32_t side = filter::thumbnailSize(options_);
  // A thumbnail made for another side is dropped, and the file is read as if there were none.
  if (auto early = filter::takeReadAhead<EarlyThumbnail>(record, asset_); early && early->side == side) {
    return toResult(store(record, early->info, [&] { return makeObject<CGWorldPixmap>(std::move(early->picture)); }));
  }
  return toResult(open() && store(record, image_->info(), [&] {
                    return draw<&media::StillImage::drawMatched>(*image_, *source_, {side, side});
                  }));
}

template <class Paged, class Page>
HRESULT CQTGraphic::makePicture(const IID& iid, Draw<Page> draw, media::Size box, void** object) {
  if (image_->pageCount() < 2) {
    const auto picture = draw(*image_, *source_, box);
    return picture ? picture->QueryInterface(iid, object) : E_FAIL;
  }
  // The address is taken before source_ is moved away. The source itself stays where it is, and
  // the paged picture that keeps this lambda also owns the source, so the pointer lives long
  // enough.
  const auto drawPage = [draw, box, source = source_.get()](media::StillImage& image) {
    return draw(image, *source, box);
  };
  const auto pages = makeObject<Paged>(std::move(source_), std::move(*image_), box, drawPage);
  image_.reset();
  // Drawing the first page here gives the picture something to answer with, and an unreadable
  // first page fails now instead of at the first call.
  return SUCCEEDED(pages->SetPage(0)) ? pages->QueryInterface(iid, object) : E_FAIL;
}

HRESULT CQTGraphic::GetObject(const IID& iid, Use use, void** object) {
  if (iid != IPixmap::kIID && iid != IColorSyncPixmap::kIID) return E_NOTIMPL;
  if (!open()) return E_FAIL;
  // The default size sets no limit, so every pixel is kept; the preview box makes 4095 of a width
  // of 8190.
  const media::Size box = use == Use::kPreview ? kPreviewBox : media::Size();
  // Nobody would notice what a new file lacks.
  if (use == Use::kEveryPixel) image_->requireWholePicture();
  if (iid == IPixmap::kIID) {
    // A new file gets no profile that could say what the levels mean.
    const auto drawing =
        use == Use::kEveryPixel ? draw<&media::StillImage::drawMatched> : draw<&media::StillImage::draw>;
    return makePicture<PagedPixmap>(iid, Draw<IPixmap>(drawing), box, object);
  }
  // For every pixel the check is skipped, and a missing profile is handed on empty.
  if (use == Use::kPreview && !hasProfile(*image_)) return E_NOTIMPL;
  return makePicture<PagedProfiledPixmap>(iid, drawWithProfile, box, object);
}
