// Main thread only.
#pragma once

#include <string>
#include <vector>

namespace gui {

/// Of the installed fonts, in alphabetical order.
std::vector<std::u16string> fontFamilies();

}  // namespace gui
