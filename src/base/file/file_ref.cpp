/*
 * Builds file references from paths, reads paths back out of them, and runs file operations on the
 * result. `describe` writes the same file in several forms, and `pathOf` tries them in a fixed
 * order: path records, then folder list and name, then the plain path. Most operations first get
 * the path through `ofiGetPathFromWinFileRef` or `ofiResolveWinFileRef`, which report their own
 * errors, and then call the path functions, whose `errno` they turn into an error. The quiet
 * queries go through `statusOf` instead.
 */
#include "base/file/file_ref.h"

#include <algorithm>
#include <cerrno>

#include "base/file/file_error.h"
#include "base/file/file_io.h"
#include "base/file/file_operations.h"
#include "base/file/path.h"
#include "base/file/volumes.h"
#include "base/pack/pack.h"
#include "platform/system/file_system.h"
#include "platform/system/temporary.h"

using namespace file_ref;

namespace {

constexpr char16_t kDefaultPath[] = u"/?";

// Cuts the path at each slash and skips empty pieces: "/a//b" gives the list "a", "b". After the
// last piece `end` is the length of the path, so `start` passes it and the loop stops.
bool putFolderList(Pack& record, std::u16string_view folderPath) {
  Pack folders = Pack::list();
  for (size_t start = 0; start < folderPath.size();) {
    const size_t end = std::min(folderPath.find(u'/', start), folderPath.size());
    if (end > start && !folders.appendString(folderPath.substr(start, end - start))) return false;
    start = end + 1;
  }
  return folders && record.putPack(kFoldersKey, folders);
}

// Stores the path once more, as the only record of a list. `pathOf` looks here first.
bool putPathRecords(Pack& record, const CXString& path) {
  Pack pathRecord = Pack::record();
  Pack records = Pack::list();
  return pathRecord.putString(kPathKey, path) && records.appendPack(pathRecord) &&
         record.putPack(kPathRecordsKey, records);
}

// The path fields keep the path as the caller wrote it; only the folder list and the file name
// come from the full path.
bool describe(Pack& record, const CXString& path) {
  CXString fullPath;
  if (!ofiGetFullPath(path, &fullPath)) return false;
  // A path that ends with a separator has no file name.
  if (path.view().ends_with(u'/')) fullPath += u'/';
  // An absolute path has at least one slash. "/a/b/c.jpg" is cut into the folders "/a/b" and the
  // name "c.jpg"; "/a/b/" leaves the name empty.
  const uint32_t slash = fullPath.lastIndexOf(u'/');
  return record.putString(kPathKey, path) && putFolderList(record, fullPath.view().substr(0, slash)) &&
         record.putString(kFileNameKey, fullPath.substring(slash + 1)) &&
         record.putString(kVolumeKey, kRootVolumeLabel) && putPathRecords(record, path);
}

// The last record wins. One record without a path makes the whole list useless, and an empty list
// gives nothing either.
std::optional<std::u16string> pathFromPathRecords(PackView reference) {
  std::optional<std::u16string> path;
  for (const PackItem& item : reference[kPathRecordsKey]) {
    path = item.value.getString(kPathKey);
    if (!path) break;
  }
  return path;
}

// Rebuilds the path from its pieces: "a", "b" and "c.jpg" give "/a/b/c.jpg".
std::optional<std::u16string> pathFromNames(PackView reference) {
  const auto fileName = reference.getString(kFileNameKey);
  if (!fileName || !reference[kFoldersKey].isList()) return std::nullopt;
  std::u16string path = u"/";
  for (const PackItem& item : reference[kFoldersKey]) {
    const auto folder = item.value.asString();
    if (!folder) return std::nullopt;
    path.append(*folder).append(u"/");
  }
  path += *fileName;

  const auto volume = reference.getString(kVolumeKey);
  // Without a volume the path is taken as local. A volume needs a server entry beside it: an empty
  // one means local, while "srv" with the volume "Computer" gives "//srv/Computer/a/b/c.jpg". With
  // no server entry the names are not trusted, and `pathOf` falls back to the plain path.
  if (!volume) return path;
  const auto server = reference.getString(kServerKey);
  if (!server) return std::nullopt;
  return server->empty() ? path : u"//" + *server + u"/" + *volume + path;
}

// The order matters: a change to a later form has no effect while an earlier one still gives a
// path.
std::optional<std::u16string> pathOf(Handle handle) {
  const PackView reference(handle);
  if (auto path = pathFromPathRecords(reference)) return path;
  if (auto path = pathFromNames(reference)) return path;
  return reference.getString(kPathKey);
}

std::optional<platform::FileStatus> statusOf(Handle reference) {
  return platform::fileStatus(nativeLocalPath(pathOf(reference).value_or(u"")));
}

// After creating, builds a fresh reference and copies its content into the caller's, so the
// caller's handle stays the same. If only that last step fails, the result is false although the
// file or folder now exists.
bool createWith(Handle reference, bool (*create)(const CXString&)) {
  CXString path;
  if (!ofiGetPathFromWinFileRef(reference, &path)) return false;
  if (!create(path)) return failFileOperation(Error::kFileAccessDenied, path);
  OwnedHandle fresh;
  return ofiMakeWinFileRef(path, fresh.out()) && ummCopyHandle(fresh, reference);
}

bool createEmptyFile(const CXString& path) {
  // `kCreateNew` refuses a file that is already there. The new file is closed again at once.
  return static_cast<bool>(CreateFile_Unicode(path, platform::FileAccess::kWrite, platform::FileCreation::kCreateNew));
}

}  // namespace

bool ofiMakeWinFileRef(const CXString& path, Handle* reference) {
  Pack record = Pack::record();
  return describe(record, path) && record.handOut(reference);
}

bool ofiMakeMinimalFileRef(const CXString& path, Handle* reference) { return ofiMakeWinFileRef(path, reference); }

bool ofiAddWinFileRef(const CXString& path, Handle reference) {
  // Works on a copy, so a failure while describing leaves the caller's record as it was, and
  // entries that `describe` does not write are kept.
  Pack record = Pack::copyOf(PackView(reference));
  return describe(record, path) && ummCopyHandle(record.get(), reference);
}

bool ofiMakeDefaultFileRef(Handle* reference) { return ofiMakeWinFileRef(kDefaultPath, reference); }

bool ofiMakeTempFileRef(const CXString& prefix, Handle* reference) {
  std::string folder = platform::privateTemporaryFolder();
  // When there is no private temporary folder, a new one is made under the current folder and kept
  // for the file to come.
  if (folder.empty()) folder = platform::TemporaryFolder("folionix", platform::absolutePath(".")).keep();
  if (folder.empty()) return failFileOperation(Error::kFileAccessDenied, platform::temporaryFolder());
  // Reserves an unused name. The placeholder is removed on return, so the reference names a file
  // that does not exist yet.
  const platform::TemporaryFile placeholder(prefix.toUtf8(), ".tmp", folder);
  return placeholder ? ofiMakeWinFileRef(placeholder.path(), reference)
                     : failFileOperation(Error::kFileAccessDenied, folder);
}

void ofiDisposeFileRef(Handle reference) { ommDisposeHdl(reference); }

// Leaves `path` alone when the reference yields none.
bool ofiGetPathFromWinFileRef(Handle reference, CXString* path) {
  auto found = pathOf(reference);
  if (!found) return fail(Error::kBadArgument);
  *path = std::move(*found);
  return true;
}

// A missing file still leaves its path in `path`, although the result is false.
bool ofiResolveWinFileRef(Handle reference, CXString* path) {
  return ofiGetPathFromWinFileRef(reference, path) &&
         (ofiExistsFile(*path) || failFileOperation(Error::kFileNotFound, *path));
}

bool ofiFileExists(Handle reference) { return statusOf(reference).has_value(); }

// Compares the files themselves, so different paths to one file are equal, while two references to
// missing files are not.
bool ofiFilesEqual(Handle a, Handle b) {
  const auto first = statusOf(a);
  const auto second = statusOf(b);
  return first && second && first->isSameFile(*second);
}

bool ofiGetFileInfo(Handle reference, FileTimePair* times) {
  CXString path;
  if (!ofiGetPathFromWinFileRef(reference, &path)) return false;
  const auto status = platform::fileStatus(nativeLocalPath(path));
  if (!status) return failFileOperation(Error::kFileNotFound, path);
  *times = {static_cast<uint32_t>(status->created.seconds), static_cast<uint32_t>(status->modified.seconds)};
  return true;
}

bool ofiSetFileInfo(Handle reference, const FileTimePair*) {
  CXString path;
  return ofiResolveWinFileRef(reference, &path);
}

bool ofiFileIsOpen(Handle reference, bool* busy) {
  CXString path;
  if (!ofiResolveWinFileRef(reference, &path)) return false;
  // Opens the file anew and tries for the exclusive lock, which any other holder blocks, even one
  // in this process. A file that cannot be opened for reading counts as busy too. The trial lock
  // ends with `file`.
  platform::File file = CreateFile_Unicode(path, platform::FileAccess::kRead);
  *busy = !file || (!file.tryLock(platform::FileLock::kExclusive) && errno == EWOULDBLOCK);
  return true;
}

bool ofiGetFileVolSpace(Handle reference, uint32_t* freeBytes) {
  uint64_t space = 0;
  // A failed query counts as plenty of room, unlike a missing file, which keeps the 0.
  if (ofiFileExists(reference) && !GetDiskFreeSpace_Unicode(*pathOf(reference), &space)) space = UINT32_MAX;
  *freeBytes = static_cast<uint32_t>(std::min<uint64_t>(space, UINT32_MAX));
  return true;
}

bool ofiCreate(Handle reference) { return createWith(reference, createEmptyFile); }

bool ofiCreateDir(Handle reference) { return createWith(reference, CreateDirectory_Unicode); }

bool ofiDelete(Handle reference) {
  CXString path;
  // Resolving first gives a missing file its own error before the deletion is tried.
  return ofiResolveWinFileRef(reference, &path) &&
         (DeleteFile_Unicode(path) || failFileOperation(Error::kFileAccessDenied, path));
}

bool ofiOpen(Handle reference, platform::FileAccess access, platform::File* file) {
  CXString path;
  return ofiResolveWinFileRef(reference, &path) && ofiOpenFile(path, access, file);
}
