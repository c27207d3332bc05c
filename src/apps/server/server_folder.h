// The folder in which a server keeps its configuration, its catalogs, its logs and its preferences.
#pragma once

#include "platform/system/file.h"

/// Prepares the folder, and makes it the process's. An empty path stands for the default one. False, with an error.
bool useServerFolder(const std::string& folder);
std::string serverFolder();

/// Held by a running server, and while its list is changed; empty, with an error, when somebody else holds it.
platform::File lockServerFolder();

/// False, with an error, when somebody has edited the settings with a slip. A server would go on without his changes,
/// or, in a copy of its folder, without any settings.
bool checkSettings();

/// Writes the configuration files that are missing.
bool completeConfiguration();
