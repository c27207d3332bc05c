// The fields that a slide show can take its captions and sounds from. Main thread only.
#pragma once

#include <vector>

#include "apps/folionix/records/view_fields.h"

namespace slideshow {

/// Each is sorted by name.
struct FieldLists {
  explicit FieldLists(const CCollectionData& data);

  std::vector<tViewFieldInfo> captions;
  std::vector<tViewFieldInfo> sounds;
};

/// Counted from 1; 0 when it is absent.
int32_t FindFieldRecByUID(const std::vector<tViewFieldInfo>& list, const GUID& field);

}  // namespace slideshow
