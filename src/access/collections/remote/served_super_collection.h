// The multi-catalog collection behind a stub. Its members are the collections that the client itself has open on this
// server, so neither they nor their catalogs close when they leave.
#pragma once

#include "access/collections/remote/collection_server.h"
#include "access/collections/super_collection_local.h"
#include "interfaces/database/db_manager_server.h"

class CCollectionSpec;

class ServedSuperCollection final : public CSuperCollectionLocal {
 public:
  explicit ServedSuperCollection(IDBManagerServer3* manager) : CGDBObject("SuperCollectionServer"), manager_(manager) {}

  /// Adds a collection of the catalog that the client has open.
  HRESULT addOpenCollection(int32_t catalogID, ICollectionServer* collection, IUserInfo* user,
                            IDBManagerServer3* manager);
  /// Adds all records of the catalog.
  HRESULT addWholeCatalog(int32_t catalogID, IUserInfo* user, IDBManagerServer3* manager);

  /// Lets go of the catalogs that the user may no longer open, and of the records that he may no longer see.
  /// `staysWhole` is asked about catalogs that were added whole: nothing here narrows their records.
  void followRights(IUserInfo* user, const std::function<bool(int32_t catalogID)>& staysWhole);
  /// As that of the collections that the client has open, which grow with this one.
  HRESULT keepWithinAllowance(IUserInfo* user);
  /// Takes out those that the user may not see.
  bool hideCategories(IUserInfo* user, CCollectionSpec* spec) const;

  /// False while changes of several catalogs overlap, so that the positions of each mean nothing to a listener. It then
  /// hears `collectionChanged` once they are over.
  bool tellsPositions() const;

  HRESULT recordAdded(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition, int32_t newPosition,
                        bool moved) override;
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT collectionChanged(int32_t catalogID, int32_t count) override;
  /// The catalog leaves before anybody is told.
  HRESULT hasClosed(int32_t catalogID) override;
  HRESULT accessibleHasChanged(int32_t catalogID, bool accessible) override;

 private:
  void closeMember(const tCollectionRec& member) override;
  HRESULT getVisibleRecords(int32_t catalogID, IIDList** ids) const override;
  /// Also of one that has moved since.
  std::optional<int32_t> findCatalogAt(const CXString& location) const override;
  void reuniteAfterDeletions(const Meetings& left) override;

  /// Follows one change of a member.
  template <class Event>
  HRESULT follow(const Event& event);

  /// Null for one that was added whole.
  CInterfacePtr<ICollectionServer> stubOf(int32_t catalogID) const;

  const CInterfacePtr<IDBManagerServer3> manager_;
  remote::HeldRecords heldRecords_;
  mutable std::mutex stubsLock_;
  std::map<int32_t, CInterfacePtr<ICollectionServer>> stubs_;
  /// Never held while a member is called.
  mutable std::mutex eventLock_;
  int32_t eventsUnderWay_ = 0;
  bool eventsOverlap_ = false;
};
