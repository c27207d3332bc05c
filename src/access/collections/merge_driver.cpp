#include "access/collections/merge_driver.h"

#include <algorithm>

#include "interfaces/database/super_collection.h"
#include "interfaces/values/progress.h"

namespace {

bool mergeAll(IProgress* progress, ISuperCollection* collection, int32_t steps, bool& cancelled) {
  const auto cancellable = queryInterface<ISuperCollection3>(collection);
  if (!cancellable) return false;
  const bool served = SUCCEEDED(cancellable->probeInterface3());

  for (bool more = true; more && !cancelled;) {
    int32_t merged = 0;
    if (FAILED(served ? cancellable->mergeStepCancellable(&merged, &more, &cancelled)
                      : collection->mergeStep(&merged, &more))) {
      return false;
    }
    if (!progress || cancelled) continue;
    if (FAILED(progress->isCancelled(&cancelled)) ||
        (!cancelled && FAILED(progress->setValue(std::min(merged, steps)))))
      return false;
  }
  return true;
}

}  // namespace

bool driveSuperCollectionMerge(IProgress* progress, ISuperCollection* collection, bool* cancelled) {
  int32_t steps = 0;
  if (FAILED(collection->beginMerge(&steps))) return false;
  bool stopped = false;
  const bool merged =
      (!progress || SUCCEEDED(progress->setMaximum(steps))) && mergeAll(progress, collection, steps, stopped);
  if (cancelled) *cancelled = stopped;
  return SUCCEEDED(collection->endMerge(merged && !stopped)) && merged;
}
