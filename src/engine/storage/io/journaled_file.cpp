#include "engine/storage/io/journaled_file.h"

#include <array>
#include <mutex>

#include "base/util/scope_guard.h"
#include "engine/storage/io/journal_owner.h"
#include "engine/storage/io/state_mark.h"
#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

/// The journal of a large file may become longer, since each checkpoint copies a block once however often it changed.
constexpr uint64_t kLeastCheckpointLength = uint64_t{16} << 20, kMostCheckpointLength = uint64_t{256} << 20;
constexpr uint64_t kCheckpointShare = 16;
/// A commit may have to wait for the copying of so much.
constexpr uint64_t kCopiedAtOnce = uint64_t{8} << 20;
constexpr std::array<uint8_t, kBlockSize> kZeroBlock{};

bool areInOneFolder(std::string_view path, std::string_view other) {
  return path.substr(0, path.rfind('/') + 1) == other.substr(0, other.rfind('/') + 1);
}

/// Otherwise the next journal could also fit the file as it was before this one, and this journal once more.
void markNewState(File& container) {
  std::array<uint8_t, StateMark::kEnd> header;
  container.read(0, header);
  StateMark mark = StateMark::in(header);
  mark.renew();
  mark.writeTo(container);
  container.sync();
}

/// Asks whether a file is this program's by opening it anew: clients of network drives answer the reads of an open file
/// from memory, and keep one that others have replaced. A lock that keeps even this program out keeps out all others.
template <typename Question>
bool isOwnAnew(FileSystem& system, const std::string& path, bool ifMissing, Question question) {
  try {
    return question(system.peek(path));
  } catch (const StorageError& error) {
    if (error.fault() == Fault::kFileNotFound) return ifMissing;
    if (error.fault() != Fault::kReadOnly && error.fault() != Fault::kFileInUse) throw;
    return true;
  }
}

/// Whether the end of the file, which a checkpoint writes first, is later than what the journal makes of its beginning.
/// The file may have grown since the journal's last commit, and since that checkpoint.
bool endsLaterThan(const Journal& journal, File& file) {
  try {
    std::array<uint8_t, StateMark::kEnd> header;
    if (!journal.read(0, 0, header)) file.read(0, header);
    std::vector<uint8_t> page(kPageSize);
    for (uint64_t end = std::max<uint64_t>(journal.containerSize(), kPageSize); end <= file.size(); end += kPageSize) {
      file.read(end - kPageSize, page);
      const std::optional<StateMark> mark = StateMark::atEndOf(page);
      if (mark && mark->isLaterThan(StateMark::in(header))) return true;
    }
  } catch (const StorageError&) {
    // A bad sector there must not keep the file from opening.
  }
  return false;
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
  fingerprint_ = Journal::fingerprintOf(*file_);
  sizeOnDisk_ = file_->size();
  size_ = protectedSize_ = found_ ? found_->containerSize() : sizeOnDisk_;
}

JournaledFile::JournaledFile(FileSystem& system, std::unique_ptr<File> file, std::string path)
    : system_(system),
      path_(std::move(path)),
      file_(std::move(file)),
      writable_(file_->isWritable()),
      size_(file_->size()),
      sizeOnDisk_(size_) {}

void JournaledFile::recover() {
  OwnJournal found = findOwnJournal(system_, *file_, journalPath_);
  hasStrayJournal_ = found.isOthersBeside;
  if (!found.journal) return;
  endsLaterThanJournal_ = endsLaterThan(*found.journal, *file_);
  mayLackPages_ = found.isCopied && found.journal->hasContainerGrown();
  if (writable_ && found.isForFile) {
    found.journal->copyInto(*file_);
    return endJournal(std::move(found.journal), found.path);
  }
  found_ = std::move(found.journal);
  foundPath_ = found.path;
}

/// For one whose blocks are all in the file.
void JournaledFile::endJournal(std::unique_ptr<Journal> journal, const std::string& path) {
  // Until the file has its new mark, another journal may fit it too. So a crash must leave this one to be found first,
  // and without transactions, as it no longer fits the new state. Where only the user who has crashed may write it, the
  // new mark must do.
  if (File& copied = journal->file(); copied.isWritable()) {
    journal->restart(*file_);
    copied.resize(Journal::kEmptyLength);
    copied.sync();
  }
  markNewState(*file_);
  journal.reset();
  system_.remove(path);
}

bool JournaledFile::hasJournalToFoldIn() const {
  const std::shared_lock guard(lock_);
  return found_ && writable_;
}

bool JournaledFile::foldIn() {
  const std::scoped_lock writing(writeLock_);
  foldInFound();
  return std::exchange(hasFoldedIn_, false);
}

void JournaledFile::foldInFound() {
  if (!found_ || !writable_) return;
  requireChangeable();
  requireOwnContent();
  // Whoever goes on with the journal has the file open.
  const bool isAsFound = isOwnAnew(system_, foundPath_, false, [&](std::unique_ptr<File> file) {
    const auto now = Journal::recover(std::move(file), *file_);
    return now && now->isLike(*found_);
  });
  if (!isAsFound) {
    worsen(State::kOverwritten);
    requireChangeable();
  }
  abandonOnFailure([&] {
    // After a crash half way, the file needs it under any name.
    Journal::setOwner(found_->file(), file_->identity());
    found_->copyInto(*file_);
    std::unique_lock guard(lock_);
    std::unique_ptr<Journal> journal = std::move(found_);
    guard.unlock();
    endJournal(std::move(journal), foundPath_);
  });
  fingerprint_ = Journal::fingerprintOf(*file_);
  sizeOnDisk_ = file_->size();
  hasFoldedIn_ = true;
}

void JournaledFile::setJournalAside() {
  if (!std::exchange(hasStrayJournal_, false)) return;
  if (writable_) {
    const uint64_t owner = Journal::ownerOf(*system_.peek(journalPath_));
    if (owner != 0 && owner == file_->identity())
      Journal::setOwner(*system_.open(journalPath_, OpenMode::kExisting), 0);
    strayJournal_ = setAside(system_, journalPath_);
  } else if (system_.peek(journalPath_)->size() > Journal::kEmptyLength) {
    strayJournal_ = journalPath_;
  }
}

void JournaledFile::setJournalAside(FileSystem& system, const std::string& path) {
  const std::string journal = journalPath(system.resolve(path));
  if (system.exists(journal)) setAside(system, journal);
}

void JournaledFile::putInPlace(FileSystem& system, const std::string& draft, const std::string& path,
                               std::unique_ptr<JournaledFile> replaced) {
  setJournalAside(system, path);
  const bool hadFile = replaced != nullptr;
  if (!system.canReplaceOpenFile(path)) replaced.reset();
  try {
    system.rename(draft, path);
  } catch (const StorageError&) {
    if (!hadFile || system.exists(path)) throw;
    system.rename(draft, path);  // the failure has made room
  }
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
  const Journal* const journal = journal_ ? journal_.get() : found_.get();
  if (!journal) return file_->read(offset, bytes);
  forEachPiece(offset, bytes, kBlockSize, [&](uint32_t block, uint32_t inner, MutableBytes piece) {
    if (!journal->read(block, inner, piece)) file_->read(uint64_t{block} * kBlockSize + inner, piece);
  });
}

void JournaledFile::requireChangeable() const {
  require(file_ != nullptr, Fault::kFileNotOpen);
  if (!writable_) throw StorageError(Fault::kReadOnly, path_);
  if (state_ == State::kOverwritten) throw StorageError(Fault::kOverwritten, path_);
  if (state_ != State::kSound) throw StorageError(Fault::kWriteFailed, path_);
}

void JournaledFile::worsen(State state) {
  for (State before = state_; before < state && !state_.compare_exchange_weak(before, state);) {
  }
}

bool JournaledFile::isOwn(File& file) const {
  return Journal::fingerprintOf(file) == fingerprint_ && file.size() >= sizeOnDisk_;
}

/// Why nothing may be written into the file any more. Nothing while it is as this program has left it.
std::optional<Fault> JournaledFile::lossOfFile() const {
  const std::string path = file_->path();
  // Of a file with several links only a former path may be known.
  const auto isOwnAtPath = [&](const std::unique_ptr<File>& file) {
    return file->identity() != file_->identity() || isOwn(*file);
  };
  // First, as clients then forget what they remember of the open file.
  const bool isInPlace = !path.empty() && isOwnAnew(system_, path, true, isOwnAtPath);
  if (!isOwn(*file_) || isChangedElsewhere()) return Fault::kOverwritten;
  return isInPlace ? std::nullopt : std::optional(Fault::kFileDeleted);
}

/// Where each computer keeps its locks to itself, the journal of another one shows that it has the file open too.
bool JournaledFile::isChangedElsewhere() const {
  const std::string path = file_->path();
  if (path.empty() || found_) return false;
  const std::string beside = journalPath(path);
  // Without a journal of its own, the file may have come by one when it was renamed.
  if (!journal_ && (hasStrayJournal_ || beside != journalPath_)) return false;
  return !isOwnAnew(system_, beside, true, [&](std::unique_ptr<File> file) {
    const bool isBegunHere = begunJournal_ != 0 && file->identity() == begunJournal_;
    return isBegunHere || (journal_ && journal_->isIn(*file)) || !Journal::recover(std::move(file), *file_);
  });
}

/// What lies in the journal and in memory belongs to the content that the file had, and would ruin any other.
void JournaledFile::requireOwnContent() {
  const std::optional<Fault> loss = lossOfFile();
  if (loss == Fault::kOverwritten) worsen(State::kOverwritten);
  if (loss) throw StorageError(*loss, path_);
}

/// Before a change goes straight into the file, where a commit is too late to look. One that has only lost its name may
/// still be changed, and saved as a copy.
void JournaledFile::requireNotOverwritten(bool thoroughly) {
  // A checkpoint that is under way changes both files, and has just looked.
  if (!journal_ || isCopying_ || mustEndCheckpoint_) return;
  bool isOverwritten = false;
  try {
    isOverwritten = thoroughly ? lossOfFile() == Fault::kOverwritten : !isOwn(*file_);
  } catch (const StorageError&) {
    // Nobody can tell now, and the change must not break off for that.
  }
  if (!isOverwritten) return;
  worsen(State::kOverwritten);
  requireChangeable();
}

bool JournaledFile::isTakenAway() const {
  const std::scoped_lock writing(writeLock_);
  if (!file_ || !writable_ || journalPath_.empty()) return false;
  try {
    return lossOfFile().has_value();
  } catch (const StorageError&) {
    return false;  // nobody knows
  }
}

void JournaledFile::requireKept() {
  const std::scoped_lock writing(writeLock_);
  if (journal_ && writable_ && !isAbandoned()) requireOwnContent();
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
    foldInFound();
    requireOwnContent();
    setJournalAside();
    if (!followFile()) throw StorageError(Fault::kFileDeleted, path_);
    if (system_.exists(journalPath_)) setAside(system_, journalPath_);
    auto file = system_.createLike(journalPath_, file_->path());
    begunJournal_ = file->identity();
    auto journal = std::make_unique<Journal>(std::move(file), *file_, size_);
    begunJournal_ = 0;
    const std::scoped_lock guard(lock_);
    journal_ = std::move(journal);
  }
  changes_.any = true;
}

void JournaledFile::noteChanges(bool wanted) {
  const std::scoped_lock writing(writeLock_);
  noted_.reset();
  if (wanted) noted_.emplace();
}

std::vector<uint32_t> JournaledFile::takeNoted() {
  const std::scoped_lock writing(writeLock_);
  std::vector<uint32_t> blocks(noted_->begin(), noted_->end());
  noted_->clear();
  std::ranges::sort(blocks);
  return blocks;
}

void JournaledFile::writeBlock(uint32_t block, Bytes bytes) {
  if (noted_) noted_->insert(block);
  const uint64_t offset = uint64_t{block} * kBlockSize;
  // The first block always goes through the journal, which recognises its container by it.
  if (journal_ && (offset < protectedSize_ || block == 0)) {
    const std::optional<uint64_t> position = journal_->write(block, bytes);
    if (!position) return;
    const std::scoped_lock guard(lock_);
    return journal_->enter(block, *position);
  }
  requireNotOverwritten(false);
  changes_.inPlace = true;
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
  for (uint64_t offset = size_; noted_ && offset < size; offset += kBlockSize) {
    noted_->insert(static_cast<uint32_t>(offset / kBlockSize));
  }
  // The file on disk shrinks only at a checkpoint, so what was cut off since then is still there.
  for (uint64_t offset = size_; offset < std::min(size, sizeOnDisk_); offset += kBlockSize) {
    writeBlock(static_cast<uint32_t>(offset / kBlockSize), kZeroBlock);
  }
  if (size > sizeOnDisk_) {
    requireNotOverwritten(true);
    file_->resize(size);
    sizeOnDisk_ = size;
    changes_.inPlace = true;  // recovery takes a file that is shorter than its last commit for an earlier copy
  }
  const std::scoped_lock guard(lock_);
  size_ = size;
}

// After a failed sync the system may have dropped the data and still report the next sync as a success. So this is for
// what can't be written once more.
template <typename Step>
void JournaledFile::abandonOnFailure(Step step) {
  try {
    step();
  } catch (...) {
    worsen(State::kSyncFailed);
    throw;
  }
}

bool JournaledFile::hasJournal() const {
  const std::shared_lock guard(lock_);
  return journal_ != nullptr;
}

bool JournaledFile::beginCommit() {
  const std::scoped_lock writing(writeLock_);
  if (journalPath_.empty() || (!changes_.any && !unfinishedCommit_ && !isAbandoned())) return false;
  requireChangeable();
  requireOwnContent();
  if (!followFile()) throw StorageError(Fault::kFileDeleted, path_);
  if (mustWriteAgain_ && !journal_->writeAgain()) worsen(State::kSyncFailed);
  requireChangeable();
  if (unfinishedCommit_) finishCommit();
  if (!changes_.any) return false;
  journal_->writeWaiting();
  {
    const std::scoped_lock guard(lock_);
    journal_->endTransaction(size_);
  }
  unfinishedCommit_ = std::exchange(changes_, {});
  protectedSize_ = std::max(protectedSize_, size_);
  return true;
}

void JournaledFile::finishCommit() {
  if (std::exchange(unfinishedCommit_->inPlace, false)) abandonOnFailure([&] { file_->sync(); });
  journal_->writeMark();
  mustWriteAgain_ = true;
  journal_->sync();
  mustWriteAgain_ = false;
  unfinishedCommit_.reset();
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

bool JournaledFile::isCompleteAlone() const {
  const std::scoped_lock writing(writeLock_);
  return !journal_ || (journal_->endedLength() <= Journal::kEmptyLength && size_ >= sizeOnDisk_);
}

/// A copy that others make of the file meanwhile must show that it is torn. So the last page, with the later StateMark,
/// comes before everything else, and the first block after it, however many portions there are.
std::vector<Journal::Place> JournaledFile::placesToCopy(uint64_t end) const {
  std::vector<Journal::Place> places = journal_->placesOf(copiedLength_, end);
  std::erase_if(places, [](const Journal::Place& place) { return place.first == 0; });
  const auto add = [&](uint64_t block) {
    if (const auto place = journal_->placeOf(static_cast<uint32_t>(block))) places.push_back(*place);
  };
  if (!hasBegunCheckpoint_) {
    const uint64_t blocks = journal_->containerSize() / kBlockSize;
    for (uint64_t block = std::max<uint64_t>(blocks, kBlocksPerPage + 1) - kBlocksPerPage; block < blocks; ++block) {
      add(block);
    }
  }
  if (end == journal_->endedLength()) add(0);
  return places;
}

bool JournaledFile::copyAhead() {
  std::unique_lock writing(writeLock_);
  if (!journal_ || unfinishedCommit_ || copiedLength_ == journal_->endedLength()) return false;
  requireOwnContent();
  const uint64_t end = std::min(journal_->endedLength(), copiedLength_ + kCopiedAtOnce);
  const bool isMoreLeft = end < journal_->endedLength();
  const uint64_t size = journal_->containerSize();
  const std::vector<Journal::Place> places = placesToCopy(end);
  isCopying_ = true;
  const ScopeGuard finished([&] { isCopying_ = false; });
  writing.unlock();
  try {
    fingerprint_ = journal_->copy(places, *file_, size).value_or(fingerprint_);
    file_->sync();
  } catch (...) {
    writing.lock();
    // The journal still has all this, but not what was written straight into the file meanwhile.
    if (changes_.inPlace) worsen(State::kSyncFailed);
    abandonOnFailure([&] { fingerprint_ = Journal::fingerprintOf(*file_); });
    throw;
  }
  copiedLength_ = end;
  hasBegunCheckpoint_ = isMoreLeft;
  return isMoreLeft;
}

bool JournaledFile::endCheckpoint() {
  constexpr uint64_t kLongTransaction = uint64_t{8} << 20;
  std::unique_lock writing(writeLock_);
  const uint64_t openLength = journal_->length() - journal_->endedLength();
  if (unfinishedCommit_ || copiedLength_ != journal_->endedLength()) return false;
  if (openLength > kLongTransaction && !mustEndCheckpoint_) return false;
  requireOwnContent();
  const bool isToBeCut = !changes_.any && size_ < sizeOnDisk_;
  if (isToBeCut) {
    // Once the file is cut, the journal still has blocks that lay behind its end: nobody may write before they go.
    abandonOnFailure([&] {
      file_->resize(size_);
      file_->sync();
      sizeOnDisk_ = protectedSize_ = size_;
      journal_->restart(*file_);
    });
  } else {
    // Until this succeeds, the next opening may take the journal for an empty one.
    mustEndCheckpoint_ = true;
    writing.unlock();
    journal_->restart(*file_);
    writing.lock();
  }
  abandonOnFailure([&] {
    const std::scoped_lock guard(lock_);
    journal_->moveToFront();
    // Records that somebody deleted before he compacted the catalog must not be found here.
    if (isToBeCut) journal_->file().resize(Journal::kEmptyLength);
  });
  copiedLength_ = 0;
  mustEndCheckpoint_ = false;
  return true;
}

void JournaledFile::close() {
  const std::scoped_lock guard(writeLock_, lock_);
  const ScopeGuard release([&] {
    journal_.reset();
    found_.reset();
    file_.reset();
  });
  if (!journal_ || !writable_ || state_ > State::kAbandoned) return;
  const bool isDeleted = !followFile();
  if (!changes_.any && !unfinishedCommit_ && !isAbandoned()) {
    const std::optional<Fault> loss = lossOfFile();
    if (loss == Fault::kOverwritten) requireOwnContent();
    journal_->copyInto(*file_);
    // Its former name may be that of another's by now.
    const std::string journal = journal_->file().path();
    if (!journal.empty()) system_.remove(journal);
    // What was committed goes with the file.
    if (loss) throw StorageError(*loss, path_);
    return;
  }
  const std::string journal = journal_->file().path();
  journal_.reset();
  try {
    if (isDeleted) {
      // A copy that has taken the file's place may be just what the journal began with.
      if (!journal.empty()) setAside(system_, journal);
      return;
    }
    recover();
    if (!found_) return;
    found_->copyInto(*file_);
    endJournal(std::move(found_), foundPath_);
  } catch (const StorageError&) {
    // The journal is still there for the next opening.
  }
}

}  // namespace storage
