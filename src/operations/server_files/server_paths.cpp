/*
 * Takes server paths apart and joins them as text, without asking the server. The platform number
 * settles the separator and the comparison once: backslash and no regard to case for Windows,
 * slash and exact case otherwise. `namesBelow` compares lists of names from `namesOf`, which skips
 * empty ones, so doubled or trailing separators do not matter there.
 */
#include "operations/server_files/server_paths.h"

#include <algorithm>

#include "interfaces/database/remote_file_manager.h"

ServerPaths::ServerPaths(int32_t platform)
    : separator_(platform == remote_file::kWindowsPlatform ? u'\\' : u'/'),
      comparison_(platform == remote_file::kWindowsPlatform ? kCompareIgnoreCase : kCompareExact) {}

CXString ServerPaths::normalizeFolderName(const CXString& path) const {
  std::u16string normal;
  for (const char16_t unit : path.view()) {
    if (unit != separator_ || !normal.ends_with(separator_)) normal += unit;
  }
  return normal;
}

CXString ServerPaths::makePath(const CXString& folder, const CXString& name) const {
  return folder.view().ends_with(separator_) ? folder + name : folder + separator_ + name;
}

CXString ServerPaths::getFileName(const CXString& path) const {
  // Without a separator `rfind` gives `npos`, and adding 1 wraps to 0, so the whole path is the
  // name.
  return path.view().substr(path.view().rfind(separator_) + 1);
}

std::optional<CXString> ServerPaths::getParentFolder(const CXString& path) const {
  const std::u16string_view text = path.view();
  const size_t last = text.rfind(separator_);
  if (last == text.npos || text.size() < 2) return std::nullopt;
  // At least one character stays, so the parent of `/a` is `/` and not an empty path.
  return normalizeFolderName(text.substr(0, std::max<size_t>(last, 1)));
}

std::optional<std::vector<CXString>> ServerPaths::namesBelow(const CXString& parent, const CXString& path) const {
  const auto above = namesOf(parent);
  const auto names = namesOf(path);
  const auto [unmatched, below] = std::ranges::mismatch(
      above, names, [&](const CXString& a, const CXString& b) { return a.equals(b, comparison_); });
  if (unmatched != above.end()) return std::nullopt;
  return std::vector(below, names.end());
}

std::vector<CXString> ServerPaths::namesOf(const CXString& path) const {
  std::vector<CXString> names;
  for (std::u16string_view rest = path.view(); !rest.empty();) {
    const size_t end = std::min(rest.find(separator_), rest.size());
    if (end > 0) names.emplace_back(rest.substr(0, end));
    // The last name has no separator after it, and `end + 1` would then pass the end.
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return names;
}
