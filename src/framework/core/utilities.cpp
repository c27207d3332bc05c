#include "framework/core/utilities.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "base/text/cxstring.h"
#include "platform/gui/application.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/input.h"

namespace {

constexpr std::string_view kHexDigits = "0123456789ABCDEF";
constexpr uint8_t kScribble = 0xCC;
constexpr size_t kMaxPStringLength = 255;

std::string_view viewOf(const char* text) { return text ? text : ""; }

std::string_view viewOf(const uint8_t* prefixed) {
  return prefixed ? std::string_view(reinterpret_cast<const char*>(prefixed + 1), prefixed[0]) : std::string_view();
}

void copyTerminated(std::string_view text, char* destination, int16_t size) {
  if (!destination || size < 1) return;
  const size_t length = std::min<size_t>(text.size(), size - 1);
  std::memmove(destination, text.data(), length);
  destination[length] = '\0';
}

/// Puts `text` behind the first `kept` characters.
void storePrefixed(std::string_view text, uint8_t* destination, size_t kept, size_t maxLength) {
  const size_t added = std::min(text.size(), maxLength - kept);
  std::memmove(destination + 1 + kept, text.data(), added);
  destination[0] = static_cast<uint8_t>(kept + added);
}

uint8_t valueOfDigit(char digit) {
  const size_t value = kHexDigits.find(digit);
  return value == std::string_view::npos ? 0 : static_cast<uint8_t>(value);
}

}  // namespace

void ZT_CopyMemory(const void* source, void* destination, int64_t length) {
  if (source && destination && length > 0) std::memmove(destination, source, length);
}

void ZT_FillMemory(void* buffer, int64_t length, uint8_t value) {
  if (buffer && length > 0) std::memset(buffer, value, length);
}

void ZT_FillLongs(void* buffer, int64_t lengthInBytes, uint32_t value) {
  constexpr int64_t kStep = sizeof value;
  for (int64_t offset = 0; buffer && offset + kStep <= lengthInBytes; offset += kStep) {
    std::memcpy(static_cast<char*>(buffer) + offset, &value, kStep);
  }
}

void ZT_ScribbleMemory(void* buffer, int64_t length) { ZT_FillMemory(buffer, length, kScribble); }

bool ZT_EqualMemory(const void* first, const void* second, int64_t length) {
  return first && second && (length <= 0 || std::memcmp(first, second, length) == 0);
}

int32_t ZT_CStringLength(const char* text) { return static_cast<int32_t>(viewOf(text).size()); }

void ZT_CopyCString(const char* source, char* destination, int16_t size) {
  if (source) copyTerminated(source, destination, size);
}

void ZT_AppendCString(const char* source, char* destination) {
  if (source && destination) std::memmove(destination + std::strlen(destination), source, std::strlen(source) + 1);
}

void ZT_CToPString(const char* source, uint8_t* destination) {
  if (source && destination) storePrefixed(source, destination, 0, kMaxPStringLength - 1);
}

void ZT_PToCString(const uint8_t* source, char* destination, int16_t size) {
  if (source) copyTerminated(viewOf(source), destination, size);
}

void ZT_AppendPString(const uint8_t* source, uint8_t* destination) {
  if (source && destination) storePrefixed(viewOf(source), destination, destination[0], kMaxPStringLength);
}

void ZT_StdToPString(const std::string& source, uint8_t* destination, int16_t size) {
  if (destination && size > 0) CXString(source).getPStr(destination, size);
}

std::string ZT_PToStdString(const uint8_t* source) { return std::string(viewOf(source)); }

void ZT_StdToCString(const std::string& source, char* destination, int16_t size) {
  if (destination && size > 0) CXString(source).getChars(destination, size);
}

std::string ZT_CToStdString(const char* text) { return std::string(viewOf(text)); }

std::string ZT_UpperCase(std::string text) {
  for (char& character : text) character = static_cast<char>(std::toupper(static_cast<unsigned char>(character)));
  return text;
}

std::string ZT_ShortToString(int16_t value) { return std::to_string(value); }
std::string ZT_UShortToString(uint16_t value) { return std::to_string(value); }
std::string ZT_LongToString(int32_t value) { return std::to_string(value); }
std::string ZT_ULongToString(uint32_t value) { return std::to_string(value); }
std::string ZT_LongLongToString(int64_t value) { return std::to_string(value); }
std::string ZT_ULongLongToString(uint64_t value) { return std::to_string(value); }

std::string ZT_DoubleToString(double value) {
  char text[32];
  std::snprintf(text, sizeof text, "%G", value);
  return text;
}

int16_t ZT_StringToShort(const std::string& text) { return static_cast<int16_t>(ZT_StringToLong(text)); }
int32_t ZT_StringToInt(const std::string& text) { return ZT_StringToLong(text); }

int32_t ZT_StringToLong(const std::string& text) {
  return static_cast<int32_t>(std::clamp<int64_t>(std::strtoll(text.c_str(), nullptr, 10), INT32_MIN, INT32_MAX));
}

float ZT_StringToFloat(const std::string& text) { return std::strtof(text.c_str(), nullptr); }
double ZT_StringToDouble(const std::string& text) { return std::strtod(text.c_str(), nullptr); }

uint16_t ZT_Swap16(uint16_t value) { return __builtin_bswap16(value); }
uint32_t ZT_Swap32(uint32_t value) { return __builtin_bswap32(value); }

void ZT_ToggleFlags(uint16_t mask, uint16_t& flags) { flags = flags & mask ? flags & ~mask : flags | mask; }

void ZT_ByteToHex(uint8_t value, char* digits) {
  if (!digits) return;
  digits[0] = kHexDigits[value >> 4];
  digits[1] = kHexDigits[value & 0xF];
}

uint8_t ZT_HexToByte(const char* digits) { return digits ? valueOfDigit(digits[0]) << 4 | valueOfDigit(digits[1]) : 0; }

void ZT_Beep(bool) { gui::beep(); }

bool ZT_IsKeyDown(uint16_t key) {
  if (key == gui::kKeyShift) return gui::currentKeyState() & gui::kShift;
  if (key == gui::kKeyControl) return gui::currentKeyState() & gui::kControl;
  if (key == gui::kKeyAlt) return gui::currentKeyState() & gui::kAlt;
  return gui::isKeyHeld(key);
}
