// The comparisons that a field offers. Each is known by the number of its word in the string list.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/engine/master_table.h"
#include "interfaces/values/query.h"

enum QueryWord : int32_t {
  kWordCategories = 26,
  kWordAnd = 30,
  kWordOr = 31,
  kWordContains = 1100,
  kWordBeginsWith = 1101,
  kWordIs = 1102,
  kWordIsNot = 1103,
  kWordDoesNotContain = 1104,
  kWordLess = 1105,
  kWordAtMost = 1106,
  kWordAtLeast = 1107,
  kWordGreater = 1108,
  kWordBefore = 1109,
  kWordAfter = 1110,
  kWordSimilar = 1111,
  kWordNotSimilar = 1112,
  kWordHasNoValue = 1113,
  kWordHasValue = 1114,
  kWordTrue = 1115,
  kWordFalse = 1116,
};

using ComparisonList = std::span<const QueryWord>;

inline constexpr QueryWord kAllComparisons[] = {
    kWordContains, kWordBeginsWith, kWordIs,         kWordIsNot,      kWordDoesNotContain,
    kWordLess,     kWordAtMost,     kWordAtLeast,    kWordGreater,    kWordBefore,
    kWordAfter,    kWordSimilar,    kWordNotSimilar, kWordHasNoValue, kWordHasValue,
};

inline constexpr GUID kRecordIDField = "C02ADB31-5C2C-4014-B86A-A53CF83F7E6C"_guid;

/// False when the field cannot be searched. `valueKind` is the field's value interpretation.
bool quGetComparisonIDList(const GUID& field, BaseType type, int32_t valueKind, int32_t indexKind,
                           ComparisonList* list);
bool quGetComparisonIDString(QueryWord comparison, uint8_t language, CXString* text);
/// Takes a symbol, a number or a word of any installed language.
bool quGetComparisonIDFromString(const CXString& text, ComparisonList list, QueryWord* comparison);
bool quGetComparisonFromID(QueryWord comparison, QueryOperator* op);

/// The languages in which words are tried: the wanted one, then the other installed ones.
class CParserLanguages {
 public:
  explicit CParserLanguages(uint8_t wanted);

  /// Followed by 0, which stands for the neutral names of fields and entries.
  std::span<const uint8_t> withNeutral() const { return languages_; }

  /// The first of the words that the token spells, without regard to case.
  std::optional<QueryWord> findWord(const CXString& token, std::span<const QueryWord> words) const;

  /// Reports a token that names none of the list.
  std::optional<QueryWord> findComparison(const CXString& token, ComparisonList list) const;

 private:
  std::vector<uint8_t> languages_;
};

/// Nothing unless the whole token is a decimal integer.
std::optional<int32_t> asInteger(const CXString& token);
