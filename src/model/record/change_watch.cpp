#include "model/record/change_watch.h"

#include <atomic>
#include <map>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/notify/collection_events.h"
#include "platform/com/com_object.h"

struct ChangeWatch::Item {
  int32_t watchers = 0;
  std::atomic<uint64_t> revision = 0;
  std::atomic<bool> deleted = false;
};

/// Apart from the watch, because its sources hold it and may still call it while the watch ends.
class ChangeWatch::Listener final
    : public ComObject<INotifyClosing, INotifyTableRecords, INotifyCollectionRecords, INotifyTableLayout> {
 public:
  HRESULT hasClosed() override {
    closed = true;
    return S_OK;
  }

  // An ID that is added again is a record that has been recovered.
  HRESULT recordAdded(int32_t id) override { return touch(id, false); }
  HRESULT recordUpdated(int32_t id) override { return touch(id, std::nullopt); }
  HRESULT recordDeleted(int32_t id) override { return touch(id, true); }

  HRESULT recordAdded(int32_t, int32_t) override { return advance(orderRevision); }
  HRESULT recordUpdated(int32_t, int32_t from, int32_t to, bool moved) override {
    return moved || from != to ? advance(orderRevision) : S_OK;
  }
  HRESULT recordDeleted(int32_t, int32_t) override { return advance(orderRevision); }
  HRESULT collectionChanged(int32_t) override { return advance(orderRevision); }

  HRESULT fieldAdded(int32_t) override { return advance(layoutRevision); }
  HRESULT fieldUpdated(int32_t) override { return S_OK; }
  HRESULT fieldDeleted(int32_t) override { return advance(layoutRevision); }

  template <class Interface>
  bool listenTo(IUnknown* object) {
    const auto source = queryInterface<IUpdateSource>(object);
    return source && SUCCEEDED(source->addListener(Interface::kIID, static_cast<Interface*>(this)));
  }

  template <class Interface>
  void leave(IUnknown* object) {
    const ErrorSilencer quiet;
    if (const auto source = queryInterface<IUpdateSource>(object))
      source->removeListener(static_cast<Interface*>(this));
  }

  Item* acquire(int32_t id) {
    const std::scoped_lock guard(itemsLock_);
    Item& item = items_[id];
    ++item.watchers;
    return &item;
  }

  void release(int32_t id) {
    const std::scoped_lock guard(itemsLock_);
    const auto found = items_.find(id);
    if (--found->second.watchers == 0) items_.erase(found);
  }

  std::atomic<bool> closed = false;
  std::atomic<uint64_t> orderRevision = 0;
  std::atomic<uint64_t> layoutRevision = 0;

 private:
  static HRESULT advance(std::atomic<uint64_t>& revision) {
    ++revision;
    return S_OK;
  }

  HRESULT touch(int32_t id, std::optional<bool> deleted) {
    const std::scoped_lock guard(itemsLock_);
    const auto found = items_.find(id);
    if (found == items_.end()) return S_OK;
    if (deleted) found->second.deleted = *deleted;
    return advance(found->second.revision);
  }

  std::mutex itemsLock_;
  std::unordered_map<int32_t, Item> items_;
};

namespace {

struct Registry {
  std::recursive_mutex lock;
  std::map<IUnknown*, std::weak_ptr<ChangeWatch>> watches;
};

Registry& registry() {
  // Never destroyed: wrappers may end after the statics do.
  static auto* const instance = new Registry;
  return *instance;
}

CInterfacePtr<IIDList> listFieldsWithoutThumbnail(ITableLayout* layout) {
  int32_t count = 0;
  if (FAILED(layout->getFieldCount(&count))) return nullptr;
  std::vector<int32_t> ids = {pseudo_field::kCategories};
  for (int32_t index = 0; index < count; ++index) {
    GUID field;
    int32_t id = 0;
    if (FAILED(layout->getIndFieldGUID(index, &field)) || FAILED(layout->getFieldID(field, &id))) return nullptr;
    if (field != record_field_uid::kThumbnail) ids.push_back(id);
  }
  return newIDList(ids);
}

}  // namespace

std::shared_ptr<ChangeWatch> ChangeWatch::of(ICatalog* catalog, IAssetTagCollection* records) {
  return share(catalog, records, true);
}

std::shared_ptr<ChangeWatch> ChangeWatch::of(ICatalog* catalog, ICategories* categories) {
  return share(catalog, categories, false);
}

std::shared_ptr<ChangeWatch> ChangeWatch::share(ICatalog* catalog, IUnknown* table, bool holdsRecords) {
  if (!catalog || !table) return nullptr;
  const std::scoped_lock guard(registry().lock);
  if (auto known = registry().watches[table].lock()) return known;

  std::shared_ptr<ChangeWatch> watch(new ChangeWatch(catalog, table));
  Listener* listener = watch->listener_;
  if (!listener->listenTo<INotifyClosing>(catalog) || !listener->listenTo<INotifyTableRecords>(table)) return nullptr;
  if (holdsRecords && !listener->listenTo<INotifyCollectionRecords>(table)) return nullptr;
  registry().watches[table] = watch;
  return watch;
}

ChangeWatch::ChangeWatch(ICatalog* catalog, IUnknown* table)
    : catalog_(catalog), table_(table), listener_(makeObject<Listener>()) {}

ChangeWatch::~ChangeWatch() {
  listener_->leave<INotifyClosing>(catalog_);
  listener_->leave<INotifyTableRecords>(table_);
  listener_->leave<INotifyCollectionRecords>(table_);
  listener_->leave<INotifyTableLayout>(layout_);

  const std::scoped_lock guard(registry().lock);
  const auto entry = registry().watches.find(table_);
  if (entry != registry().watches.end() && entry->second.expired()) registry().watches.erase(entry);
}

bool ChangeWatch::isClosed() const { return listener_->closed; }

uint64_t ChangeWatch::orderRevision() const { return listener_->orderRevision; }

CInterfacePtr<IIDList> ChangeWatch::fieldsWithoutThumbnail() {
  CInterfacePtr<ITableLayout> layout;
  if (FAILED(catalog_->getRecordLayout(layout.out()))) return nullptr;

  const std::scoped_lock guard(fieldsLock_);
  // A repair replaces the layout.
  if (layout.get() != layout_.get()) {
    if (!listener_->listenTo<INotifyTableLayout>(layout)) return nullptr;
    listener_->leave<INotifyTableLayout>(layout_);
    layout_ = layout;
    fields_.release();
  }
  const uint64_t revision = listener_->layoutRevision;
  if (!fields_ || revision != fieldsRevision_) {
    fields_ = listFieldsWithoutThumbnail(layout);
    fieldsRevision_ = revision;
  }
  return fields_;
}

bool WatchedItem::watch(std::shared_ptr<ChangeWatch> watch, int32_t id) {
  stop();
  if (!watch) return false;
  watch_ = std::move(watch);
  item_ = watch_->listener_->acquire(id);
  id_ = id;
  return true;
}

void WatchedItem::stop() {
  if (!watch_) return;
  watch_->listener_->release(id_);
  item_ = nullptr;
  watch_.reset();
}

bool WatchedItem::isDeleted() const { return item_->deleted; }

uint64_t WatchedItem::revision() const { return item_->revision; }
