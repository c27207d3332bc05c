// Hears of the changes to a catalog's categories on whichever thread makes them, and hands them to the main thread in
// batches, so that a cataloging run redraws the tree once for many categories. Made and stopped on the main thread.
#pragma once

#include <functional>
#include <mutex>
#include <vector>

#include "services/sinks/catalog_sinks.h"

struct CategoryChanges {
  std::vector<int32_t> added;
  std::vector<int32_t> deleted;
  std::vector<int32_t> renamed;
  std::vector<int32_t> moved;
  std::vector<int32_t> retyped;
  /// A category has been added as a master category, or has changed its type.
  bool typesChanged = false;
  bool reset = false;
  bool catalogClosed = false;
};

class CategoryWatcher final : public ComObject<INotifyDBCategories, INotifyClosing> {
 public:
  using Handler = std::function<void(const CategoryChanges&)>;

  bool start(IUnknown* catalog, IUnknown* categories, Handler handler);
  /// The handler is never called again, not even for changes that are on their way.
  void stop();

 private:
  HRESULT categoryAdded(int32_t parentID, int32_t id, CategoryType type, const CXString& name) override;
  HRESULT relatedCategoryAdded(int32_t parentID, int32_t originalID, int32_t id, const CXString& name) override;
  HRESULT categoryDeleted(int32_t id) override;
  HRESULT categoryChangedParent(int32_t id, int32_t parentID) override;
  HRESULT categoryChangedType(int32_t id, CategoryType type) override;
  HRESULT categoryChangedToRelated(int32_t id, int32_t originalID) override;
  HRESULT categoryRenamed(int32_t id, const CXString& name) override;
  HRESULT categoryTreeReset() override;
  HRESULT hasClosed() override;

  template <class Change>
  HRESULT note(Change change);
  void deliver();

  CInterfacePtr<IUpdateSource> catalog_;
  CInterfacePtr<IUpdateSource> categories_;
  Handler handler_;

  std::mutex lock_;  ///< Guards the two below.
  CategoryChanges changes_;
  bool posted_ = false;
};
