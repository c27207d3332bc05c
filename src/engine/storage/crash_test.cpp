// Whatever happens to the disk or the power during a workload, the container reopens undamaged in a committed state.
#include <gtest/gtest.h>

#include <future>
#include <mutex>
#include <semaphore>
#include <set>
#include <thread>

#include "base/pack/pack.h"
#include "engine/storage/index/number_index.h"
#include "engine/storage/index/string_index.h"
#include "engine/storage/io/guarded.h"
#include "engine/storage/records/record_file.h"
#include "engine/storage/storage_test_support.h"

namespace storage::testing {
namespace {

// Runs catalogs (a container with a record file and a number index, or with a string index) or a
// lone journaled file on a file system in memory, whose beforeCall hook lets a test step in ahead
// of a disk call. The hook throws a fault, or has cutPower fill a second file system with what a
// power cut would leave. A new container opens that survivor, and its content is compared with the
// states that are possible at that moment. A catalog may also call the hook from a thread of its
// own, so hooks that share data with it lock, use atomics or ignore that thread.
constexpr char kPath[] = "catalog.kcf";
// These numbers follow from the order in which the Workload constructor creates the two parts,
// records first and index second. Another order there needs other numbers here.
constexpr int32_t kRecordsFile = 1, kIndexFile = 4;

/// The size of each record's payload, which is also its value in the index.
using State = std::map<int32_t, int32_t>;

// The fill byte is the low eight bits of id + size, so that a mixed-up id shows as well as a wrong
// length: record 1 of size 10 is ten bytes of 11.
Pack recordOf(int32_t id, int32_t size) { return Pack::of("Byte"_fcc, std::vector<uint8_t>(size, id + size)); }

// One opened container with its two parts. The file is declared first and so destroyed last, after
// the records and the index that were opened on it.
struct Catalog {
  explicit Catalog(FileSystem& system) : file(newContainer(system)) {}

  // The container has to be open before its parts can be. The first failure ends the chain, and
  // damaged may be null if the caller doesn't ask.
  bool open(bool* damaged) {
    return SUCCEEDED(file->openPath(kPath, damaged)) && SUCCEEDED(records->open(file, kRecordsFile)) &&
           SUCCEEDED(index->openIndex(file, kIndexFile));
  }

  // Checks the index against the records on the way: both must have the same count, and every
  // index entry must lead to a record with the bytes that recordOf gives for it. Differences are
  // reported as test failures, and the map is returned even then.
  State read() {
    int32_t count = 0;
    int32_t recordCount = 0;
    EXPECT_EQ(index->count(&count), S_OK);
    EXPECT_EQ(records->getRecordCount(&recordCount), S_OK);
    EXPECT_EQ(count, recordCount);
    std::vector<IIntegerIndex::Entry> entries(count);
    EXPECT_EQ(index->readEntries(0, &count, entries.data()), S_OK);
    State state;
    for (const auto [size, id] : entries) {
      Pack record;
      EXPECT_EQ(records->readRecord(id, &record), S_OK);
      const Pack expected = recordOf(id, size);
      // The sizes are compared first, so that memcmp doesn't read past the end of a shorter
      // record.
      EXPECT_TRUE(record.bytes().size() == expected.bytes().size() &&
                  std::memcmp(record.bytes().data(), expected.bytes().data(), expected.bytes().size()) == 0);
      state[id] = size;
    }
    return state;
  }

  CInterfacePtr<CPhysicalFile> file;
  CInterfacePtr<CRecordFile> records = makeObject<CRecordFile>();
  CInterfacePtr<CIntegerIndex> index = makeObject<CIntegerIndex>();
};

// Makes the same sequence of changes on each run, because its generator has a fixed seed, and
// keeps beside the disk a model of what may be found there. A hook can ask for that model in the
// middle of run(), even from another thread.
class Workload {
 public:
  /// What the catalog may hold after a power cut now.
  using States = std::vector<State>;

  // Leaves an empty catalog on the disk, which run() opens again by its path. The numbers given
  // out are not looked at, as open() uses the constants for them.
  explicit Workload(MemoryFileSystem& system) : system_(system) {
    Catalog catalog(system);
    int32_t number = 0;
    catalog.file->createPath(kPath);
    catalog.records->create(catalog.file, &number);
    catalog.index->createIndex(catalog.file, &number);
  }

  /// Stops at the first failure, without committing the transaction that it was in.
  bool run() {
    Catalog catalog(system_);
    if (!catalog.open(nullptr)) return false;
    State state;
    for (int transaction = 0; transaction < kTransactions; ++transaction) {
      // change() edits the model in place, so the last committed state has to be copied before it.
      const State before = state;
      catalog.file->beginWrite();
      const bool changed = transaction == kCompaction ? compact(catalog) : change(catalog, transaction, state);
      // Without this, endWrite() would commit the half of the transaction that was done. The
      // states stay as they were, since the disk must still hold the last committed one.
      if (!changed) catalog.file->container().abandon();
      // Has to come before endWrite(): a power cut inside it may leave either the old or the new
      // state. Until here only the old one is allowed, so a part of a transaction that shows on
      // the disk is an error.
      if (changed) setStates({before, state});
      if (FAILED(catalog.file->endWrite()) || !changed) return false;
      // Once endWrite() has succeeded, the old state is no longer accepted. If it fails, both
      // remain possible.
      setStates({state});
    }
    return SUCCEEDED(catalog.file->close(false));
  }

  // Returns a copy, as the caller goes on using it after the lock is released and run() may
  // replace the states meanwhile.
  States states() const {
    const std::scoped_lock guard(statesLock_);
    return states_;
  }

  // Opening has to succeed, without a mark of damage, and the content must equal one of the states
  // as a whole. A mixture of two of them fails.
  static void expectOneOf(const States& states, MemoryFileSystem& disk) {
    Catalog catalog(disk);
    bool damaged = false;
    ASSERT_TRUE(catalog.open(&damaged));
    catalog.file->getMarkFlag(&damaged);
    EXPECT_FALSE(damaged);
    const State found = catalog.read();
    EXPECT_TRUE(std::ranges::find(states, found) != states.end());
  }

 private:
  // Transactions 0 to 2 change records, 3 compacts and 4 changes records again, so that the
  // compacted file is also written to. Compaction leaves the model as it is, which makes both
  // allowed states equal.
  static constexpr int kTransactions = 5, kCompaction = 3;

  static bool compact(Catalog& catalog) {
    return SUCCEEDED(catalog.records->compact(nullptr)) && SUCCEEDED(catalog.file->compact());
  }

  // The first transaction outgrows the cache and the file.
  bool change(Catalog& catalog, int transaction, State& state) {
    // The first transaction adds ids 0 to 11. The later ones take four steps each with ids from 0
    // to 13, so they meet existing records as well as new ones.
    for (int step = 0; step < (transaction == 0 ? 12 : 4); ++step) {
      const int32_t id = transaction == 0 ? step : static_cast<int32_t>(random_() % 14);
      // Takes the id out of the model and keeps its old size, which the index needs to find the
      // entry to remove. In an even step the record stays deleted, and in an odd step it comes
      // back with a new size. An id that wasn't there is added in any step.
      if (const auto old = state.extract(id)) {
        if (FAILED(catalog.records->deleteRecord(id, false, nullptr))) return false;
        if (FAILED(catalog.index->removeValue(old.mapped(), id))) return false;
        if (step % 2 == 0) continue;
      }
      // The model is changed before the disk calls. If one of them fails, run() drops this state
      // without publishing it.
      const int32_t size = state[id] = static_cast<int32_t>(1 + random_() % 30000);
      if (FAILED(catalog.records->addRecord(id, recordOf(id, size).view()))) return false;
      if (FAILED(catalog.index->addValue(size, id))) return false;
    }
    return true;
  }

  // Replaces the whole set under the lock, so that a hook sees either the old set or the new one.
  void setStates(States states) {
    const std::scoped_lock guard(statesLock_);
    states_ = std::move(states);
  }

  MemoryFileSystem& system_;
  // The fixed seed gives each new Workload the same changes, which lets EveryCallFailsInTurn count
  // calls from one run to the next.
  std::mt19937 random_{7};
  mutable std::mutex statesLock_;
  // One empty state, which is what the constructor leaves on the disk.
  States states_{State()};
};

/// Leaves out the calls that a catalog makes from a thread of its own, for work that uses what this thread changes.
template <typename Work>
auto onThisThread(Work work) {
  // The thread is noted when the hook is made, so this has to be called on the thread whose disk
  // calls are meant. Calls from other threads pass without any effect, neither counted nor failed.
  return [work, thread = std::this_thread::get_id()](bool changes) {
    if (std::this_thread::get_id() == thread) work(changes);
  };
}

/// The record is not committed yet.
void openWithOneRecord(Catalog& catalog) {
  // A failed ASSERT only leaves this function. Callers wrap it in ASSERT_NO_FATAL_FAILURE to stop
  // as well.
  ASSERT_TRUE(catalog.open(nullptr));
  ASSERT_EQ(catalog.records->addRecord(1, recordOf(1, 10).view()), S_OK);
  ASSERT_EQ(catalog.index->addValue(10, 1), S_OK);
}

TEST(Crash, PowerCutAtEveryWriteAndSync) {
  using Loss = MemoryFileSystem::Loss;
  MemoryFileSystem system;
  Workload workload(system);
  std::mt19937 random(1);
  int cuts = 0;
  std::mutex onePowerCut;  // On a slow machine, the catalog's own thread does a part of the writes.
  // Runs before the call takes effect, so the cut falls between two changes of the disk. The
  // survivors are file systems of their own without a hook, and checking them causes no further
  // cuts.
  system.beforeCall = [&](bool changes) {
    if (!changes) return;
    const std::scoped_lock guard(onePowerCut);
    // After the first failure the rest of the workload runs without checks, which would mostly
    // repeat the same message.
    if (HasFailure()) return;
    SCOPED_TRACE(++cuts);
    const Workload::States states = workload.states();
    for (const Loss loss : {Loss::kAll, Loss::kNone, Loss::kSomeSectors}) {
      MemoryFileSystem survivor;
      system.cutPower(loss, random, survivor);
      survivor.readOnly = cuts % 3 == 0;  // then the journal is read in place
      Workload::expectOneOf(states, survivor);
    }
  };
  ASSERT_TRUE(workload.run());
  // Guards against a hook that is hardly called, with which the test would pass without having
  // checked much.
  EXPECT_GT(cuts, 200);
  // After an orderly close everything is in the file itself, and the journal is gone.
  EXPECT_FALSE(system.exists(JournaledFile::journalPath(kPath)));
}

TEST(Crash, PowerCutDuringARecoveryLeavesNothingToSetAside) {
  // The committed record is still in the journal when the power is cut, because nothing has closed
  // the catalog. Opening the copy therefore starts a recovery, and that recovery is cut again
  // before each of its changes.
  MemoryFileSystem system;
  Workload workload(system);
  Catalog running(system);
  ASSERT_NO_FATAL_FAILURE(openWithOneRecord(running));
  ASSERT_EQ(running.file->commit(), S_OK);
  using Loss = MemoryFileSystem::Loss;
  std::mt19937 random(1);
  MemoryFileSystem crashed;
  system.cutPower(Loss::kAll, random, crashed);
  // Makes what the first cut has left durable in the copy, so that the later cuts can take away
  // only what the recovery itself has written.
  for (const std::string& path : {std::string(kPath), JournaledFile::journalPath(kPath)}) {
    crashed.open(path, OpenMode::kExisting)->sync();
  }
  int cuts = 0;
  crashed.beforeCall = onThisThread([&](bool changes) {
    if (!changes || HasFailure()) return;
    SCOPED_TRACE(++cuts);
    for (const Loss loss : {Loss::kAll, Loss::kNone, Loss::kSomeSectors}) {
      MemoryFileSystem survivor;
      crashed.cutPower(loss, random, survivor);
      Catalog survived(survivor);
      ASSERT_TRUE(survived.open(nullptr));
      // However far the recovery got, a second one must finish it: the record is there, and the
      // container isn't suspected of being torn.
      EXPECT_EQ(survived.read(), (State{{1, 10}}));
      EXPECT_FALSE(survived.file->container().mayBeTorn());
    }
  });
  // The temporary catalog does the recovery that the hook interrupts, and is destroyed at the end
  // of the statement.
  ASSERT_TRUE(Catalog(crashed).open(nullptr));
  EXPECT_GT(cuts, 5);
}

TEST(Crash, OneDamagedBitOfTheFirstSectorDoesNotCostTheJournal) {
  // Bytes 16 to 21 belong to the state, as do those that StateMark covers. A flipped bit there
  // makes the file look like one of another state, to which the journal doesn't belong.
  constexpr size_t kStateAt = 16, kStateEnd = 22;
  MemoryFileSystem system;
  Workload workload(system);
  Catalog running(system);
  ASSERT_NO_FATAL_FAILURE(openWithOneRecord(running));
  ASSERT_EQ(running.file->commit(), S_OK);
  const std::string journal = JournaledFile::journalPath(kPath);
  // Once, as the program takes the journal into the file when nobody has worked for a while.
  std::mt19937 random;
  MemoryFileSystem crashed;
  system.cutPower(MemoryFileSystem::Loss::kAll, random, crashed);
  for (const std::string& path : {std::string(kPath), journal}) crashed.open(path, OpenMode::kExisting)->sync();
  // Tries each of the bytes 0 to 30 and then every 47th, as in 77, 124 and so on up to 500.
  for (size_t offset = 0; offset < 512; offset += offset < 30 ? 1 : 47) {
    SCOPED_TRACE(offset);
    MemoryFileSystem survivor;
    crashed.cutPower(MemoryFileSystem::Loss::kAll, random, survivor);
    // The bit changes with the offset: byte 30 has bit 6 flipped. Every offset starts from a new
    // survivor, so the flips don't add up.
    survivor.content(kPath)[offset] ^= 1 << offset % 8;
    Catalog survived(survivor);
    const bool isOfAnotherState = StateMark::covers(offset) || (offset >= kStateAt && offset < kStateEnd);
    if (isOfAnotherState) {
      // The result is left open on purpose, as only the fate of the journal counts in this case.
      survived.file->openPath(kPath, nullptr);
    } else {
      bool damaged = false;
      ASSERT_TRUE(survived.open(&damaged));
      EXPECT_FALSE(damaged);
      EXPECT_EQ(survived.read(), (State{{1, 10}}));
    }
    // The journal loses its name in both cases. Either it was taken into the file, or it was set
    // aside under the other name because it didn't fit.
    EXPECT_FALSE(survivor.exists(journal));
    EXPECT_EQ(survivor.exists(journal + "-unused"), isOfAnotherState);
  }
}

TEST(Crash, PowerCutWhileTheJournalIsCopiedAndAWriterGoesOn) {
  using Values = std::array<uint8_t, 8>;  // of one block each
  using Loss = MemoryFileSystem::Loss;
  MemoryFileSystem system;
  JournaledFile file(system, kPath, OpenMode::kCreate);
  // Three stages of the same blocks: what the writer has written last, what the commit under way
  // includes, and what the last finished commit has made durable. A survivor may show either of
  // the last two, but not what was written after the commit began.
  Values current{};
  Values ended{};
  Values committed{};
  std::mt19937 random(1);
  const auto write = [&](size_t block) {
    current[block] = static_cast<uint8_t>(random());
    file.write(block * kBlockSize, std::vector<uint8_t>(kBlockSize, current[block]));
  };
  bool writerGoesOn = false;
  // The writes that the hook makes call the hook again. Without this flag it would call itself
  // without end.
  bool isWriter = false;
  const auto commit = [&](bool withWriter) {
    // Taken before beginCommit(), since the hook already checks survivors during that call.
    ended = current;
    ASSERT_TRUE(file.beginCommit());
    // The writer comes in only after beginCommit() has settled what the commit includes. What it
    // writes from then on belongs to the next commit.
    writerGoesOn = withWriter;
    file.finishCommit();
    committed = ended;
  };
  file.resize(current.size() * kBlockSize);
  commit(false);

  int cuts = 0;
  const auto cutPower = [&](bool changes) {
    if (!changes || isWriter || HasFailure()) return;
    SCOPED_TRACE(++cuts);
    for (const Loss loss : {Loss::kAll, Loss::kNone, Loss::kSomeSectors}) {
      MemoryFileSystem survivor;
      system.cutPower(loss, random, survivor);
      const JournaledFile reopened(survivor, kPath, OpenMode::kExisting);
      Values found;
      // One byte stands for its block, as write() fills the whole block with the same value.
      for (size_t block = 0; block < found.size(); ++block) reopened.read(block * kBlockSize, {&found[block], 1});
      EXPECT_TRUE(found == committed || found == ended);
    }
    isWriter = true;
    if (writerGoesOn) {
      write(random() % current.size());
      file.resize(file.size() + kBlockSize);
    }
    isWriter = false;
  };
  for (int round = 0; round < 5; ++round) {
    for (size_t block = 0; block < current.size(); ++block) write(block);
    // Installed after the blocks are filled, so the cuts begin with the commit.
    system.beforeCall = cutPower;
    commit(true);
    while (file.copyAhead()) {
    }
    writerGoesOn = false;
    const size_t length = system.content(JournaledFile::journalPath(kPath)).size();
    EXPECT_TRUE(file.endCheckpoint());
    EXPECT_EQ(system.content(JournaledFile::journalPath(kPath)).size(), length) << "A full disk would lose the rest.";
    // The open file has to show the writer's latest values, though they came in after the commit
    // began and aren't committed yet.
    for (size_t block = 0; block < current.size(); ++block) {
      uint8_t found = 0;
      file.read(block * kBlockSize, {&found, 1});
      EXPECT_EQ(found, current[block]);
    }
    // Commits what the writer left, so that the next round starts with nothing pending.
    commit(false);
    system.beforeCall = [](bool) {};
  }
  EXPECT_GT(cuts, 50);
}

TEST(Crash, AFileGrowsWhileItsJournalStartsAnew) {
  MemoryFileSystem system;
  JournaledFile file(system, kPath, OpenMode::kCreate);
  file.resize(kBlockSize);
  file.write(0, std::vector<uint8_t>(kBlockSize, 1));
  ASSERT_TRUE(file.beginCommit());
  file.finishCommit();
  while (file.copyAhead()) {
  }
  // Only the second change makes the file grow. The calls that this resize makes in turn count on
  // from 3 and don't start another one.
  system.beforeCall = [&, calls = 0](bool changes) mutable {
    // The journal has its new header.
    if (changes && ++calls == 2) file.resize(2 * kBlockSize);
  };
  EXPECT_TRUE(file.endCheckpoint());
  // The checkpoint must not set the file back to the length that it had when the journal was
  // committed.
  EXPECT_EQ(file.size(), 2 * kBlockSize);
}

TEST(Crash, WhatAShorterFileNoLongerHasLeavesItsJournalToo) {
  MemoryFileSystem system;
  JournaledFile file(system, kPath, OpenMode::kCreate);
  const auto save = [&](uint64_t blocks, uint8_t value) {
    file.resize(blocks * kBlockSize);
    for (uint64_t block = 0; block < blocks; ++block) file.write(block * kBlockSize, std::vector(kBlockSize, value));
    ASSERT_TRUE(file.beginCommit());
    file.finishCommit();
    while (file.copyAhead()) {
    }
    ASSERT_TRUE(file.endCheckpoint());
  };
  save(3, 1);
  save(3, 2);
  const std::string journal = std::string(kPath) + "-journal";
  // After an ordinary checkpoint the journal keeps its length, as long as the file hasn't become
  // shorter.
  EXPECT_GT(system.peek(journal)->size(), 3 * kBlockSize);
  save(1, 3);
  // Shrinking from three blocks to one also cuts the journal down to its empty length, so the old
  // content of the lost blocks is gone from there too.
  EXPECT_EQ(system.peek(journal)->size(), Journal::kEmptyLength);
  save(2, 4);
  std::vector<uint8_t> last(kBlockSize);
  file.read(kBlockSize, last);
  // The second block exists again, and must have the new value 4 and not the 1 or 2 that it held
  // before the file shrank.
  EXPECT_EQ(last, std::vector<uint8_t>(kBlockSize, 4));
}

TEST(Crash, EveryCallFailsInTurn) {
  const ErrorSilencer expected;
  // Each round fails one call, the next one in the sequence, until a run gets by without reaching
  // the victim. The initial 1 for calls only lets the first round begin.
  for (int victim = 1, calls = 1; victim <= calls && !HasFailure(); ++victim) {
    SCOPED_TRACE(victim);
    MemoryFileSystem system;
    system.tracksSyncs = false;
    Workload workload(system);
    calls = 0;
    // Installed after the Workload has created its catalog, so counting starts with run(). Other
    // threads are left out because their calls would make the numbers differ between runs.
    system.beforeCall = onThisThread([&](bool changes) {
      if (++calls == victim) throw StorageError(changes ? Fault::kWriteFailed : Fault::kReadFailed);
    });
    workload.run();
    // If call 7 was reached, calls becomes 8 and the loop goes on with victim 8. If that run makes
    // only 7 calls, calls becomes 0 and the loop ends.
    calls = calls < victim ? 0 : victim + 1;
    system.beforeCall = [](bool) {};
    // No power is cut here. The same disk is opened again, after the hook was replaced so that the
    // check itself doesn't fail.
    Workload::expectOneOf(workload.states(), system);
  }
}

TEST(Crash, FullDiskLosesNothingAndWritingGoesOnAfterwards) {
  MemoryFileSystem system;
  const Workload setUp(system);
  Catalog catalog(system);
  ASSERT_NO_FATAL_FAILURE(openWithOneRecord(catalog));

  // Reading still works, but every change of the disk is refused.
  system.beforeCall = [](bool changes) { require(!changes, Fault::kDiskFull); };
  EXPECT_EQ(errorOf(catalog.file->idle()), 2017);
  ASSERT_EQ(catalog.file->beginWrite(), S_OK) << "which does not return while a commit keeps writers out";
  // A record of 1,048,576 bytes reports the full disk at once, not just at the commit.
  EXPECT_EQ(errorOf(catalog.records->addRecord(2, recordOf(2, 1 << 20).view())), 2017);
  EXPECT_EQ(errorOf(catalog.file->endWrite()), 2017);
  EXPECT_EQ(errorOf(catalog.file->commit()), 2017);
  system.beforeCall = [](bool) {};
  // Record 1 was never committed before, so this close is what saves it. Nothing of the refused
  // record 2 may come along.
  ASSERT_EQ(catalog.file->close(false), S_OK);

  Catalog reopened(system);
  ASSERT_TRUE(reopened.open(nullptr));
  EXPECT_EQ(reopened.read(), (State{{1, 10}}));
}

TEST(Crash, AFailedAutomaticSaveIsRepeated) {
  MemoryFileSystem system;
  const Workload setUp(system);
  Catalog catalog(system);
  ASSERT_NO_FATAL_FAILURE(openWithOneRecord(catalog));
  ASSERT_EQ(catalog.file->commit(), S_OK);
  catalog.file->setSaveMode(SaveMode::kLater);

  // Atomic, because the save that runs into the full disk comes from the catalog's own thread.
  std::atomic<bool> isFull = true;
  std::atomic<int> refused = 0;
  system.beforeCall = [&](bool changes) {
    if (changes && isFull) ++refused;
    require(!changes || !isFull, Fault::kDiskFull);
  };
  const auto eventually = [](const auto& isDone) {
    // Waits up to 200 times 300 milliseconds, one minute, and asks once more at the end.
    for (int wait = 0; wait < 200 && !isDone(); ++wait) std::this_thread::sleep_for(std::chrono::milliseconds(300));
    return isDone();
  };
  catalog.file->beginWrite();
  ASSERT_EQ(catalog.records->addRecord(2, recordOf(2, 20).view()), S_OK);
  ASSERT_EQ(catalog.index->addValue(20, 2), S_OK);
  ASSERT_EQ(catalog.file->endWrite(), S_OK);
  // Makes sure that an automatic save has really failed before there is room again. From then on
  // the test makes no call that saves, so what the survivor shows is the repeated attempt.
  ASSERT_TRUE(eventually([&] { return refused > 0; }));
  isFull = false;
  EXPECT_TRUE(eventually([&] {
    MemoryFileSystem survivor;
    std::mt19937 random;
    system.cutPower(MemoryFileSystem::Loss::kAll, random, survivor);
    Catalog survived(survivor);
    return survived.open(nullptr) && survived.read() == State{{1, 10}, {2, 20}};
  }));
}

/// As a network disk tells of what it had no room for.
TEST(Crash, WhatAFailedSyncHasLostIsSavedWithTheNextAttempt) {
  const ErrorSilencer expected;
  const auto sizeOf = [](int32_t id) { return id == 4 ? 200'000 : id * 10; };  // The last one makes the file grow.
  int repeated = 0;
  int brokenOff = 0;
  // Lets the first sync fail, then the second and so on, until a round ends without a failure
  // because it has fewer syncs than victim.
  for (int victim = 1; !HasFailure(); ++victim) {
    SCOPED_TRACE(victim);
    MemoryFileSystem system;
    const Workload setUp(system);
    Catalog catalog(system);
    ASSERT_NO_FATAL_FAILURE(openWithOneRecord(catalog));
    ASSERT_EQ(catalog.file->commit(), S_OK);
    catalog.file->beginWrite();  // Keeps the catalog from saving, and so from failing, by itself.
    system.failingSync = victim;
    State saved{{1, 10}};
    bool hasFailed = false;
    const auto save = [&](int32_t id) {
      const bool changed = SUCCEEDED(catalog.records->addRecord(id, recordOf(id, sizeOf(id)).view())) &&
                           SUCCEEDED(catalog.index->addValue(sizeOf(id), id));
      if (!changed || FAILED(catalog.file->commit())) return false;
      // Entered only when the commit has reported success, so saved is what the survivor has to
      // hold.
      saved[id] = sizeOf(id);
      return true;
    };
    const auto checkpoint = [&] {
      return SUCCEEDED(guarded([&] {
        Container& container = catalog.file->container();
        // The empty step changes nothing. It is there to start a checkpoint, which the loop below
        // then carries through, and guarded() turns a thrown error into a result.
        container.commitStep([] {}, Container::Checkpoint::kNow);
        while (container.copyAhead(Container::Checkpoint::kNow)) {
        }
      }));
    };
    for (const int32_t id : {2, 3, 4}) {
      const bool done = save(id) && checkpoint();
      if (done) continue;
      hasFailed = true;
      // What has gone straight into the file can't be written again. Then a server opens the catalog anew.
      if (FAILED(catalog.file->commit())) {
        EXPECT_TRUE(catalog.file->container().isBrokenOff());
        ++brokenOff;
        break;
      }
      // The record stayed in memory after the first attempt, so the repeated commit has saved it
      // too. If only the checkpoint had failed, it was entered already.
      saved[id] = sizeOf(id);
      ++repeated;
    }
    MemoryFileSystem survivor;
    std::mt19937 random;
    system.cutPower(MemoryFileSystem::Loss::kAll, random, survivor);
    Catalog survived(survivor);
    ASSERT_TRUE(survived.open(nullptr));
    EXPECT_EQ(survived.read(), saved);
    // Comes after the survivor was taken, since the catalog could save by itself from here on.
    catalog.file->endWrite();
    if (!hasFailed) break;
  }
  // Both outcomes have to occur over the rounds: a commit that works when repeated, and a
  // container that is broken off.
  EXPECT_GT(repeated, 5);
  EXPECT_GT(brokenOff, 0);
}

TEST(Crash, AJournalThatCouldNotBeBegunIsNotTakenForThatOfAnotherProgram) {
  MemoryFileSystem system;
  const Workload setUp(system);
  JournaledFile file(system, kPath, OpenMode::kExisting);
  system.remembersFailedSync = true;
  system.failingSync = 1;
  // The first sync fails while the journal is being started, which leaves a half-begun one behind.
  // The second attempt must recognise it as its own and go on.
  EXPECT_THROW(file.resize(file.size() + kBlockSize), StorageError);
  EXPECT_NO_THROW(file.resize(file.size() + kBlockSize));
  EXPECT_TRUE(file.beginCommit());
  EXPECT_NO_THROW(file.finishCommit());
}

TEST(Crash, ACommitDoesNotTakeTheCopyingOfTheJournalForAnotherProgram) {
  constexpr auto kNow = Container::Checkpoint::kNow;
  MemoryFileSystem system;
  const Workload setUp(system);
  Catalog catalog(system);
  ASSERT_NO_FATAL_FAILURE(openWithOneRecord(catalog));
  catalog.file->container().commitStep([] {}, kNow);
  std::counting_semaphore<> headerIsCopied(0), answered(0);
  std::atomic<int> changesSoFar = 0;
  system.beforeCall = [&](bool changes) {
    // Stops the copying thread before its second change, when the first one is done. Reads don't
    // count.
    if (!changes || ++changesSoFar != 2) return;
    headerIsCopied.release();
    // The wait has a limit, so that the test can't hang if requireKept() itself waits for the
    // copying to go on.
    answered.try_acquire_for(std::chrono::milliseconds(300));
  };
  const auto copying = std::async(std::launch::async, [&] {
    while (catalog.file->container().copyAhead(kNow)) {
    }
    // Releases the main thread also when the copying makes fewer than two changes.
    headerIsCopied.release();
  });
  headerIsCopied.acquire();
  EXPECT_NO_THROW(catalog.file->container().requireKept()) << "as every commit ends with";
  answered.release();
  // The copying has to be over before the hook, which that thread uses, is replaced.
  copying.wait();
  system.beforeCall = [](bool) {};
  EXPECT_EQ(catalog.records->addRecord(2, recordOf(2, 20).view()), S_OK);
  EXPECT_EQ(catalog.index->addValue(20, 2), S_OK);
  EXPECT_EQ(catalog.file->commit(), S_OK);
}

TEST(Crash, AChangeWaitsForADiskThatFailsForAMoment) {
  MemoryFileSystem system;
  const Workload setUp(system);
  Catalog catalog(system);
  ASSERT_TRUE(catalog.open(nullptr));
  int failures = 3;
  // Only reads count down, since the right side isn't evaluated for changes. With 3 to begin with,
  // three reads fail and the fourth succeeds.
  system.beforeCall = onThisThread([&](bool changes) { require(changes || failures-- <= 0, Fault::kReadFailed); });
  EXPECT_EQ(catalog.records->addRecord(1, recordOf(1, 10).view()), S_OK);
  EXPECT_EQ(catalog.index->addValue(10, 1), S_OK);
  EXPECT_EQ(catalog.file->commit(), S_OK);
  // Shows that the three failures did happen, though each call has returned success.
  EXPECT_LE(failures, 0);
  system.beforeCall = [](bool) {};
  EXPECT_EQ(catalog.read(), (State{{1, 10}}));
}

TEST(Crash, CompactionWithoutRoomSavesWhatWasDoneAndChangesNothing) {
  MemoryFileSystem system;
  const Workload setUp(system);
  Catalog catalog(system);
  ASSERT_TRUE(catalog.open(nullptr));
  const auto add = [&](int32_t id) {
    ASSERT_EQ(catalog.records->addRecord(id, recordOf(id, id * 1000).view()), S_OK);
    ASSERT_EQ(catalog.index->addValue(id * 1000, id), S_OK);
  };
  for (const int32_t id : {1, 2, 3}) add(id);
  // Leaves a gap that gives the compaction something to do. None of this has been committed
  // explicitly.
  ASSERT_EQ(catalog.records->deleteRecord(1, false, nullptr), S_OK);
  ASSERT_EQ(catalog.index->removeValue(1000, 1), S_OK);

  // Too little for either compaction. The room isn't raised again, so the work after the failure
  // has to manage with it.
  system.room = 1000;
  EXPECT_EQ(errorOf(catalog.records->compact(nullptr)), 2017);
  EXPECT_EQ(errorOf(catalog.file->compact()), 2017);
  MemoryFileSystem survivor;
  std::mt19937 random;
  system.cutPower(MemoryFileSystem::Loss::kAll, random, survivor);
  Catalog survived(survivor);
  ASSERT_TRUE(survived.open(nullptr));
  // No commit was called, so the changes are here because the failed compaction saved them first.
  EXPECT_EQ(survived.read(), (State{{2, 2000}, {3, 3000}}));

  add(4);
  ASSERT_EQ(catalog.file->commit(), S_OK);
  EXPECT_EQ(catalog.read(), (State{{2, 2000}, {3, 3000}, {4, 4000}}));
}

TEST(Crash, WordsThatWaitInMemoryArePartOfTheCommit) {
  // The words are compared without regard to case, so "abc" and "ABC" share their entries, and
  // "Xbc" adds only "XBC". That makes 25,000 entries in all.
  constexpr int32_t kRecords = 5000, kSuffixesEach = 5;  // "ABC", "BC", "C", " " and "XBC"
  MemoryFileSystem system;
  const auto entriesAfterPowerCut = [&] {
    MemoryFileSystem survivor;
    std::mt19937 random;
    system.cutPower(MemoryFileSystem::Loss::kAll, random, survivor);
    const auto file = newContainer(survivor);
    const auto index = makeObject<CStringIndex>();
    int32_t count = -1;
    EXPECT_TRUE(SUCCEEDED(file->openPath(kPath, nullptr)) && SUCCEEDED(index->openIndex(file, 1)));
    index->count(&count);
    return count;
  };
  const auto file = newContainer(system);
  auto index = makeObject<CStringIndex>();
  int32_t number = 0;
  ASSERT_TRUE(SUCCEEDED(file->createPath(kPath)) && SUCCEEDED(index->createIndex(file, &number)));
  // These words are still waiting when the index is emptied, and must not turn up in it later. The
  // count of 0 further down shows it.
  index->addWordSuffixes(u"gone with the emptying", 1);
  ASSERT_EQ(index->makeEmpty(), S_OK);
  ASSERT_EQ(file->commit(), S_OK);

  file->beginWrite();  // Keeps the catalog from saving a part of them by itself.
  for (int32_t id = kRecords; id > 0; --id) ASSERT_EQ(index->addWordSuffixes(u"abc Xbc ABC", id), S_OK);
  system.beforeCall = [](bool changes) { require(!changes, Fault::kDiskFull); };
  EXPECT_EQ(errorOf(file->commit()), 2017);
  system.beforeCall = [](bool) {};
  // The failed commit has left nothing on the disk. The words still wait in memory, and the next
  // commit writes them in full.
  EXPECT_EQ(entriesAfterPowerCut(), 0);
  ASSERT_EQ(file->commit(), S_OK);
  file->endWrite();
  EXPECT_EQ(entriesAfterPowerCut(), kRecords * kSuffixesEach);

  index->addWords(u"last", 1);
  // The index object is gone before the commit, which must save its waiting word all the same.
  index.release();
  ASSERT_EQ(file->commit(), S_OK);
  EXPECT_EQ(entriesAfterPowerCut(), kRecords * kSuffixesEach + 1);
}

// Too many words to keep a log of them in memory: those that are few beside the index are logged on the disk, and
// others at the commit.
TEST(Crash, WordsOfALargeChangeSurviveThePowerCutAfterItsCommit) {
  constexpr int32_t kRemovedAgain = 1000, kKeysEach = 3;  // the blank has one too
  const std::u16string words = std::u16string(250, u'w') + u" x";
  int32_t last = 0, expected = 0;
  MemoryFileSystem system;
  const auto file = newContainer(system);
  const auto index = makeObject<CStringIndex>();
  int32_t number = 0;
  ASSERT_TRUE(SUCCEEDED(file->createPath(kPath)) && SUCCEEDED(index->createIndex(file, &number)));
  // The first change fills an empty index, and the second is small beside what is there by then.
  for (const int32_t added : {75'000, 17'000}) {
    SCOPED_TRACE(added);
    const int32_t first = last + 1;
    file->beginWrite();  // Keeps the waiting words from entering the index meanwhile.
    while (last < first + added) ASSERT_EQ(index->addWords(words, ++last), S_OK);
    for (int32_t id = first; id < first + kRemovedAgain; ++id) ASSERT_EQ(index->removeWords(words, id), S_OK);
    // The same id is added, removed and added again, so the three changes have to take effect in
    // this order.
    ASSERT_EQ(index->addWords(words, first), S_OK);
    // Counted from the ids really used. In the first round last reaches 75,001, so 75,001 ids less
    // 1000 removed, plus the one added again, give 74,002 with three keys each, or 222,006.
    expected += kKeysEach * (last - first + 1 - kRemovedAgain + 1);
    EXPECT_TRUE(file->container().doSomeDeferred()) << "the second word still waits";
    if (first == 1) {
      int callsLeft = 300;
      // Lets 299 changes through and refuses those after them, so the commit breaks off midway.
      // The repeated commit must neither lose words nor enter them twice.
      system.beforeCall = onThisThread([&](bool changes) { require(!changes || --callsLeft > 0, Fault::kDiskFull); });
      EXPECT_EQ(errorOf(file->commit()), 2017) << "when some of the words have been written";
      system.beforeCall = [](bool) {};
    }
    ASSERT_EQ(file->commit(), S_OK);

    MemoryFileSystem survivor;
    std::mt19937 random;
    EXPECT_TRUE(file->container().hasDeferred()) << "the commit has waited for them";
    system.cutPower(MemoryFileSystem::Loss::kAll, random, survivor);
    file->endWrite();
    const auto reopened = newContainer(survivor);
    const auto survived = makeObject<CStringIndex>();
    int32_t count = 0;
    ASSERT_TRUE(SUCCEEDED(reopened->openPath(kPath, nullptr)) && SUCCEEDED(survived->openIndex(reopened, number)));
    EXPECT_EQ(survived->count(&count), S_OK);
    EXPECT_EQ(count, expected);
    EXPECT_EQ(index->count(&count), S_OK);
    EXPECT_EQ(count, expected);
  }
}

TEST(Crash, PowerCutWhileSavedWordsEnterTheIndexAndOthersCome) {
  constexpr int32_t kRecords = 250;
  constexpr std::u16string_view kTexts[] = {u"harbour", u"kingfisher outdoor", u"harbour festival"};
  using TextNumbers = std::array<size_t, kRecords>;
  using Loss = MemoryFileSystem::Loss;
  const auto keysOf = [](std::u16string_view text) {
    std::set<std::u16string_view> keys;
    // Gives each suffix up to the next space, once per text. "harbour" has 7 keys, "kingfisher
    // outdoor" 17, as both words end in "r" and the space counts, and "harbour festival" 16.
    for (size_t at = 0; at < text.size(); ++at) keys.insert(text.substr(at, text.find(u' ', at) - at));
    return keys;  // where the space is, the empty one stands for it
  };
  MemoryFileSystem system;
  TextNumbers committed{}, current{};
  const auto expectCommittedWords = [&](MemoryFileSystem& disk) {
    const auto file = newContainer(disk, 4 * kTinyCache);
    const auto index = makeObject<CStringIndex>();
    bool damaged = false;
    ASSERT_TRUE(SUCCEEDED(file->openPath(kPath, &damaged)) && SUCCEEDED(index->openIndex(file, 1)));
    // Is contained in the first and third text but not in the second, so the number of records
    // found tells how many have the second one.
    const SoughtText part(u"BOUR", SoughtText::Match::kPart, *loadSortMap(0));
    std::vector<int32_t> found;
    ASSERT_EQ(index->findWords(part, &found), S_OK);
    std::ranges::sort(found);
    found.erase(std::unique(found.begin(), found.end()), found.end());
    int32_t keys = 0;
    // On a disk that can't be written, the waiting words don't enter the index and count() would
    // miss them. There only the search is checked.
    if (!disk.readOnly) {
      ASSERT_EQ(index->count(&keys), S_OK);
    }
    const auto fits = [&](const TextNumbers& texts) {
      size_t expectedKeys = 0;
      for (const size_t text : texts) expectedKeys += keysOf(kTexts[text]).size();
      const auto withoutHarbour = std::ranges::count(texts, size_t{1});
      return std::ssize(found) == kRecords - withoutHarbour &&
             (disk.readOnly || keys == static_cast<int>(expectedKeys));
    };
    EXPECT_TRUE(fits(committed) || fits(current)) << found.size() << ' ' << keys;
    EXPECT_FALSE(damaged);
  };

  const auto file = newContainer(system);
  const auto index = makeObject<CStringIndex>();
  int32_t number = 0;
  ASSERT_TRUE(SUCCEEDED(file->createPath(kPath)) && SUCCEEDED(index->createIndex(file, &number)));
  // Counted before any words wait, to compare with at the end.
  int32_t files = 0;
  file->getLogicalFileCount(&files);
  for (int32_t id = 0; id < kRecords; ++id) index->addWordSuffixes(kTexts[0], id);
  ASSERT_EQ(file->commit(), S_OK);

  int writes = 0;
  std::mt19937 random(1);
  system.beforeCall = onThisThread([&](bool changes) {
    if (!changes || HasFailure()) return;
    SCOPED_TRACE(++writes);
    MemoryFileSystem survivor;
    // One kind of loss per write, chosen at random, since opening and searching an index for all
    // three would take longer.
    system.cutPower(std::array{Loss::kAll, Loss::kNone, Loss::kSomeSectors}[random() % 3], random, survivor);
    survivor.readOnly = random() % 3 == 0;
    expectCommittedWords(survivor);
  });
  for (int round = 0; round < 6; ++round) {
    file->beginWrite();  // Keeps the catalog from saving a part of them by itself.
    for (int32_t id = 0; id < kRecords; ++id) {
      ASSERT_EQ(index->removeWordSuffixes(kTexts[current[id]], id), S_OK);
      // The new text is noted in current as it is chosen, after the old one was removed by its
      // former value.
      ASSERT_EQ(index->addWordSuffixes(kTexts[current[id] = random() % std::size(kTexts)], id), S_OK);
    }
    ASSERT_EQ(file->commit(), S_OK);
    // Only now, as a power cut inside the commit may leave the old texts or the new ones.
    committed = current;
    file->endWrite();
    // True means that words are left over. The next round's changes therefore arrive while earlier
    // ones are still on their way into the index.
    EXPECT_TRUE(file->container().doSomeDeferred());
    ASSERT_EQ(file->commit(), S_OK);
  }
  while (file->container().doSomeDeferred()) {
  }
  ASSERT_EQ(file->commit(), S_OK);
  int32_t filesAfterwards = 0;
  file->getLogicalFileCount(&filesAfterwards);
  EXPECT_EQ(filesAfterwards, files) << "the saved words have gone";
  EXPECT_GT(writes, 20);
}

TEST(Crash, FullDiskAtTheCloseLeavesSavedWordsToTheNextOpening) {
  MemoryFileSystem system;
  int32_t number = 0;
  {
    const auto file = newContainer(system);
    const auto index = makeObject<CStringIndex>();
    ASSERT_TRUE(SUCCEEDED(file->createPath(kPath)) && SUCCEEDED(index->createIndex(file, &number)));
    for (int32_t id = 0; id < 500; ++id) ASSERT_EQ(index->addWordSuffixes(u"harbour", id), S_OK);
    ASSERT_EQ(file->commit(), S_OK);
    system.beforeCall = [](bool changes) { require(!changes, Fault::kDiskFull); };
    // The words were committed before the disk became full, and only their entry into the index is
    // put off. So the close has nothing to report.
    EXPECT_EQ(file->close(false), S_OK) << "nothing is lost";
    system.beforeCall = [](bool) {};
  }
  const auto file = newContainer(system);
  const auto index = makeObject<CStringIndex>();
  int32_t keys = 0;
  ASSERT_TRUE(SUCCEEDED(file->openPath(kPath, nullptr)) && SUCCEEDED(index->openIndex(file, number)));
  EXPECT_EQ(index->count(&keys), S_OK);
  // "harbour" has seven suffixes, which makes 3500 keys for 500 records.
  EXPECT_EQ(keys, 500 * 7);
}

TEST(Crash, CloseLeavesVeryManySavedWordsToTheNextOpening) {
  constexpr int32_t kRecords = 9000;
  const std::u16string word(250, u'w');
  MemoryFileSystem system;
  int32_t number = 0;
  {
    const auto file = newContainer(system);
    auto index = makeObject<CStringIndex>();
    ASSERT_TRUE(SUCCEEDED(file->createPath(kPath)) && SUCCEEDED(index->createIndex(file, &number)));
    for (int32_t id = 0; id < kRecords; ++id) ASSERT_EQ(index->addWordSuffixes(word, id), S_OK);
    ASSERT_EQ(file->prepareClosing(), S_OK);
    index.release();
    ASSERT_EQ(file->close(false), S_OK);
  }
  // Read-only comes first, as the opening that may write moves the waiting words into the index
  // and leaves none for the other case.
  for (const bool readOnly : {true, false}) {
    SCOPED_TRACE(readOnly);
    system.readOnly = readOnly;
    const auto file = newContainer(system);
    const auto index = makeObject<CStringIndex>();
    bool damaged = false;
    ASSERT_TRUE(SUCCEEDED(file->openPath(kPath, &damaged)) && SUCCEEDED(index->openIndex(file, number)));
    EXPECT_FALSE(damaged);
    // A read-only container has no work of its own to do. The words go on waiting in the file, and
    // the search still finds them.
    EXPECT_EQ(file->container().hasDeferred(), !readOnly);
    std::vector<int32_t> found;
    EXPECT_EQ(index->findWords({u"WWW", SoughtText::Match::kPart, *loadSortMap(0)}, &found), S_OK);
    EXPECT_EQ(found.size(), kRecords);
    while (file->container().hasDeferred()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    int32_t keys = 0;
    EXPECT_EQ(index->count(&keys), S_OK);
    // Keys are cut at kKeyLength, so the 250 suffixes of the word give just kKeyLength different
    // ones. Read-only, none of them has entered the index.
    EXPECT_EQ(keys, readOnly ? 0 : kRecords * IStringIndex::kKeyLength);
  }
}

// They would miss what waits, and their own changes would be undone by it later.
TEST(Crash, ProgramsThatKnowNothingOfSavedWordsTakeTheIndexForDamaged) {
  constexpr uint64_t kTreeMarkAt = 12;
  MemoryFileSystem system;
  const auto file = newContainer(system);
  const auto index = makeObject<CStringIndex>();
  int32_t number = 0;
  ASSERT_TRUE(SUCCEEDED(file->createPath(kPath)) && SUCCEEDED(index->createIndex(file, &number)));
  // Commits first and then reads the four bytes at offset 12 of the index's own logical file.
  const auto markAfterCommit = [&] {
    EXPECT_EQ(file->commit(), S_OK);
    std::string mark(4, 0);
    LogicalFile(file->container(), number).read(kTreeMarkAt, {reinterpret_cast<uint8_t*>(mark.data()), mark.size()});
    return mark;
  };
  EXPECT_EQ(markAfterCommit(), "Tree");
  for (int32_t id = 0; id < 500; ++id) ASSERT_EQ(index->addWordSuffixes(u"harbour", id), S_OK);
  // The mark differs as long as words wait outside the index, and is set back once the last of
  // them has entered it.
  EXPECT_EQ(markAfterCommit(), "Part");
  while (file->container().doSomeDeferred()) {
  }
  EXPECT_EQ(markAfterCommit(), "Tree");
}

TEST(Crash, CommitWritesOnlyWhatChanged) {
  MemoryFileSystem system;
  ASSERT_TRUE(Workload(system).run());
  Catalog catalog(system);
  ASSERT_TRUE(catalog.open(nullptr));
  // Set to zero after the opening, so that only the commit of a single new entry is measured.
  system.bytesWritten = 0;
  // The entry has no record to go with it, so this catalog can't be checked with read().
  catalog.index->addValue(1, 100);
  catalog.file->commit();
  EXPECT_LT(system.bytesWritten, 3 * kBlockSize);
}

}  // namespace
}  // namespace storage::testing
