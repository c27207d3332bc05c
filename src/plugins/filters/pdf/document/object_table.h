// Where the objects of a PDF file lie, by their numbers. Those that are far from all used ones take no memory, as a
// page that was cut out of a long document keeps its high numbers.
#pragma once

#include <array>
#include <map>

#include "plugins/sdk/pdf/xref.h"

class ObjectTable {
 public:
  explicit ObjectTable(uint64_t mostObjects = 0) : mostBlocks_(mostObjects / kBlock) {}

  /// Free for a number that the file doesn't use.
  const CXRefEntry& operator[](uint32_t number) const {
    static const CXRefEntry kUnused;
    const auto block = blocks_.find(number / kBlock);
    return block == blocks_.end() ? kUnused : block->second[number % kBlock];
  }
  /// Does nothing when the number is known already, or when the table is full.
  void define(uint32_t number, const CXRefEntry& entry) {
    auto block = blocks_.find(number / kBlock);
    if (block == blocks_.end()) {
      if (!entry.isDefined() || blocks_.size() >= mostBlocks_) return;
      block = blocks_.emplace_hint(blocks_.end(), number / kBlock, std::array<CXRefEntry, kBlock>());
    }
    CXRefEntry& known = block->second[number % kBlock];
    if (!known.isDefined()) known = entry;
  }

 private:
  static constexpr uint32_t kBlock = 64;

  std::map<uint32_t, std::array<CXRefEntry, kBlock>> blocks_;
  uint64_t mostBlocks_;
};
