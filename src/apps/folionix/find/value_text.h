// The two texts of a condition's value. The shown one is what the user types, in the user's locale and units. The
// stored one is exact, holds in every locale, and is what the query parser reads. Main thread only.
#pragma once

#include "apps/folionix/find/search_scope.h"

struct IAssetInformation;

namespace finding {

/// Reports a text that is no value of the field.
std::optional<CXString> storedValue(const SearchScope& scope, const Field& field, const CXString& shown);
/// A text from which `storedValue` gives the same value again.
CXString shownValue(const SearchScope& scope, const Field& field, const CXString& stored);
/// The stored text of the value with which a new condition starts.
CXString initialValue(const Field& field);
/// The stored text of a record's value; nothing when it has none.
std::optional<CXString> valueOfRecord(ICatalog* catalog, IAssetInformation* record, const Field& field);

/// From the stored text of a thumbnail.
std::optional<ThumbnailStatistics> statisticsIn(const CXString& stored);
CXString wordText(QueryWord word);

}  // namespace finding
