// Queries that clients send.
#pragma once

#include "access/remote/served_catalog.h"
#include "base/error/error.h"
#include "base/values/pack_access.h"

namespace remote {

enum class QueryError : int32_t { kTooLarge = 3107 };

/// Room for 11,000 selected categories.
inline constexpr size_t kLargestQuery = 2 << 20;

/// A plain or a complex query; empty on failure. It never lifts what restricts its user, and its conditions go by what
/// the user may see of the catalog, which may be null.
inline CInterfacePtr<IQuery> loadQuery(IPack* pack, IServedCatalog* catalog, IUserInfo* user) {
  if (packs::LockedBytes(pack).bytes().size() > kLargestQuery) {
    fail(QueryError::kTooLarge);
    return nullptr;
  }
  CInterfacePtr<IQuery> query = packs::kind(pack) == pack_type::kList ? newComplexQuery().as<IQuery>() : newQuery();
  if (!query || !packs::load(query, pack) || (catalog && FAILED(catalog->limitQuery(user, query)))) return nullptr;
  const ErrorSilencer emptyOnesHaveNoType;
  QueryType type{};
  // For a complex query, both concern its first item.
  if (SUCCEEDED(query->getQueryType(&type)) && type == QueryType::kUnfilteredCategories) {
    query->setQueryType(QueryType::kByConditions);
  }
  return query;
}

}  // namespace remote
