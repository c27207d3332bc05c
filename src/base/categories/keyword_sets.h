// Access rights of a keyword list, and sets of category ids. The sets are value lists (base/containers/value_list.h);
// one that is handed out belongs to the caller. Hidden categories count like any other.
#pragma once

#include <span>

#include "base/categories/keyword_list.h"
#include "base/memory/handle.h"

/// The listed categories become writeable, their ancestors visible but read-only, and all others hidden. Rights never
/// spread to subcategories, whatever `propagate` says. False when the last id is unknown.
bool dkwAssignReadAccess(KeywordList* list, std::span<const int32_t> ids, bool propagate);

/// The originals that the aliases of a subtree lead to, directly or through further aliases, without those that lie
/// below another one.
bool dkwGetMissingOriginals(KeywordList* list, int32_t id, Handle* originals);

/// The ids, then the missing originals of each that are not among them.
bool dkwMergeMissingOriginals(KeywordList* list, std::span<const int32_t> ids, Handle* merged);

/// The category and its descendants, depth first.
bool dkwGetThisAndAllKids(KeywordList* list, int32_t id, Handle* ids);

enum class AliasMode : int32_t {
  kAsThemselves = 0,
  kSkip = 1,
  kFollow = 2,  ///< An alias stands for its original and all that lies below that.
};

/// These three leave their sets sorted and without duplicates; the last two also drop unknown ids.
bool dkwAddAllKids(KeywordList* list, int32_t id, AliasMode mode, Handle ids);
bool dkwAddSubTrees(KeywordList* list, Handle ids);

/// Adds to `parents` the ancestors of both sets that are not in `ids`.
bool dkwAddAllParents(KeywordList* list, Handle ids, Handle parents);

/// Appends the ancestors that the set lacks, nearest first.
bool dkwAddAllAbove(KeywordList* list, int32_t id, Handle ids);

/// Appends the aliases of a category.
bool dkwAddRelated(KeywordList* list, int32_t originalID, Handle ids);

/// Replaces the set.
bool dkwGetAllWriteableCategories(KeywordList* list, Handle ids);
