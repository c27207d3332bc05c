// Expands the run-length coding of bitmaps into zero-filled rows, in their stored order. Whatever the data claims,
// nothing is written outside a row; what it does not reach stays as it is.
#pragma once

#include "base/bytes/byte_order.h"

void DecodeRLE8(ByteSpan input, MutableByteSpan rows, size_t rowBytes);
void DecodeRLE4(ByteSpan input, MutableByteSpan rows, size_t rowBytes);
