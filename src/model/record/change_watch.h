// How the wrappers of records and categories learn of changes. All wrappers over one record set, or one categories
// object, share one listener, which finds those of a changed item by its ID: a change costs the same however many
// wrappers there are. Notifications only move counters, so they never wait for an operation that is running.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>

#include "model/record/recent_tags.h"
#include "platform/com/interface_ptr.h"

struct IAssetTagCollection;
struct ICatalog;
struct ICategories;
struct IIDList;
struct ITableLayout;

/// Listens for as long as somebody holds it. Safe to call from any thread.
class ChangeWatch {
 public:
  /// Null when the catalog or the table refuses listeners.
  static std::shared_ptr<ChangeWatch> of(ICatalog* catalog, IAssetTagCollection* records);
  static std::shared_ptr<ChangeWatch> of(ICatalog* catalog, ICategories* categories);

  ChangeWatch(const ChangeWatch&) = delete;
  ChangeWatch& operator=(const ChangeWatch&) = delete;
  ~ChangeWatch();

  bool isClosed() const;
  /// Differs whenever a record may have another position.
  uint64_t orderRevision() const;
  /// The IDs of the records' fields and of their categories, but not of the thumbnail. Do not change the list.
  CInterfacePtr<IIDList> fieldsWithoutThumbnail();
  RecentTags& recentTags() { return recentTags_; }

 private:
  friend class WatchedItem;
  class Listener;
  struct Item;

  ChangeWatch(ICatalog* catalog, IUnknown* table);
  static std::shared_ptr<ChangeWatch> share(ICatalog* catalog, IUnknown* table, bool holdsRecords);

  CInterfacePtr<ICatalog> catalog_;
  CInterfacePtr<IUnknown> table_;
  CInterfacePtr<Listener> listener_;

  std::mutex fieldsLock_;
  CInterfacePtr<ITableLayout> layout_;
  CInterfacePtr<IIDList> fields_;
  uint64_t fieldsRevision_ = 0;

  RecentTags recentTags_;
};

/// What has happened to one record or category. Its owner keeps `watch` and `stop` apart from the other calls.
class WatchedItem {
 public:
  WatchedItem() = default;
  WatchedItem(const WatchedItem&) = delete;
  WatchedItem& operator=(const WatchedItem&) = delete;
  ~WatchedItem() { stop(); }

  /// Fails for a null watch.
  bool watch(std::shared_ptr<ChangeWatch> watch, int32_t id);
  void stop();

  /// Also while nothing is watched; the calls below it need something watched.
  bool isClosed() const { return !watch_ || watch_->isClosed(); }
  bool isWatching() const { return watch_ != nullptr; }
  bool isDeleted() const;
  /// Differs after each change of the item.
  uint64_t revision() const;
  ChangeWatch& table() const { return *watch_; }

 private:
  std::shared_ptr<ChangeWatch> watch_;
  ChangeWatch::Item* item_ = nullptr;
  int32_t id_ = 0;
};
