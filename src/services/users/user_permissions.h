// The entries of a catalog's user list (user_list.h). Names are compared without case. Every change is stored at once.
#pragma once

#include <functional>

#include "services/users/catalog_bound.h"
#include "services/users/user_list.h"

/// Follows its entry by name, and fails once that has been removed.
class CUserPermission final : public CatalogBound {
 public:
  CUserPermission() : CatalogBound("UserPermission") {}
  bool initialize(CPictaraSession* session, CCatalog* catalog, int32_t index);

  bool getName(CXString* name) const;
  bool setName(const CXString& name);

  bool getCanOpenCatalog(bool* may) const { return getRight(user_right::kOpenCatalog, may); }
  bool setCanOpenCatalog(bool may) { return setRight(user_right::kOpenCatalog, may); }
  bool getCanModifyRecords(bool* may) const { return getRight(user_right::kModifyRecords, may); }
  bool setCanModifyRecords(bool may) { return setRight(user_right::kModifyRecords, may); }
  bool getCanModifyCategories(bool* may) const { return getRight(user_right::kModifyCategories, may); }
  bool setCanModifyCategories(bool may) { return setRight(user_right::kModifyCategories, may); }
  bool getCanTransferAssets(bool* may) const { return getRight(user_right::kNoTransfer, may); }
  bool setCanTransferAssets(bool may) { return setRight(user_right::kNoTransfer, may); }
  bool getCanDeleteRecords(bool* may) const { return getRight(user_right::kNoDeleting, may); }
  bool setCanDeleteRecords(bool may) { return setRight(user_right::kNoDeleting, may); }

  bool getGroupID(int32_t* id) const;
  /// The group must exist.
  bool setGroupID(int32_t id);

  /// The getters leave the text alone when the entry has none.
  bool getHTMLTemplate(CXString* name) const { return getText(user_entry_key::kTemplate, name); }
  bool setHTMLTemplate(const CXString& name);
  bool getRecordFilter(CXString* query) const { return getText(user_entry_key::kRecordFilter, query); }
  bool getCategoryFilter(CXString* query) const { return getText(user_entry_key::kCategoryFilter, query); }
  /// An empty text removes the filter; one that does not parse changes nothing.
  bool setRecordFilter(const CXString& query);
  bool setCategoryFilter(const CXString& query);

 private:
  struct FilterKind;

  CInterfacePtr<IPack> readEntry() const;
  bool changeEntry(const std::function<bool(IPack*)>& change);
  bool getRight(int32_t bit, bool* may) const;
  bool setRight(int32_t bit, bool may);
  bool getText(FourCC key, CXString* text) const;
  bool setFilter(const FilterKind& kind, const CXString& text);

  /// Empty for the guest.
  CXString name_;
};

class CUserPermissions final : public CatalogBound {
 public:
  CUserPermissions() : CatalogBound("UserPermissions") {}

  bool countUserPermission(int32_t* count) const;
  bool getUserPermission(int32_t index, CUserPermission** entry) const;
  bool getUserPermission(const CXString& name, CUserPermission** entry) const;
  /// The new user may open the catalog and modify its records.
  bool addUserPermission(const CXString& name, CUserPermission** entry);
  bool removeUserPermission(int32_t index);
  bool removeUserPermission(const CXString& name);
};
