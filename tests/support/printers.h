// Makes failed expectations show texts and identifiers legibly.
#pragma once

#include <ostream>

#include "base/text/cxstring.h"
#include "platform/com/guid.h"

inline void PrintTo(const CXString& text, std::ostream* out) { *out << '"' << text.toUtf8() << '"'; }
inline void PrintTo(const GUID& id, std::ostream* out) { *out << id.toString(); }
