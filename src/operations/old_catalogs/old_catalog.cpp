/*
 * Opens an old catalog with the reader for its version, and converts it into a new one.
 * convertTo() builds the new catalog in a draft folder beside the target, has convertInto() fill
 * it, closes it and only then moves it into place. Until that move the target is left alone, so a
 * failure or a cancellation costs nothing but the draft.
 */
#include "operations/old_catalogs/old_catalog.h"

#include "base/com/registry.h"
#include "base/file/path.h"
#include "base/util/scope_guard.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "model/fields/plug_in_fields.h"
#include "operations/old_catalogs/version4_catalog.h"
#include "operations/old_catalogs/version6_catalog.h"
#include "platform/system/file_system.h"

namespace {

/// A folder beside the new catalog, in which that is built. Whatever is left in it goes with the object.
class DraftFolder {
 public:
  explicit DraftFolder(const std::string& target) : target_(platform::realPath(target).value_or(target)) {
    constexpr int kTries = 100;
    const std::string stem = platform::joinPath(platform::parentPath(target_), ".incomplete-");
    // A name already taken leads to the next number; any other error ends the search and is kept
    // for exists(). path_ is set only for a folder created here, so the destructor cannot remove
    // one that was there before.
    for (int number = 1; number <= kTries && path_.empty(); ++number) {
      const std::string path = stem + std::to_string(number);
      if (platform::createFolder(path)) {
        path_ = path;
      } else if ((error_ = errno) != EEXIST) {
        break;
      }
    }
  }
  DraftFolder(const DraftFolder&) = delete;
  DraftFolder& operator=(const DraftFolder&) = delete;
  ~DraftFolder() {
    if (!path_.empty()) platform::removeTree(path_);
  }

  bool exists() const { return !path_.empty() || fail(Error::kCannotChangeFile, target_, SystemError{error_}); }
  /// Of the same name as the target, since a catalog is first named after its file.
  std::string catalogPath() const { return platform::joinPath(path_, platform::fileName(target_)); }

  bool putInPlace(platform::Existing existing) {
    if (!platform::movePath(catalogPath(), target_, existing)) {
      return fail(OldCatalogError::kCannotReplace, target_, SystemError{errno});
    }
    // The move has succeeded by now, so the outcome of this does not change the result.
    platform::syncFolder(platform::parentPath(target_));
    return true;
  }

 private:
  std::string target_;
  std::string path_;
  int error_ = 0;
};

CXString nameAfterFile(const CXString& path) {
  const CXString file = ofiGetBaseName(path);
  const CXString extension = kCatalogExtension;
  // A file named by the extension alone keeps it, as its name would be empty otherwise.
  const bool cut = file.length() > extension.length() && file.endsWith(extension, kCompareIgnoreCase);
  return cut ? file.substring(0, file.length() - extension.length()) : file;
}

/// With the built-in layout, whatever fields the user's own new catalogs have: the old values need theirs.
bool CreateConvertedCatalog(const std::string& path, const CXString& name, CInterfacePtr<IDatabase>* database,
                            CInterfacePtr<ICatalog>* catalog) {
  const auto layout = createInstance<IDatabasePrivate>(CLSID_BuiltInLayout);
  const auto engine = createInstance<IQorDB>(CLSID_QorDatabase);
  if (!layout || !engine || FAILED(engine->createWithLayout(layout, newFileRef(path))) ||
      FAILED(engine->saveWhenClosed())) {
    return false;
  }
  *database = engine.as<IDatabase>();
  *catalog = createInstance<ICatalog>(CLSID_Catalog);
  // Both results are assigned before these steps, so that convertTo() can close the database even
  // when one of them fails.
  return SUCCEEDED((*database)->setCatalogName(name)) && *catalog &&
         SUCCEEDED((*catalog)->initialize(*database, nullptr, nullptr, nullptr)) && addPlugInFields(*catalog);
}

}  // namespace

std::unique_ptr<OldCatalog> OldCatalog::open(const CXString& path) {
  std::unique_ptr<OldCatalog> catalog;
  if (db4IsCatalog(path)) {
    catalog = Version4Catalog::open(path);
  } else {
    catalog = Version6Catalog::open(path);
  }
  // Set here for either version. convertTo() names the new catalog after it and recognizes the old
  // file by it.
  if (catalog) catalog->path_ = path;
  return catalog;
}

ConversionOutcome OldCatalog::convertTo(const CXString& newPath, IAssetStoreMgr* stores, IProgress* dialog) {
  const std::string target = nativePath(newPath);
  const auto existing = platform::fileStatus(target);
  const auto own = platform::fileStatus(nativePath(path_));
  // Compares the files rather than the paths, since two different paths may lead to one file.
  if (existing && own && existing->isSameFile(*own)) {
    fail(OldCatalogError::kOntoItself);
    return ConversionOutcome::kFailed;
  }

  // Declared before the database and the catalog, so it is destroyed after them, and the folder
  // goes when they have been released.
  DraftFolder draft(target);
  ConversionProgress progress(dialog);
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<ICatalog> catalog;
  bool converted = draft.exists() &&
                   CreateConvertedCatalog(draft.catalogPath(), nameAfterFile(path_), &database, &catalog) &&
                   convertInto({database, catalog, stores}, &progress);
  // A close writes what is still in memory, for which there may be no room.
  if (database) converted = SUCCEEDED(database->closeCatalog()) && converted;
  // Tested before converted, as a conversion that was cancelled may also report failure. The error
  // is cleared because the user asked for this.
  if (progress.isCancelled() || isPendingError(Error::kUserCancel)) {
    uerResetError_func();
    return ConversionOutcome::kCancelled;
  }
  // Only a file that was there at first was meant to be replaced.
  const auto replaced = existing ? platform::Existing::kReplace : platform::Existing::kKeep;
  if (!converted || !draft.putInPlace(replaced)) return ConversionOutcome::kFailed;
  // What noteLoss() has reported does not keep the catalog from its place; it only changes the
  // outcome.
  return progress.isComplete() ? ConversionOutcome::kComplete : ConversionOutcome::kIncomplete;
}
