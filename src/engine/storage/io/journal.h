// The write-ahead log beside a container: changed blocks, grouped into transactions by commit marks.
// It takes no lock; JournaledFile guards it. The layout is in docs/catalog-format.md.
#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "engine/storage/io/file_system.h"

namespace storage {

class Journal {
 public:
  /// A file no longer than this holds no transaction.
  static constexpr uint64_t kEmptyLength = 512;

  /// Starts a journal, durably, for a container that is complete on disk and `containerSize` bytes long.
  Journal(std::unique_ptr<File> file, File& container, uint64_t containerSize);
  /// Reads the committed transactions of a journal that a crash left behind. Null when its header is incomplete or
  /// when it belongs to another file than `container`.
  static std::unique_ptr<Journal> recover(std::unique_ptr<File> file, File& container);

  /// The container's size at the last commit.
  uint64_t containerSize() const { return containerSize_; }
  uint64_t length() const { return end_; }
  uint64_t lengthAfterCommit() const;

  /// Reads part of the newest copy of a block; false when the journal has none.
  bool read(uint32_t block, uint32_t offset, MutableBytes bytes) const;
  void write(uint32_t block, Bytes bytes);
  /// Ends the transaction. It is durable after sync().
  void appendCommit(uint64_t containerSize);
  void sync() { file_->sync(); }
  /// Copies every committed block into the container and syncs it. No transaction may be open.
  void copyInto(File& container) const;
  /// Forgets everything, after copyInto().
  void restart(File& container, uint64_t containerSize);

 private:
  explicit Journal(std::unique_ptr<File> file) : file_(std::move(file)) {}
  bool replay(File& container);
  uint32_t frameChecksum(uint64_t position, Bytes frame) const;

  std::unique_ptr<File> file_;
  uint64_t salt_ = 0;
  uint64_t containerSize_ = 0;
  uint64_t end_ = 0;
  uint64_t transactionStart_ = 0;
  std::vector<uint32_t> openChecksums_;  ///< One for each frame of the open transaction.
  std::unordered_map<uint32_t, uint64_t> positions_;
};

}  // namespace storage
