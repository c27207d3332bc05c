// Extensions in Java, good and bad ones. A VM starts only once in a process, so each case has one of its own.
#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "apps/folionix/java/extensions.h"
#include "apps/folionix/shell/java_host.h"
#include "base/product/product_info.h"
#include "base/settings/prefs.h"
#include "base/system/system_paths.h"
#include "base/xml/xml_files.h"
#include "platform/gui/event_loop.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "tests/desktop/running_program.h"
#include "tests/support/gui.h"
#include "tests/support/loopback.h"
#include "tests/support/program.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_runtime.h"
#include "tests/support/x_display.h"

using testing::Each;
using testing::HasSubstr;
using testing::Not;

namespace {

/// About native code, or about what becomes of the VM when the program ends.
const auto kComplaintOfVM = testing::ContainsRegex("WARNING|Warning");

// The names under which `HasPLX` and `CallPLX` find the two extensions that `installJars` puts in
// place.
constexpr char kTrouble[] = "trouble.Trouble";
constexpr char kJournal[] = "sample.Journal";

// Changes the first occurrence only. It throws if there is none, because a test would otherwise go
// on with an unchanged configuration and prove nothing.
std::string replaced(std::string text, const std::string& what, const std::string& with) {
  const size_t at = text.find(what);
  if (at == std::string::npos) throw std::runtime_error("There is no " + what);
  return text.replace(at, what.size(), with);
}

/// The configuration that comes with the program, with a property more.
std::string configuration(const std::string& property) {
  const std::string path = getAppFolderPath().toUtf8() + "/java/JVMConfig.xml";
  // For "trouble=x" this adds the argument -Dtrouble=x as the last one. The closing tag is put
  // back, so a caller can insert more arguments in the same way.
  return replaced(readTestFile(path), "</ns:Args>", "<ns:Arg>-D" + property + "</ns:Arg></ns:Args>");
}

void configure(const std::string& text) {
  // The sanitizer reads this when a process starts, so it counts for the steps that are run
  // afterwards and not for the calling process.
  setenv("ASAN_OPTIONS", "detect_leaks=0:handle_segv=0", 1);  // a VM handles faults itself and frees nothing
  const std::string path = configFilePath(ConfigFolder::kUser, "JVMConfig.xml").toUtf8();
  platform::createFolders(platform::parentPath(path));
  writeTestFile(path, text);
}

void installJars() {
  const std::string folder = ospGetAppDataDir().toUtf8() + "/extensions";
  platform::createFolders(folder);
  for (const std::string name : {"/Journal.jar", "/Trouble.jar"}) {
    writeTestFile(folder + name, readTestFile(EXTENSIONS_FOLDER + name));
  }
}

// Compared as a whole, so one expectation fixes the flag, the result and the error text together.
struct Answer {
  bool answered;
  std::string result;
  std::string errorText;
  bool operator==(const Answer&) const = default;
};

// An extension that throws has answered too: `answered` is then true and the error text tells what
// went wrong.
Answer call(const char* plugIn, const char* command) {
  CXString result;
  CXString errorText;
  const bool answered = JavaHost::current().CallPLX(plugIn, command, &result, &errorText);
  return {answered, result.toUtf8(), errorText.toUtf8()};
}

// What a caller gets when no extension has answered, which differs from an empty answer by the
// flag alone.
const Answer kNobody{false, "", ""};

/// A program whose extensions have been started, and are stopped with it. Both are over in time, whatever they do.
class Host {
 public:
  explicit Host(std::chrono::seconds startPatience = std::chrono::seconds(20)) {
    // Whoever asks the user something gets the default answer. Without a question the key is lost.
    gui::Timer user([] { pressKey("Return"); });
    // Presses the key every 200 ms, but only as long as the constructor runs, since the timer is
    // local to it.
    user.start(std::chrono::milliseconds(200));
    const auto begin = std::chrono::steady_clock::now();
    extensions_ = JavaExtensions::start([] { return false; }, {startPatience, kStopPatience});
    // With a patience of 3 seconds the start may take less than 63. The wide margin keeps a slow
    // machine from failing the test, while a start that hangs for good is still noticed.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, startPatience + kDelay);
  }
  ~Host() {
    const auto end = std::chrono::steady_clock::now();
    // Stops the extensions here and not in the member's own destructor, so that the time can be
    // taken.
    extensions_ = nullptr;
    EXPECT_LT(std::chrono::steady_clock::now() - end, kStopPatience + kDelay);
  }

 private:
  static constexpr std::chrono::seconds kStopPatience{1};
  /// Of a busy machine.
  static constexpr std::chrono::seconds kDelay{60};

  // Declared before the extensions so that it is there before they start and still there when they
  // are gone.
  TestProgram program_;
  std::unique_ptr<JavaExtensions> extensions_;
};

// Runs in the process that the test below starts with this name. It goes through the answers a
// command can get: a result, an error text, an exception without a message, nothing at all, and a
// call that is given up.
const ProcessStep kAnswers("answers", [](const StepArguments&) {
  const Host host;
  EXPECT_TRUE(JavaHost::current().HasPLX(kJournal));
  EXPECT_FALSE(JavaHost::current().HasPLX("sample.Missing"));
  // The event reaches the extension at some later time. The loop therefore handles events and
  // reads again until the journal holds more than its first entry.
  JavaHost::current().FireFrontCollectionChanged();
  while (call(kJournal, "read").result == "started") settleEvents();
  EXPECT_EQ(call(kJournal, "read"), (Answer{true, "started\ranother window in front", ""}));
  EXPECT_THAT(call(kJournal, "burn").errorText, HasSubstr("the command burn"));
  EXPECT_THAT(call("sample.Missing", "read").errorText, HasSubstr("sample.Missing"));
  // An exception without a message, and no answer at all.
  EXPECT_EQ(call(kTrouble, "throws"), (Answer{true, "", "java.lang.IllegalStateException"}));
  EXPECT_EQ(call(kTrouble, "none"), (Answer{true, "", ""}));

  gui::Timer release([] { JavaHost::current().ReleaseCallers(); });
  // Has to be started before the call, which does not come back by itself. After 200 ms the timer
  // releases the waiting caller, who then gets `kNobody`.
  release.startOnce(std::chrono::milliseconds(200));
  EXPECT_EQ(call(kTrouble, "hangs"), kNobody);
});

TEST(Extensions, AnswerCommandsAndHearOfEvents) {
  installJars();
  // The VM looks closely at what native code does.
  configure(replaced(configuration("some=property"), "-Dsome=property", "-Xcheck:jni"));
  // Started as a plain program and not with `run`, because the test needs the lines that the VM
  // prints.
  Program answers({platform::executablePath(), "--step", "answers"});
  EXPECT_THAT(answers.lines(), Each(Not(kComplaintOfVM)));
  EXPECT_EQ(answers.waitForEnd(), 0);
}

// The first argument tells what should be left: "runs" means both extensions, "others" only the
// journal, and "nothing" neither. The second names the trouble. Only a hanging start gets the
// short patience of 3 seconds, so that the test does not wait for 20.
const ProcessStep kTroubled("troubled", [](const StepArguments& arguments) {
  const Host host(std::chrono::seconds(arguments[1] == "start hangs" ? 3 : 20));
  EXPECT_EQ(JavaHost::current().HasPLX(kTrouble), arguments[0] == "runs");
  EXPECT_EQ(JavaHost::current().HasPLX(kJournal), arguments[0] != "nothing");
  // Also fired when nothing runs, which must do no harm. Where the listener throws or hangs, this
  // is what sets it off, and the journal still has to answer afterwards.
  JavaHost::current().FireFrontCollectionChanged();
  EXPECT_EQ(call(kJournal, "read").answered, arguments[0] != "nothing");
});

TEST(Extensions, ThatFailLeaveTheProgramAndTheOthersAlone) {
  installJars();
  struct Case {
    const char* trouble;
    const char* left;
  };
  // In the cases about stopping, everything runs at first. The trouble comes when `Host` is
  // destroyed, whose time limit is then the real check.
  for (const auto& [trouble, left] :
       {Case{"start throws", "others"}, Case{"start exits", "nothing"}, Case{"start hangs", "nothing"},
        Case{"listener throws", "runs"}, Case{"listener hangs", "runs"}, Case{"stop throws", "runs"},
        Case{"stop hangs", "runs"}, Case{"stop exits", "runs"}}) {
    SCOPED_TRACE(trouble);
    configure(configuration(std::string("trouble=") + trouble));
    EXPECT_TRUE(kTroubled.run({left, trouble}));
  }
}

TEST(Extensions, DoWithoutJavaWhenItCannotStart) {
  installJars();
  // Each bad configuration differs from this one in a single point: no VM library, a heap of 1 KB,
  // a missing jar, a missing class, or XML that breaks off after 500 characters.
  const std::string good = configuration("some=property");
  const std::string libraryPath = "/usr/lib/jvm/default-java";
  for (const std::string& bad : {replaced(good, libraryPath, "/nowhere"), replaced(good, "-Dsome=property", "-Xmx1k"),
                                 replaced(good, "folionix.jar", "missing.jar"),
                                 replaced(good, "PLXManager<", "Missing<"), good.substr(0, 500)}) {
    SCOPED_TRACE(bad);
    configure(bad);
    // "no start" sets off nothing in the extension; it only has to differ from "start hangs" to
    // keep the long patience.
    EXPECT_TRUE(kTroubled.run({"nothing", "no start"}));
  }
}

const ProcessStep kChoosesJava("choosesJava", [](const StepArguments&) {
  ProductInfo info = testProductInfo();
  // Has to be set before `Host` starts the extensions, as only a program with a user interface may
  // ask for another Java. The Return key that `Host` keeps pressing then accepts what is proposed.
  info.hasUI = true;
  updSetInfo(info);
  const Host host;
  EXPECT_TRUE(JavaHost::current().HasPLX(kJournal));
});

TEST(Extensions, AskForAnotherJavaOnceWhenTheirOwnIsMissing) {
  installJars();
  configure(replaced(configuration("some=property"), "/usr/lib/jvm/default-java", "/nowhere"));
  EXPECT_TRUE(kChoosesJava.run());
  // The step made the choice in another process, so finding it here shows that it was stored and
  // not just used once.
  const CXString chosen = CPrefs().getPrefString("com.orvid.pictara.application.javavm.path");
  EXPECT_TRUE(chosen.endsWith("/libjvm.so"));
  // The program under test has no user interface here, so it could not ask.
  EXPECT_TRUE(kTroubled.run({"runs", "nothing"}));
}

/// Of the tool bar, which lies below the menu bar.
void clickFirstButton() {
  FILE* output = popen("xdotool getactivewindow", "r");
  char window[32] = "";
  if (!output || !std::fgets(window, sizeof window, output)) throw std::runtime_error("There is no window.");
  pclose(output);
  // `atoll` stops at the line break that follows the number. The position counts from the corner
  // of that window, wherever it is on the screen.
  xdotool({"mousemove", "--window", std::to_string(std::atoll(window)), "26", "42", "click", "1"});
}

// Goes on one character after each find, so overlapping finds count as well: "aa" is twice in
// "aaa".
int countOf(const std::string& text, const std::string& whole) {
  int count = 0;
  for (size_t at = whole.find(text); at != std::string::npos; at = whole.find(text, at + 1)) ++count;
  return count;
}

// Takes the path of the journal and the folder to catalog. The journal is read only after the
// program has quit, because its last entry is written when the extensions stop.
const ProcessStep kInTheProgram("inTheProgram", [](const StepArguments& arguments) {
  if (!startXDisplay()) throw std::runtime_error("There is no X server.");
  RunningProgram program;
  waitForWindow("My Catalog");
  chooseFile("ctrl+shift+i", "Catalog Folder", arguments[1]);
  // The file has to be in the catalog before the commands are given, and the main window has to be
  // back in front to receive the keys.
  program.waitUntilCataloged("note.txt", (ospGetAppDataDir() + "/My Catalog.kcf").toUtf8());
  waitForWindow("My Catalog");
  press("ctrl+shift+j");
  clickFirstButton();
  EXPECT_EQ(program.quit(), 0);
  const std::string journal = readTestFile(arguments[0]);
  // Exactly one entry each: none would mean that the command did not arrive, two that it was
  // carried out twice.
  EXPECT_EQ(countOf("noted from the menu\n", journal), 1) << journal;
  EXPECT_EQ(countOf("noted from the tool bar\n", journal), 1) << journal;
  EXPECT_TRUE(journal.starts_with("started\n")) << journal;
  EXPECT_THAT(journal, HasSubstr("catalog opened\n"));
  EXPECT_THAT(journal, HasSubstr("another window in front\n"));
  EXPECT_THAT(journal, HasSubstr("cataloged " + arguments[1] + "/note.txt\n"));
  EXPECT_TRUE(journal.ends_with("stopped\n")) << journal;
});

TEST(Extensions, LiveAsLongAsTheProgram) {
  const TempFolder folder;
  installJars();
  configure(configuration("journal.file=" + folder / "journal"));
  platform::createFolder(folder / "Notes");
  writeTestFile(folder / "Notes/note.txt", "text");
  EXPECT_TRUE(kInTheProgram.run({folder / "journal", folder / "Notes"}));
}

// The test does nothing but wait, so the extension has to do its work and end the program itself.
// Its findings are in a file beside the catalog; the first and the last of the seven are meant to
// be exceptions.
const ProcessStep kVisited("visited", [](const StepArguments& arguments) {
  if (!startXDisplay()) throw std::runtime_error("There is no X server.");
  EXPECT_EQ(RunningProgram().waitForEnd(), 0);
  EXPECT_EQ(readTestFile(arguments[0] + ".txt"), "[exception, true, true, true, true, true, exception]");
});

TEST(Extensions, WorkTheProgram) {
  const TestCatalog catalog;
  // Closed before the step starts, since another process is going to open the same catalog.
  catalog->closeCatalog();
  installJars();
  configure(configuration("visitor.catalog=" + catalog.path()));
  EXPECT_TRUE(kVisited.run({catalog.path()}));
}

const ProcessStep kToured("toured", [](const StepArguments& arguments) {
  if (!startXDisplay()) throw std::runtime_error("There is no X server.");
  EXPECT_EQ(RunningProgram().waitForEnd(), 0);
  EXPECT_EQ(readTestFile(arguments[0] + ".txt"), "");
});

TEST(Extensions, ReachAllThatTheWindowsShow) {
  const TestCatalog catalog;
  // Added out of alphabetical order, so the order of creation and the sorted order can be told
  // apart.
  for (const char* name : {"c", "a", "b"}) catalog.addRecord(name);
  const int32_t people = catalog.addCategory("People");
  catalog.addCategory("Ann", people);
  catalog.addCategory("Places");
  catalog->closeCatalog();
  installJars();
  const std::string further =
      "<ns:Arg>-Dtour.people=" + std::to_string(people) + "</ns:Arg><ns:Arg>-Xcheck:jni</ns:Arg>";
  // `configuration` has already added one property; this puts two more arguments behind it.
  configure(replaced(configuration("tour.catalog=" + catalog.path()), "</ns:Args>", further + "</ns:Args>"));
  Program tour({platform::executablePath(), "--step", "toured", catalog.path()});
  // Kept in a variable so that the output can be shown if the program ends with an error.
  const auto lines = tour.lines();
  EXPECT_THAT(lines, Each(Not(kComplaintOfVM)));
  EXPECT_EQ(tour.waitForEnd(), 0) << testing::PrintToString(lines);
}

const ProcessStep kFiled("filed", [](const StepArguments& arguments) {
  if (!startXDisplay()) throw std::runtime_error("There is no X server.");
  const std::string program = platform::parentPath(platform::executablePath()) + "/FolionixServer";
  const TempFolder served;
  // The first run only stores the password, which it reads from its input, and ends. The server
  // proper is started after it on the same folder.
  EXPECT_EQ(Program({program, "--folder", served.path(), "--set-password"}, "secret\n").waitForEnd(), 0);
  const std::string address = configureFreePort().toUtf8();
  // The part behind the colon: "host:8080" gives "8080".
  const std::string port = address.substr(address.find(':') + 1);
  Program server({program, "--folder", served.path(), "--port", port});
  // Waits until the server is listening, so the extension can't come too early.
  EXPECT_EQ(server.nextLine(), "Listening on port " + port);
  // Done in this step and not in the test, because the address is known only once a free port has
  // been found.
  configure(replaced(configuration("filer.folder=" + arguments[0]), "</ns:Args>",
                     "<ns:Arg>-Dfiler.server=" + address + "</ns:Arg></ns:Args>"));
  EXPECT_EQ(RunningProgram().waitForEnd(), 0);
  EXPECT_EQ(readTestFile(arguments[0] + "/faults"), "");
});

TEST(Extensions, WorkOnWhatIsSelectedAlone) {
  const TempFolder folder;
  installJars();
  EXPECT_TRUE(kFiled.run({folder.path()}));
}

const ProcessStep kWatched("watched", [](const StepArguments& arguments) {
  if (!startXDisplay()) throw std::runtime_error("There is no X server.");
  // The file may not exist yet while the program starts, which counts as no notes.
  const auto notes = [&] { return platform::readFile(arguments[0] + ".txt").value_or(""); };
  const auto waitForNote = [&](const std::string& note) {
    // The line break belongs to what is sought, so a note that is only half written does not
    // count.
    waitUntil(note, [&] { return notes().find(note + "\n") != std::string::npos; });
  };
  RunningProgram program;
  // The dialogs are answered in this order, one after the other, so the extension has to ask for
  // them in the same order.
  for (const char* dialog : {"Copy to a Folder", "Pack into a ZIP Archive", "Copy to a Folder"}) {
    // Return would press "Choose...", where the keyboard starts.
    endMessage(dialog, dialog == std::string_view("Pack into a ZIP Archive") ? "Return" : "Tab Return");
  }
  waitForNote("record deleted");
  // A click may come before the window shows that the record has gone.
  waitUntil("record clicked", [&] {
    xdotool({"mousemove", "440", "250", "click", "1"});
    // Waits up to 5 seconds (50 times 100 ms) for the note before `waitUntil` has the record
    // clicked again.
    for (int wait = 0; wait < 50; ++wait) {
      if (notes().find("record clicked\n") != std::string::npos) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return false;
  });
  for (const char* key : {"Menu", "Down", "Down", "Return"}) press(key);
  waitForNote("chosen for b");
  xdotool({"mousemove", "110", "180", "click", "1"});
  // Here the entry lies in a submenu, which the Right key opens.
  for (const char* key : {"Menu", "Down", "Right", "Return"}) press(key);
  waitForNote("chosen for $Categories");
  EXPECT_EQ(program.quit(), 0);
  // Where several lines stand in one string, they have to follow each other directly. The order of
  // the strings among themselves is not checked.
  for (const char* note :
       {"records: 3\nparameters: true\nmade: true\n", "record added\n", "record modified\n", "records selected\n",
        "category added\ncategory modified\ncategory deleted\n", "context menu closed\n"}) {
    EXPECT_THAT(notes(), HasSubstr(note));
  }
});

TEST(Extensions, HearWhatHappensInAWindowAndAskTheUser) {
  const TestCatalog catalog;
  for (const char* name : {"a", "b"}) catalog.addRecord(name);
  catalog->closeCatalog();
  platform::createFolder(catalog.folder() / "Files");
  writeTestFile(catalog.folder() / "Files/note.txt", "text");
  installJars();
  configure(configuration("watcher.catalog=" + catalog.path()));
  EXPECT_TRUE(kWatched.run({catalog.path()}));
}

const ProcessStep kCulled("culled", [](const StepArguments& arguments) {
  if (!startXDisplay()) throw std::runtime_error("There is no X server.");
  const auto hasNoted = [&](const char* note) {
    return platform::readFile(arguments[0] + ".txt").value_or("").find(note) != std::string::npos;
  };
  RunningProgram program({arguments[0]});
  // Clicks again each second until the extension has heard of the selection, as the window may not
  // be ready for the first click.
  waitUntil("first record selected", [&] {
    xdotool({"mousemove", "440", "250", "click", "1"});
    std::this_thread::sleep_for(std::chrono::seconds(1));
    return hasNoted("selected a");
  });
  // All keys go out in one call, 10 ms apart, so the selection may have moved on before a command
  // is answered. Each rating must still go to the record that was selected when its key was
  // pressed: 5 to a, 4 to b and 3 to c.
  xdotool({"key", "--delay", "10", "ctrl+5", "Right", "ctrl+4", "Right", "ctrl+3"});
  // Waits for the last rating only, whichever record got it. The lines after quitting check that
  // each record has its own.
  waitUntil("last rating", [&] { return hasNoted(" has 3"); });
  EXPECT_EQ(program.quit(), 0);
  for (const char* rating : {"a has 5\n", "b has 4\n", "c has 3\n"}) EXPECT_TRUE(hasNoted(rating)) << rating;
});

TEST(Extensions, AnswerACommandForWhatWasSelectedThen) {
  const TestCatalog catalog;
  for (const char* name : {"a", "b", "c"}) catalog.addRecord(name);
  catalog->closeCatalog();
  installJars();
  configure(configuration("culler.notes=" + catalog.path() + ".txt"));
  EXPECT_TRUE(kCulled.run({catalog.path()}));
}

}  // namespace
