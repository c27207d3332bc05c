/*
 * Makes pixmaps from the JPEG data in an InDesign record. A snapshot, or the picture of a record
 * without pages, is decoded at once and returned as it is. Otherwise CInDesignPixmap keeps the
 * record and holds one decoded page at a time: SetPage chooses it, and the pixel calls are passed
 * on to it.
 */
#include "plugins/filters/indesign/indesign_pixmap.h"

#include "interfaces/pixmap/pixmap.h"
#include "platform/com/com_object.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/module/plug_in.h"

namespace {

class CInDesignPixmap final : public ComObject<IPixmap, IMultiPage> {
 public:
  explicit CInDesignPixmap(std::shared_ptr<const InddRecord> record) : record_(std::move(record)) {}

  HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) override {
    return withPage([&](IPixmap& page) { return page.getDimensions(depth, width, height); });
  }
  HRESULT getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                    void* buffer) override {
    return withPage([&](IPixmap& page) { return page.getPixels(left, top, right, bottom, bufferSize, buffer); });
  }
  HRESULT getQuality(int32_t* quality) override {
    return withPage([&](IPixmap& page) { return page.getQuality(quality); });
  }
  HRESULT setQuality(int32_t quality) override {
    return withPage([&](IPixmap& page) { return page.setQuality(quality); });
  }

  HRESULT GetPageCount(uint32_t* count) override {
    *count = record_->pages().count();
    return S_OK;
  }
  /// After a failure there is no picture, until a page can be shown again.
  HRESULT SetPage(uint32_t index) override;
  HRESULT GetMaxPageSize(uint32_t*, uint32_t*) override { return E_NOTIMPL; }

 private:
  // A page whose JPEG cannot be decoded leaves page_ null. The calls then fail here instead of
  // going through a null pointer.
  template <class Call>
  HRESULT withPage(const Call& call) {
    return page_ ? call(*page_) : plug_in::fail(plug_in::KitError::kBadBlock);
  }

  // Shared, because later pages are decoded from the record long after the factory has returned.
  const std::shared_ptr<const InddRecord> record_;
  CInterfacePtr<IPixmap> page_;
  uint32_t current_ = 0;
};

HRESULT CInDesignPixmap::SetPage(uint32_t index) {
  // The index alone is not enough: current_ starts at 0, yet page 0 still has to be decoded on the
  // first call.
  if (page_ && index == current_) return S_OK;
  uint32_t position = 0;
  for (const PackItem& page : record_->pages()) {
    // Compared before position grows, so for index 2 the positions 0 and 1 are passed over and the
    // third page is decoded.
    if (position++ != index) continue;
    page_ = filter::pixmapFromJpeg(InddRecord::pictureOf(page.value));
    if (page_) current_ = index;
    return toResult(page_ != nullptr);
  }
  return E_FAIL;
}

}  // namespace

CInterfacePtr<IPixmap> newInDesignPixmap(std::shared_ptr<const InddRecord> record, bool showSnapshot) {
  // A missing snapshot does not fall back to the pages.
  if (showSnapshot) return filter::pixmapFromJpeg(record->snapshot());
  if (!record->pages()) return filter::pixmapFromJpeg(record->picture());
  const auto pages = makeObject<CInDesignPixmap>(std::move(record));
  // If the first page cannot be decoded, the caller gets null rather than a pixmap without a
  // picture.
  return SUCCEEDED(pages->SetPage(0)) ? pages.as<IPixmap>() : nullptr;
}
