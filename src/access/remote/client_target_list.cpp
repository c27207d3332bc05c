#include "access/remote/client_target_list.h"

#include "access/access_error.h"
#include "access/remote/registration.h"
#include "access/remote/remote_error.h"
#include "base/product/product_info.h"
#include "base/values/pack_access.h"

using namespace remote;

/// What the network layer holds in place of the proxy.
class CClientTargetList::NoticeSink final : public ComObject<IMessageSink> {
 public:
  explicit NoticeSink(Finder finder) : finder_(std::move(finder)) {}

  void detach() {
    const std::scoped_lock guard(lock_);
    finder_ = nullptr;
  }

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override {
    const auto proxy = find();
    return proxy ? proxy->handleMessage(user, code, request, sender, reply, newSink) : kSinkClosed;
  }

  HRESULT setConnectionManager(IUnknown* manager) override {
    const auto proxy = find();
    return proxy ? proxy->setConnectionManager(manager) : S_OK;
  }

 private:
  CInterfacePtr<IMessageSink> find() const {
    const std::scoped_lock guard(lock_);
    return finder_ ? finder_() : nullptr;
  }

  mutable std::mutex lock_;
  Finder finder_;
};

CClientTargetList::CClientTargetList() = default;

CClientTargetList::~CClientTargetList() { releaseTarget(); }

HRESULT CClientTargetList::setTarget(ITarget* target, int32_t registrationCode) {
  std::unique_lock guard(lock_);
  if (!target_) {
    target_ = target;
    registrationCode_ = registrationCode;
    return S_OK;
  }
  guard.unlock();
  return fail(RemoteError::kAlreadyRegistered);
}

bool CClientTargetList::isRegistered() const {
  const std::scoped_lock guard(lock_);
  return state_ == State::kRegistered;
}

bool CClientTargetList::needsRegistration() const {
  const std::scoped_lock guard(lock_);
  return state_ == State::kNone;
}

CInterfacePtr<ITarget> CClientTargetList::getTarget() const {
  const std::scoped_lock guard(lock_);
  return target_;
}

// The lock is not held while the stub is asked: handlers of its notices need it, and run before its answer is heard.
HRESULT CClientTargetList::registerSink(Finder finder) {
  if (!finder) return fail(RemoteError::kNoSink);
  const auto sink = makeObject<NoticeSink>(std::move(finder));
  CInterfacePtr<ITarget> target;
  {
    std::unique_lock guard(lock_);
    const bool isFree = state_ == State::kNone;
    if (!isFree || !target_) {
      guard.unlock();
      return isFree ? fail(AccessError::kNoTarget) : fail(RemoteError::kAlreadyRegistered);
    }
    target = target_;
    state_ = State::kAsking;
    sink_ = sink;
  }

  const ProductInfo* product = nullptr;
  bool hasProduct = false;
  updGetInfo(&product, &hasProduct);
  const auto request = packs::record(registration::kCommand, registration::kRegister, registration::kProductCode,
                                     hasProduct ? int32_t{product->productCode} : 0);
  CInterfacePtr<IPack> reply;
  int32_t id = 0;
  const bool registered =
      request && SUCCEEDED(target->sendAndWait(registrationCode_, request, sink, reply.out(), nullptr, timeout())) &&
      packs::read(reply, registration::kID, &id);

  {
    const std::scoped_lock guard(lock_);
    if (sink_ == sink) {
      state_ = registered ? State::kRegistered : State::kNone;
      registrationID_ = id;
      if (registered) return S_OK;
      sink_.release();
      sink->detach();  // The network layer may hold it longer than the proxy lives.
      return E_FAIL;
    }
  }
  // Somebody has unregistered meanwhile.
  if (registered) postUnregister(target, id);
  return toResult(registered);
}

HRESULT CClientTargetList::unregisterFromServer() {
  CInterfacePtr<ITarget> target;
  CInterfacePtr<NoticeSink> sink;
  int32_t id = 0;
  {
    const std::scoped_lock guard(lock_);
    if (std::exchange(state_, State::kNone) == State::kRegistered) target = target_;
    id = registrationID_;
    std::swap(sink, sink_);
  }
  if (sink) sink->detach();
  return target ? postUnregister(target, id) : S_OK;
}

HRESULT CClientTargetList::postUnregister(ITarget* target, int32_t registrationID) const {
  const ErrorSilencer quiet;
  const auto request =
      packs::record(registration::kCommand, registration::kUnregister, registration::kID, registrationID);
  return request ? target->post(registrationCode_, request) : E_FAIL;
}

void CClientTargetList::releaseTarget() {
  unregisterFromServer();
  CInterfacePtr<ITarget> target;  // Outlives the guard.
  const std::scoped_lock guard(lock_);
  std::swap(target, target_);
}
