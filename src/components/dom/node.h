// The data of a DOM tree and the rules for changing it, apart from the interfaces that callers see.
#pragma once

#include <atomic>
#include <memory>
#include <set>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/dom/dom.h"
#include "platform/com/interface_ptr.h"

namespace dom {

class Tree;

inline const CXString kNoName;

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
  /// Null for a document or a document type, and when the target has no room for all of it.
  Node* copyInto(Tree& target, bool deep) const;

  Node* findAttribute(const CXString& qualifiedName) const;
  Node* findAttribute(const CXString& namespaceUri, std::u16string_view local) const;
  bool putAttribute(Node* attribute);
  bool dropAttribute(Node* attribute);

  Tree& tree;
  const DOMNodeType type;
  /// Names are the tree's: most nodes of a document share a few.
  const CXString* qualified = &kNoName;
  const CXString* uri = &kNoName;
  CXString content;
  Node* parent = nullptr;
  Node* first = nullptr;
  Node* last = nullptr;
  Node* previous = nullptr;
  Node* next = nullptr;
  std::vector<Node*> attributeList;
  Node* attributeOwner = nullptr;
};

/// Owns all nodes and names of one document, and counts the references to any node.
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

  const CXString* share(const CXString& name) { return &*names_.insert(name).first; }

  /// A node of any type that can be part of a document; null for the others, and when the tree is full.
  Node* create(DOMNodeType type, const CXString& uri, const CXString& name, const CXString& value);
  Node* document() const;

  uint32_t addRef() { return ++references_; }
  uint32_t release();

 private:
  /// A document from outside may take some 200 MB, not all memory.
  static constexpr size_t kMaxNodes = 1'000'000;

  std::atomic<uint32_t> references_ = 0;
  std::set<CXString> names_;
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
