/*
 * Works on UTF-16 texts that carry a count in front and live in buffers of the caller. Reading
 * goes through uisView and writing through uisAssign, which cuts the text to the size in bytes the
 * caller names and sets the count. Functions that combine or shorten texts build the result in a
 * string first, so source and destination may be the same. Searches answer -1 when nothing is
 * found.
 */
#include "base/text/iso_string.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string>

#include "base/text/case_folding.h"
#include "base/text/pascal_string.h"

namespace {

constexpr size_t kUsualCapacity = uisCapacity(sizeof(uisString255));

/// By address, since the text need not have the length of the declared array.
char16_t* unitsOf(uisString255* text) {
  // The size of an empty text is the size of what precedes the units, and so their offset.
  return reinterpret_cast<char16_t*>(reinterpret_cast<char*>(text) + uisByteSize(0));
}

std::span<char16_t> editable(uisString255* text) { return {unitsOf(text), uisView(text).size()}; }

// Negative positions and counts become 0 and large ones the limit, which keeps the string calls
// from throwing.
size_t clip(int32_t position, size_t limit) { return std::min<size_t>(std::max(position, 0), limit); }

std::u16string widen(std::string_view bytes) {
  std::u16string result(bytes.size(), 0);
  // Taking the byte as unsigned matters: 0xE9 has to become 0x00E9, and a signed char would give
  // 0xFFE9.
  std::ranges::transform(bytes, result.begin(), [](unsigned char byte) { return byte; });
  return result;
}

}  // namespace

std::u16string_view uisView(const uisString255* text) {
  // Null and a negative count both read as empty, which spares the callers a check. A positive
  // count is taken at its word, so it must match the memory behind it.
  if (!text || text->length <= 0) return {};
  return {unitsOf(const_cast<uisString255*>(text)), static_cast<size_t>(text->length)};
}

uisString255* uisAssign(std::u16string_view text, uisString255* dst, size_t dstBytes) {
  text = text.substr(0, uisCapacity(dstBytes));
  // memmove, because the text may be a view into `dst` itself, as when a text is copied onto
  // itself.
  if (!text.empty()) std::memmove(unitsOf(dst), text.data(), text.size() * sizeof(char16_t));
  dst->length = static_cast<int32_t>(text.size());
  return dst;
}

uisString255* uisCopy(const uisString255* src, uisString255* dst, size_t dstBytes) {
  return uisAssign(uisView(src), dst, dstBytes);
}

uisString255* uisCopyPart(const uisString255* src, int32_t start, int32_t count, uisString255* dst, size_t dstBytes) {
  const std::u16string_view text = uisView(src);
  return uisAssign(text.substr(clip(start, text.size()), clip(count, text.size())), dst, dstBytes);
}

void uisDelete(uisString255* text, int32_t start, int32_t count) {
  std::u16string result(uisView(text));
  result.erase(clip(start, result.size()), clip(count, result.size()));
  // The result is no longer than the text was, so its own size serves as the limit and nothing is
  // cut.
  uisAssign(result, text, uisByteSize(result.size()));
}

uisString255* uisAppend(const uisString255* src, uisString255* dst, size_t dstBytes) {
  return uisAssign(std::u16string(uisView(dst)).append(uisView(src)), dst, dstBytes);
}

void uisInsert(const uisString255* src, uisString255* dst, int32_t index, size_t dstBytes) {
  std::u16string result(uisView(dst));
  // An index outside the text is moved to the nearer end instead of being refused.
  uisAssign(result.insert(clip(index, result.size()), uisView(src)), dst, dstBytes);
}

uisString255* uisConcat(uisString255* dst, size_t dstBytes, std::initializer_list<const uisString255*> sources) {
  std::u16string result;
  for (const uisString255* source : sources) result += uisView(source);
  // However large the destination is, the joined text is limited to what a uisString255 holds.
  return uisAssign(std::u16string_view(result).substr(0, kUsualCapacity), dst, dstBytes);
}

int16_t uisCompare(const uisString255* a, const uisString255* b) {
  return static_cast<int16_t>(text::compare(uisView(a), uisView(b)));
}

int16_t uisCompareUpper(const uisString255* a, const uisString255* b) {
  return static_cast<int16_t>(text::compareUpper(uisView(a), uisView(b)));
}

int32_t uisUpper(const uisString255* src, size_t dstBytes, uisString255* dst) {
  // Answers the length after cutting, which may be less than that of the source.
  return uisAssign(text::upper(uisView(src)), dst, dstBytes)->length;
}

int32_t uisLower(const uisString255* src, size_t dstBytes, uisString255* dst) {
  return uisAssign(text::lower(uisView(src)), dst, dstBytes)->length;
}

int32_t uisStripUpper(const uisString255* src, size_t dstBytes, uisString255* dst) {
  return uisAssign(text::stripUpper(uisView(src)), dst, dstBytes)->length;
}

int32_t uisPos(const uisString255* pattern, const uisString255* text) {
  // The cast turns npos into -1.
  return static_cast<int32_t>(uisView(text).find(uisView(pattern)));
}

int32_t uisPosRev(const uisString255* pattern, int32_t position, const uisString255* text) {
  // A match must begin before `position`, so nothing can lie before 0, and position - 1 must not
  // go below it. In "abcabc", "abc" is found at 0 from position 3 and at 3 from position 4.
  if (position <= 0) return -1;
  return static_cast<int32_t>(uisView(text).rfind(uisView(pattern), position - 1));
}

void uisASCIICStrToIStr(const char* src, size_t dstBytes, uisString255* dst) { uisAssign(widen(src), dst, dstBytes); }

void uisIStrToASCIICStr(const uisString255* src, size_t dstBytes, char* dst) {
  if (dstBytes == 0) return;
  // Keeps the low byte only: U+00E9 becomes 0xE9, but U+20AC becomes 0xAC. Plain ASCII survives
  // unchanged.
  const auto lowByte = [](char16_t unit) { return static_cast<char>(unit); };
  *std::ranges::transform(uisView(src).substr(0, dstBytes - 1), dst, lowByte).out = '\0';
}

void uisASCII2IStr(const unsigned char* pascalText, size_t dstBytes, uisString255* dst) {
  uisAssign(widen(upsView(pascalText)), dst, dstBytes);
}

void uisSwapString(uisString255* text, bool countIsForeign) {
  const auto swapCount = [text] { text->length = static_cast<int32_t>(__builtin_bswap32(text->length)); };
  // The loop needs the count in native order. A foreign count is therefore swapped before it and a
  // native one after it; a count of 3 would otherwise be read as 0x03000000.
  if (countIsForeign) swapCount();
  for (char16_t& unit : editable(text)) unit = __builtin_bswap16(unit);
  if (!countIsForeign) swapCount();
}

void uisSubstituteCharacters(uisString255* text, char16_t from, char16_t to) {
  std::ranges::replace(editable(text), from, to);
}

bool uisIsWordBreak(char16_t unit) {
  // Tab, CR, colon and apostrophe are not in the list, so they stay part of a word.
  constexpr std::u16string_view kBreaks = u" !\"%&()*+,-./;=?[]{}";
  return kBreaks.find(unit) != kBreaks.npos;
}

// Steps through a text: each call copies one piece, moves `position` past it and answers false at
// the end. "ab, c" yields "ab", ",", " " and "c", so breaks are delivered too and the pieces join
// up to the whole text, given room for at least one unit in `dst`.
bool uisGetNextWord(const uisString255* text, int32_t* position, uisString255* dst, size_t dstBytes) {
  const std::u16string_view whole = uisView(text);
  const size_t start = clip(*position, whole.size());
  if (start == whole.size()) return false;
  // Looks no further than `dst` can hold, so a longer word comes in several pieces and none of it
  // is skipped.
  const std::u16string_view rest = whole.substr(start, uisCapacity(dstBytes));
  // A break at the start would give length 0; the minimum of 1 returns it as a piece and keeps the
  // caller's loop moving.
  const size_t length = std::max<size_t>(1, std::ranges::find_if(rest, uisIsWordBreak) - rest.begin());
  uisAssign(rest.substr(0, length), dst, dstBytes);
  *position = static_cast<int32_t>(start + length);
  return true;
}
