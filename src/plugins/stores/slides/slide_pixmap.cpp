#include "plugins/stores/slides/slide_pixmap.h"

#include "base/bytes/byte_order.h"
#include "platform/system/temporary.h"
#include "plugins/sdk/filter/filter_helpers.h"

CInterfacePtr<IPixmap> readSlideImage(const std::string& path) {
  const auto jpeg = platform::readFile(path);
  return jpeg ? filter::pixmapFromJpeg(bytesOf(*jpeg)) : nullptr;
}

CInterfacePtr<IPixmap> RenderSlideToPixmap(const CPowerPoint& presentation, int32_t slide) {
  platform::TemporaryFile image("slide", ".jpg", SlideOffice::workFolder());
  image.file().close();
  return presentation.ExportSlide(slide, image.path()) ? readSlideImage(image.path()) : nullptr;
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
