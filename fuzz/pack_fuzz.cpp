// Any bytes as a pack: reading, repairing, converting and changing it, and taking it for a category tree or LZW data.
#include <cstdlib>

#include "base/categories/keyword_pack.h"
#include "base/codec/lzw.h"
#include "base/error/debug.h"
#include "base/error/error.h"
#include "base/pack/pack.h"

namespace {

void readAndChange(Pack& pack) {
  dbgDumpPack(pack.get());
  for (const PackItem& item : pack.view()) {
    OwnedHandle value;
    upkRecGetIsoHdl(pack.get(), item.key, value.out());
    upkListGetIndHdl(pack.get(), pack.view().count() - 1, nullptr, value.out());
  }
  KeywordList* list = nullptr;
  if (dkwPackToList(pack.get(), &list)) dkwCountKeywords(KeywordListPtr(list).get(), true);
  pack.putPack(pack.view().begin()->key, pack);
  upkListInsertPack(pack.get(), 1, pack.get());
  upkListDeleteItem(pack.get(), 0);
}

void checkSwapUndoesItself(const Pack& sound) {
  const Pack copy = Pack::copyOf(sound);
  if (!upkSwap(copy.get(), false)) return;
  if (!upkSwap(copy.get(), true) || !ummEqualHandle(copy.get(), sound.get())) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ErrorSilencer silence;
  const ByteSpan bytes(data, size);
  if (const Pack sound = Pack::fromBytes(bytes)) checkSwapUndoesItself(sound);

  Pack raw = Pack::copyOf(PackView(bytes));
  readAndChange(raw);
  upkRepair(raw.get(), nullptr);

  std::vector<uint8_t> pixels(4 * size);
  ulzDecompressLZW(bytes, pixels);
  return 0;
}
