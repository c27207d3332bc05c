// The functions of the library that finds the scenes of a video, which is loaded by name. Each has the C name that
// stands above it. Numbers of frames count from 0, as they are fed. One thread at a time uses a detector.
#pragma once

#include <cstdint>

inline constexpr char kShotLibraryName[] = "ShotDLL";

struct ShotSceneCut {
  int32_t first = 0;
  int32_t key = 0;
  /// Below `key` while the scene goes on. A scene becomes known with its key frame.
  int32_t last = -1;
  int32_t reserved[4] = {};
};

struct ShotLibrary {
  using Detector = void;

  /// ShotDetection_Initialize: null on failure. `mode` is 0 for only the hardest cuts to 4 for the softest.
  Detector* (*initialize)(int32_t mode, int32_t width, int32_t height) = nullptr;
  /// ShotDetection_ProcessFrame: one byte a pixel. Null after the last frame.
  void (*processFrame)(Detector* detector, const uint8_t* luminance) = nullptr;
  /// ShotDetection_GetSceneCutData: null while that scene is unknown. Valid until the next call for the detector.
  const ShotSceneCut* (*getSceneCutData)(Detector* detector, int32_t index) = nullptr;
  /// ShotDetection_DeInitialize
  void (*deinitialize)(Detector* detector) = nullptr;
};
