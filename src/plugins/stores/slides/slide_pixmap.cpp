#include "plugins/stores/slides/slide_pixmap.h"

#include "base/bytes/byte_order.h"
#include "platform/system/temporary.h"
#include "plugins/sdk/filter/filter_helpers.h"

CInterfacePtr<IPixmap> RenderSlideToPixmap(const CPowerPoint& presentation, int32_t slide, uint32_t width) {
  platform::TemporaryFile image("slide", ".jpg", SlideOffice::workFolder());
  image.file().close();
  const auto jpeg =
      presentation.ExportSlide(slide, image.path(), width) ? platform::readFile(image.path()) : std::nullopt;
  return jpeg ? filter::pixmapFromJpeg(bytesOf(*jpeg)) : nullptr;
}

CInterfacePtr<IPixmap> CPowerPointPixmap::create(IUnknown* owner, const CXString& path, int32_t first, int32_t count) {
  const auto pixmap = makeObject<CPowerPointPixmap>(owner, path, first, count);
  return SUCCEEDED(pixmap->SetPage(0)) ? pixmap : nullptr;
}

HRESULT CPowerPointPixmap::GetPageCount(uint32_t* count) {
  *count = static_cast<uint32_t>(count_);
  return S_OK;
}

HRESULT CPowerPointPixmap::SetPage(uint32_t index) {
  if (page_ && index == current_) return S_OK;
  if (index >= static_cast<uint32_t>(count_)) return E_FAIL;
  const auto page = RenderSlideToPixmap(presentation_, first_ + static_cast<int32_t>(index));
  if (!page) return E_FAIL;
  page_ = page;
  current_ = index;
  return S_OK;
}
