// CXString::Format. Formats come from translated resources, so none of them is trusted.
#include <algorithm>
#include <charconv>
#include <optional>

#include "base/text/case_folding.h"
#include "base/text/cxstring.h"

namespace {

using Argument = CXString::FormatArgument;

// One parsed conversion. `flags` is a view into the format, so it must not outlive that text.
struct Conversion {
  std::u16string_view flags;
  size_t width = 0;
  // Unset differs from 0: "%s" gives the whole text, "%.0s" none of it.
  std::optional<size_t> precision;
  // Stays 0 when the format ends before a kind; `formatFrom` then copies the sequence as it
  // stands.
  char16_t kind = 0;

  bool has(char16_t flag) const { return flags.find(flag) != flags.npos; }
};

std::u16string_view takeRun(std::u16string_view& text, std::u16string_view characters) {
  const std::u16string_view run = text.substr(0, text.find_first_not_of(characters));
  text.remove_prefix(run.size());
  return run;
}

size_t takeNumber(std::u16string_view& text) {
  constexpr size_t kLargest = 65535;
  size_t number = 0;
  // Capping at each step prevents overflow and bounds the padding a format can ask for. Without
  // digits the number is 0.
  for (const char16_t digit : takeRun(text, u"0123456789")) number = std::min(number * 10 + (digit - u'0'), kLargest);
  return number;
}

/// Takes what follows a "%".
Conversion takeConversion(std::u16string_view& text) {
  Conversion conversion;
  // Zero counts as a flag here, so "%05d" gives the flag 0 and the width 5.
  conversion.flags = takeRun(text, u"-+0#");
  conversion.width = takeNumber(text);
  if (!takeRun(text, u".").empty()) conversion.precision = takeNumber(text);
  // Size prefixes are skipped, because the argument itself knows its width.
  if (text.starts_with(u"I64")) text.remove_prefix(3);
  takeRun(text, u"hlzw");
  if (!text.empty()) {
    conversion.kind = text.front();
    text.remove_prefix(1);
  }
  return conversion;
}

std::u16string formatNumber(const Conversion& conversion, const Argument& argument) {
  const bool isHexadecimal = conversion.kind == u'x' || conversion.kind == u'X';
  const bool isUnsigned = isHexadecimal || conversion.kind == u'u';
  const bool isNegative = !isUnsigned && argument.number < 0;
  auto magnitude = static_cast<uint64_t>(argument.number);
  // Negating as unsigned also works for the smallest 64-bit number, which has no positive
  // counterpart.
  if (isNegative) magnitude = 0 - magnitude;
  // Undoes the sign extension of narrow arguments: a 32-bit -1 prints as 4294967295 with %u.
  if (isUnsigned && !argument.isWide) magnitude = static_cast<uint32_t>(magnitude);

  char buffer[24];
  std::u16string digits(buffer, std::to_chars(buffer, std::end(buffer), magnitude, isHexadecimal ? 16 : 10).ptr);
  if (conversion.kind == u'X') digits = text::upper(digits);
  const std::u16string sign = isNegative ? u"-" : !isUnsigned && conversion.has(u'+') ? u"+" : u"";
  const bool padsWithZeros = conversion.has(u'0') && !conversion.has(u'-') && conversion.width > sign.size();
  // A precision overrides zero padding. For 7, "%+05d" needs 5 - 1 = 4 digits and gives "+0007",
  // while "%05.3d" gives "007", which `formatArgument` pads with blanks.
  const size_t least = conversion.precision.value_or(padsWithZeros ? conversion.width - sign.size() : 0);
  if (digits.size() < least) digits.insert(0, least - digits.size(), u'0');
  return sign + digits;
}

std::u16string formatArgument(const Conversion& conversion, const Argument& argument) {
  std::u16string result;
  // The argument's type decides before the kind does, so a text under %d is still inserted as
  // text, and a number under %s comes out in decimal.
  if (argument.isText) {
    result = argument.text.view().substr(0, conversion.precision.value_or(result.npos));
  } else if (conversion.kind == u'c') {
    result = static_cast<char16_t>(argument.number);
  } else {
    result = formatNumber(conversion, argument);
  }
  if (result.size() < conversion.width)
    result.insert(conversion.has(u'-') ? result.size() : 0, conversion.width - result.size(), u' ');
  return result;
}

}  // namespace

int CXString::formatFrom(const CXString& format, std::initializer_list<FormatArgument> arguments) {
  constexpr std::u16string_view kKinds = u"sSdiuxXc";
  // Built apart from `*this`, since `format` may be this very string and `rest` points into it.
  std::u16string result;
  const FormatArgument* next = arguments.begin();
  std::u16string_view rest = format.view();
  for (size_t percent = rest.find(u'%'); percent != rest.npos; percent = rest.find(u'%')) {
    result += rest.substr(0, percent);
    const std::u16string_view start = rest.substr(percent);
    rest = start.substr(1);
    const Conversion conversion = takeConversion(rest);
    if (conversion.kind == u'%') {
      result += u'%';
    } else if (kKinds.find(conversion.kind) != kKinds.npos && next != arguments.end()) {
      result += formatArgument(conversion, *next++);
    } else {
      // Unknown kinds and conversions without an argument left are copied unchanged and use up no
      // argument: "%y %d" with 5 gives "%y 5".
      result += start.substr(0, start.size() - rest.size());
    }
  }
  *this = std::move(result.append(rest));
  return static_cast<int>(length());
}
