// Searches and deletions while the disk fails for a moment.
#include "engine/query/query_test_support.h"
#include "tests/support/failing_disk.h"

using namespace query_testing;

namespace {

class DisturbedSearch : public ::testing::Test {
 protected:
  /// Does the work on a catalog that has just been opened, once for each read of its file, which fails. What follows
  /// gets all.
  template <class Work, class Check>
  void withEachReadRefused(Work work, Check check) {
    int calls = 0;
    for (int call = 1; call == 1 || calls >= call - 1; ++call) {
      catalog_.reopen();
      HRESULT result = S_OK;
      {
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
  const std::string folder = "/" + std::string(80, 'x') + "/";
  IDs all;
  for (int i = 0; i < 40; ++i) {
    const CXString path = folder + std::to_string(i);
    all.push_back(catalog_.add(kTitle, path, kNotes, path, kRemark, CXString(std::u16string(3000, u'r'))));
  }
  const CXString sought = folder + "17";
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
                          const auto found = succeeded ? id_lists::read(list).value() : expected;
                          EXPECT_EQ(found, expected) << "read " << call;
                        });
    EXPECT_GT(refusals, 0);
  }
}

TEST_F(DisturbedSearch, LeavesWhatWasDeletedOnARefusingDiskRecoverable) {
  ASSERT_OK(catalog_.table()->setRecordRecovery(true));
  const int32_t id = catalog_.add(kSize, 1, kRemark, CXString(std::u16string(3000, u'r')));
  for (int i = 0; i < 10; ++i) catalog_.add(kSize, 2, kRemark, CXString(std::u16string(9000, u'r')));
  const auto expectWhole = [&](bool deleted, int call) {
    if (deleted) {
      EXPECT_THAT(catalog_.find(where(kSize, kEqual, 1)), IsEmpty()) << call;
      EXPECT_OK(catalog_.table()->recoverDeletedRecords(nullptr));
    }
    EXPECT_THAT(catalog_.find(where(kSize, kEqual, 1)), ElementsAre(id)) << call;
  };
  withEachReadRefused([&] { return catalog_.table()->deleteRecord(id); }, expectWhole);
}

}  // namespace
