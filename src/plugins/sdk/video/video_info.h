// What the readers of single formats gather about a video.
#pragma once

#include "base/text/cxstring.h"
#include "platform/media/picture.h"

/// 0 or empty is what nobody has told yet. Each reader fills in what it knows and keeps what is there, so the one that
/// is asked first wins.
struct VideoInfo {
  double duration = 0;  ///< Seconds.
  double frameRate = 0;
  media::Size size;  ///< As shown, where the media layer tells it.
  /// Bits per second.
  int64_t bitRate = 0;
  int64_t videoBitRate = 0;
  int64_t audioBitRate = 0;
  int32_t sampleRate = 0;
  int32_t channels = 0;
  int32_t bitsPerSample = 0;
  CXString videoCodec;
  CXString audioCodec;
};

template <class Value, class Found>
void fillIn(Value& value, Found found) {
  if (value == Value{}) value = static_cast<Value>(found);
}
