#include "access/remote/asking.h"

namespace remote {

namespace {

HRESULT send(ITarget* target, uint32_t timeoutMs, int32_t code, const Body& body, IPack** reply) {
  if (!target) return fail(AccessError::kNoTarget);
  return body.isComplete ? target->sendAndWait(code, body.pack, nullptr, reply, nullptr, timeoutMs) : E_FAIL;
}

}  // namespace

HRESULT tell(ITarget* target, uint32_t timeoutMs, int32_t code, const Body& body) {
  return send(target, timeoutMs, code, body, nullptr);
}

CInterfacePtr<IPack> ask(ITarget* target, uint32_t timeoutMs, int32_t code, const Body& body) {
  CInterfacePtr<IPack> reply;
  if (FAILED(send(target, timeoutMs, code, body, reply.out()))) return nullptr;
  if (!reply) fail(AccessError::kNullResult);
  return reply;
}

}  // namespace remote
