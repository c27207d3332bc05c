// Queries that clients send.
#pragma once

#include "base/values/pack_access.h"

namespace remote {

/// A plain or a complex query; empty on failure. It never lifts what restricts its user.
inline CInterfacePtr<IQuery> loadQuery(IPack* pack) {
  CInterfacePtr<IQuery> query = packs::kind(pack) == pack_type::kList ? newComplexQuery().as<IQuery>() : newQuery();
  if (!query || !packs::load(query, pack)) return nullptr;
  const ErrorSilencer emptyOnesHaveNoType;
  QueryType type{};
  // For a complex query, both concern its first item.
  if (SUCCEEDED(query->getQueryType(&type)) && type == QueryType::kUnfilteredCategories) {
    query->setQueryType(QueryType::kByConditions);
  }
  return query;
}

}  // namespace remote
