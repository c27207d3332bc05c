// A server and its clients, each a program of its own: people see what the catalog's file holds, and lose nothing.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <filesystem>
#include <map>
#include <set>

#include "tests/served/server_fixture.h"

namespace {

using testing::ElementsAre;
using testing::StartsWith;
using testing::UnorderedElementsAre;

class ServedCatalogs : public ServerFixture {
 protected:
  // Programs started later inherit this variable, so the server and its clients agree on a time
  // zone whatever the machine's own is.
  ServedCatalogs() { setenv("TZ", "Asia/Tokyo", 1); }
  ~ServedCatalogs() override { unsetenv("TZ"); }
};

TEST_F(ServedCatalogs, AnswersLikeItsFile) {
  picture("files/harbour.jpg", 640, 480, "jpg");
  picture("files/trip/meadow.png", 30, 20, "png");
  picture("files/trip/summit.png", 300, 600, "png");
  runTool({"exiftool", "-q", "-overwrite_original", "-IPTC:ObjectName=Regatta", "-XMP-photoshop:City=Kiel",
           "-DateTimeOriginal=2024:03:31 01:30:00", folder_ / "files/harbour.jpg"});
  makeCatalog("Trip", "files");

  // Takes a served address or a file's path and asks both the same, so that the two results can be
  // compared as a whole, order of rows included.
  const auto answers = [&](const std::string& catalog) {
    std::vector<Words> answers;
    for (const Words& question : std::vector<Words>{{"list"},
                                                    {"list", "summit"},
                                                    {"sort", "Record Name"},
                                                    {"sort", "Horizontal Pixels"},
                                                    {"fields", "harbour.jpg"},
                                                    {"check"}}) {
      Words words = question;
      // The catalog goes right behind the command word: {"sort", "Record Name"} becomes {"sort",
      // catalog, "Record Name"}.
      words.insert(words.begin() + 1, catalog);
      answers.push_back(run(words));
    }
    // Both passes export to the same path, so the contents must be read before the next pass
    // overwrites them.
    run({"export", catalog, folder_ / "records.kre"});
    answers.push_back({folder_.read("records.kre")});
    return answers;
  };
  ASSERT_NO_FATAL_FAILURE(start());
  const auto overTheNetwork = answers(served("Trip"));
  stop();
  EXPECT_EQ(overTheNetwork, answers(file("Trip")));
  // Two empty answers would be equal too. The first question is the plain list, which must name
  // the three pictures.
  EXPECT_EQ(overTheNetwork[0].size(), 3u);
}

TEST_F(ServedCatalogs, KeepsWhatItsClientsEditImportAndCatalog) {
  picture("files/one.png", 10, 10, "png");
  picture("files/more/two.png", 10, 10, "png");
  makeCatalog("Trip", "files/more");
  run({"add", folder_ / "other.kcf", folder_ / "files/one.png"});
  run({"export", folder_ / "other.kcf", folder_ / "other.kre"});
  ASSERT_NO_FATAL_FAILURE(start());
  // Only two.png is in the catalog by now, so it alone gets the mark. The import and the third
  // picture have to come later for that.
  run({"rename", served("Trip"), "+"});
  run({"import", served("Trip"), folder_ / "other.kre"});
  picture("files/three.png", 10, 10, "png");
  EXPECT_THAT(run({"add", served("Trip"), folder_ / "files/three.png"}), ElementsAre("A\tthree.png"));
  const Words seen = run({"list", served("Trip")});
  stop();
  EXPECT_THAT(seen, UnorderedElementsAre(StartsWith("two.png+"), StartsWith("one.png"), StartsWith("three.png")));
  EXPECT_EQ(run({"list", file("Trip")}), seen);
  run({"check", file("Trip")});
}

TEST_F(ServedCatalogs, UpdatesOfAChangedFileLeaveWhatAClientHasEntered) {
  picture("files/one.jpg", 10, 10, "jpg");
  // Writes title and caption into the file itself. Without -overwrite_original, exiftool would
  // leave a backup copy in the folder that is cataloged.
  const auto describe = [&](const std::string& title, const std::string& caption) {
    runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Title=" + title, "-XMP-dc:Description=" + caption,
             folder_ / "files/one.jpg"});
  };
  describe("Port", "Boats");
  makeCatalog("Trip", "files");
  ASSERT_NO_FATAL_FAILURE(start());
  run({"enter", served("Trip"), "one.jpg", "Caption", "Our boat"});
  // Title and caption both change in the file, but only the caption was entered by a client, so
  // the title alone may follow.
  describe("Harbour", "Many boats");
  EXPECT_THAT(run({"add", served("Trip"), folder_ / "files/one.jpg"}), ElementsAre("U\tone.jpg"));
  EXPECT_THAT(run({"fields", served("Trip"), "one.jpg"}),
              testing::IsSupersetOf({"Title\tHarbour", "Caption\tOur boat"}));
  stop();
}

TEST_F(ServedCatalogs, PhotosOfTwoComputersUnderOnePathHaveRecordsOfTheirOwn) {
  picture("first/one.png", 10, 10, "png");
  makeCatalog("Team", "first");
  picture("laptop/1.jpg", 10, 10, "jpg");
  picture("desktop/1.jpg", 20, 10, "jpg");
  runTool({"touch", "-d", "2020-01-02 10:00", folder_ / "laptop/1.jpg"});
  runTool({"touch", "-d", "2020-01-03 10:00", folder_ / "desktop/1.jpg"});
  // A bind mount needs a folder that exists. The empty file only brings "home" into being and is
  // hidden once another folder is mounted there.
  folder_.write("home/1.jpg", "");
  // Plays a computer: in a mount namespace of its own, the command finds that computer's
  // machine-id and its folder under the shared path "home". The mounts end with the command. A
  // failed command gives nullopt, which differs from one that printed nothing.
  const auto on = [&](const std::string& computer, const Words& words) {
    const std::string id = folder_.write("id of " + computer, computer);
    Words command{"/usr/bin/unshare",
                  "-rm",
                  "sh",
                  "-c",
                  "mount --bind \"$1\" /etc/machine-id && mount --bind \"$2\" \"$3\" && shift 3 && exec \"$@\"",
                  "sh",
                  id,
                  folder_ / computer,
                  folder_ / "home"};
    command.insert(command.end(), words.begin(), words.end());
    Program program(command);
    const Words lines = program.lines();
    return program.waitForEnd() == 0 ? std::optional(lines) : std::nullopt;
  };
  // Tries the mounts with a command that does nothing, since some systems don't let ordinary users
  // make such namespaces.
  if (!on("laptop", {"true"})) GTEST_SKIP() << "may not mount";
  ASSERT_NO_FATAL_FAILURE(start());
  const Words adding{CATALOG_DRIVER, "add", served("Team"), folder_ / "home"};
  EXPECT_EQ(on("laptop", adding), Words{"A\t1.jpg"});
  EXPECT_EQ(on("desktop", adding), Words{"A\t1.jpg"});
  picture("laptop/1.jpg", 30, 10, "jpg");
  EXPECT_EQ(on("laptop", adding), Words{"U\t1.jpg"}) << "replaced on its own disk";
  EXPECT_EQ(on("desktop", adding), Words{"I\t1.jpg"});
  // The picture from "first" and one record for each of the two computers; the replaced file has
  // updated its record and added none.
  EXPECT_EQ(run({"list", served("Team")}).size(), 3u);
  stop();
}

TEST_F(ServedCatalogs, TwoClientsEditAtOnceAndAThirdHearsOfAll) {
  constexpr int kRecords = 300;
  copies("files", kRecords);
  makeCatalog("Many", "files");
  ASSERT_NO_FATAL_FAILURE(start());
  Program watching({CATALOG_DRIVER, "watch", served("Many")}, {}, Program::Input::kStaysOpen);
  // The editors may start only when the watcher listens, or it would miss changes and the loop
  // below would wait for lines that never come.
  ASSERT_EQ(watching.nextLine(), "ready");
  // A client that no longer reads delays nobody.
  Program stuck({CATALOG_DRIVER, "watch", served("Many")}, {}, Program::Input::kStaysOpen);
  ASSERT_EQ(stuck.nextLine(), "ready");
  stuck.halt();
  std::array editors{Program({CATALOG_DRIVER, "rename", served("Many"), "a"}),
                     Program({CATALOG_DRIVER, "rename", served("Many"), "b"})};
  std::map<std::string, int> heard;
  for (int change = 0; change < 2 * kRecords; ++change) {
    const std::string line = watching.nextLine().value_or("");
    ASSERT_THAT(line, StartsWith("U\t"));
    // Cuts off the marks, so "U<tab>17.pnga" and "U<tab>17.pngab" both count for record 17,
    // whichever editor came first.
    ++heard[line.substr(0, line.find(".png"))];
  }
  EXPECT_EQ(heard.size(), size_t{kRecords});
  EXPECT_THAT(heard, testing::Each(testing::Pair(testing::_, 2)));
  for (Program& editor : editors) {
    EXPECT_EQ(editor.lines().size(), size_t{kRecords});
    EXPECT_EQ(editor.waitForEnd(), 0);
  }
  watching.endInput();
  EXPECT_THAT(watching.lines(), ElementsAre());
  // A halted process can't notice that its input has ended, so it has to be woken before its
  // remaining output is read.
  stuck.signal(SIGCONT);
  stuck.endInput();
  stuck.lines();

  const Words seen = run({"list", served("Many")});
  run({"check", served("Many")});
  stop();
  EXPECT_EQ(run({"list", file("Many")}), seen);
}

TEST_F(ServedCatalogs, ClientsThatCatalogTheSameFolderAtOnceMakeOneRecordOfEachFile) {
  constexpr size_t kFiles = 60;
  copies("first", 1);
  copies("files", kFiles);
  copies("second", 1);
  makeCatalog("Shared", "first");
  makeCatalog("Copying", "first");
  folder_.write("central/note.txt", "");
  // Gives "Copying" a central folder and a second record, hence the 2 former records below against
  // the 1 of "Shared".
  run({"collect", file("Copying"), folder_ / "central", folder_ / "second"});
  ASSERT_NO_FATAL_FAILURE(start());
  for (const auto& [name, formerRecords] : {std::pair("Shared", 1), {"Copying", 2}}) {
    const Words adding{CATALOG_DRIVER, "add", served(name), folder_ / "files"};
    std::array clients{Program(adding), Program(adding), Program(adding)};
    size_t added = 0;
    for (Program& client : clients) {
      const Words lines = client.lines();
      // Which client adds which file is left to chance; only the sum is fixed. If each client
      // added its own records, it would be 180 instead of 60.
      added += std::ranges::count_if(lines, [](const std::string& line) { return line.starts_with("A\t"); });
      EXPECT_EQ(client.waitForEnd(), 0) << testing::PrintToString(lines);
    }
    EXPECT_EQ(added, kFiles);
    EXPECT_EQ(run({"list", served(name)}).size(), kFiles + formerRecords);
  }
  // The note, and the file that was there before.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_ / "central"), {}), kFiles + 2);
  stop();
}

TEST_F(ServedCatalogs, ClientsThatCatalogAMovedFolderAtOnceMakeNoSecondRecords) {
  constexpr size_t kFiles = 60;
  for (size_t number = 0; number < kFiles; ++number) {
    const std::string name = std::to_string(number);
    folder_.write("files/" + name + ".txt", "about " + name);
  }
  makeCatalog("Shared", "files");
  ASSERT_NO_FATAL_FAILURE(start());
  // The records still name the old folder, so the three clients must find them by something other
  // than the path.
  std::filesystem::rename(folder_ / "files", folder_ / "moved");
  const Words adding{CATALOG_DRIVER, "add", served("Shared"), folder_ / "moved"};
  std::array clients{Program(adding), Program(adding), Program(adding)};
  for (Program& client : clients) {
    const Words lines = client.lines();
    EXPECT_EQ(client.waitForEnd(), 0) << testing::PrintToString(lines);
  }
  EXPECT_EQ(run({"list", served("Shared")}).size(), kFiles);
  stop();
}

TEST_F(ServedCatalogs, AKilledServerHasSavedWhatItAnswered) {
  copies("files", 200);
  makeCatalog("Edited", "files");
  // The second round goes on with the file that the first killed server left behind.
  for (const std::string mark : {"a", "b"}) {
    ASSERT_NO_FATAL_FAILURE(start());
    Program editing({CATALOG_DRIVER, "rename", served("Edited"), mark});
    Words answered;
    // Stops after 70 of the 200 answers, so the kill falls into the middle of the work. A missing
    // line becomes an empty one, which the check below doesn't find.
    for (int left = 70; left > 0; --left) answered.push_back(editing.nextLine().value_or(""));
    server_->signal(SIGKILL);
    server_->waitForEnd();
    for (const std::string& line : editing.lines()) {
      if (line.starts_with("U\t")) answered.push_back(line);
    }
    ASSERT_NO_FATAL_FAILURE(start());
    std::set<std::string> kept;
    for (const std::string& line : run({"list", served("Edited")}))
      kept.insert("U\t" + line.substr(0, line.find('\t')));
    // Checks one direction only: the server may have saved a change whose answer no longer reached
    // the client.
    EXPECT_THAT(answered, testing::Each(testing::Truly([&](const auto& line) { return kept.contains(line); })));
    run({"check", served("Edited")});
    stop();
  }
}

}  // namespace
