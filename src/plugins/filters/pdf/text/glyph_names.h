// What the glyphs of a font mean, by the names that fonts give them.
#pragma once

#include <string>
#include <string_view>

namespace pdf_text {

/// Empty for an unknown name.
std::u16string glyphText(std::string_view name);

/// The letter with an accent that stands alone; empty where there is none.
std::u16string accentedLetter(char16_t accent, char16_t letter);

}  // namespace pdf_text
