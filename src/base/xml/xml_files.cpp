#include "base/xml/xml_files.h"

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

bool xmlReadFile(const CXString& path, IDOMDocument** document) {
  const auto bytes = platform::readFile(nativePath(path));
  if (!bytes || xmlBufferToDocument(bytes->data(), bytes->size(), document)) return bytes.has_value();
  errno = EBADMSG;
  return false;
}

bool xmlWriteFile(IDOMNode* node, const CXString& path) {
  OwnedHandle text;
  if (!xmlBeautifyNode(node) || !xmlNodeToNewHdl(node, XMLEncoding::kUTF8, text.out())) return false;
  platform::AtomicFile file(nativePath(path));
  return file.write(text.data(), text.size()) && file.commit();
}

bool xmlReadConfigFile(const CXString& name, ConfigFolder first, IDOMDocument** document) {
  if (first == ConfigFolder::kUser) {
    const ErrorSilencer silent;
    if (xmlReadFile(configFilePath(ConfigFolder::kUser, name), document)) return true;
    if (errno != EBADMSG && !platform::meansMissing(errno)) return false;
  }
  return xmlReadFile(configFilePath(ConfigFolder::kCommon, name), document);
}

bool xmlWriteConfigFile(IDOMNode* node, ConfigFolder folder, const CXString& name) {
  const CXString path = configFilePath(folder, name);
  return platform::createFolders(platform::parentPath(nativePath(path))) && xmlWriteFile(node, path);
}

CXString configFilePath(ConfigFolder folder, const CXString& name) {
  const bool isOwn = folder == ConfigFolder::kUser || productInfo().isServer;
  return ofiAppendFileOrFolder(isOwn ? ospGetUserConfDir() : ospGetConfDir(), name);
}
