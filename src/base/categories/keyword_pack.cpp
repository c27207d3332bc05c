/*
 * Turns a keyword list into a record of parallel columns and back. Writing goes through the
 * categories in name order and adds one entry to each column, except that only aliases have an
 * original. Reading first checks the lengths, then creates all nodes, then links them to their
 * parents, and at last makes sure that the root reaches every one. The new list is handed to the
 * caller only after all of that has succeeded.
 */
#include "base/categories/keyword_pack.h"

#include "base/categories/keyword_tree.h"
#include "base/error/error.h"
#include "base/pack/pack.h"

using keywords::Node;

namespace {

constexpr FourCC kIDsKey = "ID# "_fcc;
constexpr FourCC kFlagsKey = "FLG#"_fcc;
constexpr FourCC kDepthsKey = "LVL#"_fcc;
constexpr FourCC kParentsKey = "PAR#"_fcc;
constexpr FourCC kOriginalsKey = "ORG#"_fcc;
constexpr FourCC kNamesKey = "NAM#"_fcc;
constexpr std::array kKeys = {kIDsKey, kFlagsKey, kDepthsKey, kParentsKey, kOriginalsKey, kNamesKey};

/// One entry for each category in name order; `originals` has one for each alias.
struct Columns {
  std::vector<int32_t> ids;
  std::vector<int32_t> flags;
  std::vector<int32_t> depths;
  std::vector<int32_t> parents;
  std::vector<int32_t> originals;
};

// An absent selection takes every category, an empty one none. The binary search needs the ids in
// ascending order.
bool selects(const KeywordSelection& selection, const Node* node) {
  return !selection || std::ranges::binary_search(*selection, node->id);
}

// Gives 0 for a category that is hidden or has no row in the visible walk; real depths start at 1.
int32_t visibleDepth(KeywordList* list, const Node* node) {
  return !node->has(kwHidden) && list->rows().rowOf(*node, true) ? list->rows().depthOf(*node) : 0;
}

std::u16string nameOf(PackView item) {
  const std::vector<char16_t> units = item.asArray<char16_t>();
  return {units.begin(), units.end()};
}

/// Last first: of equal names the newest comes first, and they are to keep the pack's order.
bool createNodes(KeywordList* list, Columns& columns, std::span<const PackView> names) {
  const auto aliasCount = std::ranges::count_if(columns.flags, [](uint32_t flags) { return flags & kwAlias; });
  if (aliasCount > std::ssize(columns.originals)) return false;
  list->reserve(names.size());
  // The originals have no entry for other categories, so they are consumed backwards in step with
  // the loop. With the flags alias, plain, alias and the originals 20, 30, entry 2 takes 30, entry
  // 1 gets 0 and entry 0 takes 20. The count check above keeps this from running past the start.
  auto original = columns.originals.begin() + aliasCount;
  for (size_t i = names.size(); i-- > 0;) {
    const int32_t originalID = columns.flags[i] & kwAlias ? *--original : 0;
    if (!list->create(columns.ids[i], nameOf(names[i]), columns.flags[i], originalID)) return false;
  }
  return true;
}

/// Sorts nothing: the kids of most categories are never shown.
size_t countBelow(Node& root) {
  std::vector<Node*> reached{&root};
  for (size_t next = 0; next < reached.size(); ++next) {
    const auto kids = reached[next]->kids.unsorted();
    reached.insert(reached.end(), kids.begin(), kids.end());
  }
  return reached.size() - 1;
}

bool linkNodes(KeywordList* list, const Columns& columns) {
  // A second pass, because a parent may come after its kid in name order and must exist before the
  // kid can be linked.
  for (size_t i = 0; i < columns.ids.size(); ++i) {
    Node* parent = list->findParent(columns.parents[i]);
    if (!parent) return false;
    list->link(list->find(columns.ids[i]), parent);
  }
  // The nodes of a cycle cannot be reached from the root.
  return countBelow(list->root()) == columns.ids.size();
}

bool readTree(PackView record, KeywordList* list) {
  std::vector<PackView> names;
  PackIterator name = record[kNamesKey].begin();
  for (; name != std::default_sentinel; ++name) names.push_back(name->value);
  if (name.damaged() || !record[kNamesKey].isList()) return false;

  // The loops that follow index these columns by the number of names, so the lengths must agree
  // first. The originals are checked against the number of aliases instead. Depths must have the
  // right length, but their values are not used.
  for (const FourCC key : {kIDsKey, kFlagsKey, kDepthsKey, kParentsKey}) {
    if (record[key].data().size() != names.size() * sizeof(int32_t)) return false;
  }
  Columns columns{.ids = record[kIDsKey].asArray<int32_t>(),
                  .flags = record[kFlagsKey].asArray<int32_t>(),
                  .parents = record[kParentsKey].asArray<int32_t>(),
                  .originals = record[kOriginalsKey].asArray<int32_t>()};
  return createNodes(list, columns, names) && linkNodes(list, columns);
}

}  // namespace

bool dkwListToLimitedPack(KeywordList* list, KeywordSelection writeable, KeywordSelection readable, Handle* pack) {
  const auto included = [&](const Node* node) { return selects(writeable, node) || selects(readable, node); };
  // Leaving `readable` out means that everything is written, so no category can lose its kids.
  const bool partial =
      readable && std::ssize(*readable) + (writeable ? std::ssize(*writeable) : 0) != list->all().count();

  Columns columns;
  Pack names = Pack::list();
  for (const Node* node : list->all().sorted()) {
    if (!included(node)) continue;
    uint32_t flags = node->flags;
    if (!selects(writeable, node)) flags |= kwReadOnly;
    // A category whose kids all stay behind keeps `kwHasKids`, but this flag stops it from
    // counting as open. One without kids gets it too.
    if (partial && std::ranges::none_of(node->kids.unsorted(), included)) flags |= kwNoVisibleKids;
    columns.ids.push_back(node->id);
    columns.flags.push_back(static_cast<int32_t>(flags));
    columns.depths.push_back(visibleDepth(list, node));
    columns.parents.push_back(node->parent->id);
    if (node->has(kwAlias)) columns.originals.push_back(node->originalID);
    if (!names.appendString(node->name)) return false;
  }

  Pack record = Pack::record();
  return record.putLongs(kIDsKey, columns.ids) && record.putLongs(kFlagsKey, columns.flags) &&
         record.putLongs(kDepthsKey, columns.depths) && record.putLongs(kParentsKey, columns.parents) &&
         record.putLongs(kOriginalsKey, columns.originals) && record.putPack(kNamesKey, names) && record.handOut(pack);
}

bool dkwListToPack(KeywordList* list, Handle* pack) {
  return dkwListToLimitedPack(list, std::nullopt, std::nullopt, pack);
}

bool dkwPackToList(ConstHandle pack, KeywordList** list) {
  bool complete = true;
  for (const FourCC key : kKeys) {
    bool present = false;
    if (!upkRecHasKey(pack, key, &present)) return false;
    // Goes on after a missing item, since that is no failure: the result is then an empty list.
    complete = complete && present;
  }
  KeywordListPtr result = makeKeywordList();
  // On failure `result` disposes of the half-built list, and `*list` is left as it was.
  if (complete && !readTree(PackView(pack), result.get())) return fail(Error::kBadArgument);
  *list = result.release();
  return true;
}
