#include "framework/core/reference_counted.h"

uint32_t ZT_M_ReferenceCounted::RemoveReference() {
  if (referenceCount_ > 1) return --referenceCount_;
  referenceCount_ = 0;
  delete this;
  return 0;
}
