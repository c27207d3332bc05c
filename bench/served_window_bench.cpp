// How many requests a window with a served catalog sends, one after the other: over a slow line they take all the time.
// The counts depend neither on the machine nor on the line. The limits are 50 for opening, 20 for a search until its
// first thumbnails, 4 for the next record in the information panel, 4 for each small picture that is cataloged, and 10
// for rating, labelling or deleting 100 selected records.
#include <benchmark/benchmark.h>

#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_sub_view.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_operations.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "cataloging/assets/file_asset_collection.h"
#include "cataloging/run/cataloger.h"
#include "framework/commander/commands.h"
#include "interfaces/network/request_count.h"
#include "model/session/app_env.h"
#include "operations/selection/selection_helper.h"
#include "tests/served/served_collection.h"
#include "tests/support/gui.h"
#include "tests/support/test_runtime.h"

using records_testing::require;

namespace {

constexpr int kRecords = 200;
constexpr int kNewPictures = 200;
constexpr int kChangedAtOnce = 100;

class Desk : public ServedCollection {
 public:
  Desk() {
    copies("photos", kRecords);
    makeCatalog("Trip", "photos");
    start();
  }
  ~Desk() override {
    window->DoClose();
    program.handleEvents();
    server->reset();
    stop();
  }

  void open() {
    const auto collection = connect(address_, &server);
    program.frame->SetSize({1400, 1000});
    window = new CCollectionWindow(&program.application);
    require(window->OpenCollection(collection, nullptr));
  }

  static int64_t countRequests() {
    int64_t count = 0;
    CPictara::g_pIConnectionManager.as<IRequestCount>()->getRequestCount(&count);
    return count;
  }

  /// Runs the step, and the event loop until the window has nothing more to ask. Answers how many requests that took.
  template <class Step>
  int64_t requestsOf(const Step& step) {
    using namespace std::chrono_literals;
    const int64_t before = countRequests();
    step();
    int64_t known = -1;
    while (std::exchange(known, countRequests()) != countRequests()) {
      for (const auto end = std::chrono::steady_clock::now() + 1s; std::chrono::steady_clock::now() < end;) {
        program.application.HandleNextEvent(false);
        if (window) records().DoPortUpdate();
      }
    }
    return countRequests() - before;
  }

  CRecordListView& records() const { return *window->GetCurrentRecordView()->GetRecordList(); }

  void selectMany() {
    requestsOf([&] {
      const CCollectionData data(window->GetCollection(), [] {});
      records().SelectRecords(data.GetRecordsAt(0, kChangedAtOnce));
      records().BroadcastSelectionChanged();
    });
  }
  void command(int32_t command) const {
    record_operations::run(command, CCollectionData(window->GetCollection(), [] {}));
  }
  void deleteSelected() const {
    require(CSelectionHelper(window->GetCollection(), nullptr, true, nullptr).DeleteSelectedAssetTags(false));
  }

  /// As a worker does, but in this process, which counts its own requests only.
  void catalogFiles(const std::string& folder) const {
    CRefPtr<CCatalogCollection> catalog;
    CAppEnv* env = nullptr;
    require(window->GetCollection()->getCatalogCollection(0, catalog.out()) &&
            window->GetSession()->getDefaultAppEnvByICatalog(catalog->peekICatalog(), &env));
    const auto files = makeObject<CFileAssetCollection>(env);
    files->addFile(folder_ / folder);
    require(CCataloger(env, catalog->peekICatalog(), catalog->peekICategories())
                .CatalogAssets(catalog->peekIAssetTagCollection(), files, {}, 0, nullptr, nullptr,
                               CCataloger::kNoCategory, false, nullptr));
  }

  using ServerFixture::copies;
  void TestBody() override {}

  TestProgram program;
  CRefPtr<CServer> server;
  CCollectionWindow* window = nullptr;
};

void useServedCatalog(benchmark::State& state) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  startTestRuntime();
  const records_testing::StartedModel model;
  Desk desk;
  desk.copies("more", kNewPictures);
  for (auto _ : state) {
    state.counters["open"] = desk.requestsOf([&] { desk.open(); });
    state.counters["search"] = desk.requestsOf([&] { desk.window->GetCurrentRecordView()->QuickSearch("1"); });
    desk.requestsOf([&] {
      desk.records().SetSelectItem(2, true);
      desk.records().BroadcastSelectionChanged();
    });
    const auto* panel =
        dynamic_cast<CInfoSubView*>(desk.window->FindMiniView(CInfoSubView::ViewID(LayoutKind::kRecords)));
    constexpr int kSteps = 5;
    state.counters["next"] = desk.requestsOf([&] {
      for (int step = 0; step < kSteps; ++step) {
        desk.requestsOf([&] { panel->GetInfoView()->DoMenuCommand(kCmd_NextItem); });
      }
    }) / double{kSteps};
    desk.selectMany();
    state.counters["rate"] = desk.requestsOf([&] { desk.command(kCmd_RatingFirst + 3); });
    state.counters["label"] = desk.requestsOf([&] { desk.command(kCmd_LabelFirst + 2); });
    state.counters["delete"] = desk.requestsOf([&] { desk.deleteSelected(); });
    state.counters["catalog"] = desk.requestsOf([&] { desk.catalogFiles("more"); }) / double{kNewPictures};
  }
}

BENCHMARK(useServedCatalog)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
