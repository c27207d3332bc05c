// What a conversion tells the user, and whether all of the old catalog has come over. One thread uses it.
#pragma once

#include <chrono>

#include "interfaces/values/progress.h"
#include "operations/old_catalogs/old_catalog_error.h"
#include "platform/com/interface_ptr.h"

class ConversionProgress {
 public:
  /// `dialog` may be null.
  explicit ConversionProgress(IProgress* dialog) : dialog_(dialog) {}

  IProgress* dialog() const { return dialog_; }
  void begin(OldCatalogText text, int64_t items);
  /// Counts an item. False once the user has cancelled, for which it looks twice a second.
  bool advance();
  bool isCancelled() const { return cancelled_; }

  /// Something could not be read, and was left out.
  void noteLoss() { complete_ = false; }
  bool isComplete() const { return complete_; }

 private:
  using Clock = std::chrono::steady_clock;

  const CInterfacePtr<IProgress> dialog_;
  Clock::time_point reported_;
  int32_t done_ = 0;
  bool cancelled_ = false;
  bool complete_ = true;
};
