// Splits a text into words and single separator characters, as the word indexes and the queries on them do.
#pragma once

#include <string_view>

bool isWordSeparator(char16_t unit);

/// Takes the word or separator at `position` and moves past it; false at the end. A word ends after 256 characters.
bool getNextWord(std::u16string_view text, size_t& position, std::u16string_view& word);
/// The same with the base library's separators.
bool getNextPlatformWord(std::u16string_view text, size_t& position, std::u16string_view& word);
/// The same for suffix indexes, where a word may be of any length: what lay across a cut would not be found.
bool getNextUncutWord(std::u16string_view text, size_t& position, std::u16string_view& word);
/// How often the others cut a word of the text.
size_t countWordCuts(std::u16string_view text);
