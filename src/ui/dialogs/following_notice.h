// A notice about something that changes while the user reads it.
#pragma once

#include <functional>

#include "base/text/cxstring.h"

/// Follows the text, and goes by itself once that is empty. Main thread only.
void dlgShowFollowingNotice(const std::function<CXString()>& text, const CXString& title);
