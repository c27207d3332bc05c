#include "access/users/administration/names.h"

#include "access/access_error.h"
#include "base/text/cxstring.h"

namespace {

constexpr uint32_t kMaxTextLength = 64 << 10;

}  // namespace

bool checkName(const CXString& name) {
  return (!name.isEmpty() && name.length() <= kLongestRoleItem) || reportError(AccessError::kBadArgument);
}

bool checkText(const CXString& text) {
  return text.length() <= kMaxTextLength || reportError(AccessError::kBadArgument);
}
