// Lets the text of a query go on to mean what has got another name or place. No state.
#pragma once

#include <span>
#include <vector>

#include "base/text/cxstring.h"

struct IDatabase;

struct CategoryRename {
  const CXString& oldName() const { return oldPath.back(); }
  const CXString& newName() const { return newPath.back(); }

  int32_t id;
  /// The names from the top of the tree down to the category.
  std::vector<CXString> oldPath;
  std::vector<CXString> newPath;  ///< Empty once it has been deleted.
  /// Before it gets that path. The text then only learns what holds before and after.
  bool isAhead = false;
};

/// For a query that has found the category by its name or path; takes what `quFromString` takes. True when the text has
/// changed, which may then be in the free form.
bool quFollowRename(CXString* text, uint8_t language, IDatabase* database, bool categories, int32_t flags,
                    const CategoryRename& rename);

/// Lets the text go on to mean its fields, and the entries of lists that it names, whatever happens to their names.
/// What gets one of these names later is meant as well. True when the text has changed, as above.
bool quKeepNames(CXString* text, uint8_t language, IDatabase* database, bool categories, int32_t flags);

/// Whether the text of a query for records can still be read once these categories, in order, have gone.
bool quOutlivesCategories(const CXString& text, uint8_t language, IDatabase* database, int32_t flags,
                          std::span<const int32_t> gone);
