/*
 * Reads a numbered picture file whole into a new handle. `findResourceFile` picks the file,
 * starting with the module's default language.
 */
#include "base/resources/jpeg_resource.h"

#include "base/file/path.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/resources/resource_files.h"
#include "platform/system/file.h"

bool rsrcGetJPEGInBuffer(const tRsrcFileRec* module, int32_t number, Handle* picture, int32_t* length) {
  const auto file = findResourceFile(CXString(number) + u".jpg", module->module, uiuGetModuleDefaultLanguage());
  const auto bytes = file ? platform::readFile(nativePath(file->path)) : std::nullopt;
  // A picture that is missing or cannot be read ends here, before `*picture` or `*length` is
  // written.
  if (!bytes || !ummNewHdlFromPtr(bytes->data(), static_cast<int32_t>(bytes->size()), picture)) return false;
  if (length) *length = ommGetHdlSize(*picture);
  return true;
}
