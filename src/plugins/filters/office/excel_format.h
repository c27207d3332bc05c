// Writes a cell's number as its format asks. Dates and times come out in one order whatever the format's own is: time
// first, then year, month and day. No state, and the same text in every locale.
#pragma once

#include <optional>
#include <string>
#include <string_view>

enum class ExcelDates { kFrom1900, kFrom1904 };

/// Nothing when the format cannot show the value.
std::optional<std::u16string> FormatExcelNumber(ExcelDates dates, std::u16string_view format, double value);
