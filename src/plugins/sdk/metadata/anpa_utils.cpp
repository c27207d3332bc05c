/*
 * Walks and edits IPTC datasets directly in a stream, decoding a header at a time and keeping no
 * list. The searches begin at `start_`, behind a leading marker, and follow each header's `end` to
 * the next dataset. GetNextDataSet() and WriteDataSet() work at the stream's own position instead,
 * so a caller must place it on the border of a dataset first. Edits shift the bytes behind them
 * with moveBytes() and then write the new dataset or cut the stream.
 */
#include "plugins/sdk/metadata/anpa_utils.h"

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/metadata/embedded_metadata.h"

namespace {

constexpr uint8_t kTag = 0x1C;
constexpr size_t kHeaderSize = 5;
constexpr uint16_t kLongLength = 0x8004;  ///< Four bytes with the length follow.
constexpr size_t kLongestPlainLength = 0x7FFF;
constexpr size_t kBlockSize = 1 << 16;

/// The marker looks like a dataset 1:60 whose length is cut off; the next dataset then follows at once.
bool isMarker(ByteSpan head) {
  // A real 1:60 with four characters starts 1C 01 3C 00 04, the marker and its successor 1C 01 3C
  // 00 1C. With fewer than seven bytes the first four decide.
  return head.size() >= metadata::kIptcMarker.size() && std::ranges::equal(head.first(4), metadata::kIptcMarker) &&
         (head.size() < 7 || (head[4] == kTag && head[6] != kTag));
}

std::vector<uint8_t> headAt(IDataStream* stream, uint64_t position) {
  const uint64_t size = streams::size(stream).value_or(0);
  const uint64_t left = size - std::min(position, size);
  // Nine bytes hold the longest header: tag, record, number, two bytes of length and four of long
  // length.
  return streams::readRange(stream, position, std::min<uint64_t>(left, 9)).value_or(std::vector<uint8_t>());
}

std::vector<uint8_t> encoded(uint8_t record, uint8_t number, ByteSpan data) {
  ByteWriter writer(ByteOrder::kBig);
  writer.u8(kTag).u8(record).u8(number);
  if (data.size() > kLongestPlainLength) {
    // 32768 bytes of data get the length 80 04 00 00 80 00, which makes a header of nine bytes
    // instead of five.
    writer.u16(kLongLength).u32(static_cast<uint32_t>(data.size()));
  } else {
    writer.u16(static_cast<uint16_t>(data.size()));
  }
  return writer.bytes(data).take();
}

}  // namespace

CANPAUtils::CANPAUtils(IDataStream* stream) : stream_(stream) {
  if (isMarker(headAt(stream_, 0))) start_ = metadata::kIptcMarker.size();
  stream_->setPosition(start_);
}

std::optional<CANPAUtils::Header> CANPAUtils::headerAt(uint64_t position) const {
  std::vector<uint8_t> head = headAt(stream_, position);
  // `position` moves along, so that `start` lies behind the marker and removing the dataset leaves
  // the marker in place.
  if (isMarker(head)) head = headAt(stream_, position += metadata::kIptcMarker.size());
  ByteReader reader(head, ByteOrder::kBig);
  if (reader.u8() != kTag) return std::nullopt;
  // Braced initialisers are evaluated from left to right, so the record is read before the number.
  Header header{.record = reader.u8(), .number = reader.u8(), .start = position};
  uint64_t length = reader.u16();
  // Other values with the top bit set count as plain lengths: 0x9000 is 36864 bytes.
  if (length == kLongLength) length = reader.u32();
  header.dataStart = position + reader.position();
  header.end = header.dataStart + length;
  // Refuses a header that is cut off and data that would run beyond the stream.
  return reader.ok() && header.end <= streams::size(stream_).value_or(0) ? std::optional(header) : std::nullopt;
}

std::optional<CANPAUtils::DataSet> CANPAUtils::GetNextDataSet() {
  const auto position = streams::position(stream_);
  const auto header = position ? headerAt(*position) : std::nullopt;
  auto data = header ? streams::readRange(stream_, header->dataStart, header->end - header->dataStart) : std::nullopt;
  if (!data || FAILED(stream_->setPosition(header->end))) return std::nullopt;
  return DataSet{header->record, header->number, std::move(*data)};
}

bool CANPAUtils::HasDataSet(uint8_t record, uint8_t number) {
  // The datasets need not be sorted. An `end` lies at least five bytes behind its start, so the
  // walk comes to an end even with empty datasets.
  auto header = headerAt(start_);
  while (header && (header->record != record || header->number != number)) header = headerAt(header->end);
  return header.has_value();
}

/// Block by block, from the side where nothing is overwritten that is still needed.
bool CANPAUtils::moveBytes(uint64_t from, uint64_t to, uint64_t count) {
  for (uint64_t done = 0; done < count;) {
    const uint64_t block = std::min<uint64_t>(kBlockSize, count - done);
    // Moving 100000 bytes up copies the last 65536 first, at offset 34464, then the 34464 before
    // them. Moving down starts at offset 0.
    const uint64_t offset = to < from ? done : count - done - block;
    const auto bytes = streams::readRange(stream_, from + offset, block);
    if (!bytes || FAILED(stream_->setPosition(to + offset)) || !streams::write(stream_, *bytes)) return false;
    done += block;
  }
  return true;
}

bool CANPAUtils::WriteDataSet(uint8_t record, uint8_t number, ByteSpan data) {
  const auto position = streams::position(stream_);
  const auto size = streams::size(stream_);
  // A position behind the end would make the count of bytes to move wrap around.
  if (!position || !size || *position > *size) return false;
  const std::vector<uint8_t> bytes = encoded(record, number, data);
  // The stream grows first, to give the moved bytes room. The new dataset is written only when the
  // old bytes have left its place.
  return SUCCEEDED(stream_->setSize(*size + bytes.size())) &&
         moveBytes(*position, *position + bytes.size(), *size - *position) &&
         SUCCEEDED(stream_->setPosition(*position)) && streams::write(stream_, bytes) && SUCCEEDED(stream_->flush());
}

bool CANPAUtils::AppendDataSet(uint8_t record, uint8_t number, ByteSpan data) {
  const auto size = streams::size(stream_);
  return size && SUCCEEDED(stream_->setPosition(*size)) && WriteDataSet(record, number, data);
}

bool CANPAUtils::InsertDataSet(uint8_t record, uint8_t number, ByteSpan data) {
  uint64_t position = start_;
  for (auto header = headerAt(position); header; header = headerAt(position)) {
    // Equal numbers do not stop the walk: a second 2:25 goes behind the first and before 2:120.
    // Without a higher number it goes where the readable datasets end.
    if (std::pair(header->record, header->number) > std::pair(record, number)) break;
    position = header->end;
  }
  return SUCCEEDED(stream_->setPosition(position)) && WriteDataSet(record, number, data);
}

bool CANPAUtils::removeBytes(uint64_t start, uint64_t end) {
  const auto size = streams::size(stream_);
  // The tail closes the gap before the stream is cut; cutting first would lose it.
  return size && moveBytes(end, start, *size - end) && SUCCEEDED(stream_->setSize(start + *size - end)) &&
         SUCCEEDED(stream_->flush()) && SUCCEEDED(stream_->setPosition(start));
}

bool CANPAUtils::RemoveDataSets(uint8_t record, uint8_t number, bool all) {
  for (auto header = headerAt(start_); header;) {
    uint64_t next = header->end;
    if (header->record == record && header->number == number) {
      // After the removal the following dataset lies where this one started, so the walk goes on
      // there.
      next = header->start;
      if (!removeBytes(next, header->end)) return false;
      if (!all) return true;
    }
    header = headerAt(next);
  }
  // Finding nothing to remove is a success too.
  return true;
}
