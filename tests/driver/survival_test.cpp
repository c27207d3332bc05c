// The program is killed at random moments, and fed damaged files. FOLIONIX_ROUNDS asks for a long run, which
// --gtest_shuffle varies.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <optional>
#include <random>
#include <set>
#include <thread>

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Words = std::vector<std::string>;
using Names = std::multiset<std::string>;

/// A running catalog-driver. Its pipe is small, so it gets no further ahead than a few lines.
class Driver {
 public:
  explicit Driver(Words words) {
    constexpr int kSmallestPipe = 4096;
    words.insert(words.begin(), CATALOG_DRIVER);
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);

    int ends[2];
    // Neither end passes to the new process by itself; the copy that dup2 makes as its standard
    // output lacks the flag and stays open.
    if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
    fcntl(ends[0], F_SETPIPE_SZ, kSmallestPipe);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);
    const int error = posix_spawn(&process_, CATALOG_DRIVER, &actions, nullptr, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    // As long as this copy of the writing end is open, the reader never sees the end of the
    // output.
    close(ends[1]);
    output_ = fdopen(ends[0], "r");
    if (error != 0) throw std::runtime_error("cannot start catalog-driver");
  }
  Driver(const Driver&) = delete;
  Driver& operator=(const Driver&) = delete;
  // Leaving the scope is how the tests kill: the process gets no chance to clean up, and it is
  // gone before the next command opens the catalog. An ID of 0 means that it was waited for
  // already; kill() with 0 would hit the test's own process group.
  ~Driver() {
    if (process_ != 0) {
      kill(process_, SIGKILL);
      wait();
    }
    std::fclose(output_);
  }

  std::optional<std::string> nextLine() {
    std::string line;
    for (int next = std::getc(output_); next != '\n'; next = std::getc(output_)) {
      if (next == EOF) return std::nullopt;
      line += static_cast<char>(next);
    }
    return line;
  }

  // Sets the ID to 0, so that the destructor leaves it alone. A process with more to print than
  // the pipe holds blocks, so its output should be read first.
  int wait() {
    int status = 0;
    waitpid(std::exchange(process_, 0), &status, 0);
    return status;
  }

 private:
  pid_t process_ = 0;
  std::FILE* output_ = nullptr;
};

// Each test has a folder of its own and one catalog at a fixed path, and runs its commands in new
// processes. What a killed one leaves on the disk is thus all that the next one finds.
class Survival : public testing::Test {
 protected:
  static constexpr int kFiles = 100;

  static int rounds() { return longRun() ? std::atoi(longRun()) : 2; }
  static const char* longRun() { return std::getenv("FOLIONIX_ROUNDS"); }

  int below(size_t limit) { return static_cast<int>(random_() % limit); }

  static std::string picture(const std::string& format) {
    const auto bytes = makePicture(quadrantArguments(60, 40), format);
    return {bytes.begin(), bytes.end()};
  }

  Names writeFiles(const std::string& suffixOfRecords = "") {
    Names names;
    for (int index = 0; index < kFiles; ++index) {
      // With over 200 characters in a name, fewer than twenty lines fit into the pipe of 4096
      // bytes.
      const std::string name = std::to_string(index) + std::string(200, 'x') + ".png";
      folder_.write("files/" + std::to_string(index % 7) + '/' + name, png_);
      names.insert(name + suffixOfRecords);
    }
    return names;
  }

  /// Runs a command to its end, which must be no crash. Empty if it has failed.
  std::optional<Words> run(const std::string& command, Words arguments = {}) {
    arguments.insert(arguments.begin(), {command, catalog_});
    Driver driver(arguments);
    Words lines;
    while (const auto line = driver.nextLine()) lines.push_back(*line);
    const int status = driver.wait();
    // Exit codes 0 and 1 are in order, as a command may fail on bad data. A signal or a higher
    // code counts as a crash.
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) <= EXIT_FAILURE) << command << " has crashed";
    return status == 0 ? std::optional(lines) : std::nullopt;
  }

  Names recordNames() {
    Names names;
    // If the list fails, no names come back, and the comparison in the test fails. A multiset also
    // shows a record that is there twice.
    for (const std::string& line : run("list").value_or(Words())) names.insert(line.substr(0, line.find('\t')));
    return names;
  }

  /// Kills a command among its records, and checks what it leaves. Half the runs are slowed down by their reader, so
  /// that they span several commits.
  void killAmongRecords(const std::string& command, const std::string& argument) {
    const auto pause = below(2) == 0 ? 0ms : 25ms;
    std::vector<std::pair<Clock::time_point, std::string>> saved;
    Clock::time_point end;
    {
      Driver driver({command, catalog_, argument});
      // About one run in eight reads nothing, to be killed early. The others read at most 99
      // lines, one less than there are files; value() throws if the command has ended before.
      for (int left = below(8) == 0 ? 0 : below(kFiles); left > 0; --left) {
        const std::string line = driver.nextLine().value();
        saved.emplace_back(Clock::now(), line.substr(line.find('\t') + 1));
        std::this_thread::sleep_for(pause);
      }
      std::this_thread::sleep_for(1ms * below(saved.empty() ? 400 : 30));
      end = Clock::now();
    }
    if (saved.empty() && !fs::exists(catalog_)) return;
    ASSERT_TRUE(run("check"));
    if (!longRun()) return;  // How soon a commit comes depends on the machine.
    const Names kept = recordNames();
    // What was reported in the last second may not be committed yet. A name read 1.4 s before the
    // end must be there, one read 0.6 s before it may be missing.
    for (const auto& [time, name] : saved) ASSERT_TRUE(end - time <= 1s || kept.contains(name)) << name << " is lost";
  }

  void startFrom(const std::string& bytes) {
    // The whole folder goes, so that no journal or other file of an earlier round meets these
    // bytes.
    fs::remove_all(folder_ / "catalog");
    fs::create_directory(folder_ / "catalog");
    if (!bytes.empty()) writeTestFile(catalog_, bytes);
  }

  /// Overwrites a few bytes, of those that are in use rather than of the empty space.
  std::string damaged(std::string bytes) {
    for (int left = 1 + below(8); left > 0; --left) {
      // From a random place on, the next byte that isn't zero is hit; if only zeros follow, this
      // turn changes nothing.
      const size_t at = bytes.find_first_not_of('\0', below(bytes.size()));
      if (at != std::string::npos) bytes[at] = static_cast<char>(below(3) == 0 ? 0xFF : random_());
    }
    // One in ten is also cut short, but to 1 byte at least: startFrom() takes an empty string for
    // no catalog at all.
    if (below(10) == 0) bytes.resize(1 + below(bytes.size()));
    return bytes;
  }

  TempFolder folder_;
  const std::string catalog_ = folder_ / "catalog/c.kcf";
  const std::string files_ = folder_ / "files";
  const std::string png_ = picture("png");
  // The seed is fixed unless the tests are shuffled, so an ordinary run repeats its choices.
  std::mt19937 random_{GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 1u};
};

TEST_F(Survival, KilledCatalogingIsCompletedByTheNextRun) {
  const Names all = writeFiles();
  for (int round = 0; round < rounds(); ++round) {
    startFrom("");
    // An ASSERT in a helper leaves only the helper; this ends the test as well.
    ASSERT_NO_FATAL_FAILURE(killAmongRecords("add", files_));
    ASSERT_TRUE(run("add", {files_}));
    ASSERT_EQ(recordNames(), all);
  }
}

TEST_F(Survival, KilledEditingIsCompletedByTheNextRun) {
  const Names renamed = writeFiles("+");
  startFrom("");
  ASSERT_TRUE(run("add", {files_}));
  const std::string filled = readTestFile(catalog_);
  for (int round = 0; round < rounds(); ++round) {
    startFrom(filled);
    ASSERT_NO_FATAL_FAILURE(killAmongRecords("rename", "+"));
    // The second run must not append to names that the killed one has already changed: a name with
    // "++" isn't among those expected.
    ASSERT_TRUE(run("rename", {"+"}));
    ASSERT_EQ(recordNames(), renamed);
  }
}

/// Whenever it is killed, no file is lost, and every record names a whole one.
TEST_F(Survival, KilledMovesLoseNoFile) {
  // Even rounds move and odd ones collect, so each gets its full number of rounds.
  for (int round = 0; round < 2 * rounds(); ++round) {
    const bool collects = round % 2 != 0;
    fs::remove_all(files_);
    fs::remove_all(folder_ / "moved");
    fs::create_directory(folder_ / "moved");
    const Names all = writeFiles();
    startFrom("");
    if (!collects) {
      ASSERT_TRUE(run("add", {files_}));
    }
    {
      const Driver driver(collects ? Words{"collect", catalog_, folder_ / "moved", files_}
                                   : Words{"move", catalog_, folder_ / "moved"});
      // Until it is at work.
      for (int left = 3000; left > 0 && fs::is_empty(folder_ / "moved"); --left) std::this_thread::sleep_for(10ms);
      // The kill comes up to 1.5 s after something has appeared in the folder, or after some 30 s
      // without.
      std::this_thread::sleep_for(1ms * below(1500));
    }
    std::set<std::string> whole;
    for (const auto& folder : {files_, folder_ / "moved"}) {
      for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        // One whole copy in either folder is enough. A partial one beside it is allowed as long as
        // no record names it.
        if (entry.is_regular_file() && readTestFile(entry.path()) == png_) whole.insert(entry.path().filename());
      }
    }
    for (const std::string& name : all) ASSERT_TRUE(whole.contains(name)) << name << " is lost";
    const auto named = run("files");
    ASSERT_TRUE(named);
    for (const std::string& path : *named) ASSERT_EQ(readTestFile(path), png_) << path;
    if (!collects) {
      ASSERT_EQ(named->size(), all.size());
    }
  }
}

TEST_F(Survival, KilledCompactionLosesNothing) {
  const Names renamed = writeFiles("+");
  startFrom("");
  ASSERT_TRUE(run("add", {files_}) && run("rename", {"+"}));
  const std::string edited = readTestFile(catalog_);
  // Lets a compaction run for a part of the time that a whole one takes.
  const auto compact = [&](std::optional<Clock::duration> limit) {
    Driver driver({"compact", catalog_});
    EXPECT_TRUE(driver.nextLine());
    // The clock starts at the first line, so the start of the process doesn't count.
    const auto start = Clock::now();
    if (limit) std::this_thread::sleep_for(*limit);
    EXPECT_TRUE(limit || driver.wait() == 0);
    return Clock::now() - start;
  };
  const auto whole = compact(std::nullopt);
  for (int round = 0; round < rounds(); ++round) {
    startFrom(edited);
    // From 0 to 99 percent: a whole run of 800 ms and the number 25 give 200 ms. The driver is
    // killed as compact() returns.
    compact(whole * below(100) / 100);
    ASSERT_TRUE(run("check"));
    ASSERT_EQ(recordNames(), renamed);
    ASSERT_TRUE(run("compact"));
  }
}

TEST_F(Survival, AKilledBackupLeavesAWholeOne) {
  writeFiles();
  startFrom("");
  ASSERT_TRUE(run("add", {files_}));
  const std::string backup = folder_ / "catalog/backup.kcf";
  // There is a whole backup from the start, so each kill interrupts its replacement.
  writeTestFile(backup, readTestFile(catalog_));
  ASSERT_TRUE(run("rename", {"+"}));
  for (int round = 0; round < rounds(); ++round) {
    {
      Driver driver({"backup", catalog_, backup});
      ASSERT_TRUE(driver.nextLine());
      std::this_thread::sleep_for(1ms * below(30));
    }
    ASSERT_TRUE(run("check"));
    ASSERT_EQ(Driver({"check", backup}).wait(), 0);
  }
}

TEST_F(Survival, DamagedPicturesDoNotEndTheRun) {
  const Words formats{"jpg", "png", "tif", "gif", "bmp", "tga", "psd", "sgi"};
  for (const std::string& format : formats) {
    const std::string sound = picture(format);
    for (int index = 0; index < 5 * rounds(); ++index) {
      folder_.write("files/" + std::to_string(index) + '.' + format, damaged(sound));
    }
  }
  startFrom("");
  // Each picture must be reported, however damaged: 8 formats of 10 files are 80 lines in a short
  // run.
  EXPECT_THAT(run("add", {files_}), testing::Optional(testing::SizeIs(formats.size() * 5 * rounds())));
  EXPECT_TRUE(run("check"));
}

TEST_F(Survival, DamagedCatalogsCauseNoCrash) {
  writeFiles();
  startFrom("");
  ASSERT_TRUE(run("add", {files_}));
  const std::string sound = readTestFile(catalog_);
  for (int round = 0; round < rounds() && !HasFailure(); ++round) {
    startFrom(damaged(sound));
    // Commands may fail on a damaged catalog, so their results are dropped; run() itself notices a
    // crash.
    run("check");
    run("export", {folder_ / "records.kre"});
    run("add", {files_});
    run("sort", {"Record Name"});
    run("compact");
    // A repair may give up, but if it reports success, the catalog must pass the check.
    EXPECT_TRUE(!run("repair") || run("check"));
  }
}

}  // namespace
