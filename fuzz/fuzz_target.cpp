/*
 * Gives the fuzz targets a way to write their seeds to disk, and the helpers that build those
 * seeds. libFuzzer calls the initializer once before the first input; with the seed option it runs
 * the target's own `makeSeeds`, writes each result as a numbered file and ends the process. Any
 * other command line goes on to ordinary fuzzing.
 */
#include "fuzz/fuzz_target.h"

#include <zlib.h>

#include <filesystem>

#include "base/pixels/png_utilities.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv) {
  constexpr std::string_view kOption = "--seeds=";
  // With any other count of arguments this stays empty, fails the prefix test below and leaves the
  // command line to libFuzzer.
  const std::string argument = *argc == 2 ? (*argv)[1] : "";
  if (!argument.starts_with(kOption)) return 0;
  const std::filesystem::path folder = argument.substr(kOption.size());
  std::filesystem::create_directories(folder);
  startTestRuntime();
  for (int number = 0; const Input& seed : makeSeeds()) {
    writeTestFile(folder / ("seed-" + std::to_string(++number)), std::string(seed.begin(), seed.end()));
  }
  // Returning instead would let libFuzzer go on and start a fuzzing run.
  std::exit(EXIT_SUCCESS);
}

Inputs samplePictures(std::initializer_list<const char*> formats) {
  constexpr const char* kVariants[] = {"-type TrueColor -compress None",
                                       "-type TrueColorAlpha -compress RLE",
                                       "-type Palette -compress RLE",
                                       "-colorspace Gray -depth 16 -compress Zip",
                                       "-monochrome",
                                       "-colorspace CMYK -compress LZW -define tiff:tile-geometry=16x16",
                                       "-interlace Plane -orient RightTop -density 300"};
  Inputs pictures;
  for (const char* format : formats) {
    // Every format gets all seven variants, so two formats give 14 pictures.
    for (const char* variant : kVariants) pictures.push_back(makePicture(quadrantArguments(18, 10) + variant, format));
  }
  return pictures;
}

Inputs defaultOptionFiles() {
  Inputs files;
  for (const auto& file : std::filesystem::directory_iterator(DEFAULT_SETS)) {
    files.push_back(inputOf(readTestFile(file.path())));
  }
  return files;
}

Input withPngChecksums(ByteSpan bytes) {
  constexpr size_t kSignature = 8;
  constexpr size_t kWord = 4;
  Input file = inputOf(bytes);
  if (!pngIsPNGBuffer(file)) return file;
  for (size_t chunk = kSignature; chunk + kWord <= file.size();) {
    // A chunk is its length, type, data and checksum, and the checksum covers type and data but
    // not the length. For a first chunk at 8 with 13 bytes of data, `checked` is 17, the checksum
    // lies at 29 and the next chunk starts at 33.
    const size_t checked = kWord + loadValue<uint32_t>(&file[chunk], ByteOrder::kBig);
    const size_t checksum = chunk + kWord + checked;
    // A length that points past the end stops the walk, and the bytes from there on stay as they
    // were.
    if (checksum + kWord > file.size()) break;
    storeValue(&file[checksum], static_cast<uint32_t>(crc32_z(0, &file[chunk + kWord], checked)), ByteOrder::kBig);
    chunk = checksum + kWord;
  }
  return file;
}
