/*
 * Keeps sets of nodes in name order at low cost: new nodes collect in an unsorted tail, which is
 * sorted and merged in only on reading.
 */
#include "base/categories/keyword_node.h"

namespace keywords {

bool comesBefore(const Node* a, const Node* b) {
  const int order = a->foldedName.compare(b->foldedName);
  return order != 0 ? order < 0 : a->serial > b->serial;
}

void NodeSet::add(Node* node) {
  node->positions[membership_] = count();
  nodes_.push_back(node);
}

void NodeSet::remove(Node* node) {
  uint32_t position = node->positions[membership_];
  // A stored position counts only if it lies in the tail and the node is really there; otherwise a
  // binary search finds it. Removing A from A B C | D E gives B C | E D.
  if (position < sortedCount_ || position >= nodes_.size() || nodes_[position] != node) {
    const auto sortedEnd = nodes_.begin() + sortedCount_;
    const auto place = std::lower_bound(nodes_.begin(), sortedEnd, node, comesBefore);
    std::move(place + 1, sortedEnd, place);
    position = --sortedCount_;
  }
  nodes_[position] = nodes_.back();
  nodes_[position]->positions[membership_] = position;
  nodes_.pop_back();
}

std::span<Node* const> NodeSet::sorted() {
  if (sortedCount_ == nodes_.size()) return nodes_;
  const auto tail = nodes_.begin() + sortedCount_;
  std::stable_sort(tail, nodes_.end(), comesBefore);
  std::inplace_merge(nodes_.begin(), tail, nodes_.end(), comesBefore);
  sortedCount_ = count();
  return nodes_;
}

}  // namespace keywords
