// Lets the user edit or delete one format, on the main thread while the caller waits: `executeInMainThreadInternal()`.
#pragma once

#include "base/thread/thread_action.h"
#include "plugins/filters/any_file/generic_format.h"

class CAnyFileReaderSetupDlg final : public CThreadAction {
 public:
  CAnyFileReaderSetupDlg(CGenericFormat format, bool isNew)
      : CThreadAction(true), format_(std::move(format)), isNew_(isNew) {}

  bool run() override;
  /// Unchanged unless the user pressed OK.
  const CGenericFormat& format() const { return format_; }
  bool isDeleted() const { return isDeleted_; }

 private:
  CGenericFormat format_;
  const bool isNew_;
  bool isDeleted_ = false;
};
