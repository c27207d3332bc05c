// The catalog's integer index beside SQLite, with the same cache size and one synced commit for a whole load.
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <random>

#include "engine/storage/index/number_index.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

namespace {

// Puts the same work to two stores: inserting a million pairs of key and ID, looking up each pair,
// and reading ranges of IDs. Ours and Sqlite offer methods of the same names, so the templates
// Insert, LookUp and ReadRanges take either. Insert times the load itself; measureReads loads a
// new store before the clock runs and then calls the chosen method through a member pointer.
constexpr int32_t kKeys = 1'000'000;
constexpr int32_t kRanges = 10'000, kRangeLength = 1000;

const std::vector<int32_t>& keys() {
  // The place in this list is the ID that goes with the key. The fixed seed gives both stores the
  // same keys; they cover the whole range of int32_t, negative ones included, and may repeat, so
  // only key and ID together name an entry.
  static const std::vector<int32_t> all = [] {
    std::vector<int32_t> values(kKeys);
    std::ranges::generate(values, std::mt19937(1));
    return values;
  }();
  return all;
}

class Ours {
 public:
  explicit Ours(size_t cacheBytes)
      : file_(makeObject<CPhysicalFile>(
            ContainerKind::kCatalog,
            storage::Environment{&storage::posixFileSystem(), std::make_shared<CGlobalCache>(cacheBytes)})) {
    int32_t number = 0;
    file_->createPath(folder_ / "bench.kcf");
    file_->setSaveMode(SaveMode::kAtOnce);
    index_->createIndex(file_, &number);
  }
  void insertAll() {
    // One write spans the whole load, like the single transaction in Sqlite.
    file_->beginWrite();
    for (int32_t id = 0; id < kKeys; ++id) index_->addValue(keys()[id], id);
    file_->endWrite();
  }
  int64_t lookUp(int32_t id) {
    bool found = false;
    index_->findEntry(keys()[id], id, nullptr, &found);
    return found;
  }
  int64_t readRange(int32_t id) {
    std::array<int32_t, kRangeLength> ids;
    int32_t position = 0;
    // Goes in as the room in the array and comes back as the number of IDs read.
    int32_t count = kRangeLength;
    index_->findFirst(keys()[id], &position);
    index_->readRecordIds(position, &count, ids.data());
    return count;
  }

 private:
  TempFolder folder_;
  CInterfacePtr<CPhysicalFile> file_;
  CInterfacePtr<CIntegerIndex> index_ = makeObject<CIntegerIndex>();
};

class Sqlite {
 public:
  explicit Sqlite(size_t cacheBytes) {
    sqlite3_open((folder_ / "bench.db").c_str(), &database_);
    // A negative cache_size is in KiB: 4 MiB becomes -4096. WITHOUT ROWID keeps the rows in the
    // tree of the primary key itself, so there is no second tree to maintain.
    run("PRAGMA locking_mode=EXCLUSIVE; PRAGMA journal_mode=WAL; PRAGMA synchronous=FULL; PRAGMA cache_size=-" +
        std::to_string(cacheBytes / 1024) + "; CREATE TABLE t(k INT, id INT, PRIMARY KEY(k, id)) WITHOUT ROWID");
    // The table must exist by now, since preparing a statement looks it up.
    sqlite3_prepare_v2(database_, "INSERT INTO t VALUES(?, ?)", -1, &insert_, nullptr);
    sqlite3_prepare_v2(database_, "SELECT id FROM t WHERE k = ? AND id = ?", -1, &lookUp_, nullptr);
    sqlite3_prepare_v2(database_, "SELECT id FROM t WHERE k >= ? LIMIT ?", -1, &range_, nullptr);
  }
  ~Sqlite() {
    // Statements go first: sqlite3_close refuses a connection that still has some.
    for (sqlite3_stmt* statement : {insert_, lookUp_, range_}) sqlite3_finalize(statement);
    sqlite3_close(database_);
  }
  void insertAll() {
    // Without this, each insert would be a transaction with a sync of its own.
    run("BEGIN");
    for (int32_t id = 0; id < kKeys; ++id) rowsOf(insert_, keys()[id], id);
    run("COMMIT; BEGIN");  // the reads share one transaction
  }
  int64_t lookUp(int32_t id) { return rowsOf(lookUp_, keys()[id], id); }
  int64_t readRange(int32_t id) { return rowsOf(range_, keys()[id], kRangeLength); }

 private:
  void run(const std::string& sql) { sqlite3_exec(database_, sql.c_str(), nullptr, nullptr, nullptr); }
  // Serves all three statements, as each has two parameters; for a range the second is the limit.
  // An insert yields no row, so it takes one step and answers 0. The reset makes the statement
  // ready for the next values.
  static int64_t rowsOf(sqlite3_stmt* statement, int32_t first, int32_t second) {
    sqlite3_bind_int(statement, 1, first);
    sqlite3_bind_int(statement, 2, second);
    int64_t rows = 0;
    for (; sqlite3_step(statement) == SQLITE_ROW; ++rows) benchmark::DoNotOptimize(sqlite3_column_int(statement, 0));
    sqlite3_reset(statement);
    return rows;
  }

  TempFolder folder_;
  sqlite3* database_ = nullptr;
  sqlite3_stmt* insert_ = nullptr;
  sqlite3_stmt* lookUp_ = nullptr;
  sqlite3_stmt* range_ = nullptr;
};

// The argument is in MiB: 4 becomes 4,194,304 bytes.
size_t cacheBytesOf(const benchmark::State& state) { return static_cast<size_t>(state.range(0)) << 20; }

template <typename Store>
void Insert(benchmark::State& state) {
  startTestRuntime();
  // Makes the list now, so that its cost does not fall into the first timed load.
  keys();
  Store store(cacheBytesOf(state));
  for (auto _ : state) store.insertAll();
}

template <typename Store>
void measureReads(benchmark::State& state, int64_t (Store::*read)(int32_t), int32_t reads) {
  startTestRuntime();
  Store store(cacheBytesOf(state));
  store.insertAll();
  int64_t rows = 0;
  for (auto _ : state) {
    for (int32_t id = 0; id < reads; ++id) rows += (store.*read)(id);
  }
  // Lets the stores be compared: equal work shows equal rows, 1,000,000 when each lookup finds its
  // pair. Using the sum also keeps the reads from being optimized away.
  state.counters["rows"] = static_cast<double>(rows);
}

template <typename Store>
void LookUp(benchmark::State& state) {
  measureReads(state, &Store::lookUp, kKeys);
}

template <typename Store>
void ReadRanges(benchmark::State& state) {
  // At most 10,000 times 1000 rows; a range that starts near the highest key can be shorter.
  measureReads(state, &Store::readRange, kRanges);
}

void withCaches(benchmark::internal::Benchmark* run) {
  // A single iteration, because insertAll run again on the same store would offer the same pairs a
  // second time.
  run->ArgName("cacheMB")->Arg(4)->Arg(64)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK(Insert<Ours>)->Apply(withCaches);
BENCHMARK(Insert<Sqlite>)->Apply(withCaches);
BENCHMARK(LookUp<Ours>)->Apply(withCaches);
BENCHMARK(LookUp<Sqlite>)->Apply(withCaches);
BENCHMARK(ReadRanges<Ours>)->Apply(withCaches);
BENCHMARK(ReadRanges<Sqlite>)->Apply(withCaches);

}  // namespace
