// The data of a DOM tree and the rules for changing it, apart from the interfaces that callers see.
#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/dom/dom.h"
#include "platform/com/interface_ptr.h"

namespace dom {

class Tree;

struct Node {
  /// Not an interface: asking one of our nodes for this id gives its `Node`, without a reference.
  static constexpr IID kIID = "{5E0B7C52-9A41-4F0D-8B6E-2C7D31A4F902}"_guid;
  /// Null for null and for a foreign object.
  static Node* of(IUnknown* object);

  Node(Tree& owner, DOMNodeType kind) : tree(owner), type(kind) {}
  virtual ~Node() = default;

  virtual IDOMNode* asInterface() = 0;
  /// Tell a parent that its children have changed.
  virtual void childInserted(Node& /*child*/) {}
  virtual void childRemoved(Node& /*child*/) {}

  std::u16string_view namePrefix() const;
  std::u16string_view nameWithoutPrefix() const;
  bool hasName(const CXString& namespaceUri, std::u16string_view local) const;

  bool insert(Node* child, Node* before);
  bool replace(Node* child, Node* old);
  bool remove(Node* child);
  void joinTexts();
  /// The node after this one in document order, as long as it lies below `root`.
  Node* nextBelow(const Node& root) const;
  /// Null for a document or a document type.
  Node* copyInto(Tree& target, bool deep) const;

  Node* findAttribute(const CXString& qualifiedName) const;
  Node* findAttribute(const CXString& namespaceUri, std::u16string_view local) const;
  bool putAttribute(Node* attribute);
  bool dropAttribute(Node* attribute);

  Tree& tree;
  const DOMNodeType type;
  CXString qualified;
  CXString uri;
  CXString content;
  Node* parent = nullptr;
  Node* first = nullptr;
  Node* last = nullptr;
  Node* previous = nullptr;
  Node* next = nullptr;
  std::vector<Node*> attributeList;
  Node* attributeOwner = nullptr;
};

/// Owns all nodes of one document and counts the references to any of them.
class Tree {
 public:
  /// A new tree whose first node is a `T`. The pointer holds its only reference.
  template <class T>
  static CInterfacePtr<T> plant() {
    auto tree = std::make_unique<Tree>();
    T& node = tree->add<T>();
    static_cast<void>(tree.release());
    return &node;
  }

  template <class T, class... Args>
  T& add(Args... args) {
    return static_cast<T&>(*nodes_.emplace_back(std::make_unique<T>(*this, args...)));
  }

  /// A node of any type that can be part of a document; null for the others.
  Node* create(DOMNodeType type, const CXString& uri, const CXString& name, const CXString& value);
  Node* document() const;

  uint32_t addRef() { return ++references_; }
  uint32_t release();

 private:
  std::atomic<uint32_t> references_ = 0;
  std::vector<std::unique_ptr<Node>> nodes_;
};

/// Hands out a node, which must have the interface `I`. E_FAIL for null.
template <class I>
HRESULT handOut(Node* node, I** result) {
  return CInterfacePtr<I>(node ? static_cast<I*>(node->asInterface()) : nullptr).handOut(result);
}

template <class T, class Value>
HRESULT give(const Value& value, T* result) {
  if (!result) return E_POINTER;
  *result = value;
  return S_OK;
}

}  // namespace dom
