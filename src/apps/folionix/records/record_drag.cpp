#include "apps/folionix/records/record_drag.h"

#include <cstring>
#include <random>

namespace {

/// Each running program numbers its collections from the same start, and records may come from another one.
uint32_t markOf(uint32_t collectionID) {
  static const uint32_t process = std::random_device()();
  return collectionID ^ process;
}

}  // namespace

gui::DataFormat recordDragFormat() { return gui::registerDataFormat("Rec6"); }

gui::DataBytes packRecords(std::span<const tRecordRec> records, uint32_t collectionID) {
  const auto count = static_cast<uint32_t>(records.size());
  gui::DataBytes bytes(sizeof count + records.size_bytes() + sizeof collectionID);
  std::memcpy(bytes.data(), &count, sizeof count);
  if (count > 0) std::memcpy(bytes.data() + sizeof count, records.data(), records.size_bytes());
  const uint32_t mark = markOf(collectionID);
  std::memcpy(bytes.data() + sizeof count + records.size_bytes(), &mark, sizeof mark);
  return bytes;
}

std::vector<tRecordRec> unpackRecords(std::span<const uint8_t> bytes, uint32_t* collectionID) {
  uint32_t count = 0;
  if (bytes.size() < sizeof count + sizeof *collectionID) return {};
  std::memcpy(&count, bytes.data(), sizeof count);
  const auto pairs = bytes.subspan(sizeof count, bytes.size() - sizeof count - sizeof *collectionID);
  if (count == 0 || pairs.size() != count * sizeof(tRecordRec)) return {};
  std::vector<tRecordRec> records(count);
  std::memcpy(records.data(), pairs.data(), pairs.size());
  uint32_t mark = 0;
  std::memcpy(&mark, pairs.data() + pairs.size(), sizeof mark);
  if (collectionID) *collectionID = markOf(mark);
  return records;
}
