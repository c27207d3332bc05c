/*
 * Finds the files that a document names by paths from other machines. LinkedFiles::find sorts a
 * path into absolute or relative: an absolute one is tried as a local path and then by its last
 * name beside the document, a relative one is walked folder by folder from there. ExtractFieldPath
 * supplies paths from the code of Word fields, and addTo passes what was found to the record. The
 * listing of the document's folder, folder_, is shared by all lookups of one LinkedFiles.
 */
#include "plugins/filters/office/linked_files.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/text/utf8.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/referenced_assets.h"
#include "plugins/filters/office/foreign_text.h"
#include "plugins/sdk/store/companions.h"

namespace {

using Asset = CInterfacePtr<IAssetAccess>;

// Any other character counts as 0, so a malformed escape still gives a byte.
int hexDigit(char16_t c) {
  if (c >= u'0' && c <= u'9') return c - u'0';
  if (c >= u'a' && c <= u'f') return c - u'a' + 10;
  if (c >= u'A' && c <= u'F') return c - u'A' + 10;
  return 0;
}

/// A run of escapes is UTF-8 when it is valid as such.
CXString DecodePercentEscapes(const CXString& path) {
  std::u16string decoded;
  const std::u16string_view text = path;
  for (size_t i = 0; i < text.size();) {
    std::string bytes;
    // Whole runs are collected because one character may take several escapes: %C3%A9 is one
    // letter in UTF-8, while %E9 alone is not valid and is read as Latin. A percent sign with
    // fewer than two characters behind it is copied as it is.
    for (; i + 2 < text.size() && text[i] == u'%'; i += 3) {
      bytes += static_cast<char>(hexDigit(text[i + 1]) * 16 + hexDigit(text[i + 2]));
    }
    decoded += text::isValidUtf8(bytes) ? text::fromUtf8(bytes) : foreign_text::fromLatin(bytes);
    if (bytes.empty()) decoded += text[i++];
  }
  return decoded;
}

// The exact spelling goes first, since a folder may hold two names that differ only in case.
Asset findAnyCase(SearchedFolder& folder, const CXString& name, SearchedFolder::Kind kind) {
  const Asset found = folder.find(name, kind);
  return found ? found : folder.findIgnoringCase(name, kind);
}

/// The components of a path, with "" and "." left out and the Macintosh's "::" as "..".
std::vector<CXString> componentsOf(const CXString& path) {
  const bool isMac = path.startsWith(CXString(u":"));
  const std::u16string_view separators = isMac ? u":/" : u"\\/";
  std::u16string_view left = path.view().substr(isMac);
  std::vector<CXString> components;
  while (!left.empty()) {
    const size_t end = std::min(left.find_first_of(separators), left.size());
    const std::u16string_view part = left.substr(0, end);
    // Without its first colon, ":a::b" is "a::b". The empty part between the two colons becomes
    // "..", which gives a, .., b.
    if (isMac && part.empty() && left[0] == u':') {
      components.emplace_back(u"..");
    } else if (!part.empty() && part != u".") {
      components.emplace_back(part);
    }
    left.remove_prefix(std::min(end + 1, left.size()));
  }
  return components;
}

/// A path as seen from the folder.
Asset ResolveRelativePath(const CXString& path, SearchedFolder& start) {
  using Kind = SearchedFolder::Kind;
  const auto components = componentsOf(DecodePercentEscapes(path));
  // A path that ends in ".." names a folder, not a file.
  if (components.empty() || components.back() == u"..") return nullptr;
  // The folder that most paths start from keeps its listing.
  std::optional<SearchedFolder> further;
  for (size_t i = 0; i + 1 < components.size(); ++i) {
    SearchedFolder& place = further ? *further : start;
    Asset next = components[i] == u".." ? folderOf(place.access()) : findAnyCase(place, components[i], Kind::kFolder);
    if (!next) return nullptr;
    // place may refer to the very folder that is replaced here, so next has to be found before.
    further.emplace(std::move(next));
  }
  return findAnyCase(further ? *further : start, components.back(), Kind::kFile);
}

/// The path on this machine that a POSIX path or a file URL names; empty for any other.
CXString localPath(const CXString& path) {
  constexpr std::u16string_view kScheme = u"file://";
  if (path.startsWith(CXString(u"/"))) return path;
  if (!path.startsWith(CXString(kScheme), kCompareIgnoreCase)) return {};
  const CXString rest = path.substring(kScheme.size());
  return rest.startsWith(CXString(u"/")) ? DecodePercentEscapes(rest) : CXString();
}

Asset ResolveAbsolutePath(const CXString& path, IAssetStoreMgr* stores) {
  const CXString local = localPath(path);
  Asset file;
  if (local.isEmpty() || FAILED(stores->CreateFileAssetAccess(local, file.out()))) return nullptr;
  return isRegularFile(file) ? file : nullptr;
}

Asset FindInFolder(const CXString& path, SearchedFolder& folder) {
  // Decoded before the split, since an escape may stand for a separator.
  const CXString decoded = path.startsWith(CXString(u"file:"), kCompareIgnoreCase) ? DecodePercentEscapes(path) : path;
  // Without a separator the search gives npos, and adding 1 wraps it to 0, so the whole text is
  // the name.
  const CXString name = decoded.view().substr(decoded.view().find_last_of(u"\\/:") + 1);
  return name.isEmpty() ? nullptr : findAnyCase(folder, name, SearchedFolder::Kind::kFile);
}

}  // namespace

CXString ExtractFieldPath(std::u16string_view code) {
  constexpr std::u16string_view kFieldsWithFiles[] = {u"INCLUDEPICTURE", u"INCLUDETEXT", u"LINK", u"EMBED"};
  if (std::ranges::none_of(kFieldsWithFiles, [&](auto field) { return code.find(field) != code.npos; })) return {};
  CXString path = code;
  if (const size_t start = code.find(u'"'); start != code.npos) {
    // If the closing quote is missing, the length is too large and substr stops at the end of the
    // code.
    path = code.substr(start + 1, code.find(u'"', start + 1) - start - 1);
  }
  // Field codes write each backslash twice.
  path.replaceAllSubstrings(u"\\\\", u"\\");
  return path;
}

LinkedFiles::LinkedFiles(IAssetStoreMgr* stores, IAssetAccess* document) : stores_(stores), document_(document) {
  if (const Asset folder = folderOf(document)) folder_.emplace(folder);
}

Asset LinkedFiles::find(const CXString& path) {
  const bool isAbsolute =
      path.indexOf(u':') > 0 || path.startsWith(CXString(u"\\\\")) || path.startsWith(CXString(u"/"));
  Asset file = isAbsolute ? ResolveAbsolutePath(path, stores_) : nullptr;
  if (!file && folder_) file = isAbsolute ? FindInFolder(path, *folder_) : ResolveRelativePath(path, *folder_);
  // A document that names itself is no reference.
  return isSameAsset(file, document_) ? nullptr : file;
}

bool LinkedFiles::addTo(IReferencedAssets* references, std::span<const CXString> paths) {
  const ErrorSilencer silence;
  for (const CXString& path : paths.first(std::min(paths.size(), kMostLinkedFiles))) {
    const Asset file = path.isEmpty() ? nullptr : find(path);
    if (file && FAILED(references->AddAsset(file))) return false;
  }
  return true;
}
