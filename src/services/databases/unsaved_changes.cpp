#include "services/databases/unsaved_changes.h"

#include <algorithm>
#include <utility>

#include "base/error/error.h"
#include "base/error/error_state.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "platform/com/interface_ptr.h"

namespace {

constexpr int32_t kCatalogFileGone = 8073;

std::vector<CXString> accepted;

}  // namespace

std::optional<CXString> duSaveOrExplain(IDatabase* database, bool* isFileGone) {
  const auto file = queryInterface<IQorDB>(database);
  const ErrorKeeper toldWithTheQuestion;
  if (!file || SUCCEEDED(file->commitForShutdown())) return std::nullopt;
  if (isFileGone) *isFileGone = pendingErrorCode() == kCatalogFileGone;
  return takePendingErrorText();
}

LossAccepted::LossAccepted(std::vector<CXString> paths) : outer_(std::exchange(accepted, std::move(paths))) {}
LossAccepted::~LossAccepted() { accepted = outer_; }

bool LossAccepted::isFor(IDatabase* database) {
  CXString path;
  return !accepted.empty() && SUCCEEDED(database->getFilePath(&path)) && std::ranges::count(accepted, path) > 0;
}
