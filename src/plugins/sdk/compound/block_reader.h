// Reads a stream in blocks, for parsers that look at a few bytes at a time. One thread uses it.
#pragma once

#include <algorithm>
#include <vector>

#include "base/bytes/byte_reader.h"
#include "base/values/stream_access.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

class BlockReader {
 public:
  explicit BlockReader(CInterfacePtr<IDataStream> stream = nullptr)
      : stream_(std::move(stream)), size_(stream_ ? streams::size(stream_).value_or(0) : 0) {}

  uint64_t size() const { return size_; }

  /// A reader that has failed when the stream lacks the bytes. It is valid until the next call.
  ByteReader at(uint64_t offset, uint64_t count) {
    if (offset > size_ || count > size_ - offset || !load(offset, count)) {
      ByteReader failed;
      failed.invalidate();
      return failed;
    }
    return ByteReader(ByteSpan(block_).subspan(offset - start_, count));
  }

 private:
  static constexpr uint64_t kBlockSize = 32 << 10;

  bool load(uint64_t offset, uint64_t count) {
    if (offset >= start_ && offset + count <= start_ + block_.size()) return true;
    start_ = offset;
    block_.resize(std::min(std::max(count, kBlockSize), size_ - offset));
    if (streams::readAt(stream_, offset, block_)) return true;
    block_.clear();
    return false;
  }

  CInterfacePtr<IDataStream> stream_;
  uint64_t size_;
  std::vector<uint8_t> block_;
  uint64_t start_ = 0;
};
