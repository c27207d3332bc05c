// Any bytes as the prefetch request of a client. What is accepted can be walked, and survives being sent again.
#include <cstdlib>

#include "access/collections/prefetch_request.h"
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "tests/support/test_runtime.h"

namespace {

/// The first bytes give the grid's size and the rest its lists and bits, so that most inputs get past the pack.
CInterfacePtr<IPack> requestOf(std::span<const uint8_t> bytes) {
  constexpr size_t kHeader = 4;
  if (bytes.size() < kHeader) return nullptr;
  const auto sizeFrom = [](uint8_t value, uint8_t shift) {
    return static_cast<int32_t>(uint32_t{value} << shift % 32);
  };
  const auto rest = bytes.subspan(kHeader);
  const std::vector<int32_t> records(rest.begin(), rest.begin() + rest.size() / 2);
  const std::vector<int32_t> fields(rest.begin() + rest.size() / 2, rest.end());
  return packs::record("prRL"_fcc, records, "prFL"_fcc, fields, "prMF"_fcc, fields, "prMX"_fcc,
                       std::vector<uint8_t>(rest.begin(), rest.end()), "prMW"_fcc, sizeFrom(bytes[0], bytes[1]),
                       "prMH"_fcc, sizeFrom(bytes[2], bytes[3]));
}

void check(IPack* pack) {
  CPrefetchRequest request;
  if (!pack || FAILED(request.readFromPack(pack))) return;
  CInterfacePtr<IPack> sent;
  CPrefetchRequest again;
  if (FAILED(request.writeToPack(sent.out())) || FAILED(again.readFromPack(sent))) std::abort();
  for (int32_t row = 0; row < request.getRecordCount(); ++row) {
    for (int32_t column = 0; column < request.getFieldCount(); ++column) {
      if (request.isFieldWanted(row, column) != again.isFieldWanted(row, column)) std::abort();
    }
  }
}

}  // namespace

Inputs makeSeeds() {
  const Input grid = {3, 0, 2, 0, 1, 2, 3, 7, 8, 9};
  return {grid, packs::bytes(requestOf(grid))};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorSilencer silence;
  check(newPack({data, size}));
  check(requestOf({data, size}));
  return 0;
}
