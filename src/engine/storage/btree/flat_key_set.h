// The number indexes of containers before version 12: a count, then a sorted array of (value, record ID) pairs in the
// container's byte order. It takes and gives the same keys as a B-tree does. Threads and failures: see KeySet.
#pragma once

#include "engine/storage/btree/key_set.h"
#include "engine/storage/container/logical_file.h"

namespace storage {

class FlatKeySet final : public KeySet {
 public:
  /// `valueSize` is that of the signed integer in front of the record ID.
  static FlatKeySet create(LogicalFile file, size_t valueSize);
  static FlatKeySet open(LogicalFile file, size_t valueSize);

  uint32_t count() const override { return count_; }
  Place find(Bytes key) const override;
  Place insert(Bytes key) override;
  Place remove(Bytes key) override;
  void insertSorted(const KeyList& keys) override;
  void scan(uint32_t position, uint32_t limit, const Visitor& visit) const override;

 private:
  FlatKeySet(LogicalFile file, size_t valueSize) : file_(file), valueSize_(valueSize) {}
  size_t entrySize() const { return valueSize_ + sizeof(int32_t); }
  uint64_t offsetOf(uint32_t position) const;
  Key readEntry(uint32_t position) const;
  void writeEntry(uint32_t position, Bytes key);
  void setCount(uint32_t count);
  void swapNumbers(MutableBytes entry) const;

  LogicalFile file_;
  size_t valueSize_;
  uint32_t count_ = 0;
};

}  // namespace storage
