/*
 * Reads PDF values by recursive descent over borrowed bytes. `readValue` skips blanks, looks at
 * one byte and hands over to the reader for that form; arrays and dictionaries call it again one
 * level deeper. All readers move the shared `position_` forward, and a failed look ahead sets it
 * back. `values_` and `blocks_` add up over the parser's life as the basis of `work()`, while
 * `hasMetEnd_` is set when a reader runs into the end of the bytes and stays set.
 */
#include "plugins/filters/pdf/syntax/pdf_parser.h"

#include <cmath>

#include "platform/system/huge_pages.h"

using pdf_syntax::hexDigit;
using pdf_syntax::isBlank;

namespace {

// Above this many items a list is given huge pages and charged extra work.
constexpr size_t kLongList = 65536;

/// Whether a byte is part of a word.
constexpr auto kRegular = [] {
  std::array<bool, 256> table{};
  for (int c = 0; c < 256; ++c) {
    table[c] = !isBlank(c) && std::string_view("()<>[]{}/%").find(static_cast<char>(c)) == std::string_view::npos;
  }
  return table;
}();

// The sign test must come first, since `peek` gives -1 at the end and that would index outside the
// table.
bool isRegular(int c) { return c >= 0 && kRegular[c]; }

}  // namespace

// Digits are gathered as one whole number and divided once at the end: "-1,5" becomes 15 / 10 with
// the sign put back. Reading stops at the first byte that does not fit, so "12abc" is 12, while
// "--5" has no digit where one is due and gives nothing.
std::optional<double> pdf_syntax::parseNumber(std::string_view word) {
  const bool isNegative = word.starts_with('-');
  if (isNegative || word.starts_with('+')) word.remove_prefix(1);
  double value = 0;
  double divisor = 1;
  bool hasDigits = false;
  bool inFraction = false;
  for (const char c : word) {
    if (c >= '0' && c <= '9') {
      hasDigits = true;
      value = value * 10 + (c - '0');
      if (inFraction) divisor *= 10;
    } else if ((c == '.' || c == ',') && !inFraction) {
      inFraction = true;
    } else {
      break;
    }
  }
  // Several hundred digits can drive the value or the divisor to infinity, and such a word is not
  // taken as a number.
  if (!hasDigits || !std::isfinite(value) || !std::isfinite(divisor)) return std::nullopt;
  return isNegative ? -value / divisor : value / divisor;
}

int PdfParser::peek(size_t ahead) {
  if (position_ + ahead < bytes_.size()) return bytes_[position_ + ahead];
  // Even a look ahead counts as meeting the end, because one more byte could have changed the
  // decision.
  hasMetEnd_ = true;
  return -1;
}

bool PdfParser::skipBlanks() {
  for (int c = peek(); c >= 0; c = peek()) {
    if (c == '%') {
      // The line end itself is left for the next round, which skips it as a blank.
      while (c >= 0 && c != '\r' && c != '\n') {
        ++position_;
        c = peek();
      }
    } else if (isBlank(c)) {
      ++position_;
    } else {
      return true;
    }
  }
  return false;
}

void PdfParser::skipLineEnd() {
  if (peek() == '\r') ++position_;
  if (peek() == '\n') ++position_;
}

// The view points into the borrowed bytes and is empty when the next byte is a delimiter or a
// blank.
std::string_view PdfParser::readWord() {
  const size_t start = position_;
  while (position_ < bytes_.size() && kRegular[bytes_[position_]]) ++position_;
  hasMetEnd_ |= position_ >= bytes_.size();
  return {reinterpret_cast<const char*>(bytes_.data()) + start, position_ - start};
}

bool PdfParser::consumeWord(std::string_view expected) {
  skipBlanks();
  const size_t start = position_;
  if (readWord() == expected) return true;
  // The blanks stay skipped; only the word is given back.
  position_ = start;
  return false;
}

bool PdfParser::skipPast(std::string_view word) {
  for (; position_ < bytes_.size(); ++position_) {
    const ByteSpan rest = bytes_.subspan(position_);
    if (rest.size() < word.size() || !std::ranges::equal(rest.first(word.size()), word)) continue;
    // The start and the end of the data serve as blanks here, so "xendobj" is no match for
    // "endobj" but a word at the very end is.
    if (position_ > 0 && !isBlank(bytes_[position_ - 1])) continue;
    if (rest.size() > word.size() && !isBlank(rest[word.size()])) continue;
    position_ += word.size();
    return true;
  }
  return false;
}

std::optional<uint64_t> PdfParser::readUnsigned() {
  // A value up to this limit can take one more digit without overflow. Digits beyond that stay
  // unread, and the position stops in front of them.
  constexpr uint64_t kLimit = UINT64_MAX / 10 - 1;
  skipBlanks();
  const size_t start = position_;
  uint64_t value = 0;
  for (int c = peek(); c >= '0' && c <= '9' && value <= kLimit; c = peek()) {
    value = value * 10 + static_cast<uint64_t>(c - '0');
    ++position_;
  }
  return position_ > start ? std::optional(value) : std::nullopt;
}

std::optional<PdfValue> PdfParser::readValue() {
  // Each outer call may read `kMostValues` more values. The limit is relative because `values_` is
  // never reset.
  mostValues_ = values_ + kMostValues;
  return readValue(0);
}

std::optional<PdfValue> PdfParser::readValue(int32_t depth) {
  // Depth is checked before anything recurses, which bounds the stack for input such as a long row
  // of '['.
  if (!skipBlanks() || depth > kDeepest || ++values_ > mostValues_) return std::nullopt;
  const int c = peek();
  if (isRegular(c)) return readWordValue();
  // Counts the values that are neither numbers nor plain words, since `work()` charges more for
  // them.
  ++blocks_;
  switch (c) {
    case '/':
      ++position_;
      return CPDFText(readName(), PDFTextKind::kName);
    case '(':
      ++position_;
      return CPDFText(readLiteral(), PDFTextKind::kLiteral);
    case '[':
      ++position_;
      return readArray(depth);
    case '<':
      ++position_;
      if (peek() != '<') return CPDFText(readHex(), PDFTextKind::kHex);
      ++position_;
      return readDictionary(depth);
    default:
      return std::nullopt;
  }
}

std::optional<PdfValue> PdfParser::readArray(int32_t depth) {
  PdfArray items;
  while (skipBlanks() && peek() != ']') {
    auto item = readValue(depth + 1);
    if (!item) return std::nullopt;
    // The list is grown by hand only when it is full, so that the advice reaches the new memory
    // before further items are written there.
    if (items.size() >= kLongList && items.size() == items.capacity()) {
      items.reserve(2 * items.size());
      platform::preferHugePages(items.data(), items.capacity() * sizeof(PdfValue));
    }
    items.push_back(*std::move(item));
  }
  // The loop also stops at the end of the bytes; a list without its ']' is no value.
  if (atEnd()) return std::nullopt;
  ++position_;
  countLongList(items.size());
  return items;
}

/// The system gives the memory of a long list anew each time, which takes longer than to fill it.
void PdfParser::countLongList(size_t items) {
  // At 16 units a block this adds 48 units of work per item.
  if (items > kLongList) blocks_ += 3 * items;
}

std::optional<PdfValue> PdfParser::readDictionary(int32_t depth) {
  PdfDictionary dictionary;
  while (skipBlanks() && peek() != '>') {
    const auto key = readValue(depth + 1);
    if (!key) return std::nullopt;
    // Something other than a name in a key's place is dropped, and the next value is tried as the
    // key.
    if (!key->name()) continue;
    // A last key without a value is dropped, and the dictionary still counts.
    if (skipBlanks() && peek() == '>') break;
    auto value = readValue(depth + 1);
    if (!value) return std::nullopt;
    dictionary.add(*key->name(), *std::move(value));
  }
  if (peek(0) != '>' || peek(1) != '>') return std::nullopt;
  position_ += 2;
  countLongList(dictionary.end() - dictionary.begin());
  return dictionary;
}

PdfValue PdfParser::readWordValue() {
  constexpr size_t kLongestWord = 128;
  const std::string_view word = readWord();
  if (word == "null") return {};
  if (word == "true" || word == "false") return word == "true";
  const auto number = pdf_syntax::parseNumber(word);
  // A keyword is cut to 128 bytes, though the whole word has been passed over.
  return number ? readNumberOrReference(*number) : CPDFText(word.substr(0, kLongestWord));
}

PdfValue PdfParser::readNumberOrReference(double number) {
  // Only a whole number from 1 to the largest 32-bit value can begin a reference; 0, -3 and 1.5
  // are returned at once.
  if (number < 1 || number > UINT32_MAX || number != std::floor(number)) return number;
  const size_t start = position_;
  const auto generation = readUnsigned();
  if (generation && *generation <= UINT16_MAX && isBlank(peek()) && consumeWord("R")) {
    return PDFReference{static_cast<uint32_t>(number), static_cast<uint16_t>(*generation)};
  }
  // "12 0 R" is one reference, but in "12 0 5" the 0 has been read ahead and must be given back to
  // become a value of its own.
  position_ = start;
  return number;
}

std::string PdfParser::readName() {
  std::string name;
  for (int c = peek(); isRegular(c); c = peek()) {
    ++position_;
    // "A#20B" gives "A B". Unless two hex digits follow, the '#' stays as it is and the bytes
    // behind it are read normally.
    const int high = c == '#' ? hexDigit(peek()) : -1;
    const int low = high >= 0 ? hexDigit(peek(1)) : -1;
    name += static_cast<char>(low >= 0 ? high << 4 | low : c);
    if (low >= 0) position_ += 2;
  }
  return name;
}

std::string PdfParser::readLiteral() {
  std::string text;
  int32_t nesting = 0;
  for (int c = peek(); c >= 0; c = peek()) {
    ++position_;
    // Escapes are taken out before brackets are counted, so "\)" neither closes the string nor
    // changes the nesting.
    if (c == '\\') {
      readEscape(text);
      continue;
    }
    if (c == '(') ++nesting;
    // The opening bracket was skipped by the caller, so nesting starts at 0 and the closing one
    // takes it to -1: "a(b)c)" gives "a(b)c". A string that is never closed ends with the data.
    if (c == ')' && --nesting < 0) break;
    text += static_cast<char>(c);
  }
  return text;
}

void PdfParser::readEscape(std::string& text) {
  constexpr std::string_view kLetters = "nrtbf";
  constexpr std::string_view kMeanings = "\n\r\t\b\f";
  const int c = peek();
  if (c < 0) return;
  if (c >= '0' && c <= '7') {
    int value = 0;
    // At most three octal digits are taken: "\101" is 65, an 'A', and a "1" behind it would be
    // plain text. Of values above 255 the low 8 bits remain.
    for (int digits = 0; digits < 3 && peek() >= '0' && peek() <= '7'; ++digits)
      value = value * 8 + bytes_[position_++] - '0';
    text += static_cast<char>(value);
  } else if (c == '\r' || c == '\n') {
    while (peek() == '\r' || peek() == '\n' || peek() == '\t') ++position_;
  } else {
    const size_t letter = kLetters.find(static_cast<char>(c));
    // An unknown letter stands for itself, which also covers the escaped brackets and the
    // backslash.
    text += letter == std::string_view::npos ? static_cast<char>(c) : kMeanings[letter];
    ++position_;
  }
}

std::string PdfParser::readHex() {
  std::string text;
  int high = -1;
  for (int c = peek(); c >= 0; c = peek()) {
    ++position_;
    if (c == '>') break;
    const int digit = hexDigit(c);
    // Blanks and any other bytes that are no digits are passed over, so only '>' or the end of the
    // data stops the loop.
    if (digit < 0) continue;
    if (high >= 0) text += static_cast<char>(high << 4 | digit);
    high = high >= 0 ? -1 : digit;
  }
  if (high >= 0) text += static_cast<char>(high << 4);
  return text;
}
