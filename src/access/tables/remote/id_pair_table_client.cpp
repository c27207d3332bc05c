#include "access/tables/remote/id_pair_table_client.h"

#include "access/tables/remote/id_pair_protocol.h"

using namespace remote;
using namespace id_pair_key;
namespace message = id_pair_message;

HRESULT CIDPairTableClient::attachTarget(ITarget* target) { return attach(target, message::kRegistration); }

HRESULT CIDPairTableClient::getPairCount(int32_t* count) { return fetch(message::kCount, {}, kCount, count); }

HRESULT CIDPairTableClient::addPair(int32_t left, int32_t right) {
  return tell(message::kAddPair, packs::record(kLeft, left, kRight, right));
}

HRESULT CIDPairTableClient::removePair(int32_t left, int32_t right) {
  return tell(message::kRemovePair, packs::record(kLeft, left, kRight, right));
}

HRESULT CIDPairTableClient::removeLeft(int32_t left) { return tell(message::kRemoveLeft, packs::record(kLeft, left)); }

HRESULT CIDPairTableClient::removeRight(int32_t right) {
  return tell(message::kRemoveRight, packs::record(kRight, right));
}

HRESULT CIDPairTableClient::getRights(int32_t left, IIDList** rights) {
  return getList(message::kGetRights, packs::record(kLeft, left), rights);
}

HRESULT CIDPairTableClient::getLefts(int32_t right, IIDList** lefts) {
  return getList(message::kGetLefts, packs::record(kRight, right), lefts);
}

HRESULT CIDPairTableClient::addRights(int32_t left, IIDList* rights) {
  return addList(message::kAddRights, rights, kLeft, left);
}

HRESULT CIDPairTableClient::addLefts(IIDList* lefts, int32_t right) {
  return addList(message::kAddLefts, lefts, kRight, right);
}

HRESULT CIDPairTableClient::getList(int32_t code, const Body& request, IIDList** list) const {
  CInterfacePtr<IPack> ids;
  if (!list) return fail(AccessError::kBadArgument);
  if (FAILED(fetch(code, request, kList, &ids))) return E_FAIL;
  const auto found = newIDList();
  return found && packs::load(found, ids) ? found.handOut(list) : E_FAIL;
}

HRESULT CIDPairTableClient::addList(int32_t code, IIDList* list, FourCC key, int32_t id) const {
  if (!list) return fail(AccessError::kBadArgument);
  const auto ids = packs::save(list);
  return ids ? tell(code, packs::record(kList, ids, key, id)) : E_FAIL;
}

HRESULT CIDPairTableClient::handleNotice(int32_t, IPack*) { return fail(AccessError::kUnknownMessage); }
