#pragma once

#include "base/text/cxstring.h"

/// Whether a name from outside, put behind a folder's path, names something directly inside that folder.
inline bool isPlainFileName(const CXString& name) {
  return !name.isEmpty() && name != u"." && name != u".." && name.indexOf(u'/') == CXString::kNotFound &&
         name.indexOf(u'\0') == CXString::kNotFound;
}
