#include "plugins/filters/media/qt_graphic.h"

#include "base/error/error.h"
#include "interfaces/fields/common_fields.h"
#include "plugins/filters/media/early_thumbnail.h"
#include "plugins/filters/media/profiled_pixmap.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/media/stream_source.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"

namespace {

constexpr uint32_t kWidestPreview = 4095;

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

}  // namespace

bool CQTGraphic::open() {
  image_.reset();
  source_ = StreamSource::open(asset_);
  if (!source_) return false;
  auto opened = media::StillImage::open(*source_);
  if (!opened) return reportUnreadable(opened.status());
  image_ = std::move(*opened);
  return true;
}

CInterfacePtr<IPixmap> CQTGraphic::draw(media::Size box) {
  auto picture = image_->draw(box);
  if (picture) return makeObject<CGWorldPixmap>(std::move(*picture));
  reportUnreadable(picture.status());
  return nullptr;
}

HRESULT CQTGraphic::GetAssetInformation(IAssetInformation* record) {
  const auto wanted = filter::wantsPicture(record);
  if (!wanted) return E_FAIL;
  if (!*wanted) return S_OK;
  const uint32_t side = filter::thumbnailSize(options_);
  if (auto early = filter::takeReadAhead<EarlyThumbnail>(record, asset_); early && early->side == side) {
    return toResult(store(record, early->info, [&] { return makeObject<CGWorldPixmap>(std::move(early->picture)); }));
  }
  return toResult(open() && store(record, image_->info(), [&] { return draw({side, side}); }));
}

HRESULT CQTGraphic::makeProfiledPixmap(void** object) {
  if (!open()) return E_FAIL;
  auto profile = image_->iccProfile();
  if (profile.empty()) return E_NOTIMPL;
  auto picture = image_->drawForProfile({kWidestPreview, 0});
  if (!picture) return toResult(reportUnreadable(picture.status()));
  return makeObject<ProfiledPixmap>(std::move(*picture), spaceOf(image_->info()), std::move(profile))
      ->QueryInterface(IColorSyncPixmap::kIID, object);
}

HRESULT CQTGraphic::GetObject(const IID& iid, void** object) {
  if (iid == IColorSyncPixmap::kIID) return makeProfiledPixmap(object);
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  return open() ? filter::handOutObject(draw({kWidestPreview, 0}), object) : E_FAIL;
}
