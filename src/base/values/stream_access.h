// Short ways to read and copy data streams. Failures are left in the thread's error state.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "interfaces/values/data_stream.h"

namespace streams {

std::optional<uint64_t> size(IDataStream* stream);
std::optional<uint64_t> position(IDataStream* stream);

/// Fills the whole buffer from `offset` on, or fails.
bool readAt(IDataStream* stream, uint64_t offset, std::span<uint8_t> buffer);
/// Allocates only when the stream really holds these bytes, so `count` may come from a file.
std::optional<std::vector<uint8_t>> readRange(IDataStream* stream, uint64_t offset, uint64_t count);
/// The whole content; fails when it is longer than `limit`.
std::optional<std::vector<uint8_t>> readAll(IDataStream* stream, uint64_t limit = INT32_MAX);

bool write(IDataStream* stream, std::span<const uint8_t> bytes);
/// Copies `count` bytes from the position of `source` to that of `target`.
bool copy(IDataStream* source, IDataStream* target, uint64_t count);
/// Copies the whole of `source` to the position of `target`.
bool copyAll(IDataStream* source, IDataStream* target);

}  // namespace streams
