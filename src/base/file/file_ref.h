// File references: record packs that name a file by its path, volume, folder list and name.
//
// A reference belongs to its caller, who frees it with `ofiDisposeFileRef`. Failures are left in
// the thread's error state unless a function says otherwise. Safe to call from any thread.
#pragma once

#include <cstdint>

#include "base/memory/handle.h"
#include "base/text/cxstring.h"
#include "platform/com/four_cc.h"
#include "platform/system/file.h"

namespace file_ref {

inline constexpr auto kPathKey = "PaNm"_fcc;
inline constexpr auto kFoldersKey = "FolL"_fcc;
inline constexpr auto kFileNameKey = "FilN"_fcc;
inline constexpr auto kVolumeKey = "VolN"_fcc;
inline constexpr auto kPathRecordsKey = "Wind"_fcc;
inline constexpr auto kServerKey = "Serv"_fcc;

}  // namespace file_ref

/// Time values.
struct FileTimePair {
  uint32_t created = 0;
  uint32_t modified = 0;
};

bool ofiMakeWinFileRef(const CXString& path, Handle* reference);
bool ofiMakeMinimalFileRef(const CXString& path, Handle* reference);
/// Fills an existing record.
bool ofiAddWinFileRef(const CXString& path, Handle reference);
/// The reference that stands for "no file yet".
bool ofiMakeDefaultFileRef(Handle* reference);
/// A file that does not exist yet, in a temporary folder that only this user can enter.
bool ofiMakeTempFileRef(const CXString& prefix, Handle* reference);
void ofiDisposeFileRef(Handle reference);

bool ofiGetPathFromWinFileRef(Handle reference, CXString* path);
/// The path, and true only when the file exists.
bool ofiResolveWinFileRef(Handle reference, CXString* path);
/// Reports nothing.
bool ofiFileExists(Handle reference);
/// Whether both name the same existing file. Reports nothing.
bool ofiFilesEqual(Handle a, Handle b);

bool ofiGetFileInfo(Handle reference, FileTimePair* times);
/// Sets nothing; true when the file exists.
bool ofiSetFileInfo(Handle reference, const FileTimePair* times);
/// Busy means that somebody holds a lock on the file.
bool ofiFileIsOpen(Handle reference, bool* busy);
/// At most 0xFFFFFFFF, and 0 for a missing file. Always true.
bool ofiGetFileVolSpace(Handle reference, uint32_t* freeBytes);

// Creating also refreshes the reference from its path.
bool ofiCreate(Handle reference);
bool ofiCreateDir(Handle reference);
bool ofiDelete(Handle reference);
/// See `ofiOpenFile`.
bool ofiOpen(Handle reference, platform::FileAccess access, platform::File* file);
