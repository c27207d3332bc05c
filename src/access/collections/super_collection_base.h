// What the local and the client form of a multi-catalog collection share: the member catalogs, and whatever one member
// can answer alone. Safe to call from any thread; members are called on copies, outside the list's lock.
#pragma once

#include <mutex>
#include <optional>
#include <vector>

#include "access/remote/gdb_object.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/super_collection.h"
#include "platform/com/com_object.h"

/// One member.
struct tCollectionRec {
  int32_t catalogID = 0;
  CInterfacePtr<ICatalog> catalog;
  CInterfacePtr<IAssetTagCollection> collection;
  /// Empty until it is asked for or set.
  CInterfacePtr<ICategories> categories;

  /// Empty on failure.
  CInterfacePtr<ITableLayout> layout() const;
  CInterfacePtr<IDatabase> database() const;
  /// An error while the catalog is closed or being repaired.
  bool checkAccessible() const;
  /// The found records in their order, from one call.
  std::optional<std::vector<int32_t>> recordIDs() const;
};

class CSuperCollectionBase : public ComObject<ISuperCollection, ISuperCollection2>, public virtual CGDBObject {
 public:
  HRESULT countCatalogs(int32_t* count) override;
  HRESULT getIndCatalog(int32_t index, ICatalog** catalog, int32_t* catalogID, IAssetTagCollection** collection,
                        ICategories** categories) override;
  HRESULT getCatalogByID(int32_t catalogID, ICatalog** catalog, IAssetTagCollection** collection,
                         ICategories** categories) override;
  HRESULT setCatalogCategories(int32_t catalogID, ICategories* categories) override;
  HRESULT setCatalogCategories2(int32_t catalogID, ICategories* categories) override;
  HRESULT removeCatalogAt(int32_t index) override;
  HRESULT removeAllCatalogs() override;

  HRESULT getAssetTag(int32_t catalogID, int32_t recordID, IIDList* fieldIDs, IAssetTag** tag) override;
  HRESULT getStringEnum(int32_t catalogID, const GUID& fieldUID, CXString* name, IStringListTable** list) override;

  HRESULT findCategories(const CListOf<tQueryRec>& queries, tQueryCombine mode) override;
  HRESULT findCategoriesInMasterSet(const CListOf<tQueryRec>& queries, tQueryCombine mode,
                                    const CXString* masterSet) override;
  HRESULT findAllCategories() override;
  HRESULT findAllCategoriesInMasterSet(const CXString* masterSet) override;

 protected:
  using Members = std::vector<tCollectionRec>;

  void finalRelease() override { removeAllCatalogs(); }

  /// In the order in which they were added.
  Members members() const;
  std::optional<tCollectionRec> findMember(int32_t catalogID) const;
  /// Empty for a catalog that is no member.
  CInterfacePtr<ITableLayout> layoutOf(int32_t catalogID) const;
  void appendMember(tCollectionRec member);
  /// Takes a member out and closes it.
  bool removeMember(int32_t catalogID);
  /// Only takes it out.
  std::optional<tCollectionRec> takeMember(int32_t catalogID);
  /// Told once the member has left the list, before its objects are closed.
  virtual void memberRemoved(const tCollectionRec& /*member*/) {}
  /// Closes the member's collection and categories, and gives a local catalog its use back.
  virtual void closeMember(const tCollectionRec& member);

  /// The queries that are meant for a catalog, in order.
  static std::vector<IQuery*> queriesFor(int32_t catalogID, const CListOf<tQueryRec>& queries);

 private:
  std::optional<tCollectionRec> memberAt(int32_t index) const;
  HRESULT handOutMember(tCollectionRec member, ICatalog** catalog, IAssetTagCollection** collection,
                        ICategories** categories);

  mutable std::mutex memberLock_;
  Members members_;
};
