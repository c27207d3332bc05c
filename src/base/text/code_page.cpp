/*
 * Converts text between UTF-16 and code pages with iconv. The oiu functions keep one code page for
 * the whole library and copy results into the caller's buffers; fromForeign and toForeign use that
 * page and turn to 1252 when iconv does not know it. Characters that cannot be converted become
 * U+FFFD or "?", and the conversion goes on behind them.
 */
#include "base/text/code_page.h"

#include <iconv.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>

#include "base/language/language.h"
#include "base/text/utf8.h"

namespace {

constexpr uint32_t kDefaultCodePage = 1252;
// With the byte order in the name, iconv neither writes a byte order mark nor looks for one. The
// order is that of char16_t on little-endian machines.
constexpr char kUnitsName[] = "UTF-16LE";

struct Script {
  uint8_t language = kLanguageNone;
  uint32_t codePage = 0;
  uint8_t characterSet = 0;
};

constexpr Script kScripts[] = {
    {kLanguageJapanese, 932, 128},          {kLanguageKorean, 949, 129}, {kLanguageGreek, 1253, 161},
    {kLanguagePolish, 1250, 238},           {kLanguageCzech, 1250, 238}, {kLanguageTraditionalChinese, 950, 136},
    {kLanguageSimplifiedChinese, 936, 134},
};

// 0 stands for the default page; iconvName() makes 1252 of it.
std::atomic<uint32_t> libraryCodePage = 0;

Script scriptOf(uint8_t language) {
  // A language that is not in the table gets zeros, thus the default page.
  const auto* found = std::ranges::find(kScripts, language, &Script::language);
  return found != std::end(kScripts) ? *found : Script();
}

std::string iconvName(uint32_t codePage) {
  constexpr std::pair<uint32_t, const char*> kNames[] = {
      {1200, "UTF-16LE"},           {1201, "UTF-16BE"}, {10000, "MACINTOSH"}, {10001, "CP932"}, {10007, "MAC-CYRILLIC"},
      {10029, "MAC-CENTRALEUROPE"}, {20127, "ASCII"},   {20866, "KOI8-R"},    {65001, "UTF-8"}};
  constexpr uint32_t kIso8859Base = 28590;
  constexpr uint32_t kIso8859Parts = 16;
  for (const auto& [number, name] : kNames) {
    if (number == codePage) return name;
  }
  // The subtraction is unsigned, so numbers below the base wrap to huge ones and fail the test.
  // 28592 gives 2 and thus "ISO-8859-2".
  if (codePage - kIso8859Base <= kIso8859Parts) return "ISO-8859-" + std::to_string(codePage - kIso8859Base);
  return "CP" + std::to_string(codePage == 0 ? kDefaultCodePage : codePage);
}

class Converter {
 public:
  Converter(const std::string& from, const std::string& to) : handle_(::iconv_open(to.c_str(), from.c_str())) {}
  // A copy would close the same handle a second time.
  Converter(const Converter&) = delete;
  ~Converter() {
    if (*this) ::iconv_close(handle_);
  }

  explicit operator bool() const { return handle_ != reinterpret_cast<iconv_t>(-1); }

  /// Appends to `output` up to the first character that cannot be converted; answers the bytes used.
  template <typename Text>
  size_t convert(const void* input, size_t size, Text& output) {
    // iconv takes a pointer to non-const but does not change the input.
    char* next = static_cast<char*>(const_cast<void*>(input));
    size_t left = size;
    // Goes on while the buffer was the limit. It ends when the input is used up or at a character
    // that is invalid, incomplete or has no counterpart.
    while (step(&next, &left, output)) {
    }
    // Some code pages hold a letter back in case an accent follows.
    step(nullptr, nullptr, output);
    // Less than `size` tells the caller where the conversion stopped. The call with null pointers
    // has also reset the state, so the converter can be used again from there.
    return size - left;
  }

 private:
  /// True when the buffer was the limit.
  template <typename Text>
  bool step(char** next, size_t* left, Text& output) {
    std::array<typename Text::value_type, 1024> buffer;
    char* out = reinterpret_cast<char*>(buffer.data());
    size_t room = sizeof buffer;
    // errno means something only after a failure, so the result is tested first.
    const bool isFull = ::iconv(handle_, next, left, &out, &room) == static_cast<size_t>(-1) && errno == E2BIG;
    // Also done after a failure, as iconv has by then written all that came before the bad
    // character.
    output.append(buffer.data(), (sizeof buffer - room) / sizeof buffer[0]);
    return isFull;
  }

  iconv_t handle_;
};

template <typename Text>
int32_t copyIfFits(const Text& text, typename Text::value_type* buffer, int32_t capacity) {
  // All or nothing: a text that is too long leaves the buffer untouched and counts as 0. No
  // closing zero is written.
  return std::ssize(text) <= capacity ? static_cast<int32_t>(text.copy(buffer, text.size())) : 0;
}

}  // namespace

uint32_t oiuSetCodePage(uint32_t codePage) { return libraryCodePage = codePage; }

uint32_t oiuGetCodePage() { return libraryCodePage; }

uint32_t oiuGetInputLanguageCodePage() { return libraryCodePage; }

bool oiuSetCodePageByLanguage(uint8_t language) {
  const uint32_t codePage = scriptOf(language).codePage;
  // A short trial conversion shows whether iconv knows the page. The default page needs no trial.
  const bool isAvailable = codePage == 0 || text::fromCodePage(codePage, "abc");
  libraryCodePage = isAvailable ? codePage : 0;
  return isAvailable;
}

uint8_t oiuGetInputLanguageCharSet() { return scriptOf(uiuGetInputLanguage()).characterSet; }

bool oiuMapFromUnicode(const char16_t* text, int32_t count, char* buffer, int32_t size, int32_t* byteCount) {
  // False only for null pointers. A result that does not fit still answers true, with a count of
  // 0, and a negative length is taken as empty.
  if (!text || !buffer || !byteCount) return false;
  *byteCount = copyIfFits(text::toForeign({text, static_cast<size_t>(std::max(count, 0))}), buffer, size);
  return true;
}

bool oiuMapToUnicode(const char* bytes, int32_t byteCount, char16_t* buffer, int32_t capacity, int32_t* count) {
  if (!bytes || !buffer || !count) return false;
  *count = copyIfFits(text::fromForeign({bytes, static_cast<size_t>(std::max(byteCount, 0))}), buffer, capacity);
  return true;
}

namespace text {

std::optional<std::u16string> fromCodePage(uint32_t codePage, std::string_view bytes) {
  Converter converter(iconvName(codePage), kUnitsName);
  if (!converter) return std::nullopt;
  std::u16string result;
  for (size_t at = 0; at < bytes.size(); ++at) {
    // Stops at the first bad byte, which becomes U+FFFD and is skipped by the loop's own
    // increment. In page 20127 the bytes 61 80 62 give "a", U+FFFD, "b".
    at += converter.convert(&bytes[at], bytes.size() - at, result);
    if (at < bytes.size()) result += u'\uFFFD';
  }
  return result;
}

std::optional<std::string> toCodePage(uint32_t codePage, std::u16string_view text) {
  Converter converter(kUnitsName, iconvName(codePage));
  if (!converter) return std::nullopt;
  std::string result;
  for (size_t at = 0; at < text.size();) {
    // The converter counts bytes and `at` counts units, hence the factor and the division.
    at += converter.convert(&text[at], (text.size() - at) * sizeof(char16_t), result) / sizeof(char16_t);
    if (at == text.size()) break;
    // Moves `at` past the whole character, so a surrogate pair gives one "?" and not two. Without
    // this step the loop would not end.
    nextCodePoint(text, at);
    // Converted like the text, so that it has the form of the target page: two bytes in UTF-16BE,
    // for example.
    converter.convert(u"?", sizeof(char16_t), result);
  }
  return result;
}

std::u16string fromForeign(std::string_view bytes) {
  // Plain ASCII is widened byte by byte, without opening a converter.
  if (std::ranges::all_of(bytes, [](unsigned char byte) { return byte < 0x80; })) return {bytes.begin(), bytes.end()};
  // Empty only when iconv does not know the page. Bad bytes do not lead to the default page, as
  // they have been replaced already.
  if (auto result = fromCodePage(libraryCodePage, bytes)) return std::move(*result);
  return fromCodePage(kDefaultCodePage, bytes).value_or(u"");
}

std::string toForeign(std::u16string_view text) {
  if (auto result = toCodePage(libraryCodePage, text)) return std::move(*result);
  return toCodePage(kDefaultCodePage, text).value_or("");
}

}  // namespace text
