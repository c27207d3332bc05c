#pragma once

#include "base/text/cxstring.h"

/// The address of a record's page, relative to the web application that serves the catalog.
CXString linkedURL(const CXString& server, const CXString& catalogName, int32_t recordID);
