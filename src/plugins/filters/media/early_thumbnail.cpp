/*
 * Prepares a read-ahead that decodes a still image and draws its thumbnail into a square box.
 * Opening the source and checking its size happen at once, while the decoding waits in the
 * callback.
 */
#include "plugins/filters/media/early_thumbnail.h"

#include "plugins/sdk/media/stream_source.h"

namespace {

// A file of exactly 16384 bytes is still read ahead; one byte less gives null.
constexpr uint64_t kSmallestFile = 16 * 1024;

std::optional<EarlyThumbnail> decode(media::ByteSource& source, uint32_t side) {
  auto image = media::StillImage::open(source);
  if (!image) return std::nullopt;
  auto picture = image->drawMatched({side, side});
  if (!picture) return std::nullopt;
  return EarlyThumbnail{side, image->info(), std::move(*picture)};
}

}  // namespace

CInterfacePtr<IReadAhead> readThumbnailAhead(IAssetAccess* asset, uint32_t side) {
  auto source = StreamSource::open(asset);
  if (!source || source->size() < kSmallestFile) return nullptr;
  // The callback takes over the source, since it may run after this function has returned.
  return filter::newReadAhead(asset, [source = std::move(source), side] { return decode(*source, side); });
}
