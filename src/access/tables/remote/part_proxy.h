// The base of the proxies of a served catalog's tables and lists: their requests, their listeners and their end.
//
// A proxy is registered for its stub's notices while it has listeners, and from the first answer that it keeps. It
// closes with its stub, its connection or its catalog, whichever is first; then every request fails.
#pragma once

#include <atomic>

#include "access/notify/general_update_source.h"
#include "access/remote/asking.h"
#include "access/remote/client_target_list.h"
#include "access/remote/noticed_answer.h"
#include "access/tables/remote/notices.h"
#include "interfaces/notify/update_source.h"

namespace remote {

template <class... Interfaces>
class PartProxy : public ComObject<Interfaces..., IMessageClient, IMessageSink, IUpdateSource, INotifyClosing>,
                  public CClientTargetList {
 public:
  HRESULT addListener(const IID& iid, IUnknown* listener) override {
    if (!getTarget()) return fail(AccessError::kNoTarget);
    if (!listeners_.addListener(iid, listener)) return E_FAIL;
    if (SUCCEEDED(ensureRegistered(this))) return S_OK;
    listeners_.removeListener(listener);
    return E_FAIL;
  }

  /// Also once the proxy has closed, or it would keep the listener for good.
  HRESULT removeListener(IUnknown* listener) override {
    listeners_.removeListener(listener);
    if (closed_ || needsNotices() || listeners_.getListenerCount() > 0) return S_OK;
    unregisterFromServer();
    dropAnswers();
    // Another thread may have added one meanwhile.
    return listeners_.getListenerCount() > 0 ? ensureRegistered(this) : S_OK;
  }

  HRESULT handleMessage(IUserInfo*, int32_t code, IPack* notice, ITarget*, IPack**, IMessageSink**) override {
    if (closed_) return kSinkClosed;
    if (code != notice::kClosed && code != kMessagePeerGone) return handleNotice(code, notice);
    hasClosed();
    return kSinkClosed;
  }
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

  /// The catalog's proxy has closed.
  HRESULT hasClosed() override {
    if (closed_.exchange(true)) return S_OK;
    const HRESULT told = listeners_.relay(&INotifyClosing::hasClosed);
    releaseTarget();
    dropAnswers();
    return told;
  }

 protected:
  explicit PartProxy(std::initializer_list<IID> notifications) {
    listeners_.declareNotification(INotifyClosing::kIID);
    for (const IID& iid : notifications) listeners_.declareNotification(iid);
  }

  virtual HRESULT handleNotice(int32_t code, IPack* notice) = 0;
  /// There will be no more notices to keep them true.
  virtual void dropAnswers() {}
  /// Even without listeners.
  virtual bool needsNotices() const { return false; }

  /// Registers if need be. False when the stub cannot be heard, so that nothing may be kept.
  bool hearsNotices() {
    const ErrorSilencer worksWithoutThem;
    ensureRegistered(this);
    return isRegistered();
  }

  HRESULT attach(ITarget* target, int32_t registrationCode) {
    return target ? setTarget(target, registrationCode) : fail(RemoteError::kAlreadyRegistered);
  }

  HRESULT tell(int32_t code, const Body& body = {}) const { return remote::tell(getTarget(), timeout(), code, body); }
  CInterfacePtr<IPack> ask(int32_t code, const Body& body = {}) const {
    return remote::ask(getTarget(), timeout(), code, body);
  }
  template <class T>
  HRESULT fetch(int32_t code, const Body& body, FourCC key, T* value) const {
    return remote::fetch(getTarget(), timeout(), code, body, key, value);
  }

  /// The kept answer, or that of `load`, which answers an optional. Without notices nothing is kept.
  template <class T, class Load>
  std::optional<T> answerOf(NoticedAnswer<T>& kept, const Load& load) {
    if (auto known = kept.get()) return known;
    const bool mayKeep = hearsNotices();
    const uint32_t before = kept.changes();
    std::optional<T> answer = load();
    if (answer && mayKeep) kept.keep(before, *answer);
    return answer;
  }

  template <class Interface, class... Parameters, class... Arguments>
  HRESULT relay(HRESULT (Interface::*event)(Parameters...), const Arguments&... arguments) const {
    return listeners_.relay(event, arguments...);
  }

 private:
  CGeneralUpdateSource listeners_;
  std::atomic<bool> closed_ = false;
};

}  // namespace remote
