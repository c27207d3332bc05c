/*
 * Holds the options of one folder in memory and brings changes back to its files. Loading fills
 * `stored_` from the disk and `options_` from a copy with the gaps filled; `replace` swaps
 * `options_` and marks it dirty. Saving compares the two kind by kind and repeats the difference,
 * under a lock file, on what the file holds by then. `stored_` moves on only for a kind whose file
 * is up to date, so a failed save can be repeated.
 */
#include "access/options/option_folder.h"

#include <algorithm>

#include "access/access_error.h"
#include "access/options/caller.h"
#include "access/options/option_files.h"
#include "access/options/option_kinds.h"
#include "access/options/set_list.h"
#include "base/file/file_error.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"

namespace options {
namespace {

using platform::FileAccess;
using platform::FileCreation;

enum class OptionsError : int32_t { kTooLarge = 3108 };

/// All are kept in memory, and whole ones are copied for each change.
constexpr size_t kMostBytes = 16 << 20;

constexpr char kRecentValuesStem[] = "LRU";
/// Leaves room for the packs around the options, or one user's value could make them unreadable for all.
constexpr int kDeepestNesting = kMaxPackDepth / 2;

constexpr char kLockFile[] = ".lock";

/// What a file is to hold, for which this process has made `after` of `before`. Sets that another program has changed
/// meanwhile stay as they are.
Pack withOwnChanges(PackView present, PackView before, PackView after, const Kind* kind) {
  // Without a list on the disk or a known kind, nothing can be merged set by set, and `after` goes
  // in whole; so it is for a missing file and for the recent values. Otherwise, if this process
  // added C to a file with A, and it holds A and B by now, the result has A, B and C.
  if (!present.isList() || !kind || std::ranges::equal(present.bytes(), before.bytes())) return Pack::copyOf(after);
  const auto setsOf = [&](PackView list) {
    Pack options = Pack::record();
    if (list) options.putPack(kind->code, list);
    return SetList(options, *kind);
  };
  SetList sets = setsOf(present);
  sets.repeatChanges(setsOf(before), setsOf(after));
  Pack options = Pack::record();
  return sets.storeIn(options) ? Pack::copyOf(options.view()[kind->code]) : Pack();
}

// With `levels` at 1, a record of numbers passes, but a record with a list of numbers doesn't. At
// 0, a container passes only if it is empty.
bool nestsAtMost(PackView pack, int levels) {
  if (!pack_type::isContainer(pack.type())) return true;
  for (const PackItem& item : pack) {
    if (levels == 0 || !nestsAtMost(item.value, levels - 1)) return false;
  }
  return true;
}

}  // namespace

OptionFolder::OptionFolder(std::string path, CXString userKey, CXString userName)
    : path_(std::move(path)), userKey_(std::move(userKey)), userName_(std::move(userName)) {}

bool OptionFolder::load() {
  stored_ = loadFolder(path_, FileOrigin::kOwn);
  const auto recent = isShared() ? Pack() : loadKind(path_, kRecentValuesStem, FileOrigin::kOwn);
  if (!stored_ || !recent || (*recent && !stored_.putPack(option_key::kRecentValues, *recent))) return false;

  Pack options = Pack::copyOf(stored_);
  for (const Kind& kind : kKinds) {
    // `stored_` goes without these empty lists, so that `saveItem` can still tell a kind without a
    // file from an empty one.
    if (!options.view().has(kind.code) && !options.putPack(kind.code, Pack::list())) return false;
  }
  return startWith(std::move(options));
}

bool OptionFolder::hasRoomFor(const Caller& caller, PackView options) const {
  const bool isLimited = isShared() ? caller.isRestricted() : caller.isRemote();
  const size_t size = options.bytes().size();
  // Where 20 MB are held already, 19 MB pass and 21 MB don't; with less than `kMostBytes` held,
  // that is the limit.
  return !isLimited || size <= std::max(kMostBytes, view().bytes().size()) || reportError(OptionsError::kTooLarge);
}

bool OptionFolder::startWith(Pack options) {
  if (!options.view().isRecord()) return fail(AccessError::kBadArgument);
  if (!isShared() &&
      !(options.putString(option_key::kUserName, userName_) && options.putString(option_key::kUserID, userKey_))) {
    return false;
  }
  options_ = std::move(options);
  return true;
}

bool OptionFolder::replace(Pack options) {
  if (!nestsAtMost(options, kDeepestNesting)) return fail(AccessError::kBadArgument);
  if (!startWith(std::move(options))) return false;
  dirty_ = true;
  return true;
}

bool OptionFolder::save() {
  if (dirty_) dirty_ = !saveItems([](FourCC) { return true; });
  return !dirty_;
}

bool OptionFolder::save(const IsChanged& isChanged) {
  {
    // This pass also tries kinds that the caller hasn't touched; errors that matter to it come
    // from the second pass.
    const ErrorSilencer silence;
    save();
  }
  // Nothing is left to do for those that have been written.
  return saveItems(isChanged);
}

bool OptionFolder::saveItems(const IsChanged& isChanged) {
  // One kind that cannot be written must not cost the others.
  bool saved = isShared() || !isChanged(option_key::kRecentValues) ||
               saveItem(option_key::kRecentValues, kRecentValuesStem, true);
  for (const Kind& kind : kKinds) {
    if (isChanged(kind.code)) saved &= saveItem(kind.code, kind.fileStem, !isShared() || kind.sharedFileEvenIfEmpty);
  }
  return saved;
}

bool OptionFolder::saveItem(FourCC key, std::string_view stem, bool evenIfEmpty) {
  const PackView stored = stored_.view()[key];
  PackView item = view()[key];
  if (std::ranges::equal(item.bytes(), stored.bytes())) return true;
  if (!stored && item.count() == 0 && !evenIfEmpty) return true;
  // A kind that has gone from the options is written as an empty container of the stored type.
  // `item` may view this pack, which must therefore outlive it.
  const Pack emptied = stored.isRecord() ? Pack::record() : Pack::list();
  if (!item) item = emptied;

  if (!createFolder(path_)) return false;
  const std::string lockPath = platform::joinPath(path_, kLockFile);
  platform::File lock = platform::File::open(lockPath, FileAccess::kWrite, FileCreation::kOpenOrCreate);
  if (!lock) return failFileOperation(Error::kFileError, lockPath);
  lock.lock(platform::FileLock::kExclusive);  // where the file system knows no locks, nobody is kept out
  const auto present = loadKind(path_, stem, FileOrigin::kOwn);
  if (!present) return false;
  const Pack next = withOwnChanges(*present, stored, item, findKind(key));
  if (!next) return false;
  const bool isUpToDate = std::ranges::equal(next.bytes(), present->bytes());
  // `stored_` gets this process's own item, not the merged `next`. With `next`, a set that another
  // program has added would be in `stored_` but not in `options_`, and the next save would take it
  // for deleted here.
  return (isUpToDate || writeKind(path_, stem, next)) && stored_.putPack(key, item);
}

}  // namespace options
