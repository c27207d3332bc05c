// Steps on a progress object that may be null.
#pragma once

#include "base/resources/module_resources.h"
#include "engine/tables/table_error.h"
#include "interfaces/values/progress.h"

namespace table_progress {

inline bool start(IProgress* progress, TableText title, TableText text, bool interruptible) {
  if (!progress) return true;
  const CXString titleText = moduleString(title);
  return SUCCEEDED(progress->init(&titleText, interruptible, true)) && SUCCEEDED(progress->setText(moduleString(text)));
}

/// Also tells the caller, if `cancelled` is given.
inline bool wasCancelled(IProgress* progress, bool* cancelled = nullptr) {
  bool answer = false;
  if (progress) progress->isCancelled(&answer);
  if (cancelled) *cancelled = answer;
  return answer;
}

/// False once the user has cancelled.
inline bool advance(IProgress* progress, int32_t steps, bool* cancelled = nullptr) {
  if (progress) progress->addValue(steps);
  return !wasCancelled(progress, cancelled);
}

}  // namespace table_progress
