// Reading records, one by one and ahead, and what the stub tells of them.
#include "access/collections/remote/collection_client.h"
#include "access/collections/remote/collection_protocol.h"
#include "access/remote/category_notices.h"
#include "base/containers/interface_list.h"
#include "base/values/id_list_access.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/network/request_group.h"

namespace message = collection_message;
namespace notice = collection_notice;
namespace key = collection_key;

namespace {

// Null when the pack has no ID, does not load or its ID cannot be set, so callers need to test
// only the pointer.
CInterfacePtr<IRecord> recordFrom(IPack* saved) {
  auto record = newRecord();
  const auto id = packs::get<int32_t>(saved, key::kRecordID);
  return record && id && SUCCEEDED(record->loadRecordFromPack(saved)) && SUCCEEDED(record->setRecordID(*id)) ? record
                                                                                                             : nullptr;
}

/// Everything that a record read with these fields has. Some items come without being listed.
CInterfacePtr<IIDList> withImpliedFields(IIDList* fields) {
  // Records read ahead are looked up by this list, so it has to name what the server adds of
  // itself. In sorted order, {5} becomes {5, kCategories, kPermissions}, and {5,
  // kWithoutCategories} becomes {5, kPermissions}, as the marker itself is taken out.
  auto wanted = id_lists::read(fields);
  if (!wanted) return nullptr;
  if (std::erase(*wanted, pseudo_field::kWithoutCategories) == 0) wanted->push_back(pseudo_field::kCategories);
  wanted->push_back(pseudo_field::kPermissions);
  // `std::unique` drops only equal neighbours, so the sort must come first. The caller may have
  // listed an implied field already.
  std::ranges::sort(*wanted);
  wanted->erase(std::unique(wanted->begin(), wanted->end()), wanted->end());
  return newIDList(*wanted);
}

}  // namespace

// ---- Reading

HRESULT CCollectionClient::setReadingOrder(const int32_t* ids, int32_t count) {
  ahead_.setOrder({ids, static_cast<size_t>(std::max(count, 0))});
  return S_OK;
}

HRESULT CCollectionClient::readWholeRecords(const int32_t* ids, int32_t count) {
  ahead_.forgetWhole();
  const auto target = getTarget();
  const auto group = target.as<IRequestGroup>();
  if (!group || !isRegistered()) return S_OK;  // Nobody would tell of changes.
  // Taken before the requests leave, and stored with each record. Taken after the replies, it
  // would hide a change whose notice came while they were under way.
  const uint64_t before = ahead_.changes();
  std::vector<GroupedRequest> requests;
  for (const int32_t id : std::span(ids, static_cast<size_t>(std::max(count, 0)))) {
    requests.push_back({.code = message::kGetRecord, .request = packs::record(key::kRecordID, id)});
  }
  if (requests.empty() || FAILED(group->sendAll(requests, timeout()))) return toResult(requests.empty());
  const ErrorSilencer othersAreReadAlone;
  for (const GroupedRequest& request : requests) {
    // A request without a reply, or a record that does not load, is passed over: of three with one
    // missing, two are stored and the result is still S_OK. `doGetRecord` then asks for the third
    // by itself.
    auto record = request.reply ? recordFrom(request.reply) : nullptr;
    if (record) ahead_.storeWhole(std::move(record), before);
  }
  return S_OK;
}

HRESULT CCollectionClient::doGetRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids) {
  if (!ids || start < 0 || count < 1) return fail(AccessError::kBadArgument);
  const Answer answer = ask(message::kGetIDs, packs::record(key::kIndex, start, key::kCount, count));
  const auto list = newUnsortedIDList();
  if (!answer || !list || !packs::load(list, answer.pack)) return E_FAIL;
  const auto found = id_lists::read(list);
  if (!found) return E_FAIL;
  // Fewer IDs than asked for are accepted. When 10 were asked for, an answer with 11 is refused
  // and leaves the reading order as it was.
  if (std::ssize(*found) > count) return fail(AccessError::kBadArgument);
  ahead_.setOrder(*found);
  return list.handOut(ids);
}

// Goes from the cheapest way to the dearest: a whole record already kept, one read ahead, a new
// batch, and last a request for this record alone. Null `fields` means all fields; then only the
// first and the last way are tried.
HRESULT CCollectionClient::doGetRecord(int32_t recordID, IIDList* fields, IRecord** record) {
  *record = nullptr;
  // All fields are read by who wants to change them.
  if (const auto whole = fields ? nullptr : ahead_.takeWhole(recordID)) return whole.handOut(record);
  const auto wanted = fields ? withImpliedFields(fields) : nullptr;
  auto known = wanted ? ahead_.find(recordID, wanted) : nullptr;
  // The second search is needed because a batch may arrive without this very record.
  if (wanted && !known && readAhead(recordID, wanted)) known = ahead_.find(recordID, wanted);
  if (known) return known.handOut(record);

  const auto request = packs::record(key::kRecordID, recordID);
  if (request && fields && !packs::put(request, key::kFields, packs::save(fields).get())) return E_FAIL;
  const Answer answer = ask(message::kGetRecord, request);
  return answer ? recordFrom(answer.pack).handOut(record) : E_FAIL;
}

bool CCollectionClient::readAhead(int32_t recordID, IIDList* fields) {
  const auto request = isRegistered() ? ahead_.plan(recordID, fields) : std::nullopt;
  if (!request) return false;
  const ErrorSilencer itCanBeReadAlone;
  const uint64_t before = ahead_.changes();
  CInterfaceList records;
  // The result is not looked at, since records are appended one at a time: if the third of four
  // does not load, the first two are in the list and are still stored.
  doPrefetchRecords(*request, &records);
  for (const auto& record : records) ahead_.store(record.as<IRecord>(), before);
  return !records.empty();
}

HRESULT CCollectionClient::doPrefetchRecords(const CPrefetchRequest& request, CInterfaceList* records) {
  CInterfacePtr<IPack> saved;
  if (!records) return fail(AccessError::kBadArgument);
  if (FAILED(request.writeToPack(saved.out()))) return E_FAIL;
  const Answer answer = ask(message::kPrefetch, saved);
  const auto list = answer ? packs::listPacks(answer.pack) : std::nullopt;
  if (!list) return E_FAIL;
  for (const auto& item : *list) {
    const auto record = recordFrom(item);
    if (!record) return E_FAIL;
    records->append(record);
  }
  return S_OK;
}

// ---- Notices

HRESULT CCollectionClient::peerHasClosed() {
  // A notice of closing and the loss of the peer can both arrive, and `exchange` lets only the
  // first of them tell the listeners.
  if (closed_.exchange(true)) return kSinkClosed;
  ahead_.forgetAll();
  return SUCCEEDED(hasClosed()) ? kSinkClosed : E_FAIL;
}

HRESULT CCollectionClient::handleRecordNotice(int32_t code, IPack* pack) {
  int32_t id = 0;
  int32_t position = 0;
  if (!packs::read(pack, key::kRecordID, &id, key::kIndex, &position)) return E_FAIL;
  const int32_t count = packs::find<int32_t>(pack, key::kCount).value_or(kUnknown);
  if (code == notice::kRecordAdded) {
    return announceContent(count, &INotifyCollectionRecords::recordAdded, id, position);
  }
  // Forgotten before the listeners hear of it, so that one that reads the record in its callback
  // does not get the old copy.
  ahead_.forget(id);
  return announceContent(count, &INotifyCollectionRecords::recordDeleted, id, position);
}

HRESULT CCollectionClient::handleMessage(IUserInfo*, int32_t code, IPack* pack, ITarget*, IPack**, IMessageSink**) {
  if (closed_) return kSinkClosed;
  const auto relay = [this](auto event, const auto&... values) {
    // Records carry their categories and permissions even when nobody lists them, so a category
    // event puts everything read ahead in doubt, not just one record.
    ahead_.forgetAll();
    return (this->*event)(values...);
  };
  if (remote::relayCategoryNotice(code, pack, relay)) return S_OK;

  int32_t id = 0;
  int32_t from = 0;
  int32_t to = 0;
  bool moved = false;
  std::vector<int32_t> fields;
  switch (code) {
    case notice::kRecordAdded:
    case notice::kRecordDeleted:
      return handleRecordNotice(code, pack);
    case notice::kRecordUpdated:
      if (!packs::read(pack, key::kRecordID, &id, key::kOldIndex, &from, key::kNewIndex, &to, key::kMoved, &moved)) {
        return E_FAIL;
      }
      ahead_.forget(id);
      return recordUpdated(id, from, to, moved);
    case notice::kChanged:
      if (!packs::read(pack, key::kCount, &to)) return E_FAIL;
      ++resets_;
      ahead_.forgetAll();
      return announceContent(to, &INotifyCollectionRecords::collectionChanged, to);
    // Which fields are kept sorted alters no record, so what was read ahead stays.
    case notice::kFieldsSorted:
    case notice::kFieldsUnsorted:
      if (!packs::read(pack, key::kFields, &fields)) return E_FAIL;
      return code == notice::kFieldsSorted ? fieldsSorted(fields.data(), static_cast<int32_t>(fields.size()))
                                           : fieldsUnsorted(fields.data(), static_cast<int32_t>(fields.size()));
    case notice::kClosed:
    case kMessagePeerGone:
      return peerHasClosed();
    default:
      return fail(AccessError::kBadArgument);
  }
}
