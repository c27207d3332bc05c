// The path syntax of a server, which need not be that of this machine. A plain value.
#pragma once

#include <optional>
#include <vector>

#include "base/text/cxstring.h"

class ServerPaths {
 public:
  /// `platform` is what the server's file manager answers.
  explicit ServerPaths(int32_t platform);

  char16_t getSeparator() const { return separator_; }
  /// Without doubled separators.
  CXString normalizeFolderName(const CXString& path) const;
  CXString makePath(const CXString& folder, const CXString& name) const;
  CXString getFileName(const CXString& path) const;
  std::optional<CXString> getParentFolder(const CXString& path) const;
  /// The names that lead from `parent` down to `path`: none for the same folder, and nothing for a path outside it.
  std::optional<std::vector<CXString>> namesBelow(const CXString& parent, const CXString& path) const;

 private:
  std::vector<CXString> namesOf(const CXString& path) const;

  char16_t separator_;
  tStringComparisonMode comparison_;
};
