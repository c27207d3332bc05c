// A copy of a catalog's category tree, and the questions that take more than one of the `dkw` functions, which work on
// `list()` directly. There always is a tree. It takes no lock; its owner guards every call.
#pragma once

#include <optional>
#include <vector>

#include "base/categories/keyword_list.h"
#include "base/text/cxstring.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

class CCategoryTree {
 public:
  KeywordList* list() const { return list_.get(); }

  /// A failure leaves the tree as it was.
  bool loadFromPack(IPack* pack);
  /// The categories of both sets of ascending IDs; those that are only `readable` come out read-only.
  CInterfacePtr<IPack> toLimitedPack(std::span<const int32_t> writeable, std::span<const int32_t> readable) const;
  void reset() { list_ = makeKeywordList(); }

  /// A change may be told twice, so one that has been made already is no failure.
  bool newKeyword(int32_t parentID, int32_t id, const CXString& name, uint32_t flags);
  bool newAliasKeyword(int32_t parentID, int32_t originalID, int32_t id, const CXString& name);
  bool deleteKeyword(int32_t id);
  /// Keeps the user's access bits, and answers the type with them.
  uint32_t setType(int32_t id, uint32_t type);

  bool idExists(int32_t id) const { return dkwIDExists(list(), id); }
  std::optional<std::vector<int32_t>> getAllWriteableCategories() const;
  /// The writeable categories whose names match as `category_match` says, in the order of the tree.
  std::vector<int32_t> findByName(int32_t match, const CXString& text) const;
  /// Copied and imported records bring the categories of their folders as plain ones below "$Sources".
  bool isOfFolder(int32_t id) const;
  /// On failure `*path` holds as much as is known.
  bool getPath(int32_t id, CXString* path) const;

 private:
  KeywordListPtr list_ = makeKeywordList();
};

namespace category_path {

/// Takes the first name off the path.
CXString takeFirst(CXString& path);

}  // namespace category_path
