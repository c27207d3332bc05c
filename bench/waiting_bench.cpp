// How long somebody who looks at records waits while somebody else changes some, beside SQLite in WAL mode: 1,000,000
// records with thumbnails, every tenth with a long text. FOLIONIX_BENCH_RECORDS asks for fewer.
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <chrono>
#include <thread>

#include "bench/texts.h"
#include "engine/storage/saving_later.h"
#include "engine/tables/table_test_support.h"
#include "tests/support/test_runtime.h"

using namespace table_testing;

namespace {

using Clock = std::chrono::steady_clock;

constexpr int32_t kThumbnail = 6;
constexpr int32_t kPage = 40;
// Assets::next() and Loaded::nextWithLongText() must agree on this: a record whose ID is a
// multiple of ten has the long text as long as a store numbers its records from 1 in the order of
// insertion.
constexpr int32_t kLongTextInterval = 10;

// The count has to be above kPage, because showPage() takes a remainder by the count minus kPage.
// Text that is no number gives 0.
int32_t recordCount() {
  const char* wanted = std::getenv("FOLIONIX_BENCH_RECORDS");
  return wanted ? std::atoi(wanted) : 1'000'000;
}

struct Asset {
  std::string name;
  std::string notes;
  std::vector<uint8_t> thumbnail;
};

class Assets {
 public:
  std::string longText() { return texts_.text(150); }

  Asset next() {
    // Counts before it tests, so the 10th, 20th and 30th asset are long: 150 words instead of 3.
    const bool isLong = ++made_ % kLongTextInterval == 0;
    Asset asset{
        texts_.word() + std::to_string(texts_.number(1'000'000)) + ".jpg", isLong ? longText() : texts_.text(3), {}};
    // 1000 to 1999 bytes, all with the low byte of the asset's number: asset 300 is filled with
    // 44.
    asset.thumbnail.assign(1000 + texts_.number(1000), static_cast<uint8_t>(made_));
    return asset;
  }

 private:
  Texts texts_;
  int32_t made_ = 0;
};

// Offers the same methods as Sqlite, which is what lets Loaded, Reader, One and Many take either
// as their Store. While a Reader exists, showPage() runs on its thread and the changes on the
// benchmark's.
class Ours {
 public:
  Ours() {
    catalog_.addAssetFields();
    EXPECT_OK(table_.addField(kThumbnail, u"Thumbnail", {BaseType::kData, {}}));
    EXPECT_OK(table_.setFieldIndexKind(kNotes, index_bits::kSuffixes));
    EXPECT_OK(table_.buildFieldIndex(kNotes, true, nullptr, false));
    EXPECT_OK(table_.getFieldIndex(kName, names_.out()));
  }

  void load(Assets& assets, int32_t count) {
    catalog_.file->beginWrite();
    for (; count > 0; --count) insert(assets.next());
    catalog_.file->endWrite();
    save();
  }
  int32_t insert(const Asset& asset) {
    return add(table_, record(kName, CXString(asset.name), kNotes, CXString(asset.notes), kThumbnail, asset.thumbnail));
  }
  void change(int32_t id, const std::string& notes) {
    EXPECT_OK(table_.updateRecord(id, record(kNotes, CXString(notes))));
  }
  void remove(int32_t id) { EXPECT_OK(table_.deleteRecord(id)); }

  void beginMany() { together_.emplace(catalog_.file); }
  void save() {
    // Ends what beginMany() began before the commit. After load(), which does not call
    // beginMany(), there is nothing to reset.
    together_.reset();
    EXPECT_OK(catalog_.file->commit());
  }

  void showPage(uint32_t random) {
    int32_t count = 0;
    // Counted anew for each page, since the other thread adds and deletes records. With 1,000,000
    // records the page starts at 0 to 999,959, so that 40 IDs follow.
    names_->count(&count);
    std::array<int32_t, kPage> ids;
    int32_t shown = kPage;
    EXPECT_OK(names_->readRecordIds(static_cast<int32_t>(random % (count - kPage)), &shown, ids.data()));
    std::vector<CInterfacePtr<IRecord>> records;
    // Goes on behind a deleted record. If the third ID is gone, two records come back, three IDs
    // are dropped and the next call starts at the fourth. If all are found, size() + 1 exceeds
    // what is left, and min() makes the rest empty, which ends the loop.
    for (std::span<const int32_t> left(ids); !left.empty();
         left = left.subspan(std::min(left.size(), records.size() + 1))) {
      EXPECT_OK(table_.getRecords(left, fields_, IStoredRecords::kNoLimit,
                                  &records));  // one that has been deleted meanwhile ends it
    }
  }

 private:
  BareCatalog catalog_;
  CQorTable& table_ = catalog_.assets();
  CInterfacePtr<ISortedIndex> names_;
  std::optional<storage::SavingLater> together_;
  const CInterfacePtr<IIDList> fields_ = newIDList(std::array{kName, kThumbnail});
};

// The writer and the reader have a connection each, so in WAL mode a page is read from the last
// commit while a change is under way. The reader's thread must keep to reader_, readerStatements_
// and order_, since nothing here is locked.
class Sqlite {
 public:
  Sqlite() {
    for (sqlite3** connection : {&writer_, &reader_}) {
      sqlite3_open((folder_ / "bench.db").c_str(), connection);
      // Waits up to a minute for a lock instead of failing at once with SQLITE_BUSY.
      sqlite3_busy_timeout(*connection, 60'000);
      run(*connection, "PRAGMA journal_mode=WAL; PRAGMA synchronous=FULL; PRAGMA cache_size=-65536");
    }
    run(writer_,
        "CREATE TABLE assets(id INTEGER PRIMARY KEY, name TEXT COLLATE NOCASE, notes TEXT, thumbnail BLOB);"
        "CREATE INDEX by_name ON assets(name);"
        "CREATE VIRTUAL TABLE words USING fts5(notes, content=assets, content_rowid=id, tokenize=trigram)");
  }
  // Statements are finalized before their connections close, and folder_, being a member, goes
  // after this body.
  ~Sqlite() {
    for (const auto* const statements : {&readerStatements_, &writerStatements_}) {
      for (const auto& [sql, statement] : *statements) sqlite3_finalize(statement);
    }
    for (sqlite3* connection : {reader_, writer_}) sqlite3_close(connection);
  }

  void load(Assets& assets, int32_t count) {
    beginMany();
    for (; count > 0; --count) insert(assets.next());
    save();
    // The reader's connection sees the new rows only after the commit in save(). The order by name
    // is kept in memory and not updated later: added records do not appear in pages, and deleted
    // ones stay as IDs without a row.
    for (sqlite3_stmt* ids = statement(reader_, "SELECT id FROM assets ORDER BY name");
         sqlite3_step(ids) == SQLITE_ROW;) {
      order_.push_back(sqlite3_column_int(ids, 0));
    }
  }
  int32_t insert(const Asset& asset) {
    const Transaction transaction(*this);
    sqlite3_stmt* row = statement(writer_, "INSERT INTO assets VALUES(NULL, ?, ?, ?)");
    bind(row, 1, asset.name);
    bind(row, 2, asset.notes);
    sqlite3_bind_blob(row, 3, asset.thumbnail.data(), static_cast<int>(asset.thumbnail.size()), SQLITE_STATIC);
    sqlite3_step(row);
    const auto id = static_cast<int32_t>(sqlite3_last_insert_rowid(writer_));
    enterWords(id);
    return id;
  }
  void change(int32_t id, const std::string& notes) {
    const Transaction transaction(*this);
    // The old words must leave the index while assets still holds the old notes, because
    // dropWords() reads them there. For the same reason enterWords() comes after the update.
    dropWords(id);
    sqlite3_stmt* row = statement(writer_, "UPDATE assets SET notes = ?2 WHERE id = ?1");
    bind(row, 2, notes);
    step(row, id);
    enterWords(id);
  }
  void remove(int32_t id) {
    const Transaction transaction(*this);
    dropWords(id);
    step(statement(writer_, "DELETE FROM assets WHERE id = ?1"), id);
  }

  void beginMany() {
    run(writer_, "BEGIN IMMEDIATE");
    isMany_ = true;
  }
  void save() {
    // Without a beginMany() before it this does nothing, as a COMMIT outside a transaction would
    // be an error.
    if (std::exchange(isMany_, false)) run(writer_, "COMMIT");
  }

  void showPage(uint32_t random) {
    const size_t first = random % (order_.size() - kPage);
    for (size_t at = first; at < first + kPage; ++at) {
      sqlite3_stmt* row = statement(reader_, "SELECT name, thumbnail FROM assets WHERE id = ?1");
      sqlite3_bind_int(row, 1, order_[at]);
      if (sqlite3_step(row) == SQLITE_ROW) benchmark::DoNotOptimize(sqlite3_column_blob(row, 1));
      // Ends the read, so that the next page sees newer commits, and makes the statement ready for
      // another ID. The blob's pointer is not valid beyond this.
      sqlite3_reset(row);
    }
  }

 private:
  // Gives a single change a transaction of its own, committed as the method returns. Between
  // beginMany() and save() it does nothing, because SQLite does not nest BEGIN. Row and words thus
  // change together either way.
  struct Transaction {
    explicit Transaction(Sqlite& store) : store(store), isOwn(!store.isMany_) {
      if (isOwn) run(store.writer_, "BEGIN IMMEDIATE");
    }
    ~Transaction() {
      if (isOwn) run(store.writer_, "COMMIT");
    }
    Sqlite& store;
    const bool isOwn;
  };

  static void run(sqlite3* connection, const char* sql) {
    EXPECT_EQ(sqlite3_exec(connection, sql, nullptr, nullptr, nullptr), SQLITE_OK) << sqlite3_errmsg(connection);
  }
  static void bind(sqlite3_stmt* row, int place, const std::string& text) {
    sqlite3_bind_text(row, place, text.c_str(), -1, SQLITE_STATIC);
  }
  // For statements that have the ID as ?1 and return no rows. Other values must be bound before
  // the call, and their text must live until it returns.
  static void step(sqlite3_stmt* row, int32_t id) {
    sqlite3_bind_int(row, 1, id);
    EXPECT_EQ(sqlite3_step(row), SQLITE_DONE);
    sqlite3_reset(row);
  }
  // Prepares each text once for a connection and keeps it until the destructor. The map's keys are
  // views that own no characters, so pass string literals.
  sqlite3_stmt* statement(sqlite3* connection, const char* sql) {
    sqlite3_stmt*& found = (connection == reader_ ? readerStatements_ : writerStatements_)[sql];
    if (!found) {
      EXPECT_EQ(sqlite3_prepare_v2(connection, sql, -1, &found, nullptr), SQLITE_OK) << sqlite3_errmsg(connection);
    }
    return found;
  }
  void enterWords(int32_t id) {
    step(statement(writer_, "INSERT INTO words(rowid, notes) SELECT id, notes FROM assets WHERE id = ?1"), id);
  }
  void dropWords(int32_t id) {
    // An index with external content cannot look up what it once stored, so FTS5's 'delete'
    // command has to be given the same notes that were entered.
    step(statement(writer_,
                   "INSERT INTO words(words, rowid, notes) SELECT 'delete', id, notes FROM assets WHERE id = ?1"),
         id);
  }

  TempFolder folder_;
  sqlite3* writer_ = nullptr;
  sqlite3* reader_ = nullptr;
  std::map<std::string_view, sqlite3_stmt*> writerStatements_;
  std::map<std::string_view, sqlite3_stmt*> readerStatements_;
  std::vector<int32_t> order_;
  bool isMany_ = false;
};

template <class Store>
struct Loaded {
  Loaded() { store.load(assets, recordCount()); }
  // One store of each kind is loaded at its first use and then shared by the benchmarks, so
  // additions, changes and deletions carry over from one to the next.
  static Loaded& get() {
    startTestRuntime();
    static Loaded loaded;
    return loaded;
  }
  /// Spread over the records with a long text.
  int32_t nextWithLongText() {
    constexpr int32_t kStep = 37 * kLongTextInterval;
    // Steps by 370 and, at the end, starts over ten further on. With 1,000,000 records it gives
    // 380, 750 and so on up to 999,750; then 999,750 % 370 + 10 = 20 begins the next pass. No ID
    // comes twice until 37 passes are through, which matters for deleting.
    last = last + kStep < recordCount() ? last + kStep : last % kStep + kLongTextInterval;
    return last;
  }

  Assets assets;
  Store store;
  int32_t last = kLongTextInterval;
};

/// Shows one page after the other, and notes the longest that one took.
template <class Store>
class Reader {
 public:
  explicit Reader(Store& store) : store_(store) {}

  // The join comes before the read, because longest_ is a plain double that the thread writes.
  // Call it once: a second join would throw.
  double longestWait() {
    thread_.request_stop();
    thread_.join();
    return longest_;
  }

 private:
  void run(const std::stop_token& stop) {
    std::mt19937 random(3);
    while (!stop.stop_requested()) {
      const auto start = Clock::now();
      store_.showPage(random());
      longest_ = std::max(longest_, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
      // The pause between pages lies outside the measured time.
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  }

  Store& store_;
  double longest_ = 0;
  // Must stay the last member. The thread starts during construction and uses the two members
  // above, and at destruction it is stopped and joined before they go.
  std::jthread thread_{[this](const std::stop_token& stop) { run(stop); }};
};

enum class Step { kAdd, kChange, kDelete };

template <class Store>
void work(Loaded<Store>& loaded, Step step) {
  if (step == Step::kAdd) loaded.store.insert(loaded.assets.next());
  if (step == Step::kChange) loaded.store.change(loaded.nextWithLongText(), loaded.assets.longText());
  if (step == Step::kDelete) loaded.store.remove(loaded.nextWithLongText());
}

template <class Store, Step step>
void One(benchmark::State& state) {
  auto& loaded = Loaded<Store>::get();
  double longest = 0;
  // The reader starts after get() has loaded the store, so its waits do not include the load.
  Reader reader(loaded.store);
  for (auto _ : state) {
    const auto start = Clock::now();
    work(loaded, step);
    longest = std::max(longest, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  // The reader goes on during this second, so a wait caused by late saving still counts.
  std::this_thread::sleep_for(std::chrono::seconds(1));  // until what is left has been saved
  state.counters["writer_max_ms"] = longest;
  state.counters["reader_max_ms"] = reader.longestWait();
}

template <class Store, Step step>
void Many(benchmark::State& state) {
  constexpr int kMany = 5000;
  auto& loaded = Loaded<Store>::get();
  Reader reader(loaded.store);
  for (auto _ : state) {
    loaded.store.beginMany();
    // All 5000 changes lie between one beginMany() and one save(), and the benchmark's own time
    // covers them together with the save.
    for (int done = 0; done < kMany; ++done) work(loaded, step);
    loaded.store.save();
  }
  state.counters["reader_max_ms"] = reader.longestWait();
}

template <Step step>
void measure(const std::string& name) {
  const auto run = [](const std::string& what, void (*work)(benchmark::State&), int times) {
    // Real time, because waiting for the disk or for a lock uses no processor time.
    benchmark::RegisterBenchmark(what.c_str(), work)->Iterations(times)->UseRealTime()->Unit(benchmark::kMillisecond);
  };
  run("One" + name + "/ours", One<Ours, step>, 300);
  run("One" + name + "/sqlite", One<Sqlite, step>, 300);
  run("Many" + name + "/ours", Many<Ours, step>, 1);
  run("Many" + name + "/sqlite", Many<Sqlite, step>, 1);
}

// Initializing this constant registers the benchmarks before main() runs. Deleting is registered
// last, so that in a full run the changes still find their records.
const int kRegistered = [] {
  measure<Step::kAdd>("Added");
  measure<Step::kChange>("Changed");
  measure<Step::kDelete>("Deleted");
  return 0;
}();

}  // namespace
