// Reading records for a client.
#include "access/collections/prefetch_request.h"
#include "access/collections/remote/collection_protocol.h"
#include "access/collections/remote/collection_server.h"
#include "access/remote/remote_error.h"
#include "base/bytes/byte_order.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/stored_records.h"

namespace key = collection_key;

namespace {

CInterfacePtr<IIDList> fieldsFrom(IPack* saved) {
  auto fields = newIDList();
  return saved && fields && packs::load(fields, saved) ? fields : nullptr;
}

CInterfacePtr<IPack> save(IRecord* record) {
  int32_t id = 0;
  CInterfacePtr<IPack> saved;
  return SUCCEEDED(record->getRecordID(&id)) && SUCCEEDED(record->saveRecordToPack(saved.out())) &&
                 packs::put(saved, key::kRecordID, id)
             ? saved
             : nullptr;
}

std::vector<int32_t> fieldsOf(IRecord* record) {
  int32_t count = 0;
  if (FAILED(record->getValueCount(&count))) return {};
  std::vector<int32_t> fields(count);
  for (int32_t i = 0; i < count; ++i) {
    if (FAILED(record->getFieldIDAt(i, &fields[i]))) return {};
  }
  return fields;
}

/// Leaves the listed fields, each with a value or the mark that it has none.
bool reduceTo(IRecord* record, IIDList* wanted) {
  for (const int32_t field : fieldsOf(record)) {
    if (!id_lists::contains(wanted, field) && FAILED(record->deleteValue(field))) return false;
  }
  const auto fields = id_lists::read(wanted);
  if (!fields || FAILED(record->clearUndefined())) return false;
  return std::ranges::all_of(*fields, [&](int32_t field) {
    bool present = false;
    return SUCCEEDED(record->hasValue(field, &present)) && (present || SUCCEEDED(record->markUndefined(field)));
  });
}

}  // namespace

// The catalog applies the user's view to records, so the IDs travel as the categories of one.
std::optional<std::vector<int32_t>> CCollectionServer::visibleCategories(IUserInfo* user,
                                                                         std::vector<int32_t> ids) const {
  const auto carrier = newRecord();
  if (!context_.catalog || ids.empty()) return ids;
  for (int32_t& id : ids) storeValue(&id, id, ByteOrder::kBig);
  auto size = static_cast<int32_t>(ids.size() * sizeof(int32_t));
  bool any = false;
  if (!carrier || FAILED(carrier->putBytes(pseudo_field::kCategories, ids.data(), size)) ||
      FAILED(context_.catalog->filterVisibleCategories(user, carrier)) ||
      FAILED(carrier->hasValue(pseudo_field::kCategories, &any)) ||
      (any && FAILED(carrier->getBytes(pseudo_field::kCategories, ids.data(), &size)))) {
    return std::nullopt;
  }
  ids.resize(any ? size / sizeof(int32_t) : 0);
  for (int32_t& id : ids) id = loadValue<int32_t>(&id, ByteOrder::kBig);
  return ids;
}

HRESULT CCollectionServer::reduceForUser(IUserInfo* user, IRecord* record) {
  if (!holdsCategories()) {
    return context_.catalog ? context_.catalog->filterVisibleCategories(user, record) : S_OK;
  }
  int32_t id = 0;
  const auto visible =
      SUCCEEDED(record->getRecordID(&id)) ? visibleCategories(user, {id}) : std::optional<std::vector<int32_t>>();
  return toResult(visible && (!visible->empty() || reportError(AccessError::kNotAllowed, CXString(id))));
}

HRESULT CCollectionServer::answerRecord(const Request& request, IRecord* record) {
  return SUCCEEDED(reduceForUser(request.user, record)) ? save(record).handOut(request.reply) : E_FAIL;
}

HRESULT CCollectionServer::getRecord(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, key::kRecordID);
  const bool allFields = !packs::has(request.pack, key::kFields);
  const auto fields = allFields ? nullptr : fieldsFrom(packs::getPack(request.pack, key::kFields));
  CInterfacePtr<IRecord> record;
  if (!id || (!allFields && !fields) || FAILED(request.object->getRecord(*id, fields, record.out()))) return E_FAIL;
  return answerRecord(request, record);
}

template <auto step>
HRESULT CCollectionServer::stepAndRead(const Request& request) {
  const auto fields = fieldsFrom(packs::getPack(request.pack, key::kFields));
  CInterfacePtr<IRecord> record;
  if (!fields || FAILED((request.object.get()->*step)(fields, record.out()))) return E_FAIL;
  return answerRecord(request, record);
}

template HRESULT CCollectionServer::stepAndRead<&ICollection::getCurrentRecord>(const Request&);
template HRESULT CCollectionServer::stepAndRead<&ICollection::nextRecord>(const Request&);
template HRESULT CCollectionServer::stepAndRead<&ICollection::previousRecord>(const Request&);

HRESULT CCollectionServer::getIDs(const Request& request) {
  const auto first = request.number(key::kIndex, 0);
  const auto count = request.number(key::kCount, 0);
  CInterfacePtr<IUnsortedIDList> ids;
  if (!first || !count || FAILED(request.object->getRecordIDs(*first, *count, ids.out()))) return E_FAIL;
  return packs::save(ids).handOut(request.reply);
}

HRESULT CCollectionServer::getIDRange(const Request& request) {
  const auto first = request.number(key::kFirst, 0);
  const auto last = first ? packs::get<int32_t>(request.pack, key::kLast) : std::nullopt;
  if (!last) return E_FAIL;
  if (*last < *first) return newRecordPack().handOut(request.reply);
  const auto count = static_cast<int32_t>(std::min<int64_t>(int64_t{*last} - *first + 1, INT32_MAX));
  CInterfacePtr<IUnsortedIDList> ids;
  if (FAILED(request.object->getRecordIDs(*first, count, ids.out()))) return E_FAIL;
  return packs::save(ids).handOut(request.reply);
}

HRESULT CCollectionServer::prefetch(const Request& request) {
  CPrefetchRequest wanted;
  CInterfacePtr<IIDList> recordIDs;
  CInterfacePtr<IIDList> fieldIDs;
  const auto stored = request.object.as<IStoredRecords>();
  const auto answer = newListPack();
  if (!stored) return fail(RemoteError::kMissingInterface);
  if (!answer || FAILED(wanted.readFromPack(request.pack)) || FAILED(wanted.copyRecordIDs(recordIDs.out())) ||
      FAILED(wanted.copyFieldIDs(fieldIDs.out()))) {
    return E_FAIL;
  }
  if (!id_lists::contains(fieldIDs, pseudo_field::kCategories)) {
    fieldIDs->addID(pseudo_field::kWithoutCategories, nullptr, nullptr);
  }

  int64_t size = 0;
  const auto mustSend = [&](int32_t id) {
    bool must = false;
    return size < kLargestAnswer && SUCCEEDED(wanted.getRecordRequest(id, nullptr, &must)) && must;
  };
  const auto append = [&](IRecord* record) {
    int32_t id = 0;
    int32_t ownSize = 0;
    CInterfacePtr<IIDList> fields;
    if (FAILED(record->getRecordID(&id)) || FAILED(wanted.getRecordRequest(id, fields.out(), nullptr))) return false;
    if ((size >= kAnswerSize && !mustSend(id)) || FAILED(reduceForUser(request.user, record))) return true;
    if (!reduceTo(record, fields) || FAILED(record->getMemorySize(&ownSize))) return false;
    const auto saved = save(record);
    if (!saved || FAILED(answer->listAppendPack(saved))) return false;
    size += ownSize;
    return true;
  };

  const auto ids = id_lists::read(recordIDs);
  if (!ids) return E_FAIL;
  bool anyRead = false;
  std::vector<CInterfacePtr<IRecord>> records;
  std::span<const int32_t> left = std::span(*ids).first(std::min(ids->size(), kMostRecords));
  for (; !left.empty(); left = left.subspan(std::max<size_t>(records.size(), 1))) {
    // The client has what came before a record that cannot be sent. Those that are gone or hidden are left out.
    const ErrorSilencer silence;
    if (size >= kAnswerSize) left = {std::ranges::find_if(left, mustSend), left.end()};
    const auto some = left.first(std::min(left.size(), kRecordsAtOnce));
    if (some.empty() || FAILED(stored->getRecords(some, fieldIDs, kAnswerSize - size, &records))) break;
    anyRead = anyRead || !records.empty();
    if (!std::ranges::all_of(records, append)) break;
  }

  // When there is nothing to send, the first record tells why.
  CInterfacePtr<IRecord> first;
  const int32_t firstID = wanted.getRecordIDAt(0).value_or(0);
  return anyRead || SUCCEEDED(request.object->getRecord(firstID, fieldIDs, first.out())) ? answer.handOut(request.reply)
                                                                                         : E_FAIL;
}
