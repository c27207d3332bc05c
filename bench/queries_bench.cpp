// Finding and sorting among 1,000,000 records, beside SQLite with the same records and a trigram index on the notes.
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <random>

#include "bench/texts.h"
#include "engine/collection/collection_test_support.h"
#include "tests/support/test_runtime.h"

using namespace query_testing;

namespace {

// Times finding, sorting and editing in a catalog of a million generated records, most of it
// beside the matching SQL. Libraries fills both stores with the same values and ids when it is
// first asked for, and the benchmarks that use it share that one instance. The small functions
// each run one query and return its ids, and Find times them and averages the number of hits.
// Background sorting and the edits have benchmarks of their own, without an SQL side.
constexpr int32_t kRecords = 1'000'000;
// Sizes are spread evenly from 0 to 99,999,999, so a bound selects a known share: below kSizes /
// 100 lie about 10,000 of the million records.
constexpr int32_t kSizes = 100'000'000;

class Libraries {
 public:
  Libraries() {
    sqlite3_open((catalog.folder() / "bench.db").c_str(), &database_);
    run("PRAGMA cache_size = -65536; BEGIN;"
        "CREATE TABLE assets(id INTEGER PRIMARY KEY, name TEXT COLLATE NOCASE, size INTEGER, notes TEXT)");
    load();
    everything = collectionOf(catalog, table_name::kAssetRecords);
    // The indexes are built after the load, in one go. The word index has received nothing until
    // then, and 'rebuild' fills it from the assets table. COMMIT ends the transaction begun before
    // the load.
    run("CREATE INDEX by_name ON assets(name); CREATE INDEX by_size ON assets(size);"
        "CREATE VIRTUAL TABLE words USING fts5(notes, content=assets, content_rowid=id, tokenize=trigram);"
        "INSERT INTO words(words) VALUES('rebuild'); COMMIT");
  }
  ~Libraries() { sqlite3_close(database_); }

  static Libraries& get() {
    // The runtime has to be started before the static below is built, since its constructor
    // already creates a catalog.
    startTestRuntime();
    static Libraries libraries;
    return libraries;
  }

  // The seed is fixed, but loading and queries draw from one sequence, so what a query asks for
  // depends on how many draws came before it.
  const std::string& word() { return words_[random_() % words_.size()]; }
  int32_t size() { return static_cast<int32_t>(random_() % kSizes); }

  CInterfacePtr<ICollection> half() const {
    CInterfacePtr<ICollection> collection;
    catalog->createCollection(where(kSize, kLess, kSizes / 2), collection.out());
    return collection;
  }

  IDs select(const std::string& sql) {
    IDs ids;
    sqlite3_stmt* statement = nullptr;
    // If the SQL is wrong, the statement stays null, stepping it gives no row and the list is
    // empty. Such a mistake shows as zero hits.
    sqlite3_prepare_v2(database_, sql.c_str(), -1, &statement, nullptr);
    while (sqlite3_step(statement) == SQLITE_ROW) ids.push_back(sqlite3_column_int(statement, 0));
    sqlite3_finalize(statement);
    return ids;
  }

  SearchedCatalog catalog;
  CInterfacePtr<ICollection> everything;

 private:
  void run(const char* sql) { sqlite3_exec(database_, sql, nullptr, nullptr, nullptr); }

  void load() {
    sqlite3_stmt* row = nullptr;
    sqlite3_prepare_v2(database_, "INSERT INTO assets VALUES(?, ?, ?, ?)", -1, &row, nullptr);
    for (int32_t i = 0; i < kRecords; ++i) {
      const std::string name = word() + ".jpg";
      const std::string notes = word() + ' ' + word();
      const int32_t bytes = size();
      // The id that the catalog gives becomes the primary key in SQLite, so both sides return the
      // same ids for the same record.
      sqlite3_bind_int(row, 1, catalog.add(kTitle, CXString(name), kSize, bytes, kNotes, CXString(notes)));
      sqlite3_bind_text(row, 2, name.c_str(), -1, SQLITE_STATIC);
      sqlite3_bind_int(row, 3, bytes);
      sqlite3_bind_text(row, 4, notes.c_str(), -1, SQLITE_STATIC);
      sqlite3_step(row);
      sqlite3_reset(row);
    }
    sqlite3_finalize(row);
  }

  // The generator must be declared before the words, whose initializer draws from it. Both are
  // ready before the constructor body starts loading.
  std::mt19937 random_{1};
  std::vector<std::string> words_ = inventWords(random_);
  sqlite3* database_ = nullptr;
};

/// Both sides make their query from its parts each time.
void Find(benchmark::State& state, IDs (*find)(Libraries&)) {
  // Fetched before the loop, so that building the libraries is never timed.
  Libraries& libraries = Libraries::get();
  double hits = 0;
  for (auto _ : state) hits += static_cast<double>(find(libraries).size());
  // The average per iteration lets the two sides be checked against each other, although they may
  // run a different number of times.
  state.counters["hits"] = {hits, benchmark::Counter::kAvgIterations};
}

IDs equalsOurs(Libraries& all) { return all.catalog.find(where(kTitle, kEqual, CXString(all.word() + ".jpg"))); }
IDs equalsSqlite(Libraries& all) { return all.select("SELECT id FROM assets WHERE name = '" + all.word() + ".jpg'"); }

IDs belowOurs(Libraries& all) { return all.catalog.find(where(kSize, kLess, kSizes / 100)); }
IDs belowSqlite(Libraries& all) {
  return all.select("SELECT id FROM assets WHERE size < " + std::to_string(kSizes / 100));
}

IDs betweenOurs(Libraries& all) {
  const int32_t low = all.size();
  // The range covers one percent of the sizes. A low bound above 99,000,000 reaches past the
  // largest size and finds fewer records; the sum still fits 32 bits.
  return all.catalog.find(with(where(kSize, kGreaterOrEqual, low), kAnd, kSize, kLess, low + kSizes / 100));
}
IDs betweenSqlite(Libraries& all) {
  const int32_t low = all.size();
  return all.select("SELECT id FROM assets WHERE size >= " + std::to_string(low) + " AND size < " +
                    std::to_string(low + kSizes / 100));
}

IDs containsOurs(Libraries& all) {
  return all.catalog.find(where(kNotes, kContains, CXString(all.word().substr(0, 4))));
}
IDs containsSqlite(Libraries& all) {
  // A trigram index needs at least three characters, and the first four of the word satisfy that.
  // The double quotes make FTS5 take them as a plain string.
  return all.select("SELECT rowid FROM words WHERE words MATCH '\"" + all.word().substr(0, 4) + "\"'");
}

IDs openAndSortOurs(Libraries& all) {
  const auto collection = collectionOf(all.catalog, table_name::kAssetRecords);
  collection->sortByField(kTitle);
  IDs order = orderOf(collection);
  collection->close();
  return order;
}
IDs sortOurs(Libraries& all) {
  // This collection is kept between passes, so its old order is dropped first; otherwise the sort
  // could find its work already done.
  all.everything->unsort();
  all.everything->disableSorting(nullptr, 0);
  all.everything->sortByField(kTitle);
  return orderOf(all.everything);
}
IDs sortSqlite(Libraries& all) { return all.select("SELECT id FROM assets ORDER BY name"); }

/// Half of the records, which need an index of their own.
IDs findAndSortOurs(Libraries& all) {
  const auto collection = all.half();
  collection->sortByField(kTitle);
  IDs order = orderOf(collection);
  collection->close();
  return order;
}

IDs findAndSortSqlite(Libraries& all) {
  return all.select("SELECT id FROM assets WHERE size < " + std::to_string(kSizes / 2) + " ORDER BY name");
}

/// A step of sorting in the background should take little more than 50 ms.
void IdleSorting(benchmark::State& state) {
  Libraries& all = Libraries::get();
  std::chrono::duration<double, std::milli> longest{};
  for (auto _ : state) {
    const auto collection = all.half();
    const int32_t field = kTitle;
    collection->enableSorting(&field, 1, true);
    // The flag is cleared before each step, so the loop goes on only if processIdle sets it again.
    for (bool moreWork = true; std::exchange(moreWork, false);) {
      const auto start = std::chrono::steady_clock::now();
      all.catalog->processIdle(&moreWork);
      // The longest step of all passes is kept, not an average, because a single long step is what
      // a user would feel.
      longest = std::max<decltype(longest)>(longest, std::chrono::steady_clock::now() - start);
    }
    collection->close();
  }
  state.counters["longest_step_ms"] = longest.count();
}

/// The argument is the share of the records, in percent, that the collection holds.
void EditUnderSortedCollection(benchmark::State& state) {
  Libraries& all = Libraries::get();
  const auto collection = collectionOf(all.catalog, table_name::kAssetRecords);
  // An argument of 1 means sizes below 1,000,000; 100 gives kSizes itself, which takes in every
  // record.
  collection->findByQuery(where(kSize, kLess, static_cast<int32_t>(kSizes / 100 * state.range(0))));
  collection->sortByField(kSize);
  const IDs ids = orderOf(collection);
  // The ids were collected once, before the edits. A new size is drawn from the full range, so a
  // record can move within the sorted collection or leave its bounds.
  for (auto _ : state) all.catalog.table()->updateRecord(ids[all.size() % ids.size()], record(kSize, all.size()));
  collection->close();
}

/// All lie in one folder, by whose long path the list is sorted. A record should take no longer among more.
void RateRecordsOfOneFolder(benchmark::State& state) {
  startTestRuntime();
  const SearchedCatalog catalog;
  const CXString folder = u"home/ann/Pictures/2026/2026-12-24 Christmas Eve at the grandparents";
  for (int64_t i = 0; i < state.range(); ++i) catalog.table()->addRecord(record(kTitle, folder, kSize, 0), nullptr);
  const auto collection = collectionOf(catalog, table_name::kAssetRecords);
  collection->sortByField(kTitle);
  // The edit touches the size and not the title by which the list is sorted, so the order stays as
  // it is.
  for (auto _ : state) catalog.table()->updateRecordsByQuery(where(kSize, kEqual, 0), record(kSize, 5));
  state.SetItemsProcessed(state.range());
  collection->close();
}

BENCHMARK_CAPTURE(Find, equals_ours, equalsOurs);
BENCHMARK_CAPTURE(Find, equals_sqlite, equalsSqlite);
BENCHMARK_CAPTURE(Find, below_ours, belowOurs);
BENCHMARK_CAPTURE(Find, below_sqlite, belowSqlite);
BENCHMARK_CAPTURE(Find, between_ours, betweenOurs);
BENCHMARK_CAPTURE(Find, between_sqlite, betweenSqlite);
BENCHMARK_CAPTURE(Find, contains_ours, containsOurs);
BENCHMARK_CAPTURE(Find, contains_sqlite, containsSqlite);
BENCHMARK_CAPTURE(Find, open_and_sort_ours, openAndSortOurs);
BENCHMARK_CAPTURE(Find, sort_ours, sortOurs);
BENCHMARK_CAPTURE(Find, sort_sqlite, sortSqlite);
BENCHMARK_CAPTURE(Find, find_and_sort_ours, findAndSortOurs);
BENCHMARK_CAPTURE(Find, find_and_sort_sqlite, findAndSortSqlite);
BENCHMARK(IdleSorting)->Iterations(2);
// One iteration only: after the first pass no record has the size 0 any more, and the query would
// match nothing.
BENCHMARK(RateRecordsOfOneFolder)->Arg(2500)->Arg(10'000)->Iterations(1)->Unit(benchmark::kMillisecond);
// These edits change the shared catalog but not the SQLite table, so the comparisons have to be
// registered, and thus run, before them.
BENCHMARK(EditUnderSortedCollection)->Arg(1)->Arg(50)->Arg(100)->Iterations(2000);

}  // namespace
