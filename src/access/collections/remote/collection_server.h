// Serves one collection to the client for which it was opened. Messages come on several threads at once, and the
// collection guards itself. It closes with the stub, and the stub with the collection.
#pragma once

#include "access/collections/remote/counted_notices.h"
#include "access/remote/held_records.h"
#include "access/remote/rights.h"
#include "access/remote/served_catalog.h"
#include "access/remote/server_target_list.h"
#include "access/remote/stub.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_notifications.h"
#include "interfaces/network/user_info.h"
#include "interfaces/notify/collection_events.h"
#include "interfaces/notify/update_source.h"
#include "interfaces/values/query.h"

class CPrefetchRequest;

/// For the stub of a multi-catalog collection, which gets a collection as the ID of its stub.
struct ICollectionServer : IUnknown {
  static constexpr IID kIID = "3377A816-EA54-4044-AF51-3415A91D61F9"_guid;

  virtual HRESULT getDatabase(IDatabase** database) = 0;
  virtual HRESULT getCollection(ICollection** collection) = 0;
  /// To be called before the collection is used for its client. Fails when the user may no longer open the catalog, and
  /// takes out what the user may not see any more.
  virtual HRESULT followRights(IUserInfo* user) = 0;
  /// Takes out what the user may not see. Fails when that is the record itself.
  virtual HRESULT reduceForUser(IUserInfo* user, IRecord* record) = 0;
  /// Those of the categories that the user may see; nothing on failure.
  virtual std::optional<std::vector<int32_t>> visibleCategories(IUserInfo* user, std::vector<int32_t> ids) const = 0;
  /// Those of its table that the client may see; null when these are all.
  virtual HRESULT getVisibleRecords(IIDList** ids) const = 0;
  /// To be called before the collection finds by the query.
  virtual HRESULT limitQuery(IUserInfo* user, IQuery* query) = 0;
  /// To be called when the collection may have grown. Fails when it is too large for the connection, and then empties
  /// it.
  virtual HRESULT keepWithinAllowance(IUserInfo* user) = 0;
};

class CCollectionServer final
    : public remote::Stub<CCollectionServer, ICollection, IPartStub, ICollectionServer, INotifyClosing,
                          INotifyCollectionRecords, INotifyCollectionSorting, INotifyDBCategories, INotifyIdle> {
 public:
  HRESULT initialize(const PartContext& context) override;
  /// Only once.
  HRESULT setBaseObject(IUnknown* object) override;
  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;

  HRESULT getDatabase(IDatabase** database) override;
  HRESULT getCollection(ICollection** collection) override;
  HRESULT followRights(IUserInfo* user) override;
  HRESULT reduceForUser(IUserInfo* user, IRecord* record) override;
  std::optional<std::vector<int32_t>> visibleCategories(IUserInfo* user, std::vector<int32_t> ids) const override;
  HRESULT getVisibleRecords(IIDList** ids) const override;
  HRESULT limitQuery(IUserInfo* user, IQuery* query) override;
  HRESULT keepWithinAllowance(IUserInfo* user) override;

  /// Follows the rights in a collection of categories: its client reads them from a copy, and may never ask again.
  HRESULT onIdle(bool* moreWork) override;

  // What the collection tells
  HRESULT hasClosed() override;
  HRESULT recordAdded(int32_t recordID, int32_t position) override;
  HRESULT recordUpdated(int32_t recordID, int32_t oldPosition, int32_t newPosition, bool moved) override;
  HRESULT recordDeleted(int32_t recordID, int32_t position) override;
  HRESULT collectionChanged(int32_t count) override;
  HRESULT fieldsSorted(const int32_t* fieldIDs, int32_t count) override;
  HRESULT fieldsUnsorted(const int32_t* fieldIDs, int32_t count) override;
  HRESULT categoryAdded(int32_t parentID, int32_t id, CategoryType type, const CXString& name) override;
  HRESULT relatedCategoryAdded(int32_t parentID, int32_t originalID, int32_t id, const CXString& name) override;
  HRESULT categoryDeleted(int32_t id) override;
  HRESULT categoryChangedParent(int32_t id, int32_t parentID) override;
  HRESULT categoryChangedType(int32_t id, CategoryType type) override;
  HRESULT categoryChangedToRelated(int32_t id, int32_t originalID) override;
  HRESULT categoryRenamed(int32_t id, const CXString& name) override;
  HRESULT categoryTreeReset() override;

 private:
  friend class remote::Stub<CCollectionServer, ICollection, IPartStub, ICollectionServer, INotifyClosing,
                            INotifyCollectionRecords, INotifyCollectionSorting, INotifyDBCategories, INotifyIdle>;

  /// The size of the records that are sent ahead in one answer; the one that goes beyond it is the last.
  static constexpr int64_t kAnswerSize = 16 * 1024;
  /// A peer that asks for many more must not hold up those who change records.
  static constexpr size_t kRecordsAtOnce = 100;
  /// Far above what our clients ask for. A peer that wants all records at once gets some of them.
  static constexpr int64_t kLargestAnswer = 16 * 1024 * 1024;
  static constexpr size_t kMostRecords = 10'000;

  std::span<const Message> messages() const override;
  bool admits(IUserInfo* user) override { return SUCCEEDED(followRights(user)); }
  void closed(ICollection* collection) override;
  void stopIdling();
  bool holdsCategories() const;

  HRESULT registerClient(const Request& request);
  HRESULT getVersion(const Request& request);
  HRESULT clone(const Request& request);
  HRESULT closeOnRequest(const Request& request);

  // Finding
  HRESULT findAll(const Request& request);
  template <auto find, auto findInMaster>
  HRESULT findByQuery(const Request& request);
  HRESULT findCategories(const Request& request);
  HRESULT count(const Request& request);

  // Order
  HRESULT enableSorting(const Request& request);
  HRESULT disableSorting(const Request& request);
  HRESULT getSortingFields(const Request& request);
  HRESULT sortByField(const Request& request);
  HRESULT setDirection(const Request& request);
  HRESULT unsort(const Request& request) { return request.object->unsort(); }
  HRESULT freezeOrder(const Request& request) { return request.object->freezeOrder(); }
  HRESULT getSorting(const Request& request);

  // Positions and members
  HRESULT getTableName(const Request& request);
  HRESULT getPosition(const Request& request);
  HRESULT setPosition(const Request& request);
  HRESULT contains(const Request& request);
  HRESULT getRecordPosition(const Request& request);
  HRESULT addRecord(const Request& request);
  HRESULT addRecords(const Request& request);
  HRESULT removeRecords(const Request& request);
  HRESULT removeRange(const Request& request);
  HRESULT move(const Request& request);
  HRESULT moveByID(const Request& request);

  // Records: collection_server_records.cpp
  HRESULT getRecord(const Request& request);
  template <auto step>
  HRESULT stepAndRead(const Request& request);
  HRESULT getIDs(const Request& request);
  HRESULT getIDRange(const Request& request);
  HRESULT prefetch(const Request& request);
  HRESULT answerRecord(const Request& request, IRecord* record);

  HRESULT exportCategories(const Request& request);
  template <int32_t code>
  HRESULT changeCategories(const Request& request) {
    return context_.catalog
               ? context_.catalog->changeCategories(code, context_.user, request.pack, false, request.reply)
               : HRESULT{fail(AccessError::kNoTarget)};
  }

  template <class... Items>
  HRESULT broadcast(int32_t code, const Items&... items);
  /// With the number of records.
  template <class Send>
  HRESULT sendCounted(const Send& send);
  HRESULT broadcastWithCount(int32_t code, int32_t recordID, int32_t position);
  template <class... Items>
  HRESULT tellOfCategories(int32_t code, const Items&... items);

  PartContext context_;
  /// Guards the rights in the context.
  std::mutex rightsLock_;
  CServerTargetList clients_;
  remote::HeldRecords heldRecords_;
  CountedNotices countedNotices_;
  std::atomic<bool> wasServing_ = false;
  /// The stub whose client is just choosing categories on this thread: that client knows that they change.
  static inline thread_local const CCollectionServer* choosing_ = nullptr;
};
