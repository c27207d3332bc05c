// The records of a served table, and its notices. Its fields are in table_client_fields.cpp.
#include "access/tables/remote/table_client.h"

#include "access/catalog/record_values.h"
#include "access/collections/remote/read_ahead.h"
#include "access/remote/progress_link.h"
#include "access/tables/remote/table_protocol.h"
#include "base/thread/changes_together.h"
#include "interfaces/database/guarded_changes.h"

using namespace remote;
namespace message = table_message;
namespace key = table_key;

namespace {

// In milliseconds: 86,400,000, which fits both the `int` of the calculation and the result.
constexpr uint32_t kADay = 24 * 60 * 60 * 1000;

// A null record gives a body without a pack, as does a save that yields nothing. The update
// methods test for that and refuse it as a bad argument.
Body valuesOf(IRecord* record) {
  CInterfacePtr<IPack> values;
  if (record) record->saveRecordToPack(values.out());
  return values;
}

}  // namespace

HRESULT CTableClient::attachTarget(ITarget* target) {
  if (FAILED(attach(target, message::kRegistration))) return E_FAIL;
  const auto offers = ask(message::kHasFieldProperties);
  const auto hasFieldProperties = offers ? packs::get<bool>(offers, key::kHasFieldProperties) : std::nullopt;
  if (!hasFieldProperties) {
    // The client is already attached and registered at this point, so a failure must undo that
    // rather than leave it half set up.
    releaseTarget();
    return E_FAIL;
  }
  hasFieldProperties_ = *hasFieldProperties;
  // Optional, unlike the answer above: a server that does not mention it counts as one that does
  // not take former values.
  takesFormerValues_ = packs::find<bool>(offers, key::kTakesFormerValues).value_or(false);
  return S_OK;
}

void* CTableClient::findInterface(const IID& iid) {
  // Both interfaces are hidden unless the server has said in `attachTarget` that it offers field
  // properties.
  const bool ofProperties = iid == IFieldProperties::kIID || iid == IFieldProperties2::kIID;
  return ofProperties && !hasFieldProperties_ ? nullptr : PartProxy::findInterface(iid);
}

HRESULT CTableClient::forwardQuery(const IID& iid, void**) {
  // The different code lets a caller tell field properties that this server lacks from an
  // interface that is unknown here.
  return iid == IFieldProperties::kIID ? E_NOTIMPL : E_NOINTERFACE;
}

HRESULT CTableClient::work(int32_t code, const Body& request, IProgress* progress, uint32_t timeoutMs) const {
  const auto target = getTarget();
  CInterfacePtr<IMessageSink> reports;
  if (!target) return fail(AccessError::kNoTarget);
  // Checked before anything is sent, so a task whose request is incomplete or whose progress
  // cannot be reported does not start.
  if (!request.isComplete || !createProgressClient(progress, &reports)) return E_FAIL;
  return target->sendLongTask(code, request.pack, reports, nullptr, nullptr, timeoutMs);
}

// ---- Records

HRESULT CTableClient::setCache(IDatabase* database, const CXString& tableName, IRecordCache* cache) {
  return cache_.attach(database, tableName, cache);
}

HRESULT CTableClient::setRecordRecovery(bool keepDeleted) {
  return tell(message::kSetRecordRecovery, packs::record(key::kFlag, keepDeleted));
}

HRESULT CTableClient::getRecordRecovery(bool* keepDeleted) {
  return fetch(message::kGetRecordRecovery, {}, key::kFlag, keepDeleted);
}

HRESULT CTableClient::addRecord(IRecord* record, int32_t* id) {
  if (!record) return fail(AccessError::kBadArgument);
  // Without notices the cache would not hear of changes by others, and a record kept in it could
  // grow stale.
  const bool mayKeep = cache_.isAttached() && hearsNotices();
  // Taken before the request goes out. If a notice removes something from the cache meanwhile, the
  // count handed to `store` is visibly an old one.
  const uint32_t removals = cache_.removals();
  int32_t added = 0;
  if (FAILED(fetch(message::kAddRecord, valuesOf(record), key::kRecordID, &added))) return E_FAIL;
  // Set before the next step can fail, because the server has added the record by now and the
  // caller may need its ID.
  if (id) *id = added;
  if (FAILED(record->setRecordID(added))) return E_FAIL;
  // Must follow `setRecordID`, so that the record already bears its ID when it is stored.
  if (mayKeep) cache_.store(record, removals);
  return S_OK;
}

// Deletes the value from the caller's own record, not from a copy. It must run before `valuesOf`,
// which packs whatever the record holds at that moment.
void CTableClient::keepFormerValuesFromOldServer(IRecord* record) const {
  // It would store them.
  if (record && !takesFormerValues_ && record_values::has(record, pseudo_field::kValuesBefore)) {
    record->deleteValue(pseudo_field::kValuesBefore);
  }
}

HRESULT CTableClient::updateRecord(int32_t id, IRecord* record) {
  keepFormerValuesFromOldServer(record);
  const Body values = valuesOf(record);
  if (!values.pack) return fail(AccessError::kBadArgument);
  return change(id, message::kUpdateRecord, packs::record(key::kChangedRecordID, id, key::kValues, values.pack));
}

/// Perhaps not before others, see ChangesTogether.
HRESULT CTableClient::change(int32_t id, int32_t code, const CInterfacePtr<IPack>& request) const {
  auto* const others = ChangesTogether::current();
  // Sent at once if no group of changes is open on this thread's path, or if the group does not
  // take this one. If the group takes it, S_OK means only that it was accepted, not that the
  // server has carried it out.
  if (!others || !others->add(getTarget(), timeout(), id, code, request)) return tell(code, request);
  // The change may still be waiting, and so may its notice, so the values read ahead are forgotten
  // here already. For a change sent at once, `recordChanged` does this.
  ReadAhead::forgetEverywhere(id);
  return S_OK;
}

HRESULT CTableClient::updateRecordsByQuery(IQuery* query, IRecord* values) {
  keepFormerValuesFromOldServer(values);
  const auto search = packs::save(query);
  const Body changes = valuesOf(values);
  return search && changes.pack
             ? tell(message::kUpdateByQuery, packs::record(key::kQuery, search, key::kValues, changes.pack))
             : fail(AccessError::kBadArgument);
}

HRESULT CTableClient::deleteRecord(int32_t id) {
  return change(id, message::kDeleteRecord, packs::record(key::kChangedRecordID, id));
}

HRESULT CTableClient::deleteRecordsByQuery(IQuery* query) {
  return query ? tell(message::kDeleteByQuery, packs::save(query)) : fail(AccessError::kBadArgument);
}

// Serves both counts, which differ only in their message and in where the answer is kept. If the
// request fails, `*count` is left as it was.
HRESULT CTableClient::countRecords(NoticedAnswer<int32_t>& kept, int32_t code, int32_t* count) {
  if (!count) return fail(AccessError::kBadArgument);
  const auto known = answerOf(kept, [&]() -> std::optional<int32_t> {
    int32_t counted = 0;
    if (FAILED(fetch(code, {}, key::kCount, &counted))) return std::nullopt;
    return counted;
  });
  if (known) *count = *known;
  return toResult(known.has_value());
}

HRESULT CTableClient::getRecordCount(int32_t* count) {
  return countRecords(recordCount_, message::kCountRecords, count);
}

HRESULT CTableClient::getRecoverableCount(int32_t* count) {
  return countRecords(recoverableCount_, message::kCountRecoverable, count);
}

HRESULT CTableClient::canRecoverRecords(bool* possible) {
  return fetch(message::kCanRecover, {}, key::kFlag, possible);
}

HRESULT CTableClient::recoverDeletedRecords(IProgress* progress) {
  // Sent as a long task, with progress reports and a time limit of a day, because the usual
  // timeout may be too short for it.
  return work(message::kRecoverRecords, {}, progress, kADay);
}

// ---- Notices

template <class Event>
HRESULT CTableClient::recordChanged(int32_t code, IPack* notice, Event event) {
  // Both counts go before the ID is read, so that a notice without an ID still makes them be asked
  // for again.
  recordCount_.drop();
  recoverableCount_.drop();
  const auto id = packs::get<int32_t>(notice, key::kRecordID);
  if (!id) return E_FAIL;
  // A new record has no old values to forget, and `addRecord` may be about to store this very one.
  if (code != notice::kRecordAdded) {
    cache_.remove(*id);
    ReadAhead::forgetEverywhere(*id);
  }
  // Comes last, so that a listener that reads the record at once does not meet the old values. Its
  // result is ignored: a listener's failure is not a failure of the notice.
  relay(event, *id);
  return S_OK;
}

template <class Event>
HRESULT CTableClient::fieldChanged(IPack* notice, Event event) {
  // The fields are kept as one answer, so a change to a single field drops them all.
  fields_.drop();
  const auto id = packs::get<int32_t>(notice, field_key::kID);
  if (!id) return E_FAIL;
  relay(event, *id);
  return S_OK;
}

HRESULT CTableClient::handleNotice(int32_t code, IPack* notice) {
  switch (code) {
    case notice::kRecordAdded:
      return recordChanged(code, notice, &INotifyTableRecords::recordAdded);
    case notice::kRecordUpdated:
      return recordChanged(code, notice, &INotifyTableRecords::recordUpdated);
    case notice::kRecordDeleted:
      return recordChanged(code, notice, &INotifyTableRecords::recordDeleted);
    case notice::kFieldAdded:
      return fieldChanged(notice, &INotifyTableLayout::fieldAdded);
    case notice::kFieldUpdated:
      return fieldChanged(notice, &INotifyTableLayout::fieldUpdated);
    case notice::kFieldDeleted:
      return fieldChanged(notice, &INotifyTableLayout::fieldDeleted);
    default:
      return fail(AccessError::kUnknownMessage);
  }
}

// A further kept answer in this class needs its `drop` here as well as in the notice that outdates
// it.
void CTableClient::dropAnswers() {
  fields_.drop();
  recordCount_.drop();
  recoverableCount_.drop();
}
