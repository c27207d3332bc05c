// Thumbnails of a 24-megapixel photograph, each beside the decoding that it is measured against.
#include <benchmark/benchmark.h>
#include <turbojpeg.h>

#include "base/pixels/pixel_map_jpeg.h"
#include "base/values/value_objects.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "platform/media/still_image.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

namespace {

// Times a bare libjpeg-turbo decoding, a scaled copy from a pixmap and the drawing of a thumbnail,
// all from the same generated JPEG. photograph() makes that picture at its first call, which lies
// before the timed loops. The bare decoding runs at full size and at one eighth, to give each of
// the others its yardstick.
constexpr int kWidth = 6000;
constexpr int kHeight = 4000;
constexpr uint32_t kThumbnailWidth = 256;
// 256 * 4000 / 6000 is 170.67, rounded up.
constexpr uint32_t kThumbnailHeight = 171;

/// Gradients with sensor-like noise, which compress about as well as a photograph.
ByteSpan photograph() {
  // Being static, the picture is encoded once, and the returned span stays valid for later
  // callers.
  static const OwnedHandle jpeg = [] {
    startTestRuntime();
    const OwnedPixelMap map = makePixelMap(kWidth, kHeight, 24);
    uint32_t noise = 1;
    for (int y = 0; y < kHeight; ++y) {
      for (int at = 0; at < map.rowBytes; ++at) {
        noise = noise * 1664525 + 1013904223;
        // The generator starts from a fixed number, so each run gets the same picture. Its top
        // four bits add 0 to 15. With 18,000 bytes in a row the sum is at most 119 + 66 + 15 =
        // 200, so no byte wraps around.
        map.row(y)[at] = static_cast<uint8_t>(at / 150 + y / 60 * (at % 3) / 2 + (noise >> 28));
      }
    }
    OwnedHandle encoded = OwnedHandle::create();
    upmPixelMapToJPEG(map, 90, encoded);
    return encoded;
  }();
  return jpeg.bytes();
}

void bareDecode(benchmark::State& state) {
  const ByteSpan jpeg = photograph();
  // Divisor 8 gives 750 by 500, a scale the decoder can produce directly while decoding.
  const int width = kWidth / state.range(0);
  const int height = kHeight / state.range(0);
  std::vector<uint8_t> pixels(size_t(width) * height * 3);
  const std::unique_ptr<void, decltype(&tjDestroy)> decoder(tjInitDecompress(), tjDestroy);
  for (auto _ : state) {
    tjDecompress2(decoder.get(), jpeg.data(), jpeg.size(), pixels.data(), width, 0, height, TJPF_RGB, 0);
  }
}
BENCHMARK(bareDecode)->ArgName("divisor")->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond);

/// At most the bare decoding at full size.
void reducePixmap(benchmark::State& state) {
  const ByteSpan jpeg = photograph();
  CInterfacePtr<IPixmap> large;
  CInterfacePtr<IPixmap> small;
  componentsFactory()->newPixmapFromJPEG(jpeg.data(), jpeg.size(), large.out());
  componentsFactory()->newPixmap(small.out());
  const auto operations = small.as<IPixmapOperations>();
  operations->setFormat(24, kThumbnailWidth, kThumbnailHeight);
  for (auto _ : state) {
    if (FAILED(operations->copyFromPixmap(large, 0, 0, kThumbnailWidth, kThumbnailHeight)))
      state.SkipWithError("failed");
  }
}
BENCHMARK(reducePixmap)->Unit(benchmark::kMillisecond);

/// At most 1.3 times the bare decoding at one eighth.
void importThumbnail(benchmark::State& state) {
  media::MemorySource source(photograph());
  for (auto _ : state) {
    // Opening is repeated in each pass, so reading the header counts too.
    if (!media::StillImage::open(source)->draw({kThumbnailWidth, kThumbnailWidth})) state.SkipWithError("failed");
  }
}
BENCHMARK(importThumbnail)->Unit(benchmark::kMillisecond);

}  // namespace
