// Real catalogs that are served over a real connection, both ends in this process. It stands in for the stubs of the
// catalogs and of their manager.
#pragma once

#include <map>

#include "access/catalog/asset_tag_collection.h"
#include "access/collections/collections_test_support.h"
#include "access/collections/remote/collection_client.h"
#include "access/collections/remote/collection_protocol.h"
#include "access/collections/remote/collection_server.h"
#include "access/collections/remote/super_collection_client.h"
#include "access/collections/remote/super_collection_server.h"
#include "access/remote/category_protocol.h"
#include "base/bytes/byte_order.h"
#include "base/memory/handle.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/database/db_manager_server.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/remote_classes.h"
#include "tests/support/loopback.h"

namespace collections_testing {

/// A catalog of which everybody but a null user sees no category beyond the first.
class OpenedCatalog final : public ComObject<IServedCatalog> {
 public:
  explicit OpenedCatalog(IDatabase* database) : database_(database) {}

  HRESULT getDatabase(IDatabase** database) override { return database_.handOut(database); }
  const CServerPlugIns* tablePlugIns() override { return nullptr; }
  HRESULT getFieldDescriptions(ITable*, const CXString&, int32_t, IPack**) override { return E_FAIL; }
  void clearFieldDescriptions(const CXString&) override {}
  HRESULT filterVisibleCategories(IUserInfo* user, IRecord* record) override {
    int32_t size = 0;
    bool has = false;
    record->hasValue(pseudo_field::kCategories, &has);
    if (!user || !has || FAILED(record->getBytes(pseudo_field::kCategories, nullptr, &size))) return S_OK;
    std::vector<int32_t> ids(size / sizeof(int32_t));
    record->getBytes(pseudo_field::kCategories, ids.data(), &size);
    std::erase_if(ids, [](int32_t id) { return loadValue<int32_t>(&id, ByteOrder::kBig) != 1; });
    return ids.empty() ? record->deleteValue(pseudo_field::kCategories)
                       : record->putBytes(pseudo_field::kCategories, ids.data(),
                                          static_cast<int32_t>(ids.size() * sizeof(int32_t)));
  }
  HRESULT keepHiddenCategories(IUserInfo*, ITable*, int32_t, IRecord*) override { return S_OK; }
  HRESULT changeCategories(int32_t, IUserInfo*, IPack* request, bool, IPack** reply) override {
    int32_t id = 0;
    const auto name = packs::get<CXString>(request, category_key::kName);
    return name && SUCCEEDED(database_.as<IDBCategories>()->createCategory(0, *name, &id))
               ? packs::record(category_key::kID, id).handOut(reply)
               : E_FAIL;
  }

 private:
  const CInterfacePtr<IDatabase> database_;
};

/// Counts the messages on their way to a stub.
class Counted final : public ComObject<IMessageSink> {
 public:
  Counted(IMessageSink* stub, std::map<int32_t, std::atomic<int32_t>>& counts) : stub_(stub), counts_(counts) {}

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override {
    if (counts_.contains(code)) ++counts_.at(code);
    return stub_->handleMessage(user, code, request, sender, reply, newSink);
  }
  HRESULT setConnectionManager(IUnknown* manager) override { return stub_->setConnectionManager(manager); }

 private:
  HRESULT forwardQuery(const IID& iid, void** object) override { return stub_->QueryInterface(iid, object); }

  const CInterfacePtr<IMessageSink> stub_;
  std::map<int32_t, std::atomic<int32_t>>& counts_;
};

class Desk final : public ComObject<IMessageSink, IUserAuthentication, IDBManagerServer3> {
 public:
  static constexpr CLSID kClass = "7E570000-0000-0000-0000-000000000002"_guid;
  static constexpr int32_t kOpenRecords = 100;
  static constexpr int32_t kOpenCategories = 101;
  static constexpr int32_t kOpenSuperCollection = 102;

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override {
    if (code == collection_message::kRegistration) return clients_.handleRegistration(request, user, sender, reply);
    if (code == kOpenSuperCollection) {
      const CInterfacePtr<IMessageSink> stub(CSuperCollectionServer::create(this));
      return countsItems ? makeObject<Counted>(stub, counts).handOut(newSink) : stub.handOut(newSink);
    }
    if (code != kOpenRecords && code != kOpenCategories) return E_FAIL;
    const CXString table = code == kOpenRecords ? table_name::kAssetRecords : table_name::kCategories;
    IDatabase* const database = databases.at(*packs::get<int32_t>(request, 1));
    CInterfacePtr<ICollection> collection;
    const auto everything = newQuery(table);
    everything->setQueryType(QueryType::kAllRecords);
    if (FAILED(database->createCollection(everything, collection.out()))) return E_FAIL;
    const auto stub = makeObject<CCollectionServer>();
    stub->initialize({.tableName = table, .catalog = makeObject<OpenedCatalog>(database), .user = user});
    return SUCCEEDED(stub->setBaseObject(collection)) ? makeObject<Counted>(stub.get(), counts).handOut(newSink)
                                                      : E_FAIL;
  }
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }
  HRESULT logIn(const CXString&, const CXString&, bool* administrator) override {
    *administrator = true;
    return S_OK;
  }

  HRESULT getDatabase(int32_t catalogID, IDatabase** database) override {
    return databases.contains(catalogID) ? CInterfacePtr(databases.at(catalogID)).handOut(database) : E_FAIL;
  }
  HRESULT isShared(int32_t, bool*) override { return E_FAIL; }
  HRESULT setShared(int32_t, bool) override { return E_FAIL; }
  HRESULT isWebShared(int32_t, bool*) override { return E_FAIL; }
  HRESULT setWebShared(int32_t, bool) override { return E_FAIL; }
  HRESULT getRecordFilter(int32_t, IUserInfo*, LayoutKind, IQuery** filter) override {
    *filter = nullptr;
    return S_OK;
  }

  std::map<int32_t, IDatabase*> databases;
  /// Of the messages whose codes are listed.
  std::map<int32_t, std::atomic<int32_t>> counts;
  /// Also the messages to multi-catalog collections, whose stubs then cannot change their connection.
  bool countsItems = false;

 private:
  CServerTargetList clients_;
};

/// The catalogs of a library by the IDs that they have there.
class Service {
 public:
  explicit Service(Library& library) {
    library.join();
    for (Member& member : library.members) desk->databases[member.id] = member.get();
    EXPECT_OK(network->registerServerObject(Desk::kClass, desk.get()));
  }
  ~Service() { network->shutdown(0); }

  /// A connection of its own.
  CInterfacePtr<ITarget> logOn(const char* name = "ann") {
    CInterfacePtr<IUnknown> client;
    CInterfacePtr<IUnknown> target;
    EXPECT_OK(network->connect(CLSID_CollectionClient, Desk::kClass, address, newUser(name, ""), client.out()));
    EXPECT_OK(client.as<IGetBaseObject>()->getBaseObject(target.out()));
    return target.as<ITarget>();
  }

  template <class Proxy>
  CInterfacePtr<Proxy> open(ITarget* connection, int32_t code, int32_t catalogID = 0) {
    CInterfacePtr<ITarget> target;
    EXPECT_OK(connection->sendAndWait(code, packs::record(1, catalogID), nullptr, nullptr, target.out(), 60'000));
    const auto proxy = makeObject<Proxy>();
    EXPECT_OK(proxy->attachTarget(target));
    return proxy;
  }
  CInterfacePtr<CCollectionClient> openRecords(ITarget* connection, int32_t catalogID) {
    return open<CCollectionClient>(connection, Desk::kOpenRecords, catalogID);
  }

  const CXString address = configureFreePort();
  const CInterfacePtr<IConnectionManager> network = startConnectionManager(true);
  const CInterfacePtr<Desk> desk = makeObject<Desk>();
};

/// Waits for what has been told so far, since a reply comes after it.
inline void hearNotices(ICollection* collection) {
  CXString name;
  EXPECT_OK(collection->getTableName(&name));
}

inline IDs idsOf(ICollection* collection) {
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> ids;
  EXPECT_OK(collection->getCount(&count));
  if (count == 0) return {};
  EXPECT_OK(collection->getRecordIDs(0, count, ids.out()));
  return id_lists::read(ids).value();
}

}  // namespace collections_testing
