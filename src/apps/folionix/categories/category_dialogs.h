// The two questions that the category tree asks. Each answers nothing after a cancel. Main thread only.
#pragma once

#include <optional>

#include "base/text/cxstring.h"

std::optional<CXString> RunNewCategoryDialog(const CXString& proposedName);
/// Starts with the text of the last time.
std::optional<CXString> RunShowContainingDialog();
