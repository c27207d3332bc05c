// Old catalogs as fuzzers can work on them: without the zeros that fill most of their pages, and with right checksums,
// or hardly a mutant would get past those.
#pragma once

#include "fuzz/fuzz_target.h"
#include "tests/support/old_catalogs.h"

/// A small catalog in both byte orders.
Inputs oldCatalogSeeds(old_catalogs::Generation generation);

/// Writes the file that the input stands for, and converts it.
void convertOldCatalog(ByteSpan input);
