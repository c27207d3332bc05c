#include "access/assets/asset/shared_data.h"

#include <algorithm>

#include "access/access_error.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset_glance.h"
#include "platform/com/answer.h"
#include "platform/com/com_object.h"

namespace {

class DataWindow final : public ComObject<IDataStream> {
 public:
  explicit DataWindow(std::shared_ptr<SharedData> data) : data_(std::move(data)) {}

  HRESULT getSize(uint64_t* size) override { return answer(size, data_->size()); }
  HRESULT getPosition(uint64_t* position) override { return answer(position, position_); }
  HRESULT move(int64_t distance) override { return setPosition(position_ + distance); }
  HRESULT setPosition(uint64_t position) override {
    if (position > data_->size()) return fail(AccessError::kBadArgument);
    return answer(&position_, position);
  }
  HRESULT read(void* buffer, uint64_t count) override {
    if (!data_->read(position_, {static_cast<uint8_t*>(buffer), count})) return E_FAIL;
    position_ += count;
    return S_OK;
  }

  HRESULT setSize(uint64_t) override { return fail(AccessError::kBadArgument); }
  HRESULT write(const void*, uint64_t) override { return fail(AccessError::kBadArgument); }
  HRESULT flush() override { return S_OK; }

 private:
  const std::shared_ptr<SharedData> data_;
  uint64_t position_ = 0;
};

}  // namespace

std::span<const uint8_t> SharedData::head() {
  if (!head_) {
    const ErrorSilencer silence;
    head_ = streams::readRange(stream_, 0, std::min<uint64_t>(size_, IAssetGlance::kHeadSize));
  }
  return head_ ? std::span<const uint8_t>(*head_) : std::span<const uint8_t>();
}

bool SharedData::read(uint64_t offset, std::span<uint8_t> buffer) {
  if (offset > size_ || buffer.size() > size_ - offset) return fail(AccessError::kBadArgument);
  if (offset + buffer.size() > IAssetGlance::kHeadSize) return streams::readAt(stream_, offset, buffer);
  const auto known = head();
  if (known.size() < offset + buffer.size()) return false;
  std::copy_n(known.begin() + static_cast<ptrdiff_t>(offset), buffer.size(), buffer.begin());
  return true;
}

CInterfacePtr<IDataStream> SharedData::newWindow() { return makeObject<DataWindow>(shared_from_this()); }
