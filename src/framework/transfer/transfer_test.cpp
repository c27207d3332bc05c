/*
 * Checks handle blocks, the clipboard, drags and a data object that outlives its source. Cases
 * that need real input or another program are written as process steps, which start an X display
 * and a test program; the TEST after each step runs it and checks the answer. Keys and clicks come
 * from xdotool, foreign clipboard data from xclip. Small message handlers count menus or log
 * presses, so that the steps can compare what arrived and in which order.
 */
#include <gtest/gtest.h>

#include "framework/transfer/clipboard.h"
#include "framework/transfer/drag_source.h"
#include "platform/system/process.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"
#include "tests/support/x_display.h"

namespace {

using namespace std::string_view_literals;

gui::DataBytes bytesOf(std::string_view text) { return {text.begin(), text.end()}; }

TEST(HandleBlock, FreesOnlyWhatItOwnsAndCopiesWithinItsLength) {
  const OwnedHandle borrowed = OwnedHandle::copyOf(bytesOf("kept"));
  ZT_HandleBlock block(10);
  block.Wrap(borrowed, false);
  // Must let go of the borrowed handle without freeing it, so that its four bytes are still there
  // afterwards.
  block.Wrap(OwnedHandle::create(10).detach(), true);
  EXPECT_EQ(borrowed.size(), 4);
  block.SetLength(2);
  // Six bytes are offered to a block of two, so only "ab" goes in.
  block.CopyTo("abcdef", 6);
  EXPECT_TRUE(std::ranges::equal(block.Clone()->GetBytes(), bytesOf("ab")));
}

TEST(Clipboard, GivesBackWhatItWasGiven) {
  // The sv suffix keeps the embedded zeros: the first case is three bytes long, where a plain
  // literal would end before its first byte.
  const std::pair<gui::DataFormat, gui::DataBytes> cases[] = {
      {gui::registerDataFormat("Rec6"), bytesOf("\0\1\xFF"sv)},
      {gui::kFormatText, bytesOf("Ärger Ë 日本\0"sv)},
      {gui::kFormatFiles, bytesOf("/a b/#1%\n.jpg\0/not utf-8 \xE4\0"sv)},
  };
  ZT_Clipboard clipboard;
  for (const auto& [format, bytes] : cases) {
    ZT_HandleBlock block{std::span(bytes)};
    clipboard.Import(&block, format);
    ASSERT_TRUE(clipboard.IsFormatAvailable(format));
    EXPECT_TRUE(std::ranges::equal(clipboard.Export(format)->GetBytes(), bytes)) << format;
    clipboard.Clear();
    // After Clear the format is no longer held, which Export reports by null and not by an empty
    // block.
    EXPECT_EQ(clipboard.Export(format), nullptr);
  }
}

const ProcessStep kPaste("paste", [](const StepArguments& arguments) {
  ASSERT_TRUE(startXDisplay());
  TestProgram program;
  const gui::DataFormat own = gui::registerDataFormat("Rec6");
  // The second round shows that the program can take the clipboard back after another one has
  // filled it.
  for (int round = 0; round < 2; ++round) {
    const gui::FormattedData item{own, bytesOf("own")};
    gui::setClipboard({&item, 1});
    EXPECT_TRUE(gui::clipboardHas(own) && !gui::clipboardHas(gui::kFormatText));
    ASSERT_EQ(platform::runProgram({"xclip", "-selection", "clipboard", arguments[0]}), 0);
    EXPECT_TRUE(program.runUntil([] { return gui::clipboardHas(gui::kFormatText); }));
    EXPECT_FALSE(gui::clipboardHas(own));
  }
});

TEST(Clipboard, NoticesWhatAnotherProgramCopies) {
  const TempFolder folder;
  EXPECT_TRUE(kPaste.run({folder.write("text", "theirs")}));
}

class TextSource : public gui::DataSource {
  std::vector<gui::DataFormat> formats() const override { return {gui::kFormatText}; }
  std::optional<gui::DataBytes> data(gui::DataFormat) const override { return bytesOf("text"); }
};

class MenuCounter : public gui::MessageHandler {
 public:
  gui::Result handleMessage(const gui::Message& message) override {
    menus += message.code == gui::MessageCode::kContextMenu;
    return gui::kNotHandled;
  }

  int menus = 0;
};

const ProcessStep kMenuKey("menuKey", [](const StepArguments&) {
  ASSERT_TRUE(startXDisplay());
  TestProgram program;
  auto* window = program.openWindow("Source");
  ASSERT_TRUE(program.runUntil([&] { return program.frame->GetShell()->isActive(); }));
  gui::Widget source(window->GetPlatformWindow());
  MenuCounter counter;
  source.setHandler(&counter);
  source.setVisible(true);
  source.setFocus();
  settleEvents();
  const auto pressMenuKey = [] { return xdotool({"key", "Menu"}); };
  pressMenuKey();
  ASSERT_TRUE(program.runUntil([&] { return counter.menus == 1; }));

  bool isPressed = false;
  // The first tick presses Menu while the drag runs; later ones press Escape, which ends it with
  // kDropNone.
  gui::Timer timer([&] { std::exchange(isPressed, true) ? xdotool({"key", "Escape"}) : pressMenuKey(); });
  timer.start(std::chrono::milliseconds(300));
  EXPECT_EQ(gui::runDrag(source, TextSource(), gui::kDropCopy), gui::kDropNone);
  // Still the one from before the drag; a menu opened by the timer's key press would make it two.
  EXPECT_EQ(counter.menus, 1);
});

TEST(DragSource, OpensNoMenuDuringADrag) { EXPECT_TRUE(kMenuKey.run()); }

class PressLog : public gui::MessageHandler, public gui::DragObserver {
 public:
  explicit PressLog(gui::Widget& widget) : widget_(widget) { widget.setHandler(this); }

  gui::Result handleMessage(const gui::Message& message) override {
    if (message.code != gui::MessageCode::kLeftButtonDown) return gui::kNotHandled;
    text += "(" + std::to_string(message.position.x);
    // Only the first press, at x 20, starts a drag. The closing bracket is added once that
    // returns, so a press delivered during the drag would show up as "(20(50".
    if (text == "(20") gui::runDrag(widget_, TextSource(), gui::kDropCopy, this);
    text += ")";
    return 0;
  }

  /// The program stands still in the middle of the drag while the user goes on.
  bool continueDrag(uint16_t) override {
    if (++ticks_ == 5) {
      // The button is released at x 30, which ends the drag; the clicks follow at 50 and 70. All
      // of them are sent before this call returns, so they have to wait.
      xdotool({"mousemove_relative", "10", "0", "mouseup", "1", "mousemove_relative", "20", "0", "click", "1"});
      xdotool({"mousemove_relative", "20", "0", "click", "1"});
    }
    return true;
  }
  void effectChanged(uint32_t) override {}

  std::string text;

 private:
  gui::Widget& widget_;
  int ticks_ = 0;
};

const ProcessStep kWaitingClicks("waitingClicks", [](const StepArguments&) {
  ASSERT_TRUE(startXDisplay());
  TestProgram program;
  auto* window = program.openWindow("Source");
  ASSERT_TRUE(program.runUntil([&] { return program.frame->GetShell()->isActive(); }));
  gui::Widget source(window->GetPlatformWindow());
  // Wide enough for the last click, at 20 + 10 + 20 + 20 = 70.
  source.resize({200, 50});
  PressLog log(source);
  source.setVisible(true);
  settleEvents();
  const gui::Point place = source.toScreen({20, 20});
  xdotool({"mousemove", std::to_string(place.x), std::to_string(place.y), "mousedown", "1"});
  EXPECT_TRUE(program.runUntil([&] { return log.text.ends_with("(70)"); })) << log.text;
  EXPECT_EQ(log.text, "(20)(50)(70)");
});

TEST(DragSource, ClicksThatWaitBehindADragComeAfterIt) { EXPECT_TRUE(kWaitingClicks.run()); }

TEST(DragSource, ItsDataObjectFailsCleanlyOnceItHasGone) {
  auto source = std::make_unique<ZT_M_DragSource>(std::vector{gui::kFormatText, gui::kFormatFiles});
  const CInterfacePtr<IDataObject> data = source->GetIDataObject();
  CInterfacePtr<IEnumFORMATETC> list;
  // Taken while the source lives, because EnumFormatEtc fails once it is gone.
  ASSERT_EQ(data->EnumFormatEtc(list.out()), S_OK);
  source.reset();

  gui::DataBytes bytes;
  EXPECT_TRUE(FAILED(data->GetData(gui::kFormatText, &bytes)));
  gui::DataFormat formats[3];
  uint32_t fetched = 0;
  // Skipping both is refused and moves nothing, so Next can still give the two, though the array
  // has room for three.
  EXPECT_EQ(list->Skip(2), S_FALSE);
  EXPECT_EQ(list->Next(formats, &fetched), S_OK);
  EXPECT_EQ(fetched, 2u);
}

}  // namespace
