// A new user's first hour, with real input.
#include <gmock/gmock.h>

#include <algorithm>
#include <csignal>
#include <optional>

#include "base/system/system_paths.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "tests/desktop/running_program.h"
#include "tests/support/loopback.h"
#include "tests/support/program.h"
#include "tests/support/second_process.h"
#include "tests/support/silent_disk.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_pictures.h"
#include "tests/support/x_display.h"

namespace {

using Names = std::vector<std::string>;

// In the order in which a new catalog shows them. The last name also serves as the sign that
// cataloging is done.
const Names kPictures{"alps.jpg", "beach.png", "city.jpg"};
const Names kBackwards(kPictures.rbegin(), kPictures.rend());
/// Nothing follows the name, as it does in the main window.
const std::string kMessageTitle = "Folionix\n";

void waitUntilCataloged(const RunningProgram& program, const std::string& catalog) {
  program.waitUntilCataloged(kPictures.back(), catalog);
}

/// From the search field, by way of the records.
void goToLastCategory() {
  press("ctrl+f");
  // Down goes from the search field to the records, shift+Tab back to the categories, and End to
  // the last of them.
  for (const char* key : {"Down", "shift+Tab", "End"}) press(key);
}

// The folder and the pictures that a scenario works with, and what its user does again and again.
// The helpers press real keys, which go to whatever window has the keyboard, so the right catalog
// has to be in front before they are called.
class Desk {
 public:
  Desk() {
    if (!startXDisplay()) throw std::runtime_error("There is no X server.");
    platform::createFolder(pictures());
    for (const std::string& name : kPictures) {
      runTool({"convert", "-size", "64x48", "gradient:red-blue", pictures() + '/' + name});
    }
  }

  std::string pictures() const { return folder / "Pictures"; }

  /// The text that "Export Found Records" writes.
  std::string exportFound(const std::string& catalog) {
    // A new number for each export, as an older file of the same name would end the wait for it at
    // once.
    const std::string path = folder / ("export" + std::to_string(++exports_) + ".kre");
    chooseFile("ctrl+e", "Export Found Records", path);
    waitUntil("the export", [&] { return platform::exists(path); });
    // The file is read once the catalog's window is in front again, and not as soon as it exists.
    waitForWindow(catalog);
    return readTestFile(path);
  }

  /// The pictures that the window shows, in their order.
  Names found(const std::string& catalog) {
    const std::string text = exportFound(catalog);
    // Starts from the known names, drops those the text lacks and sorts the rest by where they
    // first occur. A text with city.jpg before alps.jpg and no beach.png gives those two in that
    // order.
    Names names = kPictures;
    std::erase_if(names, [&](const std::string& name) { return text.find(name) == std::string::npos; });
    std::ranges::sort(names, {}, [&](const std::string& name) { return text.find(name); });
    return names;
  }

  void waitUntilShown(const std::string& catalog, const Names& names) {
    waitForWindow(catalog);
    // Each attempt exports anew, so this goes on until the window has caught up.
    waitUntil(testing::PrintToString(names), [&] { return found(catalog) == names; });
  }

  /// Finds one picture, and types "sunset" into its information without saving it.
  void describeBeach(const std::string& catalog) {
    press("ctrl+f");
    type("beach");
    press("Return");
    waitUntilShown(catalog, {"beach.png"});
    for (const char* key : {"Down", "Home"}) press(key);
    waitUntilShown(catalog, {"beach.png"});  // Meanwhile the information follows the selection.
    // From the records past the thumbnail and the record's name to the field after them.
    for (const char* key : {"Tab", "Tab", "Tab"}) press(key);
    type("sunset");
  }

  const TempFolder folder;

 private:
  int exports_ = 0;
};

/// Also no empty catalog has come back with `last`.
void waitUntilAllAreClosed(const std::string& last) {
  // The program's title without a catalog's in front means that it still runs, but has closed
  // them.
  waitUntil("no window", [&] { return isInFront("Folionix") && !isInFront(last); });
  EXPECT_FALSE(isInFront("My Catalog"));
}

// Makes a catalog, fills it, searches, rates and reverses the order, then starts the program twice
// more to see what it has kept. It runs as a step in a process of its own, like the other
// scenarios.
const ProcessStep kFirstHour("firstHour", [](const StepArguments&) {
  Desk desk;
  RunningProgram first;
  waitForWindow("My Catalog");
  chooseFile("ctrl+n", "New Catalog", desk.folder / "Trip.kcf");
  waitForWindow("Trip");
  chooseFile("ctrl+shift+i", "Catalog Folder", desk.pictures());
  waitUntilCataloged(first, desk.folder / "Trip.kcf");
  desk.waitUntilShown("Trip", kPictures);

  press("ctrl+f");
  type("beach");
  press("Return");
  desk.waitUntilShown("Trip", {"beach.png"});
  const std::string unrated = desk.exportFound("Trip");
  press("Down");
  press("Home");
  press("ctrl+4");
  const std::string rated = desk.exportFound("Trip");
  EXPECT_TRUE(rated != unrated);
  press("ctrl+shift+f");
  press("alt+v");
  press("e");
  desk.waitUntilShown("Trip", kBackwards);
  ASSERT_EQ(first.quit(), 0);

  // Nobody names a catalog here. The program has to open the one that was in use, in the order
  // that was chosen.
  RunningProgram second;
  desk.waitUntilShown("Trip", kBackwards);
  press("ctrl+f");
  type("beach");
  press("Return");
  EXPECT_TRUE(desk.exportFound("Trip") == rated);
  // Whoever closes his catalog before the program goes on with it, and with neither the empty one nor another.
  chooseFile("ctrl+n", "New Catalog", desk.folder / "Other.kcf");
  waitForWindow("Other");
  press("ctrl+w");
  waitForWindow("Trip");
  press("ctrl+w");
  waitUntilAllAreClosed("Trip");
  EXPECT_EQ(second.quit(), 0);

  RunningProgram third;
  desk.waitUntilShown("Trip", kBackwards);
  EXPECT_EQ(third.quit(), 0);
});

TEST(Desktop, CatalogsSearchesRatesAndFindsItAllAgain) { EXPECT_TRUE(kFirstHour.run()); }

// A catalog on a disk that does not answer must not keep the program from starting. It has to open
// by itself once the disk is gone from the path.
const ProcessStep kSilentDisk("silentDisk", [](const StepArguments&) {
  const Desk desk;
  platform::createFolder(desk.folder / "share");
  {
    // This one has to end before the disk is mounted over the folder that holds its catalog.
    RunningProgram first;
    waitForWindow("My Catalog");
    chooseFile("ctrl+n", "New Catalog", desk.folder / "share/Trip.kcf");
    waitForWindow("Trip");
    EXPECT_EQ(first.quit(), EXIT_SUCCESS);
  }
  SilentDisk disk(desk.folder / "share");
  if (!disk.isMounted()) GTEST_SKIP() << "may not mount";
  const RunningProgram second;
  waitForWindow("Folionix");
  // Opening a dialog shows that the program still responds while the disk does not.
  openWindow("ctrl+alt+o", "Connect to Server");
  press("Escape");
  disk.remove();
  waitForWindow("Trip");
});

TEST(Desktop, StartsWithoutWaitingForASilentDiskAndOpensItsCatalogLater) { EXPECT_TRUE(kSilentDisk.run()); }

// A program that is started while another runs passes its file on and ends with 0. The one that
// runs shows the message or opens the catalog.
const ProcessStep kHandOver("handOver", [](const StepArguments&) {
  Desk desk;
  RunningProgram first({desk.pictures()});
  waitUntilCataloged(first, (ospGetAppDataDir() + "/My Catalog.kcf").toUtf8());
  desk.waitUntilShown("My Catalog", kPictures);

  // One path leads to nothing, and the other to a file that is no catalog.
  for (const std::string& bad : {desk.folder / "Missing.kcf", desk.folder.write("Foreign.kcf", "text")}) {
    EXPECT_EQ(RunningProgram({bad}).waitForEnd(), 0);
    endMessage(kMessageTitle);
    waitForWindow("My Catalog");
  }
  const std::string other = desk.folder / "Other.kcf";
  createTestCatalog(other)->closeCatalog();
  EXPECT_EQ(RunningProgram({other}).waitForEnd(), 0);
  waitForWindow("Other");
  press("ctrl+w");
  // A closed window does not yet prove that the file has been let go, hence the wait for the file
  // itself.
  waitUntil("the catalog's release", [&] { return !platform::isFileHeld(other); });
  EXPECT_EQ(first.quit(), 0);
});

TEST(Desktop, ALaterStartHandsOverItsFileAndBadOnesDoNoHarm) { EXPECT_TRUE(kHandOver.run()); }

const ProcessStep kNoDisplay("noDisplay", [](const StepArguments&) {
  const std::string program = platform::parentPath(platform::executablePath()) + "/Folionix";
  // These may be inherited from the test's own surroundings, and one left set could lead to a
  // display.
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"}) unsetenv(name);
  // Both options have to answer without a display.
  for (const char* option : {"--version", "--help"}) {
    Program informing({program, option});
    EXPECT_THAT(informing.lines(), testing::Contains(testing::HasSubstr("Folionix ")));
    EXPECT_EQ(informing.waitForEnd(), EXIT_SUCCESS);
  }
  // An empty name, a display number without a server, and a platform that Qt does not have. The
  // variables stay set, so the last round still has DISPLAY at ":65000".
  for (const auto& [name, value] : {std::pair("DISPLAY", ""), {"DISPLAY", ":65000"}, {"QT_QPA_PLATFORM", "none"}}) {
    setenv(name, value, 1);
    Program lost({program});
    EXPECT_THAT(lost.lines(), testing::Contains(testing::HasSubstr("reaches no display")));
    EXPECT_EQ(lost.waitForEnd(), EXIT_FAILURE);
  }
});

TEST(Desktop, WithoutADisplayItInformsOrEnds) { EXPECT_TRUE(kNoDisplay.run()); }

const ProcessStep kWayland("wayland", [](const StepArguments&) {
  const TempFolder folder;
  for (const char* name : {"DISPLAY", "QT_QPA_PLATFORM"}) unsetenv(name);
  // The compositor makes its socket in this folder under the name "test", and the program looks
  // for it there by the same two variables.
  setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1);
  setenv("WAYLAND_DISPLAY", "test", 1);
  const Program compositor({"/usr/bin/weston", "--backend=headless-backend.so", "--socket=test"});
  waitUntil("the compositor", [&] { return platform::exists(folder / "test"); });
  RunningProgram program;
  // A thread that is named so serves as the sign that the program has started.
  waitUntil("the start", [&] { return program.hasThread("Network idle"); });
  program.signal(SIGTERM);
  EXPECT_EQ(program.waitForEnd(), 0);
});

TEST(Desktop, RunsOnWaylandAlone) { EXPECT_TRUE(kWayland.run()); }

// Ends the program twice with text that nobody has saved, first by a signal and then by taking its
// display away. The next start must find the text each time.
const ProcessStep kAskedToEnd("askedToEnd", [](const StepArguments&) {
  Desk desk;
  const std::string catalog = "My Catalog";
  {
    RunningProgram program({desk.pictures()});
    waitUntilCataloged(program, (ospGetAppDataDir() + "/My Catalog.kcf").toUtf8());
    desk.waitUntilShown(catalog, kPictures);
    desk.describeBeach(catalog);
    goToLastCategory();
    openWindow("alt+g i", "Information on Category");
    for (const char* key : {"shift+Tab", "shift+Tab"}) press(key);
    type("soon");  // No date.
    // With unsaved text, a wrong date and an open file dialog, the signal still has to end the
    // program with 0.
    openWindow("ctrl+n", "New Catalog");
    program.signal(SIGTERM);  // Nobody answers what it might ask.
    EXPECT_EQ(program.waitForEnd(), 0);
  }
  {
    RunningProgram again;
    waitForWindow(catalog);
    EXPECT_THAT(desk.exportFound(catalog), testing::HasSubstr("sunset"));
    desk.describeBeach(catalog);
    type(" at sea");
    openWindow("ctrl+w", kMessageTitle);         // It asks whether to save that.
    xdotool({"getactivewindow", "windowkill"});  // To the program, this is the end of the X server.
    EXPECT_NE(again.waitForEnd(), 0);
  }
  RunningProgram last;
  waitForWindow(catalog);
  EXPECT_THAT(desk.exportFound(catalog), testing::HasSubstr("sunset at sea"));
  last.signal(SIGTERM);
  EXPECT_EQ(last.waitForEnd(), 0);
});

TEST(Desktop, AskedToEndOrWithoutItsDisplayItSavesWhatIsBeingTyped) { EXPECT_TRUE(kAskedToEnd.run()); }

// Text is typed for one picture and then, while the program asks about it, for the next. Both have
// to be saved when the signal comes.
const ProcessStep kEndedFromAfar("endedFromAfar", [](const StepArguments&) {
  Desk desk;
  const std::string catalog = "My Catalog";
  {
    RunningProgram program({desk.pictures()});
    waitUntilCataloged(program, (ospGetAppDataDir() + "/My Catalog.kcf").toUtf8());
    desk.waitUntilShown(catalog, kPictures);
    press("ctrl+f");
    for (const char* key : {"Down", "Home"}) press(key);
    desk.waitUntilShown(catalog, kPictures);
    for (const char* key : {"Tab", "Tab", "Tab"}) press(key);
    type("sunset");
    openWindow("ctrl+Next", kMessageTitle);  // It asks whether to save that.
    // Typed while the question is in front, this belongs to beach.png, to which ctrl+Next has
    // moved.
    type("dinner");
    xdotool({"search", "--maxdepth", "0", "", "windowfocus"});  // The user has gone on to something else.
    program.signal(SIGTERM);
    EXPECT_EQ(program.waitForEnd(), 0);
  }
  RunningProgram again;
  const std::string saved = desk.exportFound(catalog);
  // The pattern cannot cross a line end, so the word has to stand in that picture's own line.
  EXPECT_THAT(saved, testing::ContainsRegex("alps[^\r\n]*sunset"));
  EXPECT_THAT(saved, testing::ContainsRegex("beach[^\r\n]*dinner"));
  EXPECT_EQ(again.quit(), 0);
});

TEST(Desktop, AskedToEndItSavesWhatWasTypedBehindAQuestion) { EXPECT_TRUE(kEndedFromAfar.run()); }

const ProcessStep kKeyboardAlone("keyboardAlone", [](const StepArguments&) {
  Desk desk;
  RunningProgram program;
  const std::string catalog = "My Catalog";
  waitForWindow(catalog);
  chooseFile("ctrl+shift+i", "Catalog Folder", desk.pictures());
  waitUntilCataloged(program, (ospGetAppDataDir() + "/My Catalog.kcf").toUtf8());
  desk.waitUntilShown(catalog, kPictures);

  desk.describeBeach(catalog);
  press("ctrl+s");
  EXPECT_THAT(desk.exportFound(catalog), testing::HasSubstr("sunset"));
  goToLastCategory();
  press("alt+g");
  press("f");
  desk.waitUntilShown(catalog, kPictures);

  goToLastCategory();
  press("Delete");
  endMessage(kMessageTitle, "alt+d");
  waitForWindow(catalog);
  openWindow("alt+g t", "Show Categories");
  // The category has been deleted, so asking for it by name has to end in a message.
  enterText("Show Categories", "Pictures");
  endMessage(kMessageTitle);
  EXPECT_EQ(program.quit(), 0);
});

TEST(Desktop, TheKeyboardAloneCatalogsEditsFindsAndDeletes) { EXPECT_TRUE(kKeyboardAlone.run()); }

/// A screen reader for the programs that start after it.
class ScreenReader {
 public:
  // Starts a message bus of its own, then the reader on it, and returns once the reader has
  // written something. Programs that start later inherit the variables set here, so this has to
  // exist before the program that is to be heard.
  explicit ScreenReader(std::string log)
      : log_(std::move(log)),
        bus_(endingWithTest({"/usr/bin/dbus-daemon", "--session", "--nofork", "--print-address"})) {
    setenv("DBUS_SESSION_BUS_ADDRESS", bus_.nextLine().value_or("").c_str(), 1);
    setenv("QT_LINUX_ACCESSIBILITY_ALWAYS_ON", "1", 1);
    // Made here and not in the initializer list, because the bus address must be in the
    // environment first.
    reader_.emplace(endingWithTest({"/usr/bin/python3", SCREEN_READER, log_}));
    waitUntil("the screen reader", [&] { return !platform::readFile(log_).value_or("").empty(); });
  }

  /// Presses the keys, and waits for lines that begin so.
  void hear(const std::string& keys, const Names& lines) const {
    // Measured before the keys, so that lines from earlier steps do not count.
    const size_t before = readTestFile(log_).size();
    press(keys);
    for (const std::string& line : lines) {
      // The search begins one character early, at the line end that closes the old text, or the
      // first new line would be missed. The constructor has waited for some text, so `before` is
      // at least 1.
      waitUntil(line, [&] { return readTestFile(log_).find('\n' + line, before - 1) != std::string::npos; });
    }
  }

 private:
  /// Also with one that fails, which runs no destructors.
  static Names endingWithTest(Names program) {
    // The kernel sends the child SIGTERM when its parent dies.
    const Names words{"/usr/bin/setpriv", "--pdeathsig", "TERM"};
    program.insert(program.begin(), words.begin(), words.end());
    return program;
  }

  const std::string log_;
  Program bus_;
  std::optional<Program> reader_;
};

// Walks through the window and compares what is spoken. Lines with "> " are for what has the
// keyboard, the others for what surrounds it. A line need only begin with the given text.
const ProcessStep kSpoken("spoken", [](const StepArguments&) {
  Desk desk;
  const ScreenReader reader(desk.folder / "heard");
  RunningProgram program({desk.pictures()});
  const std::string catalog = "My Catalog";
  waitUntilCataloged(program, (ospGetAppDataDir() + "/My Catalog.kcf").toUtf8());
  desk.waitUntilShown(catalog, kPictures);
  xdotool({"getactivewindow", "windowsize", "700", "350"});  // Not all records are in sight.

  reader.hear("ctrl+f", {"> text, Search"});
  reader.hear("Down", {"> list item, "});
  reader.hear("End", {"> list item, city.jpg, selected"});
  reader.hear("Home", {"> list item, alps.jpg, selected"});
  reader.hear("End", {"> list item, city.jpg, selected"});
  reader.hear("F6", {"> text, Search"});
  reader.hear("F6", {"> check box, Live filter"});
  // Going through the fields must not lose the selection, so city.jpg is named again and not the
  // first record.
  reader.hear("Tab", {"> list item, city.jpg, selected"});
  reader.hear("Tab", {"> image, Thumbnail"});
  reader.hear("Tab", {"> text, Record Name"});
  reader.hear("ctrl+f", {"> text, Search"});
  reader.hear("Down", {"> list item, city.jpg, selected"});
  press("ctrl+a");
  desk.waitUntilShown(catalog, kPictures);  // Meanwhile the information follows the selection.
  press("Tab");
  reader.hear("Tab", {"> text, Record Name, (different values)"});
  press("ctrl+f");
  for (const char* key : {"Down", "Home", "End"}) press(key);
  // The question has to be read out, and the keyboard has to be on Cancel.
  reader.hear("Delete",
              {"dialog, Folionix, Do you want to delete", "label, Do you want to delete", "> button, Cancel"});
  // After the question the window is described again, and the keyboard is back on the record it
  // came from.
  reader.hear("Escape", {"button, Catalog Folder", "tree, Categories", "list, Records", "label, 3 records",
                         "> list item, city.jpg"});
  reader.hear("shift+Tab", {"> table cell, My Catalog, Level 1, open"});
  reader.hear("Home", {"> table cell, My Catalog, Level 1, open, selected"});
  reader.hear("Left", {"> table cell, My Catalog, Level 1, closed"});
  reader.hear("ctrl+k", {"> text, Category Name"});
  press("Escape");
  reader.hear("ctrl+g", {"panel, Search", "radio button, Everything in the catalog, Search, on"});
  reader.hear("ctrl+f", {"> text, Search"});
  for (const char* key : {"Down", "Home"}) press(key);
  openWindow("F3", "Information on");
  reader.hear("ctrl+f", {"> text, Search"});
  waitForWindow(catalog);
  EXPECT_EQ(program.quit(), 0);
});

TEST(Desktop, ScreenReadersHearWhereTheKeyboardIsAndWhatIsAsked) { EXPECT_TRUE(kSpoken.run()); }

const ProcessStep kConversion("conversion", [](const StepArguments&) {
  Desk desk;
  const std::string originals = desk.folder / "Originals";
  const std::string copies = desk.folder / "Copies";
  for (const std::string& each : {originals, copies}) platform::createFolder(each);
  // The nine duplicates join the first picture, which makes 0.png to 9.png.
  runTool({"convert", "-size", "1600x1200", "gradient:red-blue", "-duplicate", "9", originals + "/%d.png"});
  RunningProgram program;
  const std::string catalog = "My Catalog";
  waitForWindow(catalog);
  chooseFile("ctrl+shift+i", "Catalog Folder", originals);
  program.waitUntilCataloged("9.png", (ospGetAppDataDir() + "/My Catalog.kcf").toUtf8());
  waitForWindow(catalog);
  press("ctrl+f");
  press("Down");
  press("ctrl+a");
  press("alt+r");
  // Up goes round to the end of the menu, so this chooses the third entry from the bottom.
  for (const char* key : {"Up", "Up", "Up", "Return"}) press(key);
  enterText("Choose the folder", copies, "Return alt+f");
  waitForWindow("Choose a Converter");
  for (const char* key : {"End", "Home", "Return"}) press(key);
  waitForWindow("Convert Pictures");
  // Each length is followed by its unit, of which pixels are the first.
  for (const char* field : {"alt+w", "alt+h"}) {
    // Goes to the number, on to its unit, takes the first unit, and comes back to replace the
    // number.
    for (const char* key : {field, "Tab", "Home", field, "ctrl+a"}) press(key);
    type("1000");
  }
  press("Return");
  waitUntil("the last picture", [&] { return platform::exists(copies + "/9.jpg"); });
  waitForWindow(catalog);
  EXPECT_EQ(program.quit(), 0);
  // 1600 by 1200 has to fit into 1000 by 1000 and keep its shape: 1200 * 1000 / 1600 = 750. The
  // shell counts the copies of that size and fails unless there are ten.
  runTool({"sh", "-c", "test $(identify \"$0\"/* | grep -c 'JPEG 1000x750 ') = 10", copies});
});

TEST(Desktop, ConvertsTenPicturesWithOneAnswer) { EXPECT_TRUE(kConversion.run()); }

std::string programNamed(const std::string& name) {
  return platform::parentPath(platform::executablePath()) + '/' + name;
}
std::string serverProgram() { return programNamed("FolionixServer"); }

// Returns once the server has said that it listens, so a client may connect right afterwards. From
// "host:4000" it takes the port "4000".
void startServer(const std::string& folder, const std::string& address, std::optional<Program>& server) {
  const std::string port = address.substr(address.find(':') + 1);
  server.emplace(Names{serverProgram(), "--folder", folder, "--port", port});
  EXPECT_EQ(server->nextLine(), "Listening on port " + port);
}

/// Starts a server with the administrator's password "secret", and answers its address.
std::string serve(const std::string& folder, std::optional<Program>& server) {
  // The password is set by a run of its own, which has ended before the server starts on the same
  // folder.
  EXPECT_EQ(Program({serverProgram(), "--folder", folder, "--set-password"}, "secret\n").waitForEnd(), 0);
  const std::string address = configureFreePort().toUtf8();
  startServer(folder, address, server);
  return address;
}

/// Logs on as the administrator, and has the server make the catalog.
void openNewServedCatalog(const std::string& address, const std::string& catalog) {
  // The last wait is for "Trip", so `catalog` has to be a path whose file has that name.
  openWindow("ctrl+alt+o", "Connect to Server");
  for (const auto& [key, text] : {std::pair("alt+s", address.c_str()), {"alt+u", "pictara"}, {"alt+p", "secret"}}) {
    press(key);
    type(text);
  }
  press("alt+m");
  press("Return");
  waitForWindow("Open from Server");
  press("alt+n");
  enterText("New Catalog", catalog);
  waitForWindow("Open from Server");
  press("Return");
  waitForWindow("Trip");
}

// A server with its own folder that can be killed and started again on the same address, where a
// client looks for it.
struct TripServer {
  explicit TripServer(const Desk& desk) : folder(desk.folder / "server"), address(serve(folder, program)) {}

  /// Has the program that has just started make the catalog "Trip" there, and fill it.
  void makeTrip(Desk& desk, const RunningProgram& client) const {
    const std::string catalog = folder + "/catalogs/Trip.kcf";
    waitForWindow("My Catalog");
    openNewServedCatalog(address, catalog);
    chooseFile("ctrl+shift+i", "Catalog Folder", desk.pictures());
    waitUntilCataloged(client, catalog);
    desk.waitUntilShown("Trip", kPictures);
  }

  /// A server that is killed says as little as one behind a broken line.
  void vanish() {
    program->signal(SIGKILL);
    // Waits for the end, so that the port and the files are free for the next start.
    program->waitForEnd();
  }
  /// Has the program log on again, also if it has asked meanwhile whether to try that. Tells whether it has said
  /// anything.
  bool comeBack(const std::string& window) {
    startServer(folder, address, program);
    return waitUntilBack(window);
  }
  static bool waitUntilBack(const std::string& window) {
    // A message may still come after the window is back, so the window has to stay in front for
    // more than 2 seconds. If a message interrupts at 11 s and the window is in front again at 12
    // s, the wait ends shortly after 14 s.
    constexpr std::chrono::seconds kLastMessage{2};
    auto since = std::chrono::steady_clock::now();
    bool hasSpoken = false;
    waitUntil("the window " + window, [&] {
      const auto now = std::chrono::steady_clock::now();
      if (isInFront(window)) return now - since > kLastMessage;
      since = now;
      if (!isInFront(kMessageTitle)) return false;
      endMessage(kMessageTitle);
      hasSpoken = true;
      return false;
    });
    return hasSpoken;
  }

  // The order matters: the address comes from `serve`, which needs the folder and fills `program`,
  // so both have to be initialized before it.
  const std::string folder;
  std::optional<Program> program;
  const std::string address;
};

const ProcessStep kServed("served", [](const StepArguments&) {
  Desk desk;
  TripServer server(desk);
  RunningProgram first;
  server.makeTrip(desk, first);
  EXPECT_EQ(first.quit(), 0);

  const std::string album = desk.folder / "Album.kfe";
  RunningProgram second;
  desk.waitUntilShown("Trip", kPictures);
  chooseFile("ctrl+shift+s", "Save Collection", album);
  for (const char* title : {"Album", "Trip"}) {
    waitForWindow(title);
    press("ctrl+w");
  }
  waitUntilAllAreClosed("Trip");
  // The second program still runs without a catalog, and takes the collection over from this
  // start.
  EXPECT_EQ(RunningProgram({album}).waitForEnd(), 0);
  waitForWindow("Album");
  EXPECT_EQ(second.quit(), 0);

  RunningProgram third;
  desk.waitUntilShown("Album", kPictures);
  // The first asks the clients to finish, and the second ends the server.
  server.program->signal(SIGTERM);
  endMessage("Catalog Server");
  waitForWindow("Album");
  server.program->signal(SIGTERM);
  EXPECT_EQ(server.program->waitForEnd(), 0);
  waitForWindow("Album (connecting again)");
  server.comeBack("[Album]");
  EXPECT_EQ(third.quit(), 0);
});

TEST(Desktop, WorksWithAServersCatalogsAndOutlivesIt) { EXPECT_TRUE(kServed.run()); }

// Loses the connection at different moments: while text is typed, by a new password, while others
// change the same record, while a property is saved and during cataloging. The program has to go
// on after each of them.
const ProcessStep kCutOff("cutOff", [](const StepArguments&) {
  Desk desk;
  TripServer server(desk);
  const std::string waiting = "Trip (connecting again)";

  RunningProgram program;
  server.makeTrip(desk, program);
  desk.describeBeach("Trip");

  server.vanish();
  waitForWindow(waiting);
  type(" by the sea");
  server.comeBack("[Trip]");
  press("ctrl+s");
  EXPECT_THAT(desk.exportFound("Trip"), testing::HasSubstr("sunset by the sea"));
  EXPECT_EQ(desk.found("Trip"), Names{"beach.png"});

  // A new password ends the connections that were made with the old one, and nothing else.
  desk.describeBeach("Trip");
  type(" at dawn");
  EXPECT_EQ(Program({serverProgram(), "--folder", server.folder, "--set-password"}, "next\n").waitForEnd(), 0);
  endMessage(kMessageTitle);
  waitForWindow("Connect to Server");
  press("alt+p");
  enterText("Connect to Server", "next");
  waitForWindow("[Trip]");
  press("ctrl+s");
  EXPECT_THAT(desk.exportFound("Trip"), testing::HasSubstr("at dawn"));

  // What others have changed meanwhile is not replaced without a question.
  const std::string catalog = server.folder + "/catalogs/Trip.kcf";
  desk.describeBeach("Trip");
  openWindow("ctrl+alt+o", "Connect to Server");  // By then the program has taken in the text.
  press("Escape");
  waitForWindow("[Trip]");
  server.vanish();
  // Changes the catalog's file directly, while no server has it open.
  EXPECT_EQ(Program({programNamed("catalog-driver"), "enter", catalog, "beach.png", "Title", "dusk"}).waitForEnd(), 0);
  waitForWindow(waiting);
  server.comeBack("[Trip]");
  press("ctrl+s");
  endMessage(kMessageTitle, "alt+d");
  waitForWindow("[Trip]");
  // The answer gave up the program's own text, so the other's has to remain.
  EXPECT_THAT(desk.exportFound("Trip"), testing::HasSubstr("dusk"));

  // What fails with the connection is told once there is one again.
  openWindow("alt+c p", "Catalog Properties");
  server.vanish();
  type("Journey");
  press("Return");
  waitForWindow(waiting);
  // The failure has to be told, so coming back without a message would be wrong.
  EXPECT_TRUE(server.comeBack("[Trip]"));

  const std::string more = desk.folder / "More";
  platform::createFolder(more);
  // Numbers of two digits keep names and numbers in the same order, so more29.png is the last.
  for (int file = 10; file < 30; ++file) {
    writeTestFile(more + "/more" + std::to_string(file) + ".png", readTestFile(desk.pictures() + "/beach.png"));
  }
  chooseFile("ctrl+shift+i", "Catalog Folder", more);
  // On a quick machine the thread may be gone before it is seen, so the last record counts as
  // well.
  waitUntil("the cataloging", [&] { return program.hasThread("Cataloging") || holdsRecordOf("more29.png", catalog); });
  server.vanish();
  waitForWindow(waiting);
  server.comeBack("[Trip]");
  program.waitUntilCataloged("more29.png", catalog);
  EXPECT_EQ(program.quit(), 0);
});

TEST(Desktop, GoesOnWithEditsAndCatalogingAfterTheConnectionWasCut) { EXPECT_TRUE(kCutOff.run()); }

// Here the server is halted and not killed, so the line stays open but nothing answers on it.
const ProcessStep kStillLine("stillLine", [](const StepArguments&) {
  constexpr std::chrono::seconds kLongestFreeze{15};
  Desk desk;
  TripServer server(desk);
  RunningProgram program;
  server.makeTrip(desk, program);
  press("ctrl+f");
  for (const char* key : {"Down", "Home"}) press(key);
  desk.waitUntilShown("Trip", kPictures);
  for (const char* key : {"Tab", "Tab", "Tab"}) press(key);
  type("dawn");
  for (const char* key : {"ctrl+f", "Down", "Home"}) press(key);

  server.program->halt();
  const auto start = std::chrono::steady_clock::now();
  // While it is stopped, the keys below pile up, and it then meets them in one go with the silent
  // server.
  program.signal(SIGSTOP);  // Somebody is quicker than the program.
  press("Right Tab Tab Tab");
  type("sunset");
  program.signal(SIGCONT);
  waitForWindow("Trip (connecting again)");
  EXPECT_LT(std::chrono::steady_clock::now() - start, kLongestFreeze);
  server.program->signal(SIGCONT);
  endMessage(kMessageTitle);  // It asks whether to save the first text once it can.
  waitForWindow("[Trip]");
  press("ctrl+s");
  press("ctrl+f");
  type("sunset");
  press("Return");
  // The text has to have gone to beach.png, the record that Right led to.
  desk.waitUntilShown("Trip", {"beach.png"});

  // What is typed for the records that a search would have found goes to no others.
  press("ctrl+shift+f");
  desk.waitUntilShown("Trip", kPictures);
  press("ctrl+f");
  type("city");
  // The server halts before the search is sent, so its result cannot arrive before the text is
  // typed.
  server.program->halt();
  for (const char* key : {"Return", "Down", "Home", "Tab", "Tab", "Tab"}) press(key);
  type("dusk");
  press("ctrl+s");
  waitForWindow("Trip (connecting again)");
  server.program->signal(SIGCONT);
  server.waitUntilBack("[Trip]");
  press("ctrl+shift+f");
  desk.waitUntilShown("Trip", kPictures);
  const std::string all = desk.exportFound("Trip");
  // In the export the other two pictures come before city.jpg, and "dusk" must not stand with
  // them.
  EXPECT_EQ(all.substr(0, all.find("city.jpg")).find("dusk"), std::string::npos);
  EXPECT_THAT(all, testing::ContainsRegex("alps[^\r\n]*dawn"));
  EXPECT_EQ(program.quit(), 0);
});

TEST(Desktop, IsNotHeldUpForLongByALineThatStandsStill) { EXPECT_TRUE(kStillLine.run()); }

}  // namespace
