// Lets the media layer read a data stream, which it keeps. One thread at a time.
#pragma once

#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"
#include "platform/media/byte_source.h"

struct IAssetAccess;

class StreamSource final : public media::ByteSource {
 public:
  StreamSource(IDataStream* stream, uint64_t size) : stream_(stream), size_(size) {}
  /// Null when the asset's data cannot be opened.
  static std::unique_ptr<StreamSource> open(IAssetAccess* asset);

  uint64_t size() const override { return size_; }
  size_t readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept override;

 private:
  const CInterfacePtr<IDataStream> stream_;
  const uint64_t size_;
};
