/*
 * Sends requests to the proxy's target and gathers success, reply pack and returned target in one
 * Answer, so that a missing target, an incomplete body and a failed call all reach callers as
 * false.
 */
#include "access/collections/remote/collection_proxy.h"

CInterfacePtr<ITarget> CollectionProxy::requireTarget() const {
  auto target = getTarget();
  if (!target) reportError(whenDetached_);
  return target;
}

CollectionProxy::Answer CollectionProxy::ask(int32_t code, const Body& body, IMessageSink* caller,
                                             bool isLongTask) const {
  Answer answer;
  const auto target = requireTarget();
  const auto send = isLongTask ? &ITarget::sendLongTask : &ITarget::sendAndWait;
  answer.succeeded =
      target && body.isComplete &&
      SUCCEEDED((target.get()->*send)(code, body.pack, caller, answer.pack.out(), answer.target.out(), timeout()));
  return answer;
}
