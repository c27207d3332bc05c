// Copying assets of any store into files and folders.
#include <algorithm>

#include "base/com/registry.h"
#include "base/file/awaited_files.h"
#include "base/file/path.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/values/progress.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "platform/system/read_faults.h"
#include "plugins/sdk/mac/mac_data.h"
#include "plugins/sdk/mac/volume_table.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/stores/file/file_access.h"

namespace {

// Octal permission bit for writing by the owner.
constexpr uint32_t kOwnerMayWrite = 0200;

/// Null when there is nothing to show it for, or nothing to show it with.
CInterfacePtr<IProgress> startProgress(IAssetAccess* source, uint64_t size) {
  const ErrorSilencer quiet;
  // An unknown or zero size gives no measure of progress, so the dialog is not even created. The
  // silencer keeps a failure here from being reported, as the copy works without it.
  const auto progress = size ? createInstance<IProgress>(CLSID_ProgressDialog) : nullptr;
  const CXString title = plug_in::string(kStringCopying);
  if (!progress || FAILED(progress->init(&title, true, true))) return nullptr;
  progress->setText(copyNameOf(source));
  return progress;
}

CInterfacePtr<IDataStream> forkOf(IAssetAccess* source) {
  const ErrorSilencer quiet;
  CInterfacePtr<IDataStream> fork;
  return SUCCEEDED(source->OpenForkStream(StreamMode::kRead, fork.out())) ? fork : nullptr;
}

/// Empty for a source without a fork; nothing when it has one that cannot be read.
std::optional<std::vector<uint8_t>> readFork(IAssetAccess* source) {
  // A missing fork becomes an empty vector, so callers can tell it from a failed read, which gives
  // no vector at all.
  const auto fork = forkOf(source);
  return fork ? streams::readAll(fork) : std::vector<uint8_t>();
}

/// A target that is overwritten must not keep the fork of its former content.
bool removeSideFile(const std::string& target) {
  const std::string side = mac_data::sideFileOf(target);
  return platform::isMissing(side) || platform::removeFile(side);
}

bool copySideFile(const std::string& source, const std::string& target) {
  const std::string from = mac_data::sideFileOf(source);
  // No side file at the source means that an old one at the target has to go, not that nothing is
  // to be done.
  if (platform::isMissing(from)) return removeSideFile(target);
  return platform::copyFile(from, mac_data::sideFileOf(target), platform::Existing::kReplace);
}

/// A side file may have lost its file, or be no such file at all. The one of a new file would take its place.
bool hasForeignSideFile(const std::string& target) {
  // Links are kept in both checks, so a dangling link counts as a file that is there.
  return !platform::fileStatus(target, platform::Links::kKeep) &&
         platform::fileStatus(mac_data::sideFileOf(target), platform::Links::kKeep);
}

/// What the user can do about it.
FileStoreError copyErrorFor(int reason) {
  switch (reason) {
    case ENOSPC:
    case EDQUOT:
      return FileStoreError::kDiskFull;
    case EACCES:
    case EPERM:
    case EROFS:
      return FileStoreError::kMayNotCopy;
    case EFBIG:
      return FileStoreError::kTooLarge;
    default:
      return FileStoreError::kCannotCopy;
  }
}

HRESULT failToCopy(const std::string& source, const platform::ReadFaults& faults) {
  // errno is read before anything else can change it. A read fault noted during the copy takes
  // precedence, because the error number alone does not tell whether source or target has failed.
  const SystemError cause{errno};
  return fail(faults.first() != 0 ? FileStoreError::kReadingFailed : copyErrorFor(cause.number), source, cause);
}

}  // namespace

// Tries the variants in turn until one can be reserved. With `number` the search begins at the
// variant used last, so after 0 to 4 are taken the next copy starts at 4 and not at 0. On failure
// errno holds the reason for the caller.
std::optional<std::string> CWinFileAssetAccess::createFreeFile(const std::string& folder, const CopyName& name,
                                                               platform::CopyDraft* draft, int32_t* number) {
  int32_t own = 0;
  int32_t& variant = number ? *number : own;
  // A name without a plain variant starts at 1. The reference writes each step back to `number`,
  // if there is one.
  for (variant = std::max(variant, name.variant(0).isEmpty() ? 1 : 0);; ++variant) {
    std::string path = platform::joinPath(folder, nativePath(name.variant(variant)));
    if (hasForeignSideFile(path)) continue;
    if (auto reserved = platform::CopyDraft::reserve(path)) {
      // Something else expects a file of this name, and a copy would be mistaken for it. The check
      // needs the file just reserved to be removed again before the next variant is tried.
      if (AwaitedFiles::include(path)) {
        platform::removeFile(path);
        continue;
      }
      if (draft) *draft = std::move(*reserved);
      return path;
    }
    // A busy name is passed over like a taken one; errors other than these two would strike every
    // variant and end the search.
    if (errno == EBUSY) continue;
    if (errno != EEXIST) return std::nullopt;
    // Where a file system cuts names that it cannot hold, they would all be taken.
    if (!platform::fileStatus(path, platform::Links::kKeep)) {
      // The system says the name exists, yet nothing is found under it. Going on would never end,
      // so the name is reported as unusable.
      errno = EILSEQ;
      return std::nullopt;
    }
  }
}

// Only prepares the target. A container becomes a chain of folders, while anything else becomes an
// empty file, whose content comes with a later CopyFrom on the returned access. The draft travels
// along to keep the name reserved until then.
HRESULT CWinFileAssetAccess::CopyInto(const GUID& type, int32_t, IAssetAccess* source, IAssetAccess** copy) {
  if (type != kFileAssetType || !isFolder_ || !source) return fail(FileStoreError::kCannotPlace, path_);
  platform::CopyDraft draft;
  const auto createFile = [&] {
    const CopyName name(source);
    // The numbers are kept by the plain name, so that many copies of the same name do not each try
    // all the earlier variants again.
    return createFreeFile(path_, name, &draft, &copyNumbers_[name.variant(0)]);
  };
  const auto path = source->IsContainer() ? createFolderChain(source) : createFile();
  if (!path) return failOnPath(FileStoreError::kCannotPlace, path_);

  CXString macType;
  CXString macCreator;
  if (!source->IsContainer() && SUCCEEDED(source->GetMacTypeCreator(&macType, &macCreator))) {
    mac_data::writeFinderInfo(*path, macType, macCreator);
  }
  const auto access = makeObject<CWinFileAssetAccess>(options_);
  if (FAILED(access->SetPath(*path))) return E_FAIL;
  // Handed over only after SetPath has succeeded; on an earlier return the local draft is dropped.
  access->draft_ = std::move(draft);
  return access.handOut(copy);
}

// The outermost container maps to this folder, and each one inside it to a folder below.
std::optional<std::string> CWinFileAssetAccess::createFolderChain(IAssetAccess* source) {
  CInterfacePtr<IAssetAccess> outer;
  // With a source C in B in A, A has no container and yields this folder, so the result is B/C
  // below it. Recursion makes the outer folders first.
  if (source->GetContainer(outer.out()) != S_OK) return path_;
  const auto parent = createFolderChain(outer);
  const CXString name = safeFileName(copyNameOf(source));
  // A container without a usable name adds no level, and its children go into the parent.
  if (!parent || name.isEmpty()) return parent;

  std::string folder = platform::joinPath(*parent, nativePath(name));
  // A folder that is already there is used again, which merges the copies of several assets from
  // one container.
  if (!platform::isFolder(folder) && !platform::createFolder(folder)) return std::nullopt;
  return folder;
}

HRESULT CWinFileAssetAccess::CopyFrom(IAssetAccess* source) {
  bool same = false;
  // Copying a file onto itself would replace it while it is being read.
  if (!source || (SUCCEEDED(IsSameAsset(source, &same)) && same)) return fail(FileStoreError::kCannotCopy, path_);
  if (isTaken()) return fail(FileStoreError::kCannotCopy, path_);
  const auto file = filePathOf(source);
  // Noted before the copy, which moves the draft away. If the copy fails, the flag stays and later
  // calls can tell that this file should still be empty.
  isUnfilled_ |= static_cast<bool>(draft_);
  return file ? copyFromFile(*file) : copyFromStreams(source);
}

// A new file whose copy failed should have size 0, so anything else in it came from elsewhere.
// Once a copy has succeeded, the flag is off and the size no longer matters.
bool CWinFileAssetAccess::isTaken() const { return isUnfilled_ && platform::sizeOnDisk(path_) != 0; }

HRESULT CWinFileAssetAccess::copyFromFile(const std::string& source) {
  // Has to exist before the copy starts, to note the faults that happen during it.
  const platform::ReadFaults faults;
  if (!platform::copyFile(source, path_, platform::Existing::kReplace, std::move(draft_))) {
    return failToCopy(source, faults);
  }
  isUnfilled_ = false;
  // The side file follows the content, since a failed copy must not change the one that belongs to
  // the old content.
  if (!copySideFile(source, path_)) return failToCopy(source, faults);
  const auto status = platform::fileStatus(path_);
  if (status && VolumeTable::current()->volumeOf(source).type == DriveType::kOptical) {
    // Files on a disc are read-only, and their copies would be, too: 0444 becomes 0644 in this way
    // only for the owner's bit, with the others kept.
    platform::setPermissions(path_, status->permissions | kOwnerMayWrite);
  }
  return S_OK;
}

// The data go to a file beside this one first, so that a failure or a cancel leaves this one as it was.
HRESULT CWinFileAssetAccess::copyFromStreams(IAssetAccess* source) {
  CInterfacePtr<IDataStream> data;
  if (FAILED(source->OpenDataStream(StreamMode::kRead, data.out()))) return E_FAIL;
  const platform::ReadFaults faults;
  // Read completely before the target is touched, so that an unreadable fork ends the copy with
  // the old file intact.
  const auto fork = readFork(source);
  if (!fork) return E_FAIL;
  const auto progress = startProgress(source, streams::size(data).value_or(0));

  // An existing file that is overwritten has no reservation yet, so one is made for its path.
  if (!draft_) draft_ = platform::CopyDraft(path_);
  platform::AtomicFile output(path_, platform::FilePrivacy::kByUmask, std::move(draft_));
  if (!output) return failToCopy(path_, faults);
  if (const HRESULT copied = copyStream(data, output, progress); FAILED(copied)) {
    // If the output is still good, the source or the user has ended the copy, and that result is
    // passed on. Otherwise writing has failed, and errno says why.
    return output ? copied : failToCopy(path_, faults);
  }
  if (!output.commit()) return failToCopy(path_, faults);
  isUnfilled_ = false;
  // Follows the commit, as the fork belongs to the new content. An empty one removes what the
  // former content had.
  if (!(fork->empty() ? removeSideFile(path_) : mac_data::writeFork(path_, *fork))) return failToCopy(path_, faults);

  const ErrorSilencer quiet;
  uint32_t created = 0;
  uint32_t modified = 0;
  // Set last, after all writing. A source without a usable date leaves the copy with the time of
  // the copying, and that is not reported as an error.
  if (SUCCEEDED(source->GetDates(&created, &modified)) && modified != 0) {
    platform::setFileTimes(path_, platform::Timestamp{modified}, {});
  }
  return S_OK;
}
