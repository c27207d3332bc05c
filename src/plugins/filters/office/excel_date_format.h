// Dates and times in workbooks.
#pragma once

#include "plugins/filters/office/excel_format.h"

/// Nothing when the section is no date format, or the value no date.
std::optional<std::u16string> FormatExcelDateTime(ExcelDates dates, std::u16string_view section, double value);
