/*
 * Builds a catalog under a temporary name in the folder of its target, and swaps it in at the end.
 * Either `create` or `reserveTarget` comes first; the latter also opens the existing target and
 * holds it in `replaced_` until `replaceTarget` hands it over. `created_` tells the destructor
 * whether a draft is left to delete.
 */
#include "engine/catalog/draft_file.h"

#include "engine/storage/io/guarded.h"
#include "platform/system/file_system.h"

using namespace storage;

// `target_` must be declared before `path_`, which is computed from it: /a/Test.kcf gives
// /a/.incomplete-Test.kcf.
DraftFile::DraftFile(const std::string& target)
    : target_(platform::realPath(target).value_or(target)),
      path_(platform::joinPath(platform::parentPath(target_),
                               ".incomplete-" + std::string(platform::fileName(target_)))) {}

DraftFile::~DraftFile() {
  if (!created_) return;
  platform::removeFile(path_);
  platform::removeFile(JournaledFile::journalPath(path_));
}

bool DraftFile::create() {
  created_ = SUCCEEDED(guarded([&] {
    try {
      posixFileSystem().createLike(path_, target_);
    } catch (const StorageError& error) {
      // Users know nothing of drafts.
      throw StorageError(error.fault(), target_, error.where());
    }
  }));
  return created_;
}

bool DraftFile::reserveTarget() {
  return SUCCEEDED(guarded([&] {
           if (platform::isMissing(target_, platform::Links::kKeep)) return;
           // Opening it takes its lock, and folds in a journal that must not outlive it.
           replaced_ = std::make_unique<JournaledFile>(posixFileSystem(), target_, OpenMode::kExisting);
           if (!replaced_->isWritable()) throw StorageError(Fault::kReadOnly, target_);
           replaced_->foldIn();
           replaced_->setJournalAside();
         })) &&
         create();
}

bool DraftFile::replaceTarget() {
  return SUCCEEDED(guarded([&] {
    const bool appearedMeanwhile = !replaced_ && !platform::isMissing(target_, platform::Links::kKeep);
    if (appearedMeanwhile) throw StorageError(Fault::kFileInUse, target_);
    const bool isReplacing = replaced_ != nullptr;
    try {
      JournaledFile::putInPlace(posixFileSystem(), path_, target_, std::move(replaced_));
    } catch (const StorageError&) {
      // When a failed replacement has left no file at the target, the draft may be the last whole
      // copy, so the destructor must not delete it.
      created_ = !isReplacing || posixFileSystem().exists(target_);
      throw;
    }
    created_ = false;
  }));
}
