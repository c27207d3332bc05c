// Decodes a video for DecoderLibrary, through the media layer. Frames are found by the times at which they show.
#pragma once

#include <memory>

#include "interfaces/video/decoder_library.h"
#include "platform/media/movie.h"
#include "platform/media/movie_readers.h"

class VideoDecoder {
 public:
  /// Null for what is no video.
  static std::unique_ptr<VideoDecoder> open(std::unique_ptr<media::ByteSource> source, const std::string& extension);

  media::Size size() const { return size_; }
  const DecodedVideoPicture* nextPicture();
  const DecodedVideoPicture* pictureAt(int32_t frame);
  bool findIndex(int32_t first, int32_t last, VideoIndex& index);

 private:
  VideoDecoder() = default;

  const DecodedVideoPicture* show();
  int32_t frameAt(double seconds) const;

  std::unique_ptr<media::ByteSource> source_;
  std::unique_ptr<media::Movie> movie_;
  std::unique_ptr<media::FrameReader> frames_;
  media::Size size_;
  double frameRate_ = 0;
  bool isStarted_ = false;
  std::vector<uint8_t> planes_;
  DecodedVideoPicture picture_;
  std::vector<VideoIndexEntry> index_;  ///< Of the whole video, once it is asked for.
};
