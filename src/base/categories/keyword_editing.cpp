// Changing a keyword list.
#include <atomic>

#include "base/categories/keyword_tree.h"
#include "base/error/error.h"
#include "base/text/cxstring.h"

using keywords::Node;

namespace {

constinit std::atomic<bool> mastersStayExpanded = false;

void attach(KeywordList* list, Node* node, Node* parent) {
  list->link(node, parent);
  list->setFlags(parent, parent->flags & ~kwNoVisibleKids);
}

bool add(KeywordList* list, int32_t parentID, int32_t id, const CXString& name, uint32_t flags, int32_t originalID) {
  if (list->find(id)) return true;
  Node* parent = list->findParent(parentID);
  if (!parent) return fail(Error::kCategoryNotFound);
  Node* node = list->create(id, name.view(), flags | kwExpanded, originalID);
  if (!node) return fail(Error::kBadArgument);
  attach(list, node, parent);
  return true;
}

bool setExpanded(KeywordList* list, Node* node, bool expanded) {
  if (node) list->setFlags(node, expanded ? node->flags | kwExpanded : node->flags & ~kwExpanded);
  return node != nullptr;
}

}  // namespace

bool dkwNew(KeywordList** list) {
  *list = makeKeywordList().release();
  return true;
}

void dkwDispose(KeywordList* list) { delete list; }
KeywordListPtr makeKeywordList() { return KeywordListPtr(new KeywordList); }

void dkwRepair(KeywordList* list) {
  for (Node* node : list->all().unsorted()) list->setFlags(node, node->flags);
}

bool dkwNewKeyword(KeywordList* list, int32_t parentID, int32_t id, const CXString& name, uint32_t flags) {
  return add(list, parentID, id, name, flags, 0);
}

bool dkwNewAliasKeyword(KeywordList* list, int32_t parentID, int32_t originalID, int32_t id, const CXString& name) {
  return add(list, parentID, id, name, kwAlias, originalID);
}

bool dkwDeleteKeyword(KeywordList* list, int32_t id) {
  Node* node = list->find(id);
  if (!node) return fail(Error::kCategoryNotFound);
  if (!node->kids.empty()) return fail(Error::kCategoryHasKids, node->name);
  list->destroy(node);
  return true;
}

bool dkwDeleteKeywordRecursive(KeywordList* list, int32_t id) {
  Node* node = list->find(id);
  if (!node) return fail(Error::kCategoryNotFound);
  const std::vector<Node*> subtree = KeywordList::subtreeOf(node);
  std::for_each(subtree.rbegin(), subtree.rend(), [&](Node* last) { list->destroy(last); });
  return true;
}

bool dkwSetName(KeywordList* list, int32_t id, const CXString& name) {
  Node* node = list->find(id);
  if (!node) return true;
  Node* parent = node->parent;
  list->unlink(node);
  list->rename(node, name.view());
  attach(list, node, parent);
  return true;
}

bool dkwIsAllowedParent(KeywordList* list, int32_t id, int32_t parentID) {
  const Node* parent = list->findParent(parentID);
  if (!parent || parent->has(kwAlias | kwReadOnly)) return false;
  for (; parent->id != 0; parent = parent->parent) {
    if (parent->id == id) return false;
  }
  return true;
}

bool dkwSetParent(KeywordList* list, int32_t id, int32_t parentID) {
  Node* node = list->find(id);
  Node* parent = list->findParent(parentID);
  if (!node || !parent) return false;
  if (!dkwIsAllowedParent(list, id, parentID)) return fail(Error::kCategoryParentNotAllowed, parent->name);
  list->unlink(node);
  attach(list, node, parent);
  return true;
}

bool dkwSetType(KeywordList* list, int32_t id, uint32_t type) {
  Node* node = list->find(id);
  if (!node) return false;
  list->setFlags(node, (node->flags & ~kwTypeBits) | (type & kwTypeBits));
  if (!node->has(kwAlias)) list->setOriginal(node, 0);
  const auto isHidden = [](const Node* kid) { return kid->has(kwHidden); };
  if (isHidden(node) && std::ranges::all_of(node->parent->kids.unsorted(), isHidden)) {
    list->setFlags(node->parent, node->parent->flags | kwNoVisibleKids);
  }
  return true;
}

bool dkwSetAlias(KeywordList* list, int32_t id, int32_t originalID) {
  Node* node = list->find(id);
  if (!node) return false;
  if (!node->has(kwAlias)) {
    const KeywordList::Nodes aliases = list->aliasesOf(id);
    for (Node* alias : std::vector(aliases.begin(), aliases.end())) list->setOriginal(alias, originalID);
  }
  list->setOriginal(node, originalID);
  list->setFlags(node, (node->flags & ~kwKindBits) | kwAlias);
  return true;
}

bool dkwCollapse(KeywordList* list, int32_t id) { return setExpanded(list, list->find(id), false); }
bool dkwExpand(KeywordList* list, int32_t id) { return setExpanded(list, list->find(id), true); }

void dkwCollapseAll(KeywordList* list) {
  for (Node* node : list->all().unsorted()) {
    if (node->isOpen() && !(mastersStayExpanded && node->has(kwMaster))) setExpanded(list, node, false);
  }
}

void dkwExpandAll(KeywordList* list) {
  for (Node* node : list->all().unsorted()) setExpanded(list, node, true);
}

bool dkwSetMasterCategorySearchPane(bool on) { return mastersStayExpanded = on; }
