// Makes a test a program of the kind that servers tell of changed categories through their collections.
#pragma once

#include "base/product/product_codes.h"
#include "base/product/product_info.h"
#include "tests/support/test_runtime.h"

inline void becomeClientProgram() {
  ProductInfo product = testProductInfo();
  product.productCode = kClientProductCode;
  updSetInfo(product);
}
