// Entries of the lists that fields choose their values from.
#pragma once

#include <optional>

#include "base/text/cxstring.h"

struct IStringListTable;

/// Adds an entry after the first `searched` ones were searched for it in vain. Where somebody else has been quicker,
/// the answer is that entry: with two of one text, a search for either would miss the records of the other.
std::optional<int32_t> duAddListEntry(IStringListTable* list, uint8_t language, const CXString& text, int32_t searched);

/// What people call one of the labels that every catalog begins with. In the list stand their colours instead. They
/// have the same IDs everywhere, wherever they stand. Empty for any other label.
CXString duBuiltInLabelName(int32_t id, const CXString& text);
