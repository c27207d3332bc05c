#include "engine/indexers/custom_indexer.h"

#include <algorithm>

#include "interfaces/values/record.h"

namespace {

/// Filled while the module's static objects are made, and only read afterwards.
std::vector<const CCustomIndexerFactory*>& factories() {
  static std::vector<const CCustomIndexerFactory*> registered;
  return registered;
}

int32_t idOf(IRecord* record) {
  int32_t id = -1;
  record->getRecordID(&id);
  return id;
}

}  // namespace

std::optional<std::vector<uint8_t>> readFieldBytes(IRecord* record, int32_t field) {
  int32_t size = 0;
  if (FAILED(record->getBytes(field, nullptr, &size))) return std::nullopt;
  std::vector<uint8_t> bytes(size);
  if (size > 0 && FAILED(record->getBytes(field, bytes.data(), &size))) return std::nullopt;
  return bytes;
}

bool CCustomIndexer::recordAdded(IRecord* record) {
  const auto value = readFieldBytes(record, field_);
  return value && addEntry(idOf(record), *value);
}

bool CCustomIndexer::recordRemoved(IRecord* record) {
  const auto value = readFieldBytes(record, field_);
  return value && removeEntry(idOf(record), *value);
}

bool CCustomIndexer::recordChanged(IRecord* oldRecord, IRecord* newRecord) {
  const auto oldValue = readFieldBytes(oldRecord, field_);
  const auto newValue = oldValue ? readFieldBytes(newRecord, field_) : std::nullopt;
  return newValue && (*oldValue == *newValue || updateEntry(idOf(oldRecord), *oldValue, *newValue));
}

bool CCustomIndexer::search(Data /*query*/, int32_t* hitCount) {
  *hitCount = 0;
  return true;
}

bool CCustomIndexer::getHits(int32_t /*start*/, int32_t* count, int32_t* /*recordIDs*/) {
  *count = 0;
  return true;
}

CCustomIndexerFactory::CCustomIndexerFactory() { factories().push_back(this); }

const CCustomIndexerFactory* findIndexerFactory(const GUID& id) {
  const auto found = std::find_if(factories().rbegin(), factories().rend(),
                                  [&](const CCustomIndexerFactory* factory) { return factory->describe().id == id; });
  return found == factories().rend() ? nullptr : *found;
}

std::unique_ptr<CCustomIndexer> createIndexerFor(const GUID& id) {
  const CCustomIndexerFactory* factory = findIndexerFactory(id);
  return factory ? factory->createIndexer() : nullptr;
}
