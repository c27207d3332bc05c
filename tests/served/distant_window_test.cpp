// A window with pictures on a server whose disk the user's computer does not reach.
#include <filesystem>

#include "apps/folionix/controls/status_item.h"
#include "apps/folionix/preview/preview_pixmap_view.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "tests/served/breaking_line.h"
#include "tests/served/served_collection.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"

using records_testing::require;

namespace {

using Clock = std::chrono::steady_clock;

/// The connection for assets gets no further than the small picture.
constexpr int64_t kBytesBeforeSilence = 600'000;
constexpr std::chrono::seconds kLongestWait{10};

const ProcessStep kWindow("distantWindow", [](const StepArguments& arguments) {
  struct Connection : ServedCollection {
    using ServedCollection::connect;
  };
  const std::string& port = arguments[0];
  const std::string& serverPort = arguments[1];
  BreakingLine line(port, serverPort, kBytesBeforeSilence, BreakingLine::End::kStandsStill);
  const records_testing::StartedModel model;
  TestProgram program;
  CRefPtr<CServer> server;
  auto* window = new CCollectionWindow(&program.application);
  require(window->OpenCollection(Connection::connect(CXString("127.0.0.1:" + port), &server), nullptr));
  program.handleEvents();
  CRecordView& records = *window->GetCurrentRecordView();
  records.SortByField(record_field_uid::kRecordName);

  records.FocusRecords();
  const auto all = records.GetCollectionData()->GetRecordsAt(0, 4);
  records.GetRecordList()->SelectRecords(all);
  program.handleEvents();
  window->DoMenuCommand(kCmd_Copy);
  EXPECT_EQ(records.GetStatusItem()->GetText(), "1 of 4 files");

  const auto open = [&](int32_t index) {
    const auto start = Clock::now();
    auto* preview = CPreviewWindow::OpenForRecord(records.GetCollectionData()->GetRecordAt(index).value(), *window);
    program.handleEvents();
    EXPECT_LT(Clock::now() - start, kLongestWait) << index;
    return &preview->GetPreviewView();
  };
  const auto shows = [&](COrvidPreviewView* view) {
    return program.runUntil([&] { return !view->IsWaitingForDisk(); }) && view->GetPixmapView().HasPicture();
  };
  EXPECT_TRUE(shows(open(3))) << "small.jpg";
  COrvidPreviewView* const other = open(1);
  EXPECT_TRUE(shows(other)) << "other.jpg";
  EXPECT_EQ(other->GetPixmapView().GetImageSize().Width(), 64) << "the private file";
  COrvidPreviewView* const silent = open(0);
  EXPECT_TRUE(program.runUntil([&] { return line.standsStill(); }));
  EXPECT_TRUE(silent->IsWaitingForDisk()) << "large.jpg";
  const auto start = Clock::now();
  silent->LoadPreview(records.GetCollectionData()->GetRecordAt(2));
  EXPECT_LT(Clock::now() - start, kLongestWait);
  EXPECT_TRUE(shows(silent)) << "own.jpg";
  std::printf("ended\n");
  std::fflush(stdout);
  window->DoClose();
  program.handleEvents();
  server->reset();
  std::printf("closed\n");
  std::fflush(stdout);
});

class DistantWindow : public ServerFixture {};

TEST_F(DistantWindow, GoesOnWhileThePreviewOfAnotherPictureIsOnItsWay) {
  const auto write = [&](const std::string& name, const std::string& arguments) {
    const auto jpeg = makePicture(arguments, "jpg");
    return folder_.write(name, std::string(jpeg.begin(), jpeg.end()));
  };
  write("photos/small.jpg", "-size 64x48 xc:red");
  write("photos/large.jpg", "-seed 7 -size 2000x1500 plasma: -quality 98");
  write("photos/other.jpg", "-size 64x48 xc:green");
  write("own/other.jpg", "-size 48x48 xc:white");
  runTool({"cp", "-p", write("photos/own.jpg", "-size 64x48 xc:blue"), folder_ / "own"});
  makeCatalog("Trip", "photos");
  start();
  const CXString line = configureFreePort();
  Program program({"/usr/bin/unshare", "-rm", "sh", "-c", "mount --bind \"$1\" \"$2\" && shift 2 && exec \"$@\"", "sh",
                   folder_ / "own", folder_ / "photos", std::filesystem::read_symlink("/proc/self/exe"), "--step",
                   "distantWindow", portOf(line), port()});
  const Words lines = program.lines();
  if (lines.size() == 1 && lines[0].starts_with("unshare")) GTEST_SKIP() << "may not mount";
  EXPECT_EQ(program.waitForEnd(), 0) << testing::PrintToString(lines);
  stop();
}

}  // namespace
