// The progress of a long catalog operation, whose caller may not have asked for any.
#pragma once

#include "base/resources/module_resources.h"
#include "engine/catalog/catalog_error.h"
#include "interfaces/values/progress.h"

class ProgressReport {
 public:
  explicit ProgressReport(IProgress* progress) : progress_(progress) {}

  bool begin(CatalogText title, bool interruptible) const {
    if (!progress_) return true;
    const CXString text = moduleString(title);
    return SUCCEEDED(progress_->init(&text, interruptible, true));
  }

  void beginPhase(CatalogText text, int64_t steps = 0) const {
    if (!progress_) return;
    progress_->setText(moduleString(text));
    progress_->setMaximum(static_cast<int32_t>(std::min<int64_t>(steps, INT32_MAX)));
    progress_->setValue(0);
  }

  bool isCancelled() const {
    bool cancelled = false;
    return progress_ && SUCCEEDED(progress_->isCancelled(&cancelled)) && cancelled;
  }

 private:
  IProgress* progress_;
};
