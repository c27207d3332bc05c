// The demultiplexers and header readers for videos, and the decoders of their pictures.
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/sdk/video/h263_picture.h"
#include "plugins/sdk/video/video_reader.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

// Has ffmpeg render the same short test picture in twelve formats and takes the files as seeds.
// The fuzz target puts one stream through the readers of all formats, so each reader also meets
// data meant for another.
Inputs makeSeeds() {
  // The last entry of a row is the output file, whose extension lets ffmpeg choose the container.
  // The entries before it are encoder options.
  const std::vector<std::vector<std::string>> kinds = {
      {"-c:v", "mpeg1video", "a.m1v"},
      {"-c:v", "mpeg2video", "-flags", "+ildct+ilme", "-intra_vlc", "1", "-pix_fmt", "yuv422p", "a.m2v"},
      {"-c:v", "mpeg1video", "a.mpg"},
      {"-c:v", "mpeg2video", "a.vob"},
      {"-c:v", "mpeg2video", "a.ts"},
      {"-c:v", "h263", "a.h263"},
      {"-c:v", "h263p", "-structured_slices", "1", "-ps", "100", "-umv", "1", "b.h263"},
      {"-c:v", "flv", "a.flv"},
      {"-c:v", "flashsv", "b.flv"},
      {"-c:v", "flv", "a.swf"},
      {"-c:v", "mpeg4", "a.avi"},
      {"-metadata", "title=a", "a.rm"},
  };
  const TempFolder folder;
  Inputs seeds;
  for (const auto& kind : kinds) {
    std::vector<std::string> command = {"ffmpeg", "-nostdin", "-v", "error",
                                        "-f",     "lavfi",    "-i", "testsrc=s=128x96:d=0.2"};
    command.insert(command.end(), kind.begin(), kind.end());
    // Only the last argument is a file name, so "a.m1v" becomes its full path in the temporary
    // folder, and the options stay as they are.
    command.back() = folder / kind.back();
    runTool(command);
    seeds.push_back(inputOf(folder.read(kind.back())));
  }
  return seeds;
}

/// Headers may claim sizes whose pictures take long to convert, and there is nothing to find in that.
static void convert(const CVideoReader& reader) {
  // That is 262144 pixels, as in a picture of 512 by 512.
  constexpr uint64_t kMostPixels = 1 << 18;
  if (reader.decodedSize().area() <= kMostPixels) reader.MakeFramePixmap({16, 16});
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const auto stream = newMemoryStream({data, size});
  CVideoReader reader(stream, u"a_16x16_25.yuv");
  // The seeds last 0.2 seconds, so 0.0 asks for their first picture and 9.0 for one far behind
  // their end.
  for (const double seconds : {0.0, 9.0}) {
    if (reader.GetMpegVideoFrame(seconds)) convert(reader);
    if (reader.GetH263Frame(seconds)) convert(reader);
    reader.GetFlvFrame(25, seconds);
  }
  CH263Picture(stream, 0).DecodeSparkPicture();

  VideoInfo info;
  FlvInfo flash;
  RealMediaTexts texts;
  reader.ReadFlvInfo(flash);
  reader.GetFlvFrameRate();
  reader.ReadSwfInfo(info);
  reader.ParseAviHeaders(info);
  reader.ReadRealMediaInfo(info, texts);
  // A fresh structure, so that GetYuvFrame doesn't work with values that the SWF, AVI and
  // RealMedia readers left in the other one.
  VideoInfo raw;
  if (reader.ReadYuvInfo(raw)) reader.GetYuvFrame(raw, 1);
  return 0;
}
