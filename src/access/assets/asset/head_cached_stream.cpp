#include "access/assets/asset/head_cached_stream.h"

#include "access/access_error.h"
#include "base/values/stream_access.h"
#include "platform/com/answer.h"
#include "platform/com/com_object.h"

namespace assets {
namespace {

constexpr uint64_t kHeadSize = 16 * 1024;

class HeadCachedStream final : public ComObject<IDataStream> {
 public:
  HeadCachedStream(IDataStream* stream, uint64_t size) : stream_(stream), size_(size) {}

  HRESULT getSize(uint64_t* size) override { return answer(size, size_); }
  HRESULT getPosition(uint64_t* position) override { return answer(position, position_); }
  HRESULT move(int64_t distance) override { return setPosition(position_ + distance); }

  HRESULT setPosition(uint64_t position) override {
    if (position > size_) return fail(AccessError::kBadArgument);
    return answer(&position_, position);
  }

  HRESULT read(void* buffer, uint64_t count) override {
    if (count > size_ - position_) return fail(AccessError::kBadArgument);
    const std::span destination(static_cast<uint8_t*>(buffer), count);
    const bool inHead = position_ + count <= kHeadSize;
    if (!(inHead ? readFromHead(destination) : streams::readAt(stream_, position_, destination))) return E_FAIL;
    position_ += count;
    return S_OK;
  }

  HRESULT setSize(uint64_t) override { return fail(AccessError::kBadArgument); }
  HRESULT write(const void*, uint64_t) override { return fail(AccessError::kBadArgument); }
  HRESULT flush() override { return S_OK; }

 private:
  bool readFromHead(std::span<uint8_t> destination) {
    if (!head_) head_ = streams::readRange(stream_, 0, std::min(size_, kHeadSize));
    if (head_) std::copy_n(head_->begin() + position_, destination.size(), destination.begin());
    return head_.has_value();
  }

  const CInterfacePtr<IDataStream> stream_;
  const uint64_t size_;
  uint64_t position_ = 0;
  std::optional<std::vector<uint8_t>> head_;
};

}  // namespace

CInterfacePtr<IDataStream> newHeadCachedStream(IDataStream* stream) {
  const auto size = streams::size(stream);
  return size ? makeObject<HeadCachedStream>(stream, *size) : nullptr;
}

}  // namespace assets
