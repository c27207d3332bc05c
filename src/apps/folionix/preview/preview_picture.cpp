#include "apps/folionix/preview/preview_picture.h"

#include "apps/folionix/preview/preview_texts.h"
#include "base/error/error_state.h"
#include "base/pixels/windows_bitmap.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/pixmap/icc_pixmap.h"
#include "platform/gui/image_scaling.h"
#include "platform/gui/port.h"
#include "platform/media/formats.h"

namespace {

gui::Size turned(gui::Size size, int32_t quarterTurns) {
  return quarterTurns % 2 == 0 ? size : gui::Size{size.height, size.width};
}

template <class Interface>
CInterfacePtr<Interface> objectOf(IFilterMgr* filters, IAssetAccess* asset) {
  CInterfacePtr<Interface> object;
  filters->GetAssetObject(asset, Interface::kIID, 0, 0, object.outVoid(), nullptr);
  return object;
}

enum class FilterManagerError : int32_t { kNoFilterSucceeded = 89 };

/// The filter manager says the same of a damaged picture as of a file that never has one, unless a filter knows more.
bool failForLackOfPicture(IAssetAccess* asset) {
  if (!isPendingError(FilterManagerError::kNoFilterSucceeded)) return false;
  const std::u16string reason = pendingErrorParameter();
  uerIgnoreError();
  CXString extension;
  asset->GetExtension(&extension);
  const media::Format* format = media::formatForExtension(extension.toUtf8());
  if (format && format->kind != media::FormatKind::kSound) return fail(PreviewError::kUnreadable);
  return reason.empty() ? fail(PreviewError::kNoPicture) : fail(PreviewError::kFilterReason, reason);
}

}  // namespace

bool PreviewPicture::load(IFilterMgr* filters, IAssetAccess* asset, const PreviewColorSettings& colors) {
  *this = {};
  if (colors.displayMode != tPreviewDisplay::kPlain) {
    // Whatever goes wrong with the colours, the plain picture is better than none.
    const ErrorSilencer silence;
    const auto profiled = objectOf<IColorSyncPixmap>(filters, asset);
    if (profiled && CanMatchPixmap(profiled.as<IICCPixmap>()) && take(profiled, colors)) return true;
  }
  const auto plain = objectOf<IPixmap>(filters, asset);
  return plain ? take(plain) : failForLackOfPicture(asset);
}

bool PreviewPicture::take(IUnknown* object, const PreviewColorSettings& colors) {
  *this = {};
  colors_ = colors;
  const auto pages = queryInterface<IMultiPage>(object);
  uint32_t count = 1;
  if (!pages || FAILED(pages->GetPageCount(&count)) || count < 2) return decode(object);
  pages_ = object;
  pageCount_ = static_cast<int32_t>(std::min<uint32_t>(count, INT32_MAX));
  return selectPage(0);
}

bool PreviewPicture::selectPage(int32_t page) {
  if (!pages_) return !isEmpty();
  page_ = std::clamp(page, 0, pageCount_ - 1);
  image_ = prepared_ = {};
  return SUCCEEDED(pages_.as<IMultiPage>()->SetPage(page_)) && decode(pages_);
}

bool PreviewPicture::decode(IUnknown* object) {
  image_ = colors_.displayMode == tPreviewDisplay::kPlain ? opmImageFromPixmap(queryInterface<IPixmap>(object))
                                                          : MatchPixmap(queryInterface<IICCPixmap>(object), colors_);
  return !isEmpty();
}

void PreviewPicture::setRotation(int32_t quarterTurns) {
  if (std::exchange(rotation_, quarterTurns % 4) != rotation_) prepared_ = {};
}

gui::Size PreviewPicture::size() const { return turned(image_.size(), rotation_); }

void PreviewPicture::prepare(gui::Size wanted) const {
  if (isEmpty()) return;
  const gui::Size own = size();
  const gui::Size reduced{std::clamp(wanted.width, 1, own.width), std::clamp(wanted.height, 1, own.height)};
  if (prepared_.size() == reduced) return;
  prepared_ = (reduced == own ? image_ : gui::resampled(image_, turned(reduced, rotation_))).rotated(rotation_);
}

void PreviewPicture::draw(gui::Port& port, const gui::Rect& place) const {
  prepare({static_cast<int32_t>(place.width() * port.scale()), static_cast<int32_t>(place.height() * port.scale())});
  port.drawImage(prepared_, prepared_.bounds(), place);
}
