// Work for a thread that calls Java, as small as what it refers to: very many may wait for a slow listener.
#pragma once

#include <memory>

#include "base/thread/thread_action.h"

template <class Work>
class JavaEvent final : public CThreadAction {
 public:
  explicit JavaEvent(Work work) : work_(std::move(work)) {}
  bool run() override {
    work_();
    return true;
  }

 private:
  Work work_;
};

template <class Work>
std::unique_ptr<CThreadAction> newJavaEvent(Work work) {
  return std::make_unique<JavaEvent<Work>>(std::move(work));
}
