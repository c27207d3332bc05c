#include "operations/catalogs/catalog_files.h"

#include "base/error/error.h"
#include "base/file/file_error.h"
#include "base/values/value_objects.h"
#include "interfaces/database/db_commands.h"
#include "model/session/pictara.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"

namespace {

/// Shorter files can't tell of what kind they are, and no catalog is that short.
constexpr uint64_t kShortestToAsk = sizeof(FourCC);

/// Nothing when the file can't be asked.
std::optional<bool> isCatalog(const CXString& path) {
  const std::string native = path.toUtf8();
  const auto status = platform::fileStatus(native);
  if (!status && !platform::meansMissing(errno)) return std::nullopt;
  if (!status || status->kind != platform::FileKind::kRegular || status->size < kShortestToAsk) return false;
  // An open catalog is held, and then cannot be read.
  if (platform::isFileHeld(native)) return true;
  const ErrorSilencer quiet;
  const auto& commands = CPictara::g_pILocalDBMgrCommands;
  const auto file = newFileRef(path);
  bool recognised = false;
  if (!commands || !file) return false;
  return SUCCEEDED(commands->checkCatalogFile(file, &recognised)) ? std::optional(recognised) : std::nullopt;
}

}  // namespace

bool checkReplacesNoCatalog(const CXString& path) {
  const auto found = isCatalog(path);
  if (!found) return fail(Error::kReadWriteFailed, path);
  return !*found || reportError(CatalogFileError::kWouldReplaceCatalog, path);
}
