// Carries the progress of a server's work to its client, and the user's cancel back.
#pragma once

#include <atomic>
#include <mutex>

#include "components/network/transport.h"
#include "interfaces/network/target.h"
#include "interfaces/values/progress.h"
#include "platform/com/com_object.h"

/// Turns reports into posts, and sends at most one intermediate value a second. One worker reports; any thread cancels.
class CProgressServer final : public ComObject<IProgress, IProgress2, IProgressSDK, IMessageClient> {
 public:
  HRESULT init(const CXString* title, bool interruptible, bool withBar) override;
  HRESULT init(const char16_t* title, bool interruptible, bool withBar) override;
  HRESULT setMaximum(int32_t maximum) override;
  HRESULT setText(const CXString& text) override;
  HRESULT setText(const char16_t* text) override { return setText(CXString(text)); }
  HRESULT setValue(int32_t value) override;
  HRESULT addValue(int32_t amount) override;
  HRESULT isCancelled(bool* cancelled) override;
  HRESULT cancel() override;
  HRESULT attachTarget(ITarget* target) override;

 private:
  HRESULT post(int32_t code, IPack* pack);

  CInterfacePtr<ITarget> target_;
  std::atomic<bool> cancelled_ = false;
  int32_t value_ = 0;
  int32_t maximum_ = 0;
  network::Clock::time_point quietUntil_;
};

/// Replays the posts on a local progress: a dialog of its own, unless it is given one.
class CProgressClient final : public ComObject<IMessageSink, ISetProgress, IMessageClient> {
 public:
  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }
  HRESULT setProgress(IProgress* progress) override;
  HRESULT attachTarget(ITarget* target) override;

 private:
  std::mutex lock_;
  CInterfacePtr<IProgress> progress_;
  CInterfacePtr<ITarget> target_;
};
