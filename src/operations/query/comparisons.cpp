/*
 * Decides which comparisons a field offers, reads one of them from a token and gives its engine
 * operator. A caller takes a list from quGetComparisonIDList, passes it with the token to
 * findComparison, and looks up the operator of the word it gets with quGetComparisonFromID. The
 * lists are views of constant arrays, so they stay valid after the call. CParserLanguages fixes
 * the order of the languages when it is built, and findWord follows it.
 */
#include "operations/query/comparisons.h"

#include <algorithm>

#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/text/number_text.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "operations/operations_error.h"

namespace {

/// A word's number in a query is its distance from the first one.
struct Comparison {
  QueryWord word;
  std::u16string_view symbol;
  QueryOperator op;
};

using enum QueryOperator;

// Two words may share a symbol and an operator, as kWordLess and kWordBefore do with "<". The list
// that the field offers decides which of them the symbol gives.
constexpr Comparison kComparisons[] = {
    {kWordContains, u"?", kContains},
    {kWordBeginsWith, u"^", kBeginsWith},
    {kWordIs, u"==", kEqual},
    {kWordIsNot, u"!=", kNotEqual},
    {kWordDoesNotContain, u"!?", kDoesNotContain},
    {kWordLess, u"<", kLess},
    {kWordAtMost, u"<=", kLessOrEqual},
    {kWordAtLeast, u">=", kGreaterOrEqual},
    {kWordGreater, u">", kGreater},
    {kWordBefore, u"<", kLess},
    {kWordAfter, u">", kGreater},
    {kWordSimilar, u"~", kSimilar},
    {kWordNotSimilar, u"!~", kNotSimilar},
    {kWordHasNoValue, u"!*", kHasNoValue},
    {kWordHasValue, u"*", kHasValue},
};

constexpr QueryWord kWholeText[] = {kWordBeginsWith, kWordIs, kWordIsNot, kWordHasValue, kWordHasNoValue};
constexpr QueryWord kParts[] = {kWordContains, kWordDoesNotContain, kWordHasValue, kWordHasNoValue};
constexpr QueryWord kAnyText[] = {kWordBeginsWith,     kWordIs,       kWordIsNot,     kWordContains,
                                  kWordDoesNotContain, kWordHasValue, kWordHasNoValue};
constexpr QueryWord kEquality[] = {kWordIs, kWordIsNot, kWordHasValue, kWordHasNoValue};
constexpr QueryWord kNumbers[] = {kWordLess,    kWordAtMost,  kWordIs,       kWordIsNot,
                                  kWordAtLeast, kWordGreater, kWordHasValue, kWordHasNoValue};
constexpr QueryWord kDates[] = {kWordBefore,  kWordAtMost, kWordIs,       kWordIsNot,
                                kWordAtLeast, kWordAfter,  kWordHasValue, kWordHasNoValue};
constexpr QueryWord kCategoryList[] = {kWordIs,       kWordIsNot,     kWordContains, kWordDoesNotContain,
                                       kWordHasValue, kWordHasNoValue};
constexpr QueryWord kSimilarity[] = {kWordSimilar, kWordNotSimilar};

ComparisonList listByType(BaseType type, int32_t indexKind) {
  using namespace index_bits;
  // An index kind of 0, or one above the sum of the three bits, leaves the list empty, which means
  // that the field cannot be searched.
  if (indexKind <= 0 || indexKind > (kWholeValue | kSuffixes | kWords)) return {};
  if (type == BaseType::kString) {
    if (indexKind == kWholeValue) return kWholeText;
    // One side is cast because the arrays differ in length and have no common type. Two or three
    // bits together get kAnyText.
    return indexKind == kSuffixes || indexKind == kWords ? ComparisonList(kParts) : kAnyText;
  }
  if (type == BaseType::kStringList && indexKind == kSuffixes) return kParts;
  if (indexKind != kWholeValue) return {};
  switch (type) {
    case BaseType::kBool:
    case BaseType::kStringList:
      return kEquality;
    case BaseType::kInteger:
    case BaseType::kReal:
    case BaseType::kInt64:
      return kNumbers;
    case BaseType::kDate:
      return kDates;
    default:
      return {};
  }
}

// Fields known by their ID come before the type, so that kCategories and kRecordIDField get a list
// even with an index kind that listByType turns down.
ComparisonList chooseList(const GUID& field, BaseType type, int32_t valueKind, int32_t indexKind) {
  using namespace record_field_uid;
  if (field == kCategories) return kCategoryList;
  if (field == kThumbnail || indexKind == index_bits::kCustomIndexer) return kSimilarity;
  if (field == kRecordIDField) return kNumbers;
  if (field == kRelatedSubAssets || field == kRelatedMasterAssets) return kParts;
  if (type == BaseType::kStringList && valueKind == static_cast<int32_t>(ValueInterpretation::kRating)) return kDates;
  return listByType(type, indexKind);
}

}  // namespace

// The list is written in either case. A caller that ignores the result then holds an empty one, in
// which findComparison finds nothing and reports the token.
bool quGetComparisonIDList(const GUID& field, BaseType type, int32_t valueKind, int32_t indexKind,
                           ComparisonList* list) {
  *list = chooseList(field, type, valueKind, indexKind);
  return !list->empty();
}

bool quGetComparisonIDString(QueryWord comparison, uint8_t language, CXString* text) {
  *text = CXString::fromRsrc(GetModuleRsrcFile(), comparison, language);
  return true;
}

bool quGetComparisonIDFromString(const CXString& text, ComparisonList list, QueryWord* comparison) {
  const auto found = CParserLanguages(oiuGetModuleDefaultLanguage()).findComparison(text, list);
  if (found) *comparison = *found;
  return found.has_value();
}

bool quGetComparisonFromID(QueryWord comparison, QueryOperator* op) {
  const auto row = std::ranges::find(kComparisons, comparison, &Comparison::word);
  if (row != std::end(kComparisons)) *op = row->op;
  return row != std::end(kComparisons);
}

// 0 is kept for the neutral end, so a wanted 0 becomes 1. With 1, 2 and 3 installed in this order
// and 2 wanted, the languages are 2, 1, 3, 0.
CParserLanguages::CParserLanguages(uint8_t wanted) : languages_{std::max<uint8_t>(wanted, 1)} {
  for (int32_t i = 0; i < uiuGetLanguageCount(); ++i) {
    if (const uint8_t language = uiuGetIndLanguage(i); language && language != languages_[0])
      languages_.push_back(language);
  }
  languages_.push_back(0);
}

// The languages are the outer loop, so that a match in the wanted language wins over one in
// another language, wherever the words stand in the list.
std::optional<QueryWord> CParserLanguages::findWord(const CXString& token, std::span<const QueryWord> words) const {
  for (const uint8_t language : withNeutral().first(languages_.size() - 1)) {
    for (const QueryWord word : words) {
      if (token.equals(CXString::fromRsrc(GetModuleRsrcFile(), word, language), kCompareIgnoreCase)) return word;
    }
  }
  return std::nullopt;
}

std::optional<QueryWord> CParserLanguages::findComparison(const CXString& token, ComparisonList list) const {
  for (const QueryWord word : list) {
    const auto row = std::ranges::find(kComparisons, word, &Comparison::word);
    // Numbers count from kWordContains: "2" is kWordIs, as 1102 - 1100 = 2. A token that is no
    // integer gives an empty optional, which equals no number.
    if (row != std::end(kComparisons) && (token.view() == row->symbol || asInteger(token) == word - kWordContains))
      return word;
  }
  const auto word = findWord(token, list);
  if (!word) fail(DataError::kBadComparison, token);
  return word;
}

std::optional<int32_t> asInteger(const CXString& token) {
  // One minus sign may lead: "-5" passes, while "+5", "12a" and a lone "-" give nothing.
  const std::u16string_view digits = token.view().substr(token.view().starts_with(u'-') ? 1 : 0);
  if (digits.empty() || digits.find_first_not_of(u"0123456789") != digits.npos) return std::nullopt;
  return text::parseInteger(token.toUtf8());
}
