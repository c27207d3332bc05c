// The frames of a video from its first to its last, as small pictures for the shot detector. One thread at a time.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "platform/media/picture.h"
#include "plugins/sdk/video/video_info.h"
#include "plugins/sdk/video/video_kind.h"

struct IAssetAccess;

class FrameSource {
 public:
  /// Null when the video cannot be opened. `info` tells the size and the frame rate.
  static std::unique_ptr<FrameSource> open(IAssetAccess* video, tVideoKind kind, const VideoInfo& info);
  virtual ~FrameSource() = default;

  /// Of the small pictures.
  media::Size size() const { return size_; }
  /// Goes to the first frame, and then to the next. False at the end, and after a read error.
  virtual bool next() = 0;
  virtual bool hasReadError() const = 0;

  // ---- The current frame
  /// Seconds.
  virtual double time() const = 0;
  /// One byte a pixel; empty when the frame cannot be drawn.
  virtual const std::vector<uint8_t>& luminance() = 0;
  /// As JPEG, in a size for thumbnails. Empty on failure.
  virtual std::vector<uint8_t> picture() = 0;

 protected:
  explicit FrameSource(media::Size video);

  media::Size pictureSize() const;

  const media::Size videoSize_;
  const media::Size size_;
  std::vector<uint8_t> luminance_;
};
