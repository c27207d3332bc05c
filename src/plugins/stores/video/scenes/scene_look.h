// Scenes are known again by what their key frames look like. Programs that cut a video encode it anew, and times and
// numbers change with everything that comes before.
#pragma once

#include <span>
#include <vector>

#include "interfaces/pixmap/pixmap.h"
#include "plugins/stores/video/scenes/video_scene.h"

/// 8 rows of 8 grey values; empty when there is no picture.
std::vector<uint8_t> lookOf(IPixmap* picture);

/// For each present scene the index of the former one that it was, or -1. Each former one is found at most once: first
/// the scenes that look alike, in their order and then wherever they have moved; then groups that do so in other
/// colours; then what is left by its time, unless another video has taken the place.
std::vector<int32_t> recognizeScenes(std::span<const VideoScene> present, std::span<const VideoScene> former);
/// Whether there is a present scene with the same frames and as many bytes for each former one, as in a video that
/// nobody has edited.
bool areUnchanged(std::span<const VideoScene> present, std::span<const VideoScene> former);
