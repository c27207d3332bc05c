// Stepping to the next camera JPEG in a preview window, beside the bare decoding of such a file.
#include <benchmark/benchmark.h>

#include <cstdio>

#include <jpeglib.h>

#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_test_support.h"
#include "tests/support/test_runtime.h"

namespace {

constexpr int kSteps = 8;

/// 24 megapixels, with enough grain for a camera's file size.
const std::vector<uint8_t>& cameraJpeg() {
  static const auto bytes = makePicture(
      "-seed 1 -size 750x500 plasma: -attenuate 0.2 +noise Gaussian -write mpr:tile +delete "
      "-size 6000x4000 tile:mpr:tile -depth 8 -sampling-factor 2x1 -quality 92",
      "jpg");
  return bytes;
}

void bareDecode(benchmark::State& state) {
  const auto& file = cameraJpeg();
  for (auto _ : state) {
    jpeg_error_mgr errors;
    jpeg_decompress_struct codec{};
    codec.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&codec);
    jpeg_mem_src(&codec, file.data(), file.size());
    jpeg_read_header(&codec, TRUE);
    jpeg_start_decompress(&codec);
    const size_t stride = size_t{codec.output_width} * codec.output_components;
    const auto pixels = std::make_unique_for_overwrite<uint8_t[]>(stride * codec.output_height);
    while (codec.output_scanline < codec.output_height) {
      JSAMPROW row = &pixels[stride * codec.output_scanline];
      jpeg_read_scanlines(&codec, &row, 1);
    }
    jpeg_destroy_decompress(&codec);
  }
}
BENCHMARK(bareDecode)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);

/// From the command to the drawn picture. With 1 the user has looked at the picture before; with 0 the key is held.
void stepToNext(benchmark::State& state) {
  startTestRuntime();
  PreviewRig rig;
  for (int index = 0; index <= kSteps; ++index) rig.addFile(std::to_string(index) + ".jpg", cameraJpeg());
  rig.catalogFiles();
  rig.openPreview(0);
  for (auto _ : state) {
    if (state.range(0)) {
      state.PauseTiming();
      settleEvents();
      rig.picture().WaitForReadAhead();
      state.ResumeTiming();
    }
    rig.command(kCmd_PreviewNextRecord);
    rig.picture().DoPortUpdate();
  }
  if (!rig.picture().HasPicture()) state.SkipWithError("no picture");
}
BENCHMARK(stepToNext)->Arg(1)->Arg(0)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);

/// A picture that nobody could foresee, as after a jump.
void showUnforeseen(benchmark::State& state) {
  startTestRuntime();
  PreviewRig rig;
  rig.addFile("0.jpg", cameraJpeg());
  rig.catalogFiles();
  rig.openPreview(0);
  for (auto _ : state) {
    rig.view().LoadPreview(rig.view().GetRecord());
    rig.program.runUntil([&] { return !rig.view().IsWaitingForDisk(); });
    rig.picture().DoPortUpdate();
  }
}
BENCHMARK(showUnforeseen)->Iterations(kSteps)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
