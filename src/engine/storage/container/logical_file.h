// One logical file of a container, as a stream of bytes. A cheap handle that owns nothing.
// Changing calls need a Container::Change; the caller keeps readers and writers of the same bytes apart.
#pragma once

#include "engine/storage/container/container.h"

namespace storage {

class LogicalFile {
 public:
  LogicalFile(Container& container, int32_t number) : container_(&container), number_(number) {}

  Container& container() const { return *container_; }
  int32_t number() const { return number_; }
  int32_t pages() const { return std::max(0, container_->pagesOf(number_)); }
  uint64_t size() const { return uint64_t{kPageSize} * pages(); }

  void setPages(int32_t pages) const { container_->resizeFile(number_, pages); }
  /// Makes the file at least that long. It grows by a share of its size, which keeps changes of the page maps rare.
  void reserve(uint64_t bytes) const;

  /// Reading beyond the end is damage.
  void read(uint64_t offset, MutableBytes bytes) const;
  /// These three grow the file to the pages needed.
  void write(uint64_t offset, Bytes bytes) const;
  void move(uint64_t offset, uint64_t length, int64_t distance) const;
  void fillWithZeros(uint64_t offset, uint64_t length) const;

 private:
  void growTo(uint64_t bytes) const;

  Container* container_;
  int32_t number_;
};

}  // namespace storage
