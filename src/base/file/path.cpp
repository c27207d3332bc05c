/*
 * Cuts and joins paths as text; only the full path, the current folder and the executable are
 * asked of the platform layer. The splitter finds the last separator first, to set the file apart,
 * then consumes the rest from the left with takeComponent. Functions that return false leave their
 * output as it was.
 */
#include "base/file/path.h"

#include <utility>

#include "platform/system/file_system.h"
#include "platform/system/folders.h"

namespace {

using View = std::u16string_view;

/// Takes the text up to the next separator, and that separator.
View takeComponent(View& text, View separators) {
  // Without a separator the component is the whole text, and the min keeps remove_prefix within
  // it.
  const View component = text.substr(0, text.find_first_of(separators));
  text.remove_prefix(std::min(component.size() + 1, text.size()));
  return component;
}

}  // namespace

std::string nativePath(const CXString& path) {
  return path.indexOf(u'\0') == CXString::kNotFound ? path.toUtf8() : std::string();
}

bool ofiGetFullPath(const CXString& path, CXString* fullPath) {
  const std::string native = nativePath(path);
  if (!native.empty()) *fullPath = platform::absolutePath(native);
  return !native.empty();
}

CXString ofiGetBaseName(const CXString& path) {
  const CXString name = path.substring(path.lastIndexOf(u'/') + 1);
  return name.isEmpty() ? path : name;
}

CXString ofiGetDirName(const CXString& path) {
  const int32_t slash = path.lastIndexOf(u'/');
  // The max keeps the slash of "/x", found at 0, where a cut at 0 would leave nothing.
  return slash == CXString::kNotFound ? path : path.substring(0, std::max(slash, 1));
}

CXString ofiAppendFileOrFolder(const CXString& folder, const CXString& name) {
  // An empty folder is the current one; a separator would make it the root.
  const bool needsSeparator = !name.isEmpty() && !folder.isEmpty() && !folder.view().ends_with(u'/');
  return needsSeparator ? folder + u'/' + name : folder + name;
}

void ofiStripFileNameExtension(CXString* path) {
  const int32_t dot = path->lastIndexOf(u'.');
  // A dot before the last slash belongs to a folder, so "a.b/c" stays. With neither character both
  // positions are equal and nothing is cut.
  if (dot > path->lastIndexOf(u'/')) *path = path->substring(0, dot);
}

CXString ofiGetURI(const CXString& path) {
  if (path.view().starts_with(u"//")) return path;
  return (path.view().starts_with(u'/') ? u"//" : u"///") + path;
}

bool ofiGetCurrentFolder(CXString* path) {
  const auto folder = platform::currentFolder();
  if (folder) *path = *folder;
  return folder.has_value();
}

const char* ofiGetAppPath() { return platform::executablePath().c_str(); }

PathParts cruSplitPath_Unicode(const CXString& path, PathSyntax syntax) {
  const View separators = syntax == PathSyntax::kWindows ? u"\\/" : u"/";
  const size_t last = path.view().find_last_of(separators);
  if (last == View::npos) return {.share = path};

  PathParts parts{.file = path.view().substr(last + 1)};
  View rest = path.view().substr(0, last);
  // For "/f" the rest is empty and find_first_not_of gives npos, so without the size test it would
  // pass for a network path.
  parts.isUNC = rest.size() >= 2 && rest.find_first_not_of(separators) >= 2;
  if (parts.isUNC) {
    rest.remove_prefix(2);
    // In "//server/share" the last component was taken for the file, though it is the share. This
    // must be judged before takeComponent consumes the server.
    const bool endsWithShare = rest.find_first_of(separators) == View::npos;
    parts.server = takeComponent(rest, separators);
    if (endsWithShare) {
      std::swap(parts.share, parts.file);
      return parts;
    }
  }
  parts.share = takeComponent(rest, separators);
  parts.folders = rest;
  return parts;
}

PathParts cruSplitPath(const char* path, PathSyntax syntax) { return cruSplitPath_Unicode(path, syntax); }
