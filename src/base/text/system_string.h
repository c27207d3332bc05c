// System strings: zero-terminated UTF-16 texts on the heap that cross component boundaries.
// Whoever receives one frees it with `uStringDispose`. No state.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "platform/com/hresult.h"

struct uisString255;

HRESULT uStringNew(std::u16string_view text, char16_t** out);
HRESULT uStringNewFromCharString(const char* text, char16_t** out);
HRESULT uStringNewFromIsoString(const uisString255* text, char16_t** out);
HRESULT uStringNewCopy(const char16_t* text, char16_t** out);
/// Accepts null and leaves `errno` alone.
void uStringDispose(char16_t* text);
int32_t uStringLength(const char16_t* text);
void uStringToIsoString(const char16_t* text, uisString255* out, int32_t maxCharacters);
bool uStringsAreEqual(const char16_t* a, const char16_t* b);

struct UStringDeleter {
  void operator()(char16_t* text) const { uStringDispose(text); }
};
using UStringPtr = std::unique_ptr<char16_t, UStringDeleter>;
