// Pascal strings, as older data holds them: a length byte and that many 8-bit characters.
// Capacities include the length byte and positions start at 1. No shared state.
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string_view>

inline constexpr size_t kPascalCapacity = 256;

std::string_view upsView(const unsigned char* text);
/// Stores as much of `text` as fits. It may overlap the destination.
unsigned char* upsAssign(std::string_view text, unsigned char* dst, size_t capacity = kPascalCapacity);

unsigned char* upsCopy(const unsigned char* src, unsigned char* dst, size_t capacity);
unsigned char* upsCopyPart(const unsigned char* src, int position, int count, unsigned char* dst, size_t capacity);
unsigned char* upsDelete(unsigned char* text, int position, int count);
unsigned char* upsAppend(const unsigned char* src, unsigned char* dst, size_t capacity);
unsigned char* upsInsert(const unsigned char* src, unsigned char* dst, int position, size_t capacity);
unsigned char* upsConcat(unsigned char* dst, size_t capacity, std::initializer_list<const unsigned char*> sources);
/// Cuts out the middle, keeping the last ten characters; a maximum too small for that cuts the end.
unsigned char* upsShortenString(unsigned char* text, int maxLength, const unsigned char* ellipsis);

int upsCompare(const unsigned char* a, const unsigned char* b);
int upsCompareUpper(const unsigned char* a, const unsigned char* b);
/// The position of the first occurrence, or 0.
int upsPos(const unsigned char* pattern, const unsigned char* text);
int upsPosUpper(const unsigned char* pattern, const unsigned char* text);

unsigned char* upsNum2PStr(int32_t number, unsigned char* dst, size_t capacity);
unsigned char* upsDouble2PStr(double value, int decimals, unsigned char* dst);
unsigned char* upsFixed2PStr(int32_t fixed, int decimals, unsigned char* dst);
int32_t ups2Long(const unsigned char* text);
double ups2Double(const unsigned char* text);
uint32_t ups2Type(const unsigned char* text);

// The results of these two live in four buffers of the calling thread that are used in turn.
/// The code's bytes, least significant first.
const unsigned char* upsType2PStr(uint32_t code);
const unsigned char* upsChar2PStr(char character);

unsigned char* upsCStr2PStr(const char* text, size_t capacity, unsigned char* dst);
char* upsPStr2CStr(const unsigned char* text, size_t capacity, char* dst);
