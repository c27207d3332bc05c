// Packs under their names, in a record file at a fixed place of the container and all of them in memory.
//
// Safe to call from any thread. A reader gets a snapshot and never waits for the disk. Names are compared with case
// and kept in order. Asking for a name that is not there, or adding one that is, counts as damage (error 8003).
#pragma once

#include <map>
#include <shared_mutex>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "engine/storage/records/record_file.h"

class CNamedRecords {
 public:
  using Snapshot = std::shared_ptr<const Pack>;
  /// Hears of each change before anything is stored, with no pack for a removal, and may refuse it. For the mirroring
  /// of a catalog.
  using Observer = std::function<bool(const CXString& name, PackView record)>;

  CNamedRecords(ILogicalFileMgr* container, int32_t logicalFile) : container_(container), logicalFile_(logicalFile) {}

  /// Forgets the records that it had.
  bool create();
  /// Loads what can be read, and sets `*damaged` (never clearing it) when that is not everything.
  bool open(bool* damaged);
  /// Records that were loaded earlier come back even if the file has lost them.
  bool repair();
  /// Adds those records of an older state of the file, given by its bytes, whose names are missing. `adapt` may change
  /// such a record, or answer none to leave it out.
  bool restoreMissing(storage::Bytes olderFile,
                      const std::function<Pack(const CXString& name, PackView record)>& adapt);
  bool isLoaded() const { return loaded_; }
  /// Not while other threads use the store.
  void setObserver(Observer observer) { observer_ = std::move(observer); }
  uint64_t generation() const { return generation_; }

  bool hasRecord(const CXString& name) const;
  std::vector<CXString> names() const;
  std::vector<std::pair<CXString, Snapshot>> snapshots() const;
  /// Null on failure.
  Snapshot getRecord(const CXString& name) const;
  bool addRecord(const CXString& name, PackView record);
  bool updateRecord(const CXString& name, PackView record);
  bool removeRecord(const CXString& name);
  /// Keeps other writers out, for a change that reads first. It nests.
  [[nodiscard]] std::unique_lock<std::recursive_mutex> lockForChange() { return std::unique_lock(changeLock_); }

 private:
  struct Entry {
    int32_t recordID = 0;
    Snapshot record;
  };

  /// `strays` takes the records that have no name of their own, and so make every opening find damage.
  bool loadNames(bool* damaged, std::vector<int32_t>* strays = nullptr);
  std::optional<Entry> find(const CXString& name) const;
  bool store(const CXString& name, PackView record, bool isNew);
  bool reportDamage() const;

  const CInterfacePtr<ILogicalFileMgr> container_;
  const int32_t logicalFile_;
  CInterfacePtr<CRecordFile> file_;
  Observer observer_;
  std::recursive_mutex changeLock_;
  mutable std::shared_mutex entriesLock_;
  std::map<CXString, Entry> entries_;
  std::atomic<bool> loaded_ = false;
  std::atomic<uint64_t> generation_ = 0;
};
