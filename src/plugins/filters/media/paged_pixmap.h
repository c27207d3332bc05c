// Pictures of a file with several pages. The current page answers for the picture; the file stays open for the others.
// One thread uses a picture at a time.
#pragma once

#include <functional>

#include "interfaces/pixmap/icc_pixmap.h"
#include "platform/com/com_object.h"
#include "platform/media/still_image.h"

/// `Page` is the interface that shows a page.
template <class Page, class... Others>
class PagedPicture : public ComObject<Page, Others..., IMultiPage> {
 public:
  using Draw = std::function<CInterfacePtr<Page>(media::StillImage&)>;

  /// `image` reads `source`. No page is selected yet.
  PagedPicture(std::unique_ptr<media::ByteSource> source, media::StillImage image, media::Size box, Draw draw)
      : source_(std::move(source)), image_(std::move(image)), box_(box), draw_(std::move(draw)) {}

  HRESULT GetPageCount(uint32_t* count) override {
    *count = image_.pageCount();
    return S_OK;
  }

  // The page is drawn before index_ and page_ change, so after a failure the former page still
  // answers. The decoder may then stand on another page, which does no harm, because it is set
  // anew before each use.
  HRESULT SetPage(uint32_t index) override {
    if (image_.selectPage(index) != media::Status::kOk) return E_FAIL;
    const auto page = draw_(image_);
    if (!page) return E_FAIL;
    index_ = index;
    page_ = page;
    return S_OK;
  }

  HRESULT GetMaxPageSize(uint32_t* width, uint32_t* height) override {
    *width = *height = 0;
    // info() describes the selected page, so each page is selected in turn, and one that can't be
    // is left out. The two maxima are independent: pages of 40x20, 30x50 and 10x10 give 40x50, a
    // size that no page has.
    for (uint32_t index = 0; index < image_.pageCount(); ++index) {
      if (image_.selectPage(index) != media::Status::kOk) continue;
      const media::Size size = media::fitInside(image_.info().size, box_);
      *width = std::max(*width, size.width);
      *height = std::max(*height, size.height);
    }
    // The loop has moved the selection. The result tells only whether the way back to the shown
    // page worked, not whether pages were left out.
    return toResult(image_.selectPage(index_) == media::Status::kOk);
  }

 protected:
  // Null until SetPage has succeeded once, and the forwarding methods below don't check it.
  // Whoever makes a picture must select a page before handing it out.
  Page* page() const { return page_; }

 private:
  // Declared before image_, which reads it, so that it is destroyed after it.
  const std::unique_ptr<media::ByteSource> source_;
  media::StillImage image_;
  const media::Size box_;
  const Draw draw_;
  uint32_t index_ = 0;
  CInterfacePtr<Page> page_;
};

class PagedPixmap final : public PagedPicture<IPixmap> {
 public:
  using PagedPicture::PagedPicture;

  HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) override {
    return page()->getDimensions(depth, width, height);
  }
  HRESULT getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                    void* buffer) override {
    return page()->getPixels(left, top, right, bottom, bufferSize, buffer);
  }
  HRESULT getQuality(int32_t* quality) override { return page()->getQuality(quality); }
  HRESULT setQuality(int32_t quality) override { return page()->setQuality(quality); }
};

// Profile and colour space are those of the current page, so both can change with SetPage.
class PagedProfiledPixmap final : public PagedPicture<IICCPixmap, IColorSyncPixmap> {
 public:
  using PagedPicture::PagedPicture;

  HRESULT getFormat(uint32_t* depth, uint32_t* width, uint32_t* height, IccColorSpace* space) override {
    return page()->getFormat(depth, width, height, space);
  }
  HRESULT getProfile(std::vector<uint8_t>* profile) override { return page()->getProfile(profile); }
  HRESULT getSamples(const PixelRect& block, uint32_t bufferSize, void* buffer) override {
    return page()->getSamples(block, bufferSize, buffer);
  }
};
