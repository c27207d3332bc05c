#include "plugins/bridges/tag_file/catalog_entries.h"

#include <algorithm>

namespace {

constexpr FourCC kCatalogKey = "CRef"_fcc;
constexpr FourCC kRecordsKey = "CRec"_fcc;  ///< Its keys are record IDs.

/// A copy of a record in which the item keeps its place, or else comes last.
Pack withItem(PackView record, FourCC key, PackView value) {
  Pack copy = Pack::record();
  for (const PackItem& item : record) {
    if (!copy.putPack(item.key, item.key == key ? value : item.value)) return {};
  }
  return record.has(key) || copy.putPack(key, value) ? std::move(copy) : Pack();
}

/// An entry that is left without records is dropped.
bool appendChanged(Pack& entries, PackView entry, int32_t recordID, bool listed) {
  const auto key = static_cast<FourCC>(recordID);
  Pack records = entry[kRecordsKey].isRecord() ? Pack::copyOf(entry[kRecordsKey]) : Pack::record();
  const bool changed = listed ? records.view().has(key) || records.putPack(key, Pack::record()) : records.remove(key);
  if (!records || !changed) return false;
  if (records.view().count() == 0) return true;
  const Pack result = withItem(entry, kRecordsKey, records);
  return result && entries.appendPack(result);
}

}  // namespace

Pack withRecordListed(PackView tags, ByteSpan catalog, int32_t recordID, bool listed) {
  Pack entries = Pack::list();
  bool found = false;
  for (const PackItem& entry : tags[kCatalogEntriesKey]) {
    const bool isOurs = std::ranges::equal(entry.value[kCatalogKey].data(), catalog);
    found |= isOurs;
    if (!(isOurs ? appendChanged(entries, entry.value, recordID, listed) : entries.appendPack(entry.value))) return {};
  }
  if (!found) {
    Pack entry = Pack::record();
    if (!entry.putBytes(kCatalogKey, catalog) || !appendChanged(entries, entry, recordID, listed)) return {};
  }
  return withItem(tags, kCatalogEntriesKey, entries);
}
