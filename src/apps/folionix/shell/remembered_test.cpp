/*
 * Saves values through the functions of the header and reads them back, mostly under conditions
 * that have changed in between. The frame's placement goes from one child process to the next,
 * each with screens of its own, and what the second finds has come from the preferences. Files are
 * saved under one home folder and read under another. The awaited windows are tested as a plain
 * object that touches no preferences.
 */
#include "apps/folionix/shell/remembered.h"

#include "base/util/scope_guard.h"
#include "platform/system/file.h"
#include "platform/system/folders.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"

namespace shell {
namespace {

/// Of a process that has shown no window yet.
void useScreens(const std::string& description) {
  // Qt reads this variable when the gui application is created, so it must be set before that.
  setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + description).c_str(), 1);
}

const ProcessStep kLeave("leave", [](const StepArguments& arguments) {
  useScreens(arguments[0]);
  TestProgram program;
  program.frame->SetSize({1900, 900});
  program.frame->GetShell()->move({1920, 50});
  settleEvents();
  rememberFramePlacement(*program.frame);
});

const ProcessStep kReturn("return", [](const StepArguments& arguments) {
  useScreens(arguments[0]);
  const ZT_Rect frame = rememberedFrameRect();
  EXPECT_EQ(std::to_string(frame.left()) + ' ' + std::to_string(frame.Width()), arguments[1]);
  EXPECT_EQ(frame.Height(), 900);
});

TEST(Remembered, TheMainWindowComesBackNoLargerThanItsScreen) {
  const TempFolder folder;
  const std::string first = R"({"name": "first", "x": 0, "y": 0, "width": 1600, "height": 1000})";
  const auto screens = [&](const char* name, const std::string& list) {
    return folder.write(name, R"({"screens": [)" + list + "]}");
  };
  const auto second = [&](int width) {
    return R"(, {"name": "second", "x": 1600, "y": 0, "width": )" + std::to_string(width) + R"(, "height": 1000})";
  };
  ASSERT_TRUE(kLeave.run({screens("wide", first + second(2400))}));
  // The second screen spans 1600 to 4000, and the frame from 1920 to 3820 fits. At a width of 1280
  // it ends at 2880, so the frame is cut to 1280 and begins at 1600.
  EXPECT_TRUE(kReturn.run({folder / "wide", "1920 1900"}));
  EXPECT_TRUE(kReturn.run({screens("narrow", first + second(1280)), "1600 1280"}));
  EXPECT_TRUE(kReturn.run({screens("alone", first), "0 1600"}));
}

TEST(Remembered, FilesAreFoundAgainInAHomeFolderThatHasAnotherName) {
  const std::string home = platform::homeFolder();
  const ScopeGuard restore([&] { setenv("HOME", home.c_str(), 1); });
  const auto filesOf = [](const char* user) {
    // The folder of annabel begins with the letters of anna's, yet it must stay as it is, like the
    // path outside of any home.
    const CXString folder = CXString("/home/") + user;
    return Documents{folder + "/My Catalog.kcf", CXString("/home/annabel/b.kcf"), CXString("/media/c.kcf")};
  };
  setenv("HOME", "/home/anna", 1);
  rememberOpenWindows(std::vector<Documents>(1, filesOf("anna")));
  setenv("HOME", "/home/anna.berg", 1);
  EXPECT_EQ(lastOpenWindows(), std::vector<Documents>(1, filesOf("anna.berg")));
}

TEST(Remembered, WindowsWhoseDiskWasAwayAreAwaitedUntilTheUserOpensSomethingElse) {
  using Windows = std::vector<Documents>;
  const Document home(u"/home.kcf"), share(u"/share.kcf"), other(u"/other.kcf");
  const Documents one{home}, absent{share}, both{home, share}, chosen{other};
  AwaitedWindows awaited;
  awaited.expect(Windows{absent, both, one});
  awaited.noteBack(one);
  EXPECT_EQ(awaited.with({}), (Windows{absent, both}));
  // The open window shows a part of what the second one awaits, so it is remembered as that one
  // and not beside it.
  EXPECT_EQ(awaited.with(Windows(1, one)), (Windows{absent, both})) << "which lacks a catalog";
  awaited.noteOpened(share);
  EXPECT_EQ(awaited.with(Windows(1, absent)), Windows(1, both));
  // This catalog is in none of the awaited windows, which ends the waiting for all.
  awaited.noteOpened(other);
  EXPECT_EQ(awaited.with(Windows(1, chosen)), Windows(1, chosen));
}

}  // namespace
}  // namespace shell
