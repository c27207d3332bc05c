#include "apps/folionix/find/condition.h"

#include <algorithm>

#include "apps/folionix/find/texts.h"
#include "apps/folionix/find/value_text.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "operations/query/query_strings.h"

namespace finding {
namespace {

constexpr std::u16string_view kEscaped = u"\\\"'";
constexpr std::u16string_view kLineEnds = u"\r\n";
constexpr std::u16string_view kCellEnds = u"\t\r\n";
constexpr std::u16string_view kTokenEnds = u" ()";
constexpr int32_t kAndNumber = 17;
constexpr int32_t kOrNumber = 18;

bool isAmong(char16_t unit, std::u16string_view units) { return units.find(unit) != units.npos; }

/// No cell can hold a tab or a line break, so those become blanks.
CXString escaped(const CXString& text) {
  CXString result;
  for (const char16_t unit : text) {
    if (isAmong(unit, kEscaped)) result += u'\\';
    result += isAmong(unit, kCellEnds) ? u' ' : unit;
  }
  return result;
}

CXString token(const CXString& text) {
  const CXString plain = escaped(text);
  return plain.isEmpty() || plain.view().find_first_of(kTokenEnds) != kTokenEnds.npos ? quoted(text) : plain;
}

CXString joinText(Combination join) { return wordText(join == Combination::kAnd ? kWordAnd : kWordOr); }

CXString storedLine(const Condition& condition, bool first) {
  const CXString head = (first ? CXString() : joinText(condition.join)) + '\t' + condition.field->token + '\t' +
                        wordText(condition.comparison) + '\t';
  return condition.takesValue() ? head + escaped(condition.comparedText()) : head;
}

/// A short year needs its zeros, or else the day or the month would seem to stand first.
CXString typedText(const Condition& condition) {
  constexpr int32_t kYearDigits = 4;
  const CXString& text = condition.comparedText();
  const int32_t digits = text.indexOf(u'-');
  const bool hasShortYear =
      condition.field->interpretation == ValueInterpretation::kDateOnly && digits > 0 && digits < kYearDigits;
  return hasShortYear ? CXString("0000").substring(digits) + text : text;
}

CXString complexLine(const Condition& condition, bool first) {
  const auto keyword = std::ranges::find(kQueryKeywords, condition.comparison, &Keyword::word);
  CXString line = first ? CXString() : joinText(condition.join) + ' ';
  line += "(" + token(condition.field->token) + ' ';
  line += keyword == std::end(kQueryKeywords) ? token(wordText(condition.comparison)) : CXString(keyword->symbol);
  if (condition.takesValue()) line += " " + token(typedText(condition));
  return line + ')';
}

CXString takeUntil(std::u16string_view& rest, std::u16string_view ends) {
  const size_t length = std::min(rest.find_first_of(ends), rest.size());
  const CXString taken = rest.substr(0, length);
  rest.remove_prefix(std::min(length + 1, rest.size()));
  return taken;
}

std::optional<Combination> joinIn(const CXString& cell) {
  constexpr QueryWord kWords[] = {kWordAnd, kWordOr};
  const auto word = CParserLanguages(oiuGetModuleDefaultLanguage()).findWord(cell, kWords);
  if (word == kWordAnd || cell == "&&" || asInteger(cell) == kAndNumber) return Combination::kAnd;
  if (word == kWordOr || cell == "||" || asInteger(cell) == kOrNumber) return Combination::kOr;
  return std::nullopt;
}

/// A number stays as it was stored, where a typed one would be taken in the user's unit.
std::optional<CXString> valueIn(const SearchScope& scope, const Field& field, const CXString& cell) {
  if (field.type == BaseType::kString) return cell;
  return storedValue(scope, field, shownValue(scope, field, cell));
}

bool readLine(const SearchScope& scope, std::u16string_view line, bool first, Condition* condition) {
  const ErrorSilencer silence;
  const auto nextCell = [&line] { return takeUntil(line, u"\t"); };
  if (first && line.starts_with(u'\t')) nextCell();
  const auto join = first ? Combination::kOr : joinIn(nextCell());
  if (!join) return false;
  const Field* field = scope.findField(nextCell());
  if (field) *condition = newCondition(*field);
  condition->join = *join;
  if (!field || !quGetComparisonIDFromString(nextCell(), field->comparisons(), &condition->comparison)) return false;
  if (!condition->takesValue()) return true;
  const auto value = valueIn(scope, *field, unescaped(line));
  if (value) condition->value = *value;
  return value.has_value();
}

}  // namespace

QueryOperator Condition::op() const {
  QueryOperator result{};
  quGetComparisonFromID(comparison, &result);
  return result;
}

const CXString& Condition::comparedText() const {
  return category && (comparison == kWordIs || comparison == kWordIsNot) ? category->path : value;
}

Condition newCondition(const Field& field) {
  const ComparisonList offered = field.comparisons();
  constexpr QueryWord kUsual[] = {kWordContains, kWordIs};
  const auto usual = std::ranges::find_first_of(kUsual, offered);
  return {Combination::kOr, &field, usual == std::end(kUsual) ? offered.front() : *usual, initialValue(field)};
}

QueryForm formOf(const CXString& text) {
  const CXString lines = text.view().substr(0, text.view().find_last_not_of(kLineEnds) + 1);
  return quIsComplexQuery(lines) ? QueryForm::kComplex : QueryForm::kStored;
}

CXString quoted(const CXString& text) { return "\"" + escaped(text) + '"'; }

CXString unescaped(const CXString& text) {
  CXString result;
  for (uint32_t index = 0; index < text.length(); ++index) {
    if (text[index] == u'\\' && index + 1 < text.length() && isAmong(text[index + 1], kEscaped)) ++index;
    result += text[index];
  }
  return result;
}

CXString queryText(std::span<const Condition> conditions, QueryForm form) {
  CXString text;
  for (const Condition& condition : conditions) {
    const bool first = text.isEmpty();
    if (!first) text += u'\r';
    text += form == QueryForm::kStored ? storedLine(condition, first) : complexLine(condition, first);
  }
  return text;
}

bool readConditions(const SearchScope& scope, const CXString& text, std::vector<Condition>* conditions) {
  for (std::u16string_view rest = text.view(); !rest.empty();) {
    CXString line = takeUntil(rest, kLineEnds);
    if (line.isEmpty()) continue;
    Condition& condition = conditions->emplace_back(newCondition(*scope.defaultField()));
    if (readLine(scope, line, conditions->size() == 1, &condition)) continue;
    line.replaceAllSubstrings("\t", " ");
    return fail(FindError::kBadStoredLine, line.trimmed());
  }
  return true;
}

}  // namespace finding
