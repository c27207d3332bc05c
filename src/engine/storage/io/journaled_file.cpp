#include "engine/storage/io/journaled_file.h"

#include <array>
#include <mutex>

#include "base/util/scope_guard.h"
#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

constexpr uint64_t kCheckpointLength = uint64_t{16} << 20;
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
  if (journal_->length() > 0) countState(*file_);
  journal_.reset();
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
    journal_ = std::make_unique<Journal>(system_.createLike(journalPath_, path_), *file_, size_);
  }
  changed_ = true;
}

void JournaledFile::writeBlock(uint32_t block, Bytes bytes) {
  const uint64_t offset = uint64_t{block} * kBlockSize;
  // The first block always goes through the journal, which recognises its container by it.
  if (journal_ && (offset < protectedSize_ || block == 0)) return journal_->write(block, bytes);
  wroteInPlace_ = true;
  file_->write(offset, bytes);
}

void JournaledFile::write(uint64_t offset, Bytes bytes) {
  const std::scoped_lock guard(lock_);
  prepareChange();
  require(offset % kBlockSize == 0 && bytes.size() % kBlockSize == 0 && offset + bytes.size() <= size_,
          Fault::kBadArgument);
  forEachPiece(offset, bytes, kBlockSize, [&](uint32_t block, uint32_t, Bytes piece) { writeBlock(block, piece); });
}

void JournaledFile::resize(uint64_t size) {
  const std::scoped_lock guard(lock_);
  prepareChange();
  // The file on disk shrinks only at a checkpoint, so what was cut off since then is still there.
  for (uint64_t offset = size_; offset < std::min(size, sizeOnDisk_); offset += kBlockSize) {
    writeBlock(static_cast<uint32_t>(offset / kBlockSize), kZeroBlock);
  }
  if (size > sizeOnDisk_) {
    file_->resize(size);
    sizeOnDisk_ = size;
  }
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

bool JournaledFile::isCheckpointDue() const {
  const std::shared_lock guard(lock_);
  return journal_ && (journal_->lengthAfterCommit() > kCheckpointLength || size_ < sizeOnDisk_);
}

void JournaledFile::commit() {
  const std::scoped_lock guard(lock_);
  if (journalPath_.empty() || (!changed_ && !abandoned_)) return;
  requireChangeable();
  if (wroteInPlace_) abandonOnFailure([&] { file_->sync(); });
  wroteInPlace_ = false;
  journal_->appendCommit(size_);
  abandonOnFailure([&] { journal_->sync(); });
  changed_ = false;
  protectedSize_ = std::max(protectedSize_, size_);
  if (journal_->length() > kCheckpointLength || size_ < sizeOnDisk_) abandonOnFailure([&] { checkpoint(); });
}

void JournaledFile::checkpoint() {
  journal_->copyInto(*file_);
  sizeOnDisk_ = protectedSize_ = size_;
  journal_->restart(*file_, size_);
}

void JournaledFile::close() {
  const std::scoped_lock guard(lock_);
  const ScopeGuard release([&] {
    journal_.reset();
    file_.reset();
  });
  if (!journal_ || !writable_ || syncFailed_) return;
  if (!changed_ && !abandoned_) {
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
