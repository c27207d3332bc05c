// What is known of one scene of a video. A plain value.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/video/decoder_library.h"
#include "platform/media/picture.h"
#include "plugins/sdk/video/video_kind.h"

/// How the last part of a scene's time counts.
enum class SceneTimeForm { kFrames, kMilliseconds };

struct VideoScene {
  /// For scenes whose picture is that of their key frame, which is every one that this store finds.
  static constexpr int32_t kWithKeyFrame = -1;
  /// Each picture that is asked for is the next one.
  static constexpr int32_t kStepping = -2;

  /// Another part of the video's file.
  struct Section {
    uint64_t offset = 0;
    uint32_t length = 0;
    uint32_t reserved = 0;
  };

  /// Whether its video is read as an MPEG stream, whose pictures are indexed.
  bool isMpegStream() const;
  /// Seconds from the start of the video.
  double timeOf(int32_t frame) const;
  CXString timeText(int32_t frame) const;
  /// "from - to"
  CXString timeRange() const;

  int32_t number = 1;
  int32_t reference = kWithKeyFrame;
  tVideoKind kind = tVideoKind::kVideoKindNone;
  bool isMpeg2 = false;
  /// Frames of the video, which count from 0 by the times at which they show.
  int32_t first = 0;
  int32_t last = 0;
  int32_t key = 0;
  media::Size size;
  double frameRate = 0;
  double duration = 0;
  int32_t bitRate = 0;  ///< In units of 400 bits a second for an MPEG stream; otherwise in bytes.
  int32_t dataSize = 0;
  int32_t frameDuration = 0;  ///< Microseconds.
  int32_t firstAviFrame = 0;
  std::vector<VideoIndexEntry> pictures;
  std::vector<VideoIndexEntry> sequences;
  std::vector<VideoIndexEntry> sounds;
  std::vector<int32_t> frameTimes;  ///< Of Windows Media, in milliseconds.
  std::vector<Section> sections;
  std::vector<uint8_t> look;  ///< Of the key frame; see scene_look.h. Former versions noted none.
  bool hasGone = false;       ///< Only one that looks like it can be the same then.
};

/// "01:02:03.004"
CXString sceneTimeText(int32_t frames, double frameRate, SceneTimeForm form);
