/*
 * Gives the version as text, "2.0.0" for the listed product codes and FOLIONIX_VERSION for the
 * others; without dots the former becomes "200".
 */
#include "base/system/version.h"

#include <algorithm>

#include "base/product/product_info.h"
#include "base/text/cxstring.h"

namespace {

/// Products that state a version of their own.
constexpr uint16_t kVersionTwoProducts[] = {544, 546};

}  // namespace

bool secGetVersionString(CXString* text) { return secGetVersionString2(text, false); }

bool secGetVersionString2(CXString* text, bool dotted) {
  *text = std::ranges::count(kVersionTwoProducts, productInfo().productCode) > 0 ? "2.0.0" : FOLIONIX_VERSION;
  if (!dotted) text->replaceAllSubstrings(u".", u"");
  return true;
}
