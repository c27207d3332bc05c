// A scene as catalogs store it.
#pragma once

#include <optional>

#include "base/pack/pack.h"
#include "plugins/stores/video/scenes/video_scene.h"

namespace scene_key {

inline constexpr FourCC kNumber = "CurI"_fcc;
inline constexpr FourCC kVideoKind = "FiTy"_fcc;
inline constexpr FourCC kFirst = "SSta"_fcc;
inline constexpr FourCC kLast = "SEnd"_fcc;
inline constexpr FourCC kFrameRate = "VFrR"_fcc;
inline constexpr FourCC kContainerName = "HNam"_fcc;
inline constexpr FourCC kLook = "Look"_fcc;
inline constexpr FourCC kHasGone = "Gone"_fcc;

}  // namespace scene_key

/// None when the scene lacks what its kind needs.
Pack packScene(const VideoScene& scene, const CXString& container);
/// Nothing when the record lacks a part, or one is shorter than it claims.
std::optional<VideoScene> unpackScene(PackView record);
