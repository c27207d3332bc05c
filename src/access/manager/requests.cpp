#include "access/manager/requests.h"

namespace remote {

Answer ask(const CClientTargetList& proxy, int32_t code, IPack* request, const Sending& sending) {
  Answer answer;
  const auto target = proxy.getTarget();
  if (!target) {
    fail(AccessError::kNotConnected);
    return answer;
  }
  const auto send = sending.longTask ? &ITarget::sendLongTask : &ITarget::sendAndWait;
  const uint32_t timeout = sending.timeoutMs.value_or(proxy.timeout());
  answer.succeeded =
      SUCCEEDED((target.get()->*send)(code, request, sending.caller, answer.pack.out(), answer.target.out(), timeout));
  return answer;
}

}  // namespace remote
