/*
 * Checks dialogs from their XML to the answer they give. Tests write a description into a resource
 * folder of their own, build a CUI_Dialog from it, and either compare frames and texts or run it.
 * A modal run blocks, so the input is prepared beforehand in a WhenDialogShows, which acts once
 * the dialog is up. The later tests do the same with the ready-made questions and notices.
 */
#include "ui/dialogs/dialog.h"

#include <gmock/gmock.h>

#include <deque>
#include <thread>

#include "base/error/error_state.h"
#include "base/language/language.h"
#include "base/resources/resource_files.h"
#include "base/thread/thread_action.h"
#include "platform/gui/font.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "tests/support/test_runtime.h"
#include "ui/dialogs/dialog_metrics.h"
#include "ui/dialogs/following_notice.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/dialogs/item_cache.h"
#include "ui/images/image.h"
#include "ui/ui_error.h"

namespace {

namespace fs = std::filesystem;

// Makes three items, the group and two buttons, as glue is none itself. The glue moves both
// buttons to the right.
constexpr char kButtons[] =
    R"(<group orientation="h"><glue/><button id="2">Cancel</button><button id="1">OK</button></group>)";

class Dialog : public GuiTest {
 protected:
  std::unique_ptr<CUI_Dialog> build(const std::string& items) {
    resources.writeDialog("Dlg", items);
    return std::make_unique<CUI_Dialog>(nullptr, "Dlg", resources.module());
  }

  TestResources resources;
};

gui::Rect frameOf(CUI_Dialog& dialog, int32_t id) { return dialog.GetItemPane(id)->GetPortBoundsRect(); }

// Broken lacks its end tag, Untyped lacks the document type, and Twice gives number 3 to two items
// at different depths. A dialog that failed to load can still be asked to run, and answers
// kDialogNotRun.
TEST_F(Dialog, NamesADescriptionThatIsMissingOrDamaged) {
  resources.write("Broken.xml", "<!DOCTYPE dialog><dialog>");
  resources.write("Untyped.xml", "<dialog><title>T</title></dialog>");
  resources.writeDialog("Twice", R"(<button id="3"/><group><static id="3"/></group>)");
  for (const CXString name : {"Absent", "Broken", "Untyped", "Twice"}) {
    CUI_Dialog dialog(nullptr, name, resources.module());
    EXPECT_TRUE(isPendingError(name == u"Absent" ? UIError::kResourceMissing : UIError::kResourceDamaged));
    EXPECT_EQ(CXString(pendingErrorParameter()), name + u".xml");
    EXPECT_EQ(dialog.DoModalDialog(), kDialogNotRun);
    // A pending error would otherwise carry over into the next round.
    uerIgnoreError();
  }
}

// The list replaces the title and the text of item 3, and drops item 5. "&Speichern" takes S
// first, so "&Sort" loses its mark, while the edit keeps its ampersand as data.
TEST_F(Dialog, TakesTextsFromItsListAndLeavesOutWhatIsNotForIt) {
  resources.write("Dlg.Strings.xml", R"(<!DOCTYPE strings><strings><string id="-1">Titel</string>
      <string id="3">&amp;Speichern</string><string id="5">***DontShowItem***</string></strings>)");
  const auto dialog =
      build(R"(<button id="3">Save</button><checkbox id="4">&amp;Sort</checkbox><button id="5">Gone</button>
      <group platform="mac"><button id="6"/></group><edit id="7">R&amp;S</edit>)");
  EXPECT_EQ(dialog->GetWindow()->GetTitle(), "Titel");
  EXPECT_EQ(dialog->GetItemText(3), u"&Speichern");
  EXPECT_EQ(dialog->GetItemText(4), u"Sort");
  EXPECT_EQ(dialog->GetItemText(7), u"R&S");
  EXPECT_FALSE(dialog->GetItemPane(5) || dialog->GetItemPane(6));
  EXPECT_EQ(dialog->GetCheckValue(6), kCheckMixed);
}

// The long line of x makes the window wider than the rows need, so that there is room to push and
// stretch.
TEST_F(Dialog, GluesStretchesAndCentres) {
  const auto dialog = build(R"(<static id="9">)" + std::string(90, 'x') + R"(</static>
      <group orientation="h"><progress id="3"/><button id="4">Stop</button></group>
      <checkbox id="5" x_center="9">Centred</checkbox>)" +
                            kButtons);
  const int32_t width = dialog->GetWindow()->GetSize().Width();
  EXPECT_EQ(frameOf(*dialog, 1).right, width - dm.marginH);
  EXPECT_EQ(frameOf(*dialog, 1).size(), (gui::Size{dm.buttonWidth, dm.buttonHeight}));
  // Holds only when the gap below the last button is taken off the window's height.
  EXPECT_EQ(frameOf(*dialog, 1).bottom, dialog->GetWindow()->GetSize().Height() - dm.marginV);
  EXPECT_EQ(frameOf(*dialog, 2).right, frameOf(*dialog, 1).left - dm.gapStandard);
  EXPECT_EQ(frameOf(*dialog, 3).right, frameOf(*dialog, 4).left - dm.gapStandard);
  // An odd remainder cannot be halved, hence the one pixel.
  EXPECT_NEAR(frameOf(*dialog, 5).left, width - frameOf(*dialog, 5).right, 1);
}

// The six lines of item 3 make it taller than item 4, so bottom_ref has something to even out.
TEST_F(Dialog, ItemsFollowThoseThatTheyReferTo) {
  const auto dialog = build(R"(<group orientation="h">
        <group><edit id="3" lines="6"><sample>A text that is rather wide</sample></edit></group>
        <group><edit id="4" bottom_ref="3"><sample>Narrow</sample></edit></group></group>
      <group orientation="h"><button id="5" right_align="3">Right</button></group>
      <checkbox id="6" y_ref="5" left_align="4">Beside</checkbox>)");
  EXPECT_NEAR(frameOf(*dialog, 4).bottom, frameOf(*dialog, 3).bottom, dm.gapStandard);
  EXPECT_EQ(frameOf(*dialog, 5).right, frameOf(*dialog, 3).right);
  EXPECT_EQ(frameOf(*dialog, 6).top, frameOf(*dialog, 5).top);
  EXPECT_EQ(frameOf(*dialog, 6).left, frameOf(*dialog, 4).left);
}

TEST_F(Dialog, ButtonsWithPicturesSendTheirNumbersAndAMissingPictureIsNamed) {
  const auto picture = findResourceFile(u"W_CheckBox_On.png", *baseLibraryModule(), kLanguageEnglish);
  ASSERT_TRUE(picture);
  for (const char* name : {"Tick.png", "Bitmap 7.png"}) fs::copy(picture->path.toUtf8(), resources.pathOf(name));
  const auto dialog = build(R"(<button id="1" imagefile="Tick.png"/><button id="2" image="7"/>)");
  for (const int32_t id : {kDialogOK, kDialogCancel}) {
    const WhenDialogShows user([id](CUI_Dialog& shown) {
      // Pressing and releasing at the same point is a click.
      dragMouse(*shown.GetItemPane(id)->GetPlatformWindow(), {8, 8}, {8, 8});
    });
    EXPECT_EQ(dialog->DoModalDialog(), id);
  }

  for (const char* item : {R"(<button imagefile="Gone.png"/>)", R"(<picture file="Gone.png"/>)"}) {
    const TestResources other;
    other.writeDialog("Dlg", item);
    const CUI_Dialog lacking(nullptr, "Dlg", other.module());
    EXPECT_TRUE(CXString(pendingErrorParameter()).contains(u"Gone.png")) << item;
    uerIgnoreError();
  }
}

// Building a dialog leaves a cache behind, which the test then damages in steps.
TEST_F(Dialog, UsesOnlyAWholeAndCurrentCache) {
  build(kButtons);
  const fs::path cache = resources.pathOf("Dlg.res");
  DialogDescription description;
  const auto isUsed = [&] { return dialogs::LoadItemList("Dlg", *resources.module(), &description); };
  // 1048 bytes, and 708 more for each of the three items of kButtons.
  ASSERT_EQ(fs::file_size(cache), 1048u + 3 * 708);
  EXPECT_TRUE(isUsed());
  // One item short, cut within the first item, without items, and empty.
  for (const size_t size : {1048 + 2 * 708, 1048 + 700, 1048, 0}) {
    fs::resize_file(cache, size);
    EXPECT_FALSE(isUsed()) << size;
  }

  // Where the resource folder takes no cache, the user's does.
  fs::remove(cache);
  // A folder with something in it stands where the cache file would go. Unlike an empty one, it
  // cannot simply be removed.
  fs::create_directories(cache / "in the way");
  build(kButtons);
  EXPECT_TRUE(isUsed());
  // An update brings files that are older than the cache.
  const fs::path source = resources.pathOf("Dlg.xml");
  // The cache is now newer than its source by even more and must still be refused, so it is not
  // enough to ask which of the two is newer.
  fs::last_write_time(source, fs::last_write_time(source) - std::chrono::hours(1));
  EXPECT_FALSE(isUsed());
}

TEST_F(Dialog, EndsByReturnEscapeAndTheCloseBoxAndRunsAgain) {
  const auto dialog = build(std::string(R"(<edit id="3"/>)") + kButtons);
  const auto runWith = [&](std::function<void(CUI_Dialog&)> step) {
    // Set up before the call, which returns only when the dialog has ended.
    const WhenDialogShows user(std::move(step));
    return dialog->DoModalDialog();
  };
  EXPECT_EQ(runWith([](CUI_Dialog& shown) { clickCloseBox(*shown.GetWindow()->GetShell()); }), kDialogCancel);
  EXPECT_EQ(runWith([](CUI_Dialog&) { pressKey("Return"); }), kDialogOK);
  EXPECT_EQ(runWith([](CUI_Dialog&) { pressKey("Escape"); }), kDialogCancel);
  EXPECT_FALSE(dialog->GetWindow()->IsVisible());
}

// K and W typed without Alt go into the first field. Alt+W reaches field 4 through its label and
// selects the 99, so the input replaces it. The filter drops the letter and the second separator
// from "3a,5.", and Alt+K ticks the box.
TEST_F(Dialog, AccessKeysReachItemsAndFieldsFilterNumbers) {
  const auto dialog = build(std::string(R"(<edit id="3"/><static key_id="4">&amp;Width</static>
      <edit id="4" keyfilter="float">99</edit><checkbox id="5">&amp;Keep</checkbox>)") +
                            kButtons);
  const WhenDialogShows user([](CUI_Dialog&) {
    typeText(u"kw");
    pressKey("Alt+W");
    typeText(u"3a,5.");
    pressKey("Alt+K");
    pressKey("Return");
  });
  ASSERT_EQ(dialog->DoModalDialog(), kDialogOK);
  EXPECT_EQ(dialog->GetItemText(3), u"kw");
  EXPECT_EQ(dialog->GetItemText(4), u"3,5");
  EXPECT_EQ(dialog->GetCheckValue(5), kCheckOn);
}

// The popup gets the label's name too, though an edit stands between them, and a checkbox serves
// as the label of field 7.
TEST_F(Dialog, FieldsHaveTheNameOfWhatStandsBeforeThem) {
  const auto dialog = build(std::string(R"(<edit id="3"/><static key_id="4">&amp;Width</static><edit id="4"/>
      <popup id="5"/><checkbox id="6">&amp;Resolution</checkbox><edit id="7"/>)") +
                            kButtons);
  const WhenDialogShows user([](CUI_Dialog& shown) {
    for (const auto& [id, name] : {std::pair(3, ""), {4, "Width"}, {5, "Width"}, {7, "Resolution"}}) {
      EXPECT_EQ(accessibleNameOf(*shown.GetItemPane<ZT_Pane>(id)->GetPlatformWindow()), name);
    }
    pressKey("Return");
  });
  EXPECT_EQ(dialog->DoModalDialog(), kDialogOK);
}

// Tab goes from field 3 into the group, Down moves to B, and the next Tab leaves for field 7,
// which gets the x. Going back takes two steps as well, so the y lands in field 3.
TEST_F(Dialog, TabStopsOnceInARadioGroup) {
  const auto dialog = build(std::string(R"(<edit id="3"/>
      <radiogroup><radio id="4">A</radio><radio id="5">B</radio><radio id="6">C</radio></radiogroup><edit id="7"/>)") +
                            kButtons);
  const WhenDialogShows user([](CUI_Dialog&) {
    for (const char* key : {"Tab", "Down", "Tab", "X", "Shift+Tab", "Shift+Tab", "Y", "Return"}) pressKey(key);
  });
  ASSERT_EQ(dialog->DoModalDialog(), kDialogOK);
  EXPECT_EQ(dialog->GetRadioValue(5), 1);
  EXPECT_EQ(dialog->GetItemText(7), u"x");
  EXPECT_EQ(dialog->GetItemText(3), u"y");
}

TEST_F(Dialog, EscapeDismissesANotice) {
  const WhenDialogShows user([](CUI_Dialog&) { pressKey("Escape"); });
  EXPECT_EQ(dlgShowDialog(kDlgIconNone, u"Done", kDlgOK), kDlgOK);
}

// The callback runs four times. At first no dialog is open, then each call notes the text shown so
// far, and the empty answer at the end closes the notice. A repeated text does not end it.
TEST_F(Dialog, ANoticeFollowsItsTextAndGoesWithIt) {
  std::deque<CXString> texts{u"A and B close", u"A and B close", u"A closes"};
  std::vector<CXString> seen;
  dlgShowFollowingNotice(
      [&] {
        if (CUI_Dialog* dialog = frontDialog()) seen.push_back(dialog->GetItemText(5));
        if (texts.empty()) return CXString();
        const CXString text = texts.front();
        texts.pop_front();
        return text;
      },
      u"Server");
  EXPECT_THAT(seen, testing::ElementsAre(u"A and B close", u"A and B close", u"A closes"));
}

// The last argument names the label that Return answers, here No. A label is a pointer, so the
// long one comes back as its own address.
TEST_F(Dialog, AQuestionAnswersTheLabelThatWasPressed) {
  const CXString longLabel = u"Replace Every Single One of the Files";
  const auto ask = [&](std::function<void(CUI_Dialog&)> step) {
    const WhenDialogShows user(std::move(step));
    return dlgShowDialog2(kDlgIconQuestion, CXString(std::u16string(60, u'x')) + u"\r\r\r\r\rA & B", kDlgYes, kDlgNo,
                          kDlgCancel, &longLabel, kDlgNo);
  };
  EXPECT_EQ(ask([](CUI_Dialog&) { pressKey("Return"); }), kDlgNo);
  EXPECT_EQ(ask([](CUI_Dialog&) { pressKey("Escape"); }), kDlgCancel);
  EXPECT_EQ(ask([](CUI_Dialog& shown) { clickCloseBox(*shown.GetWindow()->GetShell()); }), kDlgCancel);
  EXPECT_EQ(ask([](CUI_Dialog& shown) {
              EXPECT_TRUE(dlgIsVisible());
              EXPECT_GE(frameOf(shown, 4).left, 0);
              // Five returns make six lines, and the empty ones must take up room too.
              EXPECT_GE(frameOf(shown, 5).height(), 6 * gui::Font().cellHeight());
              EXPECT_GE(frameOf(shown, 4).top, frameOf(shown, 5).bottom);
              clickItem(shown, 4);
            }),
            &longLabel);
  EXPECT_FALSE(dlgIsVisible());
}

// runUntil keeps the main thread at work, so the dialog can show there while the worker waits. The
// answer is posted back, so only the main thread touches the variable.
TEST_F(Dialog, AWorkerAsksThroughTheMainThread) {
  ProductInfo product = testProductInfo();
  product.hasUI = true;
  updSetInfo(product);
  const WhenDialogShows user([](CUI_Dialog& shown) { clickItem(shown, kDialogOK); });
  std::optional<DialogLabel> answer;
  const std::jthread worker([&] {
    const DialogLabel pressed = dlgShowDialog(kDlgIconWarning, "Go on?", kDlgOK, kDlgCancel);
    postToMainThread([&answer, pressed] { answer = pressed; });
  });
  ASSERT_TRUE(runUntil([&] { return answer.has_value(); }));
  EXPECT_EQ(answer, kDlgOK);
  updSetInfo(testProductInfo());
}

// The first y and Return come as soon as the question shows and must not count as an answer. After
// 1100 ms a plain y still does nothing, and Alt+N answers.
TEST_F(Dialog, AMessageThatOpensByItselfIsNotAnsweredByWhatSomebodyTypes) {
  constexpr std::chrono::milliseconds kLongAfterCommands{300};
  constexpr std::chrono::milliseconds kLaterThanTyping{1100};
  std::optional<DialogLabel> answer;
  bool waited = false;
  gui::Timer later([&waited] {
    waited = true;
    typeText(u"y");
    pressKey("Alt+N");
  });
  const WhenDialogShows user([&](CUI_Dialog&) {
    typeText(u"y");
    pressKey("Return");
    later.startOnce(kLaterThanTyping);
  });
  const auto start = std::chrono::steady_clock::now();
  gui::Timer byItself([&] { answer = dlgShowDialog(kDlgIconQuestion, "Save?", kDlgYes, kDlgNo); });
  byItself.startOnce(kLongAfterCommands);
  ASSERT_TRUE(runUntil([&] { return answer.has_value(); }));
  // On a machine that stood still meanwhile, Return came late enough to be an answer.
  EXPECT_TRUE(waited || std::chrono::steady_clock::now() - start > std::chrono::seconds(1));
  EXPECT_EQ(answer, waited ? kDlgNo : kDlgYes);
}

// None of the letters may press a button, not even the y. Only Alt+N does.
TEST_F(Dialog, AQuestionIsNotAnsweredByWhatSomebodyTypesWithoutATextField) {
  const WhenDialogShows user([](CUI_Dialog&) {
    typeText(u"yes");
    pressKey("Alt+N");
  });
  EXPECT_EQ(dlgShowDialog(kDlgIconQuestion, "Delete?", kDlgYes, kDlgNo), kDlgNo);
}

TEST_F(Dialog, AMessageBoxShowsItsText) {
  std::string shown;
  thenRun([&shown] {
    shown = openMessageBoxText();
    dismissMessageBox();
  });
  // Neither the ampersand nor the tags may be taken as markup.
  dlgMessageBox2(nullptr, u"Done & <b>dusted</b>");
  EXPECT_EQ(shown, "Done & <b>dusted</b>");
}

// Runs without the GUI fixture. Cancel is the answer where it is offered, otherwise No.
TEST(Question, GetsItsSafeAnswerWithoutAUserInterface) {
  EXPECT_EQ(dlgShowDialog(kDlgIconQuestion, "Delete?", kDlgYes, kDlgNo), kDlgNo);
  EXPECT_EQ(dlgShowDialog(kDlgIconQuestion, "Save?", kDlgYes, kDlgNo, kDlgCancel), kDlgCancel);
}

}  // namespace
