// Shows a plug-in's about box on the main thread while the caller waits: `executeInMainThreadInternal()`.
#pragma once

#include "base/text/cxstring.h"
#include "base/thread/thread_action.h"

class CAboutDlg final : public CThreadAction {
 public:
  /// Item 2 of the dialog description has a "%s" for the version.
  explicit CAboutDlg(CXString dialogName) : CThreadAction(true), dialogName_(std::move(dialogName)) {}

  bool run() override;
  /// The item that closed the dialog; -1 until then, and when it could not be built.
  int32_t result() const { return result_; }

 private:
  const CXString dialogName_;
  int32_t result_ = -1;
};
