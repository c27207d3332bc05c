// Folders where network disks and Windows keep what people have thrown away. Those of other systems are hidden, as they
// begin with a dot. No state.
#pragma once

#include <string_view>

namespace platform {

bool isWasteBasket(std::string_view name);
bool isInWasteBasket(std::string_view path);

}  // namespace platform
