// A progress object that shows nothing, for tests of cancelling.
#pragma once

#include <functional>

#include "interfaces/values/progress.h"
#include "platform/com/com_object.h"

/// Asks `cancels`, which may also act on what is being tested, at every look.
class SilentProgress final : public ComObject<IProgress> {
 public:
  explicit SilentProgress(std::function<bool()> cancels) : cancels_(std::move(cancels)) {}

  HRESULT init(const CXString*, bool, bool) override { return S_OK; }
  HRESULT setMaximum(int32_t) override { return S_OK; }
  HRESULT setText(const CXString&) override { return S_OK; }
  HRESULT setValue(int32_t) override { return S_OK; }
  HRESULT addValue(int32_t) override { return S_OK; }
  HRESULT isCancelled(bool* cancelled) override {
    *cancelled = cancels_();
    return S_OK;
  }

 private:
  std::function<bool()> cancels_;
};

inline CInterfacePtr<SilentProgress> cancelledProgress() {
  return makeObject<SilentProgress>([] { return true; });
}
