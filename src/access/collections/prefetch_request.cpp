#include "access/collections/prefetch_request.h"

#include <algorithm>

#include "access/access_error.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"

namespace {

constexpr FourCC kRecordsKey = "prRL"_fcc;
constexpr FourCC kFieldsKey = "prFL"_fcc;
constexpr FourCC kMustSendKey = "prMF"_fcc;
constexpr FourCC kBitsKey = "prMX"_fcc;
constexpr FourCC kWidthKey = "prMW"_fcc;
constexpr FourCC kHeightKey = "prMH"_fcc;

uint64_t bytesFor(int32_t width, int32_t height) { return (uint64_t(width) * uint64_t(height) + 7) / 8; }
uint8_t maskOf(size_t bit) { return 0x80 >> bit % 8; }

struct Insertion {
  int32_t index;
  bool isNew;
};

Insertion insertSorted(std::vector<int32_t>& ids, int32_t id) {
  const auto place = std::ranges::lower_bound(ids, id);
  const Insertion insertion{static_cast<int32_t>(place - ids.begin()), place == ids.end() || *place != id};
  if (insertion.isNew) ids.insert(place, id);
  return insertion;
}

bool readSorted(IPack* pack, FourCC key, std::vector<int32_t>& ids) {
  if (!packs::read(pack, key, &ids)) return false;
  std::ranges::sort(ids);
  ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
  return true;
}

std::optional<int32_t> at(const std::vector<int32_t>& ids, int32_t index) {
  return index >= 0 && index < std::ssize(ids) ? std::optional(ids[index]) : std::nullopt;
}

}  // namespace

void CPrefetchRequest::clear() { *this = {}; }

HRESULT CPrefetchRequest::reset(int32_t rows, int32_t columns) {
  clear();
  if (rows <= 0 || columns <= 0) return fail(AccessError::kBadArgument);
  width_ = rows;
  height_ = columns;
  return S_OK;
}

bool CPrefetchRequest::checkSized() const { return isSized() || reportError(AccessError::kNoTarget); }

HRESULT CPrefetchRequest::addRecord(IRecord* record, IIDList* wantedFields, bool isRequested) {
  if (!record || !wantedFields) return fail(AccessError::kBadArgument);
  int32_t recordID = 0;
  const auto wanted = id_lists::read(wantedFields);
  const auto empty = newIDList();
  if (!wanted || !empty || FAILED(record->getRecordID(&recordID)) || FAILED(record->getUndefinedFieldIDs(empty))) {
    return E_FAIL;
  }

  for (const int32_t field : *wanted) {
    if (!isRequested && cellCount_ >= kCellLimit) break;
    bool present = false;
    if (FAILED(record->hasValue(field, &present))) return E_FAIL;
    if (present || id_lists::contains(empty, field)) continue;
    addCell(recordID, field);
    if (isRequested) insertSorted(mustSendIDs_, recordID);
  }
  return S_OK;
}

void CPrefetchRequest::addCell(int32_t recordID, int32_t fieldID) {
  const Insertion row = insertSorted(recordIDs_, recordID);
  if (row.isNew) {
    for (auto& bits : columns_) bits.insert(bits.begin() + row.index, false);
  }
  const Insertion column = insertSorted(fieldIDs_, fieldID);
  if (column.isNew) columns_.emplace(columns_.begin() + column.index, recordIDs_.size());

  columns_[column.index][row.index] = true;
  ++cellCount_;
  width_ = std::max(width_, getRecordCount());
  height_ = std::max(height_, getFieldCount());
}

std::optional<int32_t> CPrefetchRequest::getRecordIDAt(int32_t row) const { return at(recordIDs_, row); }

std::optional<int32_t> CPrefetchRequest::getFieldIDAt(int32_t column) const { return at(fieldIDs_, column); }

bool CPrefetchRequest::isFieldWanted(int32_t row, int32_t column) const {
  return getRecordIDAt(row) && getFieldIDAt(column) && columns_[column][row];
}

HRESULT CPrefetchRequest::getRecordRequestAt(int32_t row, int32_t* recordID, IIDList** fields, bool* mustSend) const {
  if (!checkSized()) return E_FAIL;
  const auto id = getRecordIDAt(row);
  if (!id) return fail(AccessError::kBadArgument);

  if (fields && !fieldIDs_.empty()) {
    std::vector<int32_t> wanted;
    for (int32_t column = 0; column < getFieldCount(); ++column) {
      if (columns_[column][row]) wanted.push_back(fieldIDs_[column]);
    }
    if (FAILED(newIDList(wanted).handOut(fields))) return E_FAIL;
  }
  if (mustSend) *mustSend = std::ranges::binary_search(mustSendIDs_, *id);
  if (recordID) *recordID = *id;
  return S_OK;
}

HRESULT CPrefetchRequest::getRecordRequest(int32_t recordID, IIDList** fields, bool* mustSend) const {
  if (!checkSized()) return E_FAIL;
  const auto row = std::ranges::lower_bound(recordIDs_, recordID);
  if (row == recordIDs_.end() || *row != recordID) return S_OK;
  return getRecordRequestAt(static_cast<int32_t>(row - recordIDs_.begin()), nullptr, fields, mustSend);
}

HRESULT CPrefetchRequest::copyIDs(const std::vector<int32_t>& source, IIDList** ids) const {
  if (!checkSized()) return E_FAIL;
  return ids ? newIDList(source).handOut(ids) : fail(AccessError::kBadArgument);
}

HRESULT CPrefetchRequest::copyRecordIDs(IIDList** ids) const { return copyIDs(recordIDs_, ids); }

HRESULT CPrefetchRequest::copyFieldIDs(IIDList** ids) const { return copyIDs(fieldIDs_, ids); }

HRESULT CPrefetchRequest::writeToPack(IPack** pack) const {
  if (!pack) return fail(AccessError::kBadArgument);
  if (!isSized()) return fail(AccessError::kNullResult);

  std::vector<uint8_t> bits(bytesFor(width_, height_));
  for (int32_t column = 0; column < getFieldCount(); ++column) {
    for (int32_t row = 0; row < getRecordCount(); ++row) {
      const size_t bit = bitNumber(row, column);
      if (columns_[column][row]) bits[bit / 8] |= maskOf(bit);
    }
  }
  return packs::record(kRecordsKey, recordIDs_, kFieldsKey, fieldIDs_, kMustSendKey, mustSendIDs_, kBitsKey, bits,
                       kWidthKey, width_, kHeightKey, height_)
      .handOut(pack);
}

HRESULT CPrefetchRequest::readFromPack(IPack* pack) {
  if (!pack) return fail(AccessError::kBadArgument);
  clear();

  CPrefetchRequest read;
  std::vector<uint8_t> bits;
  if (!packs::read(pack, kWidthKey, &read.width_, kHeightKey, &read.height_, kBitsKey, &bits) ||
      !readSorted(pack, kRecordsKey, read.recordIDs_) || !readSorted(pack, kFieldsKey, read.fieldIDs_) ||
      !readSorted(pack, kMustSendKey, read.mustSendIDs_)) {
    return E_FAIL;
  }
  if (read.width_ <= 0 || read.height_ <= 0 || bytesFor(read.width_, read.height_) > bits.size()) {
    return fail(AccessError::kBadArgument);
  }

  // IDs beyond the grid have no bits.
  read.recordIDs_.resize(std::min(read.getRecordCount(), read.width_));
  read.fieldIDs_.resize(std::min(read.getFieldCount(), read.height_));
  read.columns_.assign(read.fieldIDs_.size(), std::vector<bool>(read.recordIDs_.size()));
  for (int32_t column = 0; column < read.getFieldCount(); ++column) {
    for (int32_t row = 0; row < read.getRecordCount(); ++row) {
      const size_t bit = read.bitNumber(row, column);
      read.columns_[column][row] = (bits[bit / 8] & maskOf(bit)) != 0;
    }
  }
  *this = std::move(read);
  return S_OK;
}
