// The categories of a catalog. A category's ID is that of its record in the category table, and 0 is the top level.
// Safe to call from any thread. Sets of IDs are memory handles of 32-bit numbers.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CXString;
struct IPack;
struct IProgress;
struct IQuery;
struct IUnsortedIDList;
struct MemoryHandle;
enum class AliasMode : int32_t;

/// The stored values. Bit 3 marks the three kinds of folder.
enum class CategoryType : int32_t {
  kOrdinary = 0,
  kRelated = 4,   ///< Stands for another category, its original.
  kNumbered = 8,  ///< A folder known by a volume number and a directory number.
  kFolder = 24,
  kURI = 40,
  kMaster = 64,
};

inline constexpr int32_t kTopLevelCategory = 0;

struct IDBCategories : IUnknown {
  static constexpr IID kIID = "38B64FA0-8ABD-11D3-9F43-0080AD783050"_guid;

  /// The tree in the form of base/categories/keyword_pack.h.
  virtual HRESULT exportCategories(IPack** tree) = 0;

  virtual HRESULT createCategory(int32_t parentID, const CXString& name, int32_t* id) = 0;
  virtual HRESULT createRelatedCategory(int32_t parentID, int32_t originalID, const CXString& name, int32_t* id) = 0;
  virtual HRESULT createNumberedCategory(int32_t parentID, int32_t volumeID, int32_t directoryID, const CXString& name,
                                         int32_t* id) = 0;
  virtual HRESULT createFolderCategory(int32_t parentID, const CXString& path, const CXString& name, int32_t* id) = 0;
  virtual HRESULT createURICategory(int32_t parentID, const CXString& uri, const CXString& name, int32_t* id) = 0;

  /// With all below it, the related categories that stand for any of these, and their assignments to records.
  virtual HRESULT deleteCategory(int32_t id) = 0;
  virtual HRESULT moveCategory(int32_t id, int32_t parentID) = 0;

  virtual HRESULT makeOrdinaryCategory(int32_t id) = 0;
  virtual HRESULT makeRelatedCategory(int32_t id, int32_t originalID) = 0;
  virtual HRESULT makeNumberedCategory(int32_t id, int32_t volumeID, int32_t directoryID) = 0;
  virtual HRESULT makeFolderCategory(int32_t id, const CXString& path) = 0;
  virtual HRESULT makeURICategory(int32_t id, const CXString& uri) = 0;
  virtual HRESULT renameCategory(int32_t id, const CXString& name) = 0;
};

struct IDBCategories2 : IUnknown {
  static constexpr IID kIID = "A199A813-D235-41A2-94D4-CEC2D64E48CC"_guid;

  virtual HRESULT makeMasterCategory(int32_t id) = 0;
};

struct IDBCategories3 : IUnknown {
  static constexpr IID kIID = "8BAC039A-1A6E-41E7-92E6-117C6B19D7E6"_guid;
  static constexpr int32_t kWithAncestors = 2;
  static constexpr int32_t kWithDescendants = 4;
  static constexpr int32_t kFollowRelated = 8;  ///< Among the descendants.

  /// The categories that a query selects, related ones as their originals, ascending. The caller owns the set.
  virtual HRESULT findQueryCategories(IQuery* query, int32_t flags, MemoryHandle** ids) = 0;
};

/// Offered by a collection of categories.
struct IDBCategories4 : IUnknown {
  static constexpr IID kIID = "3147FA84-83F7-49C2-BF13-F26DDCBA80E0"_guid;
  static constexpr int32_t kNoRootCategory = -1;

  /// The master category that the collection is limited to.
  virtual HRESULT getRootCategory(int32_t* id) = 0;
};

struct IDBCategoriesPrivate : IUnknown {
  static constexpr IID kIID = "8A73EAC0-8ABE-11D3-9F43-0080AD783050"_guid;

  virtual HRESULT addCategoryAncestors(int32_t id, MemoryHandle* ids) = 0;
  /// The set comes out sorted.
  virtual HRESULT addCategoryDescendants(int32_t id, AliasMode mode, MemoryHandle* ids) = 0;
  /// Leaves `*originalID` alone unless the category is a related one.
  virtual HRESULT getRelatedOriginal(int32_t id, int32_t* originalID) = 0;
  /// Reads the tree anew from the category table.
  virtual HRESULT rebuildCategoryCache() = 0;
  virtual HRESULT announceCategoryTreeReset() = 0;
  /// Both append the category and all below it: kids before their parent, or after it.
  virtual HRESULT collectSubtreeBottomUp(int32_t id, IUnsortedIDList* ids) = 0;
  virtual HRESULT collectSubtreeTopDown(int32_t id, IUnsortedIDList* ids) = 0;
  /// Every out argument may be null. The flags are `KeywordFlag`s.
  virtual HRESULT getCategoryInfo(int32_t id, int32_t* parentID, uint32_t* flags, int32_t* originalID,
                                  CXString* name) = 0;
};

struct IDBCategoriesPrivate2 : IUnknown {
  static constexpr IID kIID = "91E4A04F-3EC8-4705-8576-400E924F62C4"_guid;

  virtual HRESULT rebuildCategoryCache(IProgress* progress) = 0;
};
