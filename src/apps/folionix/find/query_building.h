// Makes one query for each catalog of a collection. A catalog for which none can be made gets the query that finds
// nothing; when that holds for all of them, the answer is nothing and the reason is reported. Main thread only.
#pragma once

#include "apps/folionix/find/condition.h"
#include "interfaces/catalog/super_collection_types.h"

namespace finding {

using Queries = std::optional<CListOf<tQueryRec>>;

Queries queriesFor(const SearchScope& scope, std::span<const Condition> conditions);
/// From a text in either form.
Queries queriesFor(const SearchScope& scope, const CXString& text);

}  // namespace finding
