// Catalogs joining and leaving.
#include "access/collections/remote/super_collection_client.h"

#include "access/collections/remote/super_collection_protocol.h"
#include "interfaces/database/database.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/network/same_peer.h"
#include "services/databases/served_records.h"

namespace message = super_message;
namespace key = super_key;

HRESULT CSuperCollectionClient::attachTarget(ITarget* target) {
  if (!target) return fail(RemoteError::kAlreadyRegistered);
  // The target has to be set first, as the registration is sent through it.
  return SUCCEEDED(setTarget(target, message::kRegistration)) ? registerWithServer(this) : E_FAIL;
}

void CSuperCollectionClient::finalRelease() {
  // The base version is named on purpose: it drops the members here without sending
  // `kRemoveAllCatalogs`, as the override would.
  CSuperCollectionBase::removeAllCatalogs();
  releaseTarget();
}

// Wraps results of changes, failed ones too: the server may have made the change although its
// answer was lost, and the items kept here would then be out of date.
HRESULT CSuperCollectionClient::afterChange(HRESULT result) {
  forgetItems();
  return result;
}

void CSuperCollectionClient::forgetItems() {
  sorting_.drop();
  window_.reset();
}

HRESULT CSuperCollectionClient::addCatalog(ICatalog* catalog, IAssetTagCollection* collection, ICategories* categories,
                                           int32_t serverCatalogID, int32_t* catalogID) {
  if (!requireTarget()) return E_FAIL;
  if (!catalog || !collection || !catalogID) return fail(AccessError::kNullResult);
  // It does not hear of anything after `removeAllCatalogs`.
  if (FAILED(ensureRegistered(this))) return E_FAIL;
  // Only a collection with a target of its own can be named to the server, which finds it by that
  // target's ID.
  const auto records = targetOf(collection);
  int32_t targetID = 0;
  if (!records || FAILED(records->getTargetID(&targetID))) return fail(RemoteError::kMissingInterface);
  // The IDs of another server's catalog and records would stand for others here.
  bool isHere = true;
  // A target without `ISamePeer` cannot tell, and the collection is then taken to be on this
  // server.
  const auto peers = getTarget().as<ISamePeer>();
  if (peers && FAILED(peers->hasPeerOf(records, &isHere))) return E_FAIL;
  if (!isHere) return fail(SuperCollectionError::kOnAnotherServer);

  const Answer answer =
      ask(message::kAddCatalog, packs::record(key::kServerCatalog, serverCatalogID, key::kCollectionTarget, targetID));
  if (!answer || !packs::read(answer.pack, key::kCatalog, catalogID)) return afterChange(E_FAIL);
  takesWrappedQueries_ = packs::find<bool>(answer.pack, key::kTakesWrappedQueries).value_or(false);
  // The member is filed under the ID from the answer, not under `serverCatalogID`. Later messages
  // such as `kRemoveCatalog` use that ID.
  appendMember({*catalogID, catalog, collection, categories});
  fields_.drop();
  return afterChange(S_OK);
}

HRESULT CSuperCollectionClient::removeCatalog(int32_t catalogID) {
  const Members before = members();
  const auto member = findMember(catalogID);
  // Stays so unless the first of several members leaves. With A and B, removing A sends the target
  // of B and moves to its connection; removing B sends `kNoTarget`.
  int32_t nextTarget = key::kNoTarget;
  CInterfacePtr<IUnknown> nextConnection;
  // The collection lives on the connection of its first catalog.
  if (member && before.size() > 1 && before.front().collection == member->collection) {
    const auto next = targetOf(before[1].collection);
    if (!next || FAILED(next->getTargetID(&nextTarget)) || FAILED(next->getConnection(nextConnection.out()))) {
      return fail(RemoteError::kMissingInterface);
    }
  }

  // The server has dropped a catalog that is closed.
  const bool isOpen = !member || member->database();
  if (isOpen && FAILED(tell(message::kRemoveCatalog,
                            packs::record(key::kCatalog, catalogID, key::kCollectionTarget, nextTarget)))) {
    return afterChange(E_FAIL);
  }
  // The connection changes only after the server has agreed, since the request had to go out on
  // the old one.
  const auto own = nextConnection && isOpen ? getTarget().as<ITarget2>() : nullptr;
  if (own && FAILED(own->setConnection(nextConnection))) return afterChange(E_FAIL);
  const bool removed = takeMember(catalogID).has_value();
  fields_.drop();
  return afterChange(toResult(removed));
}

HRESULT CSuperCollectionClient::removeAllCatalogs() {
  HRESULT result = E_FAIL;
  if (const auto target = getTarget()) {
    const ErrorSilencer connectionMayBeLost;
    // The message goes out before the connection closes. Whatever comes of it, the members are
    // dropped below; the result only tells whether the server was reached.
    result = tell(message::kRemoveAllCatalogs);
    if (FAILED(target->closeConnection())) result = E_FAIL;
    unregisterFromServer();
  }
  CSuperCollectionBase::removeAllCatalogs();
  fields_.drop();
  return afterChange(result);
}

// The server clones its side first, then each member's records are cloned and added to the new
// client in the same order. On failure `copy` stays null.
HRESULT CSuperCollectionClient::clone(ISuperCollection** copy) {
  if (!copy) return fail(AccessError::kNullResult);
  *copy = nullptr;
  const Answer answer = ask(message::kClone);
  if (!answer) return E_FAIL;
  if (!answer.target) return fail(AccessError::kNotConnected);
  const auto made = makeObject<CSuperCollectionClient>();
  if (FAILED(made->attachTarget(answer.target))) return E_FAIL;

  for (const tCollectionRec& member : members()) {
    const auto database = member.database().as<IRemoteDatabase>();
    CInterfacePtr<IAssetTagCollection> records;
    int32_t serverCatalogID = 0;
    int32_t id = 0;
    if (!database || FAILED(database->getDatabaseID(&serverCatalogID)) ||
        FAILED(member.collection->clone(records.out()))) {
      return E_FAIL;
    }
    // The copy gets no categories. The server's own ID of the catalog is passed, as the ID used
    // here belongs to this collection.
    if (FAILED(made->addCatalog(member.catalog, records, nullptr, serverCatalogID, &id))) {
      // No member has taken over the cloned records, so they are closed here.
      records->close();
      return E_FAIL;
    }
  }
  return made.handOut(copy);
}
