// Whole XML files, and those in the configuration folders. No state. Failures report no error, but leave their reason
// in `errno`: EBADMSG for a file that could be read and is malformed.
#pragma once

#include "interfaces/dom/dom.h"

enum class ConfigFolder { kCommon, kUser };

bool xmlReadFile(const CXString& path, IDOMDocument** document);

/// Beautifies the node in place and writes it in UTF-8. The old file stays unless the new one is complete.
bool xmlWriteFile(IDOMNode* node, const CXString& path);

/// With `ConfigFolder::kUser` the common file serves when the user's is missing or malformed.
bool xmlReadConfigFile(const CXString& name, ConfigFolder first, IDOMDocument** document);
bool xmlWriteConfigFile(IDOMNode* node, ConfigFolder folder, const CXString& name);

CXString configFilePath(ConfigFolder folder, const CXString& name);
