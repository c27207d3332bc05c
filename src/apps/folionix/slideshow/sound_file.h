// The music of a slide show: a file's sound, over and over. One thread at a time.
#pragma once

#include "base/text/cxstring.h"
#include "platform/media/movie_readers.h"

namespace slideshow {

class SoundFile {
 public:
  /// Null, with a report, for a file without sound.
  static std::unique_ptr<SoundFile> open(const CXString& path);

  void fill(std::span<int16_t> samples);

 private:
  std::unique_ptr<media::ByteSource> source_;
  std::unique_ptr<media::SoundReader> reader_;
};

}  // namespace slideshow
