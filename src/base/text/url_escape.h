// Percent-escaping of text for URLs. No state.
//
// Without an escape set only letters, digits and "-" stay as they are; with one, all ASCII
// characters outside the set do.
#pragma once

#include <cstdint>
#include <string>

class CXString;

std::string EscapeSpecialChars(const CXString& text, const char* escapeSet = nullptr);
/// Into a buffer: always terminated, and never cut inside an escape.
void EscapeSpecialChars(const CXString& text, char* buffer, int32_t capacity, const char* escapeSet);
