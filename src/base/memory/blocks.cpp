/*
 * Compares, fills, inverts, copies and merges runs of bytes or 16-bit words, and converts bytes to
 * and from hexadecimal text. The byte calls cast their untyped pointers and share templates with
 * the word calls, so both kinds treat overlaps and small counts alike. Nothing is allocated and no
 * state is kept.
 */
#include "base/memory/blocks.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <functional>

namespace {

const uint8_t* asBytes(const void* bytes) { return static_cast<const uint8_t*>(bytes); }
uint8_t* asBytes(void* bytes) { return static_cast<uint8_t*>(bytes); }

template <class T>
int compare(const T* a, const T* b, int32_t count) {
  // A negative count would put the end before the start, and the search would run past it.
  if (count <= 0) return 0;
  const auto [left, right] = std::mismatch(a, a + count, b);
  if (left == a + count) return 0;
  // Whole items are compared, so the word 0x0100 is above 0x00FF whatever the byte order in
  // memory.
  return *left < *right ? -1 : 1;
}

template <class T>
void invert(T* items, int32_t count) {
  // `~` works on a promoted int, so the cast cuts the result back to the item's width.
  for (int32_t i = 0; i < count; ++i) items[i] = static_cast<T>(~items[i]);
}

template <class T>
void copy(const T* source, T* destination, int32_t count) {
  // Without the test, a negative count would become a huge size.
  if (count > 0) std::memmove(destination, source, count * sizeof(T));
}

template <class T>
void merge(const T* source, T* destination, int32_t count) {
  // The direction keeps a merged item from being read again as source. With the destination one
  // item behind the source's start, going forwards would carry the first item's bits through the
  // whole run.
  if (std::less<const T*>()(destination, source)) {
    for (int32_t i = 0; i < count; ++i) destination[i] |= source[i];
  } else {
    for (int32_t i = count; i > 0; --i) destination[i - 1] |= source[i - 1];
  }
}

}  // namespace

int ummCompareBytes(const void* a, const void* b, int32_t count) { return compare(asBytes(a), asBytes(b), count); }
void ummClearBytes(void* bytes, int32_t count) { ummSetBytes(bytes, count, 0); }
// `fill_n` does nothing for a negative count.
void ummSetBytes(void* bytes, int32_t count, uint8_t value) { std::fill_n(asBytes(bytes), count, value); }
void ummInvertBytes(void* bytes, int32_t count) { invert(asBytes(bytes), count); }
void ummCopyBytes(const void* source, void* destination, int32_t count) {
  copy(asBytes(source), asBytes(destination), count);
}
void ummOrBytes(const void* source, void* destination, int32_t count) {
  merge(asBytes(source), asBytes(destination), count);
}

int ummCompareWords(const uint16_t* a, const uint16_t* b, int32_t count) { return compare(a, b, count); }
void ummClearWords(uint16_t* words, int32_t count) { ummSetWords(words, count, 0); }
void ummSetWords(uint16_t* words, int32_t count, uint16_t value) { std::fill_n(words, count, value); }
void ummInvertWords(uint16_t* words, int32_t count) { invert(words, count); }
void ummCopyWords(const uint16_t* source, uint16_t* destination, int32_t count) { copy(source, destination, count); }
void ummOrWords(const uint16_t* source, uint16_t* destination, int32_t count) { merge(source, destination, count); }

// The high half comes first, so 0x2F gives "2F"; the text needs room for 2 * count characters.
void ummBin2Hex(const void* bytes, char* text, int32_t count) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  for (int32_t i = 0; i < count; ++i) {
    *text++ = kDigits[asBytes(bytes)[i] >> 4];
    *text++ = kDigits[asBytes(bytes)[i] & 0xF];
  }
}

bool ummHex2Bin(const char* text, void* bytes, int32_t count) {
  for (int32_t i = 0; i < count; ++i, text += 2) {
    uint8_t value = 0;
    // Both characters must be digits, of either case: "4G" stops after one and fails. Bytes
    // converted before that stay written.
    if (*text == '\0' || std::from_chars(text, text + 2, value, 16).ptr != text + 2) return false;
    asBytes(bytes)[i] = value;
  }
  return true;
}
