// uisString255, the length-prefixed UTF-16 text of stored data, and the functions that edit it in
// a caller's buffer. Capacities are byte sizes that include the count; positions start at 0 and
// are clipped to the text. No state. New code is usually better served by CXString.
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <string_view>

/// A count and that many code units, without terminator. A variable of this type holds 256 units;
/// behind a pointer the text may be longer or shorter.
struct uisString255 {
  int32_t length;
  char16_t chars[256];
};

/// The bytes that a text of `count` units takes, and the units that `bytes` bytes hold.
constexpr size_t uisByteSize(size_t count) { return sizeof(int32_t) + count * sizeof(char16_t); }
constexpr size_t uisCapacity(size_t bytes) {
  return bytes < sizeof(int32_t) ? 0 : (bytes - sizeof(int32_t)) / sizeof(char16_t);
}

/// The characters; empty for null.
std::u16string_view uisView(const uisString255* text);
/// Stores as much of `text` as fits. It may overlap the destination.
uisString255* uisAssign(std::u16string_view text, uisString255* dst, size_t dstBytes = sizeof(uisString255));

uisString255* uisCopy(const uisString255* src, uisString255* dst, size_t dstBytes);
uisString255* uisCopyPart(const uisString255* src, int32_t start, int32_t count, uisString255* dst, size_t dstBytes);
void uisDelete(uisString255* text, int32_t start, int32_t count);
uisString255* uisAppend(const uisString255* src, uisString255* dst, size_t dstBytes);
void uisInsert(const uisString255* src, uisString255* dst, int32_t index, size_t dstBytes);
/// Joins at most 256 characters.
uisString255* uisConcat(uisString255* dst, size_t dstBytes, std::initializer_list<const uisString255*> sources);

int16_t uisCompare(const uisString255* a, const uisString255* b);
int16_t uisCompareUpper(const uisString255* a, const uisString255* b);
int32_t uisUpper(const uisString255* src, size_t dstBytes, uisString255* dst);
int32_t uisLower(const uisString255* src, size_t dstBytes, uisString255* dst);
int32_t uisStripUpper(const uisString255* src, size_t dstBytes, uisString255* dst);

/// The first occurrence, or -1.
int32_t uisPos(const uisString255* pattern, const uisString255* text);
/// The last occurrence that starts before `position`, or -1.
int32_t uisPosRev(const uisString255* pattern, int32_t position, const uisString255* text);

void uisASCIICStrToIStr(const char* src, size_t dstBytes, uisString255* dst);
void uisIStrToASCIICStr(const uisString255* src, size_t dstBytes, char* dst);
void uisASCII2IStr(const unsigned char* pascalText, size_t dstBytes, uisString255* dst);
void uisSwapString(uisString255* text, bool countIsForeign);
void uisSubstituteCharacters(uisString255* text, char16_t from, char16_t to);

bool uisIsWordBreak(char16_t unit);
/// Takes the next run of word characters, or one break character; false at the end.
bool uisGetNextWord(const uisString255* text, int32_t* position, uisString255* dst, size_t dstBytes);
