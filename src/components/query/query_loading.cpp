#include "components/query/query_loading.h"

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "components/query/complex_query.h"
#include "components/query/query.h"

namespace {

bool nestsWithin(PackView pack, int levels) {
  if (!pack_type::isContainer(pack.type())) return true;
  if (levels == 0) return false;
  for (const PackItem& item : pack) {
    if (!nestsWithin(item.value, levels - 1)) return false;
  }
  return true;
}

template <class Query>
CInterfacePtr<IQuery> loadAs(IPack* pack) {
  auto query = makeObject<Query>();
  return SUCCEEDED(query->loadFromPack(pack)) ? query : nullptr;
}

}  // namespace

bool checkQueryNesting(IPack* pack) {
  return (pack && nestsWithin(packs::LockedBytes(pack).view(), kMaxPackDepth)) || reportError(Error::kBadArgument);
}

CInterfacePtr<IQuery> loadQuery(IPack* pack) {
  return packs::kind(pack) == pack_type::kList ? loadAs<CComplexQuery>(pack) : loadAs<CQuery>(pack);
}
