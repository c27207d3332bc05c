// What every window that shows menus does while the user browses them. Main thread only.
#pragma once

#include "platform/gui/message.h"

namespace framework {

enum class MenuUpdates { kOnceForTheBar, kForEachMenu };

/// Answers false for a message that is not about browsing menus.
bool handleMenuMessage(const gui::Message& message, MenuUpdates updates);

}  // namespace framework
