/*
 * Turns a resource's name into a path in the module's ".lproj" folder, and finds, creates, reads
 * or parses the file there. `getResourceFileSpec` builds the paths for the rest. A language that
 * has no folder is first replaced by English; then the language's folder, the English one and the
 * common one are tried in turn. Finding takes the first file that exists, and creating takes the
 * first folder that lets the file be written.
 */
#include "base/resources/resource_files.h"

#include <zlib.h>

#include <cstring>

#include "base/bytes/byte_writer.h"
#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/file/file_error.h"
#include "base/file/path.h"
#include "base/language/language.h"
#include "base/xml/xml_nodes.h"
#include "base/xml/xml_reader.h"
#include "interfaces/values/components_factory.h"
#include "interfaces/values/data_stream.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

namespace {

constexpr ResourceFolder kSearchOrder[] = {ResourceFolder::kOfLanguage, ResourceFolder::kEnglish,
                                           ResourceFolder::kCommon};

/// Modules whose resource folder is not named after their file.
constexpr std::pair<const char16_t*, const char16_t*> kFolderNames[] = {
    {u"Orvid_Lib", u"OrvidLib"}, {u"Pictara", u"App"}, {u"Pictara_7", u"App"}, {u"Folionix", u"App"}};

CXString resourceFolderOf(const CXString& module) {
  const int32_t dot = module.lastIndexOf(u'.');
  // A dot counts as the start of an extension only after the last slash, so "/x.y/Mod" keeps its
  // whole name. "/x/Orvid_Lib.so" loses ".so" here and ends as "/x/OrvidLib.lproj/".
  CXString base = dot > module.lastIndexOf(u'/') ? module.substring(0, dot) : module;
  for (const auto& [ending, name] : kFolderNames) {
    // The loop can go on after a match, because no replacement ends in one of the listed names.
    if (base.endsWith(ending, kCompareIgnoreCase))
      base = base.substring(0, base.length() - CXString(ending).length()) + name;
  }
  return base + u".lproj/";
}

std::optional<ResourceFile> createResourceFile(const CXString& name, const osFileSpec& module, uint8_t language) {
  language = availableResourceLanguage(module, language);
  for (const ResourceFolder folder : kSearchOrder) {
    const CXString path = getResourceFileSpec(name, module, language, folder);
    // Writing an empty file is itself the test whether the folder can be used. It also empties a
    // file of that name that is already there.
    if (platform::replaceFile(nativePath(path), {})) return ResourceFile{path, folder == kSearchOrder[0]};
  }
  // Reported only after all three folders have refused.
  failFileOperation(Error::kFileError, name);
  return std::nullopt;
}

std::optional<std::string> readResourceFile(const std::optional<ResourceFile>& file) {
  // A file that was not found is passed on in silence; one that was found but cannot be read is
  // reported below.
  if (!file) return std::nullopt;
  auto bytes = platform::readFile(nativePath(file->path));
  if (!bytes) failFileOperation(Error::kReadWriteFailed, file->path);
  return bytes;
}

CInterfacePtr<IComponentsFactory> newFactory() { return createInstance<IComponentsFactory>(CLSID_ComponentsFactory); }

}  // namespace

CXString getResourceFileSpec(const CXString& name, const osFileSpec& module, uint8_t language, ResourceFolder folder) {
  // Without a slash the module is not a path that has a folder beside it. It is returned as it
  // stands, and `name` is not used.
  if (module.indexOf(u'/') == CXString::kNotFound) return module;
  if (folder == ResourceFolder::kCommon) return resourceFolderOf(module) + name;
  CXString code;
  const bool ownCode = folder == ResourceFolder::kOfLanguage && language != kLanguageNone;
  // English serves for the English folder, for no language and for a language without a code. In
  // the last two cases the first two steps of the search look at the same path.
  if (!ownCode || !uiuLanguageIDToString(language, &code)) code = u"en";
  return resourceFolderOf(module) + code + u'/' + name;
}

uint8_t availableResourceLanguage(const osFileSpec& module, uint8_t language) {
  // The empty name makes the path that of the language's folder itself.
  return platform::isFolder(nativePath(getResourceFileSpec({}, module, language))) ? language
                                                                                   : uint8_t{kLanguageEnglish};
}

std::optional<ResourceFile> findResourceFile(const CXString& name, const osFileSpec& module, uint8_t language) {
  language = availableResourceLanguage(module, language);
  for (const ResourceFolder folder : kSearchOrder) {
    const CXString path = getResourceFileSpec(name, module, language, folder);
    // `foundAtFirst` refers to the language after the replacement above. If German has no folder,
    // a file in the English one still counts as found at first.
    if (platform::exists(nativePath(path))) return ResourceFile{path, folder == kSearchOrder[0]};
  }
  return std::nullopt;
}

bool openResourceFile(const CXString& name, const osFileSpec& module, uint8_t language, ResourceAccess access,
                      IDataStream** stream, bool* foundAtFirst) {
  const bool forWriting = access == ResourceAccess::kWrite;
  const auto file = forWriting ? createResourceFile(name, module, language) : findResourceFile(name, module, language);
  // Set on failure too, where it is false.
  if (foundAtFirst) *foundAtFirst = file && file->foundAtFirst;
  const auto factory = newFactory();
  return file && factory && SUCCEEDED(factory->openFileStream(file->path, forWriting, stream));
}

uint32_t stampOfFiles(std::span<const CXString> paths) {
  ByteWriter facts;
  for (const CXString& path : paths) {
    // A file without a status adds the default one, so each path gives 20 bytes and the files keep
    // their places in the sum. The stamp thus depends on the order of the paths as well as on
    // sizes and times.
    const auto status = platform::fileStatus(nativePath(path)).value_or(platform::FileStatus());
    facts.u64(status.size).i64(status.modified.seconds).u32(status.modified.nanoseconds);
  }
  return static_cast<uint32_t>(crc32_z(0, facts.view().data(), facts.view().size()));
}

bool convertFileToDOMDocument(const CXString& name, const osFileSpec& module, uint8_t language,
                              const CXString& expectedType, IDOMDocument** document, bool* foundAtFirst) {
  const auto file = findResourceFile(name, module, language);
  if (foundAtFirst) *foundAtFirst = file && file->foundAtFirst;
  const auto bytes = readResourceFile(file);
  // The length runs to the first NUL, so anything after one is not parsed. `c_str()` ends in a
  // NUL, which keeps the count within the buffer.
  if (!bytes || !xmlBufferToDocument(bytes->data(), std::strlen(bytes->c_str()), document)) return false;

  CInterfacePtr<IDOMDocumentType> type;
  // The type is asked of the finished document, so `*document` is already set when another type
  // name makes the answer false.
  return SUCCEEDED((*document)->doctype(type.out())) && xml::nameOf(type) == expectedType;
}

bool getPixmapFromJPEGFile(const CXString& name, const osFileSpec& module, IPixmap** pixmap) {
  // The language is the module default, and the result does not tell which folder the picture came
  // from.
  const auto bytes = readResourceFile(findResourceFile(name, module, uiuGetModuleDefaultLanguage()));
  const auto factory = newFactory();
  return bytes && factory &&
         SUCCEEDED(factory->newPixmapFromJPEG(bytes->data(), static_cast<int32_t>(bytes->size()), pixmap));
}
