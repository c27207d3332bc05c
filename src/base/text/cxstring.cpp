/*
 * Converts UTF-16 text to and from 8-bit and length-prefixed forms, and compares, searches and
 * edits it. The units in `text_` are the only source; `getCharBuf` and `getIsoStrPtr` derive their
 * forms from it on first use and keep them in a shared `Copies` block, so that the pointers they
 * return stay valid. A change to `text_` must therefore be followed by `dropCopies()`, or stale
 * forms would be handed out. Editing methods such as `replaceAllSubstrings` and `toUpper` build a
 * new text and assign it to `*this`, which drops the copies for them.
 */
#include "base/text/cxstring.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "base/text/case_folding.h"
#include "base/text/encoding.h"
#include "base/text/iso_string.h"
#include "base/text/narrow_text.h"
#include "base/text/pascal_string.h"
#include "base/text/system_string.h"
#include "base/text/utf8.h"
#include "base/time/time_text.h"

// Each form has its own flag, so asking for one does not build the other. The prefixed form sits
// in `int32_t` units to be aligned for its length field.
struct CXString::Copies {
  std::once_flag narrowMade;
  std::string narrow;
  std::once_flag prefixedMade;
  std::vector<int32_t> prefixed;
};

namespace {

int compareViews(std::u16string_view a, std::u16string_view b, tStringComparisonMode mode) {
  return mode == kCompareIgnoreCase ? text::compareUpper(a, b) : text::compare(a, b);
}

}  // namespace

CXString::CXString(const char* utf8) : text_(text::fromUtf8(utf8 ? utf8 : "")) {}
CXString::CXString(std::string_view utf8) : text_(text::fromUtf8(utf8)) {}
CXString::CXString(const uisString255* text) : text_(uisView(text)) {}
// The comparison serves as the length: 0 for a zero character, which gives the empty string, and 1
// for others.
CXString::CXString(char character) : CXString(std::string_view(&character, character != '\0')) {}
CXString::CXString(int32_t number) : CXString(std::to_string(number)) {}

CXString& CXString::operator=(const CXString& other) {
  text_ = other.text_;
  dropCopies();
  return *this;
}

CXString& CXString::operator=(CXString&& other) noexcept {
  // `release()` returns the text as a temporary, so moving a string onto itself keeps its text.
  text_ = other.release();
  dropCopies();
  return *this;
}

CXString CXString::fromNumber(int64_t number) { return std::to_string(number); }
CXString CXString::fromPascal(const unsigned char* text) { return upsView(text); }
CXString CXString::fromTime(uint32_t time) { return oiuTimeToStr(time); }

CXString::Copies& CXString::copies() const {
  Copies* present = copies_.load(std::memory_order_acquire);
  if (present) return *present;
  auto fresh = std::make_unique<Copies>();
  // When two threads get here together, one exchange succeeds. The loser finds the winner's block
  // in `present`, and its own is freed by `fresh`, so all callers share one block.
  return copies_.compare_exchange_strong(present, fresh.get()) ? *fresh.release() : *present;
}

void CXString::freeCopies() noexcept { delete copies_.exchange(nullptr); }

std::string CXString::toUtf8() const { return text::toUtf8(text_); }

const char* CXString::getCharBuf() const {
  if (isEmpty()) return "";
  Copies& held = copies();
  // Concurrent callers wait here until the one that builds the form is done; later calls reuse it.
  std::call_once(held.narrowMade, [&] { held.narrow = oiuExpandLineBreaks(toUtf8()); });
  return held.narrow.c_str();
}

void CXString::getChars(char* buffer, size_t size) const {
  if (size > 0) text::copyTerminated(oiuIsoToCodePage(text_, size - 1), buffer, size);
}

void CXString::getPStr(unsigned char* buffer, size_t size) const {
  // `upsAssign` is not told the size, so the text is cut beforehand, with one byte kept for the
  // length.
  if (buffer && size > 0) upsAssign(oiuIsoToCodePage(text_, std::min(size, kPascalCapacity) - 1), buffer);
}

bool CXString::getAsUTF8(char* buffer, size_t size) const {
  text::copyTerminated(toUtf8(), buffer, size);
  return true;
}

const uisString255* CXString::getIsoStrPtr() const {
  static constexpr uisString255 kEmpty{};
  if (isEmpty()) return &kEmpty;
  Copies& held = copies();
  std::call_once(held.prefixedMade, [&] {
    // Never less than the declared type, which a caller may copy whole.
    const size_t size = std::max(uisByteSize(length()), sizeof(uisString255));
    // The division rounds down and the extra unit makes up for it: 10 bytes take 10 / 4 + 1 = 3
    // units, or 12 bytes.
    held.prefixed.resize(size / sizeof(int32_t) + 1);
    uisAssign(text_, reinterpret_cast<uisString255*>(held.prefixed.data()), size);
  });
  return reinterpret_cast<const uisString255*>(held.prefixed.data());
}

void CXString::getIsoStr(uisString255* out, size_t outBytes) const {
  // A buffer too small even for an empty string is left untouched.
  if (out && outBytes >= uisByteSize(0)) uisAssign(text_, out, outBytes);
}

bool CXString::getNewUString(char16_t** out) const { return SUCCEEDED(uStringNew(text_, out)); }

void CXString::clear() noexcept {
  text_.clear();
  dropCopies();
}

std::u16string CXString::release() noexcept {
  dropCopies();
  // The exchange leaves `text_` definitely empty, which a plain move would not promise.
  return std::exchange(text_, {});
}

void CXString::setChars(const char* text) { *this = CXString(text); }

bool CXString::setIsoString(const uisString255* text) {
  *this = CXString(text);
  return true;
}

bool CXString::setFromUTF8(std::string_view utf8) {
  // Text that cannot be decoded empties the string; the previous text is not kept.
  auto decoded = text::decode(kEncodingUtf8, utf8);
  *this = decoded ? CXString(std::move(*decoded)) : CXString();
  return decoded.has_value();
}

void CXString::setDate(uint32_t time, bool dateOnly) { *this = dateOnly ? oiuTimeToDateStr(time) : oiuTimeToStr(time); }

CXString& CXString::append(const char16_t* text, size_t count) {
  if (text) text_.append(text, count);
  // Dropped only after the append, because `text` may point into the copies, as a pointer from
  // `getIsoStrPtr()` does.
  dropCopies();
  return *this;
}

CXString& CXString::append(const uisString255* text) { return append(uisView(text).data(), uisView(text).size()); }

int CXString::compareTo(const CXString& other, tStringComparisonMode mode) const noexcept {
  return compareViews(text_, other.text_, mode);
}

bool CXString::equals(const CXString& other, tStringComparisonMode mode) const noexcept {
  return length() == other.length() && compareTo(other, mode) == 0;
}

bool CXString::startsWith(const CXString& other, tStringComparisonMode mode) const noexcept {
  return startsWith(other, 0, mode);
}

bool CXString::startsWith(const CXString& other, uint32_t position, tStringComparisonMode mode) const noexcept {
  if (isEmpty() || other.isEmpty()) return isEmpty() && other.isEmpty();
  // The position is tested first because `substr` throws beyond the end, which would end the
  // program in a noexcept method.
  return position < length() && compareViews(view().substr(position, other.length()), other.text_, mode) == 0;
}

bool CXString::endsWith(const CXString& other, tStringComparisonMode mode) const noexcept {
  // The length test comes first, since the unsigned difference would otherwise wrap around.
  return length() >= other.length() && startsWith(other, length() - other.length(), mode);
}

int32_t CXString::indexOf(const CXString& other, uint32_t from) const noexcept {
  // `npos` has all bits set, so the cast turns it into -1, which is `kNotFound`.
  return static_cast<int32_t>(text_.find(other.text_, from));
}

int32_t CXString::indexOf(char16_t character, uint32_t from) const noexcept {
  return static_cast<int32_t>(text_.find(character, from));
}

int32_t CXString::lastIndexOf(const CXString& other, uint32_t position) const noexcept {
  if (position == kToEnd) position = length();
  // `rfind` takes the last permitted start, hence the minus one; 0 is caught before it wraps. For
  // "ab" in "abab", position 2 finds 0 and position 3 finds 2.
  return position == 0 ? kNotFound : static_cast<int32_t>(text_.rfind(other.text_, position - 1));
}

int32_t CXString::lastIndexOf(char16_t character, uint32_t position) const noexcept {
  return static_cast<int32_t>(view().substr(0, position).rfind(character));
}

CXString CXString::substring(uint32_t start, uint32_t count) const {
  // Clamping the start gives an empty result where `substr` would throw; `substr` itself limits
  // the count.
  return view().substr(std::min(start, length()), count);
}

CXString CXString::trimmed() const {
  constexpr std::u16string_view kBlanks = u" \t\r\n";
  const size_t first = text_.find_first_not_of(kBlanks);
  if (first == std::u16string::npos) return {};
  return view().substr(first, text_.find_last_not_of(kBlanks) + 1 - first);
}

int CXString::replaceAllSubstrings(const CXString& find, const CXString& replacement) {
  // An empty search text would match after each unit. Leaving early also keeps the string's copies
  // valid.
  if (find.isEmpty() || !contains(find)) return 0;
  // The result grows backwards, so a match may reach into text that was put in before, at no cost.
  const std::u16string reversedFind(find.text_.rbegin(), find.text_.rend());
  std::u16string reversed;
  int count = 0;
  // Each source unit is taken once, so the loop ends even if the replacement contains the search
  // text. Replacing "ab" by "b" in "aab" first gives "ab", then "b", and counts 2.
  for (auto unit = text_.rbegin(); unit != text_.rend(); ++unit) {
    reversed += *unit;
    if (!reversed.ends_with(reversedFind)) continue;
    reversed.resize(reversed.size() - reversedFind.size());
    reversed.append(replacement.text_.rbegin(), replacement.text_.rend());
    ++count;
  }
  *this = std::u16string(reversed.rbegin(), reversed.rend());
  return count;
}

void CXString::toUpper() { *this = text::upper(text_); }
void CXString::toLower() { *this = text::lower(text_); }
void CXString::stripUpper() { *this = text::stripUpper(text_); }

bool stringToFileSpec(const char* text, CXString* path) {
  path->setChars(text);
  return true;
}
