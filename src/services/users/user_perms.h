// One entry of a catalog's list of user permissions: the rights of one user, or of all, and the records and categories
// to which they are limited. A value; copies share the query packs.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

struct CAppEnv;
struct ICatalog;

struct CUserPerms {
  /// Both make the pack from a query text and leave the entry's text alone. An empty text removes the pack, and one
  /// that does not parse keeps it.
  bool setRecordQueryPack(const CXString& text, CAppEnv* env, ICatalog* catalog);
  bool setCategoryQueryPack(const CXString& text, CAppEnv* env, ICatalog* catalog);

  CXString userName;
  int32_t groupID = 0;
  CXString recordQuery;
  CInterfacePtr<IPack> recordQueryPack;
  CXString categoryQuery;
  CInterfacePtr<IPack> categoryQueryPack;
  /// The permission template that the entry was made from.
  CXString templateName;
  int32_t permissions = 0;
};
