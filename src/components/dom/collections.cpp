/*
 * Implements the node lists and attribute maps that the DOM hands out. A list is a snapshot of
 * node pointers taken when it is made, whereas a map reads its owner's `attributeList` at each
 * call and so shows later changes. Both store plain pointers or references to nodes, and hold a
 * counted interface of one node to keep these valid.
 */
#include "components/dom/collections.h"

#include "platform/com/com_object.h"

namespace dom {
namespace {

// A negative index turns into a huge unsigned number, so -1 fails the same comparison as an index
// past the end.
HRESULT handOutItem(const std::vector<Node*>& nodes, int32_t index, IDOMNode** node) {
  return handOut(static_cast<size_t>(index) < nodes.size() ? nodes[index] : nullptr, node);
}

class NodeList final : public ComObject<IDOMNodeList> {
 public:
  NodeList(Node& root, std::vector<Node*> nodes) : root_(root.asInterface()), nodes_(std::move(nodes)) {}

  HRESULT item(int32_t index, IDOMNode** node) override { return handOutItem(nodes_, index, node); }
  HRESULT length(int32_t* count) override { return give(nodes_.size(), count); }

 private:
  // `nodes_` holds no references of its own; this one keeps the document, and with it the nodes,
  // alive.
  const CInterfacePtr<IDOMNode> root_;
  const std::vector<Node*> nodes_;
};

// Removing an item shifts the indices of those behind it, so a caller that removes while counting
// upwards skips some.
class AttributeMap final : public ComObject<IDOMNamedNodeMap> {
 public:
  explicit AttributeMap(Node& owner) : reference_(owner.asInterface()), owner_(owner) {}

  HRESULT getNamedItem(const CXString& name, IDOMNode** node) override {
    return handOut(owner_.findAttribute(name), node);
  }
  // `putAttribute` refuses null and anything but a free attribute of the same tree.
  HRESULT setNamedItem(IDOMNode* node) override { return toResult(owner_.putAttribute(Node::of(node))); }
  HRESULT removeNamedItem(const CXString& name) override {
    // A name that is not found arrives as null, which `dropAttribute` reports as a failure.
    return toResult(owner_.dropAttribute(owner_.findAttribute(name)));
  }
  HRESULT item(int32_t index, IDOMNode** node) override { return handOutItem(owner_.attributeList, index, node); }
  HRESULT getNamedItemNS(const CXString& uri, const CXString& localName, IDOMNode** node) override {
    return handOut(owner_.findAttribute(uri, localName.view()), node);
  }
  // Nothing differs here, as `putAttribute` already matches by namespace and local name.
  HRESULT setNamedItemNS(IDOMNode* node) override { return setNamedItem(node); }
  HRESULT removeNamedItemNS(const CXString& uri, const CXString& localName) override {
    return toResult(owner_.dropAttribute(owner_.findAttribute(uri, localName.view())));
  }
  HRESULT length(int32_t* count) override { return give(owner_.attributeList.size(), count); }

 private:
  const CInterfacePtr<IDOMNode> reference_;
  Node& owner_;
};

bool matches(const CXString& pattern, std::u16string_view text) {
  return pattern.view() == u"*" || pattern.view() == text;
}

template <class Predicate>
CInterfacePtr<IDOMNodeList> collectElements(Node& root, Predicate wanted) {
  std::vector<Node*> found;
  // The walk starts at the first child, so `root` itself is never among the results.
  for (Node* node = root.first; node; node = node->nextBelow(root)) {
    if (node->type == DOMNodeType::kElement && wanted(*node)) found.push_back(node);
  }
  return makeObject<NodeList>(root, std::move(found));
}

}  // namespace

// Children of every type are listed, text and comments included. Attributes are not, as they are
// kept apart from the child chain.
CInterfacePtr<IDOMNodeList> childrenOf(Node& parent) {
  std::vector<Node*> children;
  for (Node* child = parent.first; child; child = child->next) children.push_back(child);
  return makeObject<NodeList>(parent, std::move(children));
}

// The name is compared in its stored form, in which "#" follows a prefix: "p#a" finds such an
// element and "a" does not.
CInterfacePtr<IDOMNodeList> elementsBelow(Node& root, const CXString& name) {
  return collectElements(root, [&](const Node& element) { return matches(name, element.qualified->view()); });
}

CInterfacePtr<IDOMNodeList> elementsBelow(Node& root, const CXString& uri, const CXString& localName) {
  return collectElements(root, [&](const Node& element) {
    // Each part has its own wildcard, so "*" with "a" finds every `a` whatever its namespace.
    return matches(uri, element.uri->view()) && matches(localName, element.nameWithoutPrefix());
  });
}

CInterfacePtr<IDOMNamedNodeMap> attributesOf(Node& node) { return makeObject<AttributeMap>(node); }

}  // namespace dom
