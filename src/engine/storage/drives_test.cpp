// Catalogs on network drives and in synced folders: locks, renaming, and what a computer remembers of a file follow
// other rules there than on a disk of its own.
#include <gtest/gtest.h>

#include <functional>
#include <set>

#include "engine/storage/container/logical_file.h"
#include "engine/storage/storage_test_support.h"

namespace storage::testing {
namespace {

constexpr char kPath[] = "catalog.kcf", kCopy[] = "copy.kcf", kWholeFile[] = "whole.kcf";
constexpr int kPages = 6;

// The defaults suit the test with two computers: a lock binds nobody, another file under the name
// goes unnoticed, and a rename over an open file works.
struct DriveRules {
  bool locksBind = false;         ///< As on SMB drives. Else they stay on each computer.
  bool keepsNumbers = false;      ///< As on NFS drives, where a computer sees that another file has the name.
  bool replacesOpenFiles = true;  ///< Else that fails, and deletes the open one.
};

/// One of the computers that use a drive. It reads a file from the disk when it opens one, and then from memory.
class Computer final : public FileSystem {
 public:
  explicit Computer(MemoryFileSystem& drive, DriveRules rules = {}) : drive_(drive), rules_(rules) {}

  // open() claims the file in open_ and fails if this computer already has it claimed, while
  // peek() neither claims it nor minds a claim.
  std::unique_ptr<File> open(const std::string& path, OpenMode mode) override { return openFile(path, mode, true); }
  std::unique_ptr<File> peek(const std::string& path) override { return openFile(path, OpenMode::kExisting, false); }
  std::unique_ptr<File> createTemporary(std::string& path) override { return drive_.createTemporary(path); }
  bool exists(const std::string& path) override { return drive_.exists(path); }
  bool canReplaceOpenFile(const std::string&) override { return rules_.replacesOpenFiles; }
  void remove(const std::string& path) override { drive_.remove(path); }
  // The target counts as open by the identity of the file that has the name now. If another file
  // took the name since, the one opened earlier doesn't hinder the rename.
  void rename(const std::string& from, const std::string& to) override {
    if (!rules_.replacesOpenFiles && exists(to) && open_.contains(drive_.peek(to)->identity())) {
      // After this failure nothing is left under `to`, while the source still has its own name.
      remove(to);
      throw StorageError(Fault::kWriteFailed, to);
    }
    drive_.rename(from, to);
  }
  std::vector<Entry> listFolderOf(const std::string& path) override { return drive_.listFolderOf(path); }

 private:
  using Content = MemoryFileSystem::Content;

  // Reads come from a memory that all handles of this computer to the same file share, and writes
  // go to the drive and to that memory. So what another computer writes stays unseen here until
  // the file is opened again.
  class RemoteFile final : public File {
   public:
    RemoteFile(Computer& computer, std::unique_ptr<File> file, std::string path, bool locks)
        : computer_(computer),
          file_(std::move(file)),
          path_(std::move(path)),
          number_(file_->identity()),
          locks_(locks) {
      std::shared_ptr<Content>& memory = computer.memory_[number_];
      if (!memory) memory = std::make_shared<Content>();
      // Filled in place rather than replaced, so that handles opened earlier, which point to the
      // same content, see the fresh state too.
      memory->resize(file_->size());
      file_->read(0, *memory);
      memory_ = memory;
      // Comes last because the destructor doesn't run if the constructor throws: a claim made
      // before a failed read would stay in open_ for good.
      if (locks_) computer_.open_.insert(number_);
    }
    ~RemoteFile() override {
      // Erased by iterator, which takes out one entry. Erasing by value would take out all equal
      // ones.
      if (locks_) computer_.open_.erase(computer_.open_.find(number_));
    }

    bool isWritable() const override { return true; }
    uint64_t size() override { return memory_->size(); }
    void read(uint64_t offset, MutableBytes bytes) override {
      requireUnlocked();
      // What lies beyond the end reads as zeros: of 8 bytes read at offset 6 from a file of 10, 4
      // are copied and 4 stay zero.
      std::ranges::fill(bytes, 0);
      if (offset < size()) std::memcpy(bytes.data(), &(*memory_)[offset], std::min(bytes.size(), size() - offset));
    }
    void write(uint64_t offset, Bytes bytes) override {
      requireUnlocked();
      // The drive comes first, so that the memory doesn't hold bytes that the drive refused.
      file_->write(offset, bytes);
      // A write can lengthen the content but not shorten it: 4 bytes at offset 10 turn a size of
      // 12 into 14, and leave a size of 20 as it is.
      memory_->resize(std::max<size_t>(size(), offset + bytes.size()));
      std::ranges::copy(bytes, memory_->begin() + static_cast<ptrdiff_t>(offset));
    }
    void resize(uint64_t newSize) override {
      file_->resize(newSize);
      memory_->resize(newSize);
    }
    void sync() override { file_->sync(); }
    // An empty path says that the file has lost its name. Without keepsNumbers, a different file
    // under the same name passes for this one, and the old path is returned.
    std::string path() override {
      if (!computer_.exists(path_)) return "";
      return computer_.rules_.keepsNumbers && computer_.drive_.peek(path_)->identity() != number_ ? "" : path_;
    }
    uint64_t freeSpace() override { return UINT64_MAX; }

   private:
    // Where locks bind, a handle from peek() can neither read nor write while another handle of
    // this computer has the file claimed. The one with the claim may go on.
    void requireUnlocked() const {
      if (computer_.rules_.locksBind && !locks_ && computer_.open_.contains(number_)) {
        throw StorageError(Fault::kReadOnly, path_);
      }
    }

    Computer& computer_;
    const std::unique_ptr<File> file_;
    const std::string path_;
    const uint64_t number_;
    const bool locks_;
    std::shared_ptr<Content> memory_;
  };

  std::unique_ptr<File> openFile(const std::string& path, OpenMode mode, bool locks) {
    // The drive has to open the file before the claim can be checked, as claims are kept by
    // identity and not by path. If the check throws, the handle is released again.
    auto file = drive_.open(path, mode);
    if (locks && open_.contains(file->identity())) throw StorageError(Fault::kFileInUse, path);
    return std::make_unique<RemoteFile>(*this, std::move(file), path, locks);
  }

  MemoryFileSystem& drive_;
  const DriveRules rules_;
  // Content by file identity. An entry outlives its handles and is read anew at the next opening.
  std::map<uint64_t, std::shared_ptr<Content>> memory_;
  // Identities of the files claimed through open(). Each computer has its own set, so one never
  // sees the claims of another.
  std::multiset<uint64_t> open_;
};

std::unique_ptr<Container> open(FileSystem& system, const std::string& path = kPath) {
  return Container::open({.fileSystem = &system}, ContainerKind::kCatalog, path);
}

// Marks a page by its first byte. The inner block ends the change before commit() is called.
void save(Container& container, int page, uint8_t value) {
  {
    const Container::Change change(container);
    LogicalFile(container, 1).write(uint64_t(page) * kPageSize, {&value, 1});
  }
  container.commit();
}

// Reads back the byte that save() writes. The tests expect 0 for a page that nobody has saved.
uint8_t valueIn(Container& container, int page) {
  uint8_t value = 0;
  LogicalFile(container, 1).read(uint64_t(page) * kPageSize, {&value, 1});
  return value;
}

void create(FileSystem& system, const std::string& path = kPath, int pages = kPages) {
  const auto container = Container::create({.fileSystem = &system}, ContainerKind::kCatalog, path);
  // The first logical file of a new container is taken to have the number 1, which save() and
  // valueIn() use as well.
  container->createFile();
  container->resizeFile(1, pages);
  container->close();
}

// These are the faults that count as an honest word about lost work. Any other one fails the test
// in endsWell().
bool isLoss(Fault fault) { return fault == Fault::kOverwritten || fault == Fault::kFileDeleted; }

/// What one computer has open, and what it was told.
struct Session {
  std::unique_ptr<Container> container;
  int number = 0;
};

/// Whether the work was done. Otherwise the user is warned, and the session is over.
bool endsWell(Session& session, const std::function<void()>& work, std::set<int>& warned) {
  const Fault fault = faultOf(work);
  // This value stands for work that went through without a failure.
  if (fault == Fault::kAlreadyReported) return true;
  EXPECT_TRUE(isLoss(fault)) << static_cast<int>(fault);
  // The warning covers the whole session, so all that it saved earlier counts as reported too.
  warned.insert(session.number);
  session.container->rollBack();
  // Closing may fail again for the same reason. The user has been warned already, so that result
  // is dropped.
  faultOf([&] { session.container->close(); });
  session.container.reset();
  return false;
}

// Whoever opens the catalog while another computer changes it may see old values, but what a computer was told is saved
// is there in the end, or it hears that it isn't.
TEST(Drives, TwoComputersLoseNothingWithoutAWord) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    MemoryFileSystem drive;
    drive.tracksSyncs = false;
    // Even seeds let the computers see that another file has taken the name, odd seeds don't.
    Computer first(drive, {.keepsNumbers = seed % 2 == 0});
    Computer second(drive, {.keepsNumbers = seed % 2 == 0});
    Computer* const computers[] = {&first, &second};
    create(first);

    Session sessions[2];
    std::set<int> warned;
    // What a page should hold in the end, and which session was last told so.
    struct Saved {
      uint8_t value = 0;
      int session = 0;
    };
    std::array<Saved, kPages> saved;
    int lastSession = 0;
    const auto trying = [&](Session& session, const auto& work) { return endsWell(session, work, warned); };
    // The step number is also the value that is saved. Starting at 1 and staying below 40, it fits
    // a byte, differs from an untouched page and tells the saves apart.
    for (int step = 1; step < 40; ++step) {
      const size_t who = random() % 2;
      Session& session = sessions[who];
      if (!session.container) {
        // Not wrapped in trying(): on a shared drive, opening the catalog has to work at any
        // moment, whatever the other computer is doing.
        session = {open(*computers[who]), ++lastSession};
      } else if (random() % 4 == 0) {
        // The container is reset here after success only, since endsWell() has already done so
        // after a failure.
        if (trying(session, [&] { session.container->close(); })) session.container.reset();
      } else if (random() % 4 == 0) {
        trying(session, [&] {
          session.container->commitStep([] {}, Container::Checkpoint::kNow);
          // Copies until copyAhead() says that nothing is left, so that later steps also meet a
          // catalog whose journal has been worked off.
          while (session.container->copyAhead(Container::Checkpoint::kNow)) {
          }
        });
      } else {
        const int page = static_cast<int>(random() % kPages);
        if (trying(session, [&] { save(*session.container, page, static_cast<uint8_t>(step)); })) {
          // Noted only once the commit has succeeded. A later save of the page by either computer
          // replaces the entry, and with it the session that must answer for the value.
          saved[page] = {static_cast<uint8_t>(step), session.number};
        }
      }
    }
    // Closing can be the moment when a session hears of its loss, so this has to come before the
    // values are compared.
    for (Session& session : sessions) {
      if (session.container) trying(session, [&] { session.container->close(); });
      session.container.reset();
    }
    const auto container = open(first);
    EXPECT_FALSE(container->isDamaged());
    for (int page = 0; page < kPages; ++page) {
      // A wrong value is allowed if the session that was last told it was saved has been warned at
      // some point.
      if (valueIn(*container, page) != saved[page].value) {
        EXPECT_TRUE(warned.contains(saved[page].session)) << page;
      }
    }
    // Stops at the first seed that fails, so that the trace names just that one.
    if (HasFailure()) return;
  }
}

/// Keeps the files of two folders equal, one at a time. Of two versions one stays, and the other gets another name.
class SyncProgram {
 public:
  SyncProgram(MemoryFileSystem& first, MemoryFileSystem& second, std::mt19937& random)
      : folders_{&first, &second}, random_(random) {}

  void sync(const std::string& name) {
    // The state that both folders had after the last sync, or nothing if the name is new. Against
    // it, each folder shows whether it has changed.
    const Version before = std::exchange(synced_[name], {});
    const std::array<Version, 2> now{versionIn(0, name), versionIn(1, name)};
    // With a change on one side only, that side wins. With none, both versions are equal and
    // nothing below happens.
    size_t winner = now[0] != before ? 0 : 1;
    // The same change on both sides is no conflict.
    if (now[0] != before && now[1] != before && now[0] != now[1]) {
      // A version that exists beats a deletion. Between two existing ones chance decides, and the
      // loser is renamed, for example to "catalog.kcf of 1".
      winner = !now[0] || (now[1] && random_() % 2 == 0) ? 1 : 0;
      if (now[1 - winner]) folders_[1 - winner]->rename(name, name + " of " + std::to_string(++conflicts_));
    }
    MemoryFileSystem& other = *folders_[1 - winner];
    if (now[0] != now[1] && now[winner]) {
      // The new version is written beside the old one and then renamed over it. A session that has
      // the old file open thus finds a different file under the name, not other bytes in its own.
      other.content(".sync") = *now[winner];
      other.rename(".sync", name);
    } else if (now[0] != now[1] && other.exists(name)) {
      // The winner has no file, so its deletion is carried over to the other folder.
      other.remove(name);
    }
    synced_[name] = now[winner];
  }

 private:
  using Version = std::optional<MemoryFileSystem::Content>;

  // A missing file is an empty optional, so that deleting and creating compare as changes like any
  // other.
  Version versionIn(size_t folder, const std::string& name) const {
    return folders_[folder]->exists(name) ? Version(folders_[folder]->content(name)) : std::nullopt;
  }

  const std::array<MemoryFileSystem*, 2> folders_;
  std::mt19937& random_;
  std::map<std::string, Version> synced_;
  int conflicts_ = 0;
};

// Whatever comes when, and with or without its journal: what was saved is in one of the versions that are left.
TEST(Drives, ASyncProgramLosesNothingWithoutAWord) {
  // Also the number of pages: each step saves a page of its own, so no save hides another, and a 1
  // in any version proves that the save is there.
  constexpr int kSteps = 60;
  const std::string journal = JournaledFile::journalPath(kPath);
  for (unsigned seed = 0; seed < 20; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    std::array<MemoryFileSystem, 2> folders;
    for (MemoryFileSystem& folder : folders) folder.tracksSyncs = false;
    SyncProgram program(folders[0], folders[1], random);
    create(folders[0], kPath, kSteps);
    program.sync(kPath);

    std::array<Session, 2> sessions;
    std::set<int> warned;
    std::map<int, int> savedBy;  // The session, for each page.
    int lastSession = 0;
    const auto trying = [&](Session& session, const auto& work) { return endsWell(session, work, warned); };
    const auto closing = [&](Session& session) {
      if (session.container && trying(session, [&] { session.container->close(); })) session.container.reset();
    };
    for (int step = 0; step < kSteps; ++step) {
      const size_t who = random() % 2;
      Session& session = sessions[who];
      // Of eight choices, one syncs the journal, two the catalog, one closes, one works off the
      // journal and three save. Without a session, the last five open one.
      const unsigned choice = random() % 8;
      if (choice < 3) {
        // Journal and catalog travel separately, so a folder can have a catalog beside a journal
        // of another age, or beside none.
        program.sync(choice == 0 ? journal : kPath);
      } else if (!session.container) {
        // Opening may fail while the files don't fit together. The assignment then doesn't take
        // place, and the folder stays without a session.
        faultOf([&] { session = {open(folders[who]), ++lastSession}; });
      } else if (choice == 3) {
        closing(session);
      } else if (choice == 4) {
        trying(session, [&] {
          session.container->commitStep([] {}, Container::Checkpoint::kNow);
          while (session.container->copyAhead(Container::Checkpoint::kNow)) {
          }
        });
      } else if (trying(session, [&] { save(*session.container, step, 1); })) {
        savedBy[step] = session.number;
      }
    }
    for (Session& session : sessions) closing(session);

    std::set<int> found;
    for (MemoryFileSystem& folder : folders) {
      for (const auto& [path, number] : folder.listFolderOf(kPath)) {
        // Passes over the journal and its renamed versions, which begin with the same path. The
        // renamed versions of the catalog are opened and searched.
        if (path.starts_with(journal)) continue;
        const auto container = open(folder, path);
        for (const auto& [page, session] : savedBy) {
          if (valueIn(*container, page) == 1) found.insert(page);
        }
      }
    }
    for (const auto& [page, session] : savedBy) {
      // It is enough that one version in either folder has the page, as the user can still find it
      // there.
      EXPECT_TRUE(found.contains(page) || warned.contains(session)) << page;
    }
    if (HasFailure()) return;
  }
}

TEST(Drives, LookingAtASyncedCatalogLeavesTheSessionOfTheOtherComputerAlone) {
  MemoryFileSystem here;
  MemoryFileSystem there;
  const std::string journal = JournaledFile::journalPath(kPath);
  create(there);
  const auto changed = open(there);
  save(*changed, 0, 7);
  // Catalog and journal arrive while the other computer still has its session open, so the saved 7
  // must be readable without that session having been closed.
  here.content(kPath) = there.content(kPath);
  here.content(journal) = there.content(journal);
  auto looking = open(here);
  EXPECT_EQ(valueIn(*looking, 0), 7);
  // A commit without changes, and the closing after it, must leave both files byte for byte as
  // they were. Otherwise the sync program would carry a change back into the running session.
  looking->commit();
  looking->close();
  EXPECT_EQ(here.content(kPath), there.content(kPath));
  EXPECT_EQ(here.content(journal), there.content(journal));

  looking = open(here);
  save(*changed, 1, 8);
  // Only the journal is replaced, under a session that opened the catalog before the 8 was saved.
  // Its next save must fail rather than write over the other computer's work.
  here.content(journal) = there.content(journal);
  EXPECT_EQ(faultOf([&] { save(*looking, 2, 9); }), Fault::kOverwritten);
  // The right side runs first, so the failed session still exists while the catalog is opened
  // again.
  looking = open(here);
  save(*looking, 2, 9);
  looking->close();
  EXPECT_FALSE(here.exists(journal));
  looking = open(here);
  // One number checks all three pages: 7 * 100 + 8 * 10 + 9 = 789.
  EXPECT_EQ(valueIn(*looking, 0) * 100 + valueIn(*looking, 1) * 10 + valueIn(*looking, 2), 789);
}

TEST(Drives, WhoeverClosesACatalogHearsThatAnotherVersionHasTakenItsPlace) {
  MemoryFileSystem system;
  create(system);
  system.content("synced") = system.content(kPath);
  auto container = open(system, "synced");
  save(*container, 0, 5);
  container->close();
  container = open(system);
  save(*container, 0, 7);
  // The version with the 5 takes the name while the session that saved the 7 is still open.
  system.rename("synced", kPath);
  EXPECT_EQ(faultOf([&] { container->requireKept(); }), Fault::kFileDeleted);
  // The open file is still readable without its name, so a backup can rescue the 7 before closing
  // reports the loss.
  ASSERT_TRUE(container->backup(kCopy, {}));
  EXPECT_EQ(faultOf([&] { container->close(); }), Fault::kFileDeleted);
  EXPECT_EQ(valueIn(*open(system, kCopy), 0), 7);
  EXPECT_EQ(valueIn(*open(system), 0), 5);
}

TEST(Drives, ACatalogAndItsBackupsWorkWhereLocksBindAndOpenFilesCannotBeReplaced) {
  MemoryFileSystem drive;
  Computer computer(drive, {.locksBind = true, .keepsNumbers = true, .replacesOpenFiles = false});
  create(computer);
  // The second round finds both copies from the first one, holding 1, and must leave 2 in them. It
  // also ends without close(), so the saved values have to survive that.
  for (const uint8_t value : {1, 2}) {
    auto container = open(computer);
    save(*container, 0, value);
    save(*container, 1, value);
    ASSERT_TRUE(container->backup(kCopy, {}));
    container->copyFileTo(kWholeFile);
    if (value == 1) container->close();
    container.reset();  // or as a crash would
    EXPECT_EQ(valueIn(*open(computer), 1), value);
    EXPECT_EQ(valueIn(*open(computer, kCopy), 1), value);
    EXPECT_EQ(valueIn(*open(computer, kWholeFile), 1), value);
  }
}

}  // namespace
}  // namespace storage::testing
