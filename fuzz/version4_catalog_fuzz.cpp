// Catalogs of version 4, as the conversion reads them.
#include "fuzz/old_catalog_input.h"

Inputs makeSeeds() { return oldCatalogSeeds(old_catalogs::Generation::kVersion4); }

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  convertOldCatalog({data, size});
  return 0;
}
