/*
 * Turns the bytes of ID3 frames into strings. decodeText handles one text and decodeTexts a list,
 * which it parts with skipText and passes on piece by piece. The encoding is a raw byte from the
 * file, so values outside the enumeration arrive here too. Genres are numbers that genreName maps
 * to strings of the plug-in, and genreFromText finds such a number in a text.
 */
#include "plugins/filters/mp3/id3_text.h"

#include <algorithm>

#include "base/text/encoding.h"
#include "base/text/utf8.h"
#include "plugins/sdk/module/plug_in.h"

namespace {

// Valid numbers are 0 to 147. genreFromText also uses 148 as its mark for too large.
constexpr uint32_t kGenreCount = 148;
constexpr uint16_t kByteOrderMark = 0xFEFF;

std::optional<CXString> fromUnits(std::u16string text) {
  // Without a zero, find gives npos, and the smaller value keeps the whole text.
  text.resize(std::min(text.find(u'\0'), text.size()));
  auto count = static_cast<int32_t>(text.size());
  text.resize(umfuNormalizeUnicode(text.data(), &count));
  return CXString(std::move(text));
}

std::optional<CXString> fromUtf16(ByteSpan bytes, ByteOrder order) {
  // The division drops an odd last byte, which a piece of a list may have.
  return fromUnits(ByteReader(bytes, order).utf16(bytes.size() / 2));
}

std::optional<CXString> fromMarkedUtf16(ByteSpan bytes) {
  // A mark with nothing behind it counts as no text.
  if (bytes.size() <= 2 || bytes.size() % 2 != 0) return std::nullopt;
  // Read as little-endian, FF FE gives 0xFEFF and so confirms that order, while FE FF gives 0xFFFE
  // and means the other.
  const uint16_t mark = ByteReader(bytes).u16();
  if (mark != kByteOrderMark && mark != 0xFFFE) return std::nullopt;
  return fromUtf16(bytes.subspan(2), mark == kByteOrderMark ? ByteOrder::kLittle : ByteOrder::kBig);
}

/// Text without a mark is big-endian. Some programs write it the other way, which shows in Latin letters.
ByteOrder guessOrder(ByteSpan bytes) {
  constexpr size_t kSample = 10;
  const size_t units = std::min(bytes.size() / 2, kSample);
  size_t swapped = 0;
  // Counts units such as 41 00, a Latin letter with its low byte first.
  for (size_t i = 0; i < units; ++i) swapped += bytes[2 * i] != 0 && bytes[2 * i + 1] == 0;
  // More than half must look swapped: 6 of 10, or 3 of 5. A single unit proves too little and
  // stays big-endian.
  return units > 1 && swapped > units / 2 ? ByteOrder::kLittle : ByteOrder::kBig;
}

}  // namespace

std::optional<CXString> id3::decodeText(Id3Encoding encoding, ByteSpan bytes) {
  switch (encoding) {
    case Id3Encoding::kLatin1: {
      // Programs for terminals write what was typed, which is UTF-8.
      std::string_view text = ByteReader(bytes).text(bytes.size());
      // Cut before the checks, so that rubbish behind the zero does not affect the choice of
      // encoding.
      text = text.substr(0, text.find('\0'));
      const bool isAscii = std::ranges::all_of(text, [](char byte) { return static_cast<uint8_t>(byte) < 0x80; });
      // C3 A9 is valid UTF-8 and becomes one letter; a lone E9 is not, and is decoded as
      // Windows-1252 below.
      if (!isAscii && text::isValidUtf8(text)) return decodeText(Id3Encoding::kUtf8, bytes);
      // Programs for Windows have quotation marks and dashes where ISO 8859-1 has nothing that could be read.
      return text::decode(kEncodingWindows1252, text);
    }
    case Id3Encoding::kUtf16WithMark:
      return fromMarkedUtf16(bytes);
    case Id3Encoding::kUtf16:
      if (bytes.empty() || bytes.size() % 2 != 0) return std::nullopt;
      return fromUtf16(bytes, guessOrder(bytes));
    case Id3Encoding::kUtf8: {
      const std::string_view text = ByteReader(bytes).text(bytes.size());
      CXString decoded;
      // No bytes at all give nothing, but a zero at the start gives an empty text.
      const bool isWhole = !text.empty() && decoded.setFromUTF8(text.substr(0, text.find('\0')));
      return isWhole ? std::optional(decoded) : std::nullopt;
    }
  }
  return std::nullopt;
}

std::vector<CXString> id3::decodeTexts(Id3Encoding encoding, ByteSpan bytes) {
  constexpr size_t kMostTexts = 1000;
  std::vector<CXString> texts;
  ByteReader reader(bytes);
  for (bool goesOn = true; goesOn && !reader.atEnd() && texts.size() < kMostTexts;) {
    const size_t start = reader.position();
    goesOn = skipText(encoding, reader);
    // The piece includes its zero character, where decodeText stops. A last text without one
    // reaches to the end.
    const ByteSpan piece = bytes.subspan(start, goesOn ? reader.position() - start : std::dynamic_extent);
    auto text = decodeText(encoding, piece);
    // The mark of the first one may hold for all.
    if (!text && encoding == Id3Encoding::kUtf16WithMark && !texts.empty()) {
      // FF FE 41 00 00 00 42 00 gives A, then the piece 42 00 without a mark; with the order of
      // the first mark it becomes B.
      text = fromUtf16(piece, ByteReader(bytes).u16() == kByteOrderMark ? ByteOrder::kLittle : ByteOrder::kBig);
    }
    if (text && !text->isEmpty()) texts.push_back(*std::move(text));
  }
  // A list of empty texts alone still gives one empty text, if the bytes can be decoded.
  const auto first = texts.empty() ? decodeText(encoding, bytes) : std::nullopt;
  if (first) texts.push_back(*first);
  return texts;
}

bool id3::skipText(Id3Encoding encoding, ByteReader& reader) {
  if (encoding == Id3Encoding::kLatin1 || encoding == Id3Encoding::kUtf8) {
    reader.zeroTerminatedText();
    return reader.ok();
  }
  // Goes by whole units, since two zero bytes can belong to neighbours: 01 00 00 41 has no end.
  // Byte order does not matter for a zero.
  while (reader.has(sizeof(char16_t))) {
    if (reader.u16() == 0) return true;
  }
  return reader.invalidate();
}

std::optional<CXString> id3::genreName(uint32_t number) {
  constexpr int32_t kFirst = 340;
  constexpr uint32_t kLaterGenres = 126;
  constexpr int32_t kFirstLater = 481;
  constexpr uint32_t kFusion = 30;
  constexpr uint32_t kAlsoFusion = 84;
  if (number >= kGenreCount) return std::nullopt;
  if (number == kAlsoFusion) number = kFusion;
  const auto id = static_cast<int32_t>(number);
  // The strings lie in two runs: 0 to 125 are 340 to 465, and 126 to 147 are 481 to 502.
  return plug_in::string(number < kLaterGenres ? kFirst + id : kFirstLater + id - static_cast<int32_t>(kLaterGenres));
}

std::optional<CXString> id3::genreFromText(const CXString& text) {
  std::u16string_view number = text.view();
  // What follows the parentheses refines the genre.
  if (const size_t end = number.find(u')'); number.starts_with(u'(') && end != number.npos) {
    // "(17)Live" leaves 17. A text in parentheses that is no number is returned whole, with them.
    number = number.substr(1, end - 1);
  }
  const bool isNumber =
      !number.empty() && std::ranges::all_of(number, [](char16_t c) { return c >= u'0' && c <= u'9'; });
  if (!isNumber) return text;
  uint32_t value = 0;
  // Capping at every digit keeps a long number from wrapping round to a valid genre.
  for (const char16_t digit : number) value = std::min(value * 10 + (digit - u'0'), kGenreCount);
  return genreName(value);
}
