// A module's numbered JPEG pictures: the files <number>.jpg of its resource folder.
// Safe to call from any thread.
#pragma once

#include <cstdint>

#include "base/memory/handle.h"

struct tRsrcFileRec;

/// Copies the picture into a new handle; false, with no report, when there is none. `length` may be null.
bool rsrcGetJPEGInBuffer(const tRsrcFileRec* module, int32_t number, Handle* picture, int32_t* length);
