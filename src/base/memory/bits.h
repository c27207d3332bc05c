// Bit arrays in the caller's memory. Bit 0 is the most significant bit of byte 0. Nothing here checks bounds.
#pragma once

#include <cstddef>
#include <cstdint>

inline bool ummTestBit(const uint8_t* bits, size_t bit) { return bits[bit / 8] & (0x80 >> bit % 8); }
inline void ummSetBit(uint8_t* bits, size_t bit) { bits[bit / 8] |= 0x80 >> bit % 8; }
inline void ummClearBit(uint8_t* bits, size_t bit) { bits[bit / 8] &= ~(0x80 >> bit % 8); }

void ummSetBits(uint8_t* bits, size_t first, size_t count);
void ummClearBits(uint8_t* bits, size_t first, size_t count);
size_t ummCountBits(const uint8_t* bits, size_t first, size_t count);

/// Runs of up to 32 bits, whose first bit is the value's most significant.
uint32_t ummGetBits(const uint8_t* bits, size_t first, size_t count);
void ummPutBits(uint32_t value, uint8_t* bits, size_t first, size_t count);

/// The runs may overlap.
void ummCopyBits(const uint8_t* source, size_t sourceBit, uint8_t* destination, size_t destinationBit, size_t count);

/// The first such bit of the run; `first + count` when there is none.
size_t ummFind0inBits(const uint8_t* bits, size_t first, size_t count);
size_t ummFind1inBits(const uint8_t* bits, size_t first, size_t count);
