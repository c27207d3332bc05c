// Small look-ups and chores on catalogs that the application classes and the programs share. No state.
#pragma once

#include "base/memory/handle.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/values/query.h"

class CPictaraSession;
struct IAssetAccess;
struct IAssetTag;
struct IAssetTagCollection;
struct ICatalog;
struct ICategories;

using tQueryType = QueryType;

class CUtils {
 public:
  /// A selector is the class id of a database engine.
  static bool getSelectorName(CPictaraSession* session, const CLSID& selector, CXString* name);
  static bool getDefaultSelector(CLSID* selector);

  /// The first record of the collection that has exactly this name. `mayDifferInCase` also allows the only one whose
  /// name differs in nothing but case.
  static bool getRecordIDFromName(CPictaraSession* session, ICatalog* catalog, IAssetTagCollection* collection,
                                  const CXString& name, int32_t* id, bool mayDifferInCase = false);
  /// The caller closes the collection.
  static bool getIAssetTagCollection(CPictaraSession* session, ICatalog* catalog, tQueryType type,
                                     IAssetTagCollection** collection);

  /// In the record table, index 0 and short ID -1 are the categories field, for which these two fail without an error.
  static bool getFieldGUIDFromIndex(CPictaraSession* session, ICatalog* catalog, LayoutKind table, int32_t index,
                                    GUID* field);
  static bool getFieldGUIDFromID(CPictaraSession* session, ICatalog* catalog, LayoutKind table, int32_t shortID,
                                 GUID* field);
  /// By display name in any language.
  static bool getFieldGUIDFromName(CPictaraSession* session, ICatalog* catalog, LayoutKind table, const CXString& name,
                                   GUID* field, bool report);

  static bool getCategoryIDFromIndex(CPictaraSession* session, ICategories* categories, int32_t index, int32_t* id);
  static bool getCategoryIDFromName(CPictaraSession* session, ICategories* categories, const CXString& name,
                                    int32_t* id);
  /// Appends a number if the catalog wants unique category names and has this one.
  static bool makeUniqueName(ICatalog* catalog, ICategories* categories, CXString* name);

  /// A served catalog is shared and published afterwards as it was before.
  static bool rebuildCatalog(CPictaraSession* session, ICatalog* catalog);
  static bool compressCatalog(CPictaraSession* session, ICatalog* catalog);

  /// The caller disposes of the handle.
  static bool getThumbnailDataFromAssetTag(IAssetTag* record, Handle* data);
  /// Gives a version (0: the newest) that has no thumbnail that of the record.
  static bool setVersionThumbnailFromAssetTag(IAssetAccess* access, int32_t version, IAssetTag* record);

  static bool StringToDate(const CXString& text, uint32_t* time);
  static bool stringToOsFileSpec(const CXString& path, osFileSpec* file);
};
