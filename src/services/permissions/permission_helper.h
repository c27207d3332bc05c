// Asks whether a session's user may do something (see permission_names.h). A local catalog allows everything. The
// `check` forms also report a denial, as `ClassesError::kPermissionDenied`. No state.
#pragma once

#include "base/containers/list_of.h"
#include "base/text/cxstring.h"
#include "interfaces/users/permission_names.h"
#include "platform/com/four_cc.h"

class CMultiCatalogCollection;
class CPictaraSession;
struct IAssetTag;
struct IAssetTagSuperCollection;
struct ICatalog;
struct ICategories;

class CPermissionHelper {
 public:
  static bool hasPermission(CPictaraSession* session, ICatalog* catalog, const CXString& permission);
  static bool checkPermission(CPictaraSession* session, ICatalog* catalog, const CXString& permission);
  static bool hasPermission(CPictaraSession* session, IAssetTag* record, const CXString& permission);
  static bool checkPermission(CPictaraSession* session, IAssetTag* record, const CXString& permission);
  static bool hasPermission(CPictaraSession* session, ICategories* categories, int32_t categoryID,
                            const CXString& permission);
  static bool checkPermission(CPictaraSession* session, ICategories* categories, int32_t categoryID,
                              const CXString& permission);

  /// Whether the catalog takes changes now, whoever makes them: it is neither write-protected nor locked by a password.
  /// With `onceUnlocked`, a password doesn't count. A catalog that cannot say takes none, and null is no catalog.
  static bool isWritable(ICatalog* catalog, bool onceUnlocked = false);

  static bool isStringInList(const CListOf<CXString>* list, const CXString& text) { return list->contains(text); }

  /// The sets of a kind that may be used with the catalog or, without one, with every catalog of the collection.
  static bool getAllowedSets(FourCC kind, CPictaraSession* session, ICatalog* catalog, CListOf<CXString>* names);
  static bool getAllowedSets(FourCC kind, CPictaraSession* session, IAssetTagSuperCollection* collection,
                             ICatalog* catalog, CListOf<CXString>* names);
  static bool getAllowedSets(FourCC kind, CPictaraSession* session, CMultiCatalogCollection* collection,
                             CListOf<CXString>* names);

  static bool isAllowedSet(FourCC kind, CPictaraSession* session, ICatalog* catalog, const CXString& name);
  static bool isAllowedSet(FourCC kind, CPictaraSession* session, IAssetTagSuperCollection* collection,
                           ICatalog* catalog, const CXString& name);
  static bool isAllowedSet(FourCC kind, CPictaraSession* session, CMultiCatalogCollection* collection,
                           const CXString& name);
};
