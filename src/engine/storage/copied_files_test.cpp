// What people do with the files of catalogs, in random order: sessions that end with a close, a crash or a power cut,
// and copies, renames and deletions in between, also of open ones. Each file then opens as it was, and never as a
// mixture of two. FOLIONIX_ROUNDS asks for a long run, and --gtest_random_seed varies it.
#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <set>

#include "engine/storage/container/logical_file.h"
#include "engine/storage/storage_test_support.h"

namespace storage::testing {
namespace {

/// The number of the commit that has written each page.
using State = std::vector<uint32_t>;

class Files {
 public:
  explicit Files(unsigned seed) : random_(seed) {}

  void doSomething() {
    const std::string path = anyPath(), other = anyPath();
    const unsigned choice = below(20);
    if (!deleted_.empty() && below(5) == 0) return change(*std::shared_ptr(deleted_.back()));
    if (!isThere(path)) return create(path);
    const std::shared_ptr<Catalog> catalog = catalogs_[path];
    if (choice < 9) return catalog->session ? change(*catalog) : open(path);
    if (choice < 11) return checkpoint(*catalog);
    if (choice < 13) return close(*catalog);
    if (choice < 14) return crash(*catalog);
    if (choice < 15) return cutPower([] {});
    if (path == other) return;
    if (choice < 17) return rename(path, other);
    if (choice < 19) return copy(path, other);
    remove(path);
  }

  void checkAll() {
    for (const char* const path : kPaths) {
      if (!isThere(path)) continue;
      close(*catalogs_[path]);
      open(path);
      close(*catalogs_[path]);
    }
  }

  std::string story;

 private:
  static constexpr const char* kPaths[] = {"a.kcf", "b.kcf", "c.kcf"};
  static constexpr unsigned kFewestPages = 3, kMostPages = 9;

  struct Catalog {
    std::string path;            ///< Empty once it was deleted or replaced.
    std::set<State> expected;    ///< Several after a power cut during a commit.
    std::optional<State> alone;  ///< What the file has without its journal. Nothing while that is half copied.
    uint64_t size = 0;           ///< Of that file. While a change has made it longer, it isn't whole alone.
    bool isAmongOthers = false;  ///< It has taken a name that may have the journal of another state of it.
    bool isOverwritten = false;  ///< While it was open.
    std::unique_ptr<Container> session;
  };

  unsigned below(size_t limit) { return static_cast<unsigned>(random_() % limit); }
  std::string anyPath() { return kPaths[below(std::size(kPaths))]; }
  bool isThere(const std::string& path) const { return catalogs_.contains(path); }
  void tell(const std::string& event) { story += event + "; "; }

  static State stateOf(Container& container) {
    State state(container.pagesOf(1));
    for (size_t page = 0; page < state.size(); ++page) {
      std::array<uint8_t, sizeof(uint32_t)> bytes;
      LogicalFile(container, 1).read(page * kPageSize, bytes);
      state[page] = load<uint32_t>(bytes.data());
    }
    return state;
  }

  State write(Container& container) {
    const Container::Change change(container);
    const unsigned before = container.pagesOf(1);
    const unsigned pages = before > 0 && below(3) ? before : kFewestPages + below(kMostPages - kFewestPages);
    container.resizeFile(1, static_cast<int32_t>(pages));
    ++lastNumber_;
    const unsigned certain = below(pages);
    for (unsigned page = 0; page < pages; ++page) {
      if (page < before && page != certain && below(3)) continue;
      std::array<uint8_t, sizeof(uint32_t)> bytes;
      store(bytes.data(), lastNumber_);
      LogicalFile(container, 1).write(page * kPageSize, bytes);
    }
    return stateOf(container);
  }

  /// Everything that was open has crashed when it returns, at a random call of the work if that makes enough of them.
  template <typename Work>
  void cutPower(Work work) {
    using Loss = MemoryFileSystem::Loss;
    auto survivor = std::make_unique<MemoryFileSystem>();
    const auto cut = [&] {
      disk_->cutPower(std::array{Loss::kAll, Loss::kNone, Loss::kSomeSectors}[below(3)], random_, *survivor);
    };
    int callsLeft = static_cast<int>(below(12));
    disk_->beforeCall = [&](bool changes) {
      if (changes && callsLeft-- == 0) cut();
    };
    work();
    disk_->beforeCall = [](bool) {};
    if (callsLeft >= 0) cut();
    tell("power cut");
    for (const auto& [path, catalog] : catalogs_) {
      catalog->session.reset();
      catalog->isOverwritten = false;
    }
    deleted_.clear();
    disk_ = std::move(survivor);
    for (const auto& [path, number] : disk_->listFolderOf("")) disk_->open(path, OpenMode::kExisting)->sync();
  }

  void create(const std::string& path) {
    tell("create " + path);
    const auto container = Container::create({.fileSystem = disk_.get()}, ContainerKind::kCatalog, path);
    container->createFile();
    const State state = write(*container);
    container->close();
    catalogs_[path] = std::make_shared<Catalog>(Catalog{path, {state}});
    setAlone(*catalogs_[path]);
  }

  /// What is expected of the file is in it.
  void setAlone(Catalog& catalog) {
    catalog.alone.reset();
    if (catalog.expected.size() == 1) catalog.alone = *catalog.expected.begin();
    if (!catalog.path.empty()) catalog.size = disk_->content(catalog.path).size();
  }

  void open(const std::string& path) {
    Catalog& catalog = *catalogs_[path];
    if (below(8) == 0) {
      tell("open " + path);
      catalog.alone.reset();
      cutPower([&] { Container::open({.fileSystem = disk_.get()}, ContainerKind::kCatalog, path); });
    }
    tell("open " + path);
    catalog.session = Container::open({.fileSystem = disk_.get()}, ContainerKind::kCatalog, path);
    EXPECT_FALSE(catalog.session->isDamaged());
    const State found = stateOf(*catalog.session);
    const auto follows = [&](const State& state) {
      const auto later = later_.find(state);
      return later != later_.end() && later->second.contains(found);
    };
    const bool isExpected =
        catalog.expected.contains(found) || (catalog.isAmongOthers && std::ranges::any_of(catalog.expected, follows));
    EXPECT_TRUE(isExpected) << path << " has " << ::testing::PrintToString(found) << ", not "
                            << ::testing::PrintToString(catalog.expected);
    // A journal of unknown origin is only read until the first change, so that it may stay behind.
    if (disk_->exists(JournaledFile::journalPath(path))) {
      catalog.expected.insert(found);
      return;
    }
    catalog.expected = {found};
    catalog.isAmongOthers = false;
    setAlone(catalog);
  }

  /// Runs a step of a session, which may only fail if somebody has taken its file away, or seems to: a journal of the
  /// same state may be that of another computer.
  template <typename Step>
  bool succeeds(Catalog& catalog, Step step) {
    const Fault fault = faultOf(step);
    if (fault == Fault::kAlreadyReported) return true;
    const bool mayBeTaken = catalog.path.empty() || catalog.isOverwritten || catalog.isAmongOthers;
    EXPECT_TRUE(mayBeTaken) << catalog.path << " fails with " << static_cast<int>(fault);
    return false;
  }

  void change(Catalog& catalog) {
    tell("change " + catalog.path);
    const std::set<State> before = catalog.expected;
    const bool isTaken = catalog.path.empty() || catalog.isOverwritten;
    State after;
    const auto commit = [&] {
      after = write(*catalog.session);
      catalog.session->commit();
    };
    const bool isCut = below(6) == 0;
    bool isSaved = false;
    const auto work = [&] { isSaved = succeeds(catalog, commit); };
    // The file takes in the journal that it was read through.
    if (catalog.expected.size() > 1) catalog.alone.reset();
    if (isCut) {
      cutPower(work);
    } else {
      work();
    }
    EXPECT_FALSE(isSaved && isTaken);
    if (!isSaved) return;
    if (catalog.alone) later_[*catalog.alone].insert(after);
    catalog.expected = {after};
    if (isCut) catalog.expected.insert(before.begin(), before.end());
  }

  void checkpoint(Catalog& catalog) {
    if (!catalog.session) return;
    tell("checkpoint " + catalog.path);
    const auto copy = [&] {
      catalog.session->commitStep([] {}, Container::Checkpoint::kNow);
      while (catalog.session->copyAhead(Container::Checkpoint::kNow)) {
      }
    };
    if (below(3) == 0) {
      catalog.alone.reset();
      return cutPower([&] { succeeds(catalog, copy); });
    }
    if (succeeds(catalog, copy) && !catalog.isOverwritten) {
      EXPECT_TRUE(catalog.session->isCompleteAlone());
      setAlone(catalog);
    }
  }

  void close(Catalog& catalog) {
    if (!catalog.session) return;
    tell("close " + catalog.path);
    const auto close = [&] { catalog.session->close(); };
    if (below(6) == 0) {
      catalog.alone.reset();
      return cutPower([&] { succeeds(catalog, close); });
    }
    if (succeeds(catalog, close) && !catalog.isOverwritten) setAlone(catalog);
    catalog.session.reset();
    catalog.isOverwritten = false;
  }

  void crash(Catalog& catalog) {
    tell("crash " + catalog.path);
    catalog.session.reset();
    catalog.isOverwritten = false;
  }

  void rename(const std::string& from, const std::string& to) {
    tell("rename " + from + " to " + to);
    disk_->rename(from, to);
    forget(to);
    const auto catalog = catalogs_[to] = catalogs_.extract(from).mapped();
    catalog->path = to;
    catalog->isAmongOthers = true;
  }

  /// As some programs do, into the file that is there, or as a new one that takes its place.
  void copy(const std::string& from, const std::string& to) {
    const std::optional<State> copied = catalogs_[from]->alone;
    const MemoryFileSystem::Content content = disk_->content(from);
    if (!copied || content.size() != catalogs_[from]->size) return;
    if (isThere(to) && catalogs_[to]->isOverwritten) return;  // it might get back what it had
    const bool isNew = !isThere(to) || below(2);
    tell("copy " + from + (isNew ? " as " : " into ") + to);
    if (isNew) {
      if (isThere(to)) disk_->remove(to);
      forget(to);
      catalogs_[to] = std::make_shared<Catalog>(Catalog{.path = to});
    }
    Catalog& catalog = *catalogs_[to];
    const bool hadThat = disk_->content(to) == content;
    disk_->content(to) = content;
    disk_->open(to, OpenMode::kExisting)->sync();
    if (catalog.session && hadThat) return;
    catalog.isOverwritten = catalog.session != nullptr;
    catalog.expected = {*copied};
    setAlone(catalog);
    catalog.isAmongOthers = true;
  }

  void remove(const std::string& path) {
    tell("remove " + path);
    disk_->remove(path);
    forget(path);
  }

  /// Whoever has the file open goes on until the next power cut.
  void forget(const std::string& path) {
    const auto gone = catalogs_.extract(path);
    if (!gone) return;
    gone.mapped()->path.clear();
    if (gone.mapped()->session) deleted_.push_back(gone.mapped());
  }

  std::mt19937 random_;
  uint32_t lastNumber_ = 0;
  std::unique_ptr<MemoryFileSystem> disk_ = std::make_unique<MemoryFileSystem>();
  std::map<std::string, std::shared_ptr<Catalog>> catalogs_;
  std::vector<std::shared_ptr<Catalog>> deleted_;
  /// What was committed on top of a state that files had without a journal.
  std::map<State, std::set<State>> later_;
};

TEST(CopiedFiles, OpenAsTheyWereWhateverHappensToTheFilesAroundThem) {
  constexpr unsigned kRounds = 50;
  const char* const longRun = std::getenv("FOLIONIX_ROUNDS");
  const unsigned first = std::max(GTEST_FLAG_GET(random_seed), 1);  // The same ones each time, unless others are given.
  const unsigned rounds = longRun ? std::atoi(longRun) : kRounds;
  for (unsigned seed = first; seed < first + rounds && !HasFailure(); ++seed) {
    Files files(seed);
    for (int step = 0; step < 60 && !HasFailure(); ++step) files.doSomething();
    if (!HasFailure()) files.checkAll();
    EXPECT_FALSE(HasFailure()) << "seed " << seed << ": " << files.story;
  }
}

}  // namespace
}  // namespace storage::testing
