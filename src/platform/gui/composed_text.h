// The form of a text in which a letter and its accents are one character. Some systems write them apart.
#pragma once

#include <string>
#include <string_view>

namespace gui {

/// Characters that only look like others, and halves of pairs, stay as they are. Safe to call from any thread.
std::u16string composedText(std::u16string_view text);
/// A letter and its accents one by one, or just the character.
std::u16string partsOf(char16_t character);

}  // namespace gui
