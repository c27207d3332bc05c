/*
 * Checks a pack tree for damage and depth by a bounded recursive walk, and builds a plain or
 * complex query according to the pack's kind.
 */
#include "components/query/query_loading.h"

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "components/query/complex_query.h"
#include "components/query/query.h"

namespace {

/// Of packs within packs. A query within a condition of another takes three.
constexpr int kMaxLevels = 32;

// Each container spends one level, so with 32 the 33rd nested one is refused, while a scalar
// passes even at zero.
bool isWholeWithin(PackView pack, int levels) {
  if (!pack_type::isContainer(pack.type())) return true;
  if (levels == 0) return false;
  PackIterator item = pack.begin();
  for (; item != std::default_sentinel; ++item) {
    if (!isWholeWithin(item->value, levels - 1)) return false;
  }
  // Damage also ends the loop, so only this tells it from the true end.
  return !item.damaged();
}

template <class Query>
CInterfacePtr<IQuery> loadAs(IPack* pack) {
  auto query = makeObject<Query>();
  return SUCCEEDED(query->loadFromPack(pack)) ? query : nullptr;
}

}  // namespace

bool checkQueryPack(IPack* pack) {
  return (pack && isWholeWithin(packs::LockedBytes(pack).view(), kMaxLevels)) || reportError(Error::kBadArgument);
}

CInterfacePtr<IQuery> loadQuery(IPack* pack) {
  return packs::kind(pack) == pack_type::kList ? loadAs<CComplexQuery>(pack) : loadAs<CQuery>(pack);
}
