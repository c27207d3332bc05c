// Lets the text of a query go on to mean a category that has got another name. No state.
#pragma once

#include "base/text/cxstring.h"

struct IDatabase;

struct CategoryRename {
  int32_t id;
  CXString oldName;
  CXString newName;
};

/// For a query that has found the category by its name or path; takes what `quFromString` takes. True when the text has
/// changed, which may then be in the free form.
bool quFollowRename(CXString* text, uint8_t language, IDatabase* database, bool categories, int32_t flags,
                    const CategoryRename& rename);
