#include "components/network/remote_progress.h"

#include "base/com/registry.h"
#include "base/values/pack_access.h"
#include "components/component_error.h"

namespace {

enum Message : int32_t { kInit, kSetMaximum, kSetText, kSetValue, kAddValue, kAskCancelled };
enum Key : FourCC { kInterruptible = 6, kWithBar, kNumber, kText, kCancelled };

enum class ProgressError : int32_t { kAlreadyAttached = 5, kUnknownMessage = 9, kCannotCreate = 25 };

HRESULT replay(IProgress* progress, int32_t code, IPack* request, IPack** reply) {
  int32_t number = 0;
  CXString text;
  switch (code) {
    case kInit: {
      bool interruptible = false;
      bool withBar = false;
      if (!packs::read(request, kInterruptible, &interruptible, kWithBar, &withBar)) return E_FAIL;
      const auto title = packs::find<CXString>(request, kText);
      return progress->init(title ? &*title : nullptr, interruptible, withBar);
    }
    case kSetMaximum:
      return packs::read(request, kNumber, &number) ? progress->setMaximum(number) : E_FAIL;
    case kSetText:
      return packs::read(request, kText, &text) ? progress->setText(text) : E_FAIL;
    case kSetValue:
      return packs::read(request, kNumber, &number) ? progress->setValue(number) : E_FAIL;
    case kAddValue:
      return packs::read(request, kNumber, &number) ? progress->addValue(number) : E_FAIL;
    case kAskCancelled: {
      bool cancelled = false;
      return FAILED(progress->isCancelled(&cancelled)) ? E_FAIL : packs::record(kCancelled, cancelled).handOut(reply);
    }
    default:
      return fail(ProgressError::kUnknownMessage);
  }
}

}  // namespace

HRESULT CProgressServer::init(const CXString* title, bool /*interruptible*/, bool withBar) {
  const auto pack = packs::record(kInterruptible, false, kWithBar, withBar);
  return pack && (!title || packs::put(pack, kText, *title)) ? post(kInit, pack) : E_FAIL;
}

HRESULT CProgressServer::init(const char16_t* title, bool interruptible, bool withBar) {
  const CXString text(title);
  return init(title ? &text : nullptr, interruptible, withBar);
}

HRESULT CProgressServer::setMaximum(int32_t maximum) {
  maximum_ = maximum;
  return post(kSetMaximum, packs::record(kNumber, maximum));
}

HRESULT CProgressServer::setText(const CXString& text) { return post(kSetText, packs::record(kText, text)); }

HRESULT CProgressServer::setValue(int32_t value) {
  value_ = value;
  const auto now = network::Clock::now();
  if (value != 0 && value != maximum_ && now <= quietUntil_) return S_OK;
  quietUntil_ = now + std::chrono::seconds(1);
  return post(kSetValue, packs::record(kNumber, value));
}

HRESULT CProgressServer::addValue(int32_t amount) { return setValue(static_cast<int32_t>(int64_t{value_} + amount)); }

HRESULT CProgressServer::isCancelled(bool* cancelled) {
  *cancelled = cancelled_;
  return S_OK;
}

HRESULT CProgressServer::cancel() {
  cancelled_ = true;
  return S_OK;
}

HRESULT CProgressServer::attachTarget(ITarget* target) {
  if (target_) return fail(ProgressError::kAlreadyAttached);
  if (!target) return fail(ComponentError::kOutOfRange);
  target_ = target;
  return S_OK;
}

HRESULT CProgressServer::post(int32_t code, IPack* pack) {
  if (!target_) return fail(ComponentError::kNoData);
  return pack ? target_->post(code, pack) : E_FAIL;
}

HRESULT CProgressClient::handleMessage(IUserInfo*, int32_t code, IPack* request, ITarget*, IPack** reply,
                                       IMessageSink**) {
  if (code == kMessagePeerGone) return S_OK;

  std::unique_lock guard(lock_);
  if (!progress_) progress_ = createInstance<IProgress>(CLSID_ProgressDialog);
  const auto progress = progress_;
  const auto target = target_;
  guard.unlock();
  if (!progress) return fail(ProgressError::kCannotCreate, "ProgressDialog");

  const HRESULT result = replay(progress, code, request, reply);
  if (FAILED(result) || !target) return result;
  bool cancelled = false;
  if (FAILED(progress->isCancelled(&cancelled))) return E_FAIL;
  return cancelled ? target->post(kMessageCancelProgress, nullptr) : S_OK;
}

HRESULT CProgressClient::setProgress(IProgress* progress) {
  const std::scoped_lock guard(lock_);
  progress_ = progress;
  return S_OK;
}

HRESULT CProgressClient::attachTarget(ITarget* target) {
  const std::scoped_lock guard(lock_);
  target_ = target;
  return S_OK;
}
