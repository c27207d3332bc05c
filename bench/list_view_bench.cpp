// What the user does in a virtual list must not take much longer with a million rows than with a thousand. Each step
// includes its painting, and "asked" counts the fields that the owner had to supply for it.
#include <benchmark/benchmark.h>

#include "framework/events/event.h"
#include "platform/gui/event_loop.h"
#include "tests/support/root_view.h"
#include "tests/support/test_runtime.h"
#include "ui/list/list_view.h"

namespace {

using Step = void (*)(CUI_Listview& list, bool forward);

void scrollPage(CUI_Listview& list, bool forward) {
  list.HandleWinProcMessage({.code = gui::MessageCode::kVerticalScroll,
                             .scroll = forward ? gui::ScrollCode::kPageDown : gui::ScrollCode::kPageUp});
}

void pressEnd(CUI_Listview& list, bool forward) { list.OnKeyDown(forward ? gui::kKeyEnd : gui::kKeyHome, ZT_Event()); }

void selectAll(CUI_Listview& list, bool forward) { list.ExternalFastSelectAll(forward); }

/// From the first row to one of the last.
void shiftClick(CUI_Listview& list, bool forward) {
  list.VScrollTo(list.GetItemCount(), true);
  list.HandleWinProcMessage({.code = gui::MessageCode::kLeftButtonDown,
                             .window = list.GetPlatformWindow(),
                             .position = {20, forward ? 500 : 100},
                             .keyState = gui::kShift});
}

void virtualList(benchmark::State& state, Step step) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  startTestRuntime();
  RootView root({800, 600});
  auto& list = *new CUI_Listview(&root, nullptr, {0, 0, 800, 600}, true);
  for (int32_t column = 0; column < 4; ++column) list.InsertColumn(column, {.title = "Field", .width = 180});
  double asked = 0;
  list.SetItemInfoFuncs([&asked](int32_t item, int32_t, tListItemRec*, CXString& text, auto...) {
    ++asked;
    text = CXString::formatted("Row %07d", item);
  });
  list.InsertItems(0, static_cast<int32_t>(state.range(0)));
  list.SelectOne(0);
  gui::processEvents(false);

  asked = 0;
  bool forward = false;
  for (auto _ : state) {
    forward = !forward;
    step(list, forward);
    list.DoPortUpdate();
  }
  state.counters["asked"] = benchmark::Counter(asked, benchmark::Counter::kAvgIterations);
}

void rowCounts(benchmark::internal::Benchmark* run) { run->Arg(1'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond); }

BENCHMARK_CAPTURE(virtualList, page, scrollPage)->Apply(rowCounts);
BENCHMARK_CAPTURE(virtualList, end, pressEnd)->Apply(rowCounts);
BENCHMARK_CAPTURE(virtualList, selectAll, selectAll)->Apply(rowCounts);
BENCHMARK_CAPTURE(virtualList, shiftClick, shiftClick)->Apply(rowCounts);

}  // namespace
