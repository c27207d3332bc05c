// The plain values in which the category tree speaks of its rows.
#pragma once

#include <cstdint>
#include <memory>

#include "base/categories/keyword_list.h"
#include "base/text/cxstring.h"

class CCategoryRec;

inline constexpr int32_t kNoRow = -1;
/// The category ID of the row that carries a catalog's name.
inline constexpr int32_t kRootCategory = -1;

/// Names a row, wherever expanding and other people's changes move it.
struct CategoryKey {
  int32_t categoryID = kRootCategory;
  int32_t catalogID = 0;

  bool isRoot() const { return categoryID == kRootCategory; }
  auto operator<=>(const CategoryKey&) const = default;
};

struct CategoryRow {
  static constexpr int32_t kRootLevel = 1;

  std::shared_ptr<CCategoryRec> section;
  CategoryKey key;
  /// `kRootCategory` directly below the catalog's name.
  int32_t parentID = kRootCategory;
  int32_t row = kNoRow;
  int32_t level = kRootLevel;
  uint32_t flags = 0;  ///< `KeywordFlag`s.
  CXString name;

  bool isRoot() const { return key.isRoot(); }
  bool isExpandable() const { return (flags & (kwHasKids | kwNoVisibleKids)) == kwHasKids; }
  bool isExpanded() const { return isExpandable() && (flags & kwExpanded); }
  bool isRelated() const { return flags & kwAlias; }
  bool isMaster() const { return flags & kwMaster; }
  bool isInaccessible() const { return flags & kwReadOnly; }
};
