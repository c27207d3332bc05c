#include "services/databases/unsaved_changes.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <utility>

#include "base/error/error.h"
#include "base/error/error_state.h"
#include "interfaces/database/broken_off_file.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/file_system.h"

namespace {

constexpr int32_t kCatalogFileGone = 8073;
constexpr int32_t kCatalogOverwritten = 8074;

std::vector<CXString> accepted;

SavingTrouble troubleOf(IDatabase* database, int32_t error) {
  if (error == kCatalogFileGone) return SavingTrouble::kFileGone;
  if (error == kCatalogOverwritten) return SavingTrouble::kForGood;
  return duIsBrokenOff(database) ? SavingTrouble::kBrokenOff : SavingTrouble::kPassing;
}

}  // namespace

std::optional<CXString> duSaveOrExplain(IDatabase* database, SavingTrouble* trouble) {
  const auto file = queryInterface<IQorDB>(database);
  bool isSaved = true;
  const SavedError failure = SavedError::of([&] { isSaved = !file || SUCCEEDED(file->commitForShutdown()); });
  if (isSaved) return std::nullopt;
  if (trouble) *trouble = troubleOf(database, failure.code());
  return failure.text();
}

bool duIsBrokenOff(IDatabase* database) {
  const auto file = queryInterface<IBrokenOffFile>(database);
  bool brokenOff = false;
  return file && SUCCEEDED(file->isBrokenOff(&brokenOff)) && brokenOff;
}

CXString duPathForCopy(const std::string& file, const std::string& mark) {
  const std::filesystem::path source = file;
  for (int number = 1;; ++number) {
    const std::string numbered = number == 1 ? mark : mark + ' ' + std::to_string(number);
    std::string copy =
        source.parent_path() / (source.stem().string() + " (" + numbered + ")" + source.extension().string());
    if (platform::isMissing(copy, platform::Links::kKeep)) return copy;
    if (errno != EEXIST) return {};
  }
}

bool duKeepChangesInCopy(IDatabase* database) {
  const ErrorSilencer quiet;
  CXString path;
  if (FAILED(database->getFilePath(&path))) return false;
  const CXString copy = duPathForCopy(path.toUtf8(), "kept changes");
  return !copy.isEmpty() && SUCCEEDED(database->backupTo(copy, nullptr, nullptr));
}

LossAccepted::LossAccepted(std::vector<CXString> paths) : outer_(std::exchange(accepted, std::move(paths))) {}
LossAccepted::~LossAccepted() { accepted = outer_; }

bool LossAccepted::isFor(IDatabase* database) {
  CXString path;
  return !accepted.empty() && SUCCEEDED(database->getFilePath(&path)) && std::ranges::count(accepted, path) > 0;
}
