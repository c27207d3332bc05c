// The base of every object that is kept in a logical file: its life, its lock, and what happens after damage.
//
// A derived class wraps its work in `reading` or `changing`, which take the right locks and turn a StorageError into
// the thread's error state. Work that holds the lock for reading must not call into another file object.
#pragma once

#include <optional>
#include <shared_mutex>

#include "engine/storage/container/logical_file.h"
#include "engine/storage/fair_shared_mutex.h"
#include "engine/storage/io/guarded.h"
#include "engine/storage/physical_file.h"

class CAbstractFile {
 public:
  /// The logical file goes with the object.
  void markTemporary() { temporary_ = true; }

 protected:
  /// `damageError` is what the first damage in a container is reported as; all later damage gives 8003.
  explicit CAbstractFile(storage::Fault damageError = storage::Fault::kIndexDamaged) : damageError_(damageError) {}
  virtual ~CAbstractFile();

  /// The hooks run under the locks of `changing`, but for `onOpen` in a read-only container. They throw on failure.
  virtual void onEmpty() = 0;
  virtual void onOpen() = 0;
  /// Deletes further logical files that belong to the object.
  virtual void onDelete() {}
  /// Writes some of what `deferring` work has left in memory, and answers whether that was not all. After a failure it
  /// is called again.
  virtual bool onDoSomeDeferred() { return false; }
  /// Whether to do all of that before a commit, rather than save it for later. Others may read in between.
  virtual bool doesDeferredBeforeCommit() const { return false; }
  /// Saves what `deferring` work has left in memory, for onOpen() to take up again after a crash, or catches up.
  /// Answers whether anything is left in memory.
  virtual bool onSaveDeferred() { return false; }
  /// Whether it would take long to do all of that.
  virtual bool deferredTakesLong() const { return false; }
  /// Whether the object is of no more use after damage was found in it.
  virtual bool isSpoiledByDamage() const { return true; }

  /// A damaged file opens, as unusable, so that it can be emptied or repaired.
  HRESULT openFile(ILogicalFileMgr* container, int32_t number);
  /// A `*number` above 0 with `fixedNumber` set asks for just that logical file.
  HRESULT createFile(ILogicalFileMgr* container, int32_t* number, bool fixedNumber = false);
  HRESULT emptyFile();
  HRESULT deleteOwnFile();

  const storage::LogicalFile& file() const;
  CPhysicalFile* owner() const { return owner_; }
  bool isUnusable() const { return unusable_; }

  template <typename Work>
  HRESULT reading(Work&& work) {
    if (behind_ && FAILED(changing([] {}))) return E_FAIL;
    return readingBehind(work);
  }

  /// For work that also looks at what `deferring` work has left in memory. It does not wait for a commit.
  template <typename Work>
  HRESULT readingBehind(Work&& work) {
    return attempt(false, [&] {
      const std::shared_lock guard(lock_);
      requireUsable();
      work();
    });
  }

  template <typename Work>
  HRESULT changing(Work&& work) {
    return replacing([&] {
      requireUsable();
      while (doSomeDeferred()) {
      }
      work();
    });
  }

  /// For a change that stays in memory until the next reading or changing, or until there is time. A class that uses
  /// this calls `finishDeferring` in its destructor.
  template <typename Work>
  HRESULT deferring(Work&& work) {
    return replacing([&] {
      requireUsable();
      fallBehind();
      work();
    });
  }
  /// For onOpen(), when it has taken up such changes.
  void resumeDeferring();
  void finishDeferring();

  /// For work that makes the content anew, and with that makes an unusable object usable.
  template <typename Work>
  HRESULT replacing(Work&& work) {
    return attempt(true, [&] {
      const storage::Container::Change change(file().container());
      const std::scoped_lock guard(lock_);
      work();
      unusable_ = false;
    });
  }

 private:
  template <typename Work>
  HRESULT attempt(bool isChange, Work&& work) {
    try {
      work();
      return S_OK;
    } catch (const storage::StorageError& error) {
      return handleFailure(error, isChange);
    } catch (const std::bad_alloc&) {
      return handleFailure(storage::StorageError(storage::Fault::kOutOfMemory), isChange);
    }
  }
  HRESULT handleFailure(const storage::StorageError& error, bool isChange);
  void requireUsable() const;
  void fallBehind();
  bool doSomeDeferred();
  bool saveDeferred();
  bool workForContainer(const std::function<bool()>& work);

  const storage::Fault damageError_;
  CInterfacePtr<CPhysicalFile> owner_;
  std::optional<storage::LogicalFile> file_;
  storage::FairSharedMutex lock_;
  std::atomic<bool> unusable_ = false;
  std::atomic<bool> behind_ = false;
  bool everDeferred_ = false;
  bool temporary_ = false;
};
