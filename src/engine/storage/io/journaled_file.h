// A file whose changes become visible to the next opener all at once, at commit(), whatever crashes in between.
// Safe to call from any thread; reads run side by side. Only the steps of a commit and a checkpoint take their turns:
// their caller sees to it that one thread at a time is in them.
#pragma once

#include <atomic>
#include <shared_mutex>
#include <unordered_set>

#include "engine/storage/io/journal.h"
#include "engine/storage/io/storage_error.h"

namespace storage {

class JournaledFile {
 public:
  /// Opens or creates the file and, where a crash left a journal, brings it to its last committed state. A journal that
  /// came here together with the file may be that of a session on another computer: it is only read until foldIn().
  JournaledFile(FileSystem& system, const std::string& path, OpenMode mode);
  /// A file without a journal, such as scratch storage: commit() does nothing.
  JournaledFile(FileSystem& system, std::unique_ptr<File> file, std::string path);

  static std::string journalPath(const std::string& path) { return path + "-journal"; }

  /// Where it was opened.
  const std::string& path() const { return path_; }
  /// Where it lies now. Empty once it has been deleted.
  std::string presentPath() const;
  uint64_t freeBytesOnVolume() const;
  bool isWritable() const { return writable_; }
  /// To be called before the first change: a journal that doesn't fit the file gets another name. Not before it is
  /// known that the file is a container, since other programs have such files too.
  void setJournalAside();
  /// The same where a new file is about to get this path, whose former owner may have been renamed.
  static void setJournalAside(FileSystem& system, const std::string& path);
  /// Gives a complete draft the path, which `replaced` has kept locked if there was a file. After a failure, the draft
  /// is to be kept if nothing has the path any more.
  static void putInPlace(FileSystem& system, const std::string& draft, const std::string& path,
                         std::unique_ptr<JournaledFile> replaced);
  /// That name; empty if there was no such journal. Else the file may be a copy that was made while the original was
  /// being changed.
  const std::string& strayJournal() const { return strayJournal_; }
  /// Whether the file fitted its journal, but was copied after it, while the original was being changed.
  bool endsLaterThanJournal() const { return endsLaterThanJournal_; }
  /// Whether the file may have been copied before its journal, and before new pages were written that this counts on.
  bool mayLackPages() const { return mayLackPages_; }
  /// Whether a journal is waiting that came here with the file.
  bool hasJournalToFoldIn() const;
  /// Brings the file to the state that it shows. The first change does so too. Whether either has since the last call.
  bool foldIn();
  uint64_t size() const;

  void read(uint64_t offset, MutableBytes bytes) const;
  /// Whole blocks only, inside the file.
  void write(uint64_t offset, Bytes bytes);
  /// New space reads as zeros.
  void resize(uint64_t size);

  /// For a copy that is made while others write: whether to note which blocks they change.
  void noteChanges(bool wanted);
  /// The blocks that were changed since the last call, in their order.
  std::vector<uint32_t> takeNoted();

  /// Whether anything was changed since the last opening.
  bool hasJournal() const;
  /// The first step of a commit, which takes in everything written so far: what is written from here on belongs to the
  /// next one. False when there is nothing to commit.
  bool beginCommit();
  /// The second step, during which others may write. All is durable when it returns. A commit may be tried again from
  /// the start after a failure, unless isAbandoned() says that nobody knows any more what the disk has.
  void finishCommit();

  /// Whether the journal has become so long, or the file so much shorter, that a checkpoint should follow.
  bool isCheckpointDue() const;
  /// Whether the journal has gone on growing since then, so that the checkpoint cannot wait.
  bool isCheckpointOverdue() const;
  /// Whether the file has everything that was committed. Else a copy of it alone lacks what is in the journal.
  bool isCompleteAlone() const;
  /// Copies a portion of what has been committed into the file. Others may write meanwhile. Whether more is left. The
  /// StateMark must have been renewed since the last portion of the checkpoint before.
  bool copyAhead();
  /// After that, starts the journal anew. The first block must have been changed since it was last. False when a long
  /// transaction is under way, which would have to move.
  bool endCheckpoint();
  /// Whether that has failed, and must succeed before the next commit.
  bool mustEndCheckpoint() const { return mustEndCheckpoint_ && !isAbandoned(); }
  /// Refuses every later change, so that the next opener finds the last committed state.
  void abandon() { worsen(State::kAbandoned); }
  bool isAbandoned() const { return state_ != State::kSound; }
  /// Whether that is all that is wrong, so that the next opener can go on from there.
  bool isBrokenOff() const { return state_ == State::kAbandoned || state_ == State::kSyncFailed; }
  /// Whether a change has shown that another program has overwritten the file. `isTakenAway` looks itself.
  bool isOverwritten() const { return state_ == State::kOverwritten; }
  /// Throws where no change can be saved any more.
  void requireChangeable() const;
  /// Whether another program has deleted, replaced or overwritten the open file, or another computer changes it too.
  /// Then nothing is written into it.
  bool isTakenAway() const;
  /// Throws if that has happened to changes of this session that were committed.
  void requireKept();
  /// Leaves the file complete by itself, in its last committed state, and removes the journal. Where that fails the
  /// journal stays, as after a crash.
  void close();

 private:
  /// It only gets worse.
  enum class State {
    kSound,
    kAbandoned,    ///< A step of a change was broken off.
    kSyncFailed,   ///< Nobody knows what has reached the disk.
    kOverwritten,  ///< By another program or computer. The journal no longer belongs to what the file holds.
  };
  /// What the next commit takes in.
  struct Changes {
    bool any = false;
    bool inPlace = false;  ///< Some went into the file itself, which must be synced before the journal says so.
  };

  void recover();
  void endJournal(std::unique_ptr<Journal> journal, const std::string& path);
  void foldInFound();
  bool followFile();
  bool isOwn(File& file) const;
  std::optional<Fault> lossOfFile() const;
  bool isChangedElsewhere() const;
  void requireOwnContent();
  void requireNotOverwritten(bool thoroughly);
  uint64_t checkpointLength() const;
  void worsen(State state);
  std::vector<Journal::Place> placesToCopy(uint64_t end) const;
  void prepareChange();
  void writeBlock(uint32_t block, Bytes bytes);
  template <typename Step>
  void abandonOnFailure(Step step);

  FileSystem& system_;
  const std::string path_;
  /// Who changes anything holds the first all the time, and the second only while readers must not look.
  mutable std::mutex writeLock_;
  mutable std::shared_mutex lock_;
  std::unique_ptr<File> file_;
  std::unique_ptr<Journal> journal_;
  /// What the file is read through until it has a journal of its own: that of a read-only file, or of one that may be
  /// in use on another computer.
  std::unique_ptr<Journal> found_;
  std::string foundPath_;
  bool hasFoldedIn_ = false;
  std::string journalPath_;  ///< Empty for a file without one.
  /// The identity of one that a failing disk has left there half begun.
  uint64_t begunJournal_ = 0;
  bool hasStrayJournal_ = false;
  bool endsLaterThanJournal_ = false;
  bool mayLackPages_ = false;
  std::string strayJournal_;
  const bool writable_;
  uint64_t size_ = 0;
  uint64_t sizeOnDisk_ = 0;
  /// No committed state reaches beyond this, so blocks from here on need no journal.
  uint64_t protectedSize_ = 0;
  Changes changes_;
  std::optional<Changes> unfinishedCommit_;  ///< From its first step until the second has succeeded.
  bool mustWriteAgain_ = false;              ///< What that has put into the journal.
  bool mustEndCheckpoint_ = false;
  uint64_t copiedLength_ = 0;                          ///< Of the journal, by copyAhead().
  bool hasBegunCheckpoint_ = false;                    ///< Some of its portions are copied, and more are left.
  uint32_t fingerprint_ = 0;                           ///< Of the file on disk, which only copyAhead() changes.
  std::optional<std::unordered_set<uint32_t>> noted_;  ///< While somebody wants to know which blocks are changed.
  std::atomic<State> state_ = State::kSound;
  std::atomic<bool> isCopying_ = false;  ///< Then the fingerprint may be that of a moment ago.
};

}  // namespace storage
