// What a catalog tells its listeners, besides INotifyIdle and INotifyClosing. They are called on the thread that made
// the change, which still holds the catalog's write access.
#pragma once

#include "interfaces/database/db_categories.h"

struct INotifyDBProperties : IUnknown {
  static constexpr IID kIID = "F117E833-5887-11D2-A7F7-0000C000CDD3"_guid;

  virtual HRESULT nameChanged(const CXString& name) = 0;
  virtual HRESULT writeAccessPasswordChanged() = 0;
  virtual HRESULT catalogPropertiesChanged() = 0;
  /// Also told at once to a listener that registers with a damaged catalog.
  virtual HRESULT isDamaged() = 0;
  virtual HRESULT userPermsChanged() = 0;
  /// A repair or compaction begins or has ended.
  virtual HRESULT accessibleHasChanged(bool accessible) = 0;
};

struct INotifyDBCategories : IUnknown {
  static constexpr IID kIID = "580A4B11-B75F-11D2-A760-0000C000CDD3"_guid;

  virtual HRESULT categoryAdded(int32_t parentID, int32_t id, CategoryType type, const CXString& name) = 0;
  virtual HRESULT relatedCategoryAdded(int32_t parentID, int32_t originalID, int32_t id, const CXString& name) = 0;
  /// Once for every category that a deletion has taken, kids first.
  virtual HRESULT categoryDeleted(int32_t id) = 0;
  virtual HRESULT categoryChangedParent(int32_t id, int32_t parentID) = 0;
  virtual HRESULT categoryChangedType(int32_t id, CategoryType type) = 0;
  virtual HRESULT categoryChangedToRelated(int32_t id, int32_t originalID) = 0;
  virtual HRESULT categoryRenamed(int32_t id, const CXString& name) = 0;
  /// The whole tree must be read again.
  virtual HRESULT categoryTreeReset() = 0;
};
