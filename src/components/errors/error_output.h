// Shows errors in dialogs, one after the other, in the main thread. It is the process's error presenter from the time
// that this module is loaded, and leaves to the presenter before it what no dialog can show. Any thread may call it.
#pragma once

#include "base/runtime/error_presenter.h"

class COrvidErrorOutput final : public ErrorPresenter {
 public:
  COrvidErrorOutput();
  virtual ~COrvidErrorOutput();
  COrvidErrorOutput(const COrvidErrorOutput&) = delete;
  COrvidErrorOutput& operator=(const COrvidErrorOutput&) = delete;

  void showErrorLater(IOrvidErrorInfo* error, const CXString* context) override;
  void showErrorListLater(IOrvidErrorList* errors) override;

 private:
  ErrorPresenter& fallback_;
};
