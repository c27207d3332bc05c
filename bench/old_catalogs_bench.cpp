// Converting old catalogs beside SQLite, which inserts the same values with the same indexes.
#include <benchmark/benchmark.h>
#include <sqlite3.h>
#include <sys/resource.h>

#include <filesystem>

#include "base/text/cxstring.h"
#include "tests/support/old_catalogs.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

using namespace old_catalogs;

namespace {

// Times two ways to get the same generated records into an indexed database: an external driver
// that upgrades an old catalog file, and direct inserts into a new SQLite file. Both sides take
// their records from largeContent with equal counts, so the times can be set side by side. The
// generation picks the old format on one side; on the other it decides whether location texts and
// their indexes are added.
constexpr int32_t kCategories = 100;

/// In a process of its own, whose memory counts alone.
void ConvertCatalog(benchmark::State& state, Generation generation) {
  startTestRuntime();
  const TempFolder folder;
  // The old catalog is written before the loop, so only the run of the driver is timed.
  write(largeContent(static_cast<int32_t>(state.range()), kCategories), {generation}, folder / "old.kcf");
  const std::string command = "'" CATALOG_DRIVER "' upgrade '" + folder / "old.kcf" + "' '" + folder / "new.kcf" + "'";
  for (auto _ : state) {
    if (std::system(command.c_str()) != 0) return state.SkipWithError("the conversion has failed");
  }
  // RUSAGE_CHILDREN covers children that have ended and been waited for, which std::system does.
  // The peak is that of the largest single process, not a sum. Linux gives it in kilobytes, so
  // 512,000 becomes 500 MB.
  rusage usage{};
  getrusage(RUSAGE_CHILDREN, &usage);
  state.counters["peak_MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}

/// The older generation also knows each asset's file, folder and volume.
void LoadSqlite(benchmark::State& state, Generation generation) {
  startTestRuntime();
  const Content content = largeContent(static_cast<int32_t>(state.range()), kCategories);
  const bool hasLocation = generation == Generation::kVersion4;
  for (auto _ : state) {
    const TempFolder folder;
    sqlite3* database = nullptr;
    sqlite3_open((folder / "bench.db").c_str(), &database);
    // A negative cache size is in KiB, here 64 MiB. The indexes exist before the first row, so
    // each insert also pays for their upkeep.
    std::string tables =
        "PRAGMA cache_size = -65536;"
        "CREATE TABLE assets(id INTEGER PRIMARY KEY, name TEXT, notes TEXT, file TEXT, folder TEXT, volume TEXT,"
        " size INTEGER, created INTEGER, status INTEGER, category INTEGER, identifier INTEGER);"
        "CREATE INDEX by_name ON assets(name COLLATE NOCASE);"
        "CREATE INDEX by_size ON assets(size);"
        "CREATE INDEX by_date ON assets(created);"
        "CREATE INDEX by_status ON assets(status);"
        "CREATE INDEX by_category ON assets(category);";
    if (hasLocation) {
      tables +=
          "CREATE INDEX by_file ON assets(file COLLATE NOCASE);"
          "CREATE INDEX by_folder ON assets(folder COLLATE NOCASE);"
          "CREATE INDEX by_volume ON assets(volume COLLATE NOCASE);"
          "CREATE INDEX by_identifier ON assets(identifier);";
    }
    // With content=assets the word index keeps no copy of the texts and isn't filled by inserts
    // into assets, so each record needs a second insert under the same rowid. BEGIN puts all rows
    // into one transaction; otherwise each insert would commit by itself.
    tables +=
        "CREATE VIRTUAL TABLE words USING fts5(name, notes, file, folder, volume, content=assets, content_rowid=id,"
        " tokenize=trigram);"
        "BEGIN";
    sqlite3_exec(database, tables.c_str(), nullptr, nullptr, nullptr);
    sqlite3_stmt* row = nullptr;
    sqlite3_stmt* words = nullptr;
    // Numbers 1 to 6 mean the same in both statements, so one loop can bind them. ?8 fills both
    // created and identifier.
    sqlite3_prepare_v2(database, "INSERT INTO assets VALUES(?6, ?1, ?2, ?3, ?4, ?5, ?7, ?8, ?9, ?10, ?8)", -1, &row,
                       nullptr);
    sqlite3_prepare_v2(database,
                       "INSERT INTO words(name, notes, file, folder, volume, rowid) VALUES(?1,?2,?3,?4,?5,?6)", -1,
                       &words, nullptr);
    // The results of opening and of creating the tables aren't looked at; a missing table shows
    // here as a statement that could not be prepared.
    if (!row || !words) return state.SkipWithError(sqlite3_errmsg(database));
    int32_t id = 0;
    for (const Record& record : content.records) {
      const std::string texts[] = {CXString(record.name).toUtf8(), CXString(record.notes).toUtf8(),
                                   hasLocation ? CXString(record.name).toUtf8() : "", hasLocation ? "Holidays" : "",
                                   hasLocation ? "ARCHIVE" : ""};
      ++id;
      for (sqlite3_stmt* statement : {row, words}) {
        int column = 0;
        // SQLITE_STATIC makes no copy, so the texts must live until both statements have been
        // stepped below.
        for (const std::string& text : texts) sqlite3_bind_text(statement, ++column, text.c_str(), -1, SQLITE_STATIC);
        sqlite3_bind_int(statement, ++column, id);
      }
      sqlite3_bind_int(row, 7, record.size);
      sqlite3_bind_int(row, 8, static_cast<int32_t>(record.created));
      sqlite3_bind_int(row, 9, record.status);
      // Only the first category is stored, and each record must have at least one.
      sqlite3_bind_int(row, 10, record.categories.front());
      for (sqlite3_stmt* statement : {row, words}) {
        sqlite3_step(statement);
        sqlite3_reset(statement);
      }
    }
    // SQLite refuses to close a connection that still has statements, so they are finalized first.
    sqlite3_finalize(row);
    sqlite3_finalize(words);
    sqlite3_exec(database, "COMMIT", nullptr, nullptr, nullptr);
    sqlite3_close(database);
  }
}

BENCHMARK_CAPTURE(ConvertCatalog, version_4, Generation::kVersion4)
    ->Arg(100'000)
    ->Iterations(1)
    ->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(LoadSqlite, version_4, Generation::kVersion4)->Arg(100'000)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(ConvertCatalog, version_6, Generation::kVersion6)
    ->Arg(100'000)
    ->Iterations(1)
    ->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(LoadSqlite, version_6, Generation::kVersion6)->Arg(100'000)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
