// Any bytes as a pack: reading, repairing, converting and changing it, and taking it for a category tree or LZW data.
#include <cstdlib>
#include <numeric>

#include "base/categories/keyword_pack.h"
#include "base/codec/lzw.h"
#include "base/error/debug.h"
#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "fuzz/fuzz_target.h"

namespace {

// Runs the reading functions and then the changing ones on a pack that may be unsound, as its
// bytes were copied without a check.
void readAndChange(Pack& pack) {
  dbgDumpPack(pack.get());
  for (const PackItem& item : pack.view()) {
    OwnedHandle value;
    upkRecGetIsoHdl(pack.get(), item.key, value.out());
    upkListGetIndHdl(pack.get(), pack.view().count() - 1, nullptr, value.out());
  }
  KeywordList* list = nullptr;
  // The list belongs to the caller, so a KeywordListPtr takes it over for the length of the count.
  if (dkwPackToList(pack.get(), &list)) dkwCountKeywords(KeywordListPtr(list).get(), true);
  pack.putPack(pack.view().begin()->key, pack);
  upkListInsertPack(pack.get(), 1, pack.get());
  upkListDeleteItem(pack.get(), 0);
}

// Swapping there and back must give the same bytes again. A pack may refuse the first swap, but
// once that has worked, a failing second one or any difference ends the program.
void checkSwapUndoesItself(const Pack& sound) {
  const Pack copy = Pack::copyOf(sound);
  if (!upkSwap(copy.get(), false)) return;
  if (!upkSwap(copy.get(), true) || !ummEqualHandle(copy.get(), sound.get())) std::abort();
}

}  // namespace

Inputs makeSeeds() {
  using Numbers = std::vector<int32_t>;
  Pack list = Pack::list();
  for (const char16_t* name : {u"Places", u"Europe", u"Alias"}) list.appendString(name);
  // Three categories, one per place in the arrays: Places and Alias have level 1, and Europe has
  // level 2 with the ID of Places, 1, in PAR#. Only the third has kwAlias, and ORG# holds a single
  // number, 2, the ID of Europe.
  const auto tree =
      packs::record("ID# "_fcc, Numbers{1, 2, 3}, "FLG#"_fcc, Numbers{0, 0, kwAlias}, "LVL#"_fcc, Numbers{1, 2, 1},
                    "PAR#"_fcc, Numbers{0, 1, 0}, "ORG#"_fcc, Numbers{2}, "NAM#"_fcc, newPack(list.bytes()).get());
  const auto values = packs::record("bool"_fcc, true, "long"_fcc, int64_t{1}, "real"_fcc, 1.5, "guid"_fcc, GUID_NULL,
                                    "tree"_fcc, tree.get());
  Input pixels(256);
  // The first 100 bytes rise from 0 to 99 and the other 156 stay zero, so the LZW seed has both
  // changing data and a long run.
  std::iota(pixels.begin(), pixels.begin() + 100, 0);
  return {packs::bytes(tree), packs::bytes(values), inputOf(list.bytes()), ulzCompressLZW(pixels)};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ErrorSilencer silence;
  const ByteSpan bytes(data, size);
  if (const Pack sound = Pack::fromBytes(bytes)) checkSwapUndoesItself(sound);

  // Here the bytes are taken as they are, even if fromBytes has just refused them.
  Pack raw = Pack::copyOf(PackView(bytes));
  readAndChange(raw);
  upkRepair(raw.get(), nullptr);

  // The room for the output grows with the input, four bytes for each one, so 16 bytes of data may
  // fill at most 64.
  std::vector<uint8_t> pixels(4 * size);
  ulzDecompressLZW(bytes, pixels);
  return 0;
}
