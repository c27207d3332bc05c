// Finds and opens the files in a module's resource folder, <module>.lproj/<language>/<file>. A file is looked for in
// the folder of the language, then in "en", then in the resource folder itself. A missing file reports no error.
// Safe to call from any thread.
#pragma once

#include <optional>
#include <span>

#include "base/text/cxstring.h"
#include "platform/com/interface_ptr.h"

struct IDataStream;
struct IDOMDocument;
struct IPixmap;

enum class ResourceFolder { kOfLanguage, kEnglish, kCommon };
enum class ResourceAccess { kRead, kWrite };

/// Where the file would lie; with an empty name, the folder with a final "/".
CXString getResourceFileSpec(const CXString& name, const osFileSpec& module, uint8_t language,
                             ResourceFolder folder = ResourceFolder::kOfLanguage);

struct ResourceFile {
  CXString path;
  /// It lies in the first folder that was tried.
  bool foundAtFirst = false;
};

std::optional<ResourceFile> findResourceFile(const CXString& name, const osFileSpec& module, uint8_t language);

/// The language itself when the module has a folder for it, else English.
uint8_t availableResourceLanguage(const osFileSpec& module, uint8_t language);

/// For writing, the file is created or emptied in the first folder that allows it.
bool openResourceFile(const CXString& name, const osFileSpec& module, uint8_t language, ResourceAccess access,
                      IDataStream** stream, bool* foundAtFirst = nullptr);

/// Another number once one of the files has another size or time. A cache keeps it, since a file that comes with an
/// update may well be older than the cache of its predecessor.
uint32_t stampOfFiles(std::span<const CXString> paths);

/// True only when the document type has the expected name, but any document that could be read is handed out.
bool convertFileToDOMDocument(const CXString& name, const osFileSpec& module, uint8_t language,
                              const CXString& expectedType, IDOMDocument** document, bool* foundAtFirst = nullptr);

/// Looks for the file in the language in force.
bool getPixmapFromJPEGFile(const CXString& name, const osFileSpec& module, IPixmap** pixmap);
