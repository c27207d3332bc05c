// Asks which of several plug-ins is to do a job.
#pragma once

#include <optional>
#include <vector>

#include "base/text/cxstring.h"

/// The position of the chosen name; nothing after a cancel, or with nobody to ask. Any thread may call it.
std::optional<size_t> askForModule(const CXString& prompt, const std::vector<CXString>& names);
