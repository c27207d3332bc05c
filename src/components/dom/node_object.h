// A node as callers see it: the operations of IDOMNode, for any interface that extends it.
#pragma once

#include "components/dom/collections.h"
#include "platform/com/com_object.h"

namespace dom {

template <class Interface>
class NodeObject : public Interface, public Node {
 public:
  using Node::Node;

  IDOMNode* asInterface() final { return this; }

  HRESULT QueryInterface(const IID& iid, void** object) override {
    if (!object) return E_POINTER;
    if (iid == Node::kIID) return give(static_cast<Node*>(this), object);
    *object = com_detail::match<Interface>(this, iid);
    if (!*object) return E_NOINTERFACE;
    tree.addRef();
    return S_OK;
  }
  uint32_t AddRef() override { return tree.addRef(); }
  uint32_t Release() override { return tree.release(); }

  HRESULT insertBefore(IDOMNode* child, IDOMNode* reference) final {
    return toResult(insert(of(child), of(reference)));
  }
  HRESULT replaceChild(IDOMNode* child, IDOMNode* old) final { return toResult(replace(of(child), of(old))); }
  HRESULT removeChild(IDOMNode* child) final { return toResult(remove(of(child))); }
  HRESULT appendChild(IDOMNode* child) final { return toResult(insert(of(child), nullptr)); }
  HRESULT hasChildNodes(bool* result) final { return give(first != nullptr, result); }
  HRESULT cloneNode(bool deep, IDOMNode** clone) final { return handOut(copyInto(tree, deep), clone); }
  HRESULT normalize() final {
    joinTexts();
    return S_OK;
  }
  HRESULT isSupported(const CXString&, const CXString&, bool* result) final { return give(false, result); }
  HRESULT hasAttributes(bool* result) final { return give(!attributeList.empty(), result); }

  HRESULT nodeName(CXString* name) final { return give(*qualified, name); }
  HRESULT nodeValue(CXString* value) final { return give(content, value); }
  HRESULT setNodeValue(const CXString& value) final { return give(value, &content); }
  HRESULT nodeType(DOMNodeType* result) final { return give(type, result); }
  HRESULT parentNode(IDOMNode** node) final { return handOut(parent, node); }
  HRESULT childNodes(IDOMNodeList** nodes) final { return childrenOf(*this).handOut(nodes); }
  HRESULT firstChild(IDOMNode** node) final { return handOut(first, node); }
  HRESULT lastChild(IDOMNode** node) final { return handOut(last, node); }
  HRESULT previousSibling(IDOMNode** node) final { return handOut(previous, node); }
  HRESULT nextSibling(IDOMNode** node) final { return handOut(next, node); }
  HRESULT attributes(IDOMNamedNodeMap** map) final {
    return type == DOMNodeType::kElement ? attributesOf(*this).handOut(map) : E_FAIL;
  }
  HRESULT ownerDocument(IDOMDocument** document) final { return handOut(tree.document(), document); }
  HRESULT namespaceURI(CXString* result) final { return give(*uri, result); }
  HRESULT prefix(CXString* result) final { return give(namePrefix(), result); }
  HRESULT localName(CXString* result) final { return give(nameWithoutPrefix(), result); }
};

}  // namespace dom
