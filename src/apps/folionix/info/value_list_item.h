// What the rows of string-list fields share. They offer the entries of the first shown catalog that has the field, and
// speak in its IDs; in another catalog an entry is known by its text. Main thread only.
#pragma once

#include "apps/folionix/info/info_item.h"

namespace info {

class ValueListItem : public CInfoItem {
 public:
  /// Gives up a choice that others have taken from the list meanwhile, or that stands for something else now. Refuses
  /// one that any of the catalogs lacks.
  bool CheckValue() override;

 protected:
  using CInfoItem::CInfoItem;

  const std::vector<tValueListEntry>& Entries() const { return entries_; }
  const std::vector<tValueListEntry>& EntriesOf(const ShownCatalog& catalog) const;
  /// The position in Entries.
  std::optional<size_t> IndexOf(int32_t id) const;
  /// The catalog's own ID for one of Entries. It is an error that there is none.
  std::optional<int32_t> IDIn(const ShownCatalog& catalog, const tValueListEntry& entry) const;
  /// The entry that all items hold.
  std::optional<size_t> StoredIndex() const;
  /// Nothing deletes the value.
  bool WriteEntry(const ShownItem& item, const GUID& uid, std::optional<size_t> index) const;
  static std::vector<int32_t> IDsOf(const CPrefsFieldDef& entry);

  /// Whether the edit stores or removes that one of Entries.
  virtual bool IsInEdit(size_t /*index*/) const { return false; }
  /// Whether it stores that one.
  virtual bool IsAdded(size_t index) const { return IsInEdit(index); }
  void OnBeginLoading() override;
  std::optional<FieldValue> Read(const ShownItem& item, const GUID& uid) const override;
  CXString DescribeValue(const FieldValue& value) const override;

 private:
  bool IsOfferedByAll() const;

  std::vector<tValueListEntry> entries_;
  int32_t entriesCatalogID_ = 0;
  std::map<int32_t, std::vector<tValueListEntry>> listsByCatalog_;
};

}  // namespace info
