/*
 * Cuts and joins path text at the separator, without asking whether anything exists under the
 * name. The parent spec is built from GetFilePath, and both joining WrapSpec forms go through
 * GetChildSpec.
 */
#include "framework/files/file_spec.h"

#include <algorithm>

namespace {
constexpr char16_t kSeparator = ZT_FileSpec::GetDirectorySeparator();
}

CXString ZT_FileSpec::GetFileName() const { return path_.substring(path_.lastIndexOf(kSeparator) + 1); }

CXString ZT_FileSpec::GetFilePath() const {
  const int32_t last = path_.lastIndexOf(kSeparator);
  // For "/a" the separator is at 0, and max keeps one character, so the folder is "/" and not an
  // empty text.
  return last == CXString::kNotFound ? CXString() : path_.substring(0, std::max(last, 1));
}

ZT_FileSpec ZT_FileSpec::GetParentDirectorySpec() const {
  const CXString parent = GetFilePath();
  // The root's path is "/" again; without the comparison, a walk up the parents would never end.
  return parent.isEmpty() || parent == path_ ? ZT_FileSpec() : ZT_FileSpec(parent, true);
}

ZT_FileSpec ZT_FileSpec::GetChildSpec(const CXString& name, bool isDirectory) const {
  // An empty path adds no separator, so the child stays a bare name instead of landing under the
  // root.
  const bool separated = path_.isEmpty() || path_.view().ends_with(kSeparator);
  return ZT_FileSpec(separated ? path_ + name : path_ + kSeparator + name, isDirectory);
}

void ZT_FileSpec::WrapSpec(const ZT_FileSpec& parent, const CXString& name, bool isDirectory) {
  *this = parent.GetChildSpec(name, isDirectory);
}

void ZT_FileSpec::WrapSpec(const CXString& name, const CXString& directoryPath, bool isDirectory) {
  WrapSpec(ZT_FileSpec(directoryPath, true), name, isDirectory);
}
