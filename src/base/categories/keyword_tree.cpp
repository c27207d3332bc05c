/*
 * Owns the nodes of a category list and keeps the indexes by name and by original, the kids and
 * the cached rows in step with them. The indexes hold plain pointers into `nodes_`, which stay
 * good when the map grows, until the node is erased. A node is filed under values taken from its
 * own fields, so every change follows one pattern: leave the index, change the field, enter again.
 * New nodes are created first and linked afterwards. A change of the tree's shape discards the
 * rows, and the next call of rows() rebuilds them.
 */
#include "base/categories/keyword_tree.h"

#include "base/text/case_folding.h"

using keywords::Node;

namespace {

constexpr size_t kFoldedLength = 256;

// Names that agree in their first 256 code units after folding get the same key, so a lookup
// yields candidates that callers must compare in full.
std::u16string fold(std::u16string_view name) { return text::stripUpper(name.substr(0, kFoldedLength)); }
size_t hashOf(std::u16string_view foldedName) { return std::hash<std::u16string_view>()(foldedName); }

template <class Index>
KeywordList::Nodes lookUp(Index& index, typename Index::key_type key) {
  const auto found = index.find(key);
  return found == index.end() ? KeywordList::Nodes() : found->second.sorted();
}

// The key must be in the index. Sets that become empty are erased, so none linger for names or
// originals no longer in use.
template <class Index>
void removeFrom(Index& index, typename Index::key_type key, Node* node) {
  const auto found = index.find(key);
  found->second.remove(node);
  if (found->second.empty()) index.erase(found);
}

}  // namespace

Node* KeywordList::find(int32_t id) {
  const auto found = nodes_.find(id);
  return found == nodes_.end() ? nullptr : &found->second;
}

KeywordList::Nodes KeywordList::aliasesOf(int32_t originalID) { return lookUp(byOriginal_, originalID); }
KeywordList::Nodes KeywordList::namesakesOf(std::u16string_view name) {
  // Once built, the index is kept current by enterName and leaveName.
  if (!byNameHash_) {
    byNameHash_.emplace().reserve(nodes_.size());
    for (Node* node : all_.unsorted()) indexName(node);
  }
  return lookUp(*byNameHash_, hashOf(fold(name)));
}

Node* KeywordList::create(int32_t id, std::u16string_view name, uint32_t flags, int32_t originalID) {
  // Id 0 belongs to the root, which is not in `nodes_`.
  if (id == 0) return nullptr;
  const auto [entry, isNew] = nodes_.try_emplace(id);
  if (!isNew) return nullptr;
  Node* node = &entry->second;
  node->id = id;
  // A new node has no kids, so the flag is dropped whatever was given; link() sets it on the
  // parent.
  node->flags = flags & ~kwHasKids;
  node->originalID = originalID;
  enterName(node, name);
  enterAliases(node);
  return node;
}

void KeywordList::destroy(Node* node) {
  unlink(node);
  leaveName(node);
  leaveAliases(node);
  // The id is copied because `erase` takes its key by reference, and a reference to the node's own
  // field would die with the node.
  nodes_.erase(int32_t{node->id});
}

void KeywordList::link(Node* node, Node* parent) {
  node->parent = parent;
  parent->kids.add(node);
  parent->flags |= kwHasKids;
  forgetRows();
}

void KeywordList::unlink(Node* node) {
  node->parent->kids.remove(node);
  if (node->parent->kids.empty()) node->parent->flags &= ~kwHasKids;
  node->parent = nullptr;
  forgetRows();
}

// The alias set is left too, although its key stays the same, so that name and serial do not
// change while a set still holds the node.
void KeywordList::rename(Node* node, std::u16string_view name) {
  leaveName(node);
  leaveAliases(node);
  enterName(node, name);
  enterAliases(node);
}

// Expanding a category normally changes no more than `isOpen`, so the cached rows survive and are
// told of it. Hiding a category, or a change in whether it has kids, alters which rows exist, and
// the cache is dropped.
void KeywordList::setFlags(Node* node, uint32_t flags) {
  flags = node->kids.empty() ? flags & ~kwHasKids : flags | kwHasKids;
  const uint32_t changed = flags ^ node->flags;
  const bool wasOpen = node->isOpen();
  // leaveAliases looks at the node's flags, so it must run before they are replaced, and
  // enterAliases after.
  if (changed & kwAlias) leaveAliases(node);
  node->flags = flags;
  if (changed & kwAlias) enterAliases(node);
  if (changed & (kwHidden | kwHasKids)) forgetRows();
  if (rows_ && node->isOpen() != wasOpen) rows_->noteOpened(*node);
}

void KeywordList::setOriginal(Node* node, int32_t originalID) {
  // Must come before the assignment, because the old original is the key under which the alias is
  // filed.
  leaveAliases(node);
  node->originalID = originalID;
  enterAliases(node);
}

void KeywordList::enterName(Node* node, std::u16string_view name) {
  node->name = name;
  node->foldedName = fold(name);
  // Every entry takes a new serial, so a renamed node gets a higher one than all nodes named
  // before it.
  node->serial = ++lastSerial_;
  all_.add(node);
  if (byNameHash_) indexName(node);
}

void KeywordList::indexName(Node* node) {
  byNameHash_->try_emplace(hashOf(node->foldedName), keywords::kInNamesakes).first->second.add(node);
}

void KeywordList::leaveName(Node* node) {
  all_.remove(node);
  // The key is worked out from the stored folded name, so it is the same one that indexName used.
  if (byNameHash_) removeFrom(*byNameHash_, hashOf(node->foldedName), node);
}

void KeywordList::enterAliases(Node* node) {
  if (node->has(kwAlias)) byOriginal_.try_emplace(node->originalID, keywords::kInAliases).first->second.add(node);
}

void KeywordList::leaveAliases(Node* node) {
  if (node->has(kwAlias)) removeFrom(byOriginal_, node->originalID, node);
}

const keywords::Rows& KeywordList::rows() { return rows_ ? *rows_ : rows_.emplace(root_); }

// Kids are pushed in reverse so that the first is taken next: A with kids B and C, and D below B,
// gives A, B, D, C. A parent always precedes its kids, so going through the result backwards meets
// the kids first.
std::vector<Node*> KeywordList::subtreeOf(Node* node) {
  std::vector<Node*> subtree;
  for (std::vector<Node*> pending{node}; !pending.empty();) {
    subtree.push_back(pending.back());
    pending.pop_back();
    const Nodes kids = subtree.back()->kids.sorted();
    pending.insert(pending.end(), kids.rbegin(), kids.rend());
  }
  return subtree;
}
