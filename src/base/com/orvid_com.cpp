#include "base/com/orvid_com.h"

#include <atomic>

#include "base/error/error_state.h"
#include "interfaces/errors/error_info.h"

namespace {

std::atomic<int> useCount = 0;
COrvidCOM framework;

}  // namespace

HRESULT COrvidCOM::CreateErrorInfo(IOrvidErrorInfo** error) {
  return comregCreateInstance(CLSID_OrvidError, IOrvidErrorInfo::kIID, reinterpret_cast<void**>(error));
}

HRESULT COrvidCOM::SetErrorInfo(IOrvidErrorInfo* error) { return setPendingErrorInfo(error); }

HRESULT COrvidCOM::GetErrorInfo(IOrvidErrorInfo** error) { return takePendingErrorInfo(error); }

HRESULT COrvidCOM::CoCreateGuid(GUID* id) {
  if (!id) return E_POINTER;
  *id = GUID::generate();
  return S_OK;
}

HRESULT COrvidCOM::CoCreateInstance(const CLSID& id, const IID& iid, void** object) {
  return comregCreateInstance(id, iid, object);
}

bool comInit() {
  const bool ready = comregInit();
  ++useCount;
  return ready;
}

void comExit() {
  comregExit();
  --useCount;
}

COrvidCOM* comGetFramework() { return useCount > 0 ? &framework : nullptr; }
