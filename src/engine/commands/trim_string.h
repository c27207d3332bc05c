// Cleans up a typed path. Line breaks stay, since they may belong to a file's name.
#pragma once

#include "base/text/cxstring.h"

/// Removes blanks and tabs from both ends.
inline void trimString(CXString& text) {
  constexpr std::u16string_view kBlanks = u" \t";
  const size_t first = text.view().find_first_not_of(kBlanks);
  const size_t last = text.view().find_last_not_of(kBlanks);
  text = first == std::u16string_view::npos ? CXString() : CXString(text.view().substr(first, last - first + 1));
}
