// How long somebody who saves a record of a served catalog waits while guests search it for whatever takes longest:
// 200,000 records, every tenth with a long text. FOLIONIX_BENCH_RECORDS asks for another number.
#include <benchmark/benchmark.h>

#include <thread>

#include "access/collections/remote/served_collections_test_support.h"
#include "bench/texts.h"
#include "tests/support/test_runtime.h"

using namespace collections_testing;

namespace {

using Clock = std::chrono::steady_clock;

constexpr int32_t kText = 22;
constexpr int32_t kLongTextInterval = 10;

// The number must be positive, because saveBesideGuests divides by it. `atoi` returns 0 for text
// that is no number.
int32_t recordCount() {
  const char* wanted = std::getenv("FOLIONIX_BENCH_RECORDS");
  return wanted ? std::atoi(wanted) : 200'000;
}

// The catalog that all guests search. The text field and its index exist before the records come,
// and the service starts last, when the library is full.
struct Served {
  Served() {
    Member& member = library.members[0];
    EXPECT_OK(member.table()->addField(kText, u"Text", {BaseType::kString, {}}));
    EXPECT_OK(member.table()->setFieldIndexKind(kText, index_bits::kSuffixes));
    EXPECT_OK(member.table()->buildFieldIndexNoFlag(kText, nullptr, false));
    for (int32_t i = 0; i < recordCount(); ++i) {
      // Records 0, 10, 20 and so on get the long text, which makes 20,000 of 200,000.
      const bool isLong = i % kLongTextInterval == 0;
      member.add(kRank, i, kWord, CXString(texts.text(2)), kText, CXString(texts.text(isLong ? 150 : 3)));
    }
    member.as<IQorDB>()->saveAtOnce();                             // As every server does.
    EXPECT_OK(member.table()->updateRecord(1, record(kRank, 1)));  // Enters the words that loading has left.
    service.emplace(library);
  }

  static Served& get() {
    startTestRuntime();
    // Made once for all wishes, since filling it takes long, and never destroyed, so nothing is
    // taken down while the process exits.
    static Served& served = *new Served;
    return served;
  }

  Texts texts;
  Library library{1};
  // Optional, so that it can be made at the end of the constructor instead of before its body.
  std::optional<Service> service;
};

// Joins the same condition `count` times with "or", which gives a query that is long but finds no
// more than a single condition.
CInterfacePtr<IQuery> many(int32_t count, int32_t field, QueryOperator op, const CXString& text) {
  auto query = newQuery(table_name::kAssetRecords);
  for (int32_t i = 0; i < count; ++i) query = with(query, kOr, field, op, text);
  return query;
}

using Wish = std::function<void(ICollection* records)>;

void find(ICollection* records, const CInterfacePtr<IQuery>& query) {
  records->findByQuery(query);
  uerIgnoreError();
}

// What the guests search for, under the names that the benchmarks get.
const std::pair<const char*, Wish> kWishes[] = {
    {"phrase", [](ICollection* records) { find(records, where(kText, kContains, CXString("e a"))); }},
    {"letter", [](ICollection* records) { find(records, where(kText, kContains, CXString("e"))); }},
    {"phrases", [](ICollection* records) { find(records, many(200, kText, kContains, "e a")); }},
    {"letters", [](ICollection* records) { find(records, many(200, kText, kContains, "e")); }},
    {"ranges", [](ICollection* records) { find(records, many(2000, kWord, kBeginsWith, "a")); }},
    {"sort",
     [](ICollection* records) {
       // At first this leaves out just the ranks 0 to 10, so nearly all records are then sorted,
       // by one field and by the other.
       find(records, where(kRank, kGreater, 10));
       records->sortByField(kWord);
       records->sortByField(kRank);
     }},
    {"all", [](ICollection* records) { records->findAll(); }},
};

// Four guests repeat one search on threads of their own, while this thread saves a record about
// every 20 ms and notes how long each save takes. The longest wait matters as much as the mean.
void saveBesideGuests(benchmark::State& state, const Wish& wish) {
  constexpr int32_t kGuests = 4;
  Served& served = Served::get();
  Member& member = served.library.members[0];
  const auto table = member.table();
  std::atomic<int64_t> searches = 0;
  std::atomic<bool> ends = false;
  std::vector<CInterfacePtr<ITarget>> connections;
  std::vector<std::thread> guests;
  for (int32_t i = 0; i < kGuests; ++i) {
    connections.push_back(served.service->logOn("guest"));
    // The guest gets its own copy of the connection, since the vector may move its elements as it
    // grows. Everything else is taken by reference, so the threads must be joined before this
    // function returns.
    guests.emplace_back([&, connection = connections.back()] {
      const auto catalog = served.service->openCatalog(connection, member.id);
      const auto records = openCollection(catalog);
      // `ends` is looked at between searches, so a search that has begun is not stopped by it.
      for (; !ends; ++searches) wish(records);
      uerIgnoreError();
    });
  }
  // Gives the guests time to log on, open their collections and begin to search.
  std::this_thread::sleep_for(std::chrono::milliseconds(300));
  double longest = 0;
  int32_t id = 0;
  const auto end = Clock::now() + std::chrono::seconds(8);
  double total = 0;
  for (auto _ : state) {
    // One iteration saves until eight seconds have passed. A second would find the end already
    // behind it and save nothing.
    while (Clock::now() < end) {
      const auto start = Clock::now();
      // Goes through the IDs from 1 to the number of records and then begins again at 1.
      id = id % recordCount() + 1;
      EXPECT_OK(table->updateRecord(id, record(kRank, id + 5)));
      const double took = std::chrono::duration<double, std::milli>(Clock::now() - start).count();
      longest = std::max(longest, took);
      total += took;
      state.counters["saved"] += 1;
      // Outside the measured span, so the pause is not part of any wait.
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
  }
  state.counters["wait_max_ms"] = longest;
  state.counters["wait_mean_ms"] = total / state.counters["saved"];
  // Read before the guests are told to stop. It includes searches completed during the 300 ms
  // before the first save.
  state.counters["searches"] = static_cast<double>(searches);
  // Set before the connections close, so that a guest whose search returns finds the flag and
  // leaves its loop. The joins come last, because the guests still use the variables of this
  // function.
  ends = true;
  for (const auto& connection : connections) connection->closeConnection();
  for (std::thread& guest : guests) guest.join();
}

// The initializer registers one benchmark for each wish before main starts, with names such as
// SaveBeside/phrase. It has to stand below kWishes, since such initializers run from top to
// bottom.
const int kRegistered = [] {
  for (const auto& [name, wish] : kWishes) {
    benchmark::RegisterBenchmark((std::string("SaveBeside/") + name).c_str(), saveBesideGuests, wish)
        ->Iterations(1)
        ->UseRealTime()
        ->Unit(benchmark::kMillisecond);
  }
  return 0;
}();

}  // namespace
