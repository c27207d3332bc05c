// Loading records beside SQLite: an indexed name, size and date, and notes indexed for "contains".
// Run one benchmark a process to see its own peak memory.
#include <benchmark/benchmark.h>
#include <sqlite3.h>
#include <sys/resource.h>

#include <chrono>
#include <random>

#include "engine/tables/table_test_support.h"
#include "tests/support/test_runtime.h"

using namespace table_testing;

namespace {

struct Asset {
  std::string name;
  int32_t size;
  int32_t date;
  std::string notes;
};

/// The same assets at every start, each with six words out of 20,000 in its notes.
class Assets {
 public:
  Assets() : words_(20'000) {
    for (std::string& word : words_) {
      // 3 + random_() % 7 gives words of 3 to 9 letters, appended to a string that starts out
      // empty.
      for (auto length = 3 + random_() % 7; length > 0; --length) word += static_cast<char>('a' + random_() % 26);
    }
  }

  Asset next() {
    Asset asset{word() + '_' + std::to_string(random_() % 100'000) + ".jpg", number(), number(), word()};
    for (int more = 0; more < 5; ++more) asset.notes += ' ' + word();
    return asset;
  }

 private:
  const std::string& word() { return words_[random_() % words_.size()]; }
  // The shift drops the lowest of the generator's 32 bits, so the value lies between 0 and 2^31 -
  // 1 and the cast cannot make it negative.
  int32_t number() { return static_cast<int32_t>(random_() >> 1); }

  // The fixed seed makes each Assets object start from the same sequence, which keeps the two
  // engines' loads comparable. The word list and the assets draw from this one generator, so one
  // more draw anywhere changes what follows.
  std::mt19937 random_{1};
  std::vector<std::string> words_;
};

// Both benchmarks load through this function and differ in the insert they pass. It runs inside
// their one open transaction, so the times per record leave out the commit, which the caller makes
// afterwards.
template <class Insert>
void loadAssets(benchmark::State& state, Insert insert) {
  constexpr int64_t kSample = 10'000;
  using Clock = std::chrono::steady_clock;
  Assets assets;
  for (int64_t loaded = 0; loaded < state.range(0); loaded += kSample) {
    const auto start = Clock::now();
    // Inventing the asset is part of the measured time, equally for both engines.
    for (int64_t i = 0; i < kSample; ++i) insert(assets.next());
    const double microseconds = std::chrono::duration<double, std::micro>(Clock::now() - start).count() / kSample;
    // The first batch sets one counter and each later batch overwrites the other, so the final
    // batch remains. A load of 100,000 has ten batches; one of 10,000 has a single batch and
    // reports no last_us_per_record.
    state.counters[loaded == 0 ? "first_us_per_record" : "last_us_per_record"] = microseconds;
  }
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  // Linux gives ru_maxrss in kilobytes, hence one division by 1024.
  state.counters["peak_MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}

void LoadTable(benchmark::State& state) {
  startTestRuntime();
  for (auto _ : state) {
    BareCatalog catalog;
    catalog.addAssetFields();
    CQorTable& table = catalog.assets();
    // The kind is set before the index is built, and both come before the first record, so the
    // load itself pays for the indexing.
    table.setFieldIndexKind(kNotes, index_bits::kSuffixes);
    table.buildFieldIndex(kNotes, true, nullptr, false);
    // One commit for the whole load, as SQLite gets.
    catalog.file->beginWrite();
    loadAssets(state, [&](const Asset& asset) {
      add(table,
          record(kName, CXString(asset.name), kSize, asset.size, kDate, asset.date, kNotes, CXString(asset.notes)));
    });
    catalog.file->endWrite();
    catalog.file->commit();
  }
}

void LoadSqlite(benchmark::State& state) {
  for (auto _ : state) {
    // Declared before the connection is opened, so the folder outlives sqlite3_close() below.
    const TempFolder folder;
    sqlite3* database = nullptr;
    sqlite3_open((folder / "bench.db").c_str(), &database);
    // A negative cache_size counts KiB, so this is 64 MB. With content=assets the word index
    // stores no copy of the notes and does not follow inserts into assets by itself, which is why
    // each record needs a second statement. The closing BEGIN lasts until the COMMIT after the
    // load.
    sqlite3_exec(database,
                 "PRAGMA cache_size = -65536;"
                 "CREATE TABLE assets(id INTEGER PRIMARY KEY, name TEXT, size INTEGER, date INTEGER, notes TEXT);"
                 "CREATE INDEX by_name ON assets(name COLLATE NOCASE);"
                 "CREATE INDEX by_size ON assets(size);"
                 "CREATE INDEX by_date ON assets(date);"
                 "CREATE VIRTUAL TABLE words USING fts5(notes, content=assets, content_rowid=id, tokenize=trigram);"
                 "BEGIN",
                 nullptr, nullptr, nullptr);
    sqlite3_stmt* row = nullptr;
    sqlite3_stmt* words = nullptr;
    sqlite3_prepare_v2(database, "INSERT INTO assets VALUES(NULL, ?, ?, ?, ?)", -1, &row, nullptr);
    sqlite3_prepare_v2(database, "INSERT INTO words(rowid, notes) VALUES(?, ?)", -1, &words, nullptr);
    if (!row || !words) return state.SkipWithError(sqlite3_errmsg(database));
    loadAssets(state, [&](const Asset& asset) {
      // SQLITE_STATIC makes SQLite keep the pointer instead of a copy. That holds because the
      // asset lives until this callback has returned, after the step.
      sqlite3_bind_text(row, 1, asset.name.c_str(), -1, SQLITE_STATIC);
      sqlite3_bind_int(row, 2, asset.size);
      sqlite3_bind_int(row, 3, asset.date);
      sqlite3_bind_text(row, 4, asset.notes.c_str(), -1, SQLITE_STATIC);
      sqlite3_step(row);
      sqlite3_reset(row);
      // Links the words to their asset. It must be read before the insert into words, which can
      // set another last rowid.
      sqlite3_bind_int64(words, 1, sqlite3_last_insert_rowid(database));
      sqlite3_bind_text(words, 2, asset.notes.c_str(), -1, SQLITE_STATIC);
      sqlite3_step(words);
      sqlite3_reset(words);
    });
    // Statements go before the connection, because sqlite3_close() refuses while some are left.
    sqlite3_finalize(row);
    sqlite3_finalize(words);
    sqlite3_exec(database, "COMMIT", nullptr, nullptr, nullptr);
    sqlite3_close(database);
  }
}

// Words enter their index in batches, the last at the commit: only the whole time holds the whole cost of a record.
BENCHMARK(LoadTable)->Arg(10'000)->Arg(100'000)->Arg(1'000'000)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(LoadSqlite)->Arg(10'000)->Arg(100'000)->Arg(1'000'000)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
