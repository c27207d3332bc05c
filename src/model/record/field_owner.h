// The record or the category to which field values belong, and whether it is still there. CField and CFields each keep
// one, under their own lock.
#pragma once

#include "interfaces/catalog/table_layout.h"
#include "model/record/change_watch.h"
#include "services/heap/ref.h"

class CCatalogCollection;
class CPictaraSession;
class CRecord;

class FieldOwner {
 public:
  FieldOwner();
  ~FieldOwner();

  bool bind(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, CRecord* record);
  bool bind(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t categoryID);
  /// Keeps the identity.
  void reset();

  /// Errors 3003, 8008 and 8009.
  bool checkConsistency() const;
  bool isClosed() const { return watched_.isClosed(); }
  CInterfacePtr<ITableLayout> getLayout() const;

  LayoutKind kind() const { return kind_; }
  bool isCategory() const { return kind_ == LayoutKind::kCategories; }
  int32_t id() const { return id_; }
  uint32_t identitySum() const { return static_cast<uint32_t>(id_) + catalogIdentity_; }
  /// A record and a category with one ID are not told apart.
  bool isSameAs(const FieldOwner& other) const {
    return id_ == other.id_ && catalogIdentity_ == other.catalogIdentity_;
  }

  const CRefPtr<IRef>& parent() const { return parent_; }
  const CRefPtr<CPictaraSession>& session() const { return session_; }
  const CRefPtr<CCatalogCollection>& collection() const { return collection_; }
  const CInterfacePtr<ICatalog>& catalog() const { return catalog_; }
  /// Each is null for the other kind of owner.
  const CRefPtr<CRecord>& record() const { return record_; }
  const CInterfacePtr<ICategories>& categories() const { return categories_; }

 private:
  bool bindCatalog(IRef* parent, CPictaraSession* session, CCatalogCollection* collection);

  CRefPtr<IRef> parent_;
  CRefPtr<CPictaraSession> session_;
  CRefPtr<CCatalogCollection> collection_;
  CInterfacePtr<ICatalog> catalog_;
  CRefPtr<CRecord> record_;
  CInterfacePtr<ICategories> categories_;
  WatchedItem watched_;
  LayoutKind kind_ = LayoutKind::kRecords;
  int32_t id_ = -1;
  uint32_t catalogIdentity_ = 0;
};
