// The category tree of one catalog, as far as the user may see it. Questions about the tree are answered from a copy in
// memory. Safe to call from any thread. Its IUpdateSource offers INotifyDBCategories, which may tell a change twice,
// and the INotifyTableRecords of the category table.
//
// Category 0 is the top level. Flags are `KeywordFlag`s. A path joins names with ":" and doubles a ":" inside a name.
// Sets of IDs are value lists of 32-bit numbers; one that is handed out belongs to the caller.
#pragma once

#include "base/categories/keyword_list.h"
#include "interfaces/database/db_categories.h"

class CPermissions;
struct ICatalog;
struct IPixmap;

/// How `findCategoriesByName` compares: one of the first three, and the last if wanted.
namespace category_match {

inline constexpr int32_t kContains = 1;
inline constexpr int32_t kBeginsWith = 2;
inline constexpr int32_t kEquals = 3;
inline constexpr int32_t kIgnoreCase = 0x80;

}  // namespace category_match

struct ICategories : IUnknown {
  static constexpr IID kIID = "007687C0-7FC8-11D2-BAE8-008048E82F96"_guid;

  /// Fails when the visitor has stopped the walk.
  virtual HRESULT traverseCategories(bool visibleOnly, int32_t firstRow, int32_t rowCount,
                                     const KeywordVisitor& visit) = 0;

  virtual HRESULT createCategory(int32_t parentID, const CXString& name, int32_t* id) = 0;
  virtual HRESULT createRelatedCategory(int32_t parentID, int32_t originalID, const CXString& name, int32_t* id) = 0;
  virtual HRESULT createMacDirectoryCategory(int32_t parentID, int32_t volumeID, int32_t directoryID,
                                             const CXString& name, int32_t* id) = 0;
  /// The category of a folder of the file system.
  virtual HRESULT createWindowsDirectoryCategory(int32_t parentID, const CXString& folder, const CXString& name,
                                                 int32_t* id) = 0;
  virtual HRESULT createURLDirectoryCategory(int32_t parentID, const CXString& url, const CXString& name,
                                             int32_t* id) = 0;
  virtual HRESULT deleteCategory(int32_t id) = 0;

  /// Like the other finds for one category, it fails without an error when there is none.
  virtual HRESULT findCategoryByName(const CXString& name, int32_t* id) = 0;
  virtual HRESULT countCategories(bool visibleOnly, int32_t* count) = 0;
  /// Every out argument of these two may be null.
  virtual HRESULT getCategory(bool visibleOnly, int32_t id, int32_t* row, int32_t* parentID, uint32_t* flags,
                              CXString* name, int32_t* level) = 0;
  virtual HRESULT getIndCategory(bool visibleOnly, int32_t row, int32_t* id, int32_t* parentID, uint32_t* flags,
                                 CXString* name, int32_t* level) = 0;
  /// `count` gives the capacity of `ids`, which may be null, and receives the number of all writeable matches.
  virtual HRESULT findCategoriesByName(int32_t match, const CXString& text, int32_t* ids, int32_t* count) = 0;
  virtual HRESULT categoryExists(int32_t id, bool* exists) = 0;
  virtual HRESULT categoryNameExists(const CXString& name, bool* exists) = 0;
  virtual HRESULT getCategoryName(int32_t id, CXString* name) = 0;
  virtual HRESULT renameCategory(int32_t id, const CXString& name) = 0;
  virtual HRESULT getParent(int32_t id, int32_t* parentID) = 0;
  virtual HRESULT isAllowedParent(int32_t id, int32_t parentID, bool* allowed) = 0;
  virtual HRESULT moveCategory(int32_t id, int32_t parentID) = 0;
  virtual HRESULT countKids(int32_t id, int32_t* count) = 0;
  virtual HRESULT getIndKid(int32_t id, int32_t index, int32_t* kidID) = 0;
  virtual HRESULT getThisAndAllKids(int32_t id, MemoryHandle** ids) = 0;

  virtual HRESULT getCategoryPath(int32_t id, CXString* path) = 0;
  virtual HRESULT splitFirstPathComponent(CXString* path, CXString* component) = 0;
  virtual HRESULT findCategoryByPath(const CXString& path, int32_t startID, int32_t* id) = 0;
  /// With `reuse`, a missing name is first looked for anywhere in the tree.
  virtual HRESULT createCategoryPath(const CXString& path, int32_t* id, bool reuse) = 0;

  virtual HRESULT makeNormalCategory(int32_t id) = 0;
  virtual HRESULT makeRelatedCategory(int32_t id, int32_t originalID) = 0;
  /// `related` may be null.
  virtual HRESULT getAliasOriginal(int32_t id, int32_t* originalID, bool* related) = 0;
  virtual HRESULT setMacDirectory(int32_t id, int32_t volumeID, int32_t directoryID) = 0;
  virtual HRESULT getMacDirectory(int32_t id, int32_t* volumeID, int32_t* directoryID) = 0;
  virtual HRESULT setWindowsFolder(int32_t id, const CXString& folder) = 0;
  virtual HRESULT getWindowsFolder(int32_t id, CXString* folder) = 0;
  virtual HRESULT setURLFolder(int32_t id, const CXString& url) = 0;
  virtual HRESULT getURLFolder(int32_t id, CXString* url) = 0;
  virtual HRESULT findMacDirectoryCategory(int32_t volumeID, int32_t directoryID, int32_t* id) = 0;
  /// Both compare exactly, with case.
  virtual HRESULT findWindowsDirectoryCategory(const CXString& folder, int32_t* id) = 0;
  virtual HRESULT findURLDirectoryCategory(const CXString& url, int32_t* id) = 0;

  virtual HRESULT addRelated(int32_t id, MemoryHandle* ids) = 0;
  virtual HRESULT countAliases(int32_t id, int32_t* count) = 0;
  virtual HRESULT getIndAlias(int32_t id, int32_t index, int32_t* aliasID) = 0;
  virtual HRESULT getNamedKid(int32_t parentID, const CXString& name, int32_t* id) = 0;
  virtual HRESULT addAllAbove(int32_t id, MemoryHandle* ids) = 0;
  virtual HRESULT addAllKids(int32_t id, AliasMode mode, MemoryHandle* ids) = 0;
  virtual HRESULT mergeMissingOriginals(const int32_t* ids, int32_t count, MemoryHandle** merged) = 0;
  virtual HRESULT getMissingOriginals(int32_t id, MemoryHandle** originals) = 0;

  /// Only in this object's copy of the tree.
  virtual HRESULT collapse(int32_t id) = 0;
  virtual HRESULT collapseAll() = 0;
  virtual HRESULT expand(int32_t id) = 0;
  virtual HRESULT expandAll() = 0;

  virtual HRESULT canEditField(int32_t id, const GUID& field, bool* editable) = 0;
  virtual HRESULT hasFieldValue(int32_t id, const GUID& field, bool* present) = 0;
  virtual HRESULT deleteFieldValue(int32_t id, const GUID& field) = 0;
  /// The catalog holds on to the object until then. The tree can still be read afterwards.
  virtual HRESULT close() = 0;

  /// Values are written at once. Setting a built-in field renames, moves or converts the category.
  virtual HRESULT setBoolValue(int32_t id, const GUID& field, bool value) = 0;
  virtual HRESULT setLongValue(int32_t id, const GUID& field, int32_t value) = 0;
  virtual HRESULT setStringListValue(int32_t id, const GUID& field, int32_t entry) = 0;
  virtual HRESULT setDoubleValue(int32_t id, const GUID& field, double value) = 0;
  virtual HRESULT setDateValue(int32_t id, const GUID& field, uint32_t time) = 0;
  virtual HRESULT setStringValue(int32_t id, const GUID& field, const CXString& value) = 0;
  virtual HRESULT setBinaryValue(int32_t id, const GUID& field, const void* data, uint32_t size) = 0;
  virtual HRESULT setPixmapValue(int32_t id, const GUID& field, IPixmap* picture) = 0;
  virtual HRESULT getBoolValue(int32_t id, const GUID& field, bool* value) = 0;
  virtual HRESULT getLongValue(int32_t id, const GUID& field, int32_t* value) = 0;
  virtual HRESULT getStringListValue(int32_t id, const GUID& field, int32_t* entry) = 0;
  virtual HRESULT getDoubleValue(int32_t id, const GUID& field, double* value) = 0;
  virtual HRESULT getDateValue(int32_t id, const GUID& field, uint32_t* time) = 0;
  /// With every CR LF as CR.
  virtual HRESULT getStringValue(int32_t id, const GUID& field, CXString* value) = 0;
  virtual HRESULT getBinarySize(int32_t id, const GUID& field, uint32_t* size) = 0;
  virtual HRESULT getBinaryValue(int32_t id, const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) = 0;
  virtual HRESULT getPixmapValue(int32_t id, const GUID& field, IPixmap** picture) = 0;
};

struct ICategories2 : IUnknown {
  static constexpr IID kIID = "459FD45C-2AA5-407D-A9D5-470371A9963C"_guid;
  static constexpr int32_t kNoMasterCategory = -1;

  /// Without `report`, a category that cannot become one is left alone, which is no failure.
  virtual HRESULT makeMasterCategory(int32_t id, bool report) = 0;
  virtual HRESULT getCategoryType(int32_t id, uint32_t* flags) = 0;
  /// The empty name and "$All" give the top level.
  virtual HRESULT findMasterCategory(const CXString& name, int32_t* id) = 0;
  virtual HRESULT findOrCreateCategoryPath(const CXString& path, int32_t startID, int32_t* id, bool reuse) = 0;
  /// The category that this would answer, unless it would have to make one.
  virtual HRESULT findCreatedCategoryPath(const CXString& path, int32_t startID, int32_t* id, bool reuse) = 0;
};

struct ICategories3 : IUnknown {
  static constexpr IID kIID = "981A73E9-406E-46B0-89EF-A90B6FFABB3E"_guid;

  /// `count` gives the buffer's capacity and receives the number of values; without a buffer, only that.
  virtual HRESULT getLongArrayValue(int32_t id, const GUID& field, int32_t* values, int32_t* count) = 0;
  virtual HRESULT setLongArrayValue(int32_t id, const GUID& field, const int32_t* values, int32_t count) = 0;
  virtual HRESULT getInt64Value(int32_t id, const GUID& field, int64_t* value) = 0;
  virtual HRESULT setInt64Value(int32_t id, const GUID& field, int64_t value) = 0;
  virtual HRESULT getCatalog(ICatalog** catalog) = 0;
  virtual HRESULT getCategoryPermissions(int32_t id, CPermissions* permissions) = 0;
  /// By the URL, which may be null, else by the numbers; a category found so gains the URL if it has none.
  virtual HRESULT findOrFixMacDirectoryCategory(const CXString* url, int32_t volumeID, int32_t directoryID,
                                                int32_t* id) = 0;
  virtual HRESULT createMacDirectoryCategoryWithURL(int32_t parentID, const CXString& url, int32_t volumeID,
                                                    int32_t directoryID, const CXString& name, int32_t* id) = 0;
};

/// Chooses which categories the object shows. Listeners hear of the new tree as `categoryTreeReset`.
struct IEnterpriseCategories : IUnknown {
  static constexpr IID kIID = "3A5683C0-2047-11D4-BC8D-0080AD78309B"_guid;

  virtual HRESULT showAllCategories() = 0;
  virtual HRESULT findCategoriesByQuery(IQuery* query) = 0;
  virtual HRESULT narrowCategoriesByQuery(IQuery* query) = 0;
  virtual HRESULT extendCategoriesByQuery(IQuery* query) = 0;
  virtual HRESULT addCategoriesToView(const int32_t* ids, int32_t count, int32_t* addedCount, bool withoutProgress) = 0;
  /// Listeners hear of it as a deletion; the category stays in the catalog.
  virtual HRESULT removeCategoryFromView(int32_t id) = 0;
  virtual HRESULT getWriteableCategories(int32_t first, int32_t count, IUnsortedIDList** ids) = 0;
};

/// The same below the master category of a name. Null and the empty name are no limit.
struct IMasterCategories : IUnknown {
  static constexpr IID kIID = "C74A1945-40B1-4ABE-B934-2B45E61B891E"_guid;

  virtual HRESULT showAllCategories(const CXString* masterCategory) = 0;
  virtual HRESULT findCategoriesByQuery(IQuery* query, const CXString* masterCategory) = 0;
  virtual HRESULT narrowCategoriesByQuery(IQuery* query, const CXString* masterCategory) = 0;
  virtual HRESULT extendCategoriesByQuery(IQuery* query, const CXString* masterCategory) = 0;
};

struct IEnterpriseCategories2 : IUnknown {
  static constexpr IID kIID = "CFFAF913-7C3C-4D87-ABF6-14BA2AC891B9"_guid;

  /// As IDBCategories3::findQueryCategories.
  virtual HRESULT findCategoryIDs(IQuery* query, int32_t flags, MemoryHandle** ids) = 0;
};
