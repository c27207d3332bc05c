#include "engine/storage/index/spellings.h"

#include <bitset>
#include <unordered_map>

#include "engine/storage/index_interfaces.h"
#include "platform/gui/composed_text.h"

namespace {

struct Range {
  char16_t first;
  char16_t last;
};

/// What makes no difference behind a letter: accents and vowel points, joiners, marks of direction, and the choice
/// between a plain and a coloured sign.
constexpr Range kPassedOver[] = {{0x0300, 0x036F}, {0x0591, 0x05BD}, {0x05BF, 0x05BF}, {0x05C1, 0x05C2},
                                 {0x05C4, 0x05C5}, {0x064B, 0x0655}, {0x200C, 0x200F}, {0x202A, 0x202E},
                                 {0x2060, 0x2069}, {0xFE00, 0xFE0F}, {0xFEFF, 0xFEFF}};
/// The parts of Hangul and Kana, and the second ones of letters and vowels of India, Sri Lanka and Myanmar.
constexpr Range kParts[] = {{0x093C, 0x093C}, {0x09BE, 0x09BE}, {0x09D7, 0x09D7}, {0x0B3E, 0x0B3E}, {0x0B56, 0x0B57},
                            {0x0BBE, 0x0BBE}, {0x0BD7, 0x0BD7}, {0x0C56, 0x0C56}, {0x0CC2, 0x0CC2}, {0x0CD5, 0x0CD6},
                            {0x0D3E, 0x0D3E}, {0x0D57, 0x0D57}, {0x0DCA, 0x0DCA}, {0x0DCF, 0x0DCF}, {0x0DDF, 0x0DDF},
                            {0x102E, 0x102E}, {0x1100, 0x11FF}, {0x3099, 0x309A}};
/// Here lie characters that are never the result of composing, as some letters of India, which are written in two.
constexpr Range kWithUncomposed[] = {{0x0340, 0x0387}, {0x0958, 0x0FB9}, {0x1F71, 0x1FFD}, {0xFB1D, 0xFB4E}};

bool isPassedOver(char16_t unit) {
  return std::ranges::any_of(kPassedOver, [&](Range range) { return unit >= range.first && unit <= range.last; });
}

/// So many beginnings of spellings are followed. Only texts that are made for it have more.
constexpr size_t kMostBeginnings = 256;

/// Another way to write a part of the usual spelling. Both are folded.
struct Equal {
  std::u16string usual;
  std::u16string other;
};

/// Katakana of half width, whose voice marks are characters of their own.
void addHalfWidthKana(std::vector<Equal>& equals) {
  constexpr std::u16string_view kFullWidth =
      u"ヲァィゥェォャュョッーアイウエオカキクケコサシスセソ"
      u"タチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワン";
  constexpr char16_t kFirst = 0xFF66, kFirstMark = 0xFF9E;
  for (const char16_t mark : {0x3099, 0x309A, 0}) {
    for (size_t i = 0; i < kFullWidth.size(); ++i) {
      std::u16string usual(1, kFullWidth[i]);
      std::u16string other(1, static_cast<char16_t>(kFirst + i));
      if (mark != 0) {
        usual = gui::composedText(usual + mark);
        other += static_cast<char16_t>(kFirstMark + mark - 0x3099);
      }
      if (usual.size() == 1) equals.push_back({std::move(usual), std::move(other)});
    }
  }
}

std::vector<Equal> listEquals() {
  // The letters at the end are younger than the sort maps, which tell them even from their own capitals.
  std::vector<Equal> equals = {{u"'", u"\u2019"},     {u"'", u"\u02BC"},  {u"-", u"\u2010"},  {u"-", u"\u2011"},
                               {u"-", u"\u2013"},     {u"SS", u"\u00DF"}, {u"SS", u"\u1E9E"}, {u"S", u"\u0218"},
                               {u"S", u"\u0219"},     {u"T", u"\u021A"},  {u"T", u"\u021B"},  {u"\u0418", u"\u040D"},
                               {u"\u0418", u"\u045D"}};
  for (const Range range : kWithUncomposed) {
    for (char16_t unit = range.first; unit <= range.last; ++unit) {
      std::u16string usual = gui::composedText({&unit, 1});
      std::erase_if(usual, isPassedOver);
      if (!usual.empty() && usual != std::u16string_view(&unit, 1)) {
        equals.push_back({std::move(usual), std::u16string(1, unit)});
      }
    }
  }
  addHalfWidthKana(equals);
  return equals;
}

const std::vector<Equal>& equals() {
  static const auto& all = *new std::vector<Equal>(listEquals());
  return all;
}

/// By the first character of the usual spelling.
const std::unordered_multimap<char16_t, const Equal*>& equalsByStart() {
  static const auto& all = *new std::unordered_multimap<char16_t, const Equal*>([] {
    std::unordered_multimap<char16_t, const Equal*> byStart;
    for (const Equal& equal : equals()) byStart.emplace(equal.usual.front(), &equal);
    return byStart;
  }());
  return all;
}

/// The sort map tells these letters from A and O, but not when they are one character with an accent.
std::u16string composedAsInKeys(std::u16string_view text) {
  constexpr std::pair<char16_t, char16_t> kWithAccent[] = {
      {0x01FA, 0x00C5}, {0x01FB, 0x00E5}, {0x01FE, 0x00D8}, {0x01FF, 0x00F8}};
  std::u16string composed = gui::composedText(text);
  for (const auto& [accented, letter] : kWithAccent) {
    if (text.find(accented) == text.npos) std::ranges::replace(composed, accented, letter);
  }
  return composed;
}

std::u16string withUsualOnes(std::u16string_view text) {
  static const auto& byOther = *new std::unordered_map<std::u16string_view, const Equal*>([] {
    std::unordered_map<std::u16string_view, const Equal*> all;
    for (const Equal& equal : equals()) all.emplace(equal.other, &equal);
    return all;
  }());
  std::u16string result;
  while (!text.empty()) {
    auto entry = byOther.find(text.substr(0, 2));
    if (entry == byOther.end()) entry = byOther.find(text.substr(0, 1));
    const bool isUsual = entry == byOther.end();
    result += isUsual ? text.substr(0, 1) : entry->second->usual;
    text.remove_prefix(isUsual ? 1 : entry->first.size());
  }
  return result;
}

}  // namespace

bool SoughtText::mayVary(std::u16string_view text) {
  static const auto& units = *new std::bitset<0x10000>([] {
    std::bitset<0x10000> varying;
    const auto add = [&](Range range) {
      for (uint32_t unit = range.first; unit <= range.last; ++unit) varying.set(unit);
    };
    std::ranges::for_each(kPassedOver, add);
    std::ranges::for_each(kParts, add);
    for (const Equal& equal : equals()) varying.set(equal.other.front());
    return varying;
  }());
  return std::ranges::any_of(text, [&](char16_t unit) { return units[unit]; });
}

SoughtText::SoughtText(std::u16string_view text, Match match, const SortMap& map)
    : match_(match), map_(&map), usual_(foldText(composedAsInKeys(text), &map)) {
  std::erase_if(usual_, isPassedOver);
  if (usual_.empty()) usual_ = foldText(text, &map);
  if (mayVary(usual_)) usual_ = withUsualOnes(usual_);
  for (size_t at = 0; at < usual_.size(); ++at) {
    for (auto [entry, end] = equalsByStart().equal_range(usual_[at]); entry != end; ++entry) {
      const auto& [usual, other] = *entry->second;
      if (usual_.compare(at, usual.size(), usual) == 0) variants_.push_back({at, usual.size(), other});
    }
    const std::u16string parts = foldText(gui::partsOf(usual_[at]), &map);
    if (parts.size() > 1) variants_.push_back({at, 1, parts});
    if (parts.size() > 2) {
      const std::u16string_view rest = std::u16string_view(parts).substr(2);
      variants_.push_back({at, 1, foldText(gui::composedText(parts.substr(0, 2)), &map).append(rest)});
    }
  }
}

/// Where the sort map tells the two together from the letter, as the Swedish A with a ring, they are another letter.
bool SoughtText::isAccent(char16_t letter, char16_t mark) const {
  if (!isPassedOver(mark)) return false;
  const std::u16string both = composedAsInKeys(std::u16string{letter, mark});
  return both.size() > 1 || mayVary(both) || map_->weightOf(both.front()) == letter;
}

SoughtText::Spellings SoughtText::spellingsAmong(const Follower& follower) const {
  /// Texts begin with it, and it spells the first `end` characters.
  struct Beginning {
    std::u16string text;
    size_t end;
  };
  Spellings found;
  std::vector<Beginning> beginnings = {{}};
  while (!beginnings.empty()) {
    std::vector<Beginning> longer;
    const auto add = [&](std::u16string text, size_t end, bool isSure = false) {
      if (isSure || follower(text, kEnd)) longer.push_back({std::move(text), end});
    };
    // Mostly there is only the usual spelling. Whether it is there shows in the end.
    const bool isAlone = beginnings.size() == 1;
    for (auto& [text, end] : beginnings) {
      const bool isDone = end == usual_.size();
      const bool isCut = text.size() >= IStringIndex::kKeyLength || beginnings.size() > kMostBeginnings;
      if (isCut || (isDone && match_ != Match::kWhole)) {
        found.areCut = found.areCut || isCut;
        found.texts.push_back(text.substr(0, IStringIndex::kKeyLength));
        continue;
      }
      if (end > 0 || match_ != Match::kPart) {
        for (const char16_t mark : accentsBehind(text, follower)) add(text + mark, end);
      }
      if (isDone) {
        if (follower(text, kEnd) == kEnd) found.texts.push_back(text);
        continue;
      }
      add(text + usual_[end], end + 1, isAlone);
      for (const Variant& variant : variantsAt(end)) add(text + variant.text, end + variant.length);
    }
    beginnings = std::move(longer);
  }
  std::ranges::sort(found.texts);
  found.texts.erase(std::ranges::unique(found.texts).begin(), found.texts.end());
  return found;
}

std::u16string SoughtText::accentsBehind(std::u16string_view start, const Follower& follower) const {
  std::u16string accents;
  int32_t lowest = 0;
  for (const Range& range : kPassedOver) {
    lowest = std::max<int32_t>(lowest, range.first);
    while (lowest <= range.last) {
      const auto unit = follower(start, lowest);
      if (!unit) return accents;
      lowest = *unit;
      if (lowest > range.last) break;
      const auto mark = static_cast<char16_t>(lowest++);
      if (isAccent(start.empty() ? 0 : start.back(), mark)) accents += mark;
    }
  }
  return accents;
}

std::optional<size_t> SoughtText::endIn(std::u16string_view folded, size_t start) const {
  size_t end = start;
  for (size_t at = 0; at < usual_.size();) {
    const std::u16string_view rest = folded.substr(end);
    if (rest.starts_with(usual_[at])) {
      ++end;
      ++at;
      continue;
    }
    const auto variants = variantsAt(at);
    const auto variant = std::ranges::find_if(variants, [&](const Variant& one) { return rest.starts_with(one.text); });
    if (variant != variants.end()) {
      end += variant->text.size();
      at += variant->length;
    } else if ((at > 0 || start == 0) && !rest.empty() && isAccent(end > 0 ? folded[end - 1] : 0, rest.front())) {
      ++end;
    } else {
      return std::nullopt;
    }
  }
  return end;
}

bool SoughtText::isIn(std::u16string_view folded) const {
  if (!mayVary(folded)) return folded.find(usual_) != folded.npos;
  for (size_t start = 0; start < folded.size(); ++start) {
    if (endIn(folded, start)) return true;
  }
  return false;
}

bool SoughtText::isAllOf(std::u16string_view folded) const {
  if (!mayVary(folded)) return folded == usual_;
  auto end = endIn(folded, 0);
  while (end && *end > 0 && *end < folded.size() && isAccent(folded[*end - 1], folded[*end])) ++*end;
  return end == folded.size();
}
