/*
 * Checks that sinks carry catalog events and option changes to plain callbacks, in order and with
 * their own copies of the arguments. Each test collects into local objects through the context
 * pointer and runs the posted actions itself, so it can tell what is still queued from what has
 * been delivered. The cases go from one thread, through four adding threads with sinks leaving
 * meanwhile, to contexts that posted changes do or do not hold.
 */
#include <algorithm>
#include <thread>

#include "base/thread/main_thread.h"
#include "services/preferences/preferences_test_support.h"
#include "services/sinks/catalog_sinks.h"
#include "services/sinks/notify_prefs.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"

namespace {

using testing::ElementsAre;
using Texts = std::vector<CXString>;

TEST(NotifySink, PostsCopiesOfWhatARealCatalogTellsIt) {
  const TestCatalog catalog;
  Texts seen;
  const auto onAdded = [](void* texts, int32_t, int32_t, CategoryType, const CXString& name) {
    static_cast<Texts*>(texts)->push_back(name);
  };
  const auto onReset = [](void* texts) { static_cast<Texts*>(texts)->push_back(u"reset"); };
  const auto sink = makeObject<CNotifyDBCategories>(Delivery::kMainThread, &seen, +onAdded, nullptr, nullptr, nullptr,
                                                    nullptr, nullptr, nullptr, +onReset);
  const auto events = sink.as<INotifyDBCategories>();
  EXPECT_FAILS(events->categoryTreeReset(), ClassesError::kNotRegistered);
  // A pack is no `IUpdateSource`, so `registerTo` stops before it marks the sink as registered,
  // and the sink can still join the catalog below.
  EXPECT_EQ(sink->registerTo(newPack()), E_NOINTERFACE);

  ASSERT_OK(sink->registerTo(catalog.get()));
  catalog.addCategory(u"Birds");
  // The callback for this event is null: the call succeeds and leaves no entry in `seen`.
  EXPECT_OK(events->categoryDeleted(1));
  EXPECT_OK(events->categoryTreeReset());
  ASSERT_OK(sink->unregister());
  catalog.addCategory(u"Too late");
  EXPECT_FAILS(sink->unregister(), ClassesError::kNotRegistered);

  // All of this ran on one thread, yet nothing has arrived: `kMainThread` queues even then. The
  // two events queued before `unregister` come with the next line, while "Too late" was never
  // queued.
  EXPECT_TRUE(seen.empty());
  runMainThreadActions();
  EXPECT_THAT(seen, ElementsAre(CXString(u"Birds"), CXString(u"reset")));
}

TEST(NotifySink, ChangesOfFourThreadsArriveOnceAndInOrderWhileSinksLeave) {
  using IDs = std::vector<int32_t>;
  constexpr size_t kRecordsPerThread = 150;
  constexpr size_t kRecordsBetweenLeavers = 80;
  const auto note = [](void* seen, int32_t id) {
    // All callbacks run on the main thread, which is why `seen` needs no lock although four
    // threads add records.
    EXPECT_TRUE(isMainThread());
    static_cast<IDs*>(seen)->push_back(id);
  };
  const TestCatalog catalog;
  // Declared before `sinks`, so that the vectors outlive the registrations that point to them.
  std::array<IDs, 6> seen;
  std::array<SinkRegistration<CNotifyTableRecords>, seen.size()> sinks;
  for (size_t index = 0; index < sinks.size(); ++index) {
    ASSERT_TRUE(sinks[index].listenTo(catalog.table(), Delivery::kMainThread, &seen[index], +note, nullptr, nullptr));
  }

  std::array<IDs, 4> added;
  std::vector<std::jthread> threads;
  // Each thread writes to its own vector, which is read only after the threads have been joined.
  for (IDs& own : added) {
    threads.emplace_back([&] {
      while (own.size() < kRecordsPerThread) own.push_back(catalog.addRecord(u"Bird"));
    });
  }
  // Sink 1 leaves once sink 0 has seen 80 ids, sink 5 at 400. The threads add 600 in all, so the
  // awaited number is always reached.
  for (size_t leaving = 1; leaving < sinks.size(); ++leaving) {
    while (seen[0].size() < leaving * kRecordsBetweenLeavers) waitAndRunMainThreadActions(10);
    sinks[leaving].reset();
  }
  // Clearing joins the threads. Only then is the queue complete, and the next line can drain it.
  threads.clear();
  runMainThreadActions();

  EXPECT_EQ(seen[0].size(), added.size() * kRecordsPerThread);
  for (const IDs& ofSink : seen) {
    for (const IDs& ofThread : added) {
      IDs arrived = ofSink;
      // Keeps the ids that this thread added. The binary search relies on a thread getting its ids
      // in ascending order.
      std::erase_if(arrived, [&](int32_t id) { return !std::ranges::binary_search(ofThread, id); });
      // Duplicates could make `arrived` longer than `ofThread`, and the range built below would
      // then run past its end.
      ASSERT_LE(arrived.size(), ofThread.size());
      // A sink that left early must have a prefix of each thread's ids. Of 3, 7, 9 it may hold 3,
      // 7 but not 3, 9, which would mean a lost event.
      EXPECT_EQ(arrived, IDs(ofThread.begin(), ofThread.begin() + std::ssize(arrived)));
    }
  }
}

TEST(NotifyPrefs, PostedChangesOutliveUnregisteringOnlyWhenTheyHoldTheContext) {
  struct Listener : ComObject<IUnknown> {
    Texts paths;
  };
  const PreferencesSession local;
  for (const bool held : {false, true}) {
    const auto listener = makeObject<Listener>();
    const CNotifyPrefs::TwoPathProc note = [](void* context, const CXString& changed, const CXString& listened) {
      // The context went in as an `IUnknown*`, so it must be cast back to that type before the
      // step down to `Listener`.
      static_cast<Listener*>(static_cast<IUnknown*>(context))->paths = {changed, listened};
    };
    const auto sink = makeObject<CNotifyPrefs>(
        Delivery::kMainThread, CNotifyPrefs::Context{listener->unknown(), tRefConType::kComponent, false, held}, note);
    sink->registerTo(local.session);
    ASSERT_OK(sink->addPreferencesChangeListenerPath(u"/SSET"));
    ASSERT_TRUE(local.session->saveOptionsPack(u"/SSET/WrkS", newListPack()));
    ASSERT_OK(sink->unregister());

    // The pair leaves the count as it was, and `Release` returns it. While a posted change holds
    // the listener it is 2, otherwise 1.
    const auto references = [&] { return listener->AddRef(), listener->Release(); };
    EXPECT_EQ(references(), held ? 2u : 1u);
    runMainThreadActions();
    EXPECT_EQ(references(), 1u);
    EXPECT_EQ(listener->paths, (held ? Texts{u"/SSET/WrkS", u"/SSET"} : Texts{}));
  }
}

}  // namespace
