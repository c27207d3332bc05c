// Shutdown must be linear, also when the objects to stop lie behind those of another class.
#include <benchmark/benchmark.h>

#include <vector>

#include "services/heap/object_heap.h"

namespace {

struct Held final : CObjectHeap {
  explicit Held(const char* className) : CObjectHeap(className) {}
  void reset() override {}
};

void stopHeldObjects(benchmark::State& state) {
  std::vector<CRefPtr<Held>> objects;
  for (auto _ : state) {
    state.PauseTiming();
    objects.clear();
    for (int64_t index = 0; index < state.range(); ++index) {
      objects.push_back(makeObject<Held>(index < state.range() / 2 ? "Field" : "Record"));
    }
    state.ResumeTiming();
    CObjectHeap::stop("Field");
    CObjectHeap::stop(nullptr);
  }
}
BENCHMARK(stopHeldObjects)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace
