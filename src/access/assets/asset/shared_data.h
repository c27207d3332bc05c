// The data of an asset that many modules look at in turn: opened once, with the first bytes read only once. Every
// reader gets a window with a position of its own. One thread uses it and its windows at a time.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

class SharedData : public std::enable_shared_from_this<SharedData> {
 public:
  SharedData(IDataStream* stream, uint64_t size) : stream_(stream), size_(size) {}

  uint64_t size() const { return size_; }
  /// The first `IAssetGlance::kHeadSize` bytes, or all there are. Empty when they cannot be read.
  std::span<const uint8_t> head();
  bool read(uint64_t offset, std::span<uint8_t> buffer);
  CInterfacePtr<IDataStream> newWindow();

 private:
  const CInterfacePtr<IDataStream> stream_;
  const uint64_t size_;
  std::optional<std::vector<uint8_t>> head_;
};
