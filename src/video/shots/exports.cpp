/*
 * Wraps ShotDetector in plain C functions: create one for a mode and a picture size, pass it the
 * pictures in order, end with a null picture, and then read the scenes by index.
 */
#include <new>

#include "video/shots/shot_detector.h"

#define SHOT_FUNCTION extern "C" __attribute__((visibility("default")))

SHOT_FUNCTION ShotLibrary::Detector* ShotDetection_Initialize(int32_t mode, int32_t width, int32_t height) {
  constexpr int32_t kSofterMode = 4;
  constexpr int32_t kLongestSide = 1 << 14;
  const auto isSide = [](int32_t side) { return side > 0 && side <= kLongestSide; };
  // Refusing other modes here keeps the constructor's checked table lookup from throwing.
  if (mode < 0 || mode > kSofterMode || !isSide(width) || !isSide(height)) return nullptr;
  return new (std::nothrow) ShotDetector(mode, width, height);
}

SHOT_FUNCTION void ShotDetection_ProcessFrame(ShotLibrary::Detector* detector, const uint8_t* luminance) {
  auto& shots = *static_cast<ShotDetector*>(detector);
  luminance ? shots.process(luminance) : shots.finish();
}

SHOT_FUNCTION const ShotSceneCut* ShotDetection_GetSceneCutData(ShotLibrary::Detector* detector, int32_t index) {
  return static_cast<ShotDetector*>(detector)->scene(index);
}

SHOT_FUNCTION void ShotDetection_DeInitialize(ShotLibrary::Detector* detector) {
  delete static_cast<ShotDetector*>(detector);
}
