// What a record view knows of its collection: the found records by position, their selection, and what has changed
// since it last looked. Main thread only, though the collection may change on any thread.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "apps/folionix/records/common_collection_data.h"
#include "apps/folionix/records/record_changes.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/list_rows.h"
#include "interfaces/selection/selection.h"

class CMultiCatalogCollection;
struct IStringListTable;

/// One shown record.
struct tInfoItemRec {
  tRecordRec record;
  CInterfacePtr<IAssetTag> tag;
};

/// An entry of a string-list field.
struct tValueListEntry {
  int32_t id = 0;
  CXString text;
};

/// In their order.
std::vector<tValueListEntry> entriesOf(IStringListTable* list);

class CCollectionData : public CCommonCollectionData {
 public:
  /// `onChange` is called from the event loop when changes begin to wait for `TakeChanges`.
  CCollectionData(CMultiCatalogCollection* collection, std::function<void()> onChange);
  ~CCollectionData();

  /// The collection has been given a new connection, of which it announces nothing.
  void GoOn();

  CMultiCatalogCollection* GetCollection() const { return collection_.get(); }
  IAssetTagSuperCollection* GetSuperCollection() const { return records_; }
  CInterfacePtr<ISelection> GetSelection() const { return records_.as<ISelection>(); }
  RecordChanges TakeChanges() { return watcher_->take(); }

  int32_t CountRecords() const;
  /// Found or not.
  int32_t CountTotalRecords() const;
  int32_t CountSelected() const;
  std::optional<tRecordRec> GetRecordAt(int32_t index) const;
  std::vector<tRecordRec> GetRecordsAt(int32_t index, int32_t count) const;
  /// Only these fields of those records that can be read together, from the first on. Each of the others needs
  /// `GetAssetTag`.
  std::vector<tInfoItemRec> GetItems(std::span<const tRecordRec> records, std::span<const GUID> fields) const;
  /// Whether the record is among the found ones or not. Null once it has been deleted, or while it cannot be read,
  /// which `isOutOfReach` tells.
  CInterfacePtr<IAssetTag> GetAssetTag(const tRecordRec& record, bool* isOutOfReach = nullptr) const;
  /// One that cannot be read at the moment is not.
  bool IsDeleted(const tRecordRec& record) const;
  /// Only these fields, for looking at: a served record then comes with those that follow it in the list.
  CInterfacePtr<IAssetTag> GetAssetTag(const tRecordRec& record, std::span<const GUID> fields) const;
  /// `state` is the one that the position belongs to.
  std::optional<int32_t> IndexOf(const tRecordRec& record, uint64_t* state = nullptr) const;
  /// The one that was at this position in an earlier state. Nothing when it has gone, or nobody knows any more.
  std::optional<tRecordRec> GetRecordOf(uint64_t state, int32_t index) const;
  /// What has become of the rows since a state that this has told. The selection is then in their present state.
  std::optional<RowChanges> GetRowChanges(uint64_t sinceState) const;
  /// In display order, and no more than `limit`.
  std::vector<tRecordRec> GetSelectedRecords(size_t limit = SIZE_MAX) const;
  /// For a command. Reports an error when others have replaced the list and nobody knows any more what was selected.
  std::optional<std::vector<tRecordRec>> TakeSelectedRecords() const;
  /// Those that the collection shows, beside what is selected already.
  void SelectRecords(std::span<const tRecordRec> records) const;
  /// Whether one of the catalogs takes changes, and this user may make them: a name of permission_names.h.
  bool Allows(const CXString& permission) const;

  /// Both apply the live filter.
  bool FindRecords(const CListOf<tQueryRec>& queries, tQueryCombine combine = tQueryCombine::kReplace);
  bool FindAllRecords();
  /// Below the master category of a tab; null is no limit.
  bool FindCategories(const CXString* tab, const CListOf<tQueryRec>& queries,
                      tQueryCombine combine = tQueryCombine::kReplace);
  bool FindAllCategories(const CXString* tab);

  /// The entries of a string-list field, in their order. `kAllCatalogs` takes the first catalog that has any.
  std::vector<tValueListEntry> GetValueList(const GUID& field, int32_t catalogID = kAllCatalogs) const;
  /// The most stars that every catalog has for the field; 0 when none has it.
  int32_t GetRatingMaximum(const GUID& field) const;
  std::vector<int32_t> GetCatalogIDs() const;

 private:
  CInterfacePtr<IItemRows> GetItemRows() const;
  CInterfacePtr<IIDList> FieldIDsIn(int32_t catalogID, std::span<const GUID> fields) const;
  CInterfacePtr<IAssetTag> ReadRecord(const tRecordRec& record, IIDList* fieldIDs, bool* isOutOfReach = nullptr) const;

  const CRefPtr<CMultiCatalogCollection> collection_;
  CInterfacePtr<IAssetTagSuperCollection> records_;
  CInterfacePtr<RecordWatcher> watcher_;
};
