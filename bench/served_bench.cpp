// A served catalog of 1,000,000 records on loopback, beside PostgreSQL with the same records, which the program finds
// through the usual variables: run it under pg_virtualenv. And what a change of many records costs with ten clients
// that watch.
#include <benchmark/benchmark.h>
#include <libpq-fe.h>

#include <random>
#include <thread>

#include "access/collections/remote/served_collections_test_support.h"
#include "tests/support/test_runtime.h"

using namespace collections_testing;

namespace {

// Measures a served catalog and PostgreSQL on the same million generated records, and how long a
// change of many records takes to reach ten clients. Catalogs fills both stores in one pass at the
// first call of get and keeps them for the four benchmarks that read a record or show the start of
// a sorted search. logOn and changeWatchedRecords do not touch it: each makes a Library and a
// Service of its own.
constexpr int32_t kRecords = 1'000'000;
// Ranks run from 0 to 99,999,999, so a search below half of this finds about half of the records.
constexpr int32_t kRanks = 100'000'000;
constexpr int32_t kShown = 100;

// The fixed seed repeats the same names and ranks in each run. The benchmarks draw from the same
// sequence, so the records they ask for depend on what ran before.
std::mt19937 numbers(1);

// From 0 to limit - 1; the limit must be above 0.
int32_t below(int32_t limit) { return static_cast<int32_t>(numbers() % limit); }

std::string inventName() {
  std::string name;
  // 8 to 15 letters, so 12 to 19 characters with the ending. None is a tab, a line break or a
  // backslash, which COPY would need escaped.
  for (int32_t length = 8 + below(8); length > 0; --length) name += static_cast<char>('a' + below(26));
  return name + ".jpg";
}

class Postgres {
 public:
  // An empty string makes libpq take its settings from the environment. COPY leaves the connection
  // waiting for rows, so only add may follow until endLoading. Without a server the object still
  // exists, and isReady tells the difference.
  Postgres() : connection_(PQconnectdb("")) {
    run("CREATE TABLE assets(id INTEGER PRIMARY KEY, name TEXT, rank INTEGER); COPY assets FROM STDIN");
  }
  ~Postgres() { PQfinish(connection_); }

  bool isReady() const { return PQstatus(connection_) == CONNECTION_OK; }

  void add(int32_t id, const std::string& name, int32_t rank) {
    // One row in the text format of COPY: tabs between the columns and a line break at the end.
    const std::string line = std::to_string(id) + '\t' + name + '\t' + std::to_string(rank) + '\n';
    PQputCopyData(connection_, line.data(), static_cast<int>(line.size()));
  }
  void endLoading() {
    // A null message ends the copy as a success. The results must then be read until there are
    // none, or the connection takes no further command.
    PQputCopyEnd(connection_, nullptr);
    while (PGresult* result = PQgetResult(connection_)) PQclear(result);
    // Building the indexes after the load spares an update of both for each row.
    run("CREATE INDEX by_name ON assets(name); CREATE INDEX by_rank ON assets(rank)");
    // On its own, since statements sent in one string share a transaction and VACUUM refuses to
    // run inside one.
    run("VACUUM ANALYZE assets");
    // Parsed once here, so that readRecord sends only the ID. The null types let the server infer
    // the type from the column.
    PQclear(PQprepare(connection_, "record", "SELECT id, name, rank FROM assets WHERE id = $1", 1, nullptr));
  }

  /// How many rows the last statement answers.
  int run(const std::string& sql) { return count(PQexec(connection_, sql.c_str())); }
  int readRecord(int32_t id) {
    const std::string text = std::to_string(id);
    const char* const value = text.c_str();
    return count(PQexecPrepared(connection_, "record", 1, &value, nullptr, nullptr, 0));
  }

 private:
  // Takes over the result and frees it. A failed statement counts as 0 rows, which is how the
  // benchmarks notice a failure or a missing server.
  static int count(PGresult* result) {
    const int rows = PQntuples(result);
    PQclear(result);
    return rows;
  }

  PGconn* const connection_;
};

struct Catalogs {
  Catalogs() {
    for (int32_t i = 0; i < kRecords; ++i) {
      const std::string name = inventName();
      const int32_t rank = below(kRanks);
      // The ID that the catalog gives becomes the primary key in PostgreSQL, so both sides look up
      // a record by the same number.
      const int32_t id = library.members[0].add(kWord, CXString(name), kRank, rank);
      if (postgres.isReady()) postgres.add(id, name, rank);
    }
    if (postgres.isReady()) postgres.endLoading();
    // Started only when the library is full, which is why service is an optional.
    service.emplace(library);
    catalog = service->openCatalog(service->logOn(), library.members[0].id);
  }

  static Catalogs& get() {
    startTestRuntime();
    // Never deleted, so the server and the connections last until the process ends, whatever the
    // order in which statics are destroyed. Callers fetch it before their loop, which keeps the
    // filling out of the times.
    static Catalogs& catalogs = *new Catalogs;
    return catalogs;
  }

  Library library{1};
  Postgres postgres;
  std::optional<Service> service;
  CInterfacePtr<IDatabase> catalog;
};

const CInterfacePtr<IIDList>& shownFields() {
  static const CInterfacePtr<IIDList>& fields = *new CInterfacePtr(newIDList(IDs{kWord, kRank}));
  return fields;
}

/// A connection of its own each time, for comparison with `openssl s_time -new`.
void logOn(benchmark::State& state) {
  startTestRuntime();
  Library library{1};
  Service service{library};
  for (auto _ : state) {
    if (!service.logOn()) state.SkipWithError("refused");
  }
}

void readRecord(benchmark::State& state) {
  Catalogs& all = Catalogs::get();
  const auto records = openCollection(all.catalog);
  for (auto _ : state) {
    CInterfacePtr<IRecord> record;
    // Relies on the IDs running from 1 to 1,000,000.
    if (FAILED(records->getRecord(1 + below(kRecords), shownFields(), record.out()))) state.SkipWithError("no record");
  }
  records->close();
}

void readRecordPostgres(benchmark::State& state) {
  Catalogs& all = Catalogs::get();
  for (auto _ : state) {
    if (all.postgres.readRecord(1 + below(kRecords)) != 1) state.SkipWithError("no record");
  }
}

void findHalfAndShow(benchmark::State& state) {
  Catalogs& all = Catalogs::get();
  const auto records = openCollection(all.catalog);
  for (auto _ : state) {
    CInterfacePtr<IUnsortedIDList> first;
    int32_t count = 0;
    // The limit moves between 50,000,000 and 50,000,999, so successive rounds rarely ask for
    // exactly the same thing.
    records->findByQuery(where(kRank, kLess, kRanks / 2 + below(1000)));
    // Must come before the IDs are read, as the first 100 are to be the first by name.
    records->sortByField(kWord);
    records->getCount(&count);
    records->getRecordIDs(0, kShown, first.out());
    // An unreadable list becomes an empty one, which the check of the length below reports.
    const IDs shown = id_lists::read(first).value_or(IDs());
    for (const int32_t id : shown) {
      CInterfacePtr<IRecord> record;
      if (FAILED(records->getRecord(id, shownFields(), record.out()))) state.SkipWithError("no record");
    }
    if (std::ssize(shown) != kShown) state.SkipWithError("too few records");
    state.counters["hits"] = count;
  }
  records->close();
}

void findHalfAndShowPostgres(benchmark::State& state) {
  Catalogs& all = Catalogs::get();
  for (auto _ : state) {
    const std::string limit = std::to_string(kRanks / 2 + below(1000));
    // A cursor declared like this lives only inside a transaction.
    all.postgres.run("BEGIN");
    all.postgres.run("DECLARE found SCROLL CURSOR FOR SELECT id, name, rank FROM assets WHERE rank < " + limit +
                     " ORDER BY name");
    // Going to the end makes the server work out all hits, as the count does on the other side.
    // SCROLL permits the way back to before the first row, where FETCH then starts.
    all.postgres.run("MOVE ALL IN found");
    all.postgres.run("MOVE ABSOLUTE 0 IN found");
    if (all.postgres.run("FETCH " + std::to_string(kShown) + " FROM found") != kShown) state.SkipWithError("no rows");
    all.postgres.run("COMMIT");
  }
}

// A client with a session of its own that counts the updates it hears of. The constructor only
// opens the catalog and its records, in the order of the members; start begins the listening. stop
// undoes this backwards: listener, records, catalog.
class Watcher final : public ComObject<INotifyCollectionRecords> {
 public:
  Watcher(Service& service, const char* user, int32_t catalogID, std::chrono::microseconds pause)
      : catalog_(service.openCatalog(service.logOn(user), catalogID)),
        records_(openCollection(catalog_)),
        pause_(pause) {}
  void start() { records_.as<IUpdateSource>()->addListener(INotifyCollectionRecords::kIID, unknown()); }
  void stop() {
    records_.as<IUpdateSource>()->removeListener(unknown());
    records_->close();
    catalog_->closeCatalog();
  }

  HRESULT recordAdded(int32_t, int32_t) override { return S_OK; }
  HRESULT recordDeleted(int32_t, int32_t) override { return S_OK; }
  HRESULT collectionChanged(int32_t) override { return S_OK; }
  HRESULT recordUpdated(int32_t, int32_t, int32_t, bool) override {
    // The pause comes before the count, so heard covers finished calls only. At 2000 microseconds,
    // 10,000 updates handled in turn take at least 20 seconds.
    std::this_thread::sleep_for(pause_);
    ++heard;
    return S_OK;
  }

  // Atomic, because the benchmark's thread polls it while the notifications arrive on others.
  std::atomic<int32_t> heard = 0;

 private:
  const CInterfacePtr<IDatabase> catalog_;
  const CInterfacePtr<ICollection> records_;
  const std::chrono::microseconds pause_;
};

/// Until all clients have heard of all changes, except those that take their time.
void changeWatchedRecords(benchmark::State& state) {
  startTestRuntime();
  constexpr int32_t kWatchers = 10;
  const auto count = static_cast<int32_t>(state.range(0));
  const bool oneIsSlow = state.range(1) != 0;
  const bool halfAreLimited = state.range(2) != 0;
  Library library{1};
  Member& member = library.members[0];
  // Ranks start at 0, so the query for 0 or more below changes every record.
  for (int32_t i = 0; i < count; ++i) member.add(kRank, i);
  member.as<IQorDB>()->saveAtOnce();  // As every server does.
  Service service{library};
  // Matches all the records too, so a client under this filter still hears of each change; with a
  // narrower one the wait below would not end.
  service.desk->recordFilter = where(kRank, kGreaterOrEqual, 0);
  const auto catalog = service.openCatalog(service.logOn(), member.id);
  CInterfacePtr<ITable> table;
  catalog->getTable(table_name::kAssetRecords, table.out());
  std::vector<CInterfacePtr<Watcher>> watchers;
  for (int32_t i = 0; i < kWatchers; ++i) {
    const std::chrono::microseconds pause(oneIsSlow && i == 0 ? 2000 : 0);
    // Watchers 1, 3, 5, 7 and 9: five of the ten.
    const char* const user = halfAreLimited && i % 2 == 1 ? "limited" : "admin";
    watchers.push_back(makeObject<Watcher>(service, user, member.id, pause));
    watchers.back()->start();
  }

  int32_t rounds = 0;
  for (auto _ : state) {
    ++rounds;
    // The round is part of the text, so each update brings a new value.
    const auto values = record(kWord, CXString("round " + std::to_string(rounds)));
    if (FAILED(table->updateRecordsByQuery(where(kRank, kGreaterOrEqual, 0), values))) state.SkipWithError("no change");
    // Leaves out watcher 0 if it is the slow one. heard is never set back, so the target grows:
    // 20,000 after the second round of 10,000 records.
    for (const auto& watcher : std::span(watchers).subspan(oneIsSlow ? 1 : 0)) {
      while (watcher->heard < rounds * count) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }
  // Counts changed records, not the notifications, of which there are up to ten times as many.
  state.SetItemsProcessed(int64_t{rounds} * count);
  for (const auto& watcher : watchers) watcher->stop();
  catalog->closeCatalog();
}

BENCHMARK(changeWatchedRecords)
    ->ArgNames({"records", "slow", "limited"})
    ->Args({1000, 0, 0})
    ->Args({10'000, 0, 0})
    ->Args({10'000, 0, 1})
    ->Args({10'000, 1, 0})
    ->Iterations(2)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(logOn)->UseRealTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(readRecord)->UseRealTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(readRecordPostgres)->UseRealTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(findHalfAndShow)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(findHalfAndShowPostgres)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
