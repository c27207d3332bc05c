#include <semaphore>
#include <thread>

#include "base/security/thread_context.h"
#include "base/thread/asker_scope.h"
#include "base/util/scope_guard.h"
#include "engine/catalog/catalog_test_support.h"
#include "engine/collection/collection_error.h"
#include "engine/collection/collection_test_support.h"
#include "interfaces/database/db_notifications.h"
#include "interfaces/database/filtered_collection.h"
#include "interfaces/database/object_permissions.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/users/permission_names.h"
#include "services/permissions/permissions.h"
#include "tests/support/failing_disk.h"
#include "tests/support/silent_progress.h"
#include "tests/support/test_user.h"

using namespace query_testing;

namespace {

int32_t idOf(IRecord* record) {
  int32_t id = -1;
  if (record) record->getRecordID(&id);
  return id;
}

/// Starts a compaction after a record has been stored, before the collections hear of it.
class HastyCompaction final : public ComObject<INotifyTableRecords> {
 public:
  explicit HastyCompaction(IDatabase* catalog) : catalog_(catalog) {}

  HRESULT recordAdded(int32_t) override { return compact(); }
  HRESULT recordUpdated(int32_t) override { return compact(); }
  HRESULT recordDeleted(int32_t) override { return S_OK; }
  void letItEnd() {
    hasBeenTold_.release();
    thread_.join();
  }

 private:
  HRESULT compact() {
    thread_ = std::jthread([this] {
      const auto progress = makeObject<SilentProgress>([this, isFirst = true]() mutable {
        if (std::exchange(isFirst, false)) {
          hasBegun_.release();
          hasBeenTold_.acquire();
        }
        return false;
      });
      EXPECT_OK(catalog_->compact(progress));
    });
    hasBegun_.acquire();
    return S_OK;
  }

  IDatabase* const catalog_;
  std::binary_semaphore hasBegun_{0};
  std::binary_semaphore hasBeenTold_{0};
  std::jthread thread_;
};

class Collection : public ::testing::Test {
 protected:
  void idle() {
    for (bool moreWork = true; std::exchange(moreWork, false);) ASSERT_OK(catalog_->processIdle(&moreWork));
  }

  SearchedCatalog catalog_;
  const int32_t large_ = catalog_.add(kSize, 30);
  const int32_t small_ = catalog_.add(kSize, 10);
  const int32_t medium_ = catalog_.add(kSize, 20);
  CInterfacePtr<ICollection> all_ = collectionOf(catalog_, table_name::kAssetRecords);
  CInterfacePtr<IRecord> read_;
};

TEST_F(Collection, FindsResetTheOrderAndAFailedOneChangesNothing) {
  ASSERT_OK(all_->sortByField(kSize));
  EXPECT_FAILS(all_->findByQuery(where(kSize, kEqual, true)), 8035);
  EXPECT_FAILS(all_->sortByField(kRemark), CollectionError::kFieldNotSortable);
  EXPECT_FAILS(all_->moveRecord(0, 1), CollectionError::kBadArgument);
  EXPECT_THAT(orderOf(all_), ElementsAre(small_, medium_, large_));

  ASSERT_OK(all_->narrowByQuery(where(kSize, kLess, 15)));
  ASSERT_OK(all_->extendByQuery(where(kSize, kGreater, 25)));
  EXPECT_THAT(orderOf(all_), ElementsAre(large_, small_));
}

TEST_F(Collection, LongFindLetsOthersWriteAndMissesNothing) {
  IDs skies;
  for (int i = 0; i < 40; ++i) skies.push_back(catalog_.add(kNotes, CXString("red sky")));
  const auto redSkies = [] {
    auto query = newQuery(table_name::kAssetRecords);
    for (int i = 0; i < 200; ++i) query = with(query, kOr, kNotes, kContains, CXString("d s"));  // reads all texts
    return query;
  };

  const auto findWhile = [&](IQuery* query, const std::function<void()>& write) {
    std::atomic<bool> written = false;
    std::jthread writer;
    const AskerScope::IsWaiting betweenRecords = [&] {
      if (!writer.joinable()) {
        writer = std::jthread([&] {
          write();
          written = true;
        });
      }
      if (!written) std::this_thread::sleep_for(std::chrono::milliseconds(1));
      return true;
    };
    const AskerScope asker(&betweenRecords);
    EXPECT_OK(all_->findByQuery(query));
    EXPECT_TRUE(written);
  };
  findWhile(redSkies(), [&] {
    EXPECT_OK(catalog_.table()->deleteRecord(skies.back()));
    catalog_.add(kSize, 5);
  });
  skies.pop_back();
  EXPECT_EQ(orderOf(all_), skies);

  findWhile(with(redSkies(), kOr, kSize, kGreater, 0), [&] { catalog_.add(kSize, 6); });
  catalog_.add(kSize, 7);
  EXPECT_EQ(orderOf(all_).size(), skies.size() + 6);
}

TEST_F(Collection, CatchesUpWithChangesMadeJustBeforeACompaction) {
  const auto sorted = collectionOf(catalog_, table_name::kAssetRecords);
  ASSERT_OK(sorted->sortByField(kSize));
  ASSERT_OK(sorted->setSortDirection(SortDirection::kDescending));
  const auto limited = collectionOf(catalog_, table_name::kAssetRecords, where(kSize, kLess, 25));
  const auto listener = Replayer::of(all_);
  const auto compaction = makeObject<HastyCompaction>(catalog_.get());
  ASSERT_OK(catalog_.table().as<IUpdateSource>()->addListener(INotifyTableRecords::kIID, compaction->unknown()));

  const int32_t added = catalog_.add(kSize, 15);
  compaction->letItEnd();
  idle();
  EXPECT_THAT(listener->order, ElementsAre(large_, small_, medium_, added));
  EXPECT_THAT(orderOf(sorted), ElementsAre(large_, medium_, added, small_));

  ASSERT_OK(catalog_.table()->updateRecord(added, record(kSize, 40)));
  compaction->letItEnd();
  EXPECT_THAT(orderOf(sorted), ElementsAre(added, large_, medium_, small_));

  ASSERT_OK(catalog_.table()->updateRecord(small_, record(kSize, 35)));
  compaction->letItEnd();
  EXPECT_THAT(orderOf(limited), ElementsAre(medium_));
}

TEST_F(Collection, SortedByAListHoldsEachRecordOnce) {
  constexpr int32_t kColours = 20;
  catalog_.addField(kColours, BaseType::kStringList, index_bits::kWholeValue);
  const auto paint = [&](int32_t id, const IDs& colours) {
    const auto values = record();
    EXPECT_OK(values.as<IRecord3>()->putLongArray(kColours, colours.data(), static_cast<int32_t>(colours.size())));
    ASSERT_OK(catalog_.table()->updateRecord(id, values));
  };
  paint(large_, {2, 7});  // as many entries as there are records
  paint(medium_, {1});
  const auto sorted = collectionOf(catalog_, table_name::kAssetRecords);
  ASSERT_OK(sorted->sortByField(kColours));
  EXPECT_THAT(orderOf(sorted), ElementsAre(medium_, large_, small_));
  ASSERT_OK(sorted->findAll());
  ASSERT_OK(sorted->sortByField(kColours));
  EXPECT_THAT(orderOf(sorted), ElementsAre(medium_, large_, small_));
}

TEST_F(Collection, CursorAndBrowserWalkTheRecords) {
  all_->sortByField(kSize);
  ASSERT_OK(all_->nextRecord(nullptr, read_.out()));
  EXPECT_EQ(idOf(read_), medium_);
  all_->setPosition(2);
  CInterfacePtr<IRecordBrowser> browser;
  ASSERT_OK(all_->newRecordBrowser(newIDList(orderOf(all_)), nullptr, browser.out()));

  catalog_.table()->deleteRecord(small_);
  ASSERT_OK(all_->getCurrentRecord(nullptr, read_.out()));
  EXPECT_EQ(idOf(read_), large_);
  EXPECT_FAILS(all_->nextRecord(nullptr, read_.out()), CollectionError::kNoSuchRecord);

  ASSERT_OK(browser->browseFirst(read_.out()));
  ASSERT_OK(browser->browseNext(read_.out()));
  EXPECT_EQ(idOf(read_), medium_);
  EXPECT_FAILS(browser->browseNext(read_.out()), CollectionError::kNoSuchRecord);
}

TEST_F(Collection, ABrowserTellsOfARecordThatItCannotRead) {
  const CXString remark(std::u16string(5000, u'x'));
  for (int i = 0; i < 50; ++i) catalog_.add(kRemark, remark);
  catalog_.reopen();
  all_ = collectionOf(catalog_, table_name::kAssetRecords);
  const IDs ids = orderOf(all_);
  CInterfacePtr<IRecordBrowser> browser;
  ASSERT_OK(all_->newRecordBrowser(newIDList(ids), nullptr, browser.out()));
  size_t read = 0;
  const auto readOn = [&] {
    while (SUCCEEDED(browser->browseNext(read_.out()))) ++read;
    return E_FAIL;
  };
  {
    const FailingDisk disk(catalog_.path());
    EXPECT_FAILS(readOn(), storage::Fault::kReadFailed);
  }
  EXPECT_FAILS(readOn(), CollectionError::kNoSuchRecord);
  EXPECT_EQ(read, ids.size() - 1);
}

TEST_F(Collection, NothingGetsPastTheLiveFilter) {
  const auto filtered = collectionOf(catalog_, table_name::kAssetRecords, where(kSize, kLess, 100));
  const int32_t secret = catalog_.add(kSize, 500);
  const auto unfiltering = newQuery(table_name::kAssetRecords);
  unfiltering->setQueryType(QueryType::kUnfilteredCategories);

  EXPECT_FAILS(filtered->getRecord(secret, nullptr, read_.out()), CollectionError::kNoSuchRecord);
  bool added = true;
  ASSERT_OK(filtered->addRecord(secret, nullptr, &added));
  EXPECT_FALSE(added);
  ASSERT_OK(filtered->addRecords(std::array{secret, small_}.data(), 2, nullptr));
  EXPECT_THAT(orderOf(filtered), ElementsAre(large_, small_, medium_));
  ASSERT_OK(filtered->findByQuery(unfiltering));
  EXPECT_THAT(orderOf(filtered), ElementsAre(large_, small_, medium_));
  CInterfacePtr<IRecordBrowser> browser;
  ASSERT_OK(filtered->newRecordBrowser(newIDList(IDs{secret}), nullptr, browser.out()));
  EXPECT_FAILS(browser->browseFirst(read_.out()), CollectionError::kNoSuchRecord);

  const std::array ids{large_, secret, medium_};
  int32_t visited = 0;
  ASSERT_OK(filtered.as<IStoredRecords>()->visitRecords(
      ids, [](PackView) { return true; }, &visited));
  EXPECT_EQ(visited, 1);
  std::vector<CInterfacePtr<IRecord>> records;
  ASSERT_OK(filtered.as<IStoredRecords>()->getRecords(ids, nullptr, IStoredRecords::kNoLimit, &records));
  EXPECT_EQ(records.size(), 1);

  ASSERT_OK(filtered->sortByField(kSize));
  const auto listener = Replayer::of(filtered);
  ASSERT_OK(catalog_.table()->updateRecord(medium_, record(kSize, 200)));
  ASSERT_OK(catalog_.table()->updateRecord(small_, record(kSize, 50)));
  EXPECT_THAT(orderOf(filtered), ElementsAre(large_, small_));
  EXPECT_EQ(listener->order, orderOf(filtered));
  EXPECT_FAILS(filtered->getRecord(medium_, nullptr, read_.out()), CollectionError::kNoSuchRecord);
}

TEST_F(Collection, LosesARecordWhoseViewersNoLongerCountItsUser) {
  const auto ann = makeObject<TestUser>(u"ann");
  ann->permissions = {permission::kModifyRecordPermissions};
  const auto viewers = packs::record(0, CXString(u"P:") + permission::kViewRecords, 1, ann->id);
  const auto grants = packs::record(0, IDs{1});
  CPermissions hers(packs::record(permission_key::kNames, viewers, permission_key::kGrants, grants));
  CPermissions nobodys;
  const auto permissions = catalog_.table().as<IObjectPermissions>();
  uscSetCurrentUserInfo(ann->connection());
  const ScopeGuard logOff([] { uscSetCurrentUserInfo(nullptr); });
  ASSERT_OK(permissions->setObjectPermissions(small_, &hers));
  const auto seen =
      collectionOf(catalog_, table_name::kAssetRecords, where(pseudo_field::kPermissions, kEqual, ann->id));
  EXPECT_THAT(orderOf(seen), ElementsAre(small_));
  ASSERT_OK(permissions->setObjectPermissions(small_, &nobodys));
  EXPECT_THAT(orderOf(seen), IsEmpty());
}

TEST_F(Collection, BatchIsAnnouncedOnceAndCountsWhatTheTableHas) {
  const auto listener = Replayer::of(all_);
  int32_t count = 0;
  ASSERT_OK(all_->removeRecordsAt(1, 5, &count));
  EXPECT_EQ(count, 2);
  all_->freezeOrder();
  ASSERT_OK(all_->addRecords(std::array{medium_, 999, large_, small_}.data(), 4, &count));
  EXPECT_EQ(count, 3);
  EXPECT_EQ(listener->reloads, 1);
  EXPECT_THAT(listener->order, ElementsAre(large_, medium_, small_));
}

TEST_F(Collection, WhatARoleStillShowsKeepsItsOrder) {
  ASSERT_OK(all_->sortByField(kSize));
  all_->freezeOrder();
  const auto listener = Replayer::of(all_);
  ASSERT_OK(all_.as<IFilteredCollection>()->setPermissionQuery(where(kSize, kGreater, 10)));
  EXPECT_THAT(orderOf(all_), ElementsAre(medium_, large_));
  EXPECT_EQ(listener->order, orderOf(all_));
}

TEST_F(Collection, CloneKeepsItsSortAndFollowsTheTable) {
  all_->sortByField(kSize);
  all_->setSortDirection(SortDirection::kDescending);
  CInterfacePtr<ICollection> copy;
  ASSERT_OK(all_->clone(copy.out()));
  all_->close();
  const int32_t added = catalog_.add(kSize, 15);
  EXPECT_THAT(orderOf(copy), ElementsAre(large_, medium_, added, small_));
}

TEST_F(Collection, PreparedFieldCatchesUpInIdleTime) {
  const auto listener = Replayer::of(all_);
  const int32_t field = kSize;
  all_->enableSorting(&field, 1, true);
  all_->findByQuery(where(kSize, kGreater, 10));
  EXPECT_THAT(listener->sortEvents, ElementsAre(kSize, -kSize));
  idle();
  for (const int32_t size : {40, 50}) catalog_.table()->updateRecord(medium_, record(kSize, size));
  idle();
  EXPECT_THAT(listener->sortEvents, ElementsAre(kSize, -kSize, kSize, -kSize, kSize));
  all_->sortByField(kSize);
  EXPECT_THAT(orderOf(all_), ElementsAre(large_, medium_));
}

TEST_F(Collection, SortEndsWithItsIndex) {
  all_->sortByField(kSize);
  const auto listener = Replayer::of(all_);
  ASSERT_OK(catalog_.table()->setFieldIndexKind(kSize, 0));
  EXPECT_THAT(listener->order, ElementsAre(large_, small_, medium_));
  all_->sortByField(kTitle);
  ASSERT_OK(catalog_.table()->removeField(kTitle));
  int32_t fields = -1;
  all_->getSortingFields(nullptr, &fields, nullptr, nullptr);
  EXPECT_EQ(fields, 0);
}

TEST_F(Collection, CancelledBatchKeepsAndAnnouncesWhatItAdded) {
  IDs ids;
  for (int32_t size = 0; size < 600; ++size) ids.push_back(catalog_.add(kSize, size));
  ASSERT_OK(all_->findByQuery(where(kSize, kLess, 0)));
  const auto listener = Replayer::of(all_);
  int32_t added = 0;
  EXPECT_FAILS(all_->addRecordsWithProgress(ids.data(), 600, &added, cancelledProgress()), Error::kUserCancel);
  EXPECT_EQ(added, 500);
  EXPECT_EQ(listener->order.size(), 500u);
}

TEST_F(Collection, OutlivesItsCatalogClosed) {
  const auto listener = Replayer::of(all_);
  catalog_.reopen();
  EXPECT_TRUE(listener->closed);
  EXPECT_FAILS(all_->findAll(), CollectionError::kClosed);
  EXPECT_OK(all_->close());
}

TEST_F(Collection, OfOneMasterCategoryShowsAndGuardsOnlyItsSubtree) {
  using Events = CategoryLog::Events;
  const auto tree = catalog_.as<IDBCategories>();
  const CXString name = u"Places";
  const int32_t places = catalog_.addCategory(name);
  const int32_t europe = catalog_.addCategory(u"Europe", places);
  const int32_t outside = catalog_.addCategory(u"Outside");
  ASSERT_OK(catalog_.as<IDBCategories2>()->makeMasterCategory(places));
  const auto view = collectionOf(catalog_, table_name::kCategories);
  const auto log = makeObject<CategoryLog>();
  view.as<IUpdateSource>()->addListener(INotifyDBCategories::kIID, log);

  ASSERT_OK(view.as<ICollection2>()->findAllInMasterCategory(&name));
  EXPECT_THAT(orderOf(view), ElementsAre(places, europe));
  int32_t id = 0;
  view.as<IDBCategories4>()->getRootCategory(&id);
  EXPECT_EQ(id, places);
  EXPECT_FAILS(view.as<IDBCategories>()->createCategory(outside, u"No", &id), CollectionError::kNotInCollection);
  EXPECT_FAILS(view.as<IDBCategories>()->deleteCategory(outside), CollectionError::kNotInCollection);

  int32_t paris = 0;
  ASSERT_OK(view.as<IDBCategories>()->createCategory(europe, u"Paris", &paris));
  tree->renameCategory(outside, u"Elsewhere");
  tree->renameCategory(europe, u"Continent");
  EXPECT_EQ(log->take(), (Events{{'*', 0}, {'+', paris}, {'n', europe}}));
  tree->moveCategory(europe, outside);
  tree->moveCategory(europe, places);
  tree->deleteCategory(paris);
  EXPECT_EQ(log->take(), (Events{{'-', paris}, {'-', europe}, {'+', europe}, {'+', paris}, {'-', paris}}));
}

TEST_F(Collection, OfOneMasterCategoryKeepsFollowingAfterChangesAtItsEdge) {
  const CXString name = u"Places";
  const int32_t places = catalog_.addCategory(name);
  const int32_t europe = catalog_.addCategory(u"Europe", places);
  const int32_t outside = catalog_.addCategory(u"Outside");
  ASSERT_OK(catalog_.as<IDBCategories2>()->makeMasterCategory(places));
  const auto view = collectionOf(catalog_, table_name::kCategories);
  ASSERT_OK(view.as<ICollection2>()->findAllInMasterCategory(&name));

  ASSERT_OK(catalog_.as<IDBCategories>()->moveCategory(europe, outside));
  const int32_t asia = catalog_.addCategory(u"Asia", places);
  const int32_t top = catalog_.addCategory(u"Top");
  const int32_t japan = catalog_.addCategory(u"Japan", asia);
  EXPECT_THAT(orderOf(view), ElementsAre(places, asia, top, japan));
}

TEST_F(Collection, FilteredUserCannotMoveACategoryOutOfSight) {
  const int32_t own = catalog_.addCategory(u"Own");
  const int32_t kid = catalog_.addCategory(u"Kid", own);
  const auto filter = with(newQuery(table_name::kCategories), kOr, category_field_id::kName, kEqual, CXString(u"Own"));
  const auto view = collectionOf(catalog_, table_name::kCategories, filter);
  EXPECT_THAT(orderOf(view), ElementsAre(own, kid));
  EXPECT_FAILS(view.as<IDBCategories>()->moveCategory(kid, kTopLevelCategory), CollectionError::kNotInCollection);

  const auto log = makeObject<CategoryLog>();
  view.as<IUpdateSource>()->addListener(INotifyDBCategories::kIID, log);
  ASSERT_OK(catalog_.as<IDBCategories>()->moveCategory(own, catalog_.addCategory(u"Archive")));
  EXPECT_THAT(orderOf(view), ElementsAre(own, kid));
  EXPECT_EQ(log->take().back(), std::pair('*', 0)) << "as another category is above them now";
}

}  // namespace
