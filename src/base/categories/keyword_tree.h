// What lies behind the `dkw` functions: the nodes, their indexes and the cached rows. It keeps these consistent; the
// rules about what may be changed are the functions'. Nothing recurses, so a tree may have any depth.
#pragma once

#include <optional>
#include <unordered_map>

#include "base/categories/keyword_rows.h"

class KeywordList {
 public:
  using Node = keywords::Node;
  using Nodes = std::span<Node* const>;

  KeywordList() = default;
  KeywordList(const KeywordList&) = delete;
  KeywordList& operator=(const KeywordList&) = delete;

  /// Null for an unknown id. Only `findParent` takes 0, for the root.
  Node* find(int32_t id);
  Node* findParent(int32_t id) { return id == 0 ? &root_ : find(id); }
  Node& root() { return root_; }

  keywords::NodeSet& all() { return all_; }
  Nodes aliasesOf(int32_t originalID);

  /// Among them are all whose names differ from this one only in case or accents.
  Nodes namesakesOf(std::u16string_view name);

  void reserve(size_t count) { nodes_.reserve(count); }

  /// A node without a parent yet; null when the id is 0 or taken.
  Node* create(int32_t id, std::u16string_view name, uint32_t flags, int32_t originalID);

  /// The node must have no kids.
  void destroy(Node* node);

  void link(Node* node, Node* parent);
  void unlink(Node* node);

  /// The node must be unlinked.
  void rename(Node* node, std::u16string_view name);

  /// `kwHasKids` follows the kids, whatever is given.
  void setFlags(Node* node, uint32_t flags);
  void setOriginal(Node* node, int32_t originalID);

  /// Good until the next change.
  const keywords::Rows& rows();
  void forgetRows() { rows_.reset(); }

  /// The node, then all below it, depth first.
  static std::vector<Node*> subtreeOf(Node* node);

 private:
  void enterName(Node* node, std::u16string_view name);
  void leaveName(Node* node);
  void indexName(Node* node);
  void enterAliases(Node* node);
  void leaveAliases(Node* node);

  std::unordered_map<int32_t, Node> nodes_;
  Node root_;
  keywords::NodeSet all_{keywords::kInList};
  /// Built at the first search by name: most lists are only loaded and shown.
  std::optional<std::unordered_map<size_t, keywords::NodeSet>> byNameHash_;
  std::unordered_map<int32_t, keywords::NodeSet> byOriginal_;
  int64_t lastSerial_ = 0;

  /// Made at the first question after the tree has changed its shape.
  std::optional<keywords::Rows> rows_;
};
