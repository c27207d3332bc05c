// Lets the user edit the text options, on the main thread while the caller waits: `executeInMainThreadInternal()`.
#pragma once

#include "base/thread/thread_action.h"
#include "plugins/filters/text/text_options.h"

class CPlainTextSetupDlg final : public CThreadAction {
 public:
  explicit CPlainTextSetupDlg(const CPlainTextOptions& options) : CThreadAction(true), options_(options) {}

  bool run() override;
  /// Unchanged unless the user pressed OK.
  const CPlainTextOptions& options() const { return options_; }

 private:
  CPlainTextOptions options_;
};
