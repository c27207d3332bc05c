// The jobs that need a server's catalog, in a worker and in batch mode.
#include <gmock/gmock.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "cataloging/assets/asset_error.h"
#include "cataloging/workers/cataloger_client.h"
#include "cataloging/workers/cataloger_server.h"
#include "interfaces/assets/asset_store.h"
#include "tests/support/started_model.h"
#include "tests/workers/sample_converter.h"
#include "tests/workers/sample_server.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Gives each test a new catalog and a pool that runs the program sample_worker. The catalog's path
// also serves as the server address in logOn(), because the sample server opens whatever file the
// address names.
class CatalogJobs : public testing::Test {
 protected:
  CatalogJobs() {
    // Closed at once, so that a worker process can open the same file.
    createTestCatalog(catalog)->closeCatalog();
    EXPECT_TRUE(pool.initialize(u"sample_worker", nullptr));
  }
  // Closed here, while the folder and the model, which are destroyed later, still exist.
  ~CatalogJobs() override { pool.close(); }

  // Answers whether the whole run succeeded. The callback captures nothing and finds the fixture
  // through the data pointer. Each run clears heard first, but lastRecord keeps the last non-zero
  // ID, even from an earlier run.
  bool catalogAssets(const std::string& paths, const CXString& password = kSamplePassword) {
    const auto hear = [](assetProcessingMethod method, const CXString&, int32_t id, const CXString&, void* data) {
      auto* self = static_cast<CatalogJobs*>(data);
      self->heard.push_back(method);
      if (id != 0) self->lastRecord = id;
    };
    heard.clear();
    return pool.catalogAsset({.logOn = logOn(password), .path = paths}, hear, nullptr, this);
  }

  CatalogLogOn logOn(const CXString& password = kSamplePassword) const {
    return {catalog, u"ann", password, kSampleCatalogID};
  }

  CatalogerJob catalogJob(const std::string& paths) const {
    return {.kind = CatalogerCommand::kCatalogAsset, .logOn = logOn(), .path = paths};
  }

  StartedModel model;
  TempFolder folder;
  const std::string catalog = folder / "Served.kcf";
  CCatalogerManager pool;
  std::vector<assetProcessingMethod> heard;
  int32_t lastRecord = 0;
};

TEST_F(CatalogJobs, OneWorkerCatalogsUpdatesAndConverts) {
  const std::string paths = folder.write("a.txt", "one") + '\n' + folder.write("b.txt", "two");
  ASSERT_EQ(errorOfCall(catalogAssets(paths)), -1);
  EXPECT_THAT(heard, ElementsAre(kAssetAdded, kAssetAdded));

  // A second worker could not open the catalog's file.
  folder.write("b.txt", "longer than before");
  ASSERT_EQ(errorOfCall(pool.update({.logOn = logOn(), .recordID = lastRecord, .force = true})), -1);
  ASSERT_EQ(errorOfCall(catalogAssets(paths)), -1);
  EXPECT_THAT(heard, ElementsAre(kAssetIgnored, kAssetIgnored));

  const TempFolder target;
  CXString result;
  // The record names the source here, so the path is the folder to write to. lastRecord belongs to
  // b.txt, the last of the two paths.
  const CatalogerJob conversion{
      .logOn = logOn(), .recordID = lastRecord, .path = target.path(), .converter = CLSID_SampleConverter};
  ASSERT_EQ(errorOfCall(pool.convertAsset(conversion, &result)), -1);
  EXPECT_EQ(result.toUtf8(), target / "b.txt");

  // A call that succeeds gives -1, so a value above 0 is an error.
  EXPECT_GT(errorOfCall(pool.checkIn({.logOn = logOn(), .recordID = lastRecord, .checkInUser = u"ann"})), 0)
      << "the record is not checked out";
}

TEST_F(CatalogJobs, AWrongPasswordDoesNotGetTheWorkerOfTheRightOne) {
  ASSERT_TRUE(catalogAssets(folder.write("a.txt", "one")));
  // The first call has already logged on with the right password. This one has to be checked anew:
  // setUserInfo() of the sample server refuses "guess" with kBadArgument.
  EXPECT_EQ(errorOfCall(catalogAssets(folder.write("b.txt", "two"), u"guess")),
            static_cast<int32_t>(Error::kBadArgument));
  EXPECT_THAT(heard, ElementsAre(kAssetFailed));
}

// A forked child starts the worker and kills itself at the first report. Two of the 20 files count
// as cataloged by then, so the later run ignores 2 and adds 20 - 2 = 18.
TEST_F(CatalogJobs, AWorkerWhoseParentDiesStopsItsRun) {
  constexpr int kFiles = 20;
  for (int index = 0; index < kFiles; ++index) folder.write("files/" + std::to_string(index) + ".txt", "text");
  const auto die = [](assetProcessingMethod, const CXString&, int32_t, const CXString&, void*) { raise(SIGKILL); };
  // The orphan becomes a child of this process, which can then wait for it.
  ASSERT_EQ(prctl(PR_SET_CHILD_SUBREAPER, 1), 0);
  if (fork() == 0) {
    CCatalogerServer worker;
    if (worker.start(u"sample_worker")) worker.catalogAsset(catalogJob(folder / "files"), {die});
    _exit(EXIT_FAILURE);
  }
  // One wait is for the child and one for its orphaned worker. Both must have ended before the
  // next run, since the worker had the catalog's file open.
  ASSERT_GT(wait(nullptr), 0);
  ASSERT_GT(wait(nullptr), 0);

  ASSERT_TRUE(catalogAssets(folder / "files"));
  EXPECT_EQ(std::ranges::count(heard, kAssetIgnored), 2);
  EXPECT_EQ(std::ranges::count(heard, kAssetAdded), kFiles - 2);
}

TEST_F(CatalogJobs, BatchModeFindsItsTargetsAndPrints) {
  installSampleServer();
  CCatalogerClient client;
  const CatalogerJob job = catalogJob(folder.write("a.txt", "one"));
  // An empty name finds the only catalog, "Photos" finds it by name, and an unknown name still
  // succeeds but gives 0. Starting from -1 shows that the ID was really written.
  for (const auto& [name, expected] :
       {std::pair{u"", kSampleCatalogID}, {kSampleCatalogName, kSampleCatalogID}, {u"Other", 0}}) {
    int32_t id = -1;
    EXPECT_TRUE(client.findCatalog(job.logOn, {}, name, &id));
    EXPECT_EQ(id, expected);
  }
  CLSID module;
  EXPECT_TRUE(client.findConverterModule(CLSID_WindowsFileStore.toString(), &module));
  EXPECT_EQ(errorOfCall(client.findConverterModule(u"None", &module)),
            static_cast<int32_t>(AssetError::kConverterNotFound));

  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  EXPECT_TRUE(client.runJob(job));
  EXPECT_FALSE(client.runJob(catalogJob(folder / "missing.txt")));
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("Error: "));
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("A\t" + job.path.toUtf8() + '\t'));
}

}  // namespace
