#include "access/assets/remote/filter_mgr_client.h"

#include "access/assets/filters/filter_mgr.h"
#include "access/assets/remote/format_entry_client.h"
#include "access/assets/remote/protocol.h"
#include "interfaces/com/component_registry.h"
#include "platform/com/answer.h"

using namespace assets;

HRESULT CFilterMgrClient::attachTarget(ITarget* target) { return answer(&target_, target); }

HRESULT CFilterMgrClient::Initialize(IUnknown* host, IOptions* options) {
  host_.set(host);
  options_ = options;
  return S_OK;
}

HRESULT CFilterMgrClient::GetModule(const CLSID& id, IPlugInModule** module) {
  return createLocalModule(CATID_Filter, id, unknown(), options_, module);
}

HRESULT CFilterMgrClient::tell(int32_t code) { return toResult(ask(target_, code, newRecordPack()).succeeded); }

HRESULT CFilterMgrClient::BuildFormatTable() { return tell(message::kBuildTable); }

HRESULT CFilterMgrClient::SaveFormatTable() { return tell(message::kSaveTable); }

HRESULT CFilterMgrClient::GetFormatCount(int32_t* count) {
  const Reply reply = ask(target_, message::kCountFormats, newRecordPack());
  return toResult(reply && packs::read(reply.pack, key::kFormatCount, count));
}

HRESULT CFilterMgrClient::GetFormatEntry(int32_t index, IFormatEntry** entry) {
  const Reply reply = ask(target_, message::kGetFormat, packs::record(key::kEntryIndex, index));
  return reply.target ? makeObject<CFormatEntryClient>(reply.target, this).handOut(entry) : E_FAIL;
}

HRESULT CFilterMgrClient::MoveFormatEntry(int32_t from, int32_t to) {
  return toResult(ask(target_, message::kMoveFormat, packs::record(key::kFrom, from, key::kTo, to)).succeeded);
}

HRESULT CFilterMgrClient::SetupGenericFilter() {
  bool changed = false;
  if (FAILED(setUpGenericFilter(this, &changed))) return E_FAIL;
  return changed ? tell(message::kUpdateTable) : S_OK;
}
