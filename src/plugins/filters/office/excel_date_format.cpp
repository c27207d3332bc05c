/*
 * Turns a spreadsheet's serial number into text for a date or time, guided by one section of a
 * number format. The section is stripped to its codes, cut into tokens and put into a fixed order,
 * times before dates and larger units first. The number is split into calendar and clock fields,
 * from which each token takes its text. So "d/m/yyyy h:mm" with 38047.75 gives "18:00 2004-03-01".
 * The format's own separators only divide tokens and are not shown.
 */
#include "plugins/filters/office/excel_date_format.h"

#include <algorithm>
#include <cmath>

#include "base/text/cxstring.h"
#include "plugins/filters/office/excel_format_text.h"
#include "plugins/sdk/module/plug_in.h"

namespace {

using namespace excel_format;

// Numbers in the plug-in's string list, for January and Monday.
constexpr int32_t kShortMonths = 414;
constexpr int32_t kMonths = 426;
constexpr int32_t kWeekdays = 438;
constexpr int32_t kShortWeekdays = 445;

// 31 December 9999, counted from 1900.
constexpr double kLastSerial = 2958465;
// The serial number that 1 January 1904, day 0 of the other system, has when counting from 1900.
constexpr int32_t kDaysTo1904 = 1462;

struct Moment {
  int32_t year = 0;
  int32_t month = 0;
  int32_t day = 0;
  int32_t weekday = 0;  ///< 0 is Monday.
  int64_t hours = 0;
  int64_t minutes = 0;
  int64_t seconds = 0;
  int64_t milliseconds = 0;
};

void ExcelSerialToDate(int32_t serial, Moment& moment) {
  // The first spreadsheets took 1900 for a leap year, and every other one has kept to it.
  constexpr int32_t kLeapDay = 60;
  if (serial == kLeapDay) {
    moment.year = 1900;
    moment.month = 2;
    moment.day = 29;
    return;
  }
  // Shifts the serial to a day count that suits the whole-number calendar arithmetic below. Days
  // before the invented 29 February need one more, so that 59 is 28 February and 61 is 1 March.
  int32_t l = serial + (serial < kLeapDay) + 2483588;
  // 146097 days make 400 years, so this counts centuries, with the leap days of the Gregorian
  // calendar included. For serial 61, l is 2483649 and the century 68, which leads to 1900.
  const int32_t century = 4 * l / 146097;
  l -= (146097 * century + 3) / 4;
  const int32_t i = 4000 * (l + 1) / 1461001;
  l -= 1461 * i / 4 - 31;
  const int32_t j = 80 * l / 2447;
  moment.day = l - 2447 * j / 80;
  // Months are counted from March, so that the leap day ends a year. Here j is 1 for March and 11
  // for January; from 11 on, the month starts over and the year goes up by one.
  l = j / 11;
  moment.month = j + 2 - 12 * l;
  moment.year = 100 * (century - 49) + i + l;
}

void ExcelFractionToTime(double fraction, Moment& moment) {
  // Rounds to tenths of a second, which hides the noise of binary fractions: 432 ms becomes 400.
  const int64_t milliseconds = static_cast<int64_t>((fraction * 86'400'000 + 50) / 100) * 100;
  moment.hours = milliseconds / 3'600'000;
  moment.minutes = milliseconds % 3'600'000 / 60'000;
  moment.seconds = milliseconds % 60'000 / 1000;
  moment.milliseconds = milliseconds % 1000;
}

Moment momentOf(ExcelDates dates, double value) {
  // The caller has checked the range, so the value fits and cutting off the fraction gives the
  // day.
  const auto serial = static_cast<int32_t>(value);
  const bool from1904 = dates == ExcelDates::kFrom1904;
  Moment moment;
  ExcelSerialToDate(serial + (from1904 ? kDaysTo1904 : 0), moment);
  ExcelFractionToTime(value - serial, moment);
  // Uses the serial before the shift to 1904, hence two offsets. Serial 61 from 1900 gives 66 % 7
  // = 3, a Thursday; day 0 from 1904 gives 4, a Friday.
  moment.weekday = (serial + (from1904 ? 4 : 5)) % 7;
  return moment;
}

/// Whether what stands in brackets counts the hours, minutes or seconds that have gone by.
bool isElapsed(std::u16string_view bracketed) { return bracketed.size() > 1 && isOneOf(bracketed[1], u"hms"); }

// Leaves the codes in small letters. Brackets go unless they count elapsed time, so "[$-409]d mmm"
// becomes "d mmm" while "[h]:mm" stays.
std::u16string codesOf(std::u16string_view section) {
  std::u16string codes(section.size(), u'\0');
  std::ranges::transform(section, codes.begin(), toSmall);
  for (size_t start = 0; (start = codes.find(u'[', start)) != codes.npos;) {
    // Without a closing bracket, npos is cut down to the last character, and the rest of the text
    // counts as bracketed. The quotes below work alike.
    const size_t end = std::min(codes.find(u']', start), codes.size() - 1) + 1;
    if (isElapsed(std::u16string_view(codes).substr(start, end - start))) {
      start = end;
    } else {
      codes.erase(start, end - start);
    }
  }
  for (size_t start = 0; (start = codes.find(u'"', start)) != codes.npos;) {
    codes.erase(start, std::min(codes.find(u'"', start + 1), codes.size() - 1) + 1 - start);
  }
  // A blank as wide as the next character, or that character over and over.
  for (size_t start = 0; (start = codes.find_first_of(u"_*", start)) != codes.npos;) codes.erase(start, 2);
  // Only the backslash goes; the character it protects stays, so a "\-" still divides two tokens.
  std::erase(codes, u'\\');
  return codes;
}

using Tokens = std::vector<std::u16string>;

bool contains(const std::u16string& token, std::u16string_view characters) {
  return token.find_first_of(characters) != token.npos;
}

/// Of codes side by side, as in "yyyymmdd", or in "d" and "mmmm" with a quoted text between them.
size_t lengthOfFirstToken(std::u16string_view codes) {
  if (isOneOf(codes[0], u"ap")) return codes.size();
  // A bracket reaches to its end, any other code as far as the same letter repeats: 4 for
  // "yyyymmdd".
  return std::min(codes[0] == u'[' ? codes.find(u']') : codes.find_first_not_of(codes[0]) - 1, codes.size() - 1) + 1;
}

/// The letter "m" means minutes beside hours or seconds, and a month elsewhere; here a month becomes "M".
Tokens tokensOf(const std::u16string& codes) {
  Tokens tokens;
  for (auto piece : splitAt(codes, u" :/.-,")) {
    while (!piece.empty()) {
      tokens.emplace_back(piece.substr(0, lengthOfFirstToken(piece)));
      piece.remove_prefix(tokens.back().size());
    }
  }
  for (size_t i = 0; i < tokens.size(); ++i) {
    // In "h:mm" the token before has an h, in "mm:ss" the one behind has an s, so both mean
    // minutes. In "yyyy-mm-dd" neither holds, and it becomes "MM".
    const bool isMinute = tokens[i][0] == u'[' || (i > 0 && contains(tokens[i - 1], u"h")) ||
                          (i + 1 < tokens.size() && contains(tokens[i + 1], u"s"));
    if (contains(tokens[i], u"m") && !isMinute) std::ranges::transform(tokens[i], tokens[i].begin(), toCapital);
  }
  return tokens;
}

size_t rankOf(const std::u16string& token) {
  constexpr std::u16string_view kOrder = u"hms0yMd";
  // For a bracketed token the letter behind the bracket counts. An unknown letter gives npos.
  return kOrder.find(token[token[0] == u'[' && token.size() > 1]);
}

Tokens inOrder(const Tokens& tokens) {
  Tokens ordered;
  for (std::u16string token : tokens) {
    if (isOneOf(token[0], u"aApP")) continue;  // Hours are always those of 24.
    // Short forms are widened, "d" to "dd" and "yy" to "yyyy", so that textOf() meets fewer
    // spellings.
    if (token.size() == 1 || (token.size() == 2 && token[0] == u'y')) token += token;
    const size_t rank = rankOf(token);
    const auto ranksAfter = [&](const std::u16string& other) {
      const size_t otherRank = rankOf(other);
      return rank != token.npos && otherRank != other.npos && otherRank > rank;
    };
    // Goes in front of the first token that ranks later; equal ranks keep their order and unknown
    // tokens go to the end.
    ordered.insert(std::ranges::find_if(ordered, ranksAfter), token);
  }
  return ordered;
}

/// Nothing when one of the tokens is neither of a date nor of a time.
std::optional<std::u16string_view> separator(const std::u16string& before, const std::u16string& after) {
  // Relies on tokensOf() having told "M" from "m"; otherwise months would pass for minutes.
  const auto isTime = [](const std::u16string& token) { return contains(token, u"0hms"); };
  const auto isDate = [](const std::u16string& token) { return isOneOf(token[0], u"Mdy"); };
  if (isTime(before) && isTime(after)) return u":";
  if (isDate(before) && isDate(after)) return u"-";
  if ((isTime(before) && isDate(after)) || (isDate(before) && isTime(after))) return u" ";
  return std::nullopt;
}

std::u16string padded(int64_t number, size_t digits) {
  std::u16string text(CXString::fromNumber(number).view());
  // Numbers with more digits than asked for are kept whole.
  text.insert(0, digits - std::min(digits, text.size()), u'0');
  return text;
}

std::u16string name(int32_t first, int32_t index) { return std::u16string(plug_in::string(first + index).view()); }

std::u16string textOf(const std::u16string& token, const Moment& moment, double value) {
  const size_t length = token.size();
  if (token == u"mm") return padded(moment.minutes, 2);
  if (token == u"ss") return padded(moment.seconds, 2);
  if (token == u"hh") return padded(moment.hours, 2);
  if (token == u"MM") return padded(moment.month, 2);
  if (token == u"MMM") return name(kShortMonths, moment.month - 1);
  if (token == u"MMMM") return name(kMonths, moment.month - 1);
  if (token == u"MMMMM") return name(kMonths, moment.month - 1).substr(0, 1);
  if (token == u"dd") return padded(moment.day, 2);
  if (token == u"ddd") return name(kShortWeekdays, moment.weekday);
  if (token == u"dddd") return name(kWeekdays, moment.weekday);
  if (token == u"yyyy") return padded(moment.year, 1);
  if (token[0] == u'0') return padded(moment.milliseconds, length);
  // Counts units over the whole value, not within the day: 1.5 with "[h]" is 36. The letters
  // between the brackets set the least number of digits.
  if (token[0] == u'[' && length > 2) {
    const double perDay = token[1] == u'h' ? 24 : token[1] == u'm' ? 1440 : 86400;
    return padded(static_cast<int64_t>(value * perDay), length - 2);
  }
  return token;
}

}  // namespace

std::optional<std::u16string> FormatExcelDateTime(ExcelDates dates, std::u16string_view section, double value) {
  const std::u16string codes = codesOf(section);
  const size_t first = codes.find_first_of(u"#ymdhs");
  // A "#" before the first date letter marks a format for plain numbers. The range is written as a
  // negation so that NaN is refused too, and the added 1 admits times on the last day.
  if (first == codes.npos || codes[first] == u'#' || !(value >= 0 && value < kLastSerial + 1)) return std::nullopt;

  const Moment moment = momentOf(dates, value);
  const Tokens tokens = inOrder(tokensOf(codes));
  std::u16string text;
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (i > 0) {
      const auto between = separator(tokens[i - 1], tokens[i]);
      if (!between) return std::nullopt;
      text += *between;
    }
    text += textOf(tokens[i], moment, value);
  }
  // Empty when tokens for morning and afternoon were all there was, since inOrder() drops them.
  return text.empty() ? std::nullopt : std::optional(text);
}
