// An open container: numbered logical files on the pages of one journaled file, behind the cache.
//
// Safe to call from any thread. Whoever changes a structure holds a Container::Change for the whole step, so a commit
// never sees half a step; readers take no lock here but the cache's. Locks nest in this order: change lock, commit
// lock, the structure's own lock, a cache shard, the page maps, the file. Failures are thrown as StorageError.
#pragma once

#include <functional>
#include <map>
#include <shared_mutex>

#include "engine/storage/container/file_cache.h"
#include "engine/storage/container/super_page.h"
#include "engine/storage/io/disk_patience.h"

namespace storage {

/// What a container runs on. Tests pass their own.
struct Environment {
  FileSystem* fileSystem = &posixFileSystem();
  std::shared_ptr<CGlobalCache> cache = {};  ///< Null for the shared one.
  bool writesSafetyCopy = true;              ///< False for containers as earlier versions wrote them.
};

class Container final : private BlockStore {
 public:
  /// Holds the change lock (which is recursive), after making sure that the container may be written.
  class Change {
   public:
    explicit Change(Container& container);

   private:
    std::scoped_lock<std::recursive_mutex> guard_;
    const DiskPatience patience_;
  };

  /// When committed changes go from the journal into the file itself.
  enum class Checkpoint {
    kWhenDue,  ///< When the journal has become long.
    kNow,
  };

  /// Called with the number of pages that were copied; false stops the backup.
  using BackupProgress = std::function<bool(int32_t pages)>;
  /// Runs a step of a backup while nobody is in the middle of a change. False stops the backup.
  using BetweenChanges = std::function<bool(const std::function<void()>& step)>;

  /// A container whose header area is damaged still opens if that can be mended, and takes no new pages before
  /// repair(). `survey` helps where neither the area nor its copy tells enough.
  static std::unique_ptr<Container> open(const Environment& environment, ContainerKind kind, const std::string& path,
                                         const PageSurvey& survey = {});
  static std::unique_ptr<Container> create(const Environment& environment, ContainerKind kind, const std::string& path,
                                           const ContainerFormat& format = {});
  /// `pattern` is a path that ends in "XXXXXX".
  static std::unique_ptr<Container> createTemporary(const Environment& environment, std::string pattern);

  const std::string& path() const { return file_->path(); }
  /// Where it lies now. Empty once it has been deleted.
  std::string presentPath() const { return file_->presentPath(); }
  const CSuperPage& superPage() const { return superPage_; }
  /// Where a journal was put that doesn't fit the file; empty if there was none.
  const std::string& strayJournal() const { return file_->strayJournal(); }
  /// Whether the file may have been copied while it was being changed. Then its pages come from different moments.
  bool mayBeTorn() const { return isTornCopy_ || file_->mayLackPages() || !strayJournal().empty(); }
  ContainerKind kind() const { return superPage_.kind(); }
  uint16_t version() const { return superPage_.version(); }
  std::endian byteOrder() const { return superPage_.byteOrder(); }
  bool isReadOnly() const { return closed_ || !file_->isWritable(); }
  /// False until repair(), when the page maps are damaged.
  bool takesNewPages() const { return mapsSound_; }
  bool isDamaged() const;
  uint64_t fileSize() const { return file_->size(); }
  uint64_t freeBytes() const;
  /// How much more its logical files can take in before the container has reached the limit of its format.
  uint64_t roomToGrow() const;
  uint64_t freeBytesOnVolume() const;
  /// What is left of those when the changes so far have been committed, at a guess; negative when they may not fit.
  int64_t spareBytesOnVolume();
  int32_t fileCount() const;
  CGlobalCache& globalCache() const { return cache_.global(); }
  size_t cachedBytes() const { return cache_.global().bytesInUse(this); }

  int32_t createFile();
  /// Creates the logical file with just that number, which must be vacant.
  void createFileAt(int32_t file);
  /// Makes the file grow until so many pages are free, for logical files that must not lack room later.
  void claimFreePages(int32_t pages);
  void deleteFile(int32_t file);
  /// CPageMaps::kVacant when there is no such file.
  int32_t pagesOf(int32_t file) const;
  void resizeFile(int32_t file, int32_t pages);
  /// Any access but reading needs a Change.
  PinnedBlock pin(int32_t file, uint32_t block, Access access, BlockCheck check = nullptr);

  /// What a structure does with changes that it keeps in memory. Both run under the change lock, and answer whether
  /// work is left. When they throw, they are called again.
  struct DeferredWork {
    std::function<bool()> save;  ///< Before each commit: puts them where a crash leaves them to the next opening.
    std::function<bool()> doSome;
    std::function<bool()> takesLong;  ///< It is left to the next opening when the container closes.
  };
  /// For a structure that keeps changes of a logical file in memory. All work is done before the closing unless it
  /// takes long. It goes with its file.
  void defer(int32_t file, DeferredWork work);
  /// Does the file's work now. If that fails, the uncommitted changes are given up.
  void withdrawDeferred(int32_t file);
  /// Does a small part of the deferred work. Whether more is left.
  bool doSomeDeferred();
  bool hasDeferred();

  /// Whether anything but the mark for repair may have been changed since the opening.
  bool hasChanges() const { return file_->hasJournal() || cache_.changedBlocks() > 0; }
  /// Makes every change so far durable, and ends a checkpoint that has become due.
  void commit();

  // The same in steps, for callers that let others go on with changes in between.
  /// Commits. It calls `gathered` when it knows what to save, and from then on others may change the container. True
  /// when a checkpoint is due: copyAhead() makes it, perhaps not before another commit.
  bool commitStep(const std::function<void()>& gathered, Checkpoint checkpoint = Checkpoint::kWhenDue);
  /// Makes a portion of the checkpoint. Whether it can go on.
  bool copyAhead(Checkpoint checkpoint = Checkpoint::kWhenDue);
  /// Whether there is nothing for a checkpoint to do, so that others may copy the file.
  bool isCompleteAlone() const { return isReadOnly() || file_->isCompleteAlone(); }
  bool isCheckpointOverdue() const { return file_->isCheckpointOverdue(); }
  /// Gives up the uncommitted changes and refuses new ones: for a step that was broken off half way.
  void abandon() { file_->abandon(); }
  bool isAbandoned() const { return file_->isAbandoned(); }
  /// Whether a change was broken off, though nobody wanted it, and the file has what was committed before.
  bool isBrokenOff() const { return !closed_ && !rolledBack_ && file_->isBrokenOff(); }
  /// Whether a change has shown that another program has overwritten the open file.
  bool isOverwritten() const { return !closed_ && file_->isOverwritten(); }
  /// Whether another program is known to have deleted, replaced or overwritten the open file, so that no commit can
  /// succeed. It does not wait for one that is under way.
  bool isTakenAway();
  /// Throws if that has happened to what was committed since the opening.
  void requireKept() {
    const std::scoped_lock whileNobodyCopies(commitLock_);
    file_->requireKept();
  }
  /// The same, for a step whose failure has been reported: close() then succeeds, and leaves the last committed state.
  void rollBack();
  /// To be called before the structures go that have deferred work. Commits, and then does the work that doesn't take
  /// long, as far as the volume has room for it; what is left is done after the next opening.
  void prepareClosing();
  /// Commits and closes. Every later use fails. A container that is destroyed unclosed is left as by a crash.
  void close();

  void markNeedsRepair(bool needed);
  void repair();
  /// The second copy of the table definitions and the settings; empty when there is none that can be read.
  SafetyCopy savedCopy();
  /// Commits, and then moves the pages in portions that fit the free space of the volume. Each is committed.
  void compact();
  /// Commits what a long change has done so far. Error 2017 when the volume may lack room for `nextBytes` more.
  void commitPortion(uint64_t nextBytes);
  /// Replaces `target` by a complete copy; false when stopped. Others may go on with changes: the copy gets the state
  /// at its end, and they wait only while it takes in the last of them. The copy of a damaged container is marked for
  /// repair, and never replaces a file. Nothing is written to the container's own disk, which may be full.
  bool backup(const std::string& target, const BackupProgress& progress, bool damaged = false,
              const BetweenChanges& betweenChanges = {});
  /// Byte by byte, in whatever state it is. Read as the holder of the lock, since some drives keep out all others.
  void copyFileTo(const std::string& target);

 private:
  Container(const Environment& environment, ContainerKind kind, std::unique_ptr<JournaledFile> file);
  void requireSoundMaps() const;
  void readHeader(const PageSurvey& survey);
  bool onlyLooks() const;
  bool neverCommits() const;
  void saveDeferred();
  void finishDeferred();
  template <typename Step>
  void asFarAsThereIsRoom(Step step);
  void saveAndFinish();
  bool beginCommit(bool beforeCheckpoint);
  bool isWanted(Checkpoint checkpoint) const;
  uint64_t offsetOf(CFileCache::Address address) const;
  void loadBlock(uint64_t key, MutableBytes bytes) override;
  void saveBlock(uint64_t key, Bytes bytes) override;
  bool saveDeferredIfPossible();
  bool prepareBackup(const std::string& target, bool damaged);
  bool copyPagesTo(File& target, const BackupProgress& progress);
  bool copyBlocksTo(File& target, const std::vector<uint32_t>& blocks, const BackupProgress& progress);
  void completeBackup(File& target, bool damaged);

  FileSystem& fileSystem_;
  const bool writesSafetyCopy_;
  const std::unique_ptr<JournaledFile> file_;
  std::recursive_mutex changeLock_;
  std::mutex commitLock_;  ///< Held while a commit or a checkpoint writes and syncs, which needs no change lock.
  bool isCheckpointPrepared_ = false;         ///< By a commit; guarded by that lock.
  std::map<int32_t, DeferredWork> deferred_;  ///< By logical file; guarded by the change lock.
  mutable std::shared_mutex mapsLock_;
  CSuperPage superPage_;
  std::atomic<bool> mapsSound_ = true;
  bool isTornCopy_ = false;
  std::atomic<bool> closed_ = false;
  std::atomic<bool> rolledBack_ = false;
  CFileCache cache_;  ///< Last, so that no block is evicted into a container that is half gone.
};

}  // namespace storage
