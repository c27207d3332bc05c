#include "engine/storage/container/container.h"

#include "base/util/scope_guard.h"
#include "engine/storage/io/storage_error.h"

namespace storage {

Container::Change::Change(Container& container) : guard_(container.changeLock_) {
  require(!container.closed_, Fault::kFileNotOpen);
  container.file_->requireChangeable();
}

Container::Container(const Environment& environment, ContainerKind kind, std::unique_ptr<JournaledFile> file)
    : fileSystem_(*environment.fileSystem),
      writesSafetyCopy_(environment.writesSafetyCopy),
      file_(std::move(file)),
      superPage_(*file_, kind),
      cache_(environment.cache ? environment.cache : acquireGlobalCache(), *this, kind != ContainerKind::kTemporary) {}

std::unique_ptr<Container> Container::open(const Environment& environment, ContainerKind kind, const std::string& path,
                                           const PageSurvey& survey) {
  auto file = std::make_unique<JournaledFile>(*environment.fileSystem, path, OpenMode::kExisting);
  std::unique_ptr<Container> container(new Container(environment, kind, std::move(file)));
  try {
    container->readHeader(survey);
    container->file_->setJournalAside();
  } catch (const StorageError& error) {
    throw StorageError(error.fault(), path, error.where());
  }
  return container;
}

void Container::readHeader(const PageSurvey& survey) {
  try {
    superPage_.readHeader();
    mapsSound_ = superPage_.checkGeometry() && superPage_.verifyMaps();
    if (!mapsSound_) superPage_.rescue(survey);
    isTornCopy_ = mapsSound_ && (file_->endsLaterThanJournal() || superPage_.isTornCopy());
    if (isTornCopy_ && file_->isWritable()) superPage_.renewMark();  // what comes of it is found out only once
  } catch (const StorageError& error) {
    mapsSound_ = false;
    // No other file is likely to have whole pages only, and one that has must show more signs of a container.
    const bool isDamage = error.fault() != Fault::kReadFailed && file_->size() % kPageSize == 0;
    if (!isDamage || !superPage_.rescue(survey)) throw;
  }
}

std::unique_ptr<Container> Container::create(const Environment& environment, ContainerKind kind,
                                             const std::string& path, const ContainerFormat& format) {
  auto file = std::make_unique<JournaledFile>(*environment.fileSystem, path, OpenMode::kCreate);
  std::unique_ptr<Container> container(new Container(environment, kind, std::move(file)));
  container->superPage_.setDefaults(format);
  container->superPage_.writeInitial();
  container->commit();
  return container;
}

std::unique_ptr<Container> Container::createTemporary(const Environment& environment, std::string pattern) {
  std::unique_ptr<File> scratch = environment.fileSystem->createTemporary(pattern);
  auto file = std::make_unique<JournaledFile>(*environment.fileSystem, std::move(scratch), pattern);
  std::unique_ptr<Container> container(new Container(environment, ContainerKind::kTemporary, std::move(file)));
  container->superPage_.setDefaults({});
  container->superPage_.writeInitial();
  return container;
}

bool Container::isDamaged() const {
  const std::shared_lock guard(mapsLock_);
  return !mapsSound_ || superPage_.needsRepair();
}

uint64_t Container::freeBytes() const {
  const std::shared_lock guard(mapsLock_);
  return uint64_t{kPageSize} * superPage_.freePages();
}

uint64_t Container::roomToGrow() const {
  const std::shared_lock guard(mapsLock_);
  return uint64_t{kPageSize} * (superPage_.pageLimit() - superPage_.pageCount() + superPage_.freePages());
}

uint64_t Container::freeBytesOnVolume() const { return file_->freeBytesOnVolume(); }

int64_t Container::spareBytesOnVolume() {
  // A commit's journal, and what deferred work adds, both grow with the changed blocks.
  constexpr uint64_t kRoomPerBlock = 2 * kBlockSize;
  constexpr uint64_t kMostRoom = uint64_t{128} << 20;
  const auto free = static_cast<int64_t>(std::min<uint64_t>(freeBytesOnVolume(), INT64_MAX));
  const std::scoped_lock guard(changeLock_);
  return free - static_cast<int64_t>(std::min(cache_.changedBlocks() * kRoomPerBlock, kMostRoom));
}

int32_t Container::fileCount() const {
  const std::shared_lock guard(mapsLock_);
  return superPage_.logicalFileCount();
}

int32_t Container::pagesOf(int32_t file) const {
  const std::shared_lock guard(mapsLock_);
  return superPage_.maps().length(file);
}

void Container::requireSoundMaps() const {
  if (!mapsSound_) throw StorageError(Fault::kBadContainer, path());
}

int32_t Container::createFile() {
  const Change change(*this);
  requireSoundMaps();
  const std::scoped_lock guard(mapsLock_);
  return superPage_.newLogicalFile();
}

void Container::createFileAt(int32_t file) {
  const Change change(*this);
  requireSoundMaps();
  const std::scoped_lock guard(mapsLock_);
  require(file > 0 && superPage_.maps().length(file) == CPageMaps::kVacant, Fault::kBadArgument);
  std::vector<int32_t> fillers;
  for (int32_t made = superPage_.newLogicalFile(); made != file; made = superPage_.newLogicalFile()) {
    fillers.push_back(made);
  }
  for (const int32_t filler : fillers) superPage_.deleteLogicalFile(filler);
}

void Container::claimFreePages(int32_t pages) {
  const Change change(*this);
  requireSoundMaps();
  const std::scoped_lock guard(mapsLock_);
  superPage_.claimFreePages(pages);
}

void Container::deleteFile(int32_t file) {
  const Change change(*this);
  resizeFile(file, 0);
  deferred_.erase(file);
  const std::scoped_lock guard(mapsLock_);
  superPage_.deleteLogicalFile(file);
}

void Container::resizeFile(int32_t file, int32_t pages) {
  const Change change(*this);
  requireSoundMaps();
  const int32_t oldPages = pagesOf(file);
  require(file > 0 && oldPages != CPageMaps::kVacant && pages >= 0, Fault::kBadArgument);
  if (pages < oldPages) cache_.discardPages(file, pages, oldPages);
  const std::scoped_lock guard(mapsLock_);
  superPage_.setLogicalFileSize(file, pages);
}

PinnedBlock Container::pin(int32_t file, uint32_t block, Access access, BlockCheck check) {
  if (access != Access::kRead) requireSoundMaps();
  // Loading checks the block's number; without a load it must be checked here.
  if (access == Access::kOverwrite) require(int64_t{block / kBlocksPerPage} < pagesOf(file), Fault::kDamaged);
  return cache_.pin({file, block}, access, check);
}

uint64_t Container::offsetOf(CFileCache::Address address) const {
  const auto [file, block] = address;
  require(int64_t{block / kBlocksPerPage} < superPage_.maps().length(file), Fault::kDamaged);
  const uint64_t page = superPage_.maps().map(file)[block / kBlocksPerPage];
  return page * kPageSize + block % kBlocksPerPage * kBlockSize;
}

void Container::loadBlock(uint64_t key, MutableBytes bytes) {
  DiskPatience::read([&] {
    const std::shared_lock guard(mapsLock_);
    file_->read(offsetOf(CFileCache::addressOf(key)), bytes);
  });
}

void Container::saveBlock(uint64_t key, Bytes bytes) {
  const std::shared_lock guard(mapsLock_);
  file_->write(offsetOf(CFileCache::addressOf(key)), bytes);
}

void Container::defer(int32_t file, DeferredWork work) {
  const Change change(*this);
  requireSoundMaps();
  deferred_[file] = std::move(work);
}

void Container::withdrawDeferred(int32_t file) {
  const std::scoped_lock guard(changeLock_);
  const auto entry = deferred_.extract(file);
  try {
    while (entry && entry.mapped().doSome()) {
    }
  } catch (const std::exception&) {
    abandon();
  }
}

void Container::saveDeferred() {
  std::erase_if(deferred_, [](const auto& entry) { return !entry.second.save(); });
}

void Container::finishDeferred() {
  while (!deferred_.empty()) {
    while (deferred_.begin()->second.doSome()) {
    }
    deferred_.erase(deferred_.begin());
  }
}

bool Container::doSomeDeferred() {
  const std::scoped_lock guard(changeLock_);
  if (isReadOnly() || isAbandoned() || onlyLooks()) return false;
  while (!deferred_.empty() && !deferred_.begin()->second.doSome()) deferred_.erase(deferred_.begin());
  cache_.flush();
  return !deferred_.empty();
}

bool Container::hasDeferred() {
  const std::scoped_lock guard(changeLock_);
  return !deferred_.empty() && !onlyLooks();
}

/// Nobody has changed anything yet in a file that may be in use on another computer. So what earlier sessions have left
/// to do waits too.
bool Container::onlyLooks() const {
  return file_->hasJournalToFoldIn() && cache_.changedBlocks() == 0 && !superPage_.hasChanged();
}

bool Container::neverCommits() const {
  return isReadOnly() || kind() == ContainerKind::kTemporary || rolledBack_ || onlyLooks();
}

/// Gathers what has changed. False when there is nothing to commit.
bool Container::beginCommit(bool beforeCheckpoint) {
  if (neverCommits()) return false;
  if (file_->mustEndCheckpoint() && file_->endCheckpoint()) isCheckpointPrepared_ = false;
  saveDeferred();
  cache_.flush();
  if (file_->foldIn()) superPage_.renewMark();
  superPage_.flush();
  if (beforeCheckpoint && mapsSound_ && !isAbandoned()) superPage_.prepareCheckpoint(writesSafetyCopy_, mapsLock_);
  return file_->beginCommit();
}

void Container::commit() {
  while (commitStep([] {})) {
    while (copyAhead()) {
    }
  }
}

bool Container::isWanted(Checkpoint checkpoint) const {
  return checkpoint == Checkpoint::kNow ? !file_->isCompleteAlone() : file_->isCheckpointDue();
}

bool Container::commitStep(const std::function<void()>& gathered, Checkpoint checkpoint) {
  const DiskPatience patience;
  // Waits for an earlier one before it holds anybody up.
  { const std::scoped_lock earlierCommit(commitLock_); }
  std::unique_lock changes(changeLock_);
  const std::scoped_lock guard(commitLock_);
  const bool preparesCheckpoint = !isCheckpointPrepared_ && isWanted(checkpoint);
  const bool begun = beginCommit(preparesCheckpoint);
  gathered();
  changes.unlock();
  if (!begun) return false;
  file_->finishCommit();
  isCheckpointPrepared_ |= preparesCheckpoint;
  return file_->isCheckpointDue();
}

bool Container::copyAhead(Checkpoint checkpoint) {
  const DiskPatience patience;
  const std::scoped_lock guard(commitLock_);
  if (isReadOnly() || isAbandoned() || !isCheckpointPrepared_ || !isWanted(checkpoint)) return false;
  if (file_->copyAhead()) return true;
  file_->endCheckpoint();
  isCheckpointPrepared_ = false;  // where a long transaction goes on, what follows is another checkpoint
  return false;
}

bool Container::isTakenAway() {
  const std::unique_lock guard(commitLock_, std::try_to_lock);
  return guard && !isReadOnly() && file_->isTakenAway();
}

SafetyCopy Container::savedCopy() {
  const DiskPatience patience;
  const std::scoped_lock guard(changeLock_);
  const std::shared_lock mapsGuard(mapsLock_);
  SafetyCopy copy;
  try {
    DiskPatience::read([&] { copy = superPage_.savedCopy(); });
  } catch (const StorageError& error) {
    if (error.fault() != Fault::kReadFailed) throw;
    return {};
  }
  return copy;
}

void Container::rollBack() {
  rolledBack_ = true;
  abandon();
}

/// For what people don't miss when all changes have been saved: the next opening goes on with it.
template <typename Step>
void Container::asFarAsThereIsRoom(Step step) {
  try {
    step();
  } catch (const StorageError& error) {
    if (!isLackOfRoom(error.fault())) throw;
    deferred_.clear();
    rollBack();
  }
}

void Container::saveAndFinish() {
  if (neverCommits()) return;
  // The deferred work can take long, and a crash meanwhile must not cost anything.
  if (beginCommit(false)) file_->finishCommit();
  std::erase_if(deferred_, [](const auto& entry) { return entry.second.takesLong(); });
  asFarAsThereIsRoom([&] {
    finishDeferred();
    if (beginCommit(false)) file_->finishCommit();
  });
}

void Container::prepareClosing() {
  const DiskPatience patience;
  const std::scoped_lock guard(changeLock_, commitLock_);
  saveAndFinish();
}

void Container::close() {
  const DiskPatience patience;
  const std::scoped_lock guard(changeLock_, commitLock_);
  if (closed_) return;
  std::exception_ptr failure;
  try {
    saveAndFinish();
    asFarAsThereIsRoom([&] {
      if (beginCommit(file_->hasJournal())) file_->finishCommit();
    });
  } catch (...) {
    failure = std::current_exception();
    abandon();
  }
  closed_ = true;
  deferred_.clear();
  cache_.discardAll();
  file_->close();
  if (failure) std::rethrow_exception(failure);
}

void Container::markNeedsRepair(bool needed) {
  const Change change(*this);
  // Unsound maps are found again at every opening, and writing them would give them a valid checksum.
  if (!mapsSound_) return;
  const std::scoped_lock guard(mapsLock_);
  superPage_.markNeedsRepair(needed);
}

void Container::repair() {
  const Change change(*this);
  if (mapsSound_) return;
  {
    const std::scoped_lock guard(mapsLock_);
    superPage_.repair();
    superPage_.markNeedsRepair();  // files may have lost pages: the repair of their content clears this
  }
  cache_.discardAll();
  mapsSound_ = true;
}

void Container::commitPortion(uint64_t nextBytes) {
  commit();
  // Moved data lie in the journal until the next checkpoint, and a frame is a little larger than its block.
  if (freeBytesOnVolume() < 2 * nextBytes) throw StorageError(Fault::kDiskFull, path());
}

void Container::compact() {
  constexpr uint32_t kPortion = 512;
  const Change change(*this);
  requireSoundMaps();
  for (bool finished = false; !finished;) {
    commitPortion(std::min<uint64_t>(freeBytes(), uint64_t{kPortion} * kPageSize));
    const std::scoped_lock guard(mapsLock_);
    finished = superPage_.compact(kPortion);
  }
}

/// False when there is no room.
bool Container::saveDeferredIfPossible() {
  try {
    saveDeferred();
    return true;
  } catch (const StorageError& error) {
    if (!isLackOfRoom(error.fault()) && error.fault() != Fault::kFileDeleted) throw;
    return false;
  }
}

/// Whether the copy must be marked for repair. The caller holds the change lock.
bool Container::prepareBackup(const std::string& target, bool damaged) {
  require(!closed_, Fault::kFileNotOpen);
  requireSoundMaps();
  if (!isReadOnly()) file_->requireChangeable();  // else a step may be half done
  damaged = damaged || isDamaged();
  if (damaged && fileSystem_.exists(target)) throw StorageError(Fault::kDamaged, target);
  const bool isWhole = saveDeferredIfPossible();
  if (!isWhole && fileSystem_.exists(target)) throw StorageError(Fault::kDiskFull, path());
  return damaged || !isWhole;  // the repair of the copy finds again what is missing
}

bool Container::copyBlocksTo(File& target, const std::vector<uint32_t>& blocks, const BackupProgress& progress) {
  std::vector<uint8_t> buffer(kBlockSize);
  for (const uint32_t block : blocks) {
    file_->read(uint64_t{block} * kBlockSize, buffer);
    target.write(uint64_t{block} * kBlockSize, buffer);
    if (progress && !progress(0)) return false;
  }
  return true;
}

/// Copies all, and then what was changed meanwhile, until only little is left.
bool Container::copyPagesTo(File& target, const BackupProgress& progress) {
  constexpr size_t kLittle = (size_t{1} << 20) / kBlockSize;
  constexpr int kMostRounds = 10;
  target.resize(file_->size());
  std::vector<uint8_t> buffer(kPageSize);
  for (uint64_t offset = 0; offset < file_->size(); offset += kPageSize) {
    file_->read(offset, buffer);
    target.write(offset, buffer);
    if (progress && !progress(1)) return false;
  }
  size_t copied = SIZE_MAX;
  for (int round = 0; copied > kLittle && round < kMostRounds; ++round) {
    target.sync();  // else the last step may have to wait until the disk has taken in all this
    const std::vector<uint32_t> changed = file_->takeNoted();
    if (!copyBlocksTo(target, changed, progress)) return false;
    copied = changed.size();
  }
  return true;
}

/// Takes in the last changes. The caller holds the change lock.
void Container::completeBackup(File& target, bool damaged) {
  copyBlocksTo(target, file_->takeNoted(), {});
  // What was changed since the last commit may be in the cache only.
  std::vector<uint8_t> buffer(kBlockSize);
  for (const CFileCache::Address& address : cache_.changedAddresses()) {
    if (int64_t{address.block / kBlocksPerPage} >= pagesOf(address.file)) continue;
    cache_.copy(address, buffer);
    target.write(offsetOf(address), buffer);
  }
  superPage_.backupTo(target, damaged);
}

bool Container::backup(const std::string& target, const BackupProgress& progress, bool damaged,
                       const BetweenChanges& betweenChanges) {
  {
    const std::scoped_lock guard(changeLock_);
    prepareBackup(target, damaged);
  }
  // Opening the old file refuses a catalog that is in use, and folds in a journal that must not outlive it.
  std::unique_ptr<JournaledFile> replaced;
  if (fileSystem_.exists(target)) {
    replaced = std::make_unique<JournaledFile>(fileSystem_, target, OpenMode::kExisting);
    if (!replaced->isWritable()) throw StorageError(Fault::kReadOnly, target);
    replaced->foldIn();
    replaced->setJournalAside();
  }

  const std::string draftPath = target + "-incomplete";
  bool isReplacing = false;
  const std::unique_ptr<File> draft = fileSystem_.createLike(draftPath, file_->presentPath());
  const auto complete = [&] {
    const std::scoped_lock guard(changeLock_);
    completeBackup(*draft, prepareBackup(target, damaged));
  };
  try {
    file_->noteChanges(true);
    const ScopeGuard enough([&] { file_->noteChanges(false); });
    if (copyPagesTo(*draft, progress) && (betweenChanges ? betweenChanges(complete) : (complete(), true))) {
      draft->sync();
      isReplacing = replaced != nullptr;
      const bool appearedMeanwhile = !isReplacing && fileSystem_.exists(target);
      if (appearedMeanwhile) throw StorageError(Fault::kFileInUse, target);
      JournaledFile::putInPlace(fileSystem_, draftPath, target, std::move(replaced));
      return true;
    }
  } catch (const StorageError&) {
    if (!isReplacing || fileSystem_.exists(target)) fileSystem_.remove(draftPath);
    throw;
  }
  fileSystem_.remove(draftPath);
  return false;
}

void Container::copyFileTo(const std::string& target) {
  const std::scoped_lock guard(changeLock_);
  const std::unique_ptr<File> copy = fileSystem_.createLike(target, file_->presentPath());
  try {
    const uint64_t size = file_->size();
    std::vector<uint8_t> buffer(kPageSize);
    for (uint64_t offset = 0; offset < size; offset += buffer.size()) {
      buffer.resize(std::min<uint64_t>(kPageSize, size - offset));
      file_->read(offset, buffer);
      copy->write(offset, buffer);
    }
    copy->sync();
  } catch (const StorageError&) {
    fileSystem_.remove(target);
    throw;
  }
}

}  // namespace storage
