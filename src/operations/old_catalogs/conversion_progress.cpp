/*
 * Counts converted items and, about twice a second, shows the count in the dialog and asks it
 * about cancelling. begin() restarts the count for another step but leaves a cancellation in
 * force.
 */
#include "operations/old_catalogs/conversion_progress.h"

#include <algorithm>

#include "base/resources/module_resources.h"

namespace {

constexpr std::chrono::milliseconds kReportInterval{500};

}  // namespace

void ConversionProgress::begin(OldCatalogText text, int64_t items) {
  done_ = 0;
  reported_ = {};
  if (!dialog_) return;
  dialog_->setText(moduleString(text));
  // No items give a maximum of 1.
  dialog_->setMaximum(static_cast<int32_t>(std::clamp<int64_t>(items, 1, INT32_MAX)));
}

bool ConversionProgress::advance() {
  ++done_;
  const auto now = Clock::now();
  if (cancelled_ || !dialog_ || now - reported_ < kReportInterval) return !cancelled_;
  reported_ = now;
  dialog_->setValue(done_);
  dialog_->isCancelled(&cancelled_);
  return !cancelled_;
}
