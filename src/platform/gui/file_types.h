// What the desktop knows about a kind of file. Safe to call from any thread, and needs no display.
// An extension may be given with or without its dot.
#pragma once

#include <string>
#include <string_view>

#include "platform/gui/image.h"

namespace gui {

/// Such as "PDF document"; empty for an extension that is not known.
std::u16string fileTypeDescription(std::u16string_view extension);

/// The installed icon that is nearest to the size; null when the type is not known or has none.
Image fileTypeIcon(std::u16string_view extension, int32_t edge);

}  // namespace gui
