#include "engine/storage/abstract_file.h"

#include "base/error/error.h"

using namespace storage;

namespace {

/// After these a structure may be half changed, which must never reach the disk.
bool breaksOffChange(Fault fault) {
  return fault == Fault::kReadFailed || fault == Fault::kWriteFailed || fault == Fault::kOutOfMemory;
}

}  // namespace

CAbstractFile::~CAbstractFile() {
  if (!temporary_ || !file_) return;
  const ErrorSilencer containerMayBeClosed;
  owner_->deleteLogicalFile(file_->number());
}

const LogicalFile& CAbstractFile::file() const {
  require(file_.has_value(), Fault::kNoLogicalFile);
  return *file_;
}

void CAbstractFile::requireUsable() const {
  require(file_.has_value(), Fault::kNoLogicalFile);
  require(!unusable_, Fault::kUnusable);
}

HRESULT CAbstractFile::openFile(ILogicalFileMgr* container, int32_t number) {
  return guarded([&] {
    require(container && number > 0, Fault::kBadArgument);
    owner_ = &container->physicalFile();
    require(owner_->container().pagesOf(number) != CPageMaps::kVacant, Fault::kBadArgument);
    file_.emplace(owner_->container(), number);
    unusable_ = true;
    try {
      onOpen();
      unusable_ = false;
    } catch (const StorageError& error) {
      if (error.fault() != Fault::kDamaged) throw;
      owner_->handleDamage();
    }
  });
}

HRESULT CAbstractFile::createFile(ILogicalFileMgr* container, int32_t* number, bool fixedNumber) {
  return guarded([&] {
    require(container && number, Fault::kBadArgument);
    owner_ = &container->physicalFile();
    Container& pages = owner_->container();
    const Container::Change change(pages);
    if (fixedNumber) pages.createFileAt(*number);
    file_.emplace(pages, fixedNumber ? *number : pages.createFile());
    if (FAILED(emptyFile())) {
      const ErrorSilencer firstErrorCounts;
      deleteOwnFile();
      throw StorageError(Fault::kAlreadyReported);
    }
    *number = file_->number();
  });
}

HRESULT CAbstractFile::emptyFile() {
  return replacing([&] {
    file_->setPages(1);
    onEmpty();
    onOpen();
  });
}

HRESULT CAbstractFile::deleteOwnFile() {
  if (!file_) return report(StorageError(Fault::kInconsistent));
  return replacing([&] {
    onDelete();
    file_->container().deleteFile(file_->number());
    file_.reset();
  });
}

void CAbstractFile::fallBehind() {
  file_->container().defer(file_->number(),
                           {
                               [this] { return saveDeferred(); },
                               [this] { return workForContainer([this] { return doSomeDeferred(); }); },
                               [this] { return workForContainer([this] { return deferredTakesLong(); }); },
                           });
  behind_ = everDeferred_ = true;
}

// Where nothing may be changed, positions are read as they are, without those changes.
void CAbstractFile::resumeDeferring() {
  const Container& container = file_->container();
  if (container.isReadOnly() || !container.takesNewPages()) return;
  fallBehind();
  owner_->workWhenQuiet();
}

bool CAbstractFile::doSomeDeferred() {
  if (behind_) behind_ = onDoSomeDeferred();
  return behind_;
}

bool CAbstractFile::saveDeferred() {
  if (workForContainer([this] { return doesDeferredBeforeCommit(); })) {
    try {
      while (workForContainer([this] { return doSomeDeferred(); })) {
      }
    } catch (const StorageError& error) {
      if (!isLackOfRoom(error.fault())) throw;  // there may still be room to save it for later
    }
  }
  return workForContainer([this] { return behind_ = onSaveDeferred(); });
}

// Damage must not keep the rest of the container from being committed. It is only marked here: listeners are not
// to be called from within a commit, and the next use of the object reports it.
bool CAbstractFile::workForContainer(const std::function<bool()>& work) {
  const std::scoped_lock guard(lock_);
  try {
    return !unusable_ && work();
  } catch (const StorageError& error) {
    if (breaksOffChange(error.fault())) file_->container().abandon();
    if (error.fault() != Fault::kDamaged) throw;
    unusable_ = true;
    file_->container().markNeedsRepair(true);
    return false;
  } catch (const std::bad_alloc&) {
    file_->container().abandon();
    throw;
  }
}

void CAbstractFile::finishDeferring() {
  if (everDeferred_ && file_) file_->container().withdrawDeferred(file_->number());
}

HRESULT CAbstractFile::handleFailure(const StorageError& error, bool isChange) {
  const Fault fault = error.fault();
  if (isChange && owner_ && breaksOffChange(fault)) owner_->container().abandon();
  if (fault != Fault::kDamaged) return report(error);

  if (isChange || isSpoiledByDamage()) unusable_ = true;
  bool marked = false;
  owner_->getMarkFlag(&marked);
  report(StorageError(marked ? Fault::kDamaged : damageError_, {}, error.where()));
  owner_->handleDamage();
  return E_FAIL;
}
