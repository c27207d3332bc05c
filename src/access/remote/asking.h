// How a proxy asks its stub.
#pragma once

#include "access/access_error.h"
#include "base/values/pack_access.h"
#include "interfaces/network/target.h"

namespace remote {

/// What a message carries: nothing, or a pack. One that could not be built is not sent.
struct Body {
  Body() = default;
  Body(CInterfacePtr<IPack> built) : pack(std::move(built)), isComplete(pack != nullptr) {}

  CInterfacePtr<IPack> pack;
  bool isComplete = true;
};

/// Waits until the stub has done it. A null target is reported.
HRESULT tell(ITarget* target, uint32_t timeoutMs, int32_t code, const Body& body);
/// Null on failure. An answer without a pack is one.
CInterfacePtr<IPack> ask(ITarget* target, uint32_t timeoutMs, int32_t code, const Body& body);

/// One value of the answer. A null `value` is reported before anything is sent.
template <class T>
HRESULT fetch(ITarget* target, uint32_t timeoutMs, int32_t code, const Body& body, FourCC key, T* value) {
  if (!value) return fail(AccessError::kBadArgument);
  const auto answer = ask(target, timeoutMs, code, body);
  return toResult(answer && packs::read(answer, key, value));
}

}  // namespace remote
