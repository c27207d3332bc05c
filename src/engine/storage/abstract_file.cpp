#include "engine/storage/abstract_file.h"

#include "base/error/error.h"

using namespace storage;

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

HRESULT CAbstractFile::handleFailure(const StorageError& error, bool isChange) {
  const Fault fault = error.fault();
  if (isChange && owner_ &&
      (fault == Fault::kReadFailed || fault == Fault::kWriteFailed || fault == Fault::kOutOfMemory)) {
    owner_->container().abandon();  // the structure may be half changed, which must never reach the disk
  }
  if (fault != Fault::kDamaged) return report(error);

  if (isChange || isSpoiledByDamage()) unusable_ = true;
  bool marked = false;
  owner_->getMarkFlag(&marked);
  report(StorageError(marked ? Fault::kDamaged : damageError_, {}, error.where()));
  owner_->handleDamage();
  return E_FAIL;
}
