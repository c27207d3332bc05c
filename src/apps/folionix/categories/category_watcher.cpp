#include "apps/folionix/categories/category_watcher.h"

#include "base/thread/thread_action.h"

bool CategoryWatcher::start(IUnknown* catalog, IUnknown* categories, Handler handler) {
  handler_ = std::move(handler);
  catalog_ = queryInterface<IUpdateSource>(catalog);
  categories_ = queryInterface<IUpdateSource>(categories);
  return catalog_ && categories_ &&
         SUCCEEDED(categories_->addListener(INotifyDBCategories::kIID, static_cast<INotifyDBCategories*>(this))) &&
         SUCCEEDED(catalog_->addListener(INotifyClosing::kIID, static_cast<INotifyClosing*>(this)));
}

void CategoryWatcher::stop() {
  const ErrorSilencer silence;
  handler_ = nullptr;
  if (categories_) categories_->removeListener(static_cast<INotifyDBCategories*>(this));
  if (catalog_) catalog_->removeListener(static_cast<INotifyClosing*>(this));
  categories_ = nullptr;
  catalog_ = nullptr;
}

template <class Change>
HRESULT CategoryWatcher::note(Change change) {
  std::unique_lock guard(lock_);
  change();
  if (std::exchange(posted_, true)) return S_OK;
  guard.unlock();
  postToMainThread([self = CInterfacePtr<CategoryWatcher>(this)] { self->deliver(); });
  return S_OK;
}

void CategoryWatcher::deliver() {
  std::unique_lock guard(lock_);
  const CategoryChanges changes = std::exchange(changes_, {});
  posted_ = false;
  guard.unlock();
  // A copy, since the handler may stop the watcher.
  if (const Handler handler = handler_) handler(changes);
}

HRESULT CategoryWatcher::categoryAdded(int32_t, int32_t id, CategoryType type, const CXString&) {
  return note([&] {
    changes_.added.push_back(id);
    changes_.typesChanged |= type == CategoryType::kMaster;
  });
}

HRESULT CategoryWatcher::relatedCategoryAdded(int32_t, int32_t, int32_t id, const CXString&) {
  return note([&] { changes_.added.push_back(id); });
}

HRESULT CategoryWatcher::categoryDeleted(int32_t id) {
  return note([&] { changes_.deleted.push_back(id); });
}

HRESULT CategoryWatcher::categoryChangedParent(int32_t id, int32_t) {
  return note([&] { changes_.moved.push_back(id); });
}

HRESULT CategoryWatcher::categoryChangedType(int32_t id, CategoryType) {
  return note([&] {
    changes_.retyped.push_back(id);
    changes_.typesChanged = true;
  });
}

HRESULT CategoryWatcher::categoryChangedToRelated(int32_t id, int32_t) {
  return note([&] {
    changes_.retyped.push_back(id);
    changes_.typesChanged = true;
  });
}

HRESULT CategoryWatcher::categoryRenamed(int32_t id, const CXString&) {
  return note([&] { changes_.renamed.push_back(id); });
}

HRESULT CategoryWatcher::categoryTreeReset() {
  return note([&] { changes_.reset = true; });
}

HRESULT CategoryWatcher::hasClosed() {
  return note([&] { changes_.catalogClosed = true; });
}
