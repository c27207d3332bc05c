/*
 * Sends conversions to worker processes and checks the error, the result's path and the written
 * file. The fixture's jobs name a source file and a target folder, so they need neither a catalog
 * nor a log on. A call that succeeds gives the error number -1. The last test does without the
 * pool and starts a worker directly, to see it end when its parent dies.
 */
#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "cataloging/assets/asset_error.h"
#include "cataloging/workers/cataloger_server.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/workers/sample_converter.h"

namespace {

class Workers : public testing::Test {
 protected:
  ~Workers() override { pool.close(); }

  // Initializes the pool on each call, so one test can switch from program to program.
  int32_t convertWith(const CXString& program, const CXString& parameters) {
    EXPECT_TRUE(pool.initialize(program, nullptr));
    return errorOfCall(pool.convertAsset(
        {.path = source, .destination = target.path(), .parameters = parameters, .converter = CLSID_SampleConverter},
        &result));
  }

  StartedModel model;
  TempFolder folder;
  TempFolder target;
  // 240 + 1 + 2 + 4 = 247 bytes, just below the usual limit of 255 for a file name. The tab and
  // the two-byte letter must survive the way to the worker and back.
  const std::string name = std::string(240, 'n') + "\t\xC3\xA4.txt";
  const std::string source = folder.write(name, "content");
  CCatalogerManager pool;
  CXString result;
};

TEST_F(Workers, ConvertAFileAndTellItsWholePath) {
  // The converter ignores any text but "die", so these 9000 characters only make the message long.
  ASSERT_EQ(convertWith(u"sample_worker", CXString(std::string(9000, 'p'))), -1);
  EXPECT_EQ(result.toUtf8(), target / name);
  EXPECT_EQ(target.read(name), "content");
}

TEST_F(Workers, FailuresGiveTheirErrorsAndThePoolGoesOn) {
  EXPECT_EQ(convertWith(u"sample_worker", u"die"), static_cast<int32_t>(AssetError::kWorkerFailed));
  EXPECT_EQ(convertWith(u"missing", {}), static_cast<int32_t>(AssetError::kWorkerNotStarted));
  // This program does start, but it lacks the sample converter.
  EXPECT_EQ(convertWith(u"PictaraTool", {}), static_cast<int32_t>(AssetError::kConverterNotFound));
  EXPECT_EQ(convertWith(u"sample_worker", {}), -1);
}

TEST_F(Workers, AConvertedFileKeepsItsCaption) {
  const auto picture = makePicture("-size 9x9 xc:red", "jpg");
  const std::string photo = folder.write("photo.jpg", std::string(picture.begin(), picture.end()));
  runTool({"exiftool", "-q", "-overwrite_original", "-IPTC:Caption-Abstract=Lake", "-JFIF:XResolution=300",
           "-JFIF:YResolution=300", "-JFIF:ResolutionUnit=inches", photo});
  ASSERT_TRUE(pool.initialize(u"PictaraTool", nullptr));
  ASSERT_EQ(errorOfCall(pool.convertAsset({.path = photo,
                                           .destination = target.path(),
                                           .parameters = u"Format=TIFF",
                                           .converter = CLSID_PixelConverter},
                                          &result)),
            -1);
  // The condition is the check: exiftool ends with an error status if no file meets it.
  runTool({"exiftool", "-q", "-if", "$Caption-Abstract eq 'Lake' and $XResolution == 300", "-n", target / "photo.tif"});
}

TEST(Worker, EndsWithItsParent) {
  // The orphan becomes a child of this process, which can then wait for it.
  ASSERT_EQ(prctl(PR_SET_CHILD_SUBREAPER, 1), 0);
  const pid_t parent = fork();
  if (parent == 0) {
    CCatalogerServer worker;
    // SIGKILL runs no destructor, so nothing tells the worker to stop except its parent's death.
    if (worker.start(u"PictaraTool")) raise(SIGKILL);
    _exit(EXIT_FAILURE);
  }
  int status = 0;
  // The parent is waited for first, since the worker becomes a child of this process only when the
  // parent dies.
  ASSERT_EQ(waitpid(parent, &status, 0), parent);
  ASSERT_TRUE(WIFSIGNALED(status));
  ASSERT_GT(wait(&status), 0);
  // The worker has to leave by itself with success, not be killed by a signal.
  EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == EXIT_SUCCESS);
}

}  // namespace
