// Small arithmetic helpers.
#pragma once

#include <cstdint>

/// The most negative number stays as it is.
constexpr int32_t abs32(int32_t value) {
  return value < 0 ? static_cast<int32_t>(0u - static_cast<uint32_t>(value)) : value;
}
constexpr int32_t min32(int32_t a, int32_t b) { return a < b ? a : b; }
constexpr int32_t max32(int32_t a, int32_t b) { return a > b ? a : b; }

/// Clamps the value into [low, high]; true when it was inside already.
template <class T>
constexpr bool limitValue(T* value, T low, T high) {
  if (*value >= low && *value <= high) return true;
  *value = *value < low ? low : high;
  return false;
}
constexpr bool limit16(int16_t* value, int16_t low, int16_t high) { return limitValue(value, low, high); }
constexpr bool limit32(int32_t* value, int32_t low, int32_t high) { return limitValue(value, low, high); }

/// The smallest multiple of `step` that is not below a non-negative `value`.
template <class T>
constexpr T roundUpTo(T value, decltype(value) step) {
  return (value + step - 1) / step * step;
}
