// Finds where the scenes of a video start, from small pictures of its luminance.
#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

#include "interfaces/video/shot_library.h"

class ShotDetector {
 public:
  ShotDetector(int32_t mode, int32_t width, int32_t height);

  void process(const uint8_t* luminance);
  /// After the last frame.
  void finish();
  const ShotSceneCut* scene(int32_t index) const;

 private:
  /// The frames after a jump that show whether it was only a flash. The last of them is the scene's key frame.
  static constexpr int32_t kFramesAfterJump = 5;

  using Frame = std::vector<uint8_t>;

  /// A frame that may start a scene.
  struct Jump {
    int32_t frame = 0;
    double size = 0;
    Frame before;
    /// The latest frame that was like the one before the jump.
    std::optional<int32_t> back{};
  };

  void startScene(int32_t first, int32_t key);
  void follow(const Frame& frame);

  const double threshold_;
  const size_t pixels_;
  Frame previous_;
  double difference_ = 0;  ///< Between the last two frames, in percent of the range.
  int32_t count_ = 0;
  std::optional<Jump> jump_;
  std::vector<ShotSceneCut> scenes_;
};
