// A file whose changes become visible to the next opener all at once, at commit(), whatever crashes in between.
// Safe to call from any thread; reads run side by side.
#pragma once

#include <atomic>
#include <shared_mutex>

#include "engine/storage/io/journal.h"

namespace storage {

class JournaledFile {
 public:
  /// Opens or creates the file and, where a crash left a journal, brings it to its last committed state.
  JournaledFile(FileSystem& system, const std::string& path, OpenMode mode);
  /// A file without a journal, such as scratch storage: commit() does nothing.
  JournaledFile(FileSystem& system, std::unique_ptr<File> file, std::string path);

  static std::string journalPath(const std::string& path) { return path + "-journal"; }

  const std::string& path() const { return path_; }
  bool isWritable() const { return writable_; }
  /// To be called before the first change: a journal that doesn't fit the file gets another name. Not before it is
  /// known that the file is a container, since other programs have such files too.
  void setJournalAside();
  /// That name; empty if there was no such journal. Else the file may be a copy that was made while the original was
  /// being changed.
  const std::string& strayJournal() const { return strayJournal_; }
  uint64_t size() const;

  void read(uint64_t offset, MutableBytes bytes) const;
  /// Whole blocks only, inside the file.
  void write(uint64_t offset, Bytes bytes);
  /// New space reads as zeros.
  void resize(uint64_t size);

  /// Whether anything was changed since the last opening.
  bool hasJournal() const;
  /// Whether the next commit, with what has been written so far, will be followed by a checkpoint.
  bool isCheckpointDue() const;
  /// Durable when it returns. It may be tried again after a failed write, but not after a failed sync.
  void commit();
  /// Refuses every later change, so that the next opener finds the last committed state.
  void abandon() { abandoned_ = true; }
  bool isAbandoned() const { return abandoned_; }
  /// Leaves the file complete by itself, in its last committed state, and removes the journal. Where that fails the
  /// journal stays, as after a crash.
  void close();

 private:
  void recover();
  void requireChangeable() const;
  void prepareChange();
  void writeBlock(uint32_t block, Bytes bytes);
  void checkpoint();
  template <typename Step>
  void abandonOnFailure(Step step);

  FileSystem& system_;
  const std::string path_;
  mutable std::shared_mutex lock_;
  std::unique_ptr<File> file_;
  std::unique_ptr<Journal> journal_;
  std::string journalPath_;  ///< Empty for a file without one.
  bool hasStrayJournal_ = false;
  std::string strayJournal_;
  const bool writable_;
  uint64_t size_ = 0;
  uint64_t sizeOnDisk_ = 0;
  /// No committed state reaches beyond this, so blocks from here on need no journal.
  uint64_t protectedSize_ = 0;
  bool changed_ = false;
  bool wroteInPlace_ = false;
  std::atomic<bool> abandoned_ = false;
  bool syncFailed_ = false;
};

}  // namespace storage
