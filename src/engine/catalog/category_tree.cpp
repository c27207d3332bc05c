/*
 * Passes each question or change to the keyword functions, which work on one keyword list owned by
 * the tree. The helper `locked` holds the mutex for a single such call, while loading and
 * resetting take the mutex themselves because they replace the list. Methods that make several
 * calls, such as getKeyword, getAssigned and getAllAliases, release it in between and need the
 * catalog's access bracket for a consistent answer. The mutex isn't recursive, so nothing that
 * runs inside `locked` may call back into the tree.
 */
#include "engine/catalog/category_tree.h"

#include <unordered_set>

#include "base/values/pack_access.h"

namespace {

OwnedHandle toSet(std::span<const int32_t> ids) { return OwnedHandle::copyOf(bytesOf(ids)); }

std::vector<int32_t> fromSet(ConstHandle set) {
  const auto ids = handleItems<int32_t>(set);
  return {ids.begin(), ids.end()};
}

// Joins a counting and an indexed function into one that can be passed to `locked`. Both then run
// under the same lock, and the count can't become outdated while the items are fetched.
template <auto count, auto getAt>
std::vector<int32_t> collect(KeywordList* list, int32_t id) {
  std::vector<int32_t> ids(count(list, id));
  for (int32_t index = 0; index < std::ssize(ids); ++index) getAt(list, id, index, &ids[index]);
  return ids;
}

}  // namespace

void CCategoryTree::reset() {
  const std::scoped_lock guard(treeLock_);
  keywordTree_ = makeKeywordList();
}

CInterfacePtr<IPack> CCategoryTree::listToLimitedPack(KeywordSelection members, KeywordSelection context) const {
  OwnedHandle pack;
  // The keyword function writes into a handle of its own, so the pack is built after the lock is
  // released.
  return locked(dkwListToLimitedPack, members, context, pack.out()) ? newPack(pack.bytes()) : nullptr;
}

bool CCategoryTree::packToList(IPack* pack) {
  const auto bytes = OwnedHandle::copyOf(packs::LockedBytes(pack).bytes());
  KeywordList* loaded = nullptr;
  if (!bytes || !dkwPackToList(bytes, &loaded)) return false;
  // Unpacking is finished before the lock is taken, so readers wait only for the exchange. A
  // failure above leaves the old tree in place.
  const std::scoped_lock guard(treeLock_);
  keywordTree_.reset(loaded);
  return true;
}

bool CCategoryTree::newKeyword(const CXString& name, int32_t id, int32_t parentID, uint32_t type) {
  return locked(dkwNewKeyword, parentID, id, name, type);
}

bool CCategoryTree::newAliasKeyword(const CXString& name, int32_t parentID, int32_t originalID, int32_t id) {
  return locked(dkwNewAliasKeyword, parentID, originalID, id, name);
}

bool CCategoryTree::deleteKeyword(int32_t id) { return locked(dkwDeleteKeyword, id); }

bool CCategoryTree::renameKeyword(const CXString& name, int32_t id) { return locked(dkwSetName, id, name); }

bool CCategoryTree::setParent(int32_t id, int32_t parentID) { return locked(dkwSetParent, id, parentID); }

bool CCategoryTree::setType(int32_t id, uint32_t type) { return locked(dkwSetType, id, type); }

bool CCategoryTree::setAlias(int32_t id, int32_t originalID) { return locked(dkwSetAlias, id, originalID); }

bool CCategoryTree::assignReadAccess(std::span<const int32_t> ids, bool restricted) {
  return locked(dkwAssignReadAccess, ids, restricted);
}

int32_t CCategoryTree::countKeywords() const { return locked(dkwCountKeywords, false); }

bool CCategoryTree::idExists(int32_t id) const { return locked(dkwIDExists, id); }

bool CCategoryTree::nameExists(const CXString& name) const { return locked(dkwNameExists, name); }

std::optional<CCategoryTree::Keyword> CCategoryTree::getKeyword(int32_t id) const {
  Keyword keyword;
  if (!locked(dkwGetKeyword, false, id, nullptr, &keyword.parentID, &keyword.flags, &keyword.name, nullptr)) {
    return std::nullopt;
  }
  // 0 marks a category that isn't related. This is a second locked call, apart from the one that
  // filled the other fields.
  keyword.originalID = getAliasOriginal(id).value_or(0);
  return keyword;
}

std::optional<int32_t> CCategoryTree::getAliasOriginal(int32_t id) const {
  int32_t originalID = 0;
  return locked(dkwGetAliasOriginal, id, &originalID) ? std::optional(originalID) : std::nullopt;
}

// A category without an original maps to itself, which ends the loop on its second visit. With 5
// standing for 3 and 3 for 1, the steps are 5, 3, 1, 1 and the result is 1. A circle of 5 and 3
// also ends, with the category where it began.
int32_t CCategoryTree::getAssigned(int32_t id) const {
  // A damaged tree may lead round in a circle.
  std::unordered_set<int32_t> visited;
  while (visited.insert(id).second) id = getAliasOriginal(id).value_or(id);
  return id;
}

std::vector<int32_t> CCategoryTree::getAllAliases(std::span<const int32_t> ids) const {
  std::unordered_set<int32_t> known(ids.begin(), ids.end());
  std::vector<int32_t> found(ids.begin(), ids.end());
  // `found` is also the queue: aliases appended here are searched in their turn. With 2 standing
  // for 1 and 3 for 2, the input {1} grows to {1, 2, 3} and the result is {2, 3}. The loop uses an
  // index because push_back may move the items.
  for (size_t next = 0; next < found.size(); ++next) {
    for (const int32_t alias : getAliases(found[next])) {
      if (known.insert(alias).second) found.push_back(alias);
    }
  }
  // The given categories were only the start of the search. One of them that stands for another
  // isn't reported either, since it was known from the beginning.
  found.erase(found.begin(), found.begin() + std::ssize(ids));
  return found;
}

std::vector<int32_t> CCategoryTree::getKids(int32_t id) const {
  return locked(collect<dkwCountKids, dkwGetIndKid>, id);
}

std::vector<int32_t> CCategoryTree::getAliases(int32_t originalID) const {
  return locked(collect<dkwCountAliases, dkwGetIndAlias>, originalID);
}

std::vector<int32_t> CCategoryTree::getThisAndAllKids(int32_t id) const {
  OwnedHandle ids;
  locked(dkwGetThisAndAllKids, id, ids.out());
  return fromSet(ids);
}

bool CCategoryTree::isAllowedParent(int32_t id, int32_t parentID) const {
  return locked(dkwIsAllowedParent, id, parentID);
}

bool CCategoryTree::addAllAbove(Handle ids, int32_t id) const { return locked(dkwAddAllAbove, id, ids); }

bool CCategoryTree::addAllKids(Handle ids, int32_t id, AliasMode mode) const {
  return locked(dkwAddAllKids, id, mode, ids);
}

std::optional<std::vector<int32_t>> CCategoryTree::addSubTrees(std::span<const int32_t> ids) const {
  const OwnedHandle set = toSet(ids);
  // The call extends the set in place, so it works on a copy of the caller's IDs.
  if (!set || !locked(dkwAddSubTrees, set)) return std::nullopt;
  return fromSet(set);
}

std::optional<std::vector<int32_t>> CCategoryTree::addAllParents(std::span<const int32_t> ids) const {
  const OwnedHandle set = toSet(ids);
  // A handle of its own for the result keeps the given categories apart from their ancestors.
  const OwnedHandle parents = OwnedHandle::create();
  if (!set || !parents || !locked(dkwAddAllParents, set, parents)) return std::nullopt;
  return fromSet(parents);
}
