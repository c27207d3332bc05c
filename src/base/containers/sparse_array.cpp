#include "base/containers/sparse_array.h"

#include "base/text/case_folding.h"

bool LessIgnoringCase::operator()(std::u16string_view a, std::u16string_view b) const {
  return text::compareUpper(a, b) < 0;
}
