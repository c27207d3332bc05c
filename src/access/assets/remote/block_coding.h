// Bytes as an item of a message, plain or compressed.
#pragma once

#include <optional>
#include <span>

#include "interfaces/values/codec.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

namespace assets {

bool putCompressed(IPack* pack, FourCC key, std::span<const uint8_t> bytes, ICodec* codec);

/// These answer how many bytes the item has held, and fail when they do not fit.
std::optional<size_t> readPlain(IPack* pack, FourCC key, std::span<uint8_t> destination);
std::optional<size_t> readCompressed(IPack* pack, FourCC key, std::span<uint8_t> destination, ICodec* codec);

/// At the level of the smallest output.
CInterfacePtr<ICodec> newTightCodec();

}  // namespace assets
