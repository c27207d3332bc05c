// Searches, and the writes that go by them, while the disk fails for a moment or others change what was found.
#include "engine/query/query_test_support.h"
#include "engine/values/stored_lists.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"
#include "tests/support/failing_disk.h"

using namespace query_testing;

namespace {

class DisturbedSearch : public ::testing::Test {
 protected:
  /// Does the work on a catalog that has just been opened, once for each read of its file, or for every third one,
  /// which fails. What follows gets all.
  template <class Work, class Check>
  void withEachReadRefused(Work work, Check check, int step = 1) {
    // `calls` is how many reads the last round made. The loop goes on until a round has asked for
    // a read beyond them, so the last round runs undisturbed. With 5 reads and step 3, the rounds
    // refuse read 1, read 4 and then read 7, which never comes.
    int calls = 0;
    for (int call = 1; call == 1 || calls >= call - step; call += step) {
      catalog_.reopen();
      HRESULT result = S_OK;
      {
        // The disk works again at the end of this scope, so `check` sees what the work left behind
        // without being refused anything.
        const FailingDisk disk(catalog_.path(), FailingDisk::Fails::kReading, call, true);
        result = work();
        calls = disk.calls();
      }
      check(SUCCEEDED(result), call);
    }
  }

  SearchedCatalog catalog_;
};

// Else a file would be cataloged twice, and who deletes what lacks a word would delete records that have it.
TEST_F(DisturbedSearch, TakesNoRecordThatTheDiskRefusesForOneWithoutTheText) {
  // All 40 paths share their first 82 characters and differ only in the number after them. The
  // long remarks make the records large, so that searches have more to read.
  const std::string folder = "/" + std::string(80, 'x') + "/";
  IDs all;
  for (int i = 0; i < 40; ++i) {
    const CXString path = folder + std::to_string(i);
    all.push_back(catalog_.add(kTitle, path, kNotes, path, kRemark, CXString(std::u16string(3000, u'r'))));
  }
  const CXString sought = folder + "17";
  // The 39 records without the sought text. No other path contains it, as the folder is part of
  // it.
  IDs others = all;
  std::erase(others, all[17]);
  const std::pair<CInterfacePtr<IQuery>, IDs> cases[] = {{where(kTitle, kEqual, sought), {all[17]}},
                                                         {where(kNotes, kContains, sought), {all[17]}},
                                                         {where(kNotes, kDoesNotContain, sought), others}};
  for (const auto& [query, expected] : cases) {
    int refusals = 0;
    const auto list = newIDList();
    withEachReadRefused([&] { return catalog_.browsing()->findRecords(query, list); },
                        [&](bool succeeded, int call) {
                          refusals += !succeeded;
                          // A search may fail, and then there is nothing to compare. One that
                          // reports success must have found exactly the expected records.
                          const auto found = succeeded ? id_lists::read(list).value() : expected;
                          EXPECT_EQ(found, expected) << "read " << call;
                        });
    // At least one refusal must have reached the caller, or the rounds would have proved nothing
    // about failures.
    EXPECT_GT(refusals, 0);
  }
}

TEST_F(DisturbedSearch, LeavesWhatWasDeletedOnARefusingDiskRecoverable) {
  ASSERT_OK(catalog_.table()->setRecordRecovery(true));
  const int32_t id = catalog_.add(kSize, 1, kRemark, CXString(std::u16string(3000, u'r')));
  // These have another size, so the searches below never find them.
  for (int i = 0; i < 10; ++i) catalog_.add(kSize, 2, kRemark, CXString(std::u16string(9000, u'r')));
  // A deletion that succeeded must hide the record and let it be recovered; one that failed must
  // leave it in place. Both end with the record back under its old ID, which is where the next
  // round starts.
  const auto expectWhole = [&](bool deleted, int call) {
    if (deleted) {
      EXPECT_THAT(catalog_.find(where(kSize, kEqual, 1)), IsEmpty()) << call;
      EXPECT_OK(catalog_.table()->recoverDeletedRecords(nullptr));
    }
    EXPECT_THAT(catalog_.find(where(kSize, kEqual, 1)), ElementsAre(id)) << call;
  };
  withEachReadRefused([&] { return catalog_.table()->deleteRecord(id); }, expectWhole);
}

// Otherwise all changes since the last commit would go with it, or the catalog would have to be repaired.
TEST_F(DisturbedSearch, BreaksOffNoChangeForOneRefusedRead) {
  // The table is asked for anew at each use, because every round reopens the catalog. The same
  // goes for the categories.
  const auto table = [&] { return catalog_.table(); };
  const auto categories = [&] { return catalog_.as<IDBCategories>(); };
  const CXString remark(std::u16string(3000, u'r'));
  ASSERT_OK(table()->setRecordRecovery(true));
  const int32_t deleted = catalog_.add(kSize, 1, kRemark, remark);
  ASSERT_OK(table()->deleteRecord(deleted));
  withEachReadRefused([&] { return table()->recoverDeletedRecords(nullptr); },
                      [&](bool succeeded, int call) {
                        // After a refused attempt the same call must succeed when repeated. The
                        // record is then deleted again, so that the next round has something to
                        // recover.
                        EXPECT_OK(succeeded ? S_OK : table()->recoverDeletedRecords(nullptr));
                        EXPECT_THAT(catalog_.find(where(kSize, kEqual, 1)), ElementsAre(deleted)) << call;
                        EXPECT_OK(table()->deleteRecord(deleted));
                      });

  // The records of a category that has become a related one go on to its original when it is deleted.
  const int32_t original = catalog_.addCategory(u"original");
  // Both live outside the lambda, since every round files a new record under a new category and
  // the work and the check must use the latest.
  int32_t related = 0;
  int32_t filed = 0;
  // The order matters: the record is stored while the category is still an ordinary one, and only
  // then does it become related. Thus the record lists a related category.
  const auto file = [&] {
    related = catalog_.addCategory(u"related");
    const auto values = record(kSize, 2, kRemark, remark);
    WriteRecordIDListField(values, IDs{related});
    filed = catalog_.store(values);
    EXPECT_OK(categories()->makeRelatedCategory(related, original));
  };
  file();
  withEachReadRefused([&] { return categories()->deleteCategory(related); },
                      [&](bool succeeded, int call) {
                        // Whether the first attempt or the second deleted the category, the record
                        // must list the original and nothing else.
                        EXPECT_OK(succeeded ? S_OK : categories()->deleteCategory(related));
                        CInterfacePtr<IRecord> stored;
                        EXPECT_OK(catalog_.browsing()->getRecord(filed, nullptr, stored.out()));
                        EXPECT_THAT(*ReadRecordIDListField(stored), ElementsAre(original)) << call;
                        file();
                      },
                      3);

  // The index is switched off before it is defined again, so that each round builds it from
  // nothing. If either step fails, the build is not tried.
  const auto buildIndex = [&] {
    const bool defined = SUCCEEDED(table()->setFieldIndexKind(kRemark, 0)) &&
                         SUCCEEDED(table()->setFieldIndexKind(kRemark, index_bits::kWholeValue));
    return defined ? table()->buildFieldIndexNoFlag(kRemark, nullptr, false) : E_FAIL;
  };
  withEachReadRefused(
      buildIndex, [&](bool, int call) { EXPECT_GT(catalog_.add(kSize, 3), 0) << call; }, 3);
}

/// Gives the last record another size when it hears of the first change.
class Colleague final : public ComObject<INotifyTableRecords> {
 public:
  Colleague(const SearchedCatalog& catalog, int32_t last) : catalog_(catalog), last_(last) {}

  HRESULT recordAdded(int32_t) override { return S_OK; }
  HRESULT recordUpdated(int32_t) override { return change(); }
  HRESULT recordDeleted(int32_t) override { return change(); }

 private:
  // The flag is set before the update, because that update is itself a change that may be reported
  // here; a second call then does nothing.
  HRESULT change() {
    return std::exchange(hasChanged_, true) ? S_OK : catalog_.table()->updateRecord(last_, record(kSize, 7));
  }

  const SearchedCatalog& catalog_;
  const int32_t last_;
  bool hasChanged_ = false;
};

// Both records match when the query starts. The change to `first` makes the colleague give `last`
// size 7, so `last` must be left alone although it was found. The first round updates and the
// second deletes.
TEST_F(DisturbedSearch, ChangesAndDeletesOnlyWhatStillMatches) {
  for (const bool deletes : {false, true}) {
    const int32_t first = catalog_.add(kSize, 1);
    const int32_t last = catalog_.add(kSize, 1);
    const auto colleague = makeObject<Colleague>(catalog_, last);
    const auto source = catalog_.table().as<IUpdateSource>();
    ASSERT_OK(source->addListener(INotifyTableRecords::kIID, colleague->unknown()));
    const auto query = where(kSize, kEqual, 1);
    EXPECT_OK(deletes ? catalog_.table()->deleteRecordsByQuery(query)
                      : catalog_.table()->updateRecordsByQuery(query, record(kSize, 2)));
    EXPECT_OK(source->removeListener(colleague->unknown()));
    EXPECT_THAT(catalog_.find(where(kSize, kEqual, 7)), ElementsAre(last));
    EXPECT_EQ(catalog_.find(where(kSize, kEqual, 2)), deletes ? IDs{} : IDs{first});
    // In the deleting round `first` is already gone, so this also expects a repeated deletion to
    // succeed.
    ASSERT_OK(catalog_.table()->deleteRecord(first));
    ASSERT_OK(catalog_.table()->deleteRecord(last));
  }
}

}  // namespace
