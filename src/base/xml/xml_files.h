// Whole XML files, and those in the configuration folders. No state. A file that is missing, malformed or cannot be
// written gives false and reports no error.
#pragma once

#include "interfaces/dom/dom.h"

enum class ConfigFolder { kCommon, kUser };

bool xmlReadFile(const CXString& path, IDOMDocument** document);

/// Beautifies the node in place and writes it in UTF-8. The old file stays unless the new one is complete.
bool xmlWriteFile(IDOMNode* node, const CXString& path);

/// With `ConfigFolder::kUser` the common file serves when the user's cannot be read.
bool xmlReadConfigFile(const CXString& name, ConfigFolder first, IDOMDocument** document);
bool xmlWriteConfigFile(IDOMNode* node, ConfigFolder folder, const CXString& name);

CXString configFilePath(ConfigFolder folder, const CXString& name);
