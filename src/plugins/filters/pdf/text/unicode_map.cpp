/*
 * Parses the program of a font's Unicode map and turns strings of codes into text with it. Builder
 * first looks for the code space, then reads the sections behind it and hands their entries to
 * define, which cuts older ranges so that none overlap. An entry that is malformed or leaves the
 * code space fails the whole parse. map looks up each code and adds its distance from the range's
 * origin to the last character.
 */
#include "plugins/filters/pdf/text/unicode_map.h"

#include "base/bytes/byte_reader.h"
#include "plugins/filters/pdf/syntax/pdf_parser.h"

/// Reads the sections of a map. Each answers whether it was sound.
class CCMapCustom::Builder {
 public:
  Builder(ByteSpan program, CCMapCustom& map) : parser_(program), map_(map) {}

  // What stands before the code space is passed over, so sections there do not count.
  bool run() {
    if (!readCodeSpace()) return false;
    while (const auto word = next()) {
      const std::string* keyword = word->keyword();
      if (!keyword) continue;
      if (*keyword == "beginbfrange" && !readSection("endbfrange", &Builder::readRange)) return false;
      if (*keyword == "beginbfchar" && !readSection("endbfchar", &Builder::readCharacter)) return false;
    }
    return true;
  }

 private:
  static constexpr size_t kLongestText = 255;

  /// Empty at the end. What is no value is passed over.
  std::optional<PdfValue> next() {
    while (parser_.skipBlanks()) {
      if (auto value = parser_.readValue()) return value;
      // Skipping a byte guarantees progress where no value can be read.
      parser_.skip(1);
    }
    return std::nullopt;
  }

  // Codes of one and two bytes share one number space: the strings 41 and 0041 both give 0x41.
  static std::optional<uint16_t> codeOf(const std::optional<PdfValue>& value) {
    const std::string* bytes = value ? value->string() : nullptr;
    if (!bytes || bytes->empty() || bytes->size() > 2) return std::nullopt;
    const auto first = static_cast<uint8_t>(bytes->front());
    return bytes->size() == 1 ? first : static_cast<uint16_t>(first << 8 | static_cast<uint8_t>(bytes->back()));
  }

  static std::u16string textOf(const std::optional<PdfValue>& value) {
    const std::string* bytes = value ? value->string() : nullptr;
    // store refuses the empty text that comes back here, so a bad length fails the map.
    if (!bytes || bytes->size() % 2 != 0 || bytes->size() > 2 * kLongestText) return {};
    return ByteReader(bytesOf(*bytes), ByteOrder::kBig).utf16(bytes->size() / 2);
  }

  // Takes only the first pair of the section; later pairs do not widen the space.
  bool readCodeSpace() {
    while (const auto word = next()) {
      if (!word->keyword() || *word->keyword() != "begincodespacerange") continue;
      const auto first = codeOf(next());
      const auto last = codeOf(next());
      first_ = first.value_or(0);
      last_ = last.value_or(0);
      return first && last && first_ <= last_ && last_ != 0;
    }
    return false;
  }

  bool readSection(std::string_view end, bool (Builder::*readEntry)(const PdfValue&)) {
    while (const auto word = next()) {
      // Any keyword ends the section, but only the expected one makes it sound. Running out of
      // input does not.
      if (word->keyword()) return *word->keyword() == end;
      if (!(this->*readEntry)(*word)) return false;
    }
    return false;
  }

  bool store(uint16_t first, uint16_t last, std::u16string text) {
    if (first < first_ || last > last_ || text.empty()) return false;
    map_.define(first, last, std::move(text));
    return true;
  }

  bool readCharacter(const PdfValue& start) {
    const auto code = codeOf(start);
    return code && store(*code, *code, textOf(next()));
  }

  bool readRange(const PdfValue& start) {
    const auto first = codeOf(start);
    const auto last = codeOf(next());
    const auto target = next();
    if (!first || !last || !target || *first > *last || *first < first_ || *last > last_) return false;
    if (const PdfArray* texts = target->array()) {
      // For codes 0x20 to 0x22 at most 3 texts are taken. Surplus texts are ignored, and codes
      // without one stay as they were.
      const size_t count = std::min<size_t>(texts->size(), *last - *first + 1);
      for (size_t i = 0; i < count; ++i) {
        const auto code = static_cast<uint16_t>(*first + i);
        if (!store(code, code, textOf((*texts)[i]))) return false;
      }
      return true;
    }
    return store(*first, *last, textOf(target));
  }

  PdfParser parser_;
  CCMapCustom& map_;
  int32_t first_ = 0;
  int32_t last_ = 0;
};

std::optional<CCMapCustom> CCMapCustom::ParseToUnicodeCMap(ByteSpan program) {
  CCMapCustom map;
  return Builder(program, map).run() ? std::optional(std::move(map)) : std::nullopt;
}

void CCMapCustom::splitAt(uint16_t code) {
  const auto next = ranges_.upper_bound(code);
  if (next == ranges_.begin()) return;
  auto& [first, range] = *std::prev(next);
  if (first == code || range.last < code) return;
  // Splitting 0x10 to 0x1F at 0x14 leaves 0x10 to 0x13 and 0x14 to 0x1F. The copy keeps its
  // origin, so 0x14 still adds 4.
  ranges_.emplace_hint(next, code, range);
  range.last = code - 1;
}

void CCMapCustom::define(uint16_t first, uint16_t last, std::u16string text) {
  splitAt(first);
  // At 0xFFFF, last + 1 would wrap to 0. After both splits no range reaches across the borders, so
  // the erase hits only ranges that are wholly covered.
  if (last < UINT16_MAX) splitAt(last + 1);
  ranges_.erase(ranges_.lower_bound(first), ranges_.upper_bound(last));
  ranges_.emplace(first, Range{last, first, std::move(text)});
}

std::u16string CCMapCustom::map(std::string_view codes, bool areTwoBytes) const {
  std::u16string text;
  const auto add = [&](uint16_t code) {
    const auto next = ranges_.upper_bound(code);
    if (next == ranges_.begin() || std::prev(next)->second.last < code) {
      text += u'.';
      return;
    }
    const Range& range = std::prev(next)->second;
    text += range.text;
    // store refuses empty texts, so back() is the last character of this range's text.
    text.back() = static_cast<char16_t>(text.back() + code - range.origin);
  };
  if (areTwoBytes) {
    forEachWideCode(codes, add);
  } else {
    for (const char code : codes) add(static_cast<uint8_t>(code));
  }
  return text;
}
