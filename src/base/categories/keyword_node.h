// One category of a keyword list, and the sets in which the list keeps them.
#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <vector>

#include "base/categories/keyword_list.h"

namespace keywords {

struct Node;

/// A node is in at most one set of each kind.
enum Membership { kInList, kInParent, kInNamesakes, kInAliases, kMembershipCount };

/// The order of the kids of one parent.
bool comesBefore(const Node* a, const Node* b);

/// The nodes are put into name order only when somebody reads them, and stay in it when one leaves. A node must not
/// change its name while it is in a set.
class NodeSet {
 public:
  explicit NodeSet(Membership membership) : membership_(membership) {}

  int32_t count() const { return static_cast<int32_t>(nodes_.size()); }
  bool empty() const { return nodes_.empty(); }
  void add(Node* node);
  void remove(Node* node);

  /// Both last until the set changes or is sorted.
  std::span<Node* const> sorted();
  std::span<Node* const> unsorted() const { return nodes_; }

 private:
  std::vector<Node*> nodes_;
  uint32_t sortedCount_ = 0;  ///< So many nodes at the start are in order.
  Membership membership_;
};

struct Node {
  bool has(uint32_t flag) const { return (flags & flag) != 0; }
  bool isOpen() const { return (flags & (kwExpanded | kwHasKids | kwNoVisibleKids)) == (kwExpanded | kwHasKids); }

  int32_t id = 0;
  uint32_t flags = 0;
  int32_t originalID = 0;
  Node* parent = nullptr;  ///< At the top level, the list's root, whose id is 0.
  NodeSet kids{kInParent};

  std::u16string name;
  std::u16string foldedName;
  int64_t serial = 0;  ///< Of equal names, the higher one comes first.

  /// True only of sets, or parts of them, that are not in order.
  std::array<uint32_t, kMembershipCount> positions{};

  /// Where the node stood when the full walk last came by.
  int32_t fullRow = 0;
};

}  // namespace keywords
