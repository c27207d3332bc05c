// The controls of the gallery, worked by keys and clicks.
#include <QtGui/qevent.h>
#include <QAction>
#include <QApplication>
#include <QDialog>
#include <QFileSystemModel>
#include <QScreen>
#include <QTreeView>

#include "framework/files/file_dialogs.h"
#include "framework/graphics/offscreen_canvas.h"
#include "framework/toolbar/toolbar_window.h"
#include "framework/tooltips/tool_tips_manager.h"
#include "tests/gallery/gallery.h"
#include "tests/support/gui.h"
#include "tests/support/printers.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"
#include "tests/support/x_display.h"

namespace {

// GuiTest stands before Gallery because bases are built in the order of the list, and the gallery
// opens its window on the application that must exist by then. As both are bases, a test reaches
// controls and helpers by their plain names.
class Controls : public GuiTest, public Gallery {
 protected:
  // Settles what building and showing the window has queued, so that a test begins with a first
  // target in place.
  Controls() : Gallery(&application) { settleEvents(); }

  // Events are settled once, after the last key, so a test checks the outcome of the whole
  // sequence.
  void press(std::initializer_list<const char*> keys) {
    for (const char* key : keys) pressKey(key);
    settleEvents();
  }
  void type(std::u16string_view text) {
    typeText(text);
    settleEvents();
  }
  // The point is taken within the pane's own window, so callers need not know where the pane lies
  // in the gallery.
  void clickOn(ZT_Pane* pane, gui::Point point = {8, 10}) {
    click(*pane->GetPlatformWindow(), point);
    settleEvents();
  }
  // heard is emptied after the switch, so that messages caused by the switch itself are not
  // counted in what a test compares.
  void focus(ZT_M_Commander* target) {
    ZT_M_Commander::SwitchTarget(target);
    heard.clear();
  }
  std::string text() const { return name->GetTextAsString(); }
};

TEST_F(Controls, TextIsTypedCopiedUndoneAndReadBack) {
  // Switched on before the typing, because the last Ctrl+Z below has to take the typed text back
  // too.
  name->SetHandleUndo(true);
  type(u"Ärger Ë 日本");
  EXPECT_EQ(text(), "Ärger Ë 日本");
  press({"Ctrl+A", "Ctrl+C"});
  EXPECT_EQ(gui::clipboardText(), u"Ärger Ë 日本");
  // Selects the five letters of "Ärger". The paste replaces them with all ten characters and
  // leaves the caret behind the first 日本, so Backspace takes 本 and Del takes the space that
  // follows.
  name->SetSelection(0, 5);
  // Each step builds on the text left by the one before, so the order matters. The fourth Ctrl+Z
  // is expected to leave the text as it is, and the fifth empties the field; one redo then brings
  // the typed text back whole.
  const std::pair<const char*, const char*> steps[] = {
      {"Ctrl+V", "Ärger Ë 日本 Ë 日本"}, {"Backspace", "Ärger Ë 日 Ë 日本"},
      {"Del", "Ärger Ë 日Ë 日本"},       {"Ctrl+Z", "Ärger Ë 日 Ë 日本"},
      {"Ctrl+Z", "Ärger Ë 日本 Ë 日本"}, {"Ctrl+Z", "Ärger Ë 日本"},
      {"Ctrl+Z", "Ärger Ë 日本"},        {"Ctrl+Z", ""},
      {"Ctrl+Shift+Z", "Ärger Ë 日本"}};
  for (const auto& [key, expected] : steps) {
    press({key});
    EXPECT_EQ(text(), expected) << key;
  }
}

TEST_F(Controls, TabVisitsEachStopAndTheKeysFollow) {
  // Buttons of the group count from 1, so this turns on radios[1]. The tab order lists radios[0]
  // alone for the group, yet Tab has to stop at the button that is on.
  sizes.TurnButtonOn(2);
  // The list begins with password because name is the target at the start, and ends with name
  // because the order wraps around.
  for (ZT_Pane* stop : std::initializer_list<ZT_Pane*>{password, notes, combo, check, radios[1], arrows, ok, name}) {
    press({"Tab"});
    // The target is known as a commander and the stop as a pane, so the cast goes across to the
    // other base. A wrong stop ends the test, as the later ones would all be shifted.
    ASSERT_EQ(dynamic_cast<ZT_Pane*>(ZT_M_Commander::GetCurrentTarget()), stop);
    EXPECT_TRUE(stop->GetPlatformWindow()->hasFocus());
  }
  // With password disabled, Shift+Tab from notes has to pass over it and reach name.
  password->Disable();
  focus(notes);
  press({"Shift+Tab"});
  EXPECT_TRUE(name->IsCurrentTarget());
  // Return in a field sends the message of the OK button, though that button is not the target.
  // Since focus() has emptied heard, this is the whole record.
  press({"Return"});
  EXPECT_EQ(heard, (Heard{{kMessageType_Control, kOkMessage}}));
}

TEST_F(Controls, AFieldKeepsTheKeyboardAfterAClickOnALabel) {
  type(u"ac");
  // The point lies in the label "Name:", which covers 12 to 88 across and 43 to 61 down. The click
  // must leave the caret where it was, so Left and B still put a "b" between the two letters.
  clickOn(window->FindSubPane(ZT_Point(20, 50), false));
  press({"Left", "B"});
  EXPECT_EQ(text(), "abc");
  EXPECT_EQ(gFocusTextItem, name);
}

TEST_F(Controls, AnInputMethodReplacesTextAndAShortcutTypesNothing) {
  QWidget* field = name->GetPlatformWindow()->native();
  name->SetHandleUndo(true);
  type(u"ae");
  QInputMethodEvent composing("n", {});
  QApplication::sendEvent(field, &composing);
  QInputMethodEvent commit;
  // Replaces one character, starting one before the caret: "ae" loses its "e" and gains the
  // committed text.
  commit.setCommitString("é😀", -1, 1);
  QApplication::sendEvent(field, &commit);
  EXPECT_EQ(text(), "aé😀");

  // The event carries the text "1" although Ctrl is held, so a field that looked at the text alone
  // would type it.
  QKeyEvent shortcut(QEvent::KeyPress, Qt::Key_1, Qt::ControlModifier, "1");
  QApplication::sendEvent(field, &shortcut);
  EXPECT_EQ(text(), "aé😀");

  // The limit counts UTF-16 units. "aé😀" has 4 and "x" makes 5; the second emoji needs two more,
  // which would be 7, so it is left out whole and not cut in half to reach 6.
  name->SetMaxTextLength(6);
  name->InsertText_Unicode(u"x😀");
  EXPECT_EQ(text(), "aé😀x");
}

TEST_F(Controls, AFieldPrintsItsFirstLinesOnPageOne) {
  notes->SetText_Unicode(u"WWWW");
  notes->SetPrintLocation(ZT_ZERO_POINT);
  ZT_OffscreenPortCanvas paper(notes->GetVisibleBounds(), static_cast<gui::Port*>(nullptr));
  // Copies the pixels at each call, so that blank keeps the state from before the printing.
  const auto pixels = [&] { return std::vector(paper.GetImage().pixels().begin(), paper.GetImage().pixels().end()); };
  const auto blank = pixels();
  ZT_Region page = notes->GetVisibleBounds();
  notes->OnPrint(page, &paper, 1);
  EXPECT_TRUE(pixels() != blank);
}

// The US layout with the first three number keys changed to what the test text needs: ä and Ä, ë
// and Ë, 日 and 本, the second of each pair with Shift.
constexpr char kKeyboard[] = R"(xkb_keymap {
  xkb_keycodes { include "evdev" };
  xkb_types { include "complete" };
  xkb_compat { include "complete" };
  xkb_symbols { include "pc+us"
    key <AE01> { [ adiaeresis, Adiaeresis ] };
    key <AE02> { [ ediaeresis, Ediaeresis ] };
    key <AE03> { [ U65E5, U672C ] };
  };
};)";

const ProcessStep kRealTyping("realTyping", [](const StepArguments&) {
  // Set before the display and the program start, so that they and xdotool take the text as UTF-8.
  setenv("LC_ALL", "C.UTF-8", 1);
  ASSERT_TRUE(startXDisplay());
  // Lent keys would be taken back before the program has read them, so the keyboard gets real ones.
  FILE* compiler = popen("xkbcomp -w 0 - $DISPLAY", "w");
  ASSERT_NE(compiler, nullptr);
  fputs(kKeyboard, compiler);
  // pclose waits for xkbcomp and gives its exit status, so the new map is in place before anything
  // is typed.
  ASSERT_EQ(pclose(compiler), 0);
  TestProgram program;
  Gallery gallery(&program.application);
  gallery.name->SetHandleUndo(true);
  // Keys sent before the field has the keyboard would not reach it.
  ASSERT_TRUE(program.runUntil([&] { return gallery.name->GetPlatformWindow()->hasFocus(); }));
  xdotool({"type", "Ärger Ë 日本"});
  // Copies the text of name, deletes it and brings it back by undo. Two Tabs lead over password to
  // notes, where the paste replaces the sample text, and the last Tab leaves for combo.
  xdotool({"key", "ctrl+a", "ctrl+c", "BackSpace", "ctrl+z", "Tab", "Tab", "ctrl+a", "ctrl+v", "Tab"});
  // Keys are handled in order, so once the last Tab has arrived, both texts are final.
  ASSERT_TRUE(program.runUntil([&] { return gallery.combo->IsCurrentTarget(); }));
  EXPECT_EQ(gallery.name->GetTextAsString(), "Ärger Ë 日本");
  EXPECT_EQ(gallery.notes->GetTextAsString(), "Ärger Ë 日本");
});

TEST(RealInput, TextIsTypedCopiedUndoneAndTabbedAway) { EXPECT_TRUE(kRealTyping.run()); }

TEST_F(Controls, FieldsKeepTheirLimitsAndLineBreaks) {
  name->AttachFilter(new ZT_KeyInputFilter_Numeric);
  name->SetMaxTextLength(3);
  // Eight characters against a limit of three: nothing of them stays and the field does not count
  // as changed.
  name->SetText("too long");
  EXPECT_FALSE(name->IsDirty());
  // The filter drops "a", "Ä" and the space; 1, 2 and 3 fill the field, and 4 is over the limit.
  type(u"1aÄ 234");
  EXPECT_EQ(text(), "123");

  // The three kinds of line break all become "\r", and the no-break space stays what it is. Return
  // and X go in at the start, which gives four breaks and so five lines.
  notes->SetText_Unicode(u"a\nb\r\nc\r\u00A0");
  focus(notes);
  press({"Return", "X"});
  EXPECT_EQ(notes->GetTextAsString_Unicode(), u"\rxa\rb\rc\r\u00A0");
  EXPECT_EQ(notes->GetLineCount(), 5);

  // A known text on the clipboard shows that neither copy nor cut has put the password there.
  gui::setClipboardText(u"before");
  password->SetHandleUndo(true);
  focus(password);
  press({"Ctrl+A", "Ctrl+C", "Ctrl+X"});
  EXPECT_EQ(gui::clipboardText(), u"before");
  EXPECT_EQ(password->GetTextAsString(), "secret");
}

TEST_F(Controls, AValidatorKeepsTheTarget) {
  // IsValidChar judges single characters as they are typed, IsTextValid the whole field before the
  // target may leave it.
  struct TwoLetters : ZT_TextValidator {
    bool IsValidChar(char16_t character) override { return character != u'!'; }
    bool IsTextValid() override { return GetTextField()->GetTextLength() == 2; }
  };
  name->AttachValidator(new TwoLetters);
  type(u"a!");
  // The field holds only "a" here, so Tab must not leave it and Return must not press OK.
  press({"Tab", "Return"});
  EXPECT_TRUE(name->IsCurrentTarget());
  EXPECT_EQ(heard, Heard());
  // Tab passes with exactly two characters, so "bc" has to replace the "a"; added to it, the text
  // would have three.
  type(u"bc");
  press({"Tab"});
  EXPECT_TRUE(password->IsCurrentTarget());
}

TEST_F(Controls, ButtonsChangeOnceForEachClickOrKey) {
  // The false keeps this change out of heard, which below holds one message for the click and one
  // for Space.
  check->SetControlVal(kCheckState_Mixed, false);
  clickOn(check);
  EXPECT_EQ(check->GetControlVal(), kCheckState_On);
  press({"Space"});
  EXPECT_EQ(check->GetControlVal(), kCheckState_Off);
  EXPECT_EQ(heard.size(), 2u);

  // Right has to skip the disabled second button and turn on the third.
  radios[1]->Disable();
  focus(radios[0]);
  press({"Right"});
  EXPECT_EQ(sizes.GetOnButton(), 3);
  EXPECT_EQ(radios[0]->GetControlVal(), 0);
  // The deleted button is the one that is on. The group must cope without it when the next one is
  // clicked.
  delete radios[2];
  clickOn(radios[0]);
  EXPECT_EQ(sizes.GetOnButton(), 1);

  heard.clear();
  clickOn(latch);
  EXPECT_EQ(latch->GetControlVal(), 1);
  clickOn(box, {16, 16});
  EXPECT_TRUE(box->GetSubPaneList().front()->IsActive());
  focus(arrows);
  // The range is 1 to 10 and starts at 9: the first Up gives 10, the second wraps to 1. The
  // message carries the new value.
  press({"Up", "Up"});
  EXPECT_EQ(heard, (Heard{{kMessageType_UpDownArrows, 10}, {kMessageType_UpDownArrows, 1}}));
}

TEST_F(Controls, AComboSortsSkipsSeparatorsAndKeepsWhatIsTyped) {
  // Sorted without regard to case, the items are alps, Forest and Sea, counted from 1.
  EXPECT_EQ(combo->FindMenuItem("FOREST"), 2);
  focus(combo);
  type(u"a b");
  // The separator goes behind item 1 and takes number 2, so Forest moves to 3, where Down lands.
  // The typed text must neither change nor be completed to "alps".
  combo->InsertSeparator(1);
  EXPECT_EQ(combo->GetText(), "a b");
  EXPECT_EQ(heard, Heard(3, {kMessageType_TextEdit, kComboMessage_Changed}));
  combo->SetControlVal(1, false);
  press({"Down"});
  EXPECT_EQ(combo->GetControlVal(), 3);
  EXPECT_EQ(heard.size(), 4u);
}

TEST_F(Controls, TabsShowOnlyTheirOwnPanes) {
  // A copy, so that the indexes still mean the same panes after a tab is deleted.
  const std::vector<ZT_Pane*> pages = tabs->GetSubPaneList();
  const auto shown = [&] { return std::vector{pages[0]->IsVisible(), pages[1]->IsVisible(), pages[2]->IsVisible()}; };
  EXPECT_EQ(shown(), (std::vector{true, false, false}));
  clickOn(tabs, {tabs->GetTabBounds(3).left() + 9, 10});
  EXPECT_EQ(heard, (Heard{{kMessageType_Selection, 3}}));
  // The second pane now belongs to tab 1, and the pane of the deleted tab stays hidden.
  tabs->DeleteTab(1);
  tabs->SelectTab(1);
  EXPECT_EQ(shown(), (std::vector{false, true, false}));
}

TEST_F(Controls, AToolbarChecksFloatsAndDocks) {
  // Buttons count from 1 and the separator counts too, so the third is the one with command 101.
  clickOn(toolbar, {toolbar->GetButtonBounds(3).left() + 5, 10});
  EXPECT_TRUE(toolbar->IsButtonChecked(101));
  toolbar->CreateToolbarWindow({300, 300});
  settleEvents();
  // A weak pointer tells when the window is gone without keeping it. Destroying it takes effect
  // once events are handled, not within the call.
  const auto floating = toolbar->GetToolbarWindow()->GetWeakPointer();
  toolbar->DestroyToolbarWindow();
  EXPECT_FALSE(floating.expired());
  settleEvents();
  EXPECT_TRUE(floating.expired());
  EXPECT_TRUE(toolbar->IsVisible());
  EXPECT_EQ(heard,
            (Heard{{kMessageType_Toolbar, kToolbarMessage_Floating}, {kMessageType_Toolbar, kToolbarMessage_Docked}}));
}

TEST_F(Controls, ASaveDialogFitsTheScreenAddsTheExtensionAndCanBeCancelled) {
  const TempFolder folder;
  ZT_FileSaveAs_Dialog dialog;
  dialog.SetDefaultLocation(ZT_FileSpec(folder / "", true));
  const auto ask = [&](const CXString& name, void (QDialog::*answer)()) {
    // Queued beforehand, because AskForFileName does not return until the dialog is answered; this
    // runs while it is open.
    thenRun([answer] {
      auto* open = qobject_cast<QDialog*>(QApplication::activeModalWidget());
      EXPECT_TRUE(QRect({}, open->screen()->availableSize()).contains(QRect({}, open->size())));
      (open->*answer)();
    });
    return dialog.AskForFileName(u"Save", name, 0, nullptr, window, u"kcf", 0, u"Catalogs|*.kcf|");
  };
  EXPECT_TRUE(ask(u"Ärger", &QDialog::accept));
  EXPECT_FALSE(ask(u"other", &QDialog::reject));
  // The cancelled second question leaves the first answer in place, with the extension added.
  EXPECT_EQ(dialog.GetFileSpec().GetFullPath().toUtf8(), folder / "Ärger.kcf");
}

TEST_F(Controls, TheNameOfANewFileIsFreeInTheFolderThatIsOpened) {
  const TempFolder folder;
  // In the outer folder "New 2" would be free, but in Trips it is taken, so the expected "New 3"
  // shows which folder was searched.
  for (const char* name : {"New.kcf", "Trips/New.kcf", "Trips/New 2.kcf"}) folder.write(name, "");
  ZT_FileSaveAs_Dialog dialog;
  dialog.SetDefaultLocation(ZT_FileSpec(folder / "", true));
  dialog.SetForNewFile();
  thenRun([&] {
    auto* open = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    auto* list = open->findChild<QTreeView*>("treeView");
    // Stands in for a double click on the folder: the dialog goes into Trips before it is
    // accepted.
    Q_EMIT list->activated(open->findChild<QFileSystemModel*>()->index(QString::fromStdString(folder / "Trips")));
    open->accept();
  });
  EXPECT_TRUE(dialog.AskForFileName(u"Save", u"New", 0, nullptr, window, u"kcf", 0, u"Catalogs|*.kcf|"));
  EXPECT_EQ(dialog.GetFileSpec().GetFullPath().toUtf8(), folder / "Trips/New 3.kcf");
}

TEST_F(Controls, AFileDialogNeitherMovesNorDeletesWhatItLists) {
  const TempFolder folder;
  for (const char* name : {"Trips.kcf", "Photos/a.jpg"}) folder.write(name, "");
  ZT_FileSaveAs_Dialog dialog;
  dialog.SetDefaultLocation(ZT_FileSpec(folder / "", true));
  thenRun([&] {
    auto* open = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    auto* list = open->findChild<QTreeView*>("treeView");
    while (list->model()->rowCount(list->rootIndex()) < 2) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // The place is in coordinates of the list's viewport, which is why the drag is sent there. It
    // needs the rows, and the model loads them in the background.
    const auto placeOf = [&](const char* name) {
      const auto row = open->findChild<QFileSystemModel*>()->index(QString::fromStdString(folder / name));
      const QPoint place = list->visualRect(row).center();
      return gui::Point{place.x(), place.y()};
    };
    dragMouse(*list->viewport(), placeOf("Trips.kcf"), placeOf("Photos"));
    pressKey("Delete");
    // Queued again, because a question about deleting would run its own loop inside pressKey.
    // Closing each modal window in turn then lets AskForFileName return in either case.
    thenRun([open, list] {
      // The drag has only selected.
      EXPECT_EQ(list->currentIndex().data().toString().toStdString(), "Photos");
      EXPECT_FALSE(open->findChild<QAction*>("qt_delete_action")->isVisible());
      EXPECT_EQ(QApplication::activeModalWidget(), open);
      while (QWidget* top = QApplication::activeModalWidget()) top->close();
    });
  });
  EXPECT_FALSE(dialog.AskForFileName(u"Save", u"New", 0, nullptr, window, u"kcf", 0, u"Catalogs|*.kcf|"));
}

TEST_F(Controls, ATipGoesWithItsPane) {
  // latch is not told of the manager, so it has to exist before the mouse moves.
  ZT_ToolTipsManager manager;
  latch->SetHelpString(u"Stays down", kHelpString_ShowToolTip);
  ZT_Point point;
  latch->HandleMouseMove(ZT_Event(), point);
  ASSERT_TRUE(manager.IsToolTipShown());
  EXPECT_EQ(manager.GetToolTipsWindow()->GetText(), u"Stays down");
  // The manager must take the tip down without asking the pane that is gone.
  delete latch;
  manager.DestroyToolTipIfMouseOutOfArea();
  EXPECT_FALSE(manager.IsToolTipShown());
}

}  // namespace
