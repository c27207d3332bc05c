#include "plugins/sdk/zip/byte_source.h"

#include <zlib.h>

#include "base/values/stream_access.h"

namespace {

class StreamSource final : public ByteSource {
 public:
  StreamSource(CInterfacePtr<IDataStream> stream, uint64_t size) : stream_(std::move(stream)), size_(size) {}

  uint64_t size() const override { return size_; }
  bool readAt(uint64_t offset, MutableByteSpan buffer) override {
    const std::scoped_lock guard(lock_);
    return streams::readAt(stream_, offset, buffer);
  }

 private:
  const CInterfacePtr<IDataStream> stream_;
  const uint64_t size_;
  std::mutex lock_;
};

class SourceStream final : public ComObject<IDataStream> {
 public:
  SourceStream(std::shared_ptr<ByteSource> source, uint64_t start, uint64_t length, std::optional<ExpectedCrc> crc)
      : source_(std::move(source)), start_(start), length_(length), crc_(std::move(crc)) {}

  HRESULT getSize(uint64_t* size) override {
    *size = length_;
    return S_OK;
  }
  HRESULT getPosition(uint64_t* position) override {
    *position = position_;
    return S_OK;
  }
  HRESULT setPosition(uint64_t position) override {
    if (position > length_) return E_FAIL;
    position_ = position;
    return S_OK;
  }
  HRESULT move(int64_t distance) override { return setPosition(position_ + static_cast<uint64_t>(distance)); }

  HRESULT read(void* buffer, uint64_t count) override {
    const MutableByteSpan bytes(static_cast<uint8_t*>(buffer), count);
    if (count > length_ - position_ || !source_->readAt(start_ + position_, bytes) || !isSound(bytes)) return E_FAIL;
    position_ += count;
    return S_OK;
  }

  HRESULT setSize(uint64_t) override { return E_NOTIMPL; }
  HRESULT write(const void*, uint64_t) override { return E_NOTIMPL; }
  HRESULT flush() override { return S_OK; }

 private:
  /// Follows a reader for as long as it reads on where it stopped.
  bool isSound(ByteSpan bytes) {
    if (!crc_ || position_ != checked_ || bytes.empty()) return true;
    const auto sum = static_cast<uint32_t>(crc32_z(running_, bytes.data(), bytes.size()));
    if (position_ + bytes.size() == length_ && sum != crc_->value) {
      crc_->reportDamage();
      return false;
    }
    running_ = sum;
    checked_ += bytes.size();
    return true;
  }

  const std::shared_ptr<ByteSource> source_;
  const uint64_t start_;
  const uint64_t length_;
  const std::optional<ExpectedCrc> crc_;
  uint64_t position_ = 0;
  uint64_t checked_ = 0;
  uint32_t running_ = 0;
};

}  // namespace

std::shared_ptr<ByteSource> newStreamSource(CInterfacePtr<IDataStream> stream) {
  const auto size = stream ? streams::size(stream) : std::nullopt;
  return size ? std::make_shared<StreamSource>(std::move(stream), *size) : nullptr;
}

CInterfacePtr<IDataStream> newSourceStream(std::shared_ptr<ByteSource> source, uint64_t start, uint64_t length,
                                           std::optional<ExpectedCrc> crc) {
  return makeObject<SourceStream>(std::move(source), start, length, std::move(crc));
}
