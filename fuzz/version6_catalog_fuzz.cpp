// Catalogs of version 6, as the conversion reads them.
#include "fuzz/old_catalog_input.h"

Inputs makeSeeds() { return oldCatalogSeeds(old_catalogs::Generation::kVersion6); }

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  convertOldCatalog({data, size});
  return 0;
}
