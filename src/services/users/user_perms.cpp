/*
 * Gives an entry in memory the packed form of a query text; storing the entry is left to others.
 * Each setter passes its own pack and parser to setQueryPack, which parses the text to a query
 * object and saves that as a pack.
 */
#include "services/users/user_perms.h"

#include "base/values/pack_access.h"
#include "operations/query/query_strings.h"

namespace {

using QueryParser = decltype(duCreateIQueryFromRecordQueryString);

bool setQueryPack(CInterfacePtr<IPack>& pack, QueryParser parse, const CXString& text, CAppEnv* env,
                  ICatalog* catalog) {
  if (text.isEmpty()) {
    pack.release();
    return true;
  }
  CInterfacePtr<IQuery> query;
  // Returns before the assignment, which is what keeps the old pack.
  if (!parse(env, catalog, nullptr, text, query.out())) return false;
  pack = packs::save(query);
  return pack != nullptr;
}

}  // namespace

bool CUserPerms::setRecordQueryPack(const CXString& text, CAppEnv* env, ICatalog* catalog) {
  return setQueryPack(recordQueryPack, duCreateIQueryFromRecordQueryString, text, env, catalog);
}

bool CUserPerms::setCategoryQueryPack(const CXString& text, CAppEnv* env, ICatalog* catalog) {
  return setQueryPack(categoryQueryPack, duCreateIQueryFromCategoryQueryString, text, env, catalog);
}
