#include "operations/selection/source_removal.h"

#include <set>

#include "operations/catalogs/catalog_helpers.h"

namespace {

/// The first file is the asset itself, without which the others mean nothing. Some stores cannot take an asset out of
/// the file that holds it, which then keeps it as well.
bool remove(const std::vector<CopiedFile>& files) {
  if (!areSettled(files)) return false;
  for (const CopiedFile& file : files) {
    if (&file != &files.front()) {
      discardAsset(file.source);
    } else if (const HRESULT result = file.hasGone() ? S_OK : file.source->Delete();
               FAILED(result) && result != E_NOTIMPL) {
      return false;
    }
  }
  return true;
}

}  // namespace

void SourceRemoval::add(ICatalog* catalog, std::vector<CopiedFile> files, std::function<void()> stays) {
  if (waiting_.empty()) since_ = std::chrono::steady_clock::now();
  waiting_.push_back({catalog, std::move(files), std::move(stays)});
}

bool SourceRemoval::deleteDue() {
  constexpr std::chrono::seconds kInterval{1};
  return !isWaiting() || std::chrono::steady_clock::now() - since_ < kInterval || deleteAll();
}

bool SourceRemoval::deleteAll() {
  // What a source leaves behind when it stays may have to be deleted too, after one more commit.
  while (isWaiting()) {
    std::set<ICatalog*> saved;
    for (const Entry& entry : waiting_) {
      if (!saved.insert(entry.catalog).second || duSaveToDisk(entry.catalog)) continue;
      since_ = std::chrono::steady_clock::now();
      return false;
    }
    for (const Entry& entry : std::exchange(waiting_, {})) {
      if (!remove(entry.files) && entry.stays) entry.stays();
    }
  }
  return true;
}
