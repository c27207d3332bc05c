// Runs of bytes and of 16-bit words in the caller's memory. A count below 1 does nothing; runs may overlap.
#pragma once

#include <cstdint>

/// Comparisons are unsigned and answer -1, 0 or 1.
int ummCompareBytes(const void* a, const void* b, int32_t count);
void ummClearBytes(void* bytes, int32_t count);
void ummSetBytes(void* bytes, int32_t count, uint8_t value);
void ummInvertBytes(void* bytes, int32_t count);
void ummCopyBytes(const void* source, void* destination, int32_t count);
void ummOrBytes(const void* source, void* destination, int32_t count);

int ummCompareWords(const uint16_t* a, const uint16_t* b, int32_t count);
void ummClearWords(uint16_t* words, int32_t count);
void ummSetWords(uint16_t* words, int32_t count, uint16_t value);
void ummInvertWords(uint16_t* words, int32_t count);
void ummCopyWords(const uint16_t* source, uint16_t* destination, int32_t count);
void ummOrWords(const uint16_t* source, uint16_t* destination, int32_t count);

/// Writes two upper-case digits for each of `count` bytes, and no terminator.
void ummBin2Hex(const void* bytes, char* text, int32_t count);

/// Reads `count` bytes; false at the first character that is no hexadecimal digit.
bool ummHex2Bin(const char* text, void* bytes, int32_t count);
