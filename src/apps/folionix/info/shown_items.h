// The records or categories that an information view shows. Only their IDs are kept, so there may be a million; an
// item is fetched when it is needed, and is then as the catalog has it at that moment. Main thread only.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "apps/folionix/records/record_place.h"
#include "apps/folionix/records/view_fields.h"
#include "base/pack/pack_view.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/engine/master_table.h"
#include "interfaces/pixmap/pixmap.h"
#include "model/record/field_value.h"

struct CAppEnv;

/// A catalog of which at least one item is shown.
struct ShownCatalog {
  /// The catalog's field with that UID or, failing that, that name. One that holds values of another type is none.
  std::optional<GUID> findField(const tViewFieldInfo& field) const;
  std::vector<tValueListEntry> valueList(const GUID& field) const;
  /// Null when the catalog has no asset handling set.
  CAppEnv* environment() const;

  int32_t id = 0;
  CPictaraSession* session = nullptr;
  CInterfacePtr<ICatalog> catalog;
  CInterfacePtr<ICategories> categories;
  /// Of the records or of the categories, whichever are shown.
  CInterfacePtr<ITableLayout> layout;
  bool readOnly = true;
  bool remote = false;
};

/// One record or category. What is written to a record waits for `store`; a category takes it at once.
class ShownItem {
 public:
  /// `tag` is null for a category.
  ShownItem(std::shared_ptr<const ShownCatalog> catalog, int32_t id, CInterfacePtr<IAssetTag> tag)
      : catalog_(std::move(catalog)), id_(id), tag_(std::move(tag)) {}
  /// A record of which only some fields are known, for reading those. Each value is a pack of its type.
  ShownItem(std::shared_ptr<const ShownCatalog> catalog, int32_t id, std::map<GUID, PackView> values)
      : catalog_(std::move(catalog)), id_(id), values_(std::move(values)) {}

  const ShownCatalog& catalog() const { return *catalog_; }
  tRecordRec id() const { return {catalog_->id, id_}; }
  const CInterfacePtr<IAssetTag>& tag() const { return tag_; }
  CXString name() const;
  bool mayModify() const;

  /// Nothing when the item has no value, or it cannot be read. Sounds come as bytes.
  std::optional<FieldValue> read(const GUID& field, BaseType type) const;
  /// Nothing deletes the value.
  bool write(const GUID& field, const std::optional<FieldValue>& value) const;
  CInterfacePtr<IPixmap> readPicture(const GUID& field) const;
  bool writePicture(const GUID& field, IPixmap* picture) const;

  /// Also writes the metadata back to the asset, where the catalog wants that.
  bool store() const;

 private:
  /// The row of the category tree that carries the catalog's name.
  bool isRoot() const;
  bool hasValue(const GUID& field) const;
  template <class Use>
  bool withStore(const GUID& field, Use use) const;

  std::shared_ptr<const ShownCatalog> catalog_;
  int32_t id_;
  CInterfacePtr<IAssetTag> tag_;
  std::optional<std::map<GUID, PackView>> values_;
};

class ShownItems {
 public:
  /// `data` must outlive the object.
  ShownItems(const CCollectionData& data, LayoutKind kind) : data_(data), kind_(kind) {}

  LayoutKind kind() const { return kind_; }
  bool areRecords() const { return kind_ == LayoutKind::kRecords; }
  const std::vector<tRecordRec>& ids() const { return ids_; }
  size_t size() const { return ids_.size(); }
  bool empty() const { return ids_.empty(); }
  /// In the order of their first items.
  const std::vector<std::shared_ptr<const ShownCatalog>>& catalogs() const { return catalogs_; }

  /// The records that the user means by the next and the previous one.
  RecordPlace::Neighbours findNeighbours(bool forwards) const {
    return forwards ? last_.findNeighbours(data_, ids_.back()) : first_.findNeighbours(data_, ids_.front());
  }

  /// Leaves out the items of catalogs that the collection does not have.
  void assign(std::vector<tRecordRec> ids);
  /// Nothing, and no error, for an item that has been deleted, or that cannot be read now, which `isOutOfReach` tells.
  std::optional<ShownItem> fetch(const tRecordRec& id, bool* isOutOfReach = nullptr) const;
  /// For whoever goes on to fetch items from that one on, as many as that at least.
  void readAhead(size_t first, size_t count) const;
  /// Visits records with these fields alone, asking for all of them at once. False when one has gone or cannot be read,
  /// or the visitor says so.
  bool visitValues(std::span<const tRecordRec> ids, std::span<const GUID> fields,
                   const std::function<bool(const ShownItem&)>& visit) const;
  /// Nothing unless exactly one is shown. Fetched once after each `assign` or `refresh`, and only for looking at.
  std::optional<ShownItem> only(bool* isOutOfReach = nullptr) const;
  void refresh() { only_.reset(); }
  /// What `only` has answered last. Also without a connection.
  const std::optional<ShownItem>& lastSeen() const { return only_; }

 private:
  std::shared_ptr<const ShownCatalog> open(int32_t catalogID) const;

  const CCollectionData& data_;
  const LayoutKind kind_;
  std::vector<tRecordRec> ids_;
  RecordPlace first_;
  RecordPlace last_;
  std::vector<std::shared_ptr<const ShownCatalog>> catalogs_;
  mutable std::optional<ShownItem> only_;
};
