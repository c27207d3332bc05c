// Listeners of a collection: one keeps its own copy of the order, from the events alone.
#pragma once

#include "engine/query/query_test_support.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/db_notifications.h"
#include "interfaces/notify/collection_events.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"

namespace query_testing {

inline IDs orderOf(ICollection* collection) {
  CInterfacePtr<IUnsortedIDList> ids;
  EXPECT_OK(collection->getRecordIDs(0, INT32_MAX, ids.out()));
  return id_lists::read(ids).value();
}

inline CInterfacePtr<ICollection> collectionOf(const TestCatalog& catalog, const CXString& table,
                                               IQuery* filter = nullptr) {
  CInterfacePtr<ICollection> collection;
  EXPECT_OK(catalog.as<IEnterpriseDatabase>()->createCollection(newQuery(table), false, filter, collection.out()));
  return collection;
}

class Replayer final : public ComObject<INotifyCollectionRecords, INotifyCollectionSorting, INotifyClosing> {
 public:
  static CInterfacePtr<Replayer> of(ICollection* collection) {
    const auto made = makeObject<Replayer>();
    made->collection_ = collection;
    made->order = orderOf(collection);
    for (const IID& iid : {INotifyCollectionRecords::kIID, INotifyCollectionSorting::kIID, INotifyClosing::kIID}) {
      EXPECT_OK(queryInterface<IUpdateSource>(collection)->addListener(iid, made->unknown()));
    }
    return made;
  }

  HRESULT recordAdded(int32_t id, int32_t position) override {
    const bool fits = position >= 0 && position <= std::ssize(order);
    EXPECT_TRUE(fits) << position;
    if (fits) order.insert(order.begin() + position, id);
    return S_OK;
  }
  HRESULT recordUpdated(int32_t id, int32_t from, int32_t to, bool moved) override {
    if (moved) id = order.at(from);
    recordDeleted(id, from);
    return recordAdded(id, to);
  }
  HRESULT recordDeleted(int32_t id, int32_t position) override {
    if (position < 0) return S_OK;
    EXPECT_EQ(order.at(position), id);
    order.erase(order.begin() + position);
    return S_OK;
  }
  HRESULT collectionChanged(int32_t count) override {
    ++reloads;
    order = orderOf(collection_);
    EXPECT_EQ(std::ssize(order), count);
    return S_OK;
  }
  HRESULT fieldsSorted(const int32_t* fields, int32_t) override { return note(*fields); }
  HRESULT fieldsUnsorted(const int32_t* fields, int32_t) override { return note(-*fields); }
  HRESULT hasClosed() override {
    closed = true;
    return S_OK;
  }

  IDs order;
  /// The fields that became sorted, and negated those that ceased to be.
  IDs sortEvents;
  int32_t reloads = 0;
  bool closed = false;

 private:
  HRESULT note(int32_t event) {
    sortEvents.push_back(event);
    return S_OK;
  }

  ICollection* collection_ = nullptr;
};

class CategoryLog final : public ComObject<INotifyDBCategories> {
 public:
  HRESULT categoryAdded(int32_t, int32_t id, CategoryType, const CXString&) override { return note('+', id); }
  HRESULT relatedCategoryAdded(int32_t, int32_t, int32_t id, const CXString&) override { return note('@', id); }
  HRESULT categoryDeleted(int32_t id) override { return note('-', id); }
  HRESULT categoryChangedParent(int32_t id, int32_t) override { return note('^', id); }
  HRESULT categoryChangedType(int32_t id, CategoryType) override { return note('t', id); }
  HRESULT categoryChangedToRelated(int32_t id, int32_t) override { return note('r', id); }
  HRESULT categoryRenamed(int32_t id, const CXString&) override { return note('n', id); }
  HRESULT categoryTreeReset() override { return note('*', 0); }

  using Events = std::vector<std::pair<char, int32_t>>;
  Events take() { return std::exchange(events_, {}); }

 private:
  HRESULT note(char event, int32_t id) {
    events_.emplace_back(event, id);
    return S_OK;
  }

  Events events_;
};

}  // namespace query_testing
