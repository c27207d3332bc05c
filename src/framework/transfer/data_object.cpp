/*
 * Presents a drag's source to component clients, passing requests for formats and bytes on to it.
 * After Disconnect the source pointer is null: the plain calls answer with nothing and the
 * component calls fail. An enumerator works on its own copy of the list, so it goes on after that.
 */
#include "framework/transfer/data_object.h"

#include <algorithm>

namespace {

class ZT_Enumerator final : public ComObject<IEnumFORMATETC> {
 public:
  ZT_Enumerator(std::vector<gui::DataFormat> formats, size_t index) : formats_(std::move(formats)), index_(index) {}

  HRESULT Next(std::span<gui::DataFormat> formats, uint32_t* fetched) override {
    // index_ never passes the size, so the difference cannot wrap. With three asked for and two
    // left, two are copied.
    const size_t count = std::min(formats.size(), formats_.size() - index_);
    if (count == 0) return S_FALSE;
    std::copy_n(formats_.begin() + index_, count, formats.begin());
    index_ += count;
    if (fetched) *fetched = static_cast<uint32_t>(count);
    return S_OK;
  }

  HRESULT Skip(uint32_t count) override {
    // A skip that would reach the end is refused and moves nothing: with two formats, Skip(2) from
    // the start leaves both for Next.
    if (index_ + count >= formats_.size()) return S_FALSE;
    index_ += count;
    return S_OK;
  }

  HRESULT Reset() override {
    index_ = 0;
    return S_OK;
  }

  HRESULT Clone(IEnumFORMATETC** copy) override { return makeObject<ZT_Enumerator>(formats_, index_).handOut(copy); }

 private:
  const std::vector<gui::DataFormat> formats_;
  size_t index_;
};

}  // namespace

std::vector<gui::DataFormat> ZT_IDataObject::formats() const {
  return source_ ? source_->formats() : std::vector<gui::DataFormat>();
}

std::optional<gui::DataBytes> ZT_IDataObject::data(gui::DataFormat format) const {
  return source_ ? source_->data(format) : std::nullopt;
}

HRESULT ZT_IDataObject::GetData(gui::DataFormat format, gui::DataBytes* bytes) {
  if (!bytes) return E_POINTER;
  if (!source_) return E_UNEXPECTED;
  std::optional<gui::DataBytes> found = data(format);
  if (!found) return DV_E_FORMATETC;
  *bytes = std::move(*found);
  return S_OK;
}

HRESULT ZT_IDataObject::QueryGetData(gui::DataFormat format) {
  if (!source_) return E_UNEXPECTED;
  return std::ranges::count(formats(), format) > 0 ? S_OK : DV_E_FORMATETC;
}

HRESULT ZT_IDataObject::EnumFormatEtc(IEnumFORMATETC** list) {
  return source_ ? makeObject<ZT_Enumerator>(formats(), 0).handOut(list) : E_UNEXPECTED;
}
