// The nodes that a document can create.
#include "components/dom/node_object.h"

namespace dom {
namespace {

class Attribute final : public NodeObject<IDOMAttr> {
 public:
  using NodeObject::NodeObject;

  HRESULT name(CXString* result) override { return nodeName(result); }
  HRESULT value(CXString* result) override { return nodeValue(result); }
  HRESULT setValue(const CXString& text) override { return setNodeValue(text); }
  HRESULT specified(bool* result) override { return give(true, result); }
  HRESULT ownerElement(IDOMElement** element) override { return handOut(attributeOwner, element); }
};

class ProcessingInstruction final : public NodeObject<IDOMProcessingInstruction> {
 public:
  using NodeObject::NodeObject;

  HRESULT target(CXString* result) override { return nodeName(result); }
  HRESULT data(CXString* result) override { return nodeValue(result); }
};

HRESULT giveValue(const Node* attribute, CXString* value) {
  return attribute ? give(attribute->content, value) : E_FAIL;
}

HRESULT givePresence(const Node* attribute, bool* result) {
  return toResult(SUCCEEDED(give(attribute != nullptr, result)) && attribute);
}

class Element final : public NodeObject<IDOMElement> {
 public:
  using NodeObject::NodeObject;

  HRESULT getAttribute(const CXString& name, CXString* value) override { return giveValue(findAttribute(name), value); }
  HRESULT setAttribute(const CXString& name, const CXString& value) override {
    Node* existing = findAttribute(name);
    return existing ? give(value, &existing->content) : setAttributeNS({}, name, value);
  }
  HRESULT removeAttribute(const CXString& name) override { return toResult(dropAttribute(findAttribute(name))); }
  HRESULT getAttributeNode(const CXString& name, IDOMAttr** attribute) override {
    return handOut(findAttribute(name), attribute);
  }
  HRESULT setAttributeNode(IDOMAttr* attribute) override { return toResult(putAttribute(of(attribute))); }
  HRESULT removeAttributeNode(IDOMAttr* attribute) override { return toResult(dropAttribute(of(attribute))); }
  HRESULT getElementsByTagName(const CXString& name, IDOMNodeList** elements) override {
    return elementsBelow(*this, name).handOut(elements);
  }
  HRESULT getAttributeNS(const CXString& space, const CXString& local, CXString* value) override {
    return giveValue(findAttribute(space, local.view()), value);
  }
  HRESULT setAttributeNS(const CXString& space, const CXString& name, const CXString& value) override {
    return toResult(putAttribute(tree.create(DOMNodeType::kAttribute, space, name, value)));
  }
  HRESULT removeAttributeNS(const CXString& space, const CXString& local) override {
    return toResult(dropAttribute(findAttribute(space, local.view())));
  }
  HRESULT getAttributeNodeNS(const CXString& space, const CXString& local, IDOMAttr** attribute) override {
    return handOut(findAttribute(space, local.view()), attribute);
  }
  HRESULT setAttributeNodeNS(IDOMAttr* attribute) override { return setAttributeNode(attribute); }
  HRESULT getElementsByTagNameNS(const CXString& space, const CXString& local, IDOMNodeList** elements) override {
    return elementsBelow(*this, space, local).handOut(elements);
  }
  HRESULT hasAttribute(const CXString& name, bool* result) override {
    return givePresence(findAttribute(name), result);
  }
  HRESULT hasAttributeNS(const CXString& space, const CXString& local, bool* result) override {
    return givePresence(findAttribute(space, local.view()), result);
  }
  HRESULT tagName(CXString* name) override { return nodeName(name); }
};

Node* addNode(Tree& tree, DOMNodeType type) {
  using enum DOMNodeType;
  switch (type) {
    case kElement:
      return &tree.add<Element>(type);
    case kAttribute:
      return &tree.add<Attribute>(type);
    case kText:
      return &tree.add<NodeObject<IDOMText>>(type);
    case kCDATASection:
      return &tree.add<NodeObject<IDOMCDATASection>>(type);
    case kEntityReference:
      return &tree.add<NodeObject<IDOMNode>>(type);
    case kProcessingInstruction:
      return &tree.add<ProcessingInstruction>(type);
    case kComment:
      return &tree.add<NodeObject<IDOMComment>>(type);
    case kDocumentFragment:
      return &tree.add<NodeObject<IDOMDocumentFragment>>(type);
    default:
      return nullptr;
  }
}

}  // namespace

Node* Tree::create(DOMNodeType type, const CXString& uri, const CXString& name, const CXString& value) {
  Node* node = nodes_.size() < kMaxNodes ? addNode(*this, type) : nullptr;
  if (!node) return nullptr;
  node->uri = share(uri);
  node->qualified = share(name);
  node->content = value;
  return node;
}

}  // namespace dom
