// What people notice when the disk of their server fails for a moment.
#include <gmock/gmock.h>

#include <chrono>
#include <fstream>
#include <limits>
#include <thread>

#include "tests/served/served_collection.h"
#include "tests/support/started_model.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

/// The server has the library of tests/everyday/failing_disk.cpp.
class FailingServer : public ServedCollection, public StartedModel {
 protected:
  struct Plan {
    int32_t error = 0;
    int32_t writes = 0;
    int32_t first = 0;
    int32_t milliseconds = 0;
    int32_t calls = 0;
  };

  FailingServer() {
    setDisk({});
    copies("files", 60);
    makeCatalog("Trip", "files");
  }

  void setDisk(const Plan& plan) const {
    // In place, as the server has mapped it.
    std::fstream file(plan_, std::ios::binary | std::ios::in | std::ios::out);
    file.write(reinterpret_cast<const char*>(&plan), sizeof plan);
  }
  int32_t countReads() const {
    Plan plan;
    std::ifstream(plan_, std::ios::binary).read(reinterpret_cast<char*>(&plan), sizeof plan);
    return plan.calls;
  }

  void startOnThatDisk() {
    const char* const sanitizer = std::getenv("ASAN_OPTIONS");
    const std::string options = sanitizer ? sanitizer : "";
    setenv("ASAN_OPTIONS", (options + ":verify_asan_link_order=0").c_str(), 1);
    setenv("LD_PRELOAD", FAILING_DISK_LIBRARY, 1);
    setenv("FAILING_DISK", plan_.c_str(), 1);
    start();
    unsetenv("FAILING_DISK");
    unsetenv("LD_PRELOAD");
    sanitizer ? setenv("ASAN_OPTIONS", options.c_str(), 1) : unsetenv("ASAN_OPTIONS");
  }

  bool enters(const std::string& note) const {
    Program driver({CATALOG_DRIVER, "enter", served("Trip"), "5.png", "Notes", note});
    driver.lines();
    return driver.waitForEnd() == 0;
  }

  const std::string plan_ = folder_.write("disk", std::string(sizeof(Plan), '\0'));
};

TEST_F(FailingServer, OpensACatalogAnewWhoseChangeWasBrokenOff) {
  CRefPtr<CServer> client;
  CRefPtr<CMultiCatalogCollection> shown;
  const auto startWithClient = [&] {
    startOnThatDisk();
    shown = connect(address_, &client);
  };
  const auto stopAll = [&] {
    shown->reset();
    client->reset();
    stop();
  };
  ASSERT_NO_FATAL_FAILURE(startWithClient());
  setDisk({.error = EIO, .first = std::numeric_limits<int32_t>::max()});
  ASSERT_TRUE(enters("before"));
  const int32_t reads = countReads();
  setDisk({});
  stopAll();

  // A change waits some seconds for the disk, while the reading before it fails at once. A change that the disk refuses
  // later breaks nothing off.
  bool isBrokenOff = false;
  for (int32_t first = reads / 3; first <= reads && !isBrokenOff; ++first) {
    ASSERT_NO_FATAL_FAILURE(startWithClient());
    setDisk({.error = EIO, .first = first, .milliseconds = 20'000});
    const Clock::time_point begin = Clock::now();
    isBrokenOff = !enters("lost") && Clock::now() - begin > 3s;
    setDisk({});
    // Its windows connect again then, and keep what people have typed there. On a busy machine, mere reading may take
    // as long.
    const Clock::time_point limit = Clock::now() + 15s;
    while (isBrokenOff && !client->wasCutOff() && Clock::now() < limit) std::this_thread::sleep_for(100ms);
    isBrokenOff = isBrokenOff && client->wasCutOff();
    if (!isBrokenOff) stopAll();
  }
  ASSERT_TRUE(isBrokenOff) << reads;

  const Clock::time_point limit = Clock::now() + 60s;
  while (!enters("after") && Clock::now() < limit) std::this_thread::sleep_for(200ms);
  EXPECT_THAT(run({"fields", served("Trip"), "5.png"}), testing::Contains("Notes\tafter"));
  stopAll();
}

TEST_F(FailingServer, GoesOnWithABackupThatIsCopiedOverTheOpenCatalog) {
  const std::string backup = readTestFile(file("Trip"));
  run({"enter", file("Trip"), "5.png", "Notes", "newer"});
  ASSERT_NO_FATAL_FAILURE(start());
  ASSERT_TRUE(enters("newest"));
  writeTestFile(file("Trip"), backup);
  EXPECT_FALSE(enters("lost"));

  const Clock::time_point limit = Clock::now() + 60s;
  while (!enters("after") && Clock::now() < limit) std::this_thread::sleep_for(200ms);
  EXPECT_THAT(run({"fields", served("Trip"), "5.png"}), testing::Contains("Notes\tafter"));
  stop();
}

TEST_F(FailingServer, KeepsTheDamagedFileOfACatalogThatItRepairs) {
  // Its spelling is in the record only, as indexes fold it.
  const std::u16string_view note = u"UnMistakable";
  run({"enter", file("Trip"), "5.png", "Notes", "UnMistakable"});
  std::string content = readTestFile(file("Trip"));
  const std::string_view bytes(reinterpret_cast<const char*>(note.data()), note.size() * sizeof(char16_t));
  for (size_t at = content.find(bytes); at != std::string::npos; at = content.find(bytes, at + 1)) content[at] = '?';
  writeTestFile(file("Trip"), content);

  ASSERT_NO_FATAL_FAILURE(start());
  run({"repair", served("Trip")});
  EXPECT_EQ(run({"list", served("Trip")}).size(), 59u);
  stop();
  EXPECT_EQ(readTestFile(file("Trip (damaged)")).size(), content.size());
}

}  // namespace
