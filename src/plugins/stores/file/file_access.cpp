/*
 * Gives access to one file or folder through the path that SetPath stores, together with whether
 * it is a folder. Opening, renaming and creating children all end in a checked path, and the other
 * methods read the disk anew through it, so they see its present state. A file is moved and
 * deleted along with its side file, which holds Mac data beside it. A draft that reserves a new
 * file is dropped before the file is written through a stream or deleted.
 */
#include "plugins/stores/file/file_access.h"

#include <algorithm>

#include "base/file/path.h"
#include "base/values/value_objects.h"
#include "platform/system/file.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/mac/mac_data.h"
#include "plugins/sdk/mac/volume_table.h"
#include "plugins/stores/file/file_manager.h"
#include "plugins/stores/file/folder_parser.h"

namespace {

/// Nothing for a name that could reach outside the folder.
std::optional<std::string> childPath(const std::string& folder, const CXString& name) {
  // The checks run on the native form, since that is what gets joined to the folder and a
  // conversion could change the characters.
  const std::string native = nativePath(name);
  if (native.empty() || native == "." || native == ".." || native.find('/') != native.npos) {
    fail(FileStoreError::kCannotPlace, name, SystemError{EINVAL});
    return std::nullopt;
  }
  return platform::joinPath(folder, native);
}

/// "b.tif", or else "b (1).tif" and so on.
std::string firstFreePath(const std::string& wanted) {
  // For "/a/b.tif" the name starts at 3 and the split is at 4, so the first variant is "/a/b
  // (1).tif". In "/a.b/c" the last dot lies before the name, so the name counts as having no
  // extension and the number goes to its end.
  const size_t name = wanted.rfind('/') + 1;
  const size_t dot = wanted.rfind('.');
  const size_t split = dot != wanted.npos && dot >= name ? dot : wanted.size();
  std::string path = wanted;
  const auto isTaken = [](const std::string& candidate) {
    // Links are not followed, so a link whose target is gone still occupies its name.
    return platform::fileStatus(candidate, platform::Links::kKeep).has_value();
  };
  // A name is free only if its side file is free too, or the later move of the pair would fail
  // halfway.
  for (int number = 1; isTaken(path) || isTaken(mac_data::sideFileOf(path)); ++number) {
    const std::string ending = " (" + std::to_string(number) + ")" + wanted.substr(split);
    path = wanted.substr(0, name) + shortenedName(wanted.substr(name, split - name), ending.size()) + ending;
  }
  return path;
}

/// Both move, or neither.
bool moveWithSideFile(const std::string& from, const std::string& to) {
  // An existing target is never replaced; the move fails instead, which also covers a name that
  // was taken after it had been found free.
  if (!platform::movePath(from, to, platform::Existing::kKeep)) return false;
  const std::string side = mac_data::sideFileOf(from);
  if (platform::isMissing(side)) return true;
  if (platform::movePath(side, mac_data::sideFileOf(to), platform::Existing::kKeep)) return true;
  // Moving the file back may overwrite errno, and the caller has to report why the side file did
  // not move.
  const int cause = errno;
  platform::movePath(to, from, platform::Existing::kKeep);
  errno = cause;
  return false;
}

/// Whether the paths of two files differ only in case, on a disk where that makes no difference. Elsewhere each
/// spelling has an entry of its own.
bool isSpelledOtherwise(std::string path, std::string other) {
  if (!CXString(path).equals(CXString(other), kCompareIgnoreCase)) return false;
  // Climbs both paths in step until they meet, and looks only at levels where the names differ.
  // For "/v/A.tif" and "/v/a.tif", a listing with only one of the two means one file, while a
  // listing with both means two. A folder that cannot be listed counts as two, so that no pair is
  // wrongly taken for the same file.
  for (; path != other; path = platform::parentPath(path), other = platform::parentPath(other)) {
    const std::string_view names[] = {platform::fileName(path), platform::fileName(other)};
    if (names[0] == names[1]) continue;
    const auto listed = platform::listFolder(platform::parentPath(path));
    if (!listed || std::ranges::all_of(names, [&](auto name) { return std::ranges::count(*listed, name) > 0; })) {
      return false;
    }
  }
  return true;
}

}  // namespace

// An asset belongs to this store if it offers the file interface; a null or empty result is how
// callers recognise foreign assets.
std::optional<std::string> filePathOf(IAssetAccess* asset) {
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  CXString path;
  if (!file || FAILED(file->GetPath(&path))) return std::nullopt;
  return nativePath(path);
}

CInterfacePtr<IAssetAccess> CWinFileAssetAccess::open(IOptions* options, const CXString& path,
                                                      std::shared_ptr<FollowedLinks> links) {
  const auto access = makeObject<CWinFileAssetAccess>(options, 0, std::move(links));
  return SUCCEEDED(access->SetPath(path)) ? access : nullptr;
}

// Sets the path directly, because SetPath would fail on a state that cannot be read. The asset
// therefore never counts as a folder.
CInterfacePtr<IAssetAccess> CWinFileAssetAccess::unreachable(IOptions* options, const std::string& path) {
  const auto access = makeObject<CWinFileAssetAccess>(options);
  access->path_ = path;
  return access;
}

// The path is stored before it is checked, so after a failure the object still names the path that
// failed. With the create flag an empty file is made, and one that already exists is an error;
// folders cannot be made this way.
HRESULT CWinFileAssetAccess::SetPath(const CXString& path) {
  // A path such as "//server/share/x" is turned into the place where the share is mounted, if it
  // is. Otherwise it is used as written.
  const auto local = path.startsWith("//") ? VolumeTable::current()->UNCPathToLocalPath(path) : std::nullopt;
  path_ = local.value_or(nativePath(path));
  if (!path_.empty()) path_ = platform::absolutePath(path_);
  isFolder_ = false;

  if (flags_ & access_flag::kCreate) {
    if (flags_ & access_flag::kFolder) return E_NOTIMPL;
    if (platform::File::open(path_, platform::FileAccess::kWrite, platform::FileCreation::kCreateNew)) return S_OK;
    return failOnPath(FileStoreError::kCannotCreate, path_);
  }
  const auto status = platform::fileStatus(path_);
  if (!status) return failOnPath(FileStoreError::kNotFound, path_);
  // Devices, pipes and the like exist but are no assets, so they are reported as not found.
  if (status->kind == platform::FileKind::kOther) return fail(FileStoreError::kNotFound, path_);
  isFolder_ = status->kind == platform::FileKind::kFolder;
  return S_OK;
}

HRESULT CWinFileAssetAccess::GetPath(CXString* path) {
  *path = path_;
  return S_OK;
}

HRESULT CWinFileAssetAccess::GetName(CXString* name) {
  *name = std::string_view(path_).substr(path_.rfind('/') + 1);
  return S_OK;
}

HRESULT CWinFileAssetAccess::GetExtension(CXString* extension) {
  // Searching for both characters at once keeps a dot in a folder name out: in "/a.b/c" the slash
  // comes last and the extension is empty, while "/a/b.tif" gives "tif".
  const size_t last = path_.find_last_of("./");
  *extension = last != path_.npos && path_[last] == '.' ? path_.substr(last + 1) : "";
  return S_OK;
}

HRESULT CWinFileAssetAccess::GetMacTypeCreator(CXString* type, CXString* creator) {
  // A file without Finder information is no error here and yields default values, unlike in
  // GetFinderFlags, which fails and leaves its output alone.
  const auto info = mac_data::readFinderInfo(path_).value_or(FinderInfo());
  *type = info.type;
  *creator = info.creator;
  return S_OK;
}

HRESULT CWinFileAssetAccess::GetFinderFlags(uint16_t* flags) {
  const auto info = mac_data::readFinderInfo(path_);
  if (info) *flags = info->flags;
  return toResult(info.has_value());
}

// Either pointer may be null if that date is not needed. A date that cannot be converted comes out
// as 0.
HRESULT CWinFileAssetAccess::GetDates(uint32_t* created, uint32_t* modified) {
  const auto status = platform::fileStatus(path_);
  if (!status) return failOnPath(FileStoreError::kNotFound, path_);
  if (created) *created = toDate(status->created).value_or(0);
  if (modified) *modified = toDate(status->modified).value_or(0);
  return S_OK;
}

// Equal paths settle it without the disk. Otherwise both files must exist and share an identity or
// be two spellings of one entry. An asset of another store is simply not the same, and the call
// still succeeds.
HRESULT CWinFileAssetAccess::IsSameAsset(IAssetAccess* other, bool* same) {
  const auto otherPath = filePathOf(other);
  const auto mine = platform::fileStatus(path_);
  const auto theirs = otherPath ? platform::fileStatus(*otherPath) : std::nullopt;
  // Some disks give a file another number under each spelling.
  *same =
      otherPath == path_ || (mine && theirs && (mine->isSameFile(*theirs) || isSpelledOtherwise(path_, *otherPath)));
  return S_OK;
}

HRESULT CWinFileAssetAccess::GetContainer(IAssetAccess** container) {
  *container = nullptr;
  // The root "/" and an empty path have no container, which S_FALSE tells apart from a failure.
  if (path_.size() <= 1) return S_FALSE;
  return open(options_, platform::parentPath(path_)).handOut(container);
}

HRESULT CWinFileAssetAccess::GetAssetParser(IAssetParser** result) {
  // The parser of a plain file is handed out without being started. That of a folder must start,
  // and it shares the followed links with the walk this asset came from.
  const auto parser = makeObject<CWinFileAssetParser>(options_, links_);
  return !isFolder_ || parser->start(path_) ? parser.handOut(result) : E_FAIL;
}

// Opens an entry that has to be there already, since no create flag is passed on.
HRESULT CWinFileAssetAccess::CreateChild(const GUID& type, const CXString& name, int32_t, IAssetAccess** child) {
  if (type != kFileAssetType) return E_NOTIMPL;
  const auto path = childPath(path_, name);
  return path ? open(options_, *path).handOut(child) : E_FAIL;
}

HRESULT CWinFileAssetAccess::OpenDataStream(StreamMode mode, IDataStream** stream) {
  // The reservation must be gone before anyone else writes to the file; reading leaves it in
  // place.
  if (mode != StreamMode::kRead) draft_ = {};
  return openFileStream(path_, mode).handOut(stream);
}

HRESULT CWinFileAssetAccess::OpenForkStream(StreamMode mode, IDataStream** stream) {
  return mac_data::openFork(path_, mode).handOut(stream);
}

HRESULT CWinFileAssetAccess::Delete() {
  draft_ = {};
  // The file there now is somebody else's, so it is left alone and the deletion counts as done.
  if (isTaken()) return S_OK;
  const bool removed = isFolder_ ? platform::removeEmptyFolder(path_) : platform::removeFile(path_);
  // Taken at once, before another call to the system can change errno.
  const SystemError cause{errno};
  // Only the disk's answer may have got lost.
  if (removed || (!isFolder_ && cause.number != ENOENT && platform::hasGoneFromDisk(path_))) {
    // The side file goes only after its file has gone, so a failed deletion leaves the pair
    // complete.
    platform::removeFile(mac_data::sideFileOf(path_));
    return S_OK;
  }
  // What lies on a disc stays there, and its record may still go.
  if (VolumeTable::current()->volumeOf(path_).type == DriveType::kOptical) return S_OK;
  return fail(cause.number == ENOENT ? FileStoreError::kNotFound : FileStoreError::kCannotDelete, path_, cause);
}

HRESULT CWinFileAssetAccess::Rename(const CXString& name, bool makeUnique) {
  auto target = childPath(platform::parentPath(path_), name);
  if (!target) return E_FAIL;
  // Without this, asking for a unique name would find the file's own name taken and number it
  // needlessly.
  if (*target == path_) return S_OK;
  if (makeUnique) target = firstFreePath(*target);
  if (!moveWithSideFile(path_, *target)) return failOnPath(FileStoreError::kCannotPlace, *target);
  // Changed only after the move has succeeded, so that a failure leaves the asset at its old
  // place.
  path_ = *target;
  return S_OK;
}

HRESULT CWinFileAssetAccess::Reveal() {
  showInFileManager(path_);
  return S_OK;
}
