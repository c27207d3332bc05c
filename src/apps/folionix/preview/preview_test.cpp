#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <set>

#include "apps/folionix/info/info_view.h"
#include "apps/folionix/info/info_window.h"
#include "apps/folionix/preview/full_screen_window.h"
#include "apps/folionix/preview/picture_pane.h"
#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_loader.h"
#include "apps/folionix/preview/preview_print_view.h"
#include "apps/folionix/preview/preview_sub_view.h"
#include "apps/folionix/preview/preview_test_support.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_operations.h"
#include "apps/folionix/shell/command_state.h"
#include "apps/folionix/shell/front_window.h"
#include "apps/folionix/shell/java_host.h"
#include "base/pixels/windows_bitmap.h"
#include "base/settings/prefs.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/text/text_field.h"
#include "interfaces/pixmap/pixmap.h"
#include "model/session/pictara_session.h"
#include "platform/gui/combo_widget.h"
#include "platform/gui/port.h"
#include "platform/gui/transfer.h"
#include "platform/system/file_system.h"
#include "services/preferences/preference_keys.h"
#include "services/utilities/option_path.h"
#include "tests/support/silent_disk.h"

using testing::HasSubstr;
using namespace std::chrono_literals;

namespace {

constexpr gui::Color kRed{255, 0, 0};
constexpr gui::Color kGreen{0, 255, 0};
constexpr gui::Color kBlue{0, 0, 255};

std::vector<uint8_t> quadrants(int width, int height) { return makePicture(quadrantArguments(width, height), "png"); }

std::vector<uint8_t> makeMovie() {
  const TempFolder folder;
  runTool({"ffmpeg", "-nostdin", "-v", "error", "-f", "lavfi", "-i", "color=red:400x200:2:2", folder / "clip.mov"});
  const std::string bytes = folder.read("clip.mov");
  return {bytes.begin(), bytes.end()};
}

gui::Color pixelOf(ZT_Pane& pane, gui::Point point) {
  settleEvents();
  const ZT_CanvasPrep drawing(&pane);
  drawing.GetPlatformPort()->state().origin = {};
  return drawing.GetPlatformPort()->pixel(point);
}

/// Counted from the middle of the pane.
gui::Color pixelNearMiddle(ZT_Pane& pane, int32_t x, int32_t y) {
  return pixelOf(pane, {pane.Width() / 2 + x, pane.Height() / 2 + y});
}

gui::Color pixelNearMiddle(CPreviewPixmapView& view, int32_t x, int32_t y) {
  return pixelOf(view, {view.GetRoom().width / 2 + x, view.GetRoom().height / 2 + y});
}

class Preview : public testing::Test, public PreviewRig {
 protected:
  std::string title() const { return window->GetTitle(); }

  int32_t starsOf(int32_t index) const {
    CViewFields rating;
    rating.fields.push_back({.uid = record_field_uid::kRating, .interpretation = ValueInterpretation::kRating});
    const tRecordRec record = data().GetRecordAt(index).value();
    return readShownRecord(data(), {record, data().GetAssetTag(record)}, rating, 1).values[0].stars;
  }
};

TEST(PictureZoom, FitsAndLimitsTheScale) {
  const tPreviewPreferencesRec usual;
  const struct {
    gui::Size picture;
    tPreviewPreferencesRec how;
    std::optional<double> scale;
  } cases[] = {
      {{100, 50}, usual, 1},
      {{800, 300}, usual, 0.5},
      {{100, 50}, alwaysFitting(PictureFit::kWhole), 4},
      {{100, 800}, alwaysFitting(PictureFit::kWidth), 4},
      {{100, 800}, alwaysFitting(PictureFit::kHeight), 0.25},
      {{800, 300}, {.fitReduceBigger = false}, 1},
      {{256, 512}, {.imageSize = 2}, 2},
      {{100, 100}, {.imageSize = 2, .otherSize = 99999}, 200},
      {{10, 10}, {.imageSize = 2, .otherSize = 99999}, 320},
      {{100, 8}, {.imageSize = 2, .otherSize = 1}, 0.5},
      {{1, 10000}, usual, std::nullopt},
  };
  for (const auto& [picture, how, scale] : cases) {
    EXPECT_EQ(limitedScale(picture, fittingScale(picture, {400, 200}, how)), scale) << picture.width;
  }
}

TEST_F(Preview, ZoomsFitsAndTurnsThePixels) {
  addFile("a.png", quadrants(200, 100));
  catalogFiles();
  openPreview(0);
  const gui::Color background = view().GetPreviewBackground();
  EXPECT_EQ(title(), "a.png 100.00%");
  EXPECT_EQ(pixelNearMiddle(picture(), -98, -48), kRed);
  EXPECT_EQ(pixelNearMiddle(picture(), 98, -48), kGreen);
  EXPECT_EQ(pixelNearMiddle(picture(), 103, -48), background);

  command(kCmd_ZoomIn);
  EXPECT_EQ(title(), "a.png 150.00%");
  EXPECT_EQ(pixelNearMiddle(picture(), 147, -72), kGreen);

  command(kCmd_RotateRight);
  EXPECT_EQ(pixelNearMiddle(picture(), 72, -147), kRed);
  EXPECT_EQ(pixelNearMiddle(picture(), -72, -147), kBlue);
  EXPECT_EQ(pixelNearMiddle(picture(), 78, -147), background);

  command(kCmd_FitPicture);
  EXPECT_EQ(picture().GetScaledHeight(), picture().GetRoom().height);
  EXPECT_EQ(pixelOf(picture(), {picture().Width() / 2 + 10, picture().GetRoom().height - 1}), kGreen);
}

TEST_F(Preview, AWindowThatIsNotMaximizedFollowsThePictureAndThePictureTheWindow) {
  addFile("a.png", quadrants(400, 200));
  catalogFiles();
  owner->SetWindowState(gui::WindowState::kNormal);
  openPreview(0);
  EXPECT_EQ(picture().GetRoom(), (gui::Size{400, 200}));
  window->SetSize({300, 300});
  settleEvents();
  EXPECT_EQ(title(), "a.png 75.00%");
  EXPECT_EQ(window->GetSize().Height(), 300);
}

TEST_F(Preview, AMovieStaysFittedAndLetsTheUserStepOn) {
  addFile("a.mov", makeMovie());
  addFile("b.png", quadrants(40, 20));
  catalogFiles();
  owner->SetWindowState(gui::WindowState::kNormal);
  openPreview(0);
  EXPECT_EQ(title(), "a.mov (0:02) 100%");
  window->SetSize({300, 300});
  settleEvents();
  EXPECT_EQ(title(), "a.mov (0:02) 75%");
  EXPECT_EQ(window->GetSize().Height(), 300);

  pressKey("Ctrl+PgDown");
  EXPECT_TRUE(program.runUntil([&] { return title() == "b.png 100.00%"; }));
}

TEST_F(Preview, SaysWhyThereIsNoPictureAndStepsOn) {
  addFile("a.png", quadrants(40, 20));
  const std::string missing = addFile("b.png", quadrants(40, 20));
  const std::string damaged = addFile("c.png", quadrants(40, 20));
  addFile("d.pdf", bytesOf(std::string_view("%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
                                            "2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj\n"
                                            "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 40 20]>> endobj\n"
                                            "trailer <</Root 1 0 R>>\n")));
  addFile("e.png", quadrants(60, 20));
  catalogFiles();
  std::filesystem::remove(missing);
  std::filesystem::resize_file(damaged, 20);
  const ScopeGuard restorePath([path = std::string(std::getenv("PATH"))] { setenv("PATH", path.c_str(), 1); });
  setenv("PATH", "/nowhere", 1);

  openPreview(0);
  EXPECT_FALSE(CommandState(kCmd_PreviewPreviousRecord).enabled);
  for (const auto& [name, reason] : {std::pair("b.png", ""), {"c.png", "damaged"}, {"d.pdf", "poppler-utils"}}) {
    command(kCmd_PreviewNextRecord);
    EXPECT_FALSE(picture().HasPicture());
    EXPECT_THAT(picture().GetMessageText().toUtf8(), testing::AllOf(HasSubstr(name), HasSubstr(reason)));
    EXPECT_EQ(pendingErrorCode(), 0);
  }
  command(kCmd_PreviewNextRecord);
  EXPECT_EQ(picture().GetScaledWidth(), 60);
  EXPECT_FALSE(CommandState(kCmd_PreviewNextRecord).enabled);

  EXPECT_EQ(CPreviewWindow::OpenForRecord(*data().GetRecordAt(4), *owner), window);
  const auto preview = window->GetWeakPointer();
  delete owner;
  EXPECT_TRUE(preview.expired());
}

TEST_F(Preview, CopiesTheSelectionAndZoomsIntoIt) {
  addFile("a.png", quadrants(200, 100));
  catalogFiles();
  openPreview(0);
  const gui::Point middle{picture().Width() / 2, picture().GetRoom().height / 2};
  dragMouse(*picture().GetPlatformWindow(), {middle.x + 20, middle.y - 10}, {middle.x + 150, middle.y - 80});
  settleEvents();
  ASSERT_EQ(picture().GetSelection(), (gui::Rect{120, 0, 200, 40}));

  command(kCmd_Copy);
  OwnedPixelMap copy;
  ASSERT_TRUE(opmConvertFromWindowsDIB(gui::clipboardData(gui::kFormatDib).value(), copy));
  EXPECT_EQ((gui::Size{copy.width, copy.height}), (gui::Size{80, 40}));

  command(kCmd_ZoomIn);
  EXPECT_TRUE(picture().GetSelection().isEmpty());
  EXPECT_EQ(pixelOf(picture(), {2, 2}), kGreen);
  EXPECT_EQ(pixelOf(picture(), {picture().Width() - 2, picture().GetRoom().height - 2}), kGreen);
}

TEST_F(Preview, FullScreenPansRatesAndGivesTheWindowBack) {
  addFile("a.png", quadrants(200, 100));
  addFile("b.png", quadrants(100, 100));
  catalogFiles();
  openPreview(1);
  command(kCmd_ZoomIn);
  EXPECT_FALSE(CommandState(kCmd_Loop).enabled);
  command(kCmd_FullScreen);
  settleEvents();
  FullScreenWindow& screen = *window->GetFullScreenWindow();
  EXPECT_EQ(pixelOf(screen, {0, 0}), gui::kBlack);
  EXPECT_FALSE(picture().PanFullScreen(32, 0));
  picture().SetScale(50);
  EXPECT_TRUE(picture().PanFullScreen(-9999, 9999));
  EXPECT_EQ(pixelOf(screen, {screen.GetSize().Width() - 1, 0}), kGreen);

  command(kCmd_RatingFirst + 3);
  EXPECT_EQ(starsOf(0), 0);
  EXPECT_EQ(starsOf(1), 3);

  command(kCmd_Loop);
  EXPECT_TRUE(window->IsLooping());
  command(kCmd_Loop);
  for (ZT_Pane* item : dynamic_cast<ZT_View*>(screen.GetSubPaneList().at(0))->GetSubPaneList()) {
    ZT_M_Commander::SwitchTarget(dynamic_cast<ZT_TextField_SingleLine*>(item));
  }
  for (const char* key : {"Esc", "Esc"}) {  // The first leaves the field.
    EXPECT_TRUE(window->GetFullScreenWindow());
    pressKey(key);
    settleEvents();
  }
  ASSERT_TRUE(program.runUntil([&] { return !window->GetFullScreenWindow(); }));
  EXPECT_FALSE(window->IsLooping());
  EXPECT_EQ(title(), "b.png 150.00%");

  view().GoToRecord(kCmd_PreviewNextRecord, true);
  EXPECT_EQ(view().GetRecord(), data().GetRecordAt(0));
}

/// Opens the pane's menu, and runs `step` while it is open. Then come the keys.
void browseMenu(ZT_Pane& pane, std::chrono::milliseconds time, const std::vector<const char*>& keys,
                const std::function<void()>& step) {
  gui::Timer timer([&] {
    EXPECT_TRUE(gui::isListOpen());
    step();
    for (const char* key : keys) pressKey(key);
  });
  timer.startOnce(time);
  pane.DoContextMenu({20, 20}, /*fromKeyboard=*/true);
  settleEvents();
}

TEST_F(Preview, WhatIsChosenFromAMenuIsMeantForTheRecordOnWhichItOpened) {
  const ScopeGuard restore(
      [interval = CPrefs().getPrefInteger("LoopInterval", 5)] { CPrefs().setPrefInteger("LoopInterval", interval); });
  CPrefs().setPrefInteger("LoopInterval", 1);
  for (const char* name : {"a.png", "b.png", "c.png"}) addFile(name, quadrants(40, 20));
  catalogFiles();
  const std::vector<tRecordRec> records{*data().GetRecordAt(0), *data().GetRecordAt(1)};
  openPreview(0);
  command(kCmd_FullScreen);
  command(kCmd_Loop);
  browseMenu(*window->GetFullScreenWindow(), 1500ms, {"Up", "Up", "Right", "Down", "Down", "Return"}, [] {});
  EXPECT_EQ(starsOf(0), 2);
  EXPECT_EQ(starsOf(1), 0);
  EXPECT_TRUE(program.runUntil([&] { return view().GetRecord() == records[1]; }));
  command(kCmd_FullScreen);
  ASSERT_TRUE(program.runUntil([&] { return !window->GetFullScreenWindow(); }));

  const tRecordRec shown = view().GetRecord().value();
  const int32_t index = data().IndexOf(shown).value();
  const tRecordRec next = data().GetRecordAt(index == 2 ? 1 : index + 1).value();
  ASSERT_EQ(data().GetAssetTag(shown)->deleteRecord(), S_OK);
  browseMenu(picture(), 500ms, {"Esc"}, [&] { EXPECT_EQ(view().GetRecord(), shown); });
  EXPECT_TRUE(program.runUntil([&] { return view().GetRecord() == next; }));
}

TEST_F(Preview, WhatIsDoneJustAfterAStepByTheClockIsMeantForTheRecordBefore) {
  for (const char* name : {"a.png", "b.png"}) addFile(name, quadrants(40, 20));
  catalogFiles();
  openPreview(0);
  command(kCmd_FullScreen);
  command(kCmd_Loop);
  view().GoOnByClock();
  command(kCmd_RatingFirst + 4);
  EXPECT_EQ(starsOf(0), 4);
  EXPECT_EQ(starsOf(1), 0);
  command(kCmd_Loop);
  EXPECT_EQ(view().GetRecord(), data().GetRecordAt(0));

  view().GoOnByClock();
  ASSERT_TRUE(program.runUntil([end = std::chrono::steady_clock::now() + 1s] {  //
    return std::chrono::steady_clock::now() > end;
  }));
  command(kCmd_RatingFirst + 5);
  EXPECT_EQ(starsOf(0), 4);
  EXPECT_EQ(starsOf(1), 5);
  command(kCmd_FullScreen);
  ASSERT_TRUE(program.runUntil([&] { return !window->GetFullScreenWindow(); }));
  EXPECT_EQ(view().GetRecord(), data().GetRecordAt(1));
}

TEST_F(Preview, WhatIsDoneWhileTheClockWaitsForADiskIsMeantForTheLastRecordThatWasSeen) {
  addFile("a.png", quadrants(40, 20));
  const std::string share = platform::parentPath(addFile("share/b.png", quadrants(40, 20)));
  addFile("share/c.png", quadrants(40, 20));
  catalogFiles();
  openPreview(0);
  command(kCmd_FullScreen);
  SilentDisk disk(share);
  if (!disk.isMounted()) GTEST_SKIP() << "may not mount";
  for (const int32_t stars : {3, 4}) {
    view().GoOnByClock();
    program.runUntil([end = std::chrono::steady_clock::now() + 1s] { return std::chrono::steady_clock::now() > end; });
    ZT_M_Commander::SendMenuCommand(kCmd_RatingFirst + stars);
    EXPECT_EQ(starsOf(0), stars);
  }
  disk.remove();
  command(kCmd_FullScreen);
  ASSERT_TRUE(program.runUntil([&] { return !window->GetFullScreenWindow(); }));
}

TEST_F(Preview, IsInFrontForTheWindowToWhichItBelongs) {
  addFile("a.png", quadrants(40, 20));
  catalogFiles();
  openPreview(0);
  CCollectionWindow* const other = owner->DuplicateWindow();
  EXPECT_GT(shell::frontOrderOf(*other), shell::frontOrderOf(*owner));
  struct : JavaHost {
    void FireFrontCollectionChanged() override { ++changes; }
    int changes = 0;
  } extensions;
  JavaHost::install(&extensions);
  const ScopeGuard restore([] { JavaHost::install(nullptr); });
  window->Select();
  window->Select();
  EXPECT_GT(shell::frontOrderOf(*owner), shell::frontOrderOf(*other));
  EXPECT_EQ(extensions.changes, 1);
}

TEST_F(Preview, TheRecordViewAndTheSubViewFollowTheSelection) {
  addFile("a.png", quadrants(40, 20));
  addFile("b.png", quadrants(1600, 800));
  catalogFiles();
  owner->DoMenuCommand(kCmd_TogglePreviewPane);
  owner->DoMenuCommand(kCmd_ShowPreviewView);
  COrvidPreviewView& preview = *records().GetPreviewView();
  preview.GoToRecord(kCmd_PreviewLastRecord);
  ASSERT_TRUE(program.runUntil([&] { return !preview.IsLoadPending() && !preview.IsWaitingForDisk(); }));
  EXPECT_EQ(data().GetSelectedRecords(), std::vector{*data().GetRecordAt(1)});

  owner->DoMenuCommand(kCmd_RotateRight);
  CPreviewSubView& small = dynamic_cast<CPreviewSubView&>(*owner->FindMiniView(CPreviewSubView::kPreviewKind));
  ASSERT_TRUE(program.runUntil([&] { return small.GetPicture().size() == gui::Size{800, 1600}; }));
  EXPECT_EQ(pixelNearMiddle(small, 20, -40), kRed);
  owner->DoMenuCommand(kCmd_ToggleThumbnailPane);
  settleEvents();
  EXPECT_GT(pixelNearMiddle(*owner->FindMiniView(CPreviewSubView::kThumbnailKind), 10, -20).red, 200);

  CCollectionWindow* twin = owner->DuplicateWindow();
  EXPECT_TRUE(twin->FindMiniView(CPreviewSubView::kPreviewKind));
  EXPECT_EQ(twin->GetCurrentRecordView()->GetViewKind(), tPreferredView::kPreview);
}

TEST_F(Preview, AWindowTakesTheSelectionAlongUnlessOthersAreSelected) {
  for (const char* name : {"a.png", "b.png", "c.png"}) addFile(name, quadrants(40, 20));
  catalogFiles();
  const tRecordRec first = *data().GetRecordAt(0);
  const tRecordRec second = *data().GetRecordAt(1);
  records().GetRecordList()->SelectRecords({&first, 1});
  openPreview(0);
  command(kCmd_PreviewNextRecord);
  EXPECT_EQ(data().GetSelectedRecords(), std::vector{second}) << "or a rating would go to the first after closing";

  records().GetRecordList()->SelectRecords({&first, 1});
  command(kCmd_PreviewNextRecord);
  EXPECT_EQ(data().GetSelectedRecords(), std::vector{first});

  records().GetRecordList()->SelectRecords({});
  command(kCmd_PreviewFirstRecord);
  EXPECT_EQ(data().GetSelectedRecords(), std::vector{first}) << "also after what was selected has left the list";
}

TEST_F(Preview, AWindowFollowsItsRecordAndFile) {
  addFile("a.png", quadrants(40, 20));
  const std::string changed = addFile("b.png", quadrants(40, 20));
  addFile("c.png", quadrants(40, 20));
  catalogFiles();
  openPreview(1);
  command(kCmd_ZoomIn);
  const tRecordRec record = data().GetRecordAt(1).value();
  const tRecordRec next = data().GetRecordAt(2).value();
  record_operations::run(kCmd_RotateRight, data(), record);
  EXPECT_TRUE(program.runUntil([&] { return picture().GetRotation() == 1; }));

  const std::vector<uint8_t> other = quadrants(80, 20);
  std::ofstream(changed, std::ios::binary).write(reinterpret_cast<const char*>(other.data()), std::ssize(other));
  std::filesystem::last_write_time(changed, std::filesystem::last_write_time(changed) + std::chrono::hours(1));
  owner->UpdateRecords({record}, {});
  const auto longerSide = [&] { return std::max(picture().GetScaledWidth(), picture().GetScaledHeight()); };
  EXPECT_TRUE(program.runUntil([&] { return title() == "b.png 150.00%" && longerSide() == 120; }));

  ASSERT_EQ(data().GetAssetTag(data().GetRecordAt(0).value())->deleteRecord(), S_OK);
  ASSERT_EQ(data().GetAssetTag(record)->deleteRecord(), S_OK);
  EXPECT_TRUE(program.runUntil([&] { return view().GetRecord() == next && title().starts_with("c.png"); }));
}

TEST_F(Preview, ShowsNoOtherPhotoThatHasTakenThePlaceOfTheRecordsOwn) {
  const auto photograph = [](const std::string& path, const std::string& second, const std::string& seed) {
    std::filesystem::remove(path);
    runTool({"convert", "-size", "64x48", "-seed", seed, "plasma:fractal", path});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 10:00:" + second, path});
  };
  const std::string edited = addFile("IMG_0001.jpg", {});
  const std::string replaced = addFile("IMG_0002.jpg", {});
  photograph(edited, "01", "1");
  photograph(replaced, "02", "1");
  catalogFiles();
  photograph(edited, "01", "2");
  photograph(replaced, "03", "3");
  for (const auto& path : {edited, replaced}) {
    std::filesystem::last_write_time(path, std::filesystem::last_write_time(path) + 1h);
  }

  owner->DoMenuCommand(kCmd_TogglePreviewPane);
  openPreview(0);
  EXPECT_TRUE(picture().HasPicture());
  command(kCmd_PreviewNextRecord);
  EXPECT_FALSE(picture().HasPicture()) << "or its caption would be taken for that of the other one";
  const CPreviewSubView& small = dynamic_cast<CPreviewSubView&>(*owner->FindMiniView(CPreviewSubView::kPreviewKind));
  EXPECT_TRUE(program.runUntil([&] { return small.GetMessageText().contains("Another file"); }));
  EXPECT_TRUE(small.GetPicture().isEmpty());
}

TEST(PreviewLoader, WaitsForNoPictureThatTakesLong) {
  TestProgram program;
  std::vector<std::string> reasons;
  PreviewLoader loader([&](const LoadedPicture& loaded) { reasons.push_back(loaded.reason.toUtf8()); });
  const auto quick = loader.start([] { return LoadedPicture{.reason = u"quick"}; });
  EXPECT_TRUE(quick && quick->reason == u"quick" && !loader.isRunning());

  CZthEvent mayEnd(CZthEvent::Reset::kManual);
  for (const char16_t* reason : {u"left", u"slow"}) {
    EXPECT_FALSE(loader.start([&mayEnd, reason] {
      mayEnd.wait();
      return LoadedPicture{.reason = reason};
    }));
  }
  EXPECT_TRUE(loader.isRunning() && reasons.empty());
  mayEnd.set();
  EXPECT_TRUE(program.runUntil([&] { return !loader.isRunning(); }));
  EXPECT_EQ(reasons, std::vector<std::string>{"slow"});
}

TEST_F(Preview, ALargePictureCanBeRatedBeforeItIsThereAndKeepsNoPlaceOfTheOneBefore) {
  addFile("a.png", quadrants(200, 100));
  addFile("b.png", quadrants(7000, 4000));
  catalogFiles();
  openPreview(0);
  command(kCmd_ZoomIn);
  view().GoToRecord(kCmd_PreviewNextRecord);
  program.runUntil([&] { return !view().IsLoadPending(); });
  ZT_M_Commander::SendMenuCommand(kCmd_RatingFirst + 3);
  EXPECT_EQ(starsOf(1), 3);

  const auto settle = [&] { return program.runUntil([&] { return !view().IsWaitingForDisk(); }); };
  view().SwitchViewSet(view().GetViewSetName());
  ASSERT_TRUE(settle());
  EXPECT_EQ(picture().GetScaledHeight(), picture().GetRoom().height);

  command(kCmd_ActualSize);
  picture().ScrollViewToLong(3000, 1000, false);
  view().SwitchViewSet(view().GetViewSetName());
  ASSERT_TRUE(settle());
  EXPECT_EQ(title(), "b.png 100.00%");
  EXPECT_EQ(gui::Point(picture().GetScrolledAmtLong()), (gui::Point{3000, 1000}));
}

TEST_F(Preview, TheRecordViewKeepsItsPlace) {
  for (const char* name : {"a.png", "b.png", "c.png"}) addFile(name, quadrants(40, 20));
  catalogFiles();
  owner->DoMenuCommand(kCmd_ShowPreviewView);
  COrvidPreviewView& preview = *records().GetPreviewView();
  ASSERT_TRUE(program.runUntil([&] { return preview.GetPixmapView().HasPicture() && !preview.IsLoadPending(); }));
  preview.GoToRecord(kCmd_PreviewNextRecord);
  const tRecordRec shown = data().GetRecordAt(1).value();
  // At once, as the next key may be a rating.
  EXPECT_EQ(data().GetSelectedRecords(), std::vector{shown});

  const auto settle = [&] {
    program.runUntil([&] { return !preview.IsLoadPending() && !preview.IsWaitingForDisk(); });
  };
  settle();
  records().SetSortDirection(SortDirection::kDescending);
  settle();
  preview.GoToRecord(kCmd_PreviewNextRecord);
  const tRecordRec last = data().GetRecordAt(2).value();
  EXPECT_EQ(preview.GetRecord(), last);
  settle();
  records().SetSortDirection(SortDirection::kAscending);
  settle();
  EXPECT_EQ(preview.GetRecord(), last);
  EXPECT_EQ(data().GetSelectedRecords(), std::vector{last});

  preview.GoToRecord(kCmd_PreviewNextRecord);
  settle();
  const tRecordRec successor = data().GetRecordAt(2).value();
  ASSERT_EQ(data().GetAssetTag(shown)->deleteRecord(), S_OK);
  EXPECT_TRUE(program.runUntil([&] { return data().GetSelectedRecords() == std::vector{successor}; }));
}

TEST_F(Preview, StepsToWhatWasNextAlthoughARatingHasMovedTheRecord) {
  for (const char* name : {"a.png", "b.png", "c.png", "d.png"}) addFile(name, quadrants(40, 20));
  catalogFiles();
  records().SortByField(record_field_uid::kRating);
  const std::vector<tRecordRec> unrated = data().GetRecordsAt(0, 4);
  openPreview(0);
  const auto settle = [&] {
    ASSERT_TRUE(program.runUntil([&] { return !view().IsLoadPending() && !view().IsWaitingForDisk(); }));
  };
  int32_t stars = 4;
  for (const tRecordRec& record : unrated) {
    EXPECT_EQ(view().GetRecord(), record);
    command(kCmd_RatingFirst + stars--);
    settle();
    view().GoToRecord(kCmd_PreviewNextRecord);
    settle();
  }
  EXPECT_EQ(view().GetRecord(), unrated.back()) << "at the end";
  command(kCmd_PreviewLastRecord);
  EXPECT_EQ(view().GetRecord(), unrated.front());
  EXPECT_EQ(data().GetRecordsAt(0, 4), std::vector(unrated.rbegin(), unrated.rend()));
}

TEST_F(Preview, AWindowOpensItsRecordsInformationAndPassesOnTheCommandsOfExtensions) {
  struct Host final : JavaHost {
    bool IsCustomCommand(int32_t) override { return true; }
    bool HandleCommand(int32_t command) override { return heard.insert(command).second; }
    std::set<int32_t> heard;
  } host;
  addFile("a.png", quadrants(40, 20));
  addFile("b.png", quadrants(40, 20));
  catalogFiles();
  openPreview(1);
  EXPECT_FALSE(CommandState(kCmd_ExtensionAction).enabled);
  JavaHost::install(&host);
  for (const int32_t number : {kCmd_ExtensionAction, kCmd_CollectionAction}) {
    EXPECT_TRUE(CommandState(number).enabled);
    command(number);
    EXPECT_TRUE(host.heard.contains(number));
    EXPECT_EQ(data().GetSelectedRecords(), std::vector{*data().GetRecordAt(1)});
    records().GetRecordList()->SelectOne(0);
  }
  JavaHost::install(nullptr);

  command(kCmd_OpenRecordInfo);
  ASSERT_EQ(CInfoWindow::Count(), 1);
  CInfoWindow::OpenInfoWindow(*owner, LayoutKind::kRecords, {*data().GetRecordAt(1)});
  EXPECT_EQ(CInfoWindow::Count(), 1);
}

TEST_F(Preview, AChosenSizeFollowsItsPreference) {
  addFile("a.png", quadrants(200, 100));
  catalogFiles();
  owner->DoMenuCommand(kCmd_ShowPreviewView);
  CPreviewPixmapView& shown = records().GetPreviewView()->GetPixmapView();
  ASSERT_TRUE(program.runUntil([&] { return shown.HasPicture(); }));
  shown.DoMenuCommand(kCmd_SmallPreview);
  CXString user;
  ASSERT_TRUE(data().GetSession()->getUserUID(&user));
  const CXString path = getApplicationOptionsPath(user) + optionsPathStep(option_key::kDisplayGroup);
  ASSERT_TRUE(data().GetSession()->saveOptionsPack(path, packs::record(display_key::kPreviewSizes[0], 123)));
  EXPECT_TRUE(program.runUntil([&] { return shown.GetScaledWidth() == 123; }));
  EXPECT_TRUE(CommandState(kCmd_SmallPreview, &shown).marked);
}

TEST(AssetSearch, CallsBackOnceASilentDiskAnswersUnlessItIsForgotten) {
  TestProgram program;
  int calls = 0;
  AssetSearch search([&] { ++calls; });
  EXPECT_TRUE(search.isQuick([] {}));
  for (const bool forgotten : {true, false}) {
    const auto answer = std::make_shared<CZthEvent>();
    EXPECT_FALSE(search.isQuick([answer] { answer->wait(); }));
    if (forgotten) search.stop();
    answer->set();
    EXPECT_TRUE(program.runUntil([&] { return !search.isRunning(); }));
    EXPECT_EQ(calls, forgotten ? 0 : 1);
  }
}

TEST(PicturePane, ShowsItsPictureAndIsPressedByMouseAndKeys) {
  struct Presses final : ZT_M_Listener {
    void ListenForMessage(ZT_Message& message) override { count += message.GetMessage() == CPicturePane::kPressed; }
    int count = 0;
  } presses;
  PreviewRig rig;
  rig.addFile("a.png", quadrants(40, 40));
  rig.catalogFiles();
  CInterfacePtr<IPixmap> thumbnail;
  rig.data()
      .GetAssetTag(rig.data().GetRecordAt(0).value())
      .as<IAssetInformation>()
      ->getPixmap(record_field_uid::kThumbnail, thumbnail.out());
  auto* pane = new CPicturePane(rig.program.openWindow("Well", {100, 100}), {0, 0, 40, 40}, thumbnail);
  pane->AddListener(&presses);
  EXPECT_GT(pixelOf(*pane, {30, 10}).green, 200);
  EXPECT_LT(pixelOf(*pane, {30, 10}).red, 50);

  click(*pane->GetPlatformWindow(), {20, 20});
  settleEvents();
  pressKey("Space");
  pressKey("Return");
  settleEvents();
  EXPECT_EQ(presses.count, 3);
}

TEST(PreviewPrinting, FillsOnePageWithThePictureOrItsSelection) {
  TestProgram program;
  const ScopeGuard release(CPrintView::ReleasePrinter);
  for (const bool selectionOnly : {false, true}) {
    CPreviewPrintView view("a", {gui::Image({20, 10}, kRed), gui::Image({4, 2}, kBlue)}, selectionOnly);
    view.PrepareForOutput();
    EXPECT_EQ(view.CountPages(), 1);
    const gui::Image page = view.RenderPage(1, 1);
    EXPECT_EQ(page.pixel({page.size().width / 5, page.size().height / 2}), selectionOnly ? kBlue : kRed);
    EXPECT_EQ(page.pixel({page.size().width / 2, page.size().height / 5}), gui::kWhite);
  }
}

}  // namespace
