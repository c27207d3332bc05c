/*
 * Reads freely written dates, with or without names of months and a time of day, into plain
 * numbers. readWrittenDate cuts the text into tokens, looks for a named month and has assemble
 * explain the rest: two numbers beside a named month, or else three. assemble takes out the time
 * of day, checks the words and marks that remain, and only then decides which number is which. A
 * single unexplained token makes the reading fail. Whether the numbers form a real date is left to
 * the caller.
 */
#include "base/time/written_date.h"

#include <algorithm>
#include <set>

#include "base/text/case_folding.h"

namespace {

struct Token {
  enum Kind { kNumber, kWord, kMark } kind;
  std::u16string text;
  bool followsBlank = false;

  bool isMark(char16_t mark) const { return kind == kMark && text[0] == mark; }
  // For numbers only. tokensOf allows nine digits, and 999999999 still fits.
  int32_t number() const {
    int32_t value = 0;
    for (const char16_t digit : text) value = value * 10 + (digit - u'0');
    return value;
  }
};
using Tokens = std::vector<Token>;

// Must be asked before kindOf, which would take the blanks from 0x80 on for words.
bool isBlank(char16_t c) { return c <= u' ' || c == u'\u00A0' || c == u'\u2009' || c == u'\u202F' || c == u'\u3000'; }

// Expects upper case, as a small ASCII letter would count as a mark. Everything from 0x80 on is a
// word, which keeps accented and East Asian names whole.
Token::Kind kindOf(char16_t c) {
  if (c >= u'0' && c <= u'9') return Token::kNumber;
  return (c >= u'A' && c <= u'Z') || c >= 0x80 ? Token::kWord : Token::kMark;
}

/// Numbers, words in upper case, and single marks. Nothing for a number that no date has.
std::optional<Tokens> tokensOf(std::u16string_view text) {
  constexpr size_t kLongestNumber = 9;
  Tokens tokens;
  bool followsBlank = false;
  for (const char16_t unit : text::upper(text)) {
    if (isBlank(unit)) {
      followsBlank = true;
      continue;
    }
    const auto kind = kindOf(unit);
    // A change of kind starts a token even without a blank, so 7th gives 7 and TH. Marks never
    // join, so two dots are two tokens.
    if (tokens.empty() || followsBlank || kind == Token::kMark || kind != tokens.back().kind) {
      tokens.push_back({kind, {}, followsBlank});
    }
    tokens.back().text += unit;
    if (kind == Token::kNumber && tokens.back().text.size() > kLongestNumber) return std::nullopt;
    followsBlank = false;
  }
  return tokens;
}

// An index past the end is simply no match, so callers can look ahead freely.
bool isKind(const Tokens& tokens, size_t at, Token::Kind kind) { return at < tokens.size() && tokens[at].kind == kind; }
bool isMark(const Tokens& tokens, size_t at, char16_t mark) { return at < tokens.size() && tokens[at].isMark(mark); }

/// Behind the time of day, "Z", "+0100" or "+01:00".
size_t endOfZone(const Tokens& tokens, size_t at) {
  if (isKind(tokens, at, Token::kWord) &&
      (tokens[at].text == u"Z" || tokens[at].text == u"UTC" || tokens[at].text == u"GMT"))
    return at + 1;
  // The zone is stepped over, not applied: the clock stays as written. An unchanged index means
  // that there is none.
  if ((!isMark(tokens, at, u'+') && !isMark(tokens, at, u'-')) || !isKind(tokens, at + 1, Token::kNumber)) return at;
  const size_t digits = tokens[at + 1].text.size();
  if (digits == 2 && isMark(tokens, at + 2, u':') && isKind(tokens, at + 3, Token::kNumber)) return at + 4;
  return digits == 2 || digits == 4 ? at + 2 : at;
}

/// Where the time of day begins: before a colon, or else behind a whole date.
std::optional<size_t> findClock(const Tokens& tokens, size_t numbersOfDate) {
  const auto colon = std::ranges::find_if(tokens, [](const Token& token) { return token.isMark(u':'); });
  // The token before the colon may be a word; takeClock checks that.
  if (colon != tokens.end()) return colon == tokens.begin() ? std::nullopt : std::optional(colon - tokens.begin() - 1);
  for (size_t at = 0; at < tokens.size(); ++at) {
    // Only numbers use up the count. In 5 Dec 2006 14.30, with a count of two, 5 and 2006 are
    // passed over and 14, at index 3, is tested.
    if (tokens[at].kind != Token::kNumber || numbersOfDate-- > 0) continue;
    const bool hasMinutes = isMark(tokens, at + 1, u'.') && isKind(tokens, at + 2, Token::kNumber);
    const bool hasHalf = isKind(tokens, at + 1, Token::kWord);
    return tokens[at].followsBlank && (hasMinutes || hasHalf) ? std::optional(at) : std::nullopt;
  }
  return std::nullopt;
}

/// Takes the time of day out of the text.
std::vector<int32_t> takeClock(Tokens& tokens, size_t numbersOfDate) {
  const auto start = findClock(tokens, numbersOfDate);
  if (!start || tokens[*start].kind != Token::kNumber) return {};
  std::vector<int32_t> clock{tokens[*start].number()};
  size_t end = *start + 1;
  const char16_t separator = isMark(tokens, end, u'.') ? u'.' : u':';
  while (clock.size() < 3 && isMark(tokens, end, separator) && isKind(tokens, end + 1, Token::kNumber)) {
    clock.push_back(tokens[end + 1].number());
    end += 2;
  }
  if (clock.size() == 3) {
    // A fraction is dropped, so 14:30:00.250 keeps 14, 30 and 0. After a blank, the number belongs
    // to the date, as in 14:30:00. 7 Dec 2006.
    const bool hasFraction = isMark(tokens, end, u'.') && isKind(tokens, end + 1, Token::kNumber);
    if (hasFraction && !tokens[end + 1].followsBlank) end += 2;
  }
  const bool hasHalf = isKind(tokens, end, Token::kWord) && applyHalfOfDay(tokens[end].text, clock);
  if (hasHalf) ++end;
  // A lone number is an hour only with AM or PM. The tokens are still whole here, so a stray
  // number or colon remains and makes assemble fail.
  if (clock.size() < 2 && !hasHalf) return {};
  end = endOfZone(tokens, end);
  // In "14:30, 7 Dec 2006" the comma would end up in front, where areMarksUsual refuses it.
  if (*start == 0 && isMark(tokens, end, u',')) ++end;
  tokens.erase(tokens.begin() + static_cast<ptrdiff_t>(*start), tokens.begin() + static_cast<ptrdiff_t>(end));
  return clock;
}

const DateConventions& english() {
  static const DateConventions result = [] {
    DateConventions names;
    names.addNames({"January",   "February", "March",    "April",    "May", "June", "July", "August",
                    "September", "October",  "November", "December", "Jan", "Feb",  "Mar",  "Apr",
                    "May",       "Jun",      "Jul",      "Aug",      "Sep", "Oct",  "Nov",  "Dec"},
                   {"Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday", "Mon", "Tue", "Wed",
                    "Thu", "Fri", "Sat", "Sun"});
    return names;
  }();
  return result;
}

/// Nothing for a word that no date has.
std::optional<DateWord> meaningOf(const std::u16string& word, const DateConventions& style) {
  // Around names and numbers, such as "5th of", "5 de", "2024 m." and "um 14:30 Uhr", or the year, month and day of
  // East Asia.
  static const std::set<std::u16string> kFillers = {
      u"ST",  u"ND", u"RD", u"TH", u"ER", u"THE",    u"OF",     u"AT",     u"DE",     u"DEL",    u"DEN",   u"UM",
      u"UHR", u"KL", u"T",  u"M",  u"D",  u"\u5E74", u"\u6708", u"\u65E5", u"\uB144", u"\uC6D4", u"\uC77C"};
  // The user's words come first: where MAR is a month and a weekday, the English entry, a month
  // only, must not hide that.
  for (const DateConventions* each : {&style, &english()}) {
    if (const auto found = each->words.find(word); found != each->words.end()) return found->second;
  }
  // An empty DateWord lets the word pass without a meaning, while nullopt makes assemble refuse
  // the text.
  return kFillers.contains(word) ? std::optional(DateWord()) : std::nullopt;
}

/// Marks stand between the parts of a date, and a dot or a comma behind one.
bool areMarksUsual(const Tokens& tokens) {
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (tokens[i].kind != Token::kMark) continue;
    const bool closes = tokens[i].isMark(u'.') || tokens[i].isMark(u',');
    const bool divides = tokens[i].isMark(u'/') || tokens[i].isMark(u'-');
    if ((!closes && !divides) || i == 0 || (i + 1 == tokens.size() && divides)) return false;
    // Two marks in a row pass only as a dot and a comma, as in "7 Dec., 2006".
    if (tokens[i - 1].kind == Token::kMark && !(tokens[i - 1].isMark(u'.') && tokens[i].isMark(u','))) return false;
  }
  return true;
}

bool hasShortYear(const Token& token) { return token.text.size() <= 2; }
// No day is above 31, so 99 must be a year, while 07 remains open.
bool isYear(const Token& token) { return !hasShortYear(token) || token.number() > 31; }

DateOrder orderOf(const Token& first, const Token& last, bool hasDots, const DateConventions& style) {
  if (isYear(first)) return DateOrder::kYearMonthDay;
  // Dots mean day first unless the user writes them too. For a user of year.month.day, 06.12.07
  // begins with the year, but 7.12.2006 ends in a clear one and is read day first.
  const bool isUsersForm = style.dateSeparator == '.' && (style.order != DateOrder::kYearMonthDay || !isYear(last));
  return hasDots && !isUsersForm ? DateOrder::kDayMonthYear : style.order;
}

// Works on its own copy of the tokens, because takeClock removes some and readWrittenDate may need
// them all for a second try.
std::optional<WrittenDate> assemble(Tokens tokens, std::optional<int32_t> month, const DateConventions& style) {
  const size_t count = month ? 2 : 3;
  WrittenDate date{.clock = takeClock(tokens, count)};
  std::vector<size_t> numbers;
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (tokens[i].kind == Token::kWord && !meaningOf(tokens[i].text, style)) return std::nullopt;
    if (tokens[i].kind == Token::kNumber) numbers.push_back(i);
  }
  if (numbers.size() != count || !areMarksUsual(tokens)) return std::nullopt;

  const Token& first = tokens[numbers.front()];
  const Token& last = tokens[numbers.back()];
  // Beside a named month, only the place of the year matters: Dec 7 2006 and 7 Dec 2006 both leave
  // 7 and 2006.
  const DateOrder order = month ? (isYear(first) ? DateOrder::kYearMonthDay : DateOrder::kDayMonthYear)
                                : orderOf(first, last, isMark(tokens, numbers.front() + 1, u'.'), style);
  const bool yearIsFirst = order == DateOrder::kYearMonthDay;
  const Token& year = yearIsFirst ? first : last;
  date.year = year.number();
  date.hasShortYear = hasShortYear(year);
  if (month) {
    date.month = *month;
    date.day = (yearIsFirst ? last : first).number();
  } else {
    // Only a month in front puts the day in the middle. Ranges aren't checked, so 2006-13-40 comes
    // out with month 13.
    const int32_t middle = tokens[numbers[1]].number();
    const bool monthIsFirst = order == DateOrder::kMonthDayYear;
    date.month = monthIsFirst ? first.number() : middle;
    date.day = monthIsFirst ? middle : (yearIsFirst ? last : first).number();
  }
  return date;
}

}  // namespace

bool applyHalfOfDay(std::u16string_view mark, std::vector<int32_t>& clock) {
  const bool isAfternoon = mark == u"PM";
  if (!isAfternoon && mark != u"AM") return false;
  // 12 AM becomes 0, 12 PM stays 12 and 2 PM becomes 14. An hour above 12 is kept, so 14:30 PM is
  // still 14:30.
  if (!clock.empty() && clock[0] <= 12) clock[0] = clock[0] % 12 + (isAfternoon ? 12 : 0);
  return true;
}

std::optional<WrittenDate> readWrittenDate(std::u16string_view text, const DateConventions& style) {
  const auto tokens = tokensOf(text);
  if (!tokens) return std::nullopt;
  std::set<int32_t> months;
  std::set<int32_t> possibleMonths;  // By a word that is a weekday as well, as "mar" is in Spanish.
  for (const Token& token : *tokens) {
    const auto meaning = token.kind == Token::kWord ? meaningOf(token.text, style) : std::nullopt;
    if (meaning && meaning->month) (meaning->isWeekday ? possibleMonths : months).insert(meaning->month);
  }
  // A certain month outranks a possible one: in the Spanish "mar 5 dic 2006", dic is the month and
  // mar the weekday. Two different months of equal rank are refused.
  const auto& named = months.empty() ? possibleMonths : months;
  if (named.size() > 1) return std::nullopt;
  const auto date = named.empty() ? std::nullopt : assemble(*tokens, *named.begin(), style);
  // A possible month gets a second chance as a weekday: "mar 5/12/2006" has three numbers, one too
  // many beside a month, and is then read without one.
  return date || !months.empty() ? date : assemble(*tokens, std::nullopt, style);
}
