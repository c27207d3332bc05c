#include "access/tables/remote/record_browser_client.h"

#include "access/remote/asking.h"
#include "access/remote/remote_error.h"
#include "access/tables/remote/record_browser_protocol.h"

using namespace remote;
namespace message = record_browser_message;
namespace key = record_browser_key;

HRESULT CRecordBrowserClient::attachTarget(ITarget* target) {
  if (!target) return fail(RemoteError::kAlreadyRegistered);
  target_ = target;
  return S_OK;
}

HRESULT CRecordBrowserClient::browseCount(int32_t* count) {
  if (!count_ || !count) return fetch(target_, timeout(), message::kCount, {}, key::kCount, count);
  *count = *count_;
  return S_OK;
}

HRESULT CRecordBrowserClient::browseFirst(IRecord** record) { return fetchRecord(message::kFirst, record); }

HRESULT CRecordBrowserClient::browseNext(IRecord** record) { return fetchRecord(message::kNext, record); }

HRESULT CRecordBrowserClient::fetchRecord(int32_t code, IRecord** record) const {
  if (!record) return fail(AccessError::kBadArgument);
  const auto answer = ask(target_, timeout(), code, {});
  const auto id = answer ? packs::get<int32_t>(answer, key::kRecordID) : std::nullopt;
  if (!id) return E_FAIL;
  const auto found = newRecord();
  return found && SUCCEEDED(found->loadRecordFromPack(answer)) && SUCCEEDED(found->setRecordID(*id))
             ? found.handOut(record)
             : E_FAIL;
}
