// One condition of a find as a plain value, with the two text forms of a list of them.
#pragma once

#include <span>

#include "apps/folionix/find/search_scope.h"

namespace finding {

/// A category that the user has pointed at, so that no namesake is taken for it in its own catalog.
struct ChosenCategory {
  CInterfacePtr<ICatalog> catalog;
  int32_t id = 0;
  CXString path;
};

struct Condition {
  QueryOperator op() const;
  bool takesValue() const { return op() != QueryOperator::kHasValue && op() != QueryOperator::kHasNoValue; }
  /// The path of a chosen category where that is what counts, else the value.
  const CXString& comparedText() const;

  /// The first of a list has "or".
  Combination join = Combination::kOr;
  /// One of a scope's fields.
  const Field* field = nullptr;
  QueryWord comparison = kWordContains;
  /// In its stored text: see value_text.h.
  CXString value{};
  std::optional<ChosenCategory> category{};
};

/// With the field's initial value, and "contains" where the field offers it.
Condition newCondition(const Field& field);

enum class QueryForm {
  kStored,   ///< A line of tab-separated cells for each condition.
  kComplex,  ///< The query language.
};

CXString queryText(std::span<const Condition> conditions, QueryForm form);
/// Appends the conditions of a stored text. A line that is not understood is reported and ends the reading; it is
/// appended as far as it was read.
bool readConditions(const SearchScope& scope, const CXString& text, std::vector<Condition>* conditions);
/// Line ends at the end of a text say nothing about its form.
QueryForm formOf(const CXString& text);
/// Takes back the backslashes that the stored form puts before quotes and backslashes.
CXString unescaped(const CXString& text);
CXString quoted(const CXString& text);

struct Keyword {
  const char16_t* symbol;
  QueryWord word;
};

inline constexpr Keyword kQueryKeywords[] = {
    {u"&&", kWordAnd},       {u"||", kWordOr},     {u"*", kWordHasValue},    {u"!*", kWordHasNoValue},
    {u"==", kWordIs},        {u"!=", kWordIsNot},  {u"?", kWordContains},    {u"!?", kWordDoesNotContain},
    {u"^", kWordBeginsWith}, {u"<", kWordLess},    {u"<=", kWordAtMost},     {u">=", kWordAtLeast},
    {u">", kWordGreater},    {u"~", kWordSimilar}, {u"!~", kWordNotSimilar},
};

}  // namespace finding
