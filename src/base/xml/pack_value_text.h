// The text of a pack's value in XML. It never depends on the locale. No state.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/pack/pack.h"

namespace pack_form {

/// Gives the text in short pieces, none of which ends inside a character.
void formatValue(PackView leaf, const std::function<void(std::u16string_view)>& emit);

/// A pack of that type. Numbers may have "." or "," as their separator. None for a malformed GUID.
Pack parseValue(FourCC type, std::u16string_view text);

std::optional<uint8_t> hexValue(char16_t digit);
void appendHex(std::string& text, uint8_t byte);

}  // namespace pack_form
