#include "plugins/filters/pdf/pages/pdf_pixmap.h"

#include "base/error/error.h"
#include "interfaces/pixmap/drawn_pixmap.h"
#include "platform/com/com_object.h"
#include "plugins/filters/pdf/pages/page_drawing.h"

namespace {

class CPDFPixmap final : public ComObject<IPixmap, IMultiPage, IDrawnPixmap> {
 public:
  CPDFPixmap(std::shared_ptr<CPDFReader> document, CXString path, IUnknown* file)
      : document_(std::move(document)), path_(std::move(path)), file_(file) {}

  HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) override {
    return shown_ ? shown_->getDimensions(depth, width, height) : E_FAIL;
  }
  HRESULT getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t size,
                    void* buffer) override {
    return shown_ ? shown_->getPixels(left, top, right, bottom, size, buffer) : E_FAIL;
  }
  HRESULT getQuality(int32_t* quality) override { return shown_ ? shown_->getQuality(quality) : E_FAIL; }
  HRESULT setQuality(int32_t quality) override { return shown_ ? shown_->setQuality(quality) : E_FAIL; }

  HRESULT GetPageCount(uint32_t* count) override {
    *count = document_->GetPageCount();
    return S_OK;
  }
  /// After a failure the page before stays.
  HRESULT SetPage(uint32_t index) override {
    if (index == page_) return S_OK;
    const ErrorSilencer silence;
    auto picture = draw(index);
    if (!picture) picture = document_->GetPageThumbnail(index);
    if (!picture) return E_FAIL;
    shown_ = picture;
    page_ = index;
    return S_OK;
  }
  HRESULT GetMaxPageSize(uint32_t*, uint32_t*) override { return E_NOTIMPL; }

  HRESULT Redraw(uint32_t longSide) override {
    const ErrorSilencer silence;
    const auto picture = draw(page_.value_or(0), longSide);
    if (!picture) return E_FAIL;
    shown_ = picture;
    return S_OK;
  }

 private:
  CInterfacePtr<IPixmap> draw(uint32_t index, uint32_t longSide = 0) {
    return path_.isEmpty() ? nullptr
                           : drawPage(path_, index, PageCanvas(document_->GetPageBox(index), longSide, longSide));
  }

  const std::shared_ptr<CPDFReader> document_;
  const CXString path_;
  const CInterfacePtr<IUnknown> file_;
  CInterfacePtr<IPixmap> shown_;
  std::optional<uint32_t> page_;
};

}  // namespace

CInterfacePtr<IPixmap> CreatePDFPixmap(std::shared_ptr<CPDFReader> document, const CXString& path, IUnknown* file) {
  const auto pixmap = makeObject<CPDFPixmap>(std::move(document), path, file);
  return SUCCEEDED(pixmap->SetPage(0)) ? pixmap : nullptr;
}
