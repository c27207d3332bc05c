#include "plugins/filters/pdf/text/character_map.h"

#include "base/bytes/byte_reader.h"
#include "plugins/filters/pdf/syntax/pdf_parser.h"

namespace {

constexpr size_t kLongestCode = 4;

}  // namespace

uint32_t codeValue(std::string_view code) {
  uint32_t value = 0;
  for (const char byte : code) value = value << 8 | static_cast<uint8_t>(byte);
  return value;
}

class CCMapCustom::Builder {
 public:
  Builder(ByteSpan program, CCMapCustom& map) : parser_(program), map_(map) {}

  void run() {
    while (const auto word = next()) {
      const std::string* keyword = word->keyword();
      if (!keyword) continue;
      if (*keyword == "begincodespacerange") readEntries<2>(&Builder::addCodeSpace);
      if (*keyword == "beginbfchar" || *keyword == "begincidchar") readEntries<2>(&Builder::addCharacter);
      if (*keyword == "beginbfrange" || *keyword == "begincidrange") readEntries<3>(&Builder::addRange);
    }
  }

 private:
  /// Empty at the end. What is no value is passed over.
  std::optional<PdfValue> next() {
    while (parser_.skipBlanks()) {
      if (auto value = parser_.readValue()) return value;
      parser_.skip(1);
    }
    return std::nullopt;
  }

  /// Up to the section's end.
  template <size_t length>
  void readEntries(void (Builder::*add)(const std::array<PdfValue, length>&)) {
    std::array<PdfValue, length> entry;
    size_t count = 0;
    while (auto value = next()) {
      if (value->keyword()) return;
      entry[count++] = *std::move(value);
      if (count == length) (this->*add)(entry);
      count %= length;
    }
  }

  static const std::string* codeOf(const PdfValue& value) {
    const std::string* code = value.string();
    return code && !code->empty() && code->size() <= kLongestCode ? code : nullptr;
  }

  /// Text in UTF-16, or the number of a glyph.
  static std::u16string targetOf(const PdfValue& value) {
    constexpr size_t kLongestText = 255;
    if (const auto glyph = value.count()) return std::u16string(1, static_cast<char16_t>(*glyph));
    const std::string* bytes = value.string();
    if (!bytes || bytes->size() > 2 * kLongestText) return {};
    if (bytes->size() == 1) return std::u16string(1, static_cast<uint8_t>(bytes->front()));
    if (bytes->size() % 2 != 0) return {};
    return ByteReader(bytesOf(*bytes), ByteOrder::kBig).utf16(bytes->size() / 2);
  }

  void addCodeSpace(const std::array<PdfValue, 2>& entry) {
    constexpr size_t kMostSpaces = 100;
    const std::string* first = codeOf(entry[0]);
    const std::string* last = codeOf(entry[1]);
    if (!first || !last || first->size() != last->size() || map_.codeSpaces_.size() >= kMostSpaces) return;
    map_.codeSpaces_.push_back({*first, *last});
  }

  void addCharacter(const std::array<PdfValue, 2>& entry) {
    if (const std::string* code = codeOf(entry[0])) map_.define(codeValue(*code), codeValue(*code), targetOf(entry[1]));
  }

  void addRange(const std::array<PdfValue, 3>& entry) {
    if (!codeOf(entry[0]) || !codeOf(entry[1])) return;
    const uint32_t first = codeValue(*codeOf(entry[0]));
    const uint32_t last = codeValue(*codeOf(entry[1]));
    const PdfArray* texts = entry[2].array();
    if (!texts) return map_.define(first, last, targetOf(entry[2]));
    for (uint32_t i = 0; i < texts->size() && first + i <= last; ++i)
      map_.define(first + i, first + i, targetOf((*texts)[i]));
  }

  PdfParser parser_;
  CCMapCustom& map_;
};

CCMapCustom CCMapCustom::ParseCMap(ByteSpan program) {
  CCMapCustom map;
  Builder(program, map).run();
  return map;
}

void CCMapCustom::splitAt(uint32_t code) {
  const auto next = ranges_.upper_bound(code);
  if (next == ranges_.begin()) return;
  auto& [first, range] = *std::prev(next);
  if (first == code || range.last < code) return;
  ranges_.emplace_hint(next, code, range);
  range.last = code - 1;
}

void CCMapCustom::define(uint32_t first, uint32_t last, std::u16string text) {
  if (first > last || text.empty()) return;
  splitAt(first);
  if (last < UINT32_MAX) splitAt(last + 1);
  ranges_.erase(ranges_.lower_bound(first), ranges_.upper_bound(last));
  ranges_.emplace(first, Range{last, first, std::move(text)});
}

bool CCMapCustom::CodeSpace::holds(std::string_view code) const {
  if (code.size() < first.size()) return false;
  for (size_t i = 0; i < first.size(); ++i) {
    const auto byte = static_cast<uint8_t>(code[i]);
    if (byte < static_cast<uint8_t>(first[i]) || byte > static_cast<uint8_t>(last[i])) return false;
  }
  return true;
}

size_t CCMapCustom::codeLength(std::string_view codes) const {
  const auto found = std::ranges::find_if(codeSpaces_, [&](const CodeSpace& each) { return each.holds(codes); });
  if (found != codeSpaces_.end()) return found->first.size();
  return codeSpaces_.empty() ? 0 : codeSpaces_.front().first.size();
}

std::u16string CCMapCustom::find(uint32_t code) const {
  const auto next = ranges_.upper_bound(code);
  if (next == ranges_.begin() || std::prev(next)->second.last < code) return {};
  const Range& range = std::prev(next)->second;
  std::u16string text = range.text;
  text.back() = static_cast<char16_t>(text.back() + code - range.origin);
  return text;
}
