// A server and its clients, each a program of its own: people see what the catalog's file holds, and lose nothing.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>

#include "tests/support/loopback.h"
#include "tests/support/program.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using testing::Contains;
using testing::Each;
using testing::EndsWith;
using Words = Program::Words;

constexpr char kPassword[] = "secret";

class ServedCatalogs : public testing::Test {
 protected:
  ServedCatalogs() {
    setenv("TZ", "Asia/Tokyo", 1);
    setenv("CATALOG_USER", "pictara", 1);
    setenv("CATALOG_PASSWORD", kPassword, 1);
    Program setting({CATALOG_SERVER, "--folder", serverFolder_, "--set-password"}, std::string(kPassword) + '\n');
    EXPECT_EQ(setting.waitForEnd(), 0);
  }
  ~ServedCatalogs() override { unsetenv("TZ"); }

  void picture(const std::string& name, int width, int height, const std::string& format) {
    const auto bytes = makePicture(quadrantArguments(width, height), format);
    folder_.write("files/" + name, std::string(bytes.begin(), bytes.end()));
  }
  void copies(const std::string& folder, int count) {
    const auto bytes = makePicture(quadrantArguments(8, 6), "png");
    for (int index = 0; index < count; ++index) {
      folder_.write(folder + '/' + std::to_string(index) + ".png", std::string(bytes.begin(), bytes.end()));
    }
  }

  static Words run(Words words) {
    words.insert(words.begin(), CATALOG_DRIVER);
    Program driver(words);
    Words lines = driver.lines();
    EXPECT_EQ(driver.waitForEnd(), 0) << testing::PrintToString(words) << testing::PrintToString(lines);
    return lines;
  }

  std::string file(const std::string& name) const { return serverFolder_ + "/catalogs/" + name + ".kcf"; }
  std::string served(const std::string& name) const { return "//" + address_ + '/' + name; }

  /// Catalogs the files, and has the server list the catalog.
  void makeCatalog(const std::string& name, const std::string& folder) {
    run({"add", file(name), folder_ / folder});
    Program adding({CATALOG_SERVER, "--folder", serverFolder_, "--add", name + ".kcf"});
    EXPECT_EQ(adding.waitForEnd(), 0) << testing::PrintToString(adding.lines());
  }

  void start() {
    const std::string port = address_.substr(address_.find(':') + 1);
    server_.emplace(Words{CATALOG_SERVER, "--folder", serverFolder_, "--port", port});
    ASSERT_EQ(server_->nextLine(), "Listening on port " + port);
  }
  void stop() {
    server_->signal(SIGTERM);
    EXPECT_EQ(server_->waitForEnd(), 0);
  }

  const TempFolder folder_;
  const std::string serverFolder_ = folder_ / "server";
  const std::string address_ = configureFreePort().toUtf8();
  std::optional<Program> server_;
};

TEST_F(ServedCatalogs, AnswersLikeItsFile) {
  picture("harbour.jpg", 640, 480, "jpg");
  picture("trip/meadow.png", 30, 20, "png");
  picture("trip/summit.png", 300, 600, "png");
  runTool({"exiftool", "-q", "-overwrite_original", "-IPTC:ObjectName=Regatta", "-XMP-photoshop:City=Kiel",
           "-DateTimeOriginal=2024:03:31 01:30:00", folder_ / "files/harbour.jpg"});
  makeCatalog("Trip", "files");

  const auto answers = [&](const std::string& catalog) {
    std::vector<Words> answers;
    for (const Words& question : std::vector<Words>{{"list"},
                                                    {"list", "summit"},
                                                    {"sort", "Record Name"},
                                                    {"sort", "Horizontal Pixels"},
                                                    {"fields", "harbour.jpg"},
                                                    {"check"}}) {
      Words words = question;
      words.insert(words.begin() + 1, catalog);
      answers.push_back(run(words));
    }
    run({"export", catalog, folder_ / "records.kre"});
    answers.push_back({folder_.read("records.kre")});
    return answers;
  };
  ASSERT_NO_FATAL_FAILURE(start());
  const auto overTheNetwork = answers(served("Trip"));
  stop();
  EXPECT_EQ(overTheNetwork, answers(file("Trip")));
  EXPECT_EQ(overTheNetwork[0].size(), 3u);
}

TEST_F(ServedCatalogs, KeepsWhatItsClientsEditImportAndCatalog) {
  picture("one.png", 10, 10, "png");
  picture("more/two.png", 10, 10, "png");
  makeCatalog("Trip", "files/more");
  run({"add", folder_ / "other.kcf", folder_ / "files/one.png"});
  run({"export", folder_ / "other.kcf", folder_ / "other.kre"});
  ASSERT_NO_FATAL_FAILURE(start());
  run({"rename", served("Trip"), "+"});
  run({"import", served("Trip"), folder_ / "other.kre"});
  picture("three.png", 10, 10, "png");
  EXPECT_THAT(run({"add", served("Trip"), folder_ / "files/three.png"}), testing::ElementsAre("A\tthree.png"));
  const Words seen = run({"list", served("Trip")});
  stop();
  EXPECT_THAT(seen, testing::UnorderedElementsAre(testing::StartsWith("two.png+"), testing::StartsWith("one.png"),
                                                  testing::StartsWith("three.png")));
  EXPECT_EQ(run({"list", file("Trip")}), seen);
  run({"check", file("Trip")});
}

}  // namespace
