// The ids of the slides, as the file of a presentation has them. Programs may number the slides anew whenever they
// save, and then these have to be put back. Nothing here reports an error.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/com/unknown.h"

/// Of an asset or a stream, in the order of the slides. Nothing for a file that cannot be read.
std::optional<std::vector<int32_t>> readSlideIDs(IUnknown* presentation);
/// Whether it has sounds or films on slides that LibreOffice leaves out when it saves.
bool hasMediaOfPowerPoint(IUnknown* presentation);
/// Also where links, notes and shows refer to the slides. Fails for a file with another number of slides. One without
/// any has a slide that doesn't count.
bool writeSlideIDs(const std::string& path, std::span<const int32_t> ids);
