// Splits a text into words and single separator characters, as the word indexes and the queries on them do.
#pragma once

#include <string_view>

bool isWordSeparator(char16_t unit);

/// Takes the word or separator at `position` and moves past it; false at the end. A word ends after 256 characters.
bool getNextWord(std::u16string_view text, size_t& position, std::u16string_view& word);
/// The same with the base library's separators, by which the suffix indexes split.
bool getNextPlatformWord(std::u16string_view text, size_t& position, std::u16string_view& word);
