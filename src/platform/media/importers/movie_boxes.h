// Movies, and photos that are built like them, consist of boxes, each with its size and type in front.
#pragma once

#include "platform/media/importers/failure.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/source_reader.h"

namespace media {

/// Of the file, and of the header of a movie. Ends when `visit(type, reader, size)` answers true; the reader stands
/// before the content, which has that size. Throws Failure where a box is damaged.
template <class Visit>
void visitBoxes(ByteSource& source, const Visit& visit) {
  constexpr int kMostBoxes = 1000;
  SourceReader reader(source, std::endian::big);
  uint64_t next = 0;
  for (int count = 0; count < kMostBoxes && next < source.size(); ++count) {
    reader.seek(next);
    uint64_t size = reader.u32();
    std::array<uint8_t, 4> type{};
    reader.read(type);
    if (size == 1) size = uint64_t{reader.u32()} << 32 | reader.u32();
    const uint64_t content = reader.position();
    if (visit(type, reader, size - (content - next))) return;
    const bool isOuter = startsWith(type, "moov");
    require(isOuter || (size >= content - next && size <= source.size()));
    next = isOuter ? content : next + size;
  }
}

}  // namespace media
