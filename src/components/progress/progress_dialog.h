// Shows the progress of a long operation in a small window, which appears once the operation has lasted a second and
// goes with the last reference. Without a user interface it does nothing. Work in the background (`AskerScope`) goes on
// without a window, and counts as cancelled once nobody waits for it.
//
// Any thread may report, and never waits: however many reports come in, the main thread has at most one update to do.
// Reports on the main thread handle pending window events now and then.
#pragma once

#include <memory>

#include "interfaces/values/progress.h"
#include "platform/com/com_object.h"

class CProgressDialogUI;

class CProgressDialog final : public ComObject<IProgress, IProgressSDK> {
 public:
  CProgressDialog();

  /// Whether the main thread is at work on an operation that shows its progress, or would soon.
  static bool isFollowed();

  HRESULT init(const CXString* title, bool interruptible, bool withBar) override;
  HRESULT init(const char16_t* title, bool interruptible, bool withBar) override;
  HRESULT setMaximum(int32_t maximum) override;
  HRESULT setText(const CXString& text) override;
  HRESULT setText(const char16_t* text) override;
  HRESULT setValue(int32_t value) override;
  HRESULT addValue(int32_t amount) override;
  HRESULT isCancelled(bool* cancelled) override;

 private:
  ~CProgressDialog() override;

  /// Shared with the actions that are posted to the main thread.
  const std::shared_ptr<CProgressDialogUI> ui_;
};
