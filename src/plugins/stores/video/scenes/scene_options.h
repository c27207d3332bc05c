// How videos are cut into scenes.
#pragma once

#include "plugins/sdk/module/option_table.h"

// The values carry on from the detection levels, 0 to 4, so that mode() can give either kind as
// one number and the two never meet. They are stored as they stand, and the limits of
// fixedSceneMode below must follow them.
enum class FixedScenes : int32_t { kSeconds = 5, kFrames = 6 };

struct SceneOptions {
  bool autoSceneDetection = true;
  int32_t detectionLevel = 2;  ///< 0 to 4.
  FixedScenes fixedSceneMode = FixedScenes::kSeconds;
  bool useFrameStep = false;
  bool keepConvertedFile = false;
  // Counts only while detection is off and the mode is kSeconds; framesPerScene does so with
  // kFrames.
  int32_t secondsPerScene = 1;
  int32_t framesPerScene = 1;
  int32_t frameStep = 2;
  /// Without this, videos are not looked into.
  bool catalogScenes = false;

  /// The detection level, or one of FixedScenes.
  int32_t mode() const { return autoSceneDetection ? detectionLevel : static_cast<int32_t>(fixedSceneMode); }
};

constexpr int32_t kHighestDetectionLevel = 4;
constexpr int32_t kLargestFrameStep = 1000;

// The two numbers behind a field are its lowest and highest value. Lengths and steps begin at 1,
// because a scene of no frames could not be counted.
constexpr OptionTable kSceneOptions(
    Option("B73910F7-F36D-45DE-888E-09E2C3707777"_guid, &SceneOptions::autoSceneDetection),
    Option("89B8FBD5-7EFB-4EEC-BC19-60FD1A770299"_guid, &SceneOptions::detectionLevel, 0, kHighestDetectionLevel),
    Option("E4F50EEF-2CF4-44BB-8DD0-AC1D7BC21ED8"_guid, &SceneOptions::fixedSceneMode, 5, 6),
    Option("B5A90495-2BE1-4AA2-8C2A-DB086FE6C119"_guid, &SceneOptions::useFrameStep, 0, 1),
    Option("FAE9F93B-4414-4758-9AF5-AA27DB57A1E9"_guid, &SceneOptions::keepConvertedFile, 0, 1),
    Option("EA6CF0F7-5860-4C75-8A64-A1B71B3D4886"_guid, &SceneOptions::secondsPerScene, 1, INT32_MAX),
    Option("FA75EC40-95BA-444E-BF04-F32EC9F7BD8B"_guid, &SceneOptions::framesPerScene, 1, INT32_MAX),
    Option("4828405F-DA7E-4FB3-8485-B6D0A07DC69A"_guid, &SceneOptions::frameStep, 1, kLargestFrameStep),
    Option("2C9E4D17-6B53-4F0A-9D38-71E5A0C2B846"_guid, &SceneOptions::catalogScenes, 0, 1));
