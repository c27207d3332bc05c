#include "access/tables/remote/id_pair_table_server.h"

#include "access/tables/remote/id_pair_protocol.h"

using namespace remote;
using namespace id_pair_key;
namespace message = id_pair_message;

namespace {

/// Asks for the partners of the request's ID, and sends their list.
template <class Request>
HRESULT answerPartners(const Request& request, FourCC key, HRESULT (IIDPairTable::*getPartners)(int32_t, IIDList**)) {
  const auto id = packs::get<int32_t>(request.pack, key);
  CInterfacePtr<IIDList> partners;
  if (!id || FAILED((request.object.get()->*getPartners)(*id, partners.out()))) return E_FAIL;
  const auto saved = packs::save(partners);
  return saved ? packs::record(kList, saved).handOut(request.reply) : E_FAIL;
}

CInterfacePtr<IIDList> listOf(IPack* request) {
  const auto saved = packs::getPack(request, kList);
  auto list = newIDList();
  return saved && list && packs::load(list, saved) ? list : nullptr;
}

}  // namespace

std::span<const CIDPairTableServer::Message> CIDPairTableServer::messages() const {
  using enum Takes;
  using Self = CIDPairTableServer;
  static constexpr Message kMessages[] = {
      {message::kCount, &Self::count},
      {message::kAddPair, &Self::addPair, kPack, kMayChangeSettings},
      {message::kRemovePair, &Self::removePair, kPack, kMayChangeSettings},
      {message::kRemoveLeft, &Self::removeLeft, kPack, kMayChangeSettings},
      {message::kRemoveRight, &Self::removeRight, kPack, kMayChangeSettings},
      {message::kGetRights, &Self::getRights, kPack},
      {message::kGetLefts, &Self::getLefts, kPack},
      {message::kAddRights, &Self::addRights, kPack, kMayChangeSettings},
      {message::kAddLefts, &Self::addLefts, kPack, kMayChangeSettings},
      {message::kRegistration, &Self::registerClient, kPack},
  };
  return kMessages;
}

HRESULT CIDPairTableServer::count(const Request& request) {
  return answerWith(request, &IIDPairTable::getPairCount, kCount);
}

HRESULT CIDPairTableServer::addPair(const Request& request) {
  int32_t left = 0;
  int32_t right = 0;
  return packs::read(request.pack, kLeft, &left, kRight, &right) ? request.object->addPair(left, right) : E_FAIL;
}

HRESULT CIDPairTableServer::removePair(const Request& request) {
  int32_t left = 0;
  int32_t right = 0;
  return packs::read(request.pack, kLeft, &left, kRight, &right) ? request.object->removePair(left, right) : E_FAIL;
}

HRESULT CIDPairTableServer::removeLeft(const Request& request) {
  const auto left = packs::get<int32_t>(request.pack, kLeft);
  return left ? request.object->removeLeft(*left) : E_FAIL;
}

HRESULT CIDPairTableServer::removeRight(const Request& request) {
  const auto right = packs::get<int32_t>(request.pack, kRight);
  return right ? request.object->removeRight(*right) : E_FAIL;
}

HRESULT CIDPairTableServer::getRights(const Request& request) {
  return answerPartners(request, kLeft, &IIDPairTable::getRights);
}

HRESULT CIDPairTableServer::getLefts(const Request& request) {
  return answerPartners(request, kRight, &IIDPairTable::getLefts);
}

HRESULT CIDPairTableServer::addRights(const Request& request) {
  const auto left = packs::get<int32_t>(request.pack, kLeft);
  const auto rights = left ? listOf(request.pack) : nullptr;
  return rights ? request.object->addRights(*left, rights) : E_FAIL;
}

HRESULT CIDPairTableServer::addLefts(const Request& request) {
  const auto right = packs::get<int32_t>(request.pack, kRight);
  const auto lefts = right ? listOf(request.pack) : nullptr;
  return lefts ? request.object->addLefts(lefts, *right) : E_FAIL;
}
