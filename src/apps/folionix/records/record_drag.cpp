#include "apps/folionix/records/record_drag.h"

#include <cstring>

gui::DataFormat recordDragFormat() { return gui::registerDataFormat("Rec6"); }

gui::DataBytes packRecords(std::span<const tRecordRec> records, uint32_t collectionID) {
  const auto count = static_cast<uint32_t>(records.size());
  gui::DataBytes bytes(sizeof count + records.size_bytes() + sizeof collectionID);
  std::memcpy(bytes.data(), &count, sizeof count);
  if (count > 0) std::memcpy(bytes.data() + sizeof count, records.data(), records.size_bytes());
  std::memcpy(bytes.data() + sizeof count + records.size_bytes(), &collectionID, sizeof collectionID);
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
  if (collectionID) std::memcpy(collectionID, pairs.data() + pairs.size(), sizeof *collectionID);
  return records;
}
