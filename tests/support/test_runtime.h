// The surroundings of a test: a temporary home and a started runtime. Test programs have both from their `main`.
// This header needs no test framework, so benchmarks and fuzz targets can use it.
#pragma once

#include "base/product/product_info.h"

/// For a benchmark or a fuzz target. The first call does the work, and its thread becomes the main thread.
void startTestRuntime();

/// What every test starts with: a client program without user interface, so that errors stay pending.
ProductInfo testProductInfo();
