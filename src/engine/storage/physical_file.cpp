/*
 * Gives one container file its interface: opening, locking, logical files, repair and backup, with
 * exceptions turned into results by guarded(). Most of the code decides when changes are saved.
 * The outermost endWrite() commits at once or leaves that to timer_, whose callback saves, goes on
 * with the checkpoint and does deferred work while nobody writes. accessLock_ can hold writers
 * back while readers go on, commitTurn_ puts the commits of writers in a row, and atomic times
 * such as commitDue_, failingSince_ and lastWrite_ link the callers with the timer.
 */
#include "engine/storage/physical_file.h"

#include "base/error/error.h"
#include "base/system/system_paths.h"
#include "base/util/scope_guard.h"
#include "base/values/value_objects.h"
#include "engine/storage/container/logical_file.h"
#include "engine/storage/index/file_id_list.h"
#include "engine/storage/io/guarded.h"
#include "engine/storage/progress_meter.h"
#include "engine/storage/records/page_survey.h"
#include "engine/storage/saving_later.h"
#include "interfaces/values/file_ref.h"
#include "interfaces/values/progress.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

using namespace storage;

namespace {

using Clock = std::chrono::steady_clock;

constexpr uint64_t kKilobyte = 1024;
// 4 MiB, the most that getMemoryFigures() gives as its last figure.
constexpr uint64_t kRequiredMemory = uint64_t{4} << 20;
/// How long after a change it is committed, unless that happens at once.
constexpr std::chrono::milliseconds kCommitDelay{900};
/// How long a delayed commit waits for the end of a write before it looks whether the file is being closed.
constexpr std::chrono::milliseconds kPatience{100};
// The length of one wait in commitChange(), which then waits again, so it does not limit a write.
constexpr std::chrono::hours kLongestWrite{1};
/// Until the next attempt after a failed commit.
constexpr std::chrono::milliseconds kRetryDelay{2000};
/// How long commits fail before that counts as trouble.
constexpr std::chrono::milliseconds kShortFault{5000};
/// How long after the last write deferred work is done.
constexpr std::chrono::milliseconds kRest{2000};
/// How much of it a writer does after a write, when too much is waiting.
constexpr std::chrono::milliseconds kWritersShare{100};

// Rounds down, so 2047 bytes give 1, and stops at INT32_MAX where the result would overflow.
int32_t kilobytesOf(uint64_t bytes) { return static_cast<int32_t>(std::min<uint64_t>(bytes / kKilobyte, INT32_MAX)); }

std::string pathOf(IFileRef* file) {
  require(file != nullptr, Fault::kBadArgument);
  CXString path;
  check(file->getPath(&path));
  return path.toUtf8();
}

// Holds a reference to the physical file, so the container outlives each logical file handed out.
// Everything that alters pages goes through change(), while reading opens no Container::Change.
class CLogicalFile final : public ComObject<ILogicalFile> {
 public:
  CLogicalFile(CPhysicalFile& owner, int32_t number) : owner_(&owner), file_(owner.container(), number) {}

  HRESULT read(void* buffer, int64_t offset, int32_t length) override {
    return guarded([&] {
      // Checked before the conversion to an unsigned size, where a negative length would become
      // huge.
      require(offset >= 0 && length >= 0, Fault::kBadArgument);
      file_.read(offset, MutableBytes(static_cast<uint8_t*>(buffer), length));
    });
  }
  HRESULT write(const void* buffer, int64_t offset, int32_t length) override {
    return change(offset >= 0 && length >= 0,
                  [&] { file_.write(offset, Bytes(static_cast<const uint8_t*>(buffer), length)); });
  }
  HRESULT move(int64_t offset, int64_t length, int64_t distance) override {
    return change(offset >= 0 && length >= 0, [&] { file_.move(offset, length, distance); });
  }
  HRESULT getPageCount(int32_t* pages) override {
    *pages = file_.pages();
    return S_OK;
  }
  HRESULT setPageCount(int32_t pages) override {
    return change(pages >= 0, [&] { file_.setPages(pages); });
  }
  HRESULT getPageSize(int32_t* bytes) override { return owner_->getPageSize(bytes); }

 private:
  template <typename Work>
  HRESULT change(bool argumentsValid, Work work) {
    return guarded([&] {
      require(argumentsValid, Fault::kBadArgument);
      // Opened only for valid arguments, and closed by its scope even when the work throws.
      const Container::Change change(file_.container());
      work();
    });
  }

  const CInterfacePtr<CPhysicalFile> owner_;
  const LogicalFile file_;
};

/// As the file was opened, unless that leads elsewhere by now: others may rename it, and put a backup in its place.
std::string knownPath(const Container& container) {
  try {
    const std::string present = container.presentPath();
    // While the opened path still resolves to the present one, the spelling that was used for
    // opening is returned.
    if (!present.empty() && platform::realPath(container.path()) != present) return present;
  } catch (const StorageError&) {
    // It has been closed, or its disk is away.
  }
  return container.path();
}

}  // namespace

CPhysicalFile::CPhysicalFile(ContainerKind kind, Environment environment)
    : kind_(kind), environment_(std::move(environment)), timer_([this] {
        // Changes are saved first, then the checkpoint goes on, and deferred work comes last. A
        // failure in one step skips the rest and asks for another attempt.
        try {
          saveUnlessWriting(kPatience);
          copyAhead(kCommitDelay);
          workWhileQuiet();
        } catch (const std::exception&) {
          tryAgainLater();
        }
      }) {}

// The timer's callback uses this object, so close() has to stop it before the members go.
void CPhysicalFile::finalRelease() {
  const ErrorSilencer nobodyToTell;
  close(false);
}

// Throws without a container, so callers belong inside guarded() or the timer's try block.
Container& CPhysicalFile::container() const {
  require(container_ != nullptr, Fault::kFileNotOpen);
  return *container_;
}

HRESULT CPhysicalFile::open(IFileRef* file, bool* damaged) {
  return guarded([&] { check(openPath(pathOf(file), damaged)); });
}

HRESULT CPhysicalFile::create(IFileRef* file, const ContainerFormat& format) {
  return guarded([&] { check(createPath(pathOf(file), format)); });
}

HRESULT CPhysicalFile::openPath(const std::string& path, bool* damaged) {
  return guarded([&] {
    // close() leaves container_ set, so an object serves a single file and cannot be opened a
    // second time.
    require(!container_, Fault::kBadArgument);
    container_ = Container::open(environment_, kind_, path, surveyPages);
    // Only ever set to true: the caller has to start with false.
    if (container_->isDamaged()) setOptional(damaged, true);
  });
}

HRESULT CPhysicalFile::createPath(const std::string& path, const ContainerFormat& format) {
  return guarded([&] {
    require(!container_, Fault::kBadArgument);
    container_ = Container::create(environment_, kind_, path, format);
  });
}

HRESULT CPhysicalFile::createTemporary() {
  return guarded([&] {
    require(!container_ && kind_ == ContainerKind::kTemporary, Fault::kBadArgument);
    CXString folder;
    check(ospGetTempDir(false, &folder));
    container_ =
        Container::createTemporary(environment_, folder.toUtf8() + '/' + program_invocation_short_name + "-XXXXXX");
  });
}

HRESULT CPhysicalFile::prepareClosing() {
  return guarded([&] {
    if (container_) container_->prepareClosing();
  });
}

HRESULT CPhysicalFile::close(bool damaged) {
  // Stopped before the container closes, so that no delayed save meets a file that is going away.
  timer_.stop();
  if (!container_) return S_OK;
  return guarded([&] {
    // Has to precede closing, since the mark is written into the file. A file that is read-only or
    // abandoned is left as it is.
    if (damaged && !container_->isReadOnly() && !container_->isAbandoned()) container_->markNeedsRepair(true);
    container_->close();
  });
}

HRESULT CPhysicalFile::setDamageHandler(std::function<void()> handler) {
  damageHandler_ = std::move(handler);
  return S_OK;
}

void CPhysicalFile::handleDamage() {
  // Only the first report marks the file and calls the handler. endRepair() resets this, so that
  // damage found later is reported again.
  if (damageFound_.exchange(true)) return;
  // The result is ignored on purpose: the handler hears of the damage even if the mark could not
  // be set.
  if (!container().isReadOnly()) guarded([&] { container_->markNeedsRepair(true); });
  if (damageHandler_) damageHandler_();
}

HRESULT CPhysicalFile::isReadOnly(bool* readOnly) {
  *readOnly = !container_ || container_->isReadOnly();
  return S_OK;
}

HRESULT CPhysicalFile::getMarkFlag(bool* marked) {
  return guarded([&] { *marked = damageFound_ || container().isDamaged(); });
}

HRESULT CPhysicalFile::hasForeignByteOrder(bool* foreign) {
  return guarded([&] { *foreign = container().byteOrder() != std::endian::native; });
}

HRESULT CPhysicalFile::isBackup(bool* backup) {
  *backup = kind_ == ContainerKind::kBackup;
  return S_OK;
}

HRESULT CPhysicalFile::getFileRef(IFileRef** file) {
  return guarded([&] {
    const CInterfacePtr<IFileRef> reference = newFileRef(CXString(knownPath(container())));
    check(reference.handOut(file));
  });
}

HRESULT CPhysicalFile::getFileSize(int64_t* bytes) {
  return guarded([&] { *bytes = static_cast<int64_t>(container().fileSize()); });
}

HRESULT CPhysicalFile::getFreeSpace(int32_t* kilobytes) {
  return guarded([&] { *kilobytes = kilobytesOf(container().freeBytes()); });
}

HRESULT CPhysicalFile::getSpareVolumeSpace(int64_t* bytes) {
  return guarded([&] { *bytes = container().spareBytesOnVolume(); });
}

HRESULT CPhysicalFile::getMemoryFigures(MemoryFigures* figures) {
  return guarded([&] {
    // With 10 MiB of content and a cache budget of 6 MiB, the last two figures are 6144 and 4096.
    // A file with 1 MiB of content gives 1024 for both.
    const uint64_t content = container().fileSize() - container_->freeBytes();
    CGlobalCache& cache = container_->globalCache();
    *figures = {kilobytesOf(cache.bytesInUse()), kilobytesOf(container_->cachedBytes()),
                kilobytesOf(std::min<uint64_t>(content, cache.budget())),
                kilobytesOf(std::min(content, kRequiredMemory))};
  });
}

HRESULT CPhysicalFile::beginRead() {
  accessLock_.readlock();
  return S_OK;
}

HRESULT CPhysicalFile::tryBeginRead() { return toResult(accessLock_.tryReadlock()); }

HRESULT CPhysicalFile::endRead() {
  accessLock_.readunlock();
  return S_OK;
}

HRESULT CPhysicalFile::letWriterIn(int32_t accesses) {
  accessLock_.letWriterIn(accesses);
  return S_OK;
}

HRESULT CPhysicalFile::beginWrite() {
  accessLock_.writelock();
  // Changed only under the write lock, so nested writes of one thread are counted without a race.
  ++writeDepth_;
  return S_OK;
}

// While a commit gathers the changes, others may read. When it writes and syncs them, they may write too.
HRESULT CPhysicalFile::endWrite() {
  // With two nested writes the inner call lowers the depth to 1 and commits nothing, and the outer
  // one reaches 0.
  const bool isLast = --writeDepth_ == 0;
  const bool commits = isLast && commitsAtLastUnlock();
  if (isLast) lastWrite_ = Clock::now();
  // Drawn under the write lock, so the numbers follow the order of the writes.
  const uint64_t change = commits ? ++lastChange_ : 0;
  std::unique_lock turn(commitTurn_, std::defer_lock);
  // Taken before the unlock, so that no other writer gets in between. Neither step may wait:
  // whoever has the turn may be waiting for this very write to end. If one of them fails,
  // commitChange() makes up for it after the unlock.
  const bool holdsWriters = commits && turn.try_lock() && accessLock_.holdWriters({});
  accessLock_.writeunlock();
  const HRESULT result = commits ? commitChange(change, std::move(turn), holdsWriters) : S_OK;
  if (isLast) doWritersShare();
  return result;
}

/// Those who write while others sync are saved together by the first of them who gets the turn.
HRESULT CPhysicalFile::commitChange(uint64_t change, std::unique_lock<std::mutex> turn, bool holdsWriters) {
  if (!turn) turn.lock();
  // If writers 6 and 7 wait while 5 is saved, 6 gets the turn, gathers up to 7 and saves both, and
  // 7 returns here. A caller that already holds the writers can't end here, because its number
  // could not be gathered while it had the write lock.
  if (savedChange_ >= change) return S_OK;
  while (!holdsWriters) holdsWriters = accessLock_.holdWriters(kLongestWrite);
  // Read while the writers are held, so it covers just the changes that this commit gathers. After
  // a failure savedChange_ stays behind, and the next in turn tries for itself.
  const uint64_t gathered = lastChange_;
  const HRESULT result = commitHolding(true);
  if (SUCCEEDED(result)) savedChange_ = gathered;
  return result;
}

/// Slows the writers down where the work that they leave behind grows faster than it is done.
void CPhysicalFile::doWritersShare() {
  // Taking the flag away lets one writer do the share for each call of doDeferredSoon().
  const bool mustHelp = writersMustHelp_.exchange(false);
  if (!container_ || container_->isReadOnly() || !(mustHelp || container_->isCheckpointOverdue())) return;
  // The result of the write is settled by now, and trouble here must not look like a failed
  // change.
  const ErrorSilencer changeIsMade;
  const Clock::time_point end = Clock::now() + kWritersShare;
  guarded([&] {
    // Runs even if no deferred work is urgent, because an overdue checkpoint alone is reason
    // enough to come here.
    container_->copyAhead();
    // The clock is read after each portion, so one is done even if the copying has used up the
    // time.
    while (mustHelp && doSomeDeferred() && Clock::now() < end) {
    }
  });
}

bool CPhysicalFile::commitsAtLastUnlock() {
  if (suspensions_ > 0 || !container_ || container_->isReadOnly() || kind_ == ContainerKind::kTemporary) return false;
  const bool makesMore = storage::SavingLater::isUnderWay(this);
  // Work under SavingLater is delayed even in kAtOnce mode. After a failed commit, or with an
  // abandoned container, kLater commits at once too, so that the writer gets the result.
  if ((saveMode_ != SaveMode::kLater && !makesMore) || failingSince_.load() != kNever || container_->isAbandoned())
    return true;
  Clock::time_point nothingWaits = kNever;
  // Only the first unsaved change sets the time. With one at 0 ms and another at 300 ms, the
  // commit stays due at 900 ms and steady writing can't push it back.
  const bool isFirst = commitDue_.compare_exchange_strong(nothingWaits, Clock::now() + kCommitDelay);
  if (isFirst && container_->isTakenAway()) return true;  // the failure shows at once
  timer_.request(kCommitDelay);
  return false;
}

HRESULT CPhysicalFile::suspendCommit() {
  ++suspensions_;
  return S_OK;
}

HRESULT CPhysicalFile::resumeCommit() {
  return guarded([&] {
    require(suspensions_ > 0, Fault::kBadArgument);
    // Commits nothing by itself. Changes made during the suspension are saved by a later commit.
    --suspensions_;
  });
}

HRESULT CPhysicalFile::commit() {
  // Doesn't wait for writers: if they can't be held at once, saving goes ahead without holding
  // them.
  if (const HRESULT result = commitHolding(accessLock_.holdWriters({})); FAILED(result)) return result;
  return guarded([&] { container().requireKept(); });
}

HRESULT CPhysicalFile::commitHolding(bool holdsWriters) {
  const HRESULT result = guarded([&] { save(holdsWriters); });
  // The caller gets the failure, and the timer repeats the attempt besides.
  if (FAILED(result)) tryAgainLater();
  return result;
}

/// The next writer does so at once, and can report a failure.
void CPhysicalFile::tryAgainLater() {
  Clock::time_point notYet = kNever;
  // Keeps the time of the first failure, so that repeated attempts don't restart the period which
  // hasTroubleSaving() measures.
  failingSince_.compare_exchange_strong(notYet, Clock::now());
  timer_.satisfy();
  timer_.request(kRetryDelay);
}

bool CPhysicalFile::hasTroubleSaving() const {
  // Read once, as a successful commit may reset it between the two comparisons. Failing for 4
  // seconds gives false, for 6 seconds true.
  const Clock::time_point since = failingSince_;
  return since != kNever && Clock::now() - since > kShortFault;
}

/// `holdsWriters` says whether the caller keeps the writers out. They are let in as soon as they cannot disturb.
void CPhysicalFile::save(bool holdsWriters, Checkpoint checkpoint) {
  // Takes effect when commitStep() throws before it has called `gathered`. After that call the
  // flag is false, and the writers are not released twice.
  const ScopeGuard afterFailure([&] {
    if (holdsWriters) accessLock_.releaseWriters();
  });
  const auto gathered = [&] {
    timer_.satisfy();
    // Cleared before the writers are let in. A change made right after the release sets its own
    // time, which would be wiped out in the opposite order.
    commitDue_ = kNever;
    if (std::exchange(holdsWriters, false)) accessLock_.releaseWriters();
  };
  const bool isCheckpointDue = container().commitStep(gathered, checkpoint);
  // Reached only when commitStep() has not thrown, so one success ends the period of failure.
  failingSince_ = kNever;
  if (container().hasDeferred() || !container().isCompleteAlone()) workWhenQuiet();
  if (!isCheckpointDue) return;
  // In this mode the checkpoint is left to the timer, and the caller need not wait for it.
  if (saveMode_ == SaveMode::kLater) {
    timer_.request({});
  } else {
    // Without any time copyAhead() still does one portion, because it looks at the clock
    // afterwards.
    copyAhead({});  // and the next commits go on with it
  }
}

/// Goes on with a checkpoint for a while, but not when changes have to be saved again.
void CPhysicalFile::copyAhead(std::chrono::milliseconds time) {
  // A waiting change cuts the time short: if it is due in 200 ms, copying ends then even though
  // 900 ms were allowed.
  const Clock::time_point end = std::min(Clock::now() + time, commitDue_.load());
  while (container().copyAhead() && Clock::now() < end) {
  }
}

void CPhysicalFile::saveUnlessWriting(std::chrono::milliseconds patience, Checkpoint checkpoint) {
  if (!accessLock_.holdWriters(patience)) return;
  // Holding the writers is possible from inside one's own write, as endWrite() shows, so the depth
  // has to be checked as well. Otherwise a half-made change could be saved.
  if (writeDepth_ == 0 && suspensions_ == 0) return save(true, checkpoint);
  accessLock_.releaseWriters();
  timer_.satisfy();
}

void CPhysicalFile::doDeferredSoon() {
  // Set before the request, so that the callback finds the work urgent and doesn't wait for the
  // file to rest.
  writersMustHelp_ = true;
  timer_.request({});
}

void CPhysicalFile::workWhenQuiet() { timer_.request(kRest); }

/// Does a portion of the deferred work, while writers wait but readers don't. Whether more is left.
bool CPhysicalFile::doSomeDeferred() {
  // Nothing was done, but work may be left, so the caller is told to go on.
  if (!accessLock_.holdWriters(kPatience)) return true;
  const ScopeGuard release([&] { accessLock_.releaseWriters(); });
  return container().doSomeDeferred();
}

/// What is left to do after the commits, when nobody has written for a while.
void CPhysicalFile::workWhileQuiet() {
  const bool hasDeferred = container().hasDeferred();
  if (container().isAbandoned() || (!hasDeferred && container().isCompleteAlone())) return;
  const bool isUrgent = hasDeferred && writersMustHelp_;
  const Clock::time_point now = Clock::now();
  // Kept as the mark of the last known write: the functions below stop when lastWrite_ no longer
  // equals it.
  const Clock::time_point lastWrite = lastWrite_;
  if (!isUrgent && now < lastWrite + kRest) {
    // Rounded up so that the timer doesn't fire a moment too early: 1499.6 ms left become 1500.
    return timer_.request(std::chrono::ceil<std::chrono::milliseconds>(lastWrite + kRest - now));
  }
  // Deferred work goes first, and completing the file is left to a later call.
  if (hasDeferred) return doDeferredWhileQuiet(lastWrite, isUrgent);
  completeFileWhileQuiet(lastWrite);
}

/// File managers and backup programs copy the file of an open catalog without its journal.
void CPhysicalFile::completeFileWhileQuiet(Clock::time_point lastWrite) {
  try {
    saveUnlessWriting(kPatience, Checkpoint::kNow);
    const Clock::time_point end = Clock::now() + kCommitDelay;
    // Ends as soon as somebody writes, and after 900 ms in any case, so that the timer gets back
    // to its other work.
    while (lastWrite_.load() == lastWrite && Clock::now() < end && container().copyAhead(Checkpoint::kNow)) {
    }
  } catch (const StorageError& error) {
    // Other errors go on to the timer's callback, which counts them as a failed save and tries
    // again.
    if (!isLackOfRoom(error.fault())) throw;
    return timer_.satisfy();  // nothing is lost, and the next commit asks for this again
  }
  if (!container().isCompleteAlone()) workWhenQuiet();
}

/// Writers get as much time as the deferred work takes, and it rests while they go on, unless too much is waiting.
void CPhysicalFile::doDeferredWhileQuiet(Clock::time_point lastWrite, bool isUrgent) {
  const Clock::time_point start = Clock::now();
  const auto mayGoOn = [&](Clock::time_point now) {
    // A commit that falls due ends the work even when it is urgent; a new write ends it only when
    // it is not.
    return now < start + kCommitDelay && now < commitDue_.load() && (isUrgent || lastWrite_.load() == lastWrite);
  };
  for (Clock::time_point now = start; mayGoOn(now);) {
    if (!doSomeDeferred()) break;
    // A portion that took 30 ms, waiting for the writers included, is followed by 30 ms of sleep
    // with the writers let in.
    std::this_thread::sleep_for(Clock::now() - now);
    now = Clock::now();
  }
  timer_.request({});  // saves what has been done, and goes on
}

HRESULT CPhysicalFile::idle() {
  // Never waits: if a writer is active, nothing is saved by this call.
  return guarded([&] { saveUnlessWriting({}); });
}

HRESULT CPhysicalFile::beginRepair() {
  // Set before the repair starts and removed only by endRepair(), so a repair that is broken off
  // leaves the file marked.
  return guarded([&] { container().markNeedsRepair(true); });
}

HRESULT CPhysicalFile::checkAndRepair() {
  return guarded([&] { container().repair(); });
}

HRESULT CPhysicalFile::endRepair() {
  return guarded([&] {
    container().markNeedsRepair(false);
    // Comes after the mark is removed: if that throws, the damage still counts as found.
    damageFound_ = false;
  });
}

HRESULT CPhysicalFile::compact() {
  return guarded([&] { container().compact(); });
}

HRESULT CPhysicalFile::writeFullBackup(IFileRef* target, IProgress* progress) {
  return guarded([&] {
    // Thrown before the guard below exists, so a refused second backup doesn't clear the flag of
    // the running one.
    require(!backupRunning_.exchange(true), Fault::kBackupRunning);
    const ScopeGuard finish([&] { backupRunning_ = false; });
    if (progress) check(progress->setMaximum(static_cast<int32_t>(container().fileSize() / kPageSize)));
    ProgressMeter meter(progress);
    const auto countPages = [&](int32_t pages) { return meter.advance(pages); };
    // Runs a step while writers are held and readers go on. The wait is cut into pieces of 100 ms,
    // and after each one the meter can end the backup; the step is then not run, and false is
    // returned.
    const auto betweenWrites = [&](const std::function<void()>& step) {
      while (!accessLock_.holdWriters(kPatience)) {
        if (!meter.advance(0)) return false;
      }
      const ScopeGuard release([&] { accessLock_.releaseWriters(); });
      step();
      return true;
    };
    const std::string path = pathOf(target);
    const std::optional<std::string> place = platform::placeOf(path);
    if (!place) throw StorageError(platform::meansMissing(errno) ? Fault::kFileNotFound : Fault::kReadFailed, path);
    // A false result means that the backup was broken off, which is reported as a cancellation by
    // the user.
    check(container().backup(*place, countPages, damageFound_, betweenWrites) || reportError(Error::kUserCancel));
  });
}

HRESULT CPhysicalFile::copyFileTo(const std::string& target) {
  return guarded([&] { container().copyFileTo(target); });
}

HRESULT CPhysicalFile::openLogicalFile(int32_t number, ILogicalFile** file) {
  return guarded([&] {
    // The sign is checked first, so pagesOf() is asked only about positive numbers.
    require(number > 0 && container().pagesOf(number) != CPageMaps::kVacant, Fault::kBadArgument);
    check(makeObject<CLogicalFile>(*this, number).handOut(file));
  });
}

HRESULT CPhysicalFile::createLogicalFile(int32_t* number, ILogicalFile** file) {
  return guarded([&] {
    *number = container().createFile();
    if (file) check(openLogicalFile(*number, file));
  });
}

HRESULT CPhysicalFile::deleteLogicalFile(int32_t number) {
  return guarded([&] { container().deleteFile(number); });
}

HRESULT CPhysicalFile::deleteAllLogicalFiles() {
  return guarded([&] {
    const Container::Change change(container());
    container_->repair();
    // Numbers may have gaps, so the loop follows the count of files left and not the highest
    // number. With files 0, 2 and 5 it deletes 2 and 5 and stops as the count reaches 1.
    for (int32_t number = 1; container_->fileCount() > 1; ++number) {
      if (container_->pagesOf(number) != CPageMaps::kVacant) container_->deleteFile(number);
    }
  });
}

HRESULT CPhysicalFile::getLogicalFileCount(int32_t* count) {
  return guarded([&] { *count = container().fileCount(); });
}

HRESULT CPhysicalFile::newIDList(IIDList** list) {
  *list = nullptr;
  return guarded([&] {
    const auto made = makeObject<CFileIDList>();
    // Marked before create(), so that the list is temporary from the moment its file exists.
    made->markTemporary();
    int32_t number = 0;
    check(made->create(this, &number));
    check(made.handOut(list));
  });
}

HRESULT CPhysicalFile::getPageSize(int32_t* bytes) {
  *bytes = kPageSize;
  return S_OK;
}

HRESULT CPhysicalFile::getFormatVersion(int32_t* version, int32_t* minorVersion) {
  return guarded([&] {
    *version = container().version();
    setOptional(minorVersion, 0);  // its place in the header is used for something else
  });
}

HRESULT CPhysicalFile::setSaveMode(SaveMode mode) {
  // Each mode other than kLater is treated as kAtOnce, so the rest of the code has two cases to
  // tell apart.
  saveMode_ = mode == SaveMode::kLater ? mode : SaveMode::kAtOnce;
  return S_OK;
}

// Long operations have to ask for this themselves. The request stays in force until
// requestInterrupt(false) withdraws it.
HRESULT CPhysicalFile::checkInterrupt() { return interrupted_ ? report(StorageError(Fault::kInterrupted)) : S_OK; }

HRESULT CPhysicalFile::requestInterrupt(bool requested) {
  interrupted_ = requested;
  return S_OK;
}
