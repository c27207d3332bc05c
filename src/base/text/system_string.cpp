/*
 * Makes, copies, compares and frees zero-terminated UTF-16 strings. The functions that make one
 * end in `uStringNew`, whose `calloc` matches the `free` in `uStringDispose`. Null UTF-16 text
 * reads as empty, so null equals an empty string and has length 0.
 */
#include "base/text/system_string.h"

#include <algorithm>
#include <cstdlib>

#include "base/error/error.h"
#include "base/text/iso_string.h"
#include "base/text/utf8.h"
#include "platform/system/errno_keeper.h"

namespace {

std::u16string_view viewOf(const char16_t* text) { return text ? text : u""; }

}  // namespace

HRESULT uStringNew(std::u16string_view text, char16_t** out) {
  // The extra unit is the terminator, already zero from `calloc`, so "Kiel" takes five units. On
  // failure `out` stays untouched.
  auto* copy = static_cast<char16_t*>(std::calloc(text.size() + 1, sizeof(char16_t)));
  if (!copy) return fail(Error::kOutOfMemory);
  std::ranges::copy(text, copy);
  *out = copy;
  return S_OK;
}

HRESULT uStringNewFromCharString(const char* text, char16_t** out) {
  return uStringNew(text::fromUtf8(text ? text : ""), out);
}

HRESULT uStringNewFromIsoString(const uisString255* text, char16_t** out) { return uStringNew(uisView(text), out); }

HRESULT uStringNewCopy(const char16_t* text, char16_t** out) { return uStringNew(viewOf(text), out); }

void uStringDispose(char16_t* text) {
  const platform::ErrnoKeeper keeper;
  std::free(text);
}

int32_t uStringLength(const char16_t* text) { return static_cast<int32_t>(viewOf(text).size()); }

void uStringToIsoString(const char16_t* text, uisString255* out, int32_t maxCharacters) {
  uisAssign(viewOf(text), out, uisByteSize(std::max(maxCharacters, 0)));
}

bool uStringsAreEqual(const char16_t* a, const char16_t* b) { return viewOf(a) == viewOf(b); }
