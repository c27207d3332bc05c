// A table of variable-length codes, looked up in one step.
#pragma once

#include "plugins/sdk/video/stream_bits.h"

/// Codes of one length that follow each other, from `first` on.
template <class Value>
struct VlcRun {
  uint32_t length;
  uint32_t first;
  std::vector<Value> values;
};

template <class Value>
class VlcTable {
 public:
  VlcTable(std::initializer_list<VlcRun<Value>> runs) {
    for (const auto& run : runs) longest_ = std::max(longest_, run.length);
    entries_.resize(size_t{1} << longest_);
    for (const auto& run : runs) {
      const size_t span = size_t{1} << (longest_ - run.length);
      auto entry = entries_.begin() + static_cast<ptrdiff_t>(run.first * span);
      for (const Value value : run.values) {
        entry = std::fill_n(entry, span, Entry{value, static_cast<uint8_t>(run.length)});
      }
    }
  }

  /// Fails the reader at bits that are no code.
  Value read(StreamBits& bits) const {
    const Entry& entry = entries_[bits.PeekBits(longest_)];
    if (entry.length == 0) bits.invalidate();
    bits.skipBits(entry.length);
    return entry.value;
  }

 private:
  struct Entry {
    Value value{};
    uint8_t length = 0;
  };

  uint32_t longest_ = 0;
  std::vector<Entry> entries_;
};
