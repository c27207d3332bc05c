/*
 * Decides what a session's user may do by asking the user context, and which named sets may be
 * used. Catalog questions first find out whether the catalog is remote, and a local one is allowed
 * without looking at the user. The `check` methods wrap the `has` methods and add the error
 * report. For a collection, the names allowed by its catalogs are intersected, and failure with
 * one catalog fails the whole request.
 */
#include "services/permissions/permission_helper.h"

#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/users/user_context.h"

namespace {

constexpr int32_t kNoCategory = -1;

// Without a session there is no user, which the callers treat as a denial.
CRefPtr<CUserContext> userOf(CPictaraSession* session) { return session ? session->peekUserContext() : nullptr; }

bool reportUnless(bool granted, const CXString& permission) {
  return granted || reportError(ClassesError::kPermissionDenied, permission);
}

/// The names that every catalog allows, in the order of the first.
template <class CatalogAt>
bool allowedInAll(FourCC kind, CPictaraSession* session, int32_t count, CatalogAt catalogAt, CListOf<CXString>* names) {
  for (int32_t index = 0; index < count; ++index) {
    const CInterfacePtr<ICatalog> catalog = catalogAt(index);
    CListOf<CXString> allowed;
    // A catalog that cannot be fetched or asked ends the search with false; `names` may then hold
    // a partial result.
    if (!catalog || !CPermissionHelper::getAllowedSets(kind, session, catalog, &allowed)) return false;
    if (index == 0) *names = allowed;
    // Keeps only names that this catalog allows too: A, B, C from the first and C, A from the
    // second leave A, C. For the first catalog nothing is removed.
    std::erase_if(names->items(), [&](const CXString& name) { return !allowed.contains(name); });
  }
  return true;
}

}  // namespace

bool CPermissionHelper::hasPermission(CPictaraSession* session, ICatalog* catalog, const CXString& permission) {
  if (!catalog || permission.isEmpty()) return fail(ClassesError::kBadArgument);
  bool remote = false;
  // A catalog that cannot tell whether it is remote is refused, not taken as local.
  if (FAILED(catalog->getIsRemote(&remote))) return false;
  if (!remote) return true;
  const auto user = userOf(session);
  return user && user->hasPermission(permission, catalog);
}

bool CPermissionHelper::checkPermission(CPictaraSession* session, ICatalog* catalog, const CXString& permission) {
  // Tested here as well as in `hasPermission`, so that a bad argument is not reported as a denial
  // on top.
  if (!catalog || permission.isEmpty()) return fail(ClassesError::kBadArgument);
  return reportUnless(hasPermission(session, catalog, permission), permission);
}

// Makes no test for a local catalog itself but leaves the decision to the user context, so a
// session without a user is denied.
bool CPermissionHelper::hasPermission(CPictaraSession* session, IAssetTag* record, const CXString& permission) {
  const auto user = userOf(session);
  return record && user && user->hasPermission(permission, record);
}

bool CPermissionHelper::checkPermission(CPictaraSession* session, IAssetTag* record, const CXString& permission) {
  if (!record) return fail(ClassesError::kBadArgument);
  return reportUnless(hasPermission(session, record, permission), permission);
}

bool CPermissionHelper::hasPermission(CPictaraSession* session, ICategories* categories, int32_t categoryID,
                                      const CXString& permission) {
  const auto user = userOf(session);
  // `kNoCategory` is denied before the user is asked. In `checkPermission` it is therefore
  // reported as a denial, while null `categories` is a bad argument.
  return categories && categoryID != kNoCategory && user && user->hasPermission(permission, categories, categoryID);
}

bool CPermissionHelper::checkPermission(CPictaraSession* session, ICategories* categories, int32_t categoryID,
                                        const CXString& permission) {
  if (!categories) return fail(ClassesError::kBadArgument);
  return reportUnless(hasPermission(session, categories, categoryID, permission), permission);
}

bool CPermissionHelper::isWritable(ICatalog* catalog, bool onceUnlocked) {
  // Failing calls below just mean "not writable", so their errors are not to be reported.
  const ErrorSilencer silence;
  CInterfacePtr<IDatabase> database;
  // Both flags start at the refusing value, so the answer is yes only if the calls clear them.
  bool locked = true;
  bool readOnly = true;
  // The order matters: the catalog is tested before use, `onceUnlocked` skips the lock query, and
  // the database is asked only after it was obtained.
  return catalog && (onceUnlocked || (SUCCEEDED(catalog->getIsLocked(&locked)) && !locked)) &&
         SUCCEEDED(catalog->getDatabase(database.out())) && SUCCEEDED(database->isReadOnly(&readOnly)) && !readOnly;
}

bool CPermissionHelper::getAllowedSets(FourCC kind, CPictaraSession* session, ICatalog* catalog,
                                       CListOf<CXString>* names) {
  // Emptied first, so names from an earlier call cannot pass for allowed ones.
  names->removeAll();
  // Without a session the call succeeds with an empty list. Callers must look at the names, not
  // only at the result.
  if (!session) return true;
  const auto user = userOf(session);
  return user && user->getSetNames(catalog, session, kind, names);
}

bool CPermissionHelper::getAllowedSets(FourCC kind, CPictaraSession* session, IAssetTagSuperCollection* collection,
                                       ICatalog* catalog, CListOf<CXString>* names) {
  // A given catalog takes precedence and the collection is then not consulted.
  if (catalog) return getAllowedSets(kind, session, catalog, names);
  names->removeAll();
  if (!session || !collection) return true;
  const auto catalogAt = [&](int32_t index) {
    CInterfacePtr<ICatalog> one;
    collection->getIndCatalog(index, one.out(), nullptr, nullptr, nullptr);
    // Stays null if the collection does not deliver a catalog, which `allowedInAll` turns into
    // failure.
    return one;
  };
  int32_t count = 0;
  // With a count of 0 the loop never runs, and the result is success with the list emptied above.
  return SUCCEEDED(collection->countCatalogs(&count)) && allowedInAll(kind, session, count, catalogAt, names);
}

bool CPermissionHelper::isAllowedSet(FourCC kind, CPictaraSession* session, ICatalog* catalog, const CXString& name) {
  bool remote = false;
  if (!catalog || FAILED(catalog->getIsRemote(&remote))) return false;
  CListOf<CXString> names;
  // A local catalog accepts any name without a lookup. For a remote one without a session the list
  // is empty, so the name is refused.
  return !remote || (getAllowedSets(kind, session, catalog, &names) && names.contains(name));
}

bool CPermissionHelper::isAllowedSet(FourCC kind, CPictaraSession* session, IAssetTagSuperCollection* /*collection*/,
                                     ICatalog* catalog, const CXString& name) {
  // The catalog alone decides; a null one is refused even when a collection is given.
  return isAllowedSet(kind, session, catalog, name);
}

bool CPermissionHelper::getAllowedSets(FourCC kind, CPictaraSession* session, CMultiCatalogCollection* collection,
                                       CListOf<CXString>* names) {
  IAssetTagSuperCollection* const catalogs = collection->peekIAssetTagSuperCollection();
  // The names are fetched first, so the list is emptied in either case. With a session, a missing
  // super collection is then a failure; without one, the empty list stands as success.
  return getAllowedSets(kind, session, catalogs, nullptr, names) && (catalogs || !session);
}

bool CPermissionHelper::isAllowedSet(FourCC kind, CPictaraSession* session, CMultiCatalogCollection* collection,
                                     const CXString& name) {
  CListOf<CXString> names;
  // As with single catalogs, names are looked up only when the collection is remote. `collection`
  // must not be null.
  return !collection->isRemote() || (getAllowedSets(kind, session, collection, &names) && names.contains(name));
}
