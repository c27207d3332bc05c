/*
 * Keeps the DOM tree in shape: parent, sibling and attribute links, name lookup, copying and
 * lifetime. Changes to children pass through `insert`, `replace` and `remove`, which check
 * everything before they alter a link, and call the `childInserted` and `childRemoved` hooks
 * afterwards. A removed node loses its links but still belongs to its tree. Attributes are held in
 * `attributeList` with an `attributeOwner`, outside the child chain.
 */
#include "components/dom/node.h"

#include <algorithm>

namespace dom {
namespace {

constexpr char16_t kPrefixSeparator = u'#';

bool isNamed(const Node& node) { return node.type == DOMNodeType::kElement || node.type == DOMNodeType::kAttribute; }

bool contains(const Node& ancestor, const Node* node) {
  // A node without children can contain nothing but itself, which spares the walk to the top when
  // leaves are added deep in a tree.
  if (!ancestor.first) return node == &ancestor;
  while (node && node != &ancestor) node = node->parent;
  return node != nullptr;
}

void link(Node& parent, Node& child, Node* before) {
  // Detaching comes first because it may change `before->previous`: when `a` moves to just before
  // its neighbour `b`, that pointer is `a` itself until then.
  if (child.parent) child.parent->remove(&child);
  child.parent = &parent;
  child.next = before;
  child.previous = before ? before->previous : parent.last;
  (child.previous ? child.previous->next : parent.first) = &child;
  (before ? before->previous : parent.last) = &child;
  parent.childInserted(child);
}

// Refuses null, nodes of another tree, documents as children and attributes as parents. The last
// test prevents cycles, including a node placed in itself.
bool mayAdopt(const Node& parent, const Node* child) {
  return child && &child->tree == &parent.tree && child->type != DOMNodeType::kDocument &&
         parent.type != DOMNodeType::kAttribute && !contains(*child, &parent);
}

}  // namespace

Node* Node::of(IUnknown* object) {
  void* node = nullptr;
  return object && SUCCEEDED(object->QueryInterface(kIID, &node)) ? static_cast<Node*>(node) : nullptr;
}

// "p#a" gives "p"; a name without a separator, or a node that is neither element nor attribute,
// gives an empty view.
std::u16string_view Node::namePrefix() const {
  const size_t separator = qualified->view().find(kPrefixSeparator);
  if (!isNamed(*this) || separator == std::u16string_view::npos) return {};
  return qualified->view().substr(0, separator);
}

std::u16string_view Node::nameWithoutPrefix() const {
  if (!isNamed(*this)) return {};
  const size_t separator = qualified->view().find(kPrefixSeparator);
  return qualified->view().substr(separator == std::u16string_view::npos ? 0 : separator + 1);
}

bool Node::hasName(const CXString& namespaceUri, std::u16string_view local) const {
  return *uri == namespaceUri && nameWithoutPrefix() == local;
}

bool Node::insert(Node* child, Node* before) {
  // A null `before` means the end. The child itself is refused as the position, since `link` would
  // detach it and then use its cleared links.
  if (!mayAdopt(*this, child) || child == before || (before && before->parent != this)) return false;
  // Each `link` takes the first child out of the fragment, so the loop ends with the fragment
  // empty and the order kept.
  if (child->type == DOMNodeType::kDocumentFragment) {
    while (child->first) link(*this, *child->first, before);
  } else {
    link(*this, *child, before);
  }
  return true;
}

bool Node::replace(Node* child, Node* old) {
  if (!mayAdopt(*this, child) || !old || old->parent != this) return false;
  // Has to be read before `remove` clears `old->next`. If the new child is that neighbour, the
  // position moves one further: replacing `a` by `b` in a, b, c inserts before `c`.
  Node* before = old->next == child ? child->next : old->next;
  return remove(old) && insert(child, before);
}

bool Node::remove(Node* child) {
  if (!child || child->parent != this) return false;
  (child->previous ? child->previous->next : first) = child->next;
  (child->next ? child->next->previous : last) = child->previous;
  child->parent = nullptr;
  child->previous = nullptr;
  child->next = nullptr;
  // The hook runs when the child is fully detached.
  childRemoved(*child);
  return true;
}

void Node::joinTexts() {
  for (Node* child = first; child;) {
    // Steps on before the node is handled, because `remove` clears its `next`.
    Node& node = *std::exchange(child, child->next);
    if (node.type != DOMNodeType::kText) {
      node.joinTexts();
    } else if (node.previous && node.previous->type == DOMNodeType::kText) {
      // Adjacent texts gather in the first of them: "x" and "y" become "xy". An empty text with no
      // text before it is dropped below.
      node.previous->content += node.content;
      remove(&node);
    } else if (node.content.isEmpty()) {
      remove(&node);
    }
  }
}

// Preorder: the first child, else the next sibling of the node or of its nearest ancestor below
// `root`. The node must be `root` or lie below it, or the climb would run past the top.
Node* Node::nextBelow(const Node& root) const {
  if (first) return first;
  for (const Node* node = this; node != &root; node = node->parent) {
    if (node->next) return node->next;
  }
  return nullptr;
}

Node* Node::copyInto(Tree& target, bool deep) const {
  Node* copy = target.create(type, *uri, *qualified, content);
  if (!copy) return nullptr;
  // Attributes are copied even when `deep` is false.
  for (const Node* attribute : attributeList) {
    if (!copy->putAttribute(attribute->copyInto(target, false))) return nullptr;
  }
  for (const Node* child = first; deep && child; child = child->next) {
    // `insert` refuses null, so a failed copy further down ends the whole copy.
    if (!copy->insert(child->copyInto(target, true), nullptr)) return nullptr;
  }
  return copy;
}

Node* Node::findAttribute(const CXString& qualifiedName) const {
  const auto found = std::ranges::find_if(attributeList, [&](Node* node) { return *node->qualified == qualifiedName; });
  return found == attributeList.end() ? nullptr : *found;
}

Node* Node::findAttribute(const CXString& namespaceUri, std::u16string_view local) const {
  const auto found =
      std::ranges::find_if(attributeList, [&](Node* node) { return node->hasName(namespaceUri, local); });
  return found == attributeList.end() ? nullptr : *found;
}

bool Node::putAttribute(Node* attribute) {
  if (type != DOMNodeType::kElement || !attribute) return false;
  if (attribute->type != DOMNodeType::kAttribute || &attribute->tree != &tree) return false;
  // An attribute that is already here needs no work; one in use by another element is refused and
  // must be dropped there first.
  if (attribute->attributeOwner) return attribute->attributeOwner == this;

  // The old attribute gives up its slot to the new one, so the order of the list stays the same.
  if (Node* old = findAttribute(*attribute->uri, attribute->nameWithoutPrefix())) {
    old->attributeOwner = nullptr;
    *std::ranges::find(attributeList, old) = attribute;
  } else {
    attributeList.push_back(attribute);
  }
  attribute->attributeOwner = this;
  return true;
}

bool Node::dropAttribute(Node* attribute) {
  // Nothing is erased for null or for another element's attribute, and the owner is then left
  // alone.
  if (std::erase(attributeList, attribute) == 0) return false;
  attribute->attributeOwner = nullptr;
  return true;
}

// Relies on the document being the tree's first node and on the tree having at least one.
Node* Tree::document() const { return nodes_.front()->type == DOMNodeType::kDocument ? nodes_.front().get() : nullptr; }

uint32_t Tree::release() {
  // The count is copied because the member is gone after `delete this`.
  const uint32_t left = --references_;
  if (left == 0) delete this;
  return left;
}

}  // namespace dom
