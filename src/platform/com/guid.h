// The 128-bit identifiers of classes, interfaces and fields.
#pragma once

#include <array>
#include <bit>
#include <compare>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

/// Sixteen bytes without padding, stored as they lie in memory.
struct GUID {
  uint32_t Data1 = 0;
  uint16_t Data2 = 0;
  uint16_t Data3 = 0;
  std::array<uint8_t, 8> Data4{};

  constexpr auto operator<=>(const GUID&) const = default;
  constexpr bool isNull() const { return *this == GUID{}; }

  /// Reads "XXXXXXXX-XXXX-XXXX-XXXX-XXXXXXXXXXXX" in either case, with or without braces.
  static constexpr std::optional<GUID> parse(std::string_view text);

  /// A new random identifier.
  static GUID generate();

  /// The 38-character form, with braces, in upper case.
  std::string toString() const;
};
static_assert(sizeof(GUID) == 16);

using IID = GUID;
using CLSID = GUID;
inline constexpr GUID GUID_NULL{};

constexpr std::optional<GUID> GUID::parse(std::string_view text) {
  if (text.starts_with('{') && text.ends_with('}')) text = text.substr(1, text.size() - 2);
  if (text.size() != 36) return std::nullopt;

  uint64_t high = 0;
  uint64_t low = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (i == 8 || i == 13 || i == 18 || i == 23) {
      if (c != '-') return std::nullopt;
      continue;
    }
    const char letter = static_cast<char>(c | 0x20);
    const int digit = c >= '0' && c <= '9' ? c - '0' : letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
    if (digit < 0) return std::nullopt;
    uint64_t& half = i < 18 ? high : low;
    half = half << 4 | static_cast<uint64_t>(digit);
  }

  GUID id{static_cast<uint32_t>(high >> 32), static_cast<uint16_t>(high >> 16), static_cast<uint16_t>(high)};
  for (size_t i = 0; i < id.Data4.size(); ++i) id.Data4[i] = static_cast<uint8_t>(low >> (56 - 8 * i));
  return id;
}

/// A malformed literal does not compile.
consteval GUID operator""_guid(const char* text, size_t length) { return GUID::parse({text, length}).value(); }

template <>
struct std::hash<GUID> {
  size_t operator()(const GUID& id) const noexcept {
    const auto halves = std::bit_cast<std::array<uint64_t, 2>>(id);
    return halves[0] * 0x9E3779B97F4A7C15 ^ halves[1];
  }
};
