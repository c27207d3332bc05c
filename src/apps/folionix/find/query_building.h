// Makes one query for each catalog of a collection. A catalog for which none can be made gets the query that finds
// nothing; when that holds for all of them, the answer is nothing and the reason is reported. Main thread only.
#pragma once

#include "apps/folionix/find/condition.h"
#include "interfaces/catalog/super_collection_types.h"

namespace finding {

using Queries = std::optional<CListOf<tQueryRec>>;

/// `unknownName`, which may be null, receives that of a category or list entry that none of the catalogs has. What "is
/// not" that would be everything, so the user must hear of it.
Queries queriesFor(const SearchScope& scope, std::span<const Condition> conditions, CXString* unknownName = nullptr);
/// From a text in either form.
Queries queriesFor(const SearchScope& scope, const CXString& text, CXString* unknownName = nullptr);
/// For after the find. An empty name is none.
void tellUnknownName(const CXString& name);

}  // namespace finding
