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

/// Whether the journal is of no use. One that another program has open will get the changes of a renamed file.
bool isLeftEmpty(FileSystem& system, const std::string& journal) {
  try {
    return system.open(journal, OpenMode::kExisting)->size() <= Journal::kEmptyLength;
  } catch (const StorageError&) {
    return false;
  }
}

std::string vacantName(FileSystem& system, const std::string& name) {
  std::string vacant = name;
  for (int number = 2; system.exists(vacant); ++number) vacant = name + '-' + std::to_string(number);
  return vacant;
}

bool areInOneFolder(std::string_view path, std::string_view other) {
  return path.substr(0, path.rfind('/') + 1) == other.substr(0, other.rfind('/') + 1);
}

/// Gives the journal another name, which is the answer, or removes it if it holds nothing.
std::string putAside(FileSystem& system, const std::string& journal) {
  if (isLeftEmpty(system, journal)) {
    system.remove(journal);
    return {};
  }
  const std::string unused = vacantName(system, journal + "-unused");
  system.rename(journal, unused);
  return unused;
}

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
  if (mode == OpenMode::kCreate) {
    setJournalAside(system_, path);
  } else {
    recover();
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

/// Whether the journal beside this file was left by one that has been renamed since, of which this file may be a copy.
bool JournaledFile::isOfRenamedFile(uint64_t owner) const {
  if (owner == 0 || owner == file_->identity()) return false;
  for (const auto& [path, number] : system_.listFolderOf(journalPath_)) {
    if (number != static_cast<uint32_t>(owner)) continue;
    try {
      const std::string journal = journalPath(path);
      if (system_.exists(journal) && Journal::ownerOf(*system_.peek(journal)) == owner) continue;
      const std::unique_ptr<File> renamed = system_.peek(path);
      if (renamed->identity() != owner) continue;
      return Journal::recover(system_.peek(journalPath_), *renamed) != nullptr;
    } catch (const StorageError&) {
      return false;
    }
  }
  return false;
}

/// The journal of this file under a name that the file had before.
std::optional<std::string> JournaledFile::findFormerJournal() const {
  const uint64_t identity = file_->identity();
  if (identity == 0) return std::nullopt;
  for (const auto& [path, unused] : system_.listFolderOf(journalPath_)) {
    const bool isJournal = path.find(journalPath(""), path.rfind('/') + 1) != path.npos;
    if (path == journalPath_ || !isJournal) continue;
    try {
      if (Journal::ownerOf(*system_.peek(path)) != identity) continue;
      if (Journal::recover(system_.open(path, OpenMode::kExisting), *file_)) return path;
      if (writable_) Journal::disown(*system_.open(path, OpenMode::kExisting));
    } catch (const StorageError&) {
      // Somebody else's, which may be closed to others.
    }
  }
  return std::nullopt;
}

void JournaledFile::recover() {
  const auto openJournal = [this](const std::string& path) { return system_.open(path, OpenMode::kExisting); };
  std::string found = journalPath_;
  std::optional<std::string> former;
  if (system_.exists(journalPath_)) {
    const uint64_t owner = Journal::ownerOf(*system_.peek(journalPath_));
    // New catalogs are so alike that the journal of one fits another. One that names this file goes first.
    if (owner != file_->identity()) former = findFormerJournal();
    if (!former && !isOfRenamedFile(owner)) {
      journal_ = Journal::recover(openJournal(journalPath_), *file_);
    }
    hasStrayJournal_ = !journal_;
  }
  if (!journal_) {
    if (!former) former = findFormerJournal();
    if (!former) return;
    found = *former;
    journal_ = Journal::recover(openJournal(found), *file_);
  }
  if (!journal_ || !writable_) return;  // a read-only file is read through the journal
  journal_->copyInto(*file_);
  const bool hadTransactions = journal_->length() > 0;
  journal_.reset();
  if (hadTransactions) {
    // It must not be taken for that of another file if a crash keeps it, as it no longer fits the new state.
    const std::unique_ptr<File> copied = openJournal(found);
    copied->resize(Journal::kEmptyLength);
    copied->sync();
    countState(*file_);
  }
  system_.remove(found);
}

// It may be all that is left of somebody's changes, to this file or to the one that had its name before.
void JournaledFile::setJournalAside() {
  if (!std::exchange(hasStrayJournal_, false)) return;
  if (writable_) {
    const uint64_t owner = Journal::ownerOf(*system_.peek(journalPath_));
    if (owner != 0 && owner == file_->identity()) Journal::disown(*system_.open(journalPath_, OpenMode::kExisting));
    strayJournal_ = putAside(system_, journalPath_);
  } else if (system_.peek(journalPath_)->size() > Journal::kEmptyLength) {
    strayJournal_ = journalPath_;
  }
}

void JournaledFile::setJournalAside(FileSystem& system, const std::string& path) {
  const std::string journal = journalPath(system.resolve(path));
  if (system.exists(journal)) putAside(system, journal);
}

std::string JournaledFile::presentPath() const {
  const std::shared_lock guard(lock_);
  require(file_ != nullptr, Fault::kFileNotOpen);
  return file_->path();
}

uint64_t JournaledFile::freeBytesOnVolume() const {
  const std::shared_lock guard(lock_);
  require(file_ != nullptr, Fault::kFileNotOpen);
  // Where the size of a file is limited, the journal can reach the limit before the container does.
  return std::min(file_->freeSpace(), journal_ ? journal_->file().freeSpace() : UINT64_MAX);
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

/// Others may rename the file or a folder above it, and the next opening looks for the journal beside it. False once
/// the file has been deleted.
bool JournaledFile::followFile() {
  const std::string path = file_->path();
  const std::string journal = journalPath(path);
  if (path.empty() || journal == journalPath_) return !path.empty();
  if (journal_) {
    const std::string present = journal_->file().path();
    if (present.empty()) return true;
    journalPath_ = present;
    // The name may still be that of an open catalog that this one has replaced.
    const bool isTaken = system_.exists(journal);
    if (present == journal || (isTaken && areInOneFolder(present, journal))) return true;
    try {
      // Of a file with several links only a former path may be known.
      if (system_.peek(path)->identity() != file_->identity()) return true;
      const std::string next = vacantName(system_, journal);
      system_.rename(present, next);
      journalPath_ = next;
    } catch (const StorageError&) {
      // The next opening still finds it if only the name has changed.
    }
    return true;
  }
  journalPath_ = journal;
  return true;
}

// The journal comes first even when the file only grows: recovery learns from it how long the file was.
void JournaledFile::prepareChange() {
  requireChangeable();
  if (!journal_ && !journalPath_.empty()) {
    setJournalAside();
    if (!followFile()) throw StorageError(Fault::kFileNotFound, path_);
    if (system_.exists(journalPath_)) putAside(system_, journalPath_);
    auto journal = std::make_unique<Journal>(system_.createLike(journalPath_, file_->path()), *file_, size_);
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
  if (!followFile()) throw StorageError(Fault::kFileNotFound, path_);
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
  const bool isDeleted = !followFile();
  if (!changed_ && !isUnfinished_ && !abandoned_) {
    journal_->copyInto(*file_);
    // Its former name may be that of another's by now.
    const std::string journal = journal_->file().path();
    if (!journal.empty()) system_.remove(journal);
    return;
  }
  if (isDeleted) return;
  journal_.reset();
  try {
    recover();
  } catch (const StorageError&) {
    // The journal is still there for the next opening.
  }
}

}  // namespace storage
