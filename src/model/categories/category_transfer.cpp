#include "model/categories/category_transfer.h"

#include <algorithm>

#include "base/file/file_error.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/categories/category.h"
#include "model/fields/field_error.h"
#include "operations/catalogs/catalog_files.h"
#include "operations/exchange/import.h"
#include "operations/saving/category_metadata.h"
#include "platform/system/atomic_file.h"
#include "services/databases/category_deletion.h"
#include "services/permissions/permissions.h"

namespace category_transfer {
namespace {

/// `write` chooses the categories.
template <class Write>
CInterfacePtr<IDataStream> exportToStream(CExport& exporter, CAppEnv* env, ICatalog* catalog, ICategories* tree,
                                          bool utf8, Write write) {
  const auto stream = newMemoryStream();
  const bool exported =
      stream && exporter.initialize(env, catalog, tree, stream, utf8, LayoutKind::kCategories, /*noProgress=*/true) &&
      write();
  return exported ? stream : nullptr;
}

/// A folder has one category in a catalog, which would move in place of a copy.
bool hasItsFolder(ICategories* target, ICategories* sourceTree, int32_t sourceID) {
  const ErrorSilencer quiet;
  CXString folder;
  int32_t id = 0;
  return SUCCEEDED(sourceTree->getStringValue(sourceID, category_field_uid::kWindowsFolderPath, &folder)) &&
         !folder.isEmpty() && SUCCEEDED(target->findWindowsDirectoryCategory(folder, &id));
}

/// The first alias, else the first category below, else `CCategory::kNone`.
std::optional<int32_t> firstDependent(ICategories* tree, int32_t id) {
  int32_t aliases = 0;
  int32_t kids = 0;
  int32_t dependent = CCategory::kNone;
  if (FAILED(tree->countAliases(id, &aliases)) || FAILED(tree->countKids(id, &kids))) return std::nullopt;
  if (aliases == 0 && kids == 0) return dependent;
  if (FAILED(aliases > 0 ? tree->getIndAlias(id, 0, &dependent) : tree->getIndKid(id, 0, &dependent))) {
    return std::nullopt;
  }
  return dependent;
}

}  // namespace

bool exportToFile(const CatalogReferences& held, CExport::CategoryChoice chosen, const CXString& path, bool utf8) {
  CAppEnv* env = nullptr;
  if (!checkReplacesNoCatalog(path) || !held.session->getDefaultAppEnvByICatalog(held.catalog, &env)) return false;
  const auto count = static_cast<int32_t>(chosen ? chosen->size() : 0);
  CExport exporter;
  const auto stream = exportToStream(exporter, env, held.catalog, held.tree, utf8,
                                     [&] { return exporter.exportCategories(chosen, count, /*visibleOnly=*/false); });
  const auto bytes = stream ? streams::readAll(stream) : std::nullopt;
  if (!bytes) return false;
  platform::AtomicFile file(path.toUtf8());
  if (!file.write(bytes->data(), bytes->size()) || !file.commit()) {
    return failFileOperation(Error::kReadWriteFailed, path);
  }
  return exporter.checkAllWasWritten();
}

std::optional<int32_t> copy(CAppEnv* env, ICatalog* sourceCatalog, ICategories* sourceTree, int32_t sourceID,
                            const CatalogReferences& target, int32_t parentID) {
  if (hasItsFolder(target.tree, sourceTree, sourceID)) {
    fail(FieldError::kNotPossible);
    return std::nullopt;
  }
  CExport exporter;
  const auto stream = exportToStream(exporter, env, sourceCatalog, sourceTree, /*utf8=*/true,
                                     [&] { return exporter.exportCategoryBranch(sourceID); });
  const auto source = queryInterface<ICategories3>(sourceTree);
  CPermissions permissions;
  CImport importer;
  int32_t id = CCategory::kNone;
  const bool ready = stream && source && SUCCEEDED(source->getCategoryPermissions(sourceID, &permissions)) &&
                     importer.initialize(env, target.catalog, target.tree, nullptr, stream, LayoutKind::kCategories,
                                         /*silent=*/true) &&
                     importer.usePermissions(permissions);
  const bool isWhole = ready && importer.ImportCategories(/*merge=*/false, &id, nullptr);
  // A copy that lacks some values belongs there too.
  if (id == CCategory::kNone || FAILED(target.tree->moveCategory(id, parentID)) || !isWhole) return std::nullopt;
  return id;
}

bool deleteWithDependents(CAppEnv* env, const CatalogReferences& held, int32_t id) {
  uint32_t flags = 0;
  if (FAILED(held.tree->getCategory(/*visibleOnly=*/false, id, nullptr, nullptr, &flags, nullptr, nullptr)))
    return false;
  // A search that shows it only for some below it would keep it, when these are gone.
  if (flags & kwReadOnly) return fail(FieldError::kNotPossible);
  if (!duCheckCategoryDeletion(held.catalog, id)) return false;
  std::vector<int32_t> pending{id};
  while (!pending.empty()) {
    const int32_t current = pending.back();
    const auto dependent = firstDependent(held.tree, current);
    if (!dependent) return false;
    if (*dependent == CCategory::kNone) {
      if (!duRemoveCategoryMetadata(env, held.catalog, held.tree.get(), current)) return false;
      if (FAILED(held.tree->deleteCategory(current))) return false;
      pending.pop_back();
    } else if (std::ranges::find(pending, *dependent) == pending.end()) {
      pending.push_back(*dependent);
    } else {
      // Only a damaged tree has such a circle.
      return fail(FieldError::kNotPossible);
    }
  }
  return true;
}

}  // namespace category_transfer
