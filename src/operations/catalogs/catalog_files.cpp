#include "operations/catalogs/catalog_files.h"

#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "interfaces/database/db_commands.h"
#include "model/session/pictara.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"

namespace {

bool isCatalog(const CXString& path) {
  const ErrorSilencer quiet;
  const std::string native = path.toUtf8();
  if (!platform::exists(native)) return false;
  // An open catalog is held, and then cannot be read.
  if (platform::isFileHeld(native)) return true;
  const auto& commands = CPictara::g_pILocalDBMgrCommands;
  const auto file = newFileRef(path);
  bool recognised = false;
  return commands && file && SUCCEEDED(commands->checkCatalogFile(file, &recognised)) && recognised;
}

}  // namespace

bool checkReplacesNoCatalog(const CXString& path) {
  return !isCatalog(path) || reportError(CatalogFileError::kWouldReplaceCatalog, path);
}
