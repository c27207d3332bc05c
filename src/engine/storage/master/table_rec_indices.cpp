/*
 * Reads and rewrites the list of index entries stored under one key of a table's definition.
 * Lookups scan that list afresh and return views of it, while changes alter a copy of one entry
 * and pass it to replaceEntry(), which stores a whole new list through definition_.edit(). Nothing
 * is cached here, so a read after a change sees the new list.
 */
#include "engine/storage/master/table_rec_indices.h"

#include "engine/storage/master/definition_keys.h"
#include "interfaces/engine/master_table.h"

using namespace storage;
using namespace definition_key;

PackView CTableRecIndices::indexList() const { return definition_.view()[kIndexes]; }

PackView CTableRecIndices::findIndexEntry(int32_t field) const {
  for (const PackItem& entry : indexList()) {
    if (entry.value.getLong(kFieldID) == field) return entry.value;
  }
  return {};
}

Pack CTableRecIndices::entryWithKind(int32_t field, int32_t kindBits) const {
  Pack entry = copyOrRecord(findIndexEntry(field));
  check(entry.putLong(kFieldID, field) && entry.putLong(kIndexKind, kindBits));
  return entry;
}

void CTableRecIndices::replaceEntry(int32_t field, PackView entry) {
  Pack list = Pack::list();
  for (const PackItem& other : indexList()) {
    // An entry without a field ID compares unequal to each number and is therefore kept.
    if (other.value.getLong(kFieldID) != field) check(list.appendPack(other.value));
  }
  if (entry) check(list.appendPack(entry));
  check(definition_.edit().putPack(kIndexes, list));
}

CTableRecIndices::Entry CTableRecIndices::getIndexEntryAt(int32_t position) const {
  for (const PackItem& entry : indexList()) {
    // Position 2 skips two entries and reaches the third with 0, which this test lowers to -1. A
    // negative position ends below -1 and is refused.
    if (position-- > 0) continue;
    const std::optional<int32_t> field = entry.value.getLong(kFieldID);
    require(position == -1 && field, Fault::kBadArgument);
    return {*field, entry.value.getLong(kIndexKind).value_or(0)};
  }
  throw StorageError(Fault::kBadArgument);
}

int32_t CTableRecIndices::getIndexKind(int32_t field) const { return getIndexValue(field, kIndexKind).value_or(0); }

void CTableRecIndices::setIndexKind(int32_t field, int32_t kindBits) {
  // Kind 0 drops the whole entry, its sort list and part values included.
  replaceEntry(field, kindBits == 0 ? Pack() : entryWithKind(field, kindBits));
}

void CTableRecIndices::setIndexValue(int32_t field, FourCC key, int32_t value) {
  require(static_cast<bool>(findIndexEntry(field)), Fault::kNoIndexEntry);
  Pack entry = Pack::copyOf(findIndexEntry(field));
  check(entry.putLong(key, value));
  replaceEntry(field, entry);
}

bool CTableRecIndices::removeIndexValue(int32_t field, FourCC key) {
  if (!findIndexEntry(field).has(key)) return false;
  Pack entry = Pack::copyOf(findIndexEntry(field));
  check(entry.remove(key));
  replaceEntry(field, entry);
  return true;
}

void CTableRecIndices::setIndexPartValue(int32_t field, uint8_t part, int32_t value) {
  // The bits already set are kept, as entryWithKind() overwrites the stored kind.
  Pack entry = entryWithKind(field, getIndexKind(field) | index_bits::kWholeValue);
  check(entry.putLong(indexPart(part), value));
  replaceEntry(field, entry);
}

std::vector<uint8_t> CTableRecIndices::getSortList(int32_t field) const {
  const std::vector<int32_t> stored = findIndexEntry(field)[kSortList].asArray<int32_t>();
  return {stored.begin(), stored.end()};
}

void CTableRecIndices::setSortList(int32_t field, std::span<const uint8_t> languages) {
  // A field without an entry gets one here, with kind 0.
  Pack entry = entryWithKind(field, getIndexKind(field));
  check(entry.putLongs(kSortList, std::vector<int32_t>(languages.begin(), languages.end())));
  replaceEntry(field, entry);
}
