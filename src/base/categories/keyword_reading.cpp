// Looking categories up, and walking a keyword list.
#include "base/categories/keyword_tree.h"
#include "base/error/error.h"
#include "base/text/case_folding.h"
#include "base/text/cxstring.h"

using keywords::Node;

namespace {

// Stands for the top level and not for a category, so dkwMasterCategoryExists reports it as found
// with id 0.
constexpr std::u16string_view kAllCategoriesName = u"$All";

/// Up to this many kids are quicker to look through than the namesakes, of which there may be thousands.
constexpr int32_t kFewKids = 32;

// T is deduced from the pointer alone, because `type_identity_t` keeps the value out of deduction;
// a plain 0 or a `bool` then converts to whatever the caller asked for.
template <class T>
void giveIfWanted(T* result, std::type_identity_t<T> value) {
  if (result) *result = value;
}

// `id` is left as it was when the index is negative or past the end.
bool giveIDAt(KeywordList::Nodes nodes, int32_t index, int32_t* id) {
  if (index < 0 || index >= std::ssize(nodes)) return false;
  *id = nodes[index]->id;
  return true;
}

// The first match in the order of the given nodes wins, and `id` is written only on a match.
template <class Matches>
bool giveFirstID(KeywordList::Nodes nodes, int32_t* id, Matches matches) {
  const auto found = std::ranges::find_if(nodes, matches);
  if (found != nodes.end()) giveIfWanted(id, (*found)->id);
  return found != nodes.end();
}

// The node must be linked to a parent. For a top-level category that is the root, whose id is 0.
void describe(const Node* node, int32_t* parentID, uint32_t* flags, CXString* name) {
  giveIfWanted(parentID, node->parent->id);
  giveIfWanted(flags, node->flags);
  if (name) *name = node->name;
}

/// From the top level down to the node.
std::vector<const Node*> pathTo(const Node* node) {
  std::vector<const Node*> path;
  // The root has id 0 and ends the climb, so it is in no path.
  for (; node->id != 0; node = node->parent) path.push_back(node);
  std::ranges::reverse(path);
  return path;
}

}  // namespace

bool dkwIDExists(KeywordList* list, int32_t id) { return list->find(id) != nullptr; }

// With neither row nor depth wanted, dkwGetKeyword answers before it touches the rows, so this
// works for hidden categories too and never causes the rows to be built.
bool dkwGetParent(KeywordList* list, int32_t id, int32_t* parentID) {
  return dkwGetKeyword(list, false, id, nullptr, parentID, nullptr, nullptr, nullptr);
}

bool dkwGetType(KeywordList* list, int32_t id, uint32_t* flags) {
  return dkwGetKeyword(list, false, id, nullptr, nullptr, flags, nullptr, nullptr);
}

bool dkwGetAliasOriginal(KeywordList* list, int32_t id, int32_t* originalID) {
  const Node* node = list->find(id);
  if (!node || !node->has(kwAlias)) return false;
  *originalID = node->originalID;
  return true;
}

int32_t dkwCountAliases(KeywordList* list, int32_t originalID) {
  return static_cast<int32_t>(list->aliasesOf(originalID).size());
}

bool dkwGetIndAlias(KeywordList* list, int32_t originalID, int32_t index, int32_t* id) {
  return giveIDAt(list->aliasesOf(originalID), index, id);
}

// Parent 0 counts the top-level categories. An unknown parent gives 0, just as one without kids
// does.
int32_t dkwCountKids(KeywordList* list, int32_t parentID) {
  const Node* parent = list->findParent(parentID);
  return parent ? parent->kids.count() : 0;
}

bool dkwGetIndKid(KeywordList* list, int32_t parentID, int32_t index, int32_t* id) {
  Node* parent = list->findParent(parentID);
  return parent && giveIDAt(parent->kids.sorted(), index, id);
}

// Both ways compare the name exactly, so case matters although the namesakes are gathered without
// regard to it. Namesakes come from the whole list, hence the test of the parent. Among kids of
// the same name the first in sorted order is given.
bool dkwGetNamedKid(KeywordList* list, int32_t parentID, const CXString& name, int32_t* id) {
  Node* parent = list->findParent(parentID);
  if (!parent) return false;
  const auto candidates = parent->kids.count() <= kFewKids ? parent->kids.sorted() : list->namesakesOf(name.view());
  return giveFirstID(candidates, id, [&](Node* node) { return node->parent == parent && node->name == name.view(); });
}

bool dkwNameExists(KeywordList* list, const CXString& name) {
  return giveFirstID(list->namesakesOf(name.view()), nullptr, [&](Node* node) { return node->name == name.view(); });
}

// Matches that are hidden, or lie below a hidden category, are left out. The others come in tree
// order, since whole paths are compared level by level from the top; a path that is the beginning
// of another sorts first, so a category precedes a match below it.
std::vector<int32_t> dkwFindByName(KeywordList* list, const CXString& name, bool ignoreCase) {
  const std::u16string folded = text::stripUpper(name.view());
  std::vector<std::vector<const Node*>> paths;
  for (const Node* node : list->namesakesOf(name.view())) {
    // Namesakes share no more than a hash of the folded start of their names, so the full name
    // must be compared here in either mode.
    if (ignoreCase ? text::stripUpper(node->name) != folded : node->name != name.view()) continue;
    auto path = pathTo(node);
    if (std::ranges::none_of(path, [](const Node* each) { return each->has(kwHidden); })) {
      paths.push_back(std::move(path));
    }
  }
  std::ranges::sort(paths, [](const auto& a, const auto& b) {
    return std::ranges::lexicographical_compare(a, b, keywords::comesBefore);
  });
  std::vector<int32_t> ids;
  for (const auto& path : paths) ids.push_back(path.back()->id);
  return ids;
}

// A category does not clash with itself: the one with the given `id` is passed over, so it can
// keep its name or change its case. Names that differ in accents may be among the namesakes, and
// compareUpper decides about them.
bool dkwMasterCategoryExists(KeywordList* list, int32_t id, const CXString& name, int32_t* foundID) {
  if (text::compareUpper(name.view(), kAllCategoriesName) == 0) {
    giveIfWanted(foundID, 0);
    return true;
  }
  return giveFirstID(list->namesakesOf(name.view()), foundID, [&](Node* node) {
    return node->has(kwMaster) && node->id != id && text::compareUpper(node->name, name.view()) == 0;
  });
}

int32_t dkwCountKeywords(KeywordList* list, bool visibleOnly) {
  return visibleOnly ? list->rows().countVisible() : list->all().count();
}

// Row and depth become 0 first, so they are defined even on failure. Parent, flags and name are
// filled in before the row is looked for: a hidden category still yields them, though the result
// is false if row or depth was asked for.
bool dkwGetKeyword(KeywordList* list, bool visibleOnly, int32_t id, int32_t* row, int32_t* parentID, uint32_t* flags,
                   CXString* name, int32_t* depth) {
  giveIfWanted(row, 0);
  giveIfWanted(depth, 0);
  const Node* node = list->find(id);
  if (!node) return false;
  describe(node, parentID, flags, name);
  if (!row && !depth) return true;

  // A hidden category has a position in the full walk, but it is refused here. Those below it have
  // none, and in the visible walk neither do those below a closed category.
  const auto walked = node->has(kwHidden) ? std::nullopt : list->rows().rowOf(*node, visibleOnly);
  if (!walked) return false;
  giveIfWanted(row, *walked);
  giveIfWanted(depth, list->rows().depthOf(*node));
  return true;
}

bool dkwGetIndKeyword(KeywordList* list, bool visibleOnly, int32_t row, int32_t* id, int32_t* parentID, uint32_t* flags,
                      CXString* name, int32_t* depth) {
  const auto rows = list->rows().slice(visibleOnly, row, 1);
  const Node* node = rows.empty() ? nullptr : list->find(rows.front().id);
  // An empty slice means that the row is negative or past the end. A hidden category does occupy a
  // row, but asking for it fails in the same way.
  if (!node || node->has(kwHidden)) return fail(Error::kCategoryNotFound);
  giveIfWanted(id, node->id);
  giveIfWanted(depth, rows.front().depth);
  describe(node, parentID, flags, name);
  return true;
}

// Hidden categories are passed over yet keep their positions and count towards `rowCount`: of rows
// 5, 6 and 7 with 6 hidden, the visitor gets 5 and 7. False means that the visitor stopped the
// walk.
bool dkwTraverse(KeywordList* list, bool visibleOnly, int32_t firstRow, int32_t rowCount, const KeywordVisitor& visit) {
  int32_t nextRow = std::max(firstRow, 0);
  for (const keywords::Rows::Row& row : list->rows().slice(visibleOnly, nextRow, rowCount)) {
    const int32_t position = nextRow++;
    // The slice is a copy that holds ids, and each is looked up only when its turn comes, so a
    // category that the visitor has deleted in the meantime is skipped.
    const Node* node = list->find(row.id);
    if (!node || node->has(kwHidden)) continue;
    const KeywordRecord record{node->id, node->parent->id, position, row.depth, node->flags, node->originalID};
    if (!visit(record, row.visible, node->name)) return false;
  }
  return true;
}
