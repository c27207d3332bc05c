// A restricted view of the category tree, which a collection puts between its user and the catalog.
#pragma once

#include <cstdint>

struct IPack;

/// The questions answer false, with the reason in the error state, to refuse.
class CategoryFilter {
 public:
  virtual bool exportVisibleCategories(IPack** tree) = 0;
  virtual bool mayCreateUnder(int32_t parentID) = 0;
  virtual bool mayDelete(int32_t id) = 0;
  virtual bool mayModify(int32_t id) = 0;

 protected:
  ~CategoryFilter() = default;
};
