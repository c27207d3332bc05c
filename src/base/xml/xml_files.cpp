/*
 * Reads and writes whole XML documents by path, and locates those that hold configuration. Both
 * writers go through `writeFile` and differ only in the line end they pass, while the
 * configuration reader tries one or two folders through `xmlReadFile`. The `errno` left by the
 * first attempt decides whether the second is made.
 */
#include "base/xml/xml_files.h"

#include <algorithm>
#include <cerrno>

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/product/product_info.h"
#include "base/system/system_paths.h"
#include "base/xml/xml_nodes.h"
#include "base/xml/xml_reader.h"
#include "base/xml/xml_writer.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

namespace {

/// To XML all line ends are the same.
bool writeFile(IDOMNode* node, const CXString& path, uint8_t lineEnd) {
  OwnedHandle text;
  if (!xmlBeautifyNode(node) || !xmlNodeToNewHdl(node, XMLEncoding::kUTF8, text.out())) return false;
  std::ranges::replace(text.bytes(), uint8_t{'\r'}, lineEnd);
  platform::AtomicFile file(nativePath(path));
  return file.write(text.data(), text.size()) && file.commit();
}

}  // namespace

bool xmlReadFile(const CXString& path, IDOMDocument** document) {
  const auto bytes = platform::readFile(nativePath(path));
  // Unreadable files return false here with the `errno` of the read; only a failed parse goes on
  // to the next line.
  if (!bytes || xmlBufferToDocument(bytes->data(), bytes->size(), document)) return bytes.has_value();
  errno = EBADMSG;
  return false;
}

bool xmlWriteFile(IDOMNode* node, const CXString& path) { return writeFile(node, path, '\r'); }

bool xmlReadConfigFile(const CXString& name, ConfigFolder first, IDOMDocument** document) {
  if (first == ConfigFolder::kUser) {
    const ErrorSilencer silent;
    if (xmlReadFile(configFilePath(ConfigFolder::kUser, name), document)) return true;
    // Other failures, such as denied access, end here, so the common file does not silently
    // replace a user's file that exists.
    if (errno != EBADMSG && !platform::meansMissing(errno)) return false;
  }
  return xmlReadFile(configFilePath(ConfigFolder::kCommon, name), document);
}

bool xmlWriteConfigFile(IDOMNode* node, ConfigFolder folder, const CXString& name) {
  const CXString path = configFilePath(folder, name);
  // People edit these. With carriage returns the file would be one line to them, which goes as a whole.
  return platform::createFolders(platform::parentPath(nativePath(path))) && writeFile(node, path, '\n');
}

CXString configFilePath(ConfigFolder folder, const CXString& name) {
  // On a server both folders are the user's, so falling back from `kUser` to `kCommon` tries the
  // same path again.
  const bool isOwn = folder == ConfigFolder::kUser || productInfo().isServer;
  return ofiAppendFileOrFolder(isOwn ? ospGetUserConfDir() : ospGetConfDir(), name);
}
