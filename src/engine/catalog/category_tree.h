// A catalog's categories in memory, so that no question about them reads the table.
//
// Each call is safe from any thread; the catalog's access brackets keep a sequence of calls together. Sets of IDs are
// memory handles of 32-bit numbers. base/categories/ has the rules of the tree.
#pragma once

#include <mutex>
#include <optional>
#include <vector>

#include "base/categories/keyword_pack.h"
#include "base/categories/keyword_sets.h"
#include "base/text/cxstring.h"
#include "platform/com/interface_ptr.h"

struct IPack;

class CCategoryTree {
 public:
  struct Keyword {
    bool isRelated() const { return (flags & kwAlias) != 0; }

    CXString name;
    int32_t parentID = 0;
    uint32_t flags = 0;
    int32_t originalID = 0;
  };

  void reset();
  /// Categories that are only in `context` come out read-only. Empty on failure.
  CInterfacePtr<IPack> listToLimitedPack(KeywordSelection members = {}, KeywordSelection context = {}) const;
  /// A pack that holds no tree changes nothing.
  bool packToList(IPack* pack);

  /// An ID that is there already changes nothing.
  bool newKeyword(const CXString& name, int32_t id, int32_t parentID, uint32_t type);
  bool newAliasKeyword(const CXString& name, int32_t parentID, int32_t originalID, int32_t id);
  /// The category must have no kids.
  bool deleteKeyword(int32_t id);
  bool renameKeyword(const CXString& name, int32_t id);
  bool setParent(int32_t id, int32_t parentID);
  bool setType(int32_t id, uint32_t type);
  /// The related categories that stood for it now stand for the new original.
  bool setAlias(int32_t id, int32_t originalID);
  /// Hides all but the listed categories and their ancestors.
  bool assignReadAccess(std::span<const int32_t> ids, bool restricted);

  int32_t countKeywords() const;
  bool idExists(int32_t id) const;
  bool nameExists(const CXString& name) const;
  /// These report nothing for an unknown ID.
  std::optional<Keyword> getKeyword(int32_t id) const;
  std::optional<int32_t> getAliasOriginal(int32_t id) const;
  /// Where records of the category belong: itself, or what a related one stands for in the end.
  int32_t getAssigned(int32_t id) const;
  /// All that stand for one of the categories, in the end.
  std::vector<int32_t> getAllAliases(std::span<const int32_t> ids) const;
  std::vector<int32_t> getKids(int32_t id) const;
  std::vector<int32_t> getAliases(int32_t originalID) const;
  /// Depth first, each category before its kids.
  std::vector<int32_t> getThisAndAllKids(int32_t id) const;
  bool isAllowedParent(int32_t id, int32_t parentID) const;

  bool addAllAbove(Handle ids, int32_t id) const;
  bool addAllKids(Handle ids, int32_t id, AliasMode mode) const;
  /// The categories with all below them, ascending.
  std::optional<std::vector<int32_t>> addSubTrees(std::span<const int32_t> ids) const;
  /// The ancestors that are not among the categories, ascending.
  std::optional<std::vector<int32_t>> addAllParents(std::span<const int32_t> ids) const;

 private:
  template <class Call, class... Arguments>
  auto locked(Call call, Arguments&&... arguments) const {
    const std::scoped_lock guard(treeLock_);
    return call(keywordTree_.get(), std::forward<Arguments>(arguments)...);
  }

  mutable std::mutex treeLock_;
  KeywordListPtr keywordTree_ = makeKeywordList();
};
