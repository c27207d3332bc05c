// The entries of a field's string list, by their texts.
#pragma once

#include <span>
#include <vector>

#include "base/text/cxstring.h"

class CField;

/// The first entry with that text in any installed language, compared with case. Fails when a text has none.
bool findStringIDs(CField& field, std::span<const CXString> texts, std::vector<int32_t>* ids);
