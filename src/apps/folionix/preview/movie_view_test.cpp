/*
 * Checks the zoom arithmetic on plain values, then drives real movie views in a window with mouse,
 * keys and commands. The views play a clip whose first half is red and second half blue, so the
 * colour of one grabbed pixel tells which half is shown. Titles and the player's position give the
 * finer checks. The fixture is itself the views' PreviewHost and owns the catalog they work with.
 * The last test runs its step through a ProcessStep with an X display of its own, as it judges by
 * screenshots of the screen.
 */
#include "apps/folionix/preview/movie_file.h"
#include "apps/folionix/preview/movie_file_view.h"
#include "apps/folionix/preview/movie_object_view.h"
#include "apps/folionix/preview/movie_screen.h"
#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/shell/catalog_files.h"
#include "framework/dialogs/dialog.h"
#include "interfaces/assets/asset_access.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "platform/system/file_system.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/started_model.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_pictures.h"
#include "tests/support/x_display.h"

namespace {

TEST(MovieZoom, StepsAndFits) {
  // The percentage is cut, not rounded: 100 * 2 / 3 gives 66.
  EXPECT_EQ((MovieZoom{2, 3}.text()), "66%");
  EXPECT_EQ((MovieZoom{2, 3}.larger()), (MovieZoom{3, 4}));
  // 300/300 equals 1/1, so the next smaller step is 3/4 although the terms differ.
  EXPECT_EQ((MovieZoom{300, 300}.smaller()), (MovieZoom{3, 4}));
  EXPECT_FALSE(kLargestMovieZoom.larger() || kSmallestMovieZoom.smaller());

  struct Case {
    MovieFit fit;
    gui::Size room;
    MovieZoom byDefault;
    MovieZoom whenChosen;
  };
  // For a movie of 400x200. A room of 800x600 allows 2 across and 3 down, so the whole picture
  // fits at 2/1, but the default preferences do not enlarge and leave it at 1/1. With kPixels the
  // zoom of 64/25 makes the longer side 1024 pixels, whatever the room. For kPreviewSize no size
  // is passed, which gives 1/1.
  const Case cases[] = {
      {MovieFit::kWhole, {800, 600}, {1, 1}, {2, 1}},    {MovieFit::kWhole, {300, 100}, {1, 2}, {1, 2}},
      {MovieFit::kWidth, {800, 100}, {1, 1}, {2, 1}},    {MovieFit::kHeight, {800, 50}, {1, 4}, {1, 4}},
      {MovieFit::kPixels, {10, 10}, {64, 25}, {64, 25}}, {MovieFit::kPreviewSize, {10, 10}, {1, 1}, {1, 1}},
  };
  for (const Case& test : cases) {
    tPreviewPreferencesRec preferences{.imageSize = static_cast<int32_t>(test.fit)};
    EXPECT_EQ(fittedZoom(preferences, {400, 200}, test.room), test.byDefault) << &test - cases;
    // Choosing a fit also allows enlarging, which is why only the cases with room to spare change.
    chooseFit(preferences, test.fit);
    EXPECT_EQ(fittedZoom(preferences, {400, 200}, test.room), test.whenChosen) << &test - cases;
  }
}

class MovieViewTest : public testing::Test, public PreviewHost {
 protected:
  // The clip of 800x400 at 50 % takes 400x200, which leaves 28 rows for the controls.
  static constexpr ZT_Size kSize{400, 228};

  void SetUp() override {
    catalog_->closeCatalog();
    ASSERT_TRUE(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection_.out()));
    ASSERT_TRUE(collection_->addCatalogCollection(shell::openCatalogFile(catalog_.path())));
    record_.catalogID = CCollectionData(collection_, [] {}).GetCatalogIDs().at(0);
    // Two parts of 50 seconds at two frames a second make 100 seconds, so one slider unit is a
    // hundredth of a second.
    runTool({"ffmpeg", "-nostdin", "-v", "error", "-f", "lavfi", "-i",
             "color=red:800x400:2:50[a];color=blue:800x400:2:50[b];[a][b]concat", catalog_.folder() / "clip.mov"});
  }

  // The views keep plain pointers to the fixture and its collection, so they must go while both
  // still exist.
  void TearDown() override { window_->DeleteSubPanes(); }

  CInterfacePtr<IAssetAccess> asset(const std::string& name) const {
    CAppEnv* env = nullptr;
    CInterfacePtr<IAssetAccess> access;
    collection_->peekPictaraSession()->getDefaultAppEnvByCatalogName("Test", &env);
    env->assetStoreMgr->CreateFileAssetAccess(catalog_.folder() / name, access.out());
    return access;
  }

  template <class View>
  View& makeView() {
    // Not freed here: the view belongs to the window and goes in TearDown. It is made the target
    // so that pressed keys reach it.
    auto* view = new View(window_, window_, {ZT_ZERO_POINT, kSize}, *this, collection_);
    ZT_M_Commander::SwitchTarget(view);
    return *view;
  }

  // Waits until the player has finished its work before grabbing, or the pixel could still be from
  // the frame before.
  gui::Color settledColor(CMovieView& view) {
    settleEvents();
    EXPECT_TRUE(program_.runUntil([&] { return !view.GetController()->isBusy(); }));
    return view.GetPlatformWindow()->grab().pixel({200, 100});
  }

  tPreviewPreferencesRec GetPreviewPreferences() const override { return {}; }
  gui::Color GetPreviewBackground() const override { return gui::kBlack; }
  ZT_Size GetAvailableSize() const override { return kSize; }
  bool IsInPreviewWindow() const override { return false; }

  const StartedModel model_;
  const TestCatalog catalog_;
  CRefPtr<CMultiCatalogCollection> collection_;
  TestProgram program_;
  // Made by program_, which must therefore be declared above it.
  ZT_Window* const window_ = program_.openWindow("Preview", kSize);
  tRecordRec record_{};
};

TEST_F(MovieViewTest, TheControlsAndKeysMoveThroughAFile) {
  auto& view = makeView<CPreviewDirectShowView>();
  ASSERT_TRUE(view.OpenMovie(record_, asset("clip.mov")));
  EXPECT_EQ(view.GetTitle(), "clip.mov (1:40) 50%");
  EXPECT_GT(settledColor(view).red, 240);

  // The drag ends past the middle of the slider, in the blue half.
  dragMouse(*view.GetPlatformWindow(), {80, 14}, {280, 14});
  EXPECT_GT(settledColor(view).blue, 240);
  pressKey("Home");
  pressKey("PgDown");
  pressKey("Left");
  EXPECT_GT(settledColor(view).red, 240);
  // From the start, Page Down adds 5 seconds and Left takes back 0.5.
  EXPECT_DOUBLE_EQ(view.GetController()->position(), 4.5);

  click(*view.GetPlatformWindow(), {16, 14});
  settleEvents();
  EXPECT_TRUE(view.GetController()->isPlaying());
  // This is the stop button, which unlike a pause also returns to the start.
  click(*view.GetPlatformWindow(), {42, 14});
  settledColor(view);
  EXPECT_EQ(view.GetController()->position(), 0);
}

TEST_F(MovieViewTest, GoesByContentOnlyForUnknownExtensions) {
  auto& view = makeView<CPreviewDirectShowView>();
  const TempFolder& folder = catalog_.folder();
  // All three are copies of the same playable clip, so the name alone makes the difference. The
  // capitals check that case does not matter.
  for (const auto& [name, plays] : {std::pair{"clip.take1", true}, {"clip.jpg", false}, {"clip.ZIP", false}}) {
    ASSERT_TRUE(platform::copyFile(folder / "clip.mov", folder / name, platform::Existing::kKeep));
    EXPECT_EQ(view.OpenMovie(record_, asset(name)), plays) << name;
  }
  // The reverse case: a movie's extension does not help when the content is none.
  folder.write("damaged.mp4", "This is no movie at all.");
  EXPECT_FALSE(view.OpenMovie(record_, asset("damaged.mp4")));
}

TEST_F(MovieViewTest, PlaysEachMovieOfAnArchive) {
  const TempFolder& folder = catalog_.folder();
  runTool({"ffmpeg", "-nostdin", "-v", "error", "-f", "lavfi", "-i", "color=blue:64x32:2:1", folder / "small.mov"});
  runTool({"zip", "-q", "-0", "-j", folder / "films.cbz", folder / "clip.mov", folder / "small.mov"});
  CAppEnv* env = nullptr;
  collection_->peekPictaraSession()->getDefaultAppEnvByCatalogName("Test", &env);
  CInterfacePtr<IAssetParser> members;
  ASSERT_EQ(env->assetStoreMgr.as<IAssetStoreMgr2>()->GetAssetParser(asset("films.cbz"), members.out()), S_OK);
  // The members are expected in the order in which they were added to the archive, told apart by
  // their widths.
  for (const uint32_t width : {800, 64}) {
    CInterfacePtr<IAssetAccess> member;
    GUID type;
    ASSERT_EQ(members->Next(member.out(), &type), S_OK);
    const auto movie = MovieFile::open(member, env->assetStoreMgr);
    ASSERT_TRUE(movie);
    EXPECT_EQ(movie->movie().info().size.width, width);
  }
}

TEST_F(MovieViewTest, AFiltersMovieZoomsAndTakesTheScreen) {
  auto& view = makeView<CPreviewQuickTimeView>();
  ASSERT_TRUE(view.OpenMovie(record_, asset("clip.mov")));
  EXPECT_GT(settledColor(view).red, 240);
  view.SetZoom({1, 10});
  view.DoMenuCommand(kCmd_ZoomOut);
  // 1/10 lies below the smallest zoom, so the view is expected to stand at 1/4, with no smaller
  // step left for the command.
  EXPECT_EQ(view.GetTitle(), "clip.mov 25%");

  view.DoMenuCommand(kCmd_FullScreen);
  settleEvents();
  EXPECT_TRUE(view.IsFullScreen());
  pressKey("Escape");
  EXPECT_GT(settledColor(view).red, 240);
  EXPECT_FALSE(view.IsFullScreen());
}

const ProcessStep kDialogAbove("dialogAbove", [](const StepArguments&) {
  ASSERT_TRUE(startXDisplay());
  TestProgram program;
  const TempFolder folder;
  constexpr gui::Color kGreen{0, 255, 0};
  // Reads the screen itself rather than a window, since what matters is which window lies on top
  // at that pixel.
  const auto showsMovie = [&] {
    EXPECT_TRUE(saveScreenshot(folder / "shot.png"));
    const std::string file = folder.read("shot.png");
    return gui::Image::decode({reinterpret_cast<const uint8_t*>(file.data()), file.size()}).pixel({640, 400}) == kGreen;
  };
  const gui::Image frame({8, 8}, kGreen);
  const MovieScreen screen(frame, frame.size(), gui::kBlack, [](uint16_t, bool) {});
  // A window manager that hasn't got round to activating it would take it for newer than the dialog.
  ASSERT_TRUE(program.runUntil([&] { return showsMovie() && hasActiveWindow(); }));

  ZT_Dialog dialog;
  // Large enough to cover the pixel at 640, 400 even when placed at the origin.
  dialog.Create(nullptr, ZT_S_WindowProperty({ZT_ZERO_POINT, {1000, 700}}, kWindowLayer_Modal), "Dialog", nullptr);
  ZT_Message result;
  // Bounds the wait: if the dialog never comes to the front, the loop ends after a minute and the
  // check below fails.
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (showsMovie() && std::chrono::steady_clock::now() < end) dialog.DoDialog(result);
  EXPECT_FALSE(showsMovie());
});

TEST(MovieScreen, LeavesDialogsInSight) { EXPECT_TRUE(kDialogAbove.run()); }

}  // namespace
