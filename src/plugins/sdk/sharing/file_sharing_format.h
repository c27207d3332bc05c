// The text of "FileSharing.info".
#pragma once

#include "plugins/sdk/sharing/file_sharing_info.h"

std::vector<tVolConfig> parseVolumeList(std::string_view text);
std::string formatVolumeList(const std::vector<tVolConfig>& volumes);

bool equalIgnoringAsciiCase(std::string_view a, std::string_view b);
