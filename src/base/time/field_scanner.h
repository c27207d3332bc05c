// Reads the integers of a date or a time from text.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

/// Integers with the given separators between them, as many as match. As in scanf, blanks before a
/// number are skipped and a blank among the separators stands for any number of them. A number
/// that does not fit 32 bits ends the scan. `rest`, which may be null, receives the text from where it ended.
std::vector<int32_t> scanFields(std::string_view text, std::string_view separators, std::string_view* rest = nullptr);
