// The tags of MP3 files, and the header of their sound.
#include "fuzz/fuzz_target.h"
#include "plugins/filters/mp3/mp3_reader.h"
#include "tests/support/filter_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() {
  Inputs seeds;
  for (const char* name : {"utf8", "utf16", "version1"}) {
    // Each fixture is a whole file, so mutants start from tags with sound data around them.
    seeds.push_back(inputOf(readTestFile(MP3_FIXTURES "/" + std::string(name) + ".mp3")));
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const CMP3Reader reader(memoryAsset(u"a.mp3", {data, size}));
  // The getters share one reader and their results are dropped: a run looks for crashes and
  // sanitizer reports, not for right values.
  reader.GetFrameInfo();
  reader.GetTitle();
  reader.GetYear();
  reader.GetComment();
  reader.GetGenre();
  reader.GetUserURL();
  reader.GetUserText();
  reader.GetEncodedBy();
  reader.GetPicture();
  return 0;
}
