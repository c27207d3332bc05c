/*
 * Plays a sound file in an endless loop: open accepts only a file that yields samples, and fill
 * then reads on from where the last call stopped, starting over at the end.
 */
#include "apps/folionix/slideshow/sound_file.h"

#include <algorithm>
#include <array>

#include "apps/folionix/slideshow/texts.h"
#include "base/error/error.h"

namespace slideshow {

std::unique_ptr<SoundFile> SoundFile::open(const CXString& path) {
  auto file = std::make_unique<SoundFile>();
  file->source_ = media::openFileSource(path.toUtf8());
  if (file->source_) {
    const CXString extension = path.substring(path.lastIndexOf(u'.') + 1);
    if (auto reader = media::SoundReader::open(*file->source_, extension.toUtf8())) file->reader_ = std::move(*reader);
  }
  std::array<int16_t, media::kSoundChannels> first{};
  if (!file->reader_ || file->reader_->read(first) == 0) {
    reportError(ShowError::kNoSoundTrack, path);
    return nullptr;
  }
  // The trial read has taken the first samples, so it is undone.
  file->reader_->seek(0);
  return file;
}

void SoundFile::fill(std::span<int16_t> samples) {
  samples = samples.subspan(reader_->read(samples));
  while (!samples.empty()) {
    reader_->seek(0);
    const size_t count = reader_->read(samples);
    // Nothing came even from the start: this ends the loop, and the rest becomes silence.
    if (count == 0) break;
    samples = samples.subspan(count);
  }
  std::ranges::fill(samples, 0);
}

}  // namespace slideshow
