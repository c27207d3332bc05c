// The bytes of the settings store: a magic text, then counted keys with their counted values, then
// a CRC-32 of all that. Numbers are 32-bit little-endian; texts and data follow their length.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/system/settings_store.h"

namespace platform {

std::string encodeSettings(const SettingKeys& keys);
/// Nothing for damaged bytes.
std::optional<SettingKeys> decodeSettings(std::string_view bytes);

}  // namespace platform
