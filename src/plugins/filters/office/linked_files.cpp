#include "plugins/filters/office/linked_files.h"

#include <algorithm>
#include <filesystem>

#include "base/error/error.h"
#include "base/text/utf8.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/catalog/referenced_assets.h"
#include "plugins/filters/office/foreign_text.h"

namespace {

using Asset = CInterfacePtr<IAssetAccess>;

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
    for (; i + 2 < text.size() && text[i] == u'%'; i += 3) {
      bytes += static_cast<char>(hexDigit(text[i + 1]) * 16 + hexDigit(text[i + 2]));
    }
    decoded += text::isValidUtf8(bytes) ? text::fromUtf8(bytes) : foreign_text::fromLatin(bytes);
    if (bytes.empty()) decoded += text[i++];
  }
  return decoded;
}

bool isRegularFile(IAssetAccess* asset) {
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  CXString path;
  std::error_code error;
  if (file) return SUCCEEDED(file->GetPath(&path)) && std::filesystem::is_regular_file(path.toUtf8(), error);
  uint32_t created = 0;
  uint32_t modified = 0;
  return asset && !asset->IsContainer() && SUCCEEDED(asset->GetDates(&created, &modified));
}

bool isFolder(IAssetAccess* asset) { return asset && asset->IsContainer(); }

Asset containerOf(IAssetAccess* asset) {
  Asset container;
  return asset && asset->GetContainer(container.out()) == S_OK ? container : nullptr;
}

/// The child as it is written, else the first that differs only in its capitals.
Asset findChild(IAssetAccess* folder, const CXString& name, bool (*isWanted)(IAssetAccess*), IAssetAccess* source) {
  Asset child;
  if (SUCCEEDED(folder->CreateChild(kFileAssetType, name, 0, child.out())) && isWanted(child)) return child;
  CInterfacePtr<IAssetParser> parser;
  if (FAILED(folder->GetAssetParser(parser.out())) || !parser) return nullptr;
  GUID type;
  while (parser->Next(child.out(), &type) == S_OK && child) {
    CXString childName;
    bool isSource = false;
    if (source) child->IsSameAsset(source, &isSource);
    if (!isSource && SUCCEEDED(child->GetName(&childName)) && childName.equals(name, kCompareIgnoreCase) &&
        isWanted(child)) {
      return child;
    }
  }
  return nullptr;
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
    if (isMac && part.empty() && left[0] == u':') {
      components.emplace_back(u"..");
    } else if (!part.empty() && part != u".") {
      components.emplace_back(part);
    }
    left.remove_prefix(std::min(end + 1, left.size()));
  }
  return components;
}

Asset ResolveRelativePath(const CXString& path, IAssetAccess* document) {
  const auto components = componentsOf(DecodePercentEscapes(path));
  Asset place = containerOf(document);
  for (size_t i = 0; place && i < components.size(); ++i) {
    const bool isLast = i + 1 == components.size();
    place = components[i] == u".." ? containerOf(place)
                                   : findChild(place, components[i], isLast ? isRegularFile : isFolder, nullptr);
  }
  return components.empty() || !isRegularFile(place) ? nullptr : place;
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

Asset FindInDocumentFolder(const CXString& path, IAssetAccess* document) {
  const CXString decoded = path.startsWith(CXString(u"file:"), kCompareIgnoreCase) ? DecodePercentEscapes(path) : path;
  const CXString name = decoded.view().substr(decoded.view().find_last_of(u"\\/:") + 1);
  const Asset folder = containerOf(document);
  return folder && !name.isEmpty() ? findChild(folder, name, isRegularFile, document) : nullptr;
}

}  // namespace

CXString ExtractFieldPath(std::u16string_view code) {
  constexpr std::u16string_view kFieldsWithFiles[] = {u"INCLUDEPICTURE", u"INCLUDETEXT", u"LINK", u"EMBED"};
  if (std::ranges::none_of(kFieldsWithFiles, [&](auto field) { return code.find(field) != code.npos; })) return {};
  CXString path = code;
  if (const size_t start = code.find(u'"'); start != code.npos) {
    path = code.substr(start + 1, code.find(u'"', start + 1) - start - 1);
  }
  path.replaceAllSubstrings(u"\\\\", u"\\");
  return path;
}

bool AddReferencedFiles(IAssetStoreMgr* stores, IAssetAccess* document, IReferencedAssets* references,
                        std::span<const CXString> paths) {
  const ErrorSilencer silence;
  for (const CXString& path : paths.first(std::min(paths.size(), kMostLinkedFiles))) {
    const Asset file = path.isEmpty() ? nullptr : ResolveLinkedPath(path, stores, document);
    if (file && FAILED(references->AddAsset(file))) return false;
  }
  return true;
}

CInterfacePtr<IAssetAccess> ResolveLinkedPath(const CXString& path, IAssetStoreMgr* stores, IAssetAccess* document) {
  const bool isAbsolute =
      path.indexOf(u':') > 0 || path.startsWith(CXString(u"\\\\")) || path.startsWith(CXString(u"/"));
  if (!isAbsolute) return ResolveRelativePath(path, document);
  const Asset file = ResolveAbsolutePath(path, stores);
  return file ? file : FindInDocumentFolder(path, document);
}
