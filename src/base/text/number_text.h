// Numbers as text. No state.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

class CXString;

/// ',' or '.', as the user's locale has it.
char oiuGetDecimalPtChar();

/// The stored form of 64-bit fields: a negative value is "-" and the digits of its bit pattern.
void uiuInt64ToString(int64_t value, CXString* text);
/// Reads that form: all digits count, everything else (the sign too) is skipped.
int64_t uiuStringToInt64(const CXString& text);

namespace text {

/// Rounded to `decimals` places, without trailing zeros. Stored texts pass '.' as separator.
std::string formatDecimal(double value, int decimals, char separator = oiuGetDecimalPtChar());
/// As many decimals as it takes to read the same number again, and never an exponent. Empty unless the value is finite.
std::string exactDecimal(double value);

/// What a text may have besides its number.
enum class NumberRest { kNothing, kUnit };
/// The number that somebody has written. Nothing for digits in groups, since "1,200" differs between countries, and for
/// a number that does not fit.
std::optional<int64_t> readInteger(std::string_view text, NumberRest rest = NumberRest::kNothing);
/// `decimalPoint` is the user's. A point always is one, and a comma unless it seems to divide groups.
std::optional<double> readDecimal(std::string_view text, NumberRest rest = NumberRest::kNothing,
                                  char decimalPoint = oiuGetDecimalPtChar());
/// The same for what people type where they see their own decimal point. To those who write a comma, "1.250" is 1250.
std::optional<double> readTypedDecimal(std::string_view text, NumberRest rest,
                                       char decimalPoint = oiuGetDecimalPtChar());

/// A sign, digits, and a fraction after the first '.' or ','; other characters are skipped.
double parseDecimal(std::string_view text);
/// A sign and the digits up to the first other character.
int32_t parseInteger(std::string_view text);
/// For 64-bit fields: the number before a fraction or a unit, digits in groups, or the stored form.
int64_t parseInteger64(std::string_view text);

}  // namespace text
