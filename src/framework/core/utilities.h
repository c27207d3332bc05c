// Small helpers for raw memory, zero-terminated and length-prefixed strings, and numbers as text. Null pointers and
// lengths below 1 do nothing; texts that do not fit are cut. Sources come before destinations. Any thread, except the
// beep and the keyboard state.
#pragma once

#include <cstdint>
#include <string>

#include "platform/gui/message.h"

void ZT_CopyMemory(const void* source, void* destination, int64_t length);
void ZT_FillMemory(void* buffer, int64_t length, uint8_t value);
void ZT_FillLongs(void* buffer, int64_t lengthInBytes, uint32_t value);
void ZT_ScribbleMemory(void* buffer, int64_t length);
bool ZT_EqualMemory(const void* first, const void* second, int64_t length);

int32_t ZT_CStringLength(const char* text);
void ZT_CopyCString(const char* source, char* destination, int16_t size);
void ZT_AppendCString(const char* source, char* destination);
void ZT_CToPString(const char* source, uint8_t* destination);
void ZT_PToCString(const uint8_t* source, char* destination, int16_t size);
void ZT_AppendPString(const uint8_t* source, uint8_t* destination);
void ZT_StdToPString(const std::string& source, uint8_t* destination, int16_t size);
std::string ZT_PToStdString(const uint8_t* source);
void ZT_StdToCString(const std::string& source, char* destination, int16_t size);
std::string ZT_CToStdString(const char* text);
std::string ZT_UpperCase(std::string text);

std::string ZT_ShortToString(int16_t value);
std::string ZT_UShortToString(uint16_t value);
std::string ZT_LongToString(int32_t value);
std::string ZT_ULongToString(uint32_t value);
std::string ZT_LongLongToString(int64_t value);
std::string ZT_ULongLongToString(uint64_t value);
std::string ZT_DoubleToString(double value);

/// These skip leading blanks, stop at the first character that does not fit, and give 0 without a number.
int16_t ZT_StringToShort(const std::string& text);
int32_t ZT_StringToInt(const std::string& text);
int32_t ZT_StringToLong(const std::string& text);
float ZT_StringToFloat(const std::string& text);
double ZT_StringToDouble(const std::string& text);

uint16_t ZT_Swap16(uint16_t value);
uint32_t ZT_Swap32(uint32_t value);
/// Clears the bits of `mask` when any of them is set, else sets them all.
void ZT_ToggleFlags(uint16_t mask, uint16_t& flags);
/// Writes two upper-case digits and no terminator.
void ZT_ByteToHex(uint8_t value, char* digits);
/// Reads two upper-case digits; any other character counts as 0.
uint8_t ZT_HexToByte(const char* digits);

/// The desktop has one bell, which serves for the speaker too.
void ZT_Beep(bool useSpeaker = false);
/// Takes a gui::VirtualKey, or the gui::Key of Shift, Control or Alt.
bool ZT_IsKeyDown(uint16_t key);
