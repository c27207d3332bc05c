/*
 * Appends everything to one byte vector and keeps a stack of the open containers, innermost last.
 * A new item raises that container's count at once, but a nested container's length stays 0 until
 * `end` fills it in.
 */
#include "base/pack/pack_writer.h"

#include "base/pack/pack_layout.h"

using namespace pack_layout;

PackWriter::PackWriter(FourCC container) : bytes_(kEmptyContainerSize), open_{{0, 0, container}} {
  storeValue(bytes_.data(), container);
}

size_t PackWriter::addHeader(FourCC key, FourCC type, size_t length) {
  const Container& container = open_.back();
  // Containers are kept as offsets because growth moves the bytes; this pointer is used up before
  // the `resize`.
  uint8_t* count = bytes_.data() + container.start + kCountOffset;
  storeValue(count, loadValue<uint32_t>(count) + 1);

  const size_t start = bytes_.size();
  const size_t headerSize = itemHeaderSize(container.type);
  bytes_.resize(start + headerSize);
  uint8_t* header = bytes_.data() + start;
  storeValue(header, static_cast<uint32_t>(length));
  if (container.type == pack_type::kRecord) storeValue(header + kWord, key);
  storeValue(header + headerSize - kWord, type);
  return start;
}

void PackWriter::add(FourCC key, FourCC type, ByteSpan value) {
  addHeader(key, type, value.size());
  bytes_.insert(bytes_.end(), value.begin(), value.end());
  // The padding is not part of the stored length: 5 bytes are stored as 5 and take 8.
  bytes_.resize(roundUpTo(bytes_.size(), kWord));
}

void PackWriter::begin(FourCC key, FourCC container) {
  const size_t item = addHeader(key, container, 0);
  // The type in the header is also the first word of the container's own bytes.
  open_.push_back({item, bytes_.size() - kWord, container});
  bytes_.resize(bytes_.size() + kWord);
}

void PackWriter::end() {
  // Must match a `begin`, since the outermost container has no length word to fill in.
  const Container ended = open_.back();
  open_.pop_back();
  // Counts what follows the type word, so an empty container gets 4 for its count word.
  storeValue(bytes_.data() + ended.item, static_cast<uint32_t>(bytes_.size() - ended.start - kWord));
}
