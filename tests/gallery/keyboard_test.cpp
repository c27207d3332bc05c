// Somebody who types on while questions open and close, on a real display with a window manager.
#include <QAbstractEventDispatcher>
#include <QAbstractNativeEventFilter>
#include <QCoreApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QPointer>
#include <QPushButton>
#include <QWindow>
#include <atomic>
#include <functional>
#include <thread>

#include "framework/text/multi_line_field.h"
#include "platform/gui/typing_guard.h"
#include "platform/gui/window_activation.h"
#include "platform/gui/window_shell.h"
#include "platform/system/process.h"
#include "tests/gallery/gallery.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/x_display.h"

namespace {

/// A text field that has the keyboard.
ZT_TextField_MultiLine* openText(ZT_Window* window) {
  auto* const field = new ZT_TextField_MultiLine(window, window, {10, 10, 200, 60}, false, false);
  field->Show();
  // The events are settled after the switch, so that the field has the keyboard before the caller
  // sends it anything.
  ZT_M_Commander::SwitchTarget(field);
  settleEvents();
  return field;
}

using namespace std::chrono_literals;

// Fourteen different characters. None may occur twice, because ReceivedKeys finds a letter by the
// first place of its key code. The accent stands right before the "e" it joins with.
constexpr std::string_view kLetters = "abcd'efghijklm";

/// Notes which keys the display gives to the program. While the keyboard passes from one window to another, it may give
/// one to the window manager.
class ReceivedKeys final : public QAbstractNativeEventFilter {
 public:
  // The key codes as they came, one byte for each press; releases are not noted.
  std::string codes;

  /// What they type. The first ones were all of the letters.
  std::string text() const {
    std::string typed;
    bool hasAccent = false;
    for (const char code : codes) {
      // The first round holds each code at the index of its letter, so the first place of a code
      // names it. The code first seen at index 5 is "e", in whichever round it comes again.
      const char letter = kLetters[codes.find(code)];
      // An accent adds nothing by itself. It turns a following "e" into "é"; before another
      // letter, as when the "e" went to the window manager, that letter stays plain.
      if (letter != '\'') typed += hasAccent && letter == 'e' ? "\u00e9" : std::string(1, letter);
      hasAccent = letter == '\'';
    }
    return typed;
  }

 private:
  bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
    constexpr char kKeyPress = 2;
    const auto* const event = static_cast<const char*>(message);
    // In an X event the first byte is the kind and the second the key code. Returning false lets
    // Qt handle the key as usual.
    if (type == "xcb_generic_event_t" && event[0] == kKeyPress) codes += event[1];
    return false;
  }
};

// As a filter of the application it sees the wheel event for each object it is sent to, so one
// turn can count more than once. Its user therefore asks just for more than zero.
class TurnCounter final : public QObject {
 public:
  explicit TurnCounter(int* turns) : turns_(turns) {}

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::Wheel) ++*turns_;
    return false;
  }

  int* turns_;
};

const ProcessStep kTypingOn("typingOn", [](const StepArguments&) {
  ASSERT_TRUE(startXDisplay());
  // With accents on keys of their own, which input methods join with the letters behind them.
  setenv("LC_ALL", "C.UTF-8", 1);
  // Loaded before the program starts, so that it sees a single layout throughout.
  ASSERT_EQ(platform::runProgram({"setxkbmap", "us", "intl"}), 0);
  TestProgram program;
  Gallery gallery(&program.application);
  // Removes the sample text, as the field is compared with the typed letters as a whole.
  gallery.notes->SetText("");
  ZT_M_Commander::SwitchTarget(gallery.notes);
  gui::WindowShell& shell = *gallery.window->GetShell();
  // Both are needed before the first key: the window must be active and the field must have the
  // keyboard.
  ASSERT_TRUE(program.runUntil([&] { return shell.isActive() && gallery.notes->GetPlatformWindow()->hasFocus(); }));

  ReceivedKeys received;
  qApp->installNativeEventFilter(&received);
  std::vector<std::string> keys{"key", "--delay", "4"};
  // The accent is sent by the name of its key; the other characters are their own names.
  for (const char letter : kLetters) keys.push_back(letter == '\'' ? "dead_acute" : std::string(1, letter));
  ASSERT_TRUE(xdotool(keys));
  // The whole first round has to arrive before a question opens, since ReceivedKeys::text() reads
  // all later codes by it.
  ASSERT_TRUE(program.runUntil([&] { return received.codes.size() == kLetters.size(); }));

  constexpr size_t kRounds = 30;
  // A copy without the three leading arguments. A vector must not be given a range of itself to
  // insert.
  const std::vector<std::string> letters(keys.begin() + 3, keys.end());
  // Makes 30 rounds of 14 letters, 420 keys. With the round already sent, 434 go out, so the last
  // check still allows for 14 that went to the window manager.
  for (size_t round = 1; round < kRounds; ++round) keys.insert(keys.end(), letters.begin(), letters.end());
  // Written by the other thread and read by the loop here, hence atomic.
  std::atomic<bool> typed = false;
  // xdotool returns when the last key is sent, so it runs on a thread of its own while this one
  // handles the events.
  std::thread user([&] {
    xdotool(keys);
    typed = true;
  });
  // Handles events until the time is over; a plain sleep would leave the keys waiting and hide
  // what is to be tried.
  const auto wait = [&](std::chrono::milliseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    program.runUntil([&] { return std::chrono::steady_clock::now() >= end; });
  };
  const auto typedText = [&] { return gallery.notes->GetTextAsString_Unicode().toUtf8(); };
  int questions = 0;
  QPointer<QDialog> last;
  // Questions open and close until the typing is done: 50 ms without one, 100 ms with one.
  for (; !typed; ++questions) {
    wait(50ms);
    auto* const question = new QDialog(shell.native());
    last = question;
    // Made before the question is shown, so that it covers the keys that come while the keyboard
    // changes windows, and kept until the question is hidden.
    const gui::TypingGuard guard(question);
    shell.setInputBlocked(true);
    question->show();
    wait(100ms);
    question->hide();
    shell.setInputBlocked(false);
    // Does not delete the question at once. The QPointer would turn null if it did, and a check
    // below expects the last one to be still there.
    gui::deleteAfterKeys(*question);
  }
  user.join();
  // With fewer questions the letters would hardly have met one opening or closing.
  EXPECT_GT(questions, 5);
  program.runUntil([&] { return shell.isActive(); });
  EXPECT_TRUE(last) << "an input method may still have a key for it";
  // Waits for the lengths to match and does not assert it, so that a loss is reported by the next
  // line with both texts.
  program.runUntil([&] { return typedText().size() >= received.text().size(); });
  EXPECT_EQ(typedText(), received.text());
  EXPECT_GE(received.codes.size(), kLetters.size() * kRounds);
});

TEST(Keyboard, NoKeyIsLostWhenAQuestionCloses) { EXPECT_TRUE(kTypingOn.run()); }

// Tells whether this widget currently lets the input method work for it. An unanswered query holds
// no value, which reads as false.
bool isAskedAbout(QWidget* place) {
  // Qt alone asks for nothing else, also where there is no input method.
  QInputMethodQueryEvent query(Qt::ImEnabled | Qt::ImHints);
  QCoreApplication::sendEvent(place, &query);
  return query.value(Qt::ImEnabled).toBool();
}

const ProcessStep kTurningWheel("turningWheel", [](const StepArguments&) {
  ASSERT_TRUE(startXDisplay());
  TestProgram program;
  Gallery gallery(&program.application);
  gui::WindowShell& shell = *gallery.window->GetShell();
  ASSERT_TRUE(program.runUntil([&] { return shell.isActive(); }));
  int turns = 0;
  TurnCounter counter(&turns);
  qApp->installEventFilter(&counter);
  QWidget* const text = gallery.notes->GetPlatformWindow()->native();
  const QPoint place = text->mapToGlobal(text->rect().center());
  // xdotool takes places on the screen, and button 5 is one turn of the wheel downwards.
  ASSERT_TRUE(xdotool({"mousemove", std::to_string(place.x()), std::to_string(place.y()), "click", "5"}));
  // Without a turn that has arrived, the check after it would prove nothing.
  ASSERT_TRUE(program.runUntil([&] { return turns > 0; }));
  EXPECT_FALSE(isAskedAbout(shell.native())) << "what is typed in a list would go into the text";
});

TEST(Keyboard, StaysWhereItIsWhenTheWheelIsTurnedOverAText) { EXPECT_TRUE(kTurningWheel.run()); }

// Collects the text of the keys that reach it. The base class is not called, so Return and Escape
// do not close it.
class ListeningDialog final : public QDialog {
 public:
  using QDialog::QDialog;
  std::string letters;

 private:
  void keyPressEvent(QKeyEvent* event) override { letters += event->text().toStdString(); }
};

const ProcessStep kUnseenQuestion("unseenQuestion", [](const StepArguments&) {
  ASSERT_TRUE(startXDisplay());
  TestProgram program;
  Gallery gallery(&program.application);
  gui::WindowShell& shell = *gallery.window->GetShell();
  ASSERT_TRUE(program.runUntil([&] { return shell.isActive(); }));
  // Moves the keyboard from the text to a button, so that just the later click points to the text.
  gallery.ok->GetPlatformWindow()->setFocus();
  ASSERT_TRUE(gallery.ok->GetPlatformWindow()->hasFocus());
  QWidget* const text = gallery.notes->GetPlatformWindow()->native();
  const QPoint place = text->mapToGlobal(text->rect().center());

  ListeningDialog question(shell.native());
  question.setModal(true);
  const gui::TypingGuard guard(&question);
  // Puts the question beyond the lower right corner of the text, so that it does not cover the
  // place that is clicked.
  question.move(text->mapToGlobal(text->rect().bottomRight()) + QPoint(50, 50));
  question.show();
  ASSERT_TRUE(program.runUntil([&] { return question.isActiveWindow(); }));
  // Shows first that the question does get keys, or its silence later would mean nothing.
  ASSERT_TRUE(xdotool({"key", "x"}));
  ASSERT_TRUE(program.runUntil([&] { return question.letters == "x"; }));
  // Installed after the "x" has arrived, so that the three codes awaited below are those of "dog".
  ReceivedKeys received;
  qApp->installNativeEventFilter(&received);
  ASSERT_TRUE(xdotool({"mousemove", std::to_string(place.x()), std::to_string(place.y()), "click", "1"}));
  ASSERT_TRUE(xdotool({"key", "d", "o", "g"}));
  // Makes sure that the keys came to the program; otherwise the question would have stayed at "x"
  // merely for want of keys.
  ASSERT_TRUE(program.runUntil([&] { return received.codes.size() == 3; }));
  settleEvents();
  EXPECT_EQ(question.letters, "x");
});

TEST(Keyboard, AnswersNoQuestionForWhoeverHasClickedATextBehindIt) { EXPECT_TRUE(kUnseenQuestion.run()); }

class InputMethod : public GuiTest {};

// The button is declared after the dialog that is its parent, so it is destroyed first and has
// left the dialog before that deletes its children. The connection holds this, so the object must
// stay where it is.
struct SaveQuestion {
  explicit SaveQuestion(const ZT_Window& window) : dialog(window.GetShell()->native()) {
    QObject::connect(&save, &QPushButton::clicked, [this] { isSaved = true; });
  }

  QDialog dialog;
  QPushButton save{"Save", &dialog};
  bool isSaved = false;
};

// Some give a key that they have no use for to the button itself, and not to its window.
TEST_F(InputMethod, PressesNoButtonForWhoeverTypesOn) {
  ZT_Window* const window = openWindow("Records");
  openText(window);

  SaveQuestion question(*window);
  const gui::TypingGuard guard(&question.dialog);
  question.dialog.show();
  settleEvents();
  // A push button clicks when Space is let go, so both halves are sent, straight to the button.
  for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
    QKeyEvent blank(type, Qt::Key_Space, Qt::NoModifier, 65, Qt::Key_Space, 0, " ");
    QCoreApplication::sendEvent(&question.save, &blank);
  }
  EXPECT_FALSE(question.isSaved);
}

/// What it shows while it composes, and what it hands over then.
void compose(QWidget* place, const char* shown, const char* text = "") {
  // With an empty text the syllable stays open; an empty shown part with a text closes it and
  // hands it over.
  QInputMethodEvent event(shown, {});
  event.setCommitString(text);
  QCoreApplication::sendEvent(place, &event);
}

// Stands before a field as its event filter and reports when F5 reaches it. It swallows that press
// and lets everything else through.
class CommandProbe final : public QObject {
 public:
  explicit CommandProbe(std::function<void()> onCommand) : onCommand_(std::move(onCommand)) {}

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    const bool isCommand = event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_F5;
    if (isCommand) onCommand_();
    return isCommand;
  }

  std::function<void()> onCommand_;
};

TEST_F(InputMethod, ComposesEachSyllableOnceAndInItsTurnWhileAQuestionOpensAndCloses) {
  ZT_Window* const window = openWindow("Records");
  auto* const field = openText(window);
  QWidget* const text = field->GetPlatformWindow()->native();
  const auto typed = [&] { return field->GetTextAsString_Unicode().toUtf8(); };
  std::string atCommand;
  CommandProbe probe([&] { atCommand = typed(); });
  text->installEventFilter(&probe);

  // The syllable is begun in the text and handed over there after the guard exists, just before
  // the question appears.
  compose(text, "\uB208");
  {
    QDialog question(window->GetShell()->native());
    QPushButton save("Save", &question);
    const gui::TypingGuard guard(&question);
    compose(text, "", "\uB208");
    question.show();
    settleEvents();
    // The input method had not heard yet that this has been taken.
    compose(&save, "", "\uB208");
    // This syllable is composed on the button of the question, yet it has to end up in the text
    // behind.
    compose(&save, "\uAE38");
    compose(&save, "", "\uAE38");
    QKeyEvent command(QEvent::KeyPress, Qt::Key_F5, Qt::NoModifier);
    // Goes to the window, as a key from the display would, and not to a widget. It comes after two
    // syllables and before the third.
    QCoreApplication::sendEvent(question.windowHandle(), &command);
    // Leaves a syllable open when the question closes.
    compose(&save, "\u3147");
  }
  ASSERT_TRUE(runUntil([&] { return typed() == "\uB208\uAE38"; }));
  settleEvents();
  // F5 has not run yet, although both syllables before it are in the field.
  EXPECT_EQ(atCommand, "");
  compose(text, "\uC548");
  compose(text, "", "\uC548");
  // Each of the three syllables takes three bytes in UTF-8.
  ASSERT_TRUE(runUntil([&] { return typed().size() == 9; }));
  // The command saw two syllables, so it ran after those typed before it and before the one handed
  // over later.
  EXPECT_EQ(atCommand, "\uB208\uAE38");
  EXPECT_EQ(typed(), "\uB208\uAE38\uC548");
}

// Sends both halves of a key to the native window. The widget must have been shown once to have
// one; a hidden dialog keeps it.
void press(QWidget& window, int key, const char* text = "", Qt::KeyboardModifiers modifiers = Qt::NoModifier) {
  for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
    QKeyEvent event(type, key, modifiers, text);
    QCoreApplication::sendEvent(window.windowHandle(), &event);
  }
}

/// The program learns of a key at once, but what it types only from the input method.
void askInputMethod() {
  // An X event has 32 bytes, and 2 in the first makes it a key press. It goes to the native event
  // filters alone, so no Qt key event follows it.
  char keyPress[32] = {2};
  qintptr result = 0;
  QAbstractEventDispatcher::instance()->filterNativeEvent("xcb_generic_event_t", keyPress, &result);
}

TEST_F(InputMethod, GivesNoCommandToAQuestionNorToOneThatHasClosed) {
  ZT_Window* const window = openWindow("Records");
  auto* const field = openText(window);
  const auto typed = [&] { return field->GetTextAsString_Unicode().toUtf8(); };
  std::vector<std::string> atCommands;
  // Notes what the field holds when each command arrives, which shows its place among the letters.
  CommandProbe probe([&] { atCommands.push_back(typed()); });
  field->GetPlatformWindow()->native()->installEventFilter(&probe);

  SaveQuestion question(*window);
  {
    const gui::TypingGuard guard(&question.dialog);
    // Until it has the keyboard, nor does its answer open a menu of the window behind.
    QKeyEvent answer(QEvent::ShortcutOverride, Qt::Key_S, Qt::AltModifier, "s");
    // A key event starts out accepted, so it is ignored first; being accepted afterwards shows
    // that something claimed it and no shortcut will take it.
    answer.ignore();
    QCoreApplication::sendEvent(window->GetShell()->native()->window()->windowHandle(), &answer);
    EXPECT_TRUE(answer.isAccepted());
    question.dialog.show();
    // Even after the question has been open for 600 ms, what is typed must go to the field behind
    // it.
    const auto later = std::chrono::steady_clock::now() + 600ms;
    runUntil([&] { return std::chrono::steady_clock::now() >= later; });
    press(question.dialog, Qt::Key_F5, "", Qt::ControlModifier);
    // The Save button would take this Space as a click; it has to become a blank in the field.
    press(question.dialog, Qt::Key_Space, " ");
    question.dialog.hide();
  }
  ASSERT_TRUE(runUntil([&] { return typed() == " "; }));
  EXPECT_FALSE(question.isSaved);
  // The guard is gone and the dialog hidden, but its window can still be handed a key, which has
  // to find its way to the field.
  press(question.dialog, Qt::Key_F5, "", Qt::ControlModifier);
  EXPECT_TRUE(runUntil([&] { return atCommands.size() == 2; }));
  // The first command ran before the blank was typed and the second after it.
  EXPECT_EQ(atCommands, (std::vector<std::string>{"", " "}));
}

TEST_F(InputMethod, IsAwaitedByCommandsThatHaveWaited) {
  ZT_Window* const window = openWindow("Records");
  auto* const field = openText(window);
  bool isDone = false;
  CommandProbe probe([&] { isDone = true; });
  QWidget* const text = field->GetPlatformWindow()->native();
  text->installEventFilter(&probe);
  {
    QDialog question(window->GetShell()->native());
    const gui::TypingGuard guard(&question);
    question.show();
    settleEvents();
    press(question, Qt::Key_F5, "", Qt::ControlModifier);
  }
  // Announces a key after the question has closed, while the F5 from before is still held back.
  // What it types is not known yet.
  askInputMethod();
  const auto answered = std::chrono::steady_clock::now() + 100ms;
  runUntil([&] { return std::chrono::steady_clock::now() >= answered; });
  EXPECT_FALSE(isDone);
  // An open syllable keeps the command waiting, even for another 800 ms; handing it over lets the
  // command run.
  compose(text, "\u3147");
  const auto isNextKey = std::chrono::steady_clock::now() + 800ms;
  runUntil([&] { return std::chrono::steady_clock::now() >= isNextKey; });
  EXPECT_FALSE(isDone);
  compose(text, "", "\uC548");
  EXPECT_TRUE(runUntil([&] { return isDone; }));
}

TEST_F(InputMethod, LosesNoTextToAnotherFieldThatIsClickedBehindIt) {
  ZT_Window* const window = openWindow("Records");
  ZT_TextField_MultiLine* fields[2];
  for (int index = 0; index < 2; ++index) {
    const int top = 10 + 100 * index;
    fields[index] = new ZT_TextField_MultiLine(window, window, {10, top, 200, top + 60}, false, false);
    fields[index]->Show();
  }
  ZT_M_Commander::SwitchTarget(fields[0]);
  settleEvents();
  const auto typed = [&](int index) { return fields[index]->GetTextAsString_Unicode().toUtf8(); };
  QWidget* const shell = window->GetShell()->native()->window();
  {
    QDialog question(shell);
    const gui::TypingGuard guard(&question);
    question.show();
    settleEvents();
    // "b" is one behind "a", so it becomes Key_A + 1, which is Key_B.
    for (const char* letter : {"a", "b", "c"}) press(question, Qt::Key_A + letter[0] - 'a', letter);
  }
  QWidget* const other = fields[1]->GetPlatformWindow()->native();
  // The click is sent to the top window, so its place has to be in that window's coordinates.
  const QPointF place = other->mapTo(shell, other->rect().center());
  // No events are handled between the end of the guard and this click, so the letters may still be
  // on their way when the other field is clicked.
  for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
    const bool isPress = type == QEvent::MouseButtonPress;
    QMouseEvent click(type, place, place, shell->mapToGlobal(place), Qt::LeftButton,
                      isPress ? Qt::LeftButton : Qt::NoButton, Qt::NoModifier);
    QCoreApplication::sendEvent(shell->windowHandle(), &click);
  }
  // Typed after the click, so it belongs to the second field, while "abc" must stay with the one
  // that had the keyboard before.
  press(*shell, Qt::Key_D, "d");
  EXPECT_TRUE(runUntil([&] { return typed(1) == "d"; })) << typed(1);
  EXPECT_EQ(typed(0), "abc");
}

TEST_F(InputMethod, GetsTheKeysThatComeWhileTheProgramIsStillBusyBehindAQuestion) {
  ZT_Window* const window = openWindow("Records");
  auto* const field = openText(window);
  QWidget* const behind = window->GetShell()->native();
  // Shows that the window does not ask for input by itself, so the later answer comes from the
  // guard.
  EXPECT_FALSE(isAskedAbout(behind));
  { const gui::TypingGuard guard(behind); }
  // Sleeps without handling events, as a busy program does. After more than two seconds the window
  // must still take what is typed.
  std::this_thread::sleep_for(2100ms);
  EXPECT_TRUE(isAskedAbout(behind));
  // What it makes of them waits for the field.
  compose(behind, "\uB208");
  compose(behind, "", "\uB208");
  EXPECT_TRUE(runUntil([&] { return field->GetTextAsString_Unicode().toUtf8() == "\uB208"; }));
  // Once the field has its text and events are handled again, the window gives the input method
  // up.
  EXPECT_TRUE(runUntil([&] { return !isAskedAbout(behind); }));
}

}  // namespace
