/*
 * Wraps stream calls so that results come back as optionals or bools. The functions share no state
 * but the stream's own position: readAt, and with it readRange and readAll, moves it, while write
 * and copy carry on from wherever it stands.
 */
#include "base/values/stream_access.h"

#include <algorithm>

#include "base/error/error.h"

namespace streams {
namespace {

constexpr uint64_t kCopyBlockSize = 256 * 1024;

}  // namespace

std::optional<uint64_t> size(IDataStream* stream) {
  uint64_t value = 0;
  return SUCCEEDED(stream->getSize(&value)) ? std::optional(value) : std::nullopt;
}

std::optional<uint64_t> position(IDataStream* stream) {
  uint64_t value = 0;
  return SUCCEEDED(stream->getPosition(&value)) ? std::optional(value) : std::nullopt;
}

bool readAt(IDataStream* stream, uint64_t offset, std::span<uint8_t> buffer) {
  return SUCCEEDED(stream->setPosition(offset)) && SUCCEEDED(stream->read(buffer.data(), buffer.size()));
}

std::optional<std::vector<uint8_t>> readRange(IDataStream* stream, uint64_t offset, uint64_t count) {
  const auto total = size(stream);
  if (!total) return std::nullopt;
  // Checking the offset first keeps the subtraction from wrapping, and `offset + count`, which
  // could overflow, is never formed. With 10 bytes in total, offset 8 and count 3 fail because 3 >
  // 2.
  if (offset > *total || count > *total - offset) {
    fail(Error::kBadArgument);
    return std::nullopt;
  }
  std::vector<uint8_t> bytes(count);
  if (!readAt(stream, offset, bytes)) return std::nullopt;
  return bytes;
}

std::optional<std::vector<uint8_t>> readAll(IDataStream* stream, uint64_t limit) {
  const auto total = size(stream);
  if (!total) return std::nullopt;
  if (*total > limit) {
    fail(Error::kOutOfMemory);
    return std::nullopt;
  }
  return readRange(stream, 0, *total);
}

bool write(IDataStream* stream, std::span<const uint8_t> bytes) {
  return SUCCEEDED(stream->write(bytes.data(), bytes.size()));
}

bool copy(IDataStream* source, IDataStream* target, uint64_t count) {
  std::vector<uint8_t> block(std::min(count, kCopyBlockSize));
  // 600 KiB go in steps of 256, 256 and 88 KiB. A failure midway leaves the earlier blocks in the
  // target, and a count of 0 succeeds without touching either stream.
  while (count > 0) {
    const uint64_t step = std::min(count, kCopyBlockSize);
    if (FAILED(source->read(block.data(), step)) || FAILED(target->write(block.data(), step))) return false;
    count -= step;
  }
  return true;
}

bool copyAll(IDataStream* source, IDataStream* target) {
  const auto total = size(source);
  return total && SUCCEEDED(source->setPosition(0)) && copy(source, target, *total);
}

}  // namespace streams
