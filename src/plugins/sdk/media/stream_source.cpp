/*
 * Serves the media layer's random reads from an asset's data stream, whose size is taken once in
 * open() and limits what readAt() asks for.
 */
#include "plugins/sdk/media/stream_source.h"

#include "base/values/stream_access.h"
#include "plugins/sdk/filter/filter_helpers.h"

std::unique_ptr<StreamSource> StreamSource::open(IAssetAccess* asset) {
  const auto stream = filter::openData(asset);
  const auto size = stream ? streams::size(stream) : std::nullopt;
  return size ? std::make_unique<StreamSource>(stream, *size) : nullptr;
}

size_t StreamSource::readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept {
  if (offset >= size_) return 0;
  const size_t count = std::min<uint64_t>(buffer.size(), size_ - offset);
  // A failed read counts as no bytes at all.
  return streams::readAt(stream_, offset, buffer.first(count)) ? count : 0;
}
