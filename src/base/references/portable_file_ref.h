// File references (base/file/file_ref.h) that also remember the path as it was given, their parts as strings, and a
// few services for names and paths. A reference handed out belongs to the caller. There is no state.
#pragma once

#include "base/memory/handle.h"

class CXString;

/// The path may be relative.
bool ufiMakeFileRefFromFullPath(const CXString& path, Handle* reference);

bool ufiGetFullPath(ConstHandle reference, CXString* path);

/// The path as it was given, if the reference has that.
bool ufiGetRelativePath(ConstHandle reference, CXString* path, bool* present);
bool ufiGetFileName(ConstHandle reference, CXString* name);
bool ufiGetVolName(ConstHandle reference, CXString* name);
bool ufiGetFolderCount(ConstHandle reference, int32_t* count);
bool ufiGetFolderName(ConstHandle reference, int32_t index, CXString* name);

/// Reports nothing.
bool ufiIsValidFileRef(ConstHandle reference);

/// An empty file, in place of any that was there.
bool ufiCreateNewFile(const CXString& path);

/// Replaces by "_" the characters that some file system forbids in a name.
void ufiSubstituteSecureName(CXString* name);

/// For Windows paths in foreign documents: what follows "file:" in their URI. False for a path with a drive letter.
/// The paths of this machine go through `ofiGetURI`.
bool ufiGetURIfromWindowsPath(const CXString& path, CXString* uri);
