// The write-ahead log beside a container: changed blocks, grouped into transactions by commit marks.
// It takes no lock; JournaledFile guards it. The layout is in docs/catalog-format.md.
#pragma once

#include <array>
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

  /// The identity of the container that the file was started for. 0 when it is unknown, or this is no journal.
  static uint64_t ownerOf(File& file);
  /// Whose journal it is from now on. 0 when its container goes on without it, and must never find it again.
  static void setOwner(File& file, uint64_t identity);
  /// Tells containers apart, and the states of one container, by the first sector: it holds the page count, the lengths
  /// of the logical files and a StateMark.
  static uint32_t fingerprintOf(File& container);

  File& file() const { return *file_; }
  /// Whether the file is this journal, opened once more, and not one that has taken its place.
  bool isIn(File& file) const;
  /// Whether both are the same journal, and hold as much.
  bool isLike(const Journal& other) const { return salt_ == other.salt_ && end_ == other.end_; }
  /// The container's size at the last commit.
  uint64_t containerSize() const { return containerSize_; }
  /// Whether the container has grown since the journal was begun. What lies there came straight into it.
  bool hasContainerGrown() const { return containerSize_ > baseSize_; }
  uint64_t length() const { return end_; }
  /// Without the open transaction.
  uint64_t endedLength() const { return transactionStart_; }

  /// Reads part of the newest copy of a block; false when the journal has none.
  bool read(uint32_t block, uint32_t offset, MutableBytes bytes) const;
  /// Writes a version of a block. Answers where a new frame lies, which readers find after enter(); others may read
  /// any other block meanwhile.
  std::optional<uint64_t> write(uint32_t block, Bytes bytes);
  /// Nobody may read meanwhile.
  void enter(uint32_t block, uint64_t position);
  /// The frames of a transaction are written many at a time, or wait in memory while the disk is full. This writes
  /// those that still wait, and claims the room of the mark. It must come before the end of the transaction, so that a
  /// full disk shows while that is still open.
  void writeWaiting();
  /// Ends the transaction. What is written from here on belongs to the next one. Nobody may read meanwhile.
  void endTransaction(uint64_t containerSize);
  /// Writes the mark of the transaction that was ended last, and makes it durable. Others may read and write meanwhile.
  void writeMark();
  void sync() { file_->sync(); }
  /// After that has failed, the disk may lack all that was written for the transaction, and the system no longer knows.
  /// Writes it once more, but for the mark. False when it can't be read any more, or others have written meanwhile.
  bool writeAgain();

  /// A block, and the position of a version of it.
  using Place = std::pair<uint32_t, uint64_t>;
  /// Where the blocks are whose newest committed versions lie between two positions.
  std::vector<Place> placesOf(uint64_t from, uint64_t end) const;
  /// The same for one block, wherever it lies.
  std::optional<Place> placeOf(uint32_t block) const;
  /// Copies those blocks into the container, as far as it reaches. Others may read and write meanwhile. Answers the
  /// container's new fingerprint if its first block was among them.
  std::optional<uint32_t> copy(std::vector<Place> places, File& container, uint64_t containerSize) const;
  /// Copies every committed block into the container and syncs it. No transaction may be open.
  void copyInto(File& container) const;
  /// When the container has every committed block, durably, these two make room for the next transactions. After the
  /// first, a crash leaves the container as it is; others may read and write meanwhile, but not commit.
  void restart(File& container);
  /// Moves the open transaction to the front, and forgets all others. Nobody may read or write meanwhile.
  void moveToFront();

 private:
  explicit Journal(std::unique_ptr<File> file) : file_(std::move(file)) {}
  bool replay(File& container);
  void writeHeader(File& container, uint64_t salt);
  bool writeIfThereIsRoom(uint64_t length);
  uint32_t writeFrame(uint64_t position, uint32_t block, Bytes bytes);
  uint32_t frameChecksum(uint64_t position, Bytes frame) const;
  void readFrame(uint64_t position, uint32_t offset, MutableBytes bytes) const;

  std::unique_ptr<File> file_;
  /// What belongs into the file from this position on is only here yet.
  uint64_t waitingAt_ = UINT64_MAX;
  std::vector<uint8_t> waiting_;
  bool isWaitingWritten_ = false;  ///< Until enter() tells readers.
  uint64_t salt_ = 0;
  uint64_t containerSize_ = 0;
  uint64_t baseSize_ = 0;  ///< The same when the journal was begun, for one that was recovered.
  uint64_t end_ = 0;
  uint64_t transactionStart_ = 0;
  std::vector<uint32_t> openChecksums_;  ///< One for each frame of the open transaction.
  std::unordered_map<uint32_t, uint64_t> positions_;
  /// Where the committed versions are of blocks that the open transaction has changed.
  std::unordered_map<uint32_t, uint64_t> committedPositions_;
  /// Of the transaction that was ended last. Its frames from `keptAt_` on were written together, and are kept.
  std::array<uint8_t, 20> mark_;
  uint64_t startAt_ = 0;
  uint64_t keptAt_ = 0;
  uint64_t markAt_ = 0;
  std::vector<uint8_t> kept_;
};

}  // namespace storage
