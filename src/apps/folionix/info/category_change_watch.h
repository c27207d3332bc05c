// Hears of changes to the categories of some catalogs, their field values included, on whichever thread makes them.
// Made, asked and destroyed on the main thread.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "apps/folionix/info/shown_items.h"

class CategoryChangeWatch {
 public:
  /// `onChange` is called from the event loop when changes begin to wait for `take`.
  CategoryChangeWatch(const ShownCatalog& catalog, std::function<void()> onChange);
  CategoryChangeWatch(const CategoryChangeWatch&) = delete;
  ~CategoryChangeWatch();

  /// The categories that have been changed or deleted.
  std::vector<tRecordRec> take();

 private:
  class Listener;
  CInterfacePtr<Listener> listener_;
  CInterfacePtr<IUpdateSource> source_;
};
