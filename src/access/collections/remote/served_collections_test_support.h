// Real catalogs behind their stubs, and their proxies at the other end of a connection, both in this process.
#pragma once

#include <map>

#include "access/collections/collections_test_support.h"
#include "access/collections/remote/collection_client.h"
#include "access/collections/remote/collection_protocol.h"
#include "access/collections/remote/super_collection_client.h"
#include "access/collections/remote/super_collection_server.h"
#include "access/database/remote/database_client.h"
#include "access/database/remote/database_server.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/remote_classes.h"
#include "interfaces/network/record_allowance.h"
#include "interfaces/users/permission_names.h"
#include "tests/support/loopback.h"
#include "tests/support/open_door.h"

namespace collections_testing {

/// Stands in for a server's database manager: it opens catalogs and multi-catalog collections for everybody. The user
/// "limited" sees one category of each catalog, or of the only one where it is limited.
class Desk final : public ComObject<IMessageSink, IDBManagerServer3> {
 public:
  static constexpr CLSID kClass = "7E570000-0000-0000-0000-000000000002"_guid;
  enum Message : int32_t { kRegistration = "TGLS"_fcc, kOpenCatalog = 100, kNewSuperCollection, kLeaveRoom };

  // Files the catalog under its member ID; a second one with the same ID would replace the first.
  // The database and its stub are kept side by side, since `getDatabase` hands out the one and
  // `kOpenCatalog` the other.
  void serve(Member& member) {
    const auto stub = makeObject<CDatabaseServer>(nullptr, static_cast<IDBManagerServer3*>(this), member.id);
    EXPECT_OK(stub->setBaseObject(member.get()));
    served_[member.id] = {member.get(), stub.get()};
  }

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override {
    switch (code) {
      case kRegistration:
        return clients_.handleRegistration(request, user, sender, reply);
      case kOpenCatalog:
        // The catalog ID travels under key 1, where `Service::open` puts it. An ID that was never
        // served makes `at` throw instead of returning a failure.
        return served_.at(*packs::get<int32_t>(request, 1)).stub.handOut(newSink);
      case kNewSuperCollection:
        // Each request makes a new collection server, with this desk as the manager that it asks
        // for databases.
        return CInterfacePtr<IMessageSink>(CSuperCollectionServer::create(this)).handOut(newSink);
      // The number under key 1 is the room to be left: 10 sets the allowance to `kMost - 10`, so
      // that 10 more records fit.
      case kLeaveRoom:
        // As if the connection held more records already.
        return queryInterface<IRecordAllowance>(user)->exchange(
            0, IRecordAllowance::kMost - *packs::get<int32_t>(request, 1));
      default:
        return E_FAIL;
    }
  }
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

  // Hands out the very object that the stub has as its base.
  // `ServedSuperCollection::addOpenCollection` compares the two by identity, so a wrapper or a
  // second object would be refused there.
  HRESULT getDatabase(int32_t catalogID, IDatabase** database) override {
    return served_.contains(catalogID) ? served_.at(catalogID).database.handOut(database) : E_FAIL;
  }
  HRESULT isShared(int32_t, bool* shared) override {
    *shared = true;
    return S_OK;
  }
  HRESULT setShared(int32_t, bool) override { return E_FAIL; }
  HRESULT isWebShared(int32_t, bool*) override { return E_FAIL; }
  HRESULT setWebShared(int32_t, bool) override { return E_FAIL; }
  // Success without a query means that nothing is restricted. That is the answer for other users,
  // for other kinds of layout, and for records while `recordFilter` is null.
  HRESULT getRecordFilter(int32_t catalogID, IUserInfo* user, LayoutKind kind, IQuery** filter) override {
    CXString name;
    user->getUserName(&name);
    if (name == u"limited" && kind == LayoutKind::kRecords) {
      return recordFilter ? recordFilter.handOut(filter) : S_OK;
    }
    // Without `onlyLimitedIn` the catalog is compared with itself, so the limit holds in each one.
    // With `onlyLimitedIn` at 2, catalog 1 gets no category filter. The record filter above does
    // not depend on it.
    if (name != u"limited" || kind != LayoutKind::kCategories || catalogID != onlyLimitedIn.value_or(catalogID)) {
      return S_OK;
    }
    const auto query = newQuery(table_name::kCategories);
    query->addFieldCondition(kAnd, pseudo_field::kRecordID, nullptr, kEqual, pack_type::kLong, &visibleCategory,
                             sizeof visibleCategory);
    return query.handOut(filter);
  }

  // These three are read anew at each `getRecordFilter`, so a test can change what "limited" sees
  // while connections are open.
  int32_t visibleCategory = 0;
  std::optional<int32_t> onlyLimitedIn;
  CInterfacePtr<IQuery> recordFilter;

 private:
  struct Served {
    CInterfacePtr<IDatabase> database;
    CInterfacePtr<IMessageSink> stub;
  };

  std::map<int32_t, Served> served_;
  CServerTargetList clients_;
};

/// Counts the requests to an object and to all that it opens.
class CountedTarget final : public ComObject<ITarget> {
 public:
  using Counts = std::map<int32_t, int32_t>;

  // The counts are held by reference and must outlive this target and those that it opens.
  CountedTarget(ITarget* target, Counts& counts) : target_(target), counts_(counts) {}

  HRESULT sendAndWait(int32_t code, IPack* request, IMessageSink* caller, IPack** reply, ITarget** newTarget,
                      uint32_t timeoutMs) override {
    // Counted before the call, so requests that fail are included.
    ++counts_[code];
    CInterfacePtr<ITarget> opened;
    // A caller that wants no target passes null, and so does this; `opened` then stays null and
    // the wrapping below is left out.
    const HRESULT result =
        target_->sendAndWait(code, request, caller, reply, newTarget ? opened.out() : nullptr, timeoutMs);
    // What was opened gets a wrapper with the same counts. Requests to a collection that was
    // opened through a catalog thus add to the numbers of the connection.
    if (opened) makeObject<CountedTarget>(opened, counts_).handOut(newTarget);
    return result;
  }
  // Neither counted nor wrapped: requests to a target that was opened by a long task are missing
  // from the counts too.
  HRESULT sendLongTask(int32_t code, IPack* request, IMessageSink* caller, IPack** reply, ITarget** newTarget,
                       uint32_t timeoutMs) override {
    return target_->sendLongTask(code, request, caller, reply, newTarget, timeoutMs);
  }
  HRESULT post(int32_t code, IPack* pack, IMessageSink* caller) override { return target_->post(code, pack, caller); }
  HRESULT closeConnection() override { return target_->closeConnection(); }
  HRESULT isConnected(bool* connected) override { return target_->isConnected(connected); }

 private:
  // The wrapped target answers for the interfaces asked for here, so calls made through them pass
  // by the counts.
  HRESULT forwardQuery(const IID& iid, void** object) override { return target_->QueryInterface(iid, object); }

  const CInterfacePtr<ITarget> target_;
  Counts& counts_;
};

/// The catalogs of a library, served by the IDs that they have there.
class Service {
 public:
  // All members are served before the desk is registered, so the first client to connect finds
  // each catalog. "limited" gets only the two viewing permissions at the door; what it sees within
  // a catalog is narrowed by `Desk::getRecordFilter`.
  explicit Service(Library& library) {
    library.join();
    for (Member& member : library.members) desk->serve(member);
    const auto door = makeObject<OpenDoor>(desk.get());
    door->permissions[u"limited"] = {permission::kViewRecords, permission::kViewCategories};
    EXPECT_OK(network->registerServerObject(Desk::kClass, door));
  }
  ~Service() { network->shutdown(0); }

  /// A connection of its own.
  CInterfacePtr<ITarget> logOn(const char* name = "admin") {
    CInterfacePtr<IUnknown> client;
    EXPECT_OK(network->connect(CLSID_DatabaseClient, Desk::kClass, address, newUser(name, ""), client.out()));
    // The downcast relies on `CLSID_DatabaseClient` making a `CDatabaseClient`. Only its target is
    // used further, wrapped so that requests are counted.
    CInterfacePtr<CDatabaseClient> proxy(static_cast<CDatabaseClient*>(client.as<IDatabase>().get()));
    return makeObject<CountedTarget>(proxy->getTarget(), counts);
  }

  // Sends `code` with the catalog ID under key 1 and attaches a new proxy to the target that comes
  // back. The further arguments go to the constructor of the proxy.
  template <class Proxy, class... Arguments>
  CInterfacePtr<Proxy> open(ITarget* connection, int32_t code, int32_t catalogID, const Arguments&... arguments) {
    CInterfacePtr<ITarget> target;
    EXPECT_OK(connection->sendAndWait(code, packs::record(1, catalogID), nullptr, nullptr, target.out(), 60'000));
    const auto proxy = makeObject<Proxy>(arguments...);
    EXPECT_OK(proxy->attachTarget(target));
    return proxy;
  }
  CInterfacePtr<IDatabase> openCatalog(ITarget* connection, int32_t catalogID) {
    // The proxy is told the same rights whoever has logged on, so a test with "limited" sees what
    // the server holds back, not what the proxy does.
    const RemoteCatalogAccess access{.databaseID = catalogID, .permissions = 7, .isAdministrator = true};
    return open<CDatabaseClient>(connection, Desk::kOpenCatalog, catalogID, nullptr, access);
  }

  const CXString address = configureFreePort();
  // Members are initialised in the order of their declaration: the port is configured before the
  // manager starts, and both exist before the constructor registers the desk.
  const CInterfacePtr<IConnectionManager> network = startConnectionManager(true);
  const CInterfacePtr<Desk> desk = makeObject<Desk>();
  // Shared by the targets of all connections and added to by each request. They refer to it, so
  // none of them may send once the service is gone.
  CountedTarget::Counts counts;
};

inline CInterfacePtr<ICollection> openCollection(IDatabase* catalog,
                                                 const CXString& table = table_name::kAssetRecords) {
  CInterfacePtr<ICollection> collection;
  const auto everything = newQuery(table);
  EXPECT_OK(everything->setQueryType(QueryType::kAllRecords));
  EXPECT_OK(catalog->createCollection(everything, collection.out()));
  return collection;
}

/// Waits for what has been told so far, since a reply comes after it.
inline void hearNotices(ICollection* collection) {
  CXString name;
  EXPECT_OK(collection->getTableName(&name));
}

inline IDs idsOf(ICollection* collection) {
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> ids;
  EXPECT_OK(collection->getCount(&count));
  // An empty collection is not asked for its IDs, so no range of zero records is ever requested.
  if (count == 0) return {};
  EXPECT_OK(collection->getRecordIDs(0, count, ids.out()));
  return id_lists::read(ids).value();
}

}  // namespace collections_testing
