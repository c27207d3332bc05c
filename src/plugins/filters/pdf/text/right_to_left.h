// Hebrew, Arabic and their kin, which pages hold in the order in which they are seen.
#pragma once

#include <string>
#include <string_view>

namespace pdf_text {

bool hasRightToLeft(std::u16string_view text);
/// What a line that is seen like this from left to right says, in the order in which it is read and typed. Numbers and
/// words of other scripts keep their direction.
std::u16string inReadingOrder(const std::u16string& line);

}  // namespace pdf_text
