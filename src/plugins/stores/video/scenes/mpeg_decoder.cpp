/*
 * Opens an MPEG video through the decoder library, from a file or from the asset's stream, and
 * turns its pictures into pixmaps. The constructor leaves decoder_ null whenever a step fails, and
 * the other methods then return false or null, so callers may skip isOpen(). frameAt() and
 * nextFrame() both pass the library's picture to pixmapOf(), which copies the samples into planes
 * of its own.
 */
#include "plugins/stores/video/scenes/mpeg_decoder.h"

#include <algorithm>

#include "base/values/stream_access.h"
#include "platform/system/file.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/video/mpeg_pixmap.h"
#include "plugins/sdk/video/video_planes.h"
#include "plugins/stores/video/scenes/outside_libraries.h"

MpegDecoder::MpegDecoder(IAssetAccess* video, const std::string& copy) : library_(findDecoderLibrary()) {
  if (!library_) return;
  if (!copy.empty()) {
    // The library would open whatever the path leads to by then.
    const auto file = platform::File::open(copy, platform::FileAccess::kRead);
    if (file) decoder_ = library_->initializeFile(file.lastingPath().c_str(), 1, 0);
  } else if ((stream_ = filter::openData(video))) {
    // The library gets a bare pointer to the stream and hands it back to read(). The member
    // stream_ keeps the stream alive until the destructor has released the decoder.
    decoder_ = library_->initializeStream(read, streams::size(stream_).value_or(0), stream_.get(), 1, 0);
  }
  // A decoder can exist without being initialized. Releasing it here lets a null test stand for
  // readiness, and the exchange keeps the destructor from releasing it twice.
  if (decoder_ && !library_->isInitialized(decoder_)) library_->deinitialize(std::exchange(decoder_, nullptr));
}

MpegDecoder::~MpegDecoder() {
  if (decoder_) library_->deinitialize(decoder_);
}

// Called by the library. A request past the end is cut down: with a size of 1000, 200 bytes at 900
// become 100. The end and a failed read both return 0.
uint32_t MpegDecoder::read(uint8_t* buffer, uint32_t count, uint64_t position, void* stream) {
  auto* const data = static_cast<IDataStream*>(stream);
  const uint64_t size = streams::size(data).value_or(0);
  if (position >= size) return 0;
  count = static_cast<uint32_t>(std::min<uint64_t>(count, size - position));
  return streams::readAt(data, position, {buffer, count}) ? count : 0;
}

bool MpegDecoder::readIndex(VideoScene& scene) {
  VideoIndex index;
  if (!decoder_ || !library_->getIndexData(decoder_, scene.first, scene.last, &index)) return false;
  // Copies the tables, so the scene does not depend on the library's memory. If there is no index,
  // the scene stays as it was.
  scene.pictures.assign(index.pictures, index.pictures + index.pictureCount);
  scene.sequences.assign(index.sequences, index.sequences + index.sequenceCount);
  return true;
}

CInterfacePtr<IPixmap> MpegDecoder::frameAt(int32_t frame, const VideoIndexEntry* picture,
                                            const VideoIndexEntry* sequence) {
  return decoder_ ? pixmapOf(library_->getVideoFrame(decoder_, frame, picture, sequence)) : nullptr;
}

CInterfacePtr<IPixmap> MpegDecoder::nextFrame() {
  return decoder_ ? pixmapOf(library_->getNextVideoFrame(decoder_)) : nullptr;
}

// The planes lie one after another without gaps, and those after the first have half the width and
// height. Each of their samples is repeated over 2 by 2 pixels: x = 5, y = 3 takes sample 2 of row
// 1. At 720 by 576 the first plane takes 414720 bytes and each further one 360 * 288 = 103680.
CInterfacePtr<IPixmap> MpegDecoder::pixmapOf(const DecodedVideoPicture* picture) {
  VideoPlanes planes;
  if (!picture || picture->width <= 0 || picture->height <= 0) return nullptr;
  const media::Size size{static_cast<uint32_t>(picture->width), static_cast<uint32_t>(picture->height)};
  if (!planes.reset(size.width, size.height)) return nullptr;
  const uint8_t* source = picture->planes;
  for (size_t plane = 0; plane < planes.samples.size(); ++plane) {
    const uint32_t times = plane == 0 ? 1 : 2;
    const size_t rowSamples = size.width / times;
    int16_t* target = planes.samples[plane].get();
    for (uint32_t y = 0; y < size.height; ++y) {
      const uint8_t* row = source + y / times * rowSamples;
      for (uint32_t x = 0; x < size.width; ++x) *target++ = row[x / times];
    }
    source += rowSamples * (size.height / times);
  }
  const auto pixmap = makeObject<CMPEGPixmap>();
  return SUCCEEDED(pixmap->InitFromPlanes(size, planes)) ? pixmap : nullptr;
}
