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
  EXPECT_EQ(sink->registerTo(newPack()), E_NOINTERFACE);

  ASSERT_OK(sink->registerTo(catalog.get()));
  catalog.addCategory(u"Birds");
  EXPECT_OK(events->categoryDeleted(1));
  EXPECT_OK(events->categoryTreeReset());
  ASSERT_OK(sink->unregister());
  catalog.addCategory(u"Too late");
  EXPECT_FAILS(sink->unregister(), ClassesError::kNotRegistered);

  EXPECT_TRUE(seen.empty());
  runMainThreadActions();
  EXPECT_THAT(seen, ElementsAre(CXString(u"Birds"), CXString(u"reset")));
}

TEST(NotifySink, EventsOfFourThreadsArriveOnceAndInOrderWhileSinksLeave) {
  constexpr int32_t kThreads = 4;
  constexpr int32_t kEvents = 2000;
  using Seen = std::array<std::vector<int32_t>, kThreads>;
  const auto note = [](void* seen, int32_t id) { (*static_cast<Seen*>(seen))[id / kEvents].push_back(id % kEvents); };

  const TestCatalog catalog;
  std::array<Seen, 6> seen;
  std::vector<CInterfacePtr<CNotifyTableRecords>> sinks;
  for (Seen& one : seen) {
    sinks.push_back(makeObject<CNotifyTableRecords>(Delivery::kMainThread, &one, nullptr, +note, nullptr));
    ASSERT_OK(sinks.back()->registerTo(catalog.table()));
  }
  {
    std::vector<std::jthread> threads;
    for (int32_t thread = 0; thread < kThreads; ++thread) {
      threads.emplace_back([&, thread] {
        for (int32_t event = 0; event < kEvents; ++event) {
          for (INotifyTableRecords* sink : sinks) sink->recordUpdated(thread * kEvents + event);
        }
      });
    }
    for (size_t leaving = 1; leaving < sinks.size(); ++leaving) {
      waitAndRunMainThreadActions(10);
      EXPECT_OK(sinks[leaving]->unregister());
    }
  }
  runMainThreadActions();
  EXPECT_OK(sinks[0]->unregister());

  for (const auto& ofThread : seen[0]) EXPECT_EQ(std::ssize(ofThread), kEvents);
  for (const Seen& ofSink : seen) {
    for (const auto& events : ofSink) {
      for (int32_t index = 0; index < std::ssize(events); ++index) ASSERT_EQ(events[index], index);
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
      static_cast<Listener*>(static_cast<IUnknown*>(context))->paths = {changed, listened};
    };
    const auto sink = makeObject<CNotifyPrefs>(
        Delivery::kMainThread, CNotifyPrefs::Context{listener->unknown(), tRefConType::kComponent, false, held}, note);
    sink->registerTo(local.session);
    ASSERT_OK(sink->addPreferencesChangeListenerPath(u"/SSET"));
    ASSERT_TRUE(local.session->saveOptionsPack(u"/SSET/WrkS", newListPack()));
    ASSERT_OK(sink->unregister());

    const auto references = [&] { return listener->AddRef(), listener->Release(); };
    EXPECT_EQ(references(), held ? 2u : 1u);
    runMainThreadActions();
    EXPECT_EQ(references(), 1u);
    EXPECT_EQ(listener->paths, (held ? Texts{u"/SSET/WrkS", u"/SSET"} : Texts{}));
  }
}

}  // namespace
