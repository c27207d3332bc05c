// Queries that clients send.
#pragma once

#include "base/values/pack_access.h"

namespace remote {

/// A plain or a complex query; empty on failure.
inline CInterfacePtr<IQuery> loadQuery(IPack* pack) {
  CInterfacePtr<IQuery> query = packs::kind(pack) == pack_type::kList ? newComplexQuery().as<IQuery>() : newQuery();
  return query && packs::load(query, pack) ? query : nullptr;
}

}  // namespace remote
