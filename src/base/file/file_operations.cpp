/*
 * Gives path-based file calls on top of the platform layer. Paths pass through `nativeLocalPath`
 * before they reach the system, and results come back as library strings, attribute words and file
 * times. `GetFileAttributesEx_Unicode` is the base of the other attribute readers, which narrow or
 * extend what it found. Output strings go through `handOut`, which leaves the target alone on
 * failure. The folder walk keeps its whole state in the caller's `FolderParser`.
 */
#include "base/file/file_operations.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/file/volumes.h"
#include "base/time/time_value.h"
#include "platform/system/errno_keeper.h"
#include "platform/system/file_system.h"
#include "platform/system/path_at.h"
#include "platform/system/process.h"
#include "platform/system/temporary.h"

using platform::Existing;
using platform::FileKind;
using platform::Timestamp;

namespace {

constexpr uint32_t kNanosecondsPerUnit = 100;
// Leaves out the normal bit (0x80) and the link bit (0x400), so a plain file has no bits left at
// all.
constexpr uint32_t kBasicAttributes = 0x7F;

// File times count units of 100 ns from 1601, while a `Timestamp` counts from 1970. A part below
// one unit is dropped: 250 ns become 2 units.
uint64_t toFileTime(Timestamp time) {
  return (time.seconds + kSecondsFrom1601To1970) * kFileTimeUnitsPerSecond + time.nanoseconds / kNanosecondsPerUnit;
}

// A time of 0 means "leave as it is" and becomes an empty value. Times before 1970 give negative
// seconds, with the nanoseconds still counted forward from that second.
std::optional<Timestamp> fromFileTime(uint64_t time) {
  if (time == 0) return std::nullopt;
  return Timestamp{static_cast<int64_t>(time / kFileTimeUnitsPerSecond - kSecondsFrom1601To1970),
                   static_cast<uint32_t>(time % kFileTimeUnitsPerSecond * kNanosecondsPerUnit)};
}

// Takes the status and the name apart, because for a link the status is that of its target while
// the name is the link's own. Only the owner's write bit decides about read-only.
uint32_t attributesOf(const platform::FileStatus& status, std::string_view name) {
  uint32_t attributes = 0;
  if (!(status.permissions & S_IWUSR)) attributes |= kFileAttributeReadOnly;
  // "." and ".." start with a dot but stand for folders that need not be hidden.
  if (name.starts_with('.') && name != "." && name != "..") attributes |= kFileAttributeHidden;
  if (status.kind == FileKind::kFolder) attributes |= kFileAttributeDirectory;
  if (status.kind == FileKind::kOther) attributes |= kFileAttributeSystem;
  return attributes;
}

Existing existingFor(bool failIfExists) { return failIfExists ? Existing::kKeep : Existing::kReplace; }

// An empty text counts as a failure, just like a missing one.
bool handOut(const std::optional<std::string>& text, CXString* result) {
  if (!text || text->empty()) return false;
  *result = *text;
  return true;
}

}  // namespace

bool ofiExistsFile(const CXString& path) { return platform::exists(nativeLocalPath(path)); }

bool ofiExistsFolder(const CXString& path) { return ofiExistsFile(path); }

uint32_t GetFileAttributes_Unicode(const CXString& path) {
  FileInformation information;
  return GetFileAttributesEx_Unicode(path, &information) ? information.attributes : kInvalidFileAttributes;
}

bool GetFileAttributesEx_Unicode(const CXString& path, FileInformation* information) {
  const std::string native = nativeLocalPath(path);
  // The first look must not follow the link, or the link bit could not be known. The second
  // describes the target, so a link that leads nowhere fails.
  auto status = platform::fileStatus(native, platform::Links::kKeep);
  const bool isLink = status && status->kind == FileKind::kLink;
  if (isLink) status = platform::fileStatus(native);
  if (!status) return false;
  // The normal bit stands only where no other bit does.
  const uint32_t attributes = attributesOf(*status, platform::fileName(native)) | (isLink ? kFileAttributeLink : 0u);
  *information = {.attributes = attributes != 0 ? attributes : kFileAttributeNormal,
                  .creationTime = toFileTime(status->created),
                  .lastWriteTime = toFileTime(status->modified),
                  .lastAccessTime = toFileTime(status->accessed),
                  .size = status->kind == FileKind::kRegular ? static_cast<int64_t>(status->size) : 0};
  return true;
}

bool ofiGetFileAttributes(const CXString& path, FileAttributeRecord* record) {
  // The call fills the inherited part of the record only; `kind` is built from the attributes
  // below.
  if (!GetFileAttributesEx_Unicode(path, record)) return false;
  record->kind = record->attributes & kFileAttributeDirectory ? kFileKindFolder : kFileKindFile;
  if (record->attributes & kFileAttributeHidden) record->kind |= kFileKindHidden;
  if (record->attributes & kFileAttributeSystem) record->kind |= kFileKindSystem;
  return true;
}

bool fuwGetFileInfo(const CXString& path, FileInformation* information) {
  if (!GetFileAttributesEx_Unicode(path, information)) return false;
  information->attributes &= kBasicAttributes;
  return true;
}

// Only the two times are used; attributes, creation time and size in `information` are ignored. A
// missing file gets an error of its own, and any other failure is reported as `kCannotChangeFile`.
bool fuwSetFileInfo(const CXString& path, const FileInformation& information) {
  const std::string native = nativeLocalPath(path);
  if (!platform::exists(native)) return fail(Error::kFileNotFound, path);
  if (platform::setFileTimes(native, fromFileTime(information.lastWriteTime), fromFileTime(information.lastAccessTime)))
    return true;
  return fail(Error::kCannotChangeFile, path);
}

bool SetFileAttributes_Unicode(const CXString& path, uint32_t attributes) {
  const std::string native = nativeLocalPath(path);
  const auto status = platform::fileStatus(native);
  if (!status) return false;
  // Read-only takes the write bit from everyone, but lifting it gives the bit back to the owner
  // alone: 0664 becomes 0444 and then 0644.
  const uint32_t wanted = attributes & kFileAttributeReadOnly ? status->permissions & ~(S_IWUSR | S_IWGRP | S_IWOTH)
                                                              : status->permissions | S_IWUSR;
  // With nothing to change, the call succeeds even for a user who may not change the permissions.
  return wanted == status->permissions || platform::setPermissions(native, wanted);
}

int _access_unicode(const CXString& path, int mode) {
  const std::string native = nativeLocalPath(path);
  const platform::PathAt at(native);
  // AT_EACCESS checks with the effective user and group, where plain access(2) takes the real
  // ones.
  return ::faccessat(at.folder(), at.name(), mode, AT_EACCESS);
}

platform::File CreateFile_Unicode(const CXString& path, platform::FileAccess access, platform::FileCreation creation) {
  return platform::File::open(nativeLocalPath(path), access, creation);
}

bool DeleteFile_Unicode(const CXString& path) { return platform::removeFile(nativeLocalPath(path)); }

bool CopyFile_Unicode(const CXString& source, const CXString& target, bool failIfExists) {
  return platform::copyFile(nativeLocalPath(source), nativeLocalPath(target), existingFor(failIfExists));
}

bool MoveFile_Unicode(const CXString& source, const CXString& target, bool failIfExists) {
  return platform::movePath(nativeLocalPath(source), nativeLocalPath(target), existingFor(failIfExists));
}

bool ResolveLink_Unicode(const CXString& path, CXString* target) {
  const std::string native = nativeLocalPath(path);
  const auto status = platform::fileStatus(native, platform::Links::kKeep);
  return status && status->kind == FileKind::kLink && handOut(platform::realPath(native), target);
}

bool CreateDirectory_Unicode(const CXString& path) { return platform::createFolder(nativeLocalPath(path)); }

bool RemoveDirectory_Unicode(const CXString& path) { return platform::removeEmptyFolder(nativeLocalPath(path)); }

bool ofiCreateFolder(const CXString& path) { return CreateDirectory_Unicode(path); }

bool ofiDeleteFolder(const CXString& path) {
  const std::string native = nativeLocalPath(path);
  const auto status = platform::fileStatus(native);
  // Anything but a folder is refused with ENOTDIR, so a mistaken file path deletes nothing.
  return status && (status->kind == FileKind::kFolder ? platform::removeTree(native) : platform::failWith(ENOTDIR));
}

bool ofiRenameFolder(const CXString& oldPath, const CXString& newPath) {
  // The `true` keeps an existing target from being replaced.
  return MoveFile_Unicode(oldPath, newPath, true);
}

// All names are read at once, so later changes in the folder do not show in the walk. On failure
// the parser is reset to an empty, closed one.
bool ofiOpenParser(const CXString& folder, FolderParser* parser) {
  auto names = platform::listFolder(nativeLocalPath(folder));
  *parser = names ? FolderParser{.names = std::move(*names), .isOpen = true} : FolderParser();
  return parser->isOpen;
}

bool ofiGetNextParserEntry(FolderParser* parser, CXString* name, bool* found) {
  *found = parser->next < parser->names.size();
  // The name must be taken before `next` moves on. A null `name` still skips the entry.
  if (*found && name) *name = parser->names[parser->next];
  if (*found) ++parser->next;
  return true;
}

// Resets the parser and tells whether it was open, so closing twice returns false the second time.
bool ofiCloseParser(FolderParser* parser) { return std::exchange(*parser, {}).isOpen; }

bool GetTempPath_Unicode(CXString* path) {
  const std::string folder = platform::temporaryFolder();
  return platform::isFolder(folder) && handOut(folder.ends_with('/') ? folder : folder + '/', path);
}

bool GetTempFileName_Unicode(const CXString& folder, const CXString& prefix, CXString* path) {
  // Without `keep` the file would vanish with the temporary object at the end of this statement.
  return handOut(platform::TemporaryFile(prefix.toUtf8(), ".tmp", nativeLocalPath(folder)).keep(), path);
}

bool GetFullPathName_Unicode(const CXString& path, CXString* fullPath) { return ofiGetFullPath(path, fullPath); }

// Nothing gets shortened: the result is the real path, with its links resolved.
bool GetShortPathName_Unicode(const CXString& path, CXString* shortPath) {
  return handOut(platform::realPath(nativeLocalPath(path)), shortPath);
}

bool GetCurrentDirectory_Unicode(CXString* path) { return ofiGetCurrentFolder(path); }

bool GetModuleFileName_Unicode(const void* address, CXString* path) {
  return handOut(address ? platform::modulePathOf(address) : platform::executablePath(), path);
}

void* LoadLibrary_Unicode(const CXString& path) {
  const std::string native = nativeLocalPath(path);
  // An empty name is stopped here because glibc's dlopen takes it for the main program. RTLD_LOCAL
  // keeps the library's symbols from serving libraries loaded later.
  return native.empty() ? nullptr : ::dlopen(native.c_str(), RTLD_LAZY | RTLD_LOCAL);
}

CXString GetCommandLine_Unicode() {
  const platform::Arguments arguments = platform::processArguments();
  std::string line;
  // Starts at 1 to pass over the program's name. The arguments `a b` and `c` give `"a b" c`.
  for (size_t i = 1; i < arguments.size(); ++i) {
    if (i > 1) line += ' ';
    line += arguments[i].find(' ') != std::string::npos ? '"' + arguments[i] + '"' : arguments[i];
  }
  return line;
}

bool fuwGetPathAsUString(const CXString& path, char16_t** text) { return path.getNewUString(text); }

void fuwSetPathFromUString(const char16_t* text, CXString* path) { *path = text; }
