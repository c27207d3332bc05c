// The slides of a presentation as the pages of a picture. Each is drawn when it is chosen. One thread uses a pixmap at
// a time.
#pragma once

#include "interfaces/pixmap/pixmap.h"
#include "platform/com/com_object.h"
#include "plugins/stores/slides/powerpoint.h"

/// Null, with the reason reported, for a slide that cannot be drawn.
CInterfacePtr<IPixmap> RenderSlideToPixmap(const CPowerPoint& presentation, int32_t slide,
                                           uint32_t width = CPowerPoint::kImageWidth);

class CPowerPointPixmap final : public ComObject<IPixmap, IMultiPage> {
 public:
  /// Null when the first page cannot be drawn. The pages are the slides from `first` on. The file lives as long as
  /// `owner`.
  static CInterfacePtr<IPixmap> create(IUnknown* owner, const CXString& path, int32_t first, int32_t count);

  CPowerPointPixmap(IUnknown* owner, const CXString& path, int32_t first, int32_t count)
      : owner_(owner), presentation_(path), first_(first), count_(count) {}

  HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) override {
    return page_->getDimensions(depth, width, height);
  }
  HRESULT getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                    void* buffer) override {
    return page_->getPixels(left, top, right, bottom, bufferSize, buffer);
  }
  HRESULT getQuality(int32_t* quality) override { return page_->getQuality(quality); }
  HRESULT setQuality(int32_t quality) override { return page_->setQuality(quality); }

  HRESULT GetPageCount(uint32_t* count) override;
  /// A page that cannot be drawn leaves the current one.
  HRESULT SetPage(uint32_t index) override;
  HRESULT GetMaxPageSize(uint32_t*, uint32_t*) override { return E_NOTIMPL; }

 private:
  const CInterfacePtr<IUnknown> owner_;
  const CPowerPoint presentation_;
  const int32_t first_;
  const int32_t count_;
  CInterfacePtr<IPixmap> page_;
  uint32_t current_ = 0;
};
