// What the pack functions share: the sizes of the binary form, and finding items with errors reported.
#pragma once

#include <optional>

#include "base/error/error.h"
#include "base/pack/pack_view.h"
#include "base/util/numbers.h"

namespace pack_layout {

inline constexpr size_t kWord = 4;
inline constexpr size_t kCountOffset = kWord;
inline constexpr size_t kEmptyContainerSize = PackIterator::kFirstOffset;

constexpr size_t itemHeaderSize(FourCC container) { return (container == pack_type::kRecord ? 3 : 2) * kWord; }
constexpr size_t itemSize(FourCC container, size_t length) {
  return itemHeaderSize(container) + roundUpTo(length, kWord);
}

inline bool isContainerOf(FourCC type, PackView pack) {
  return pack.type() == type && pack.bytes().size() >= kEmptyContainerSize;
}

/// The count word of a container, as it stands.
inline uint32_t storedCount(PackView container) { return loadValue<uint32_t>(container.bytes().data() + kCountOffset); }

/// A caller's pointer and length, unless they cannot be bytes.
inline std::optional<ByteSpan> checkedBytes(const void* bytes, int32_t length) {
  if (length >= 0 && (bytes || length == 0)) return ByteSpan(static_cast<const uint8_t*>(bytes), length);
  fail(Error::kBadArgument);
  return std::nullopt;
}

/// Reports `Error::kBadArgument` with the key or type code as its parameter.
Failure failWithCode(FourCC code, std::source_location where = std::source_location::current());

/// At the item with that key, or at the end. Nothing when the pack is no record, or is damaged on the way.
std::optional<PackIterator> searchKey(ConstHandle record, FourCC key);

/// An item that must exist.
std::optional<PackIterator> findKey(ConstHandle record, FourCC key);
std::optional<PackIterator> findIndex(ConstHandle container, FourCC containerType, int32_t index);

}  // namespace pack_layout
