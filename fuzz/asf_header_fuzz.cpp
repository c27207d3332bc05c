// The headers of Windows Media files.
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/filters/windows_media/asf_header.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

// A tenth of a second of 16x16 video with a tone and two metadata entries gives the fuzzer a
// complete header to vary.
Inputs makeSeeds() {
  const TempFolder folder;
  const std::string clip = folder / "a.wmv";
  runTool({"ffmpeg", "-v", "error", "-f", "lavfi", "-i", "color=s=16x16:d=0.1", "-f", "lavfi", "-i", "sine=d=0.1",
           "-metadata", "title=Clip", "-metadata", "WMFSDKVersion=9", clip});
  return {inputOf(readTestFile(clip))};
}

// The result is dropped: a broken header may be refused, and what counts is that reading it
// neither crashes nor trips a sanitizer.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  ReadAsfHeader(newMemoryStream({data, size}));
  return 0;
}
