// Serves a collection of several catalogs to the one client that asked for it. Messages come on several threads at
// once, and the collection guards itself. It ends with its client.
#pragma once

#include <functional>
#include <mutex>

#include "access/collections/remote/served_super_collection.h"
#include "access/remote/rights.h"
#include "access/remote/server_target_list.h"
#include "access/remote/stub.h"
#include "interfaces/database/db_manager_server.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/network/user_info.h"
#include "interfaces/values/progress.h"

class CSuperCollectionServer final
    : public remote::Stub<CSuperCollectionServer, ISuperCollection, INotifySuperCollectionRecords,
                          INotifyTableRecordsSC, INotifyTableLayoutSC, INotifyClosingSC, INotifyDBPropertiesSC> {
 public:
  /// Whether the user may open a catalog of the server; a refusal is reported.
  using Admission = std::function<bool(IUserInfo* user, int32_t catalogID)>;

  /// An empty collection. Without `mayOpen` a client can add only catalogs that it has open.
  static CInterfacePtr<CSuperCollectionServer> create(IDBManagerServer3* manager, Admission mayOpen = nullptr);

  CSuperCollectionServer(IDBManagerServer3* manager, Admission mayOpen)
      : manager_(manager), mayOpen_(std::move(mayOpen)) {}

  HRESULT setConnectionManager(IUnknown* manager) override;

  // What the collection tells: super_collection_server_notices.cpp
  HRESULT recordAdded(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition, int32_t newPosition,
                        bool moved) override;
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) override;
  HRESULT collectionChanged(int32_t catalogID, int32_t count) override;
  HRESULT recordAdded(int32_t catalogID, int32_t recordID) override;
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID) override;
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID) override;
  HRESULT fieldAdded(int32_t catalogID, int32_t field) override;
  HRESULT fieldUpdated(int32_t catalogID, int32_t field) override;
  HRESULT fieldDeleted(int32_t catalogID, int32_t field) override;
  HRESULT hasClosed(int32_t catalogID) override;
  HRESULT nameChanged(int32_t catalogID, const CXString& name) override;
  HRESULT writeAccessPasswordChanged(int32_t catalogID) override;
  HRESULT catalogPropertiesChanged(int32_t catalogID) override;
  HRESULT isDamaged(int32_t catalogID) override;
  HRESULT userPermsChanged(int32_t catalogID) override;
  HRESULT accessibleHasChanged(int32_t catalogID, bool accessible) override;

 private:
  friend class remote::Stub<CSuperCollectionServer, ISuperCollection, INotifySuperCollectionRecords,
                            INotifyTableRecordsSC, INotifyTableLayoutSC, INotifyClosingSC, INotifyDBPropertiesSC>;

  std::span<const Message> messages() const override;
  bool admits(IUserInfo* user) override;
  bool seesWholeCatalog(IUserInfo* user, int32_t catalogID) const;
  void closed(ISuperCollection* collection) override;

  /// A question that the collection answers through one of its getters, and one about a field.
  template <auto getter, FourCC key>
  HRESULT answerWith(const Request& request);
  template <auto getter, FourCC key>
  HRESULT answerForField(const Request& request);
  /// A change of one record, which answers its position.
  template <auto change>
  HRESULT atItem(const Request& request);

  // Catalogs
  HRESULT registerClient(const Request& request);
  HRESULT addCatalog(const Request& request);
  HRESULT removeCatalog(const Request& request);
  HRESULT removeAllCatalogs(const Request&) { return collection_->removeAllCatalogs(); }
  HRESULT clone(const Request& request);
  HRESULT probe(const Request&) { return S_OK; }

  // Items
  /// A list of pairs; a number that is left over is ignored.
  static std::optional<std::vector<tRecordRec>> readPairs(IPack* pack, FourCC itemKey);
  HRESULT countItems(const Request& request);
  HRESULT getItems(const Request& request);
  HRESULT getRows(const Request& request);
  HRESULT addItems(const Request& request);
  HRESULT removeItems(const Request& request);
  HRESULT moveItem(const Request& request);
  HRESULT moveItems(const Request& request);
  template <bool ofCategories>
  HRESULT find(const Request& request);
  HRESULT findAll(const Request& request);
  HRESULT findAllCategories(const Request&) { return collection_->findAllCategories(); }

  // Sorting
  HRESULT setDirection(const Request& request);
  HRESULT sort(const Request& request);
  HRESULT sortWithProgress(const Request& request);
  HRESULT cancel(const Request& request);
  HRESULT freezeOrder(const Request&) { return collection_->setFreesorted(); }
  HRESULT getSorting(const Request& request);
  HRESULT mergeStep(const Request& request);
  HRESULT endMerge(const Request& request);

  // Fields and values
  HRESULT hasField(const Request& request);
  HRESULT moveField(const Request& request);
  HRESULT getFieldAt(const Request& request);
  HRESULT getFieldName(const Request& request);
  HRESULT describeFields(const Request& request);
  bool describeType(const GUID& field, IPack* description) const;
  HRESULT getFieldValues(const Request& request);
  HRESULT getRecordValues(const Request& request);
  HRESULT countByDay(const Request& request);

  // Collection files
  HRESULT fillFromSet(const Request& request);
  HRESULT saveToFolder(const Request& request);
  HRESULT deleteFile(const Request& request);

  template <class... Items>
  HRESULT broadcast(int32_t code, int32_t catalogID, const Items&... items);
  /// With the number of items, and with what has become of them since the last of these notices. They leave in the
  /// order of their states.
  template <class... Items>
  HRESULT broadcastWithRows(int32_t code, int32_t catalogID, const Items&... items);

  const CInterfacePtr<IDBManagerServer3> manager_;
  const CInterfacePtr<ServedSuperCollection> collection_ = makeObject<ServedSuperCollection>(manager_);
  const Admission mayOpen_;
  std::mutex rightsLock_;
  /// Those that the members go by.
  std::shared_ptr<const UserRights> rights_;
  CServerTargetList clients_;
  std::mutex rowNoticesLock_;
  uint64_t toldState_ = 0;
  SharedRef<IConnectionManager6> connections_;
  /// Of the sort that can be cancelled.
  SharedRef<IProgress> progress_;
};
