#include "base/categories/keyword_node.h"

namespace keywords {
namespace {

bool comesBefore(const Node* a, const Node* b) {
  const int order = a->foldedName.compare(b->foldedName);
  return order != 0 ? order < 0 : a->serial > b->serial;
}

}  // namespace

void NodeSet::add(Node* node) {
  node->positions[membership_] = count();
  nodes_.push_back(node);
}

void NodeSet::remove(Node* node) {
  const uint32_t position = node->positions[membership_];
  nodes_[position] = nodes_.back();
  nodes_[position]->positions[membership_] = position;
  nodes_.pop_back();
  sortedCount_ = std::min(sortedCount_, position);
}

std::span<Node* const> NodeSet::sorted() {
  if (sortedCount_ == nodes_.size()) return nodes_;
  const auto tail = nodes_.begin() + sortedCount_;
  std::stable_sort(tail, nodes_.end(), comesBefore);
  std::inplace_merge(nodes_.begin(), tail, nodes_.end(), comesBefore);
  sortedCount_ = count();
  for (uint32_t i = 0; i < sortedCount_; ++i) nodes_[i]->positions[membership_] = i;
  return nodes_;
}

}  // namespace keywords
