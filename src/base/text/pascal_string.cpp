/*
 * Edits length-prefixed 8-bit text in buffers that the caller owns. upsView reads a string without
 * copying it and takes null as empty, and the functions that store one end in upsAssign, which
 * cuts to the capacity and sets the length byte. Edits that combine or rearrange text build the
 * result in a std::string first, so source and destination may be the same buffer. Nothing reports
 * that text was cut.
 */
#include "base/text/pascal_string.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>

#include "base/text/case_folding.h"
#include "base/text/number_text.h"
#include "base/text/utf8.h"

namespace {

constexpr size_t kCodeLength = 4;

/// The index of a position, within 0 to `last`.
size_t indexOf(int position, size_t last) { return std::min<size_t>(std::max(position, 1) - 1, last); }

std::string upperCopy(const unsigned char* text) { return text::toUtf8(text::upper(text::fromUtf8(upsView(text)))); }

// Each buffer has a length byte and room for four characters. The fifth call on a thread
// overwrites the first result, so copy what has to last.
const unsigned char* inNextBuffer(std::string_view text) {
  thread_local std::array<std::array<unsigned char, kCodeLength + 1>, 4> buffers;
  thread_local size_t turn = 0;
  auto& buffer = buffers[turn++ % buffers.size()];
  return upsAssign(text, buffer.data(), buffer.size());
}

}  // namespace

std::string_view upsView(const unsigned char* text) {
  if (!text) return {};
  return {reinterpret_cast<const char*>(text + 1), text[0]};
}

unsigned char* upsAssign(std::string_view text, unsigned char* dst, size_t capacity) {
  if (capacity == 0) return dst;
  // One byte holds the length, which itself can't exceed 255. A capacity of 0 would wrap here and
  // has returned above.
  text = text.substr(0, std::min(capacity, kPascalCapacity) - 1);
  // The length is written after the move because an overlapping source may cover that byte.
  if (!text.empty()) std::memmove(dst + 1, text.data(), text.size());
  dst[0] = static_cast<unsigned char>(text.size());
  return dst;
}

unsigned char* upsCopy(const unsigned char* src, unsigned char* dst, size_t capacity) {
  return upsAssign(upsView(src), dst, capacity);
}

unsigned char* upsCopyPart(const unsigned char* src, int position, int count, unsigned char* dst, size_t capacity) {
  const std::string_view text = upsView(src);
  // A negative count would become a huge unsigned one and take the rest of the text.
  return upsAssign(text.substr(indexOf(position, text.size()), std::max(count, 0)), dst, capacity);
}

unsigned char* upsDelete(unsigned char* text, int position, int count) {
  std::string result(upsView(text));
  // A position past the end means the last character: 99 in "BCDE" deletes the E. Empty text has
  // no last index, and size() - 1 would wrap.
  if (!result.empty()) result.erase(indexOf(position, result.size() - 1), std::max(count, 0));
  return upsAssign(result, text);
}

unsigned char* upsAppend(const unsigned char* src, unsigned char* dst, size_t capacity) {
  return upsConcat(dst, capacity, {dst, src});
}

unsigned char* upsInsert(const unsigned char* src, unsigned char* dst, int position, size_t capacity) {
  std::string result(upsView(dst));
  return upsAssign(result.insert(indexOf(position, result.size()), upsView(src)), dst, capacity);
}

unsigned char* upsConcat(unsigned char* dst, size_t capacity, std::initializer_list<const unsigned char*> sources) {
  std::string result;
  for (const unsigned char* source : sources) result += upsView(source);
  return upsAssign(result, dst, capacity);
}

unsigned char* upsShortenString(unsigned char* text, int maxLength, const unsigned char* ellipsis) {
  constexpr int kKeptAtEnd = 10;
  std::string result(upsView(text));
  const int excess = static_cast<int>(result.size()) - maxLength;
  if (excess <= 0) return text;
  const std::string_view mark = upsView(ellipsis);
  const int markIndex = maxLength - static_cast<int>(mark.size()) - kKeptAtEnd;
  // With a mark of three characters, a maximum of 13 gives 0 and cuts the end; 14 is the least
  // that gets the mark.
  if (markIndex < 1) return upsAssign(result.substr(0, std::max(maxLength, 0)), text);
  // For A to Z, a maximum of 20 and "...", excess is 6 and markIndex 7: G to L go, then N to P
  // become the mark, which gives "ABCDEFM...QRSTUVWXYZ".
  return upsAssign(result.erase(markIndex - 1, excess).replace(markIndex, mark.size(), mark), text);
}

int upsCompare(const unsigned char* a, const unsigned char* b) {
  return std::clamp(upsView(a).compare(upsView(b)), -1, 1);
}

int upsCompareUpper(const unsigned char* a, const unsigned char* b) {
  return std::clamp(upperCopy(a).compare(upperCopy(b)), -1, 1);
}

int upsPos(const unsigned char* pattern, const unsigned char* text) {
  // npos + 1 wraps to 0, the answer for no match.
  return static_cast<int>(upsView(text).find(upsView(pattern)) + 1);
}

int upsPosUpper(const unsigned char* pattern, const unsigned char* text) {
  return static_cast<int>(upperCopy(text).find(upperCopy(pattern)) + 1);
}

unsigned char* upsNum2PStr(int32_t number, unsigned char* dst, size_t capacity) {
  return upsAssign(std::to_string(number), dst, capacity);
}

unsigned char* upsDouble2PStr(double value, int decimals, unsigned char* dst) {
  return upsAssign(text::formatDecimal(value, decimals), dst);
}

unsigned char* upsFixed2PStr(int32_t fixed, int decimals, unsigned char* dst) {
  constexpr double kFixedOne = 65536;
  return upsDouble2PStr(fixed / kFixedOne, decimals, dst);
}

int32_t ups2Long(const unsigned char* text) { return text::parseInteger(upsView(text)); }

double ups2Double(const unsigned char* text) { return text::parseDecimal(upsView(text)); }

uint32_t ups2Type(const unsigned char* text) {
  std::string characters(upsView(text));
  // "AB" gets blanks and becomes 0x41422020; longer text is cut to four characters.
  characters.resize(kCodeLength, ' ');
  uint32_t code = 0;
  for (const unsigned char character : characters) code = code << 8 | character;
  return code;
}

const unsigned char* upsType2PStr(uint32_t code) {
  // Takes the bytes as they lie in memory: on a little-endian machine 0x41424344 gives "DCBA", the
  // reverse of the order in which ups2Type reads.
  return inNextBuffer({reinterpret_cast<const char*>(&code), sizeof code});
}

const unsigned char* upsChar2PStr(char character) { return inNextBuffer({&character, 1}); }

unsigned char* upsCStr2PStr(const char* text, size_t capacity, unsigned char* dst) {
  return upsAssign(text, dst, capacity);
}

char* upsPStr2CStr(const unsigned char* text, size_t capacity, char* dst) {
  // copy answers the number of characters written, which is where the terminator goes. The
  // temporary string lets text and dst share a buffer.
  if (capacity > 0) dst[std::string(upsView(text)).copy(dst, capacity - 1)] = '\0';
  return dst;
}
