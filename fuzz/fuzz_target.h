// What every fuzz target defines, and helpers for its seeds. `NAME_fuzz --seeds=FOLDER` writes the seeds as files.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes/byte_order.h"

using Input = std::vector<uint8_t>;
using Inputs = std::vector<Input>;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

/// Sound inputs that reach far into the code under test. The test runtime has been started.
Inputs makeSeeds();

inline Input inputOf(ByteSpan bytes) { return {bytes.begin(), bytes.end()}; }
inline Input inputOf(std::string_view text) { return {text.begin(), text.end()}; }

/// Small pictures in each of ImageMagick's `formats`: true colour, palette, grey, CMYK, interlaced and so on.
Inputs samplePictures(std::initializer_list<const char*> formats);
/// The option files that the program comes with, in XML.
Inputs defaultOptionFiles();

/// Puts the checksums of a PNG file right, or its decoder would refuse nearly every mutant. Other bytes stay as they
/// are.
Input withPngChecksums(ByteSpan bytes);
