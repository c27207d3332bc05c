// Turns the words that a user has typed into the text of a query. Reports nothing; false when there is no condition.
#pragma once

#include <span>

#include "base/text/cxstring.h"
#include "platform/com/guid.h"

class CPictaraSession;
struct IAssetTagSuperCollection;

/// Over the quick-search fields of the user's preferences.
bool quConvertQuickSearch(const CXString& typed, CPictaraSession* session, IAssetTagSuperCollection* collection,
                          CXString* query);

bool quConvertQuickSearchForFieldList(const CXString& typed, std::span<const GUID> fields,
                                      IAssetTagSuperCollection* collection, CXString* query);
