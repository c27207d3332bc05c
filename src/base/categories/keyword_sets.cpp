/*
 * Works out sets of category ids by walking the tree, and sets the flags that decide which
 * categories are hidden or read-only. Most functions copy a value list into a vector, extend it
 * with the help of KidWalk or by climbing the parents, and write it back or hand out a new list.
 * Climbs end at the root, whose id is 0. Aliases can point at a category above themselves, so
 * walks that follow them rely on KidWalk to enter nothing twice.
 */
#include "base/categories/keyword_sets.h"

#include <unordered_set>

#include "base/categories/keyword_tree.h"
#include "base/containers/value_list.h"

using keywords::Node;

namespace {

using IDs = std::vector<int32_t>;
using IDSet = std::unordered_set<int32_t>;

IDs load(ConstHandle list) {
  const std::span<const int32_t> ids = handleItems<int32_t>(list);
  return {ids.begin(), ids.end()};
}

bool store(const IDs& ids, Handle list) {
  return ummFillHdlFromPtr(ids.data(), static_cast<int32_t>(bytesOf(ids).size()), list);
}

// Sorting must come first, because `std::unique` removes only neighbours that are equal: 5, 3, 5
// becomes 3, 5.
bool storeSorted(IDs ids, Handle list) {
  std::ranges::sort(ids);
  ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
  return store(ids, list);
}

bool handOut(const IDs& ids, Handle* list) { return OwnedHandle::copyOf(bytesOf(ids)).handOut(list); }

// Every id that is left can be looked up without a test for null. Order and duplicates are kept.
IDs loadKnown(KeywordList* list, ConstHandle handle) {
  IDs ids = load(handle);
  std::erase_if(ids, [&](int32_t id) { return !list->find(id); });
  return ids;
}

void appendIDs(KeywordList::Nodes nodes, IDs& ids) {
  for (const Node* node : nodes) ids.push_back(node->id);
}

/// Walks depth first below several categories, and below each only once, however aliases lead in circles.
class KidWalk {
 public:
  /// The kids come before whatever is still waiting. Null is allowed.
  void enter(Node* node) {
    // Entering a category again does nothing, and that is what ends a walk through aliases in a
    // circle.
    if (!node || node->kids.empty() || !entered_.insert(node->id).second) return;
    const KeywordList::Nodes kids = node->kids.sorted();
    // The next node is taken from the back, so the kids go in reversed to come out in order.
    waiting_.insert(waiting_.end(), kids.rbegin(), kids.rend());
  }

  /// Null at the end. The walk goes on below the node that it gives.
  Node* next() {
    if (waiting_.empty()) return nullptr;
    Node* node = waiting_.back();
    waiting_.pop_back();
    // The node's own kids are queued before the caller sees it. Whatever the caller then enters,
    // such as an alias's original, is walked ahead of them.
    enter(node);
    return node;
  }

 private:
  std::vector<Node*> waiting_;
  IDSet entered_;
};

// The climb starts at the parent, so a node that is itself in the set does not count. Null gives
// false.
bool hasAncestorIn(const IDSet& ids, const Node* node) {
  for (node = node ? node->parent : nullptr; node && node->id != 0; node = node->parent) {
    if (ids.contains(node->id)) return true;
  }
  return false;
}

// Gathers each original once, in the order in which the aliases are met, and walks below it in
// search of more aliases. The originals nested in others can be dropped only at the end, when all
// are known: if 10 and 12 are found and 12 lies below 10, just 10 remains. The id of an original
// that no longer exists stays in the result.
IDs missingOriginals(KeywordList* list, Node* top) {
  IDs originals;
  IDSet found;
  const auto addsOriginal = [&](const Node* node) {
    if (!node->has(kwAlias) || !found.insert(node->originalID).second) return false;
    originals.push_back(node->originalID);
    return true;
  };

  KidWalk walk;
  walk.enter(top);
  if (addsOriginal(top) && top->has(kwHasKids)) walk.enter(list->find(top->originalID));
  while (const Node* node = walk.next()) {
    if (addsOriginal(node)) walk.enter(list->find(node->originalID));
  }
  std::erase_if(originals, [&](int32_t id) { return hasAncestorIn(found, list->find(id)); });
  return originals;
}

}  // namespace

// Everything is shut first, then each listed category and the path above it is opened. Earlier
// rights are therefore lost, and an empty span leaves the whole list hidden and read-only.
bool dkwAssignReadAccess(KeywordList* list, std::span<const int32_t> ids, bool /*propagate*/) {
  for (Node* node : list->all().unsorted()) list->setFlags(node, node->flags | kwHidden | kwReadOnly | kwNoVisibleKids);
  for (const int32_t id : ids) {
    Node* node = list->find(id);
    if (!node) continue;
    // `kwNoVisibleKids` stays set here until something below is opened. A kid listed later thus
    // still climbs past this category, and clears that flag without taking away its write access.
    list->setFlags(node, node->flags & ~(kwHidden | kwReadOnly));
    // Above an ancestor that an earlier id has opened, all are open.
    for (node = node->parent; node->id != 0 && node->has(kwNoVisibleKids); node = node->parent) {
      list->setFlags(node, node->flags & ~(kwHidden | kwNoVisibleKids));
    }
  }
  return ids.empty() || list->find(ids.back());
}

bool dkwGetMissingOriginals(KeywordList* list, int32_t id, Handle* originals) {
  Node* node = list->find(id);
  return node && handOut(missingOriginals(list, node), originals);
}

bool dkwMergeMissingOriginals(KeywordList* list, std::span<const int32_t> ids, Handle* merged) {
  IDs result(ids.begin(), ids.end());
  IDSet present(ids.begin(), ids.end());
  for (const int32_t id : ids) {
    Node* node = list->find(id);
    if (!node) return false;
    const IDs originals = missingOriginals(list, node);
    // Originals are appended in the reverse of the order in which they were found: ids 4 and 7,
    // where 4 leads to 10 and then 20, give 4, 7, 20, 10. Inserting into `present` also keeps out
    // an original that an earlier id has already brought in.
    std::copy_if(originals.rbegin(), originals.rend(), std::back_inserter(result),
                 [&](int32_t original) { return present.insert(original).second; });
  }
  return handOut(result, merged);
}

bool dkwGetThisAndAllKids(KeywordList* list, int32_t id, Handle* ids) {
  Node* node = list->find(id);
  if (!node) return false;
  IDs result;
  appendIDs(KeywordList::subtreeOf(node), result);
  return handOut(result, ids);
}

// Keeps what the set held and adds what lies below the category, but not the category itself
// unless an alias leads back to it. For an unknown id the set is still sorted and stored, though
// the result is false.
bool dkwAddAllKids(KeywordList* list, int32_t id, AliasMode mode, Handle ids) {
  IDs result = load(ids);
  KidWalk walk;
  walk.enter(list->find(id));
  while (const Node* node = walk.next()) {
    // When following, the alias's own id is left out and its original's is taken instead. Skipping
    // drops just the alias: next() has already queued any kids of its own.
    if (node->has(kwAlias) && mode == AliasMode::kFollow) {
      result.push_back(node->originalID);
      walk.enter(list->find(node->originalID));
    } else if (!node->has(kwAlias) || mode != AliasMode::kSkip) {
      result.push_back(node->id);
    }
  }
  return storeSorted(std::move(result), ids) && list->find(id);
}

bool dkwAddSubTrees(KeywordList* list, Handle ids) {
  IDs result = loadKnown(list, ids);
  KidWalk walk;
  // All are entered before the walk starts, so subtrees that overlap are walked once. Ids met
  // again below another are removed when storing.
  for (const int32_t id : result) walk.enter(list->find(id));
  while (const Node* node = walk.next()) result.push_back(node->id);
  return storeSorted(std::move(result), ids);
}

bool dkwAddAllParents(KeywordList* list, Handle ids, Handle parents) {
  const IDs given = loadKnown(list, ids);
  IDs result = loadKnown(list, parents);
  IDSet present(given.begin(), given.end());
  present.insert(result.begin(), result.end());
  // Iterates over a copy, since inserting into `present` may rehash it and invalidate its
  // iterators.
  for (const int32_t id : IDs(present.begin(), present.end())) {
    // The climb may stop at the first ancestor already present: either it was in one of the two
    // sets and has a climb of its own, or an earlier climb added it and went on from there.
    for (const Node* node = list->find(id)->parent; node->id != 0 && present.insert(node->id).second;) {
      result.push_back(node->id);
      node = node->parent;
    }
  }
  return storeSorted(given, ids) && storeSorted(std::move(result), parents);
}

bool dkwAddAllAbove(KeywordList* list, int32_t id, Handle ids) {
  const Node* node = list->find(id);
  if (!node) return false;
  for (node = node->parent; node->id != 0; node = node->parent) {
    // If appending fails, the ancestors added before stay in the list.
    if (uplGetIndex(ids, node->id) < 0 && !uplAppendToList(ids, node->id)) return false;
  }
  return true;
}

bool dkwAddRelated(KeywordList* list, int32_t originalID, Handle ids) {
  // Does not look whether an alias is in the list already, and stops at the first append that
  // fails.
  return std::ranges::all_of(list->aliasesOf(originalID), [&](Node* alias) { return uplAppendToList(ids, alias->id); });
}

bool dkwGetAllWriteableCategories(KeywordList* list, Handle ids) {
  IDs result;
  for (const Node* node : list->all().sorted()) {
    if (!node->has(kwReadOnly)) result.push_back(node->id);
  }
  // Stored in the order of the node set, without passing through storeSorted.
  return store(result, ids);
}
