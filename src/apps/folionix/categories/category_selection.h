// The selected rows of a category tree, in the order in which they were selected. A plain value.
#pragma once

#include <set>
#include <vector>

#include "apps/folionix/categories/category_row.h"

class CategorySelection {
 public:
  const std::vector<CategoryKey>& keys() const { return keys_; }
  int32_t size() const { return static_cast<int32_t>(keys_.size()); }
  bool empty() const { return keys_.empty(); }
  bool contains(const CategoryKey& key) const { return members_.contains(key); }
  bool isOnly(const CategoryKey& key) const { return size() == 1 && keys_.front() == key; }

  void add(const CategoryKey& key) {
    if (members_.insert(key).second) keys_.push_back(key);
  }
  void toggle(const CategoryKey& key) {
    if (!contains(key)) return add(key);
    members_.erase(key);
    std::erase(keys_, key);
  }
  void clear() { *this = {}; }
  /// Answers whether any was removed.
  template <class Predicate>
  bool removeIf(Predicate matches) {
    return std::erase_if(keys_, [&](const CategoryKey& key) { return matches(key) && members_.erase(key); }) > 0;
  }

 private:
  std::vector<CategoryKey> keys_;
  std::set<CategoryKey> members_;
};
