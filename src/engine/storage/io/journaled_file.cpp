#include "engine/storage/io/journaled_file.h"

#include <array>
#include <mutex>

#include "base/util/scope_guard.h"
#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

/// The journal of a large file may become longer, since each checkpoint copies a block once however often it changed.
constexpr uint64_t kLeastCheckpointLength = uint64_t{16} << 20, kMostCheckpointLength = uint64_t{256} << 20;
constexpr uint64_t kCheckpointShare = 16;
/// A commit may have to wait for the copying of so much.
constexpr uint64_t kCopiedAtOnce = uint64_t{8} << 20;
constexpr std::array<uint8_t, kBlockSize> kZeroBlock{};

/// Counts a new state in the container's first sector. Otherwise the next journal could also fit the file as it was
/// before this one.
void countState(File& container) {
  constexpr size_t kCheckpointsAt = 21;
  uint8_t checkpoints = 0;
  container.read(kCheckpointsAt, {&checkpoints, 1});
  ++checkpoints;
  container.write(kCheckpointsAt, {&checkpoints, 1});
  container.sync();
}

}  // namespace

JournaledFile::JournaledFile(FileSystem& system, const std::string& path, OpenMode mode)
    : system_(system),
      path_(path),
      file_(system.open(system.resolve(path), mode)),
      journalPath_(journalPath(system.resolve(path))),
      writable_(file_->isWritable()) {
  if (system_.exists(journalPath_)) {
    if (mode == OpenMode::kCreate) {
      system_.remove(journalPath_);
    } else {
      recover();
    }
  }
  sizeOnDisk_ = file_->size();
  size_ = protectedSize_ = journal_ ? journal_->containerSize() : sizeOnDisk_;
}

JournaledFile::JournaledFile(FileSystem& system, std::unique_ptr<File> file, std::string path)
    : system_(system),
      path_(std::move(path)),
      file_(std::move(file)),
      writable_(file_->isWritable()),
      size_(file_->size()),
      sizeOnDisk_(size_) {}

void JournaledFile::recover() {
  journal_ = Journal::recover(system_.open(journalPath_, OpenMode::kExisting), *file_);
  hasStrayJournal_ = !journal_;
  if (!journal_ || !writable_) return;  // a read-only file is read through the journal
  journal_->copyInto(*file_);
  const bool hadTransactions = journal_->length() > 0;
  journal_.reset();
  if (hadTransactions) {
    // It must not be taken for that of another file if a crash keeps it, as it no longer fits the new state.
    const std::unique_ptr<File> copied = system_.open(journalPath_, OpenMode::kExisting);
    copied->resize(Journal::kEmptyLength);
    copied->sync();
    countState(*file_);
  }
  system_.remove(journalPath_);
}

// It may be all that is left of somebody's changes, to this file or to the one that had its name before.
void JournaledFile::setJournalAside() {
  if (!std::exchange(hasStrayJournal_, false)) return;
  const bool isEmpty = system_.open(journalPath_, OpenMode::kExisting)->size() <= Journal::kEmptyLength;
  if (!writable_) {
    if (!isEmpty) strayJournal_ = journalPath_;
    return;
  }
  if (isEmpty) return system_.remove(journalPath_);
  const std::string name = journalPath_ + "-unused";
  strayJournal_ = name;
  for (int number = 2; system_.exists(strayJournal_); ++number) strayJournal_ = name + '-' + std::to_string(number);
  system_.rename(journalPath_, strayJournal_);
}

uint64_t JournaledFile::size() const {
  const std::shared_lock guard(lock_);
  return size_;
}

void JournaledFile::read(uint64_t offset, MutableBytes bytes) const {
  const std::shared_lock guard(lock_);
  require(file_ != nullptr, Fault::kFileNotOpen);
  if (!journal_) return file_->read(offset, bytes);
  forEachPiece(offset, bytes, kBlockSize, [&](uint32_t block, uint32_t inner, MutableBytes piece) {
    if (!journal_->read(block, inner, piece)) file_->read(uint64_t{block} * kBlockSize + inner, piece);
  });
}

void JournaledFile::requireChangeable() const {
  require(file_ != nullptr, Fault::kFileNotOpen);
  if (!writable_) throw StorageError(Fault::kReadOnly, path_);
  if (abandoned_) throw StorageError(Fault::kWriteFailed, path_);
}

// The journal comes first even when the file only grows: recovery learns from it how long the file was.
void JournaledFile::prepareChange() {
  requireChangeable();
  if (!journal_ && !journalPath_.empty()) {
    setJournalAside();
    auto journal = std::make_unique<Journal>(system_.createLike(journalPath_, path_), *file_, size_);
    const std::scoped_lock guard(lock_);
    journal_ = std::move(journal);
  }
  changed_ = true;
}

void JournaledFile::writeBlock(uint32_t block, Bytes bytes) {
  const uint64_t offset = uint64_t{block} * kBlockSize;
  // The first block always goes through the journal, which recognises its container by it.
  if (journal_ && (offset < protectedSize_ || block == 0)) {
    const std::optional<uint64_t> position = journal_->write(block, bytes);
    if (!position) return;
    const std::scoped_lock guard(lock_);
    return journal_->enter(block, *position);
  }
  wroteInPlace_ = true;
  file_->write(offset, bytes);
}

void JournaledFile::write(uint64_t offset, Bytes bytes) {
  const std::scoped_lock writing(writeLock_);
  prepareChange();
  require(offset % kBlockSize == 0 && bytes.size() % kBlockSize == 0 && offset + bytes.size() <= size_,
          Fault::kBadArgument);
  forEachPiece(offset, bytes, kBlockSize, [&](uint32_t block, uint32_t, Bytes piece) { writeBlock(block, piece); });
}

void JournaledFile::resize(uint64_t size) {
  const std::scoped_lock writing(writeLock_);
  prepareChange();
  // The file on disk shrinks only at a checkpoint, so what was cut off since then is still there.
  for (uint64_t offset = size_; offset < std::min(size, sizeOnDisk_); offset += kBlockSize) {
    writeBlock(static_cast<uint32_t>(offset / kBlockSize), kZeroBlock);
  }
  if (size > sizeOnDisk_) {
    file_->resize(size);
    sizeOnDisk_ = size;
    wroteInPlace_ = true;  // recovery takes a file that is shorter than its last commit for an earlier copy
  }
  const std::scoped_lock guard(lock_);
  size_ = size;
}

// After a failed sync the system may have dropped the data and still report the next sync as a success.
template <typename Step>
void JournaledFile::abandonOnFailure(Step step) {
  try {
    step();
  } catch (...) {
    abandoned_ = syncFailed_ = true;
    throw;
  }
}

bool JournaledFile::hasJournal() const {
  const std::shared_lock guard(lock_);
  return journal_ != nullptr;
}

bool JournaledFile::beginCommit() {
  const std::scoped_lock writing(writeLock_);
  if (journalPath_.empty() || (!changed_ && !isUnfinished_ && !abandoned_)) return false;
  requireChangeable();
  if (isUnfinished_) finishCommit();
  if (!changed_) return false;
  journal_->writeWaiting();
  {
    const std::scoped_lock guard(lock_);
    journal_->endTransaction(size_);
  }
  syncsFile_ = std::exchange(wroteInPlace_, false);
  changed_ = false;
  isUnfinished_ = true;
  protectedSize_ = std::max(protectedSize_, size_);
  return true;
}

void JournaledFile::finishCommit() {
  if (syncsFile_) abandonOnFailure([&] { file_->sync(); });
  syncsFile_ = false;
  journal_->writeMark();
  abandonOnFailure([&] { journal_->sync(); });
  isUnfinished_ = false;
}

uint64_t JournaledFile::checkpointLength() const {
  return std::clamp(size_ / kCheckpointShare, kLeastCheckpointLength, kMostCheckpointLength);
}

bool JournaledFile::isCheckpointDue() const {
  const std::scoped_lock writing(writeLock_);
  return journal_ && (journal_->length() > checkpointLength() || size_ < sizeOnDisk_);
}

bool JournaledFile::isCheckpointOverdue() const {
  const std::scoped_lock writing(writeLock_);
  return journal_ && journal_->length() > 2 * checkpointLength();
}

bool JournaledFile::copyAhead() {
  std::unique_lock writing(writeLock_);
  if (!journal_ || isUnfinished_ || copiedLength_ == journal_->endedLength()) return false;
  const uint64_t end = std::min(journal_->endedLength(), copiedLength_ + kCopiedAtOnce);
  const bool isMoreLeft = end < journal_->endedLength();
  const uint64_t size = journal_->containerSize();
  const std::vector<Journal::Place> places = journal_->placesOf(copiedLength_, end);
  writing.unlock();
  abandonOnFailure([&] {
    journal_->copy(places, *file_, size);
    file_->sync();
  });
  copiedLength_ = end;
  return isMoreLeft;
}

bool JournaledFile::endCheckpoint() {
  constexpr uint64_t kLongTransaction = uint64_t{8} << 20;
  std::unique_lock writing(writeLock_);
  const uint64_t openLength = journal_->length() - journal_->endedLength();
  if (isUnfinished_ || copiedLength_ != journal_->endedLength() || openLength > kLongTransaction) return false;
  abandonOnFailure([&] {
    // Once the file is cut, the journal still has blocks that lay behind its end: nobody may write before they go.
    if (!changed_ && size_ < sizeOnDisk_) {
      file_->resize(size_);
      file_->sync();
      sizeOnDisk_ = protectedSize_ = size_;
    } else {
      writing.unlock();
    }
    journal_->restart(*file_);
    if (!writing) writing.lock();
    const std::scoped_lock guard(lock_);
    journal_->moveToFront();
  });
  copiedLength_ = 0;
  return true;
}

void JournaledFile::close() {
  const std::scoped_lock guard(writeLock_, lock_);
  const ScopeGuard release([&] {
    journal_.reset();
    file_.reset();
  });
  if (!journal_ || !writable_ || syncFailed_) return;
  if (!changed_ && !isUnfinished_ && !abandoned_) {
    journal_->copyInto(*file_);
    return system_.remove(journalPath_);
  }
  journal_.reset();
  try {
    recover();
  } catch (const StorageError&) {
    // The journal is still there for the next opening.
  }
}

}  // namespace storage
