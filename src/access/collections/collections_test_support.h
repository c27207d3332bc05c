// Real catalogs in a multi-catalog collection, for this folder's tests and its benchmark.
#pragma once

#include <deque>

#include "access/collections/new_super_collection.h"
#include "base/com/registry.h"
#include "engine/query/query_test_support.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/table_notifications.h"
#include "platform/com/com_object.h"
#include "services/values/item_list.h"

namespace collections_testing {

using namespace query_testing;
using Items = ItemList::Items;

inline constexpr int32_t kRank = 20;
inline constexpr int32_t kWord = 21;
inline constexpr GUID kRankUID = "00000001-1111-2222-3333-444444444444"_guid;
inline constexpr GUID kWordUID = "00000002-1111-2222-3333-444444444444"_guid;

/// Has an indexed number and an indexed text, under the same UIDs as every other.
class Member : public TestCatalog {
 public:
  Member() {
    addField(kRank, BaseType::kInteger, kRankUID);
    addField(kWord, BaseType::kString, kWordUID);
    EXPECT_OK(catalog->initialize(get(), nullptr, nullptr, nullptr));
  }

  void addField(int32_t field, BaseType type, const GUID& uid) {
    EXPECT_OK(table()->addField(field, CXString(field), {type, {}}));
    EXPECT_OK(as<IMasterTable>()->setFieldGUID(table_name::kAssetRecords, field, uid));
    EXPECT_OK(table()->setFieldIndexKind(field, index_bits::kWholeValue));
    EXPECT_OK(table()->buildFieldIndexNoFlag(field, nullptr, false));
  }

  template <class... Values>
  int32_t add(const Values&... values) {
    int32_t added = 0;
    EXPECT_OK(table()->addRecord(record(values...), &added));
    return added;
  }

  const CInterfacePtr<ICatalog> catalog = createInstance<ICatalog>(CLSID_Catalog);
  int32_t id = 0;
};

class Library {
 public:
  explicit Library(size_t catalogs) : members(catalogs) {}
  ~Library() { collection->removeAllCatalogs(); }

  void join() {
    for (Member& member : members) {
      EXPECT_OK(collection.as<ISuperCollectionLocal>()->addCatalog(member.catalog, &member.id));
    }
  }

  /// False when it was cancelled.
  bool sort(const GUID& field, IProgress* progress = nullptr) {
    bool cancelled = false;
    EXPECT_OK(collection.as<ISuperCollection3>()->sortByFieldCancellable(field, progress, &cancelled));
    return !cancelled;
  }

  Items items() const {
    int32_t count = 0;
    CInterfacePtr<IUnsortedIDList> list;
    EXPECT_OK(collection->getCount(&count));
    if (count == 0) return {};
    EXPECT_OK(collection->getCatalogRecordIDs(0, 2 * count, list.out()));
    const IDs entries = id_lists::read(list).value();
    Items pairs;
    for (size_t i = 0; i < entries.size(); i += 2) pairs.push_back({entries[i], entries[i + 1]});
    return pairs;
  }

  std::deque<Member> members;
  const CInterfacePtr<ISuperCollection> collection = newLocalSuperCollection();
};

/// Hears of changes before the collections of a table that is opened later.
class EarlyListener final : public ComObject<INotifyTableRecords> {
 public:
  explicit EarlyListener(std::function<void(int32_t)> onUpdate) : onUpdate_(std::move(onUpdate)) {}

  HRESULT recordAdded(int32_t) override { return S_OK; }
  HRESULT recordUpdated(int32_t id) override {
    onUpdate_(id);
    return S_OK;
  }
  HRESULT recordDeleted(int32_t) override { return S_OK; }

 private:
  const std::function<void(int32_t)> onUpdate_;
};

}  // namespace collections_testing
