// The search for metadata in picture files, and the reading and writing of IPTC datasets.
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/sdk/metadata/embedded_metadata.h"
#include "plugins/sdk/metadata/iptc_datasets.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() {
  const TempFolder folder;
  Inputs seeds;
  for (const std::string format : {"jpg", "tif", "psd", "png", "gif", "webp", "mp4", "mov"}) {
    const std::string file = folder / ("seed." + format);
    // These formats are made by ffmpeg as a single 16x16 frame, the others by ImageMagick.
    if (format == "mp4" || format == "mov" || format == "webp") {
      runTool({"ffmpeg", "-v", "error", "-f", "lavfi", "-i", "color=s=16x16", "-frames:v", "1", file});
    } else {
      runTool({"convert", "xc:red", file});
    }
    // `Compact=All` leaves out the padding that XMP packets usually carry, which keeps the seeds
    // small. The keyword is given twice so that a repeated dataset occurs.
    runTool({"exiftool", "-q", "-z", "-api", "Compact=All", "-XMP:Title=Title", "-IPTC:CodedCharacterSet=UTF8",
             "-IPTC:Keywords=one", "-IPTC:Keywords=two", file});
    seeds.push_back(inputOf(readTestFile(file)));
  }
  // The front seed is the JPEG, the first format of the list, and stays so as more are appended.
  // Its bare datasets suit the second half of the target, which parses an input without any
  // picture around it.
  seeds.push_back(metadata::findIptcDatasets(newMemoryStream(seeds.front())));
  seeds.push_back(metadata::findXmpPacket(newMemoryStream(seeds.front())));
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr uint8_t kKeywords = 25;
  startTestRuntime();
  const auto stream = newMemoryStream({data, size});
  metadata::findXmpPacket(stream);
  metadata::findXmpExtension(stream);
  IptcDatasets(metadata::findIptcDatasets(stream)).text(kKeywords);
  // Taking the whole input as datasets lets mutants reach the parser without a valid picture file.
  IptcDatasets datasets({data, size});
  // Writes back the keywords just read, so that the setter and `toBytes` work on whatever the
  // parser accepted.
  datasets.setText(kKeywords, datasets.text(kKeywords), true);
  datasets.toBytes();
  return 0;
}
