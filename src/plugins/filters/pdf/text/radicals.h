// The parts of Chinese characters, which have signs of their own in Unicode. Fonts draw some characters and these signs
// with the same glyphs, and browsers then name the sign, for which nobody searches.
#pragma once

#include <string>

namespace pdf_text {

/// Turns a text that is such a sign into the character that looks like it.
void replaceRadical(std::u16string& text);

}  // namespace pdf_text
