/*
 * Walks a block of Photoshop resources one by one, either to copy out the data of one id or to
 * build a new block with that resource replaced. Both walks share a parser that stops right behind
 * the data, before any padding, and reports damage through the state of the reader.
 */
#include "plugins/sdk/metadata/photoshop_resources.h"

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"

namespace metadata {
namespace {

struct Resource {
  uint16_t id = 0;
  ByteSpan data;
};

/// Fails the reader at the end of the block.
Resource next(ByteReader& reader) {
  Resource resource;
  reader.skip(sizeof(uint32_t));
  resource.id = reader.u16();
  // The name is padded together with its length byte, so an empty one takes two bytes.
  reader.skip(reader.u8());
  reader.alignTo(2);
  resource.data = reader.bytes(reader.u32());
  return resource;
}

}  // namespace

std::vector<uint8_t> findPhotoshopResource(ByteSpan resources, uint16_t id) {
  for (ByteReader reader(resources, ByteOrder::kBig); reader.ok() && !reader.atEnd(); reader.alignTo(2)) {
    const Resource resource = next(reader);
    if (reader.ok() && resource.id == id) return {resource.data.begin(), resource.data.end()};
  }
  return {};
}

std::vector<uint8_t> replacePhotoshopResource(ByteSpan resources, uint16_t id, ByteSpan data) {
  ByteWriter writer(ByteOrder::kBig);
  const auto write = [&] {
    writer.text("8BIM").u16(id).u16(0).u32(static_cast<uint32_t>(data.size())).bytes(data);
    if (data.size() % 2 != 0) writer.u8(0);
  };
  bool isWritten = false;
  ByteReader reader(resources, ByteOrder::kBig);
  while (!reader.atEnd()) {
    const size_t start = reader.position();
    const Resource resource = next(reader);
    if (!reader.ok()) return {};
    if (!reader.atEnd()) reader.alignTo(2);
    if (resource.id != id) {
      writer.bytes(resources.subspan(start, reader.position() - start));
    } else if (!std::exchange(isWritten, true)) {
      // The new data take the place of the first resource with this id, and later ones with it are
      // dropped.
      write();
    }
  }
  if (!isWritten) write();
  return writer.take();
}

}  // namespace metadata
