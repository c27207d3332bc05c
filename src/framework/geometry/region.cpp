/*
 * Defines the two shared constant regions and the compound operators, which change the region in
 * place and return it for chaining.
 */
#include "framework/geometry/region.h"

const ZT_Region ZT_ZERO_REGION;
const ZT_Region ZT_WIDE_OPEN_REGION(INT16_MIN, INT16_MIN, INT16_MAX, INT16_MAX);

ZT_Region& ZT_Region::operator+=(const ZT_Region& other) {
  Union(other);
  return *this;
}

ZT_Region& ZT_Region::operator-=(const ZT_Region& other) {
  Difference(other);
  return *this;
}

ZT_Region& ZT_Region::operator+=(const ZT_Point& by) {
  Offset(by);
  return *this;
}
