// Paths as text. They are POSIX paths: "/" is the only separator and case counts. No state.
#pragma once

#include <string>

#include "base/text/cxstring.h"

/// The name of the one volume, the root of the file system.
inline constexpr char16_t kRootVolumeLabel[] = u"Computer";

/// The bytes that the system knows the path by. Empty, which names no file, when it holds a zero.
std::string nativePath(const CXString& path);

/// Absolute and without "." and "..". False for an empty path.
bool ofiGetFullPath(const CXString& path, CXString* fullPath);
/// The text after the last "/"; the whole path when there is none or nothing follows it.
CXString ofiGetBaseName(const CXString& path);
/// The text before the last "/"; "/" for "/x", and the whole path when it has no "/".
CXString ofiGetDirName(const CXString& path);
CXString ofiAppendFileOrFolder(const CXString& folder, const CXString& name);
void ofiStripFileNameExtension(CXString* path);
/// What follows "file:" in the path's URI, unescaped: "///a/b" for "/a/b".
CXString ofiGetURI(const CXString& path);
bool ofiGetCurrentFolder(CXString* path);
/// The program's executable.
const char* ofiGetAppPath();

/// A path taken apart. For "/a/b/c/f" the share is empty (the root), the folders are "a/b/c" and
/// the file is "f". A path without separator is all share.
struct PathParts {
  CXString server;
  CXString share;
  CXString folders;
  CXString file;
  /// The path began with two separators: //server/share/folders/file.
  bool isUNC = false;
};

/// Windows paths, as foreign documents and old catalogs hold them, also separate with "\".
enum class PathSyntax { kPosix, kWindows };

PathParts cruSplitPath_Unicode(const CXString& path, PathSyntax syntax = PathSyntax::kPosix);
PathParts cruSplitPath(const char* path, PathSyntax syntax = PathSyntax::kPosix);
