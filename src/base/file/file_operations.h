// Files and folders by path. These report nothing into the error state (but for `fuwSetFileInfo`):
// a failure leaves its reason in `errno`, which `failFileOperation` can report. A file that is held
// locked, as an open catalog is, is never deleted or overwritten. Safe to call from any thread.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/text/cxstring.h"
#include "platform/system/file.h"

/// The bits of an attribute word. They are stored in records and archives.
enum FileAttribute : uint32_t {
  /// The owner may not write.
  kFileAttributeReadOnly = 0x01,
  /// The name starts with a dot.
  kFileAttributeHidden = 0x02,
  /// Neither a regular file nor a folder.
  kFileAttributeSystem = 0x04,
  kFileAttributeDirectory = 0x10,
  kFileAttributeNormal = 0x80,
  /// A symbolic link; the other bits describe its target.
  kFileAttributeLink = 0x400,
  kInvalidFileAttributes = 0xFFFFFFFF,
};

enum FileKindFlag : uint32_t {
  kFileKindFile = 0x01,
  kFileKindFolder = 0x02,
  kFileKindHidden = 0x04,
  kFileKindTemporary = 0x08,
  kFileKindSystem = 0x10,
};

/// The times are file times (see time_value.h).
struct FileInformation {
  uint32_t attributes = 0;
  uint64_t creationTime = 0;
  uint64_t lastWriteTime = 0;
  uint64_t lastAccessTime = 0;
  int64_t size = 0;
};

struct FileAttributeRecord : FileInformation {
  uint32_t kind = 0;
};

// Both accept files and folders.
bool ofiExistsFile(const CXString& path);
bool ofiExistsFolder(const CXString& path);
uint32_t GetFileAttributes_Unicode(const CXString& path);
bool GetFileAttributesEx_Unicode(const CXString& path, FileInformation* information);
bool ofiGetFileAttributes(const CXString& path, FileAttributeRecord* record);
/// Gives the low seven attribute bits only.
bool fuwGetFileInfo(const CXString& path, FileInformation* information);
/// Sets the write and access times that are not 0. The system keeps the creation time to itself.
bool fuwSetFileInfo(const CXString& path, const FileInformation& information);
/// Only the read-only bit can be changed.
bool SetFileAttributes_Unicode(const CXString& path, uint32_t attributes);
/// 0 or -1, as access(2).
int _access_unicode(const CXString& path, int mode);

platform::File CreateFile_Unicode(const CXString& path, platform::FileAccess access,
                                  platform::FileCreation creation = platform::FileCreation::kOpenExisting);
bool DeleteFile_Unicode(const CXString& path);
bool CopyFile_Unicode(const CXString& source, const CXString& target, bool failIfExists);
/// Files and folders, also across volumes.
bool MoveFile_Unicode(const CXString& source, const CXString& target, bool failIfExists);
/// The file that a symbolic link finally leads to. False, with `target` untouched, for no link.
bool ResolveLink_Unicode(const CXString& path, CXString* target);

bool CreateDirectory_Unicode(const CXString& path);
bool RemoveDirectory_Unicode(const CXString& path);
bool ofiCreateFolder(const CXString& path);
/// With all its content. Links are removed, not followed.
bool ofiDeleteFolder(const CXString& path);
bool ofiRenameFolder(const CXString& oldPath, const CXString& newPath);

/// A walk over the names in a folder, in sorted order.
struct FolderParser {
  std::vector<std::string> names;
  size_t next = 0;
  bool isOpen = false;
};

bool ofiOpenParser(const CXString& folder, FolderParser* parser);
/// Always true; `found` is false at the end. `name` may be null.
bool ofiGetNextParserEntry(FolderParser* parser, CXString* name, bool* found);
bool ofiCloseParser(FolderParser* parser);

/// The temporary folder, with a closing "/".
bool GetTempPath_Unicode(CXString* path);
/// Creates a new, empty, private file in the folder.
bool GetTempFileName_Unicode(const CXString& folder, const CXString& prefix, CXString* path);
bool GetFullPathName_Unicode(const CXString& path, CXString* fullPath);
/// The one name that an existing file has, whatever links lead to it.
bool GetShortPathName_Unicode(const CXString& path, CXString* shortPath);
bool GetCurrentDirectory_Unicode(CXString* path);
/// The file of the module that holds `address`; null stands for the program.
bool GetModuleFileName_Unicode(const void* address, CXString* path);
/// A handle for dlsym, or null.
void* LoadLibrary_Unicode(const CXString& path);
/// The arguments after the program's name, with double quotes around those that hold blanks.
CXString GetCommandLine_Unicode();

/// The path as a new system string, and back.
bool fuwGetPathAsUString(const CXString& path, char16_t** text);
void fuwSetPathFromUString(const char16_t* text, CXString* path);
