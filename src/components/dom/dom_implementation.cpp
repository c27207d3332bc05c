/*
 * Builds documents and document types, each planted in a tree of its own. A document creates
 * further nodes through its tree, where they have no parent until the caller inserts them. It also
 * tracks its document element: the `childInserted` and `childRemoved` hooks, which the tree code
 * calls on each change of children, set and clear `root_` by comparing names with the document
 * type. The type therefore has to be in place before the elements are inserted.
 */
#include "components/dom/dom_implementation.h"

#include "components/dom/node_object.h"

namespace dom {
namespace {

using enum DOMNodeType;

class DocumentType final : public NodeObject<IDOMDocumentType> {
 public:
  explicit DocumentType(Tree& owner) : NodeObject(owner, kDocumentType) {}

  HRESULT name(CXString* result) override { return nodeName(result); }
  // The map over this node stays empty, because `putAttribute` takes attributes for elements
  // alone.
  HRESULT entities(IDOMNamedNodeMap** map) override { return attributesOf(*this).handOut(map); }
  HRESULT notations(IDOMNamedNodeMap** map) override { return attributesOf(*this).handOut(map); }
  HRESULT publicId(CXString* id) override { return give(publicName, id); }
  HRESULT systemId(CXString* id) override { return give(systemName, id); }
  HRESULT internalSubset(CXString* subset) override { return give(CXString(), subset); }

  CXString publicName;
  CXString systemName;
};

class Document final : public NodeObject<IDOMDocument>, public IDOMDocumentPrivate {
 public:
  explicit Document(Tree& owner) : NodeObject(owner, kDocument) {}

  HRESULT QueryInterface(const IID& iid, void** object) override {
    // A null `object` is left to the base class as well, so the lines below can write to it.
    if (!object || iid != IDOMDocumentPrivate::kIID) return NodeObject::QueryInterface(iid, object);
    AddRef();
    return give(static_cast<IDOMDocumentPrivate*>(this), object);
  }
  // Both interfaces have to share one count, or the object could be deleted while the other is
  // still in use.
  uint32_t AddRef() override { return NodeObject::AddRef(); }
  uint32_t Release() override { return NodeObject::Release(); }

  HRESULT createElement(const CXString& name, IDOMElement** element) override {
    return createElementNS({}, name, element);
  }
  HRESULT createDocumentFragment(IDOMDocumentFragment** fragment) override {
    return handOut(tree.create(kDocumentFragment, {}, {}, {}), fragment);
  }
  HRESULT createTextNode(const CXString& data, IDOMText** text) override {
    return handOut(tree.create(kText, {}, {}, data), text);
  }
  HRESULT createComment(const CXString& data, IDOMComment** comment) override {
    return handOut(tree.create(kComment, {}, {}, data), comment);
  }
  HRESULT createCDATASection(const CXString& data, IDOMCDATASection** section) override {
    return handOut(tree.create(kCDATASection, {}, {}, data), section);
  }
  HRESULT createProcessingInstruction(const CXString& target, const CXString& data,
                                      IDOMProcessingInstruction** instruction) override {
    // The target is stored as the node's name and the data as its content.
    return handOut(tree.create(kProcessingInstruction, {}, target, data), instruction);
  }
  HRESULT createAttribute(const CXString& name, IDOMAttr** attribute) override {
    return createAttributeNS({}, name, attribute);
  }
  HRESULT createEntityReference(const CXString& name, IDOMNode** reference) override {
    return handOut(tree.create(kEntityReference, {}, name, {}), reference);
  }
  HRESULT getElementsByTagName(const CXString& name, IDOMNodeList** elements) override {
    return elementsBelow(*this, name).handOut(elements);
  }
  // The copy belongs to this tree but has no parent yet, and the original stays where it is. Nodes
  // cannot be moved between documents by insertion, so this is the way to bring one in.
  HRESULT importNode(IDOMNode* node, bool deep, IDOMNode** copy) override {
    const Node* original = of(node);
    return handOut(original ? original->copyInto(tree, deep) : nullptr, copy);
  }
  HRESULT createElementNS(const CXString& space, const CXString& name, IDOMElement** element) override {
    return handOut(tree.create(kElement, space, name, {}), element);
  }
  HRESULT createAttributeNS(const CXString& space, const CXString& name, IDOMAttr** attribute) override {
    return handOut(tree.create(kAttribute, space, name, {}), attribute);
  }
  HRESULT getElementsByTagNameNS(const CXString& space, const CXString& local, IDOMNodeList** elements) override {
    return elementsBelow(*this, space, local).handOut(elements);
  }
  // Walks the document in order and takes the first match, so a duplicate id is never reached. Any
  // attribute whose full name is `id` counts, whether or not it was declared as an identifier. The
  // cost grows with the size of the document.
  HRESULT getElementById(const CXString& id, IDOMElement** element) override {
    for (Node* node = first; node; node = node->nextBelow(*this)) {
      const Node* attribute = node->findAttribute(u"id");
      if (attribute && attribute->content == id) return handOut(node, element);
    }
    return E_FAIL;
  }
  HRESULT doctype(IDOMDocumentType** result) override { return doctype_.handOut(result); }
  HRESULT implementation(IDOMImplementation** result) override { return factory.handOut(result); }
  HRESULT documentElement(IDOMElement** element) override { return handOut(root_, element); }

  // Does not choose the document element anew; `root_` keeps its value until a child is inserted
  // or removed.
  HRESULT setDoctype(IDOMDocumentType* replacement) override { return give(replacement, &doctype_); }
  // The element must come from this tree, because `root_` is a plain pointer and would not keep
  // another document alive.
  HRESULT setDocumentElement(IDOMElement* element) override {
    Node* node = of(element);
    return node && &node->tree == &tree ? give(node, &root_) : E_FAIL;
  }

  // Keeps the implementation that made the document alive for as long as the document.
  CInterfacePtr<IDOMImplementation> factory;

 private:
  // Takes the first element child that is named exactly like the type: `<!DOCTYPE r>` with `<r/>`
  // sets it, `<!DOCTYPE R>` does not. Without a type there is no document element unless
  // `setDocumentElement` names one.
  void childInserted(Node& child) override {
    const Node* declared = of(doctype_);
    if (!root_ && declared && child.type == kElement && *child.qualified == *declared->qualified) root_ = &child;
  }

  // Moving the element within the document clears `root_` here first, and the insertion that
  // follows sets it again.
  void childRemoved(Node& child) override {
    if (&child == root_) root_ = nullptr;
  }

  // A counted reference, as the type lives in another tree, unlike `root_`, which points into this
  // one.
  CInterfacePtr<IDOMDocumentType> doctype_;
  Node* root_ = nullptr;
};

}  // namespace
}  // namespace dom

// Answers false for every feature and version.
HRESULT CDOMImplementation::hasFeature(const CXString&, const CXString&, bool* result) {
  return dom::give(false, result);
}

HRESULT CDOMImplementation::createDocumentType(const CXString& name, const CXString& publicId, const CXString& systemId,
                                               IDOMDocumentType** type) {
  const auto node = dom::Tree::plant<dom::DocumentType>();
  // `qualified` points to a string held by the tree, and `childInserted` later compares element
  // names with it.
  node->qualified = node->tree.share(name);
  node->publicName = publicId;
  node->systemName = systemId;
  return node.handOut(type);
}

HRESULT CDOMImplementation::createDocument(IDOMDocumentType* type, IDOMDocument** document) {
  const auto node = dom::Tree::plant<dom::Document>();
  node->factory = this;
  // Done while the document is still empty, so that each element inserted later is checked against
  // the type. A null type is allowed and leaves the document without one.
  node->setDoctype(type);
  return node.handOut(document);
}
