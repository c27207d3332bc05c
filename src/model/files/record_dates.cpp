/*
 * Tells whether the record IDs of a saved collection still mean the same records. For that it
 * keeps creation dates by catalog position and record ID, and an origin by position, and compares
 * them with what the catalogs say now. A constructor call with a pack fills both maps,
 * `removeReplaced` drops the records that no longer match, and `put` writes dates and origins out
 * again. Where several catalogs are involved, the caller's `CatalogAt` function turns positions
 * into catalogs.
 */
#include "model/files/record_dates.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/error/error_state.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/creation_dates.h"
#include "interfaces/database/database.h"
#include "interfaces/database/record_numbers.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/table_names.h"
#include "model/files/collection_keys.h"
#include "services/databases/catalog_utilities.h"

namespace collection_file {
namespace {

// Position, record ID and creation date.
constexpr size_t kNumbersPerRecord = 3;
constexpr int32_t kNoOrigin = 0;

using Dates = std::unordered_map<tRecordRec, uint32_t>;

CInterfacePtr<ITable> assetRecordsOf(ICatalog* catalog) {
  CInterfacePtr<ITable> table;
  const auto database = databaseOf(catalog);
  return database && SUCCEEDED(database->getTable(table_name::kAssetRecords, table.out())) ? table : nullptr;
}

/// `kNoOrigin` for a catalog that an older version has made, and nothing where that can't be read now.
std::optional<int32_t> originOf(ICatalog* catalog) {
  const ErrorSilencer thenItIsUnknown;
  CInterfacePtr<IPack> properties;
  const auto database = databaseOf(catalog);
  if (!database || FAILED(database->getCatalogProperties(properties.out()))) return std::nullopt;
  return packs::find<int32_t>(properties, catalog_property::kOrigin).value_or(kNoOrigin);
}

// The dates stand at the indexes of their IDs; on failure the list is empty, so loops over it do
// nothing.
std::vector<uint32_t> readDates(ICatalog* catalog, std::span<const int32_t> ids) {
  const ErrorSilencer thenTheyAreUnknown;
  std::vector<uint32_t> dates;
  const auto source = assetRecordsOf(catalog).as<ICreationDates>();
  return source && SUCCEEDED(source->readCreationDates(ids, &dates)) ? dates : std::vector<uint32_t>();
}

/// As the catalogs have them now; without those that they can't tell.
template <class Records, class Wanted>
Dates presentDates(const Records& records, const RecordDates::CatalogAt& catalogAt, const Wanted& isWanted) {
  // Grouped so that each catalog is looked up and asked once for all its records.
  std::map<int32_t, std::vector<int32_t>> idsAt;
  for (const tRecordRec& record : records) {
    if (isWanted(record)) idsAt[record.catalogID].push_back(record.recordID);
  }
  Dates present;
  for (const auto& [position, ids] : idsAt) {
    const auto dates = readDates(catalogAt(position), ids);
    for (size_t index = 0; index < dates.size(); ++index) {
      if (dates[index] != 0) present.emplace(tRecordRec{position, ids[index]}, dates[index]);
    }
  }
  return present;
}

}  // namespace

RecordDates::RecordDates(IPack* content) {
  std::vector<int32_t> numbers;
  const ErrorSilencer showsAllWithoutThem;
  if (!content || !packs::readIfPresent(content, kRecordsCreated, &numbers)) return;
  // An incomplete group at the end is ignored: seven numbers give two records.
  for (size_t index = 0; index + kNumbersPerRecord <= numbers.size(); index += kNumbersPerRecord) {
    dates_.emplace(tRecordRec{numbers[index], numbers[index + 1]}, static_cast<uint32_t>(numbers[index + 2]));
  }
  // Without this, a pack without origins would have its dates read as pairs of position and
  // origin.
  numbers.clear();
  if (!packs::readIfPresent(content, kOrigins, &numbers)) return;
  for (size_t index = 0; index + 1 < numbers.size(); index += 2) origins_.emplace(numbers[index], numbers[index + 1]);
}

void RecordDates::removeReplaced(std::vector<tRecordRec>& records, const CatalogAt& catalogAt) const {
  // Without noted dates nothing is removed, whatever the origins say.
  if (dates_.empty()) return;
  std::map<int32_t, bool> areReplaced;
  for (const auto& [position, origin] : origins_) areReplaced[position] = isOther(catalogAt(position), position);
  const auto present =
      presentDates(records, catalogAt, [this](const tRecordRec& record) { return dates_.contains(record); });
  // A catalog of another origin loses all its records. Elsewhere a record goes only if both dates
  // are known and differ, so an unknown date keeps it.
  std::erase_if(records, [&](const tRecordRec& record) {
    const auto now = present.find(record);
    return areReplaced[record.catalogID] || (now != present.end() && dates_.at(record) != now->second);
  });
}

// `suits` gets the present date first, then the noted one. Records without a present date are
// passed over.
bool RecordDates::hasAny(ICatalog* catalog, int32_t position,
                         const std::function<bool(uint32_t, uint32_t)>& suits) const {
  std::vector<int32_t> ids;
  for (const auto& [record, created] : dates_) {
    if (record.catalogID == position) ids.push_back(record.recordID);
  }
  const auto present = readDates(catalog, ids);
  for (size_t index = 0; index < present.size(); ++index) {
    if (present[index] != 0 && suits(present[index], dates_.at({position, ids[index]}))) return true;
  }
  return false;
}

bool RecordDates::isOther(ICatalog* catalog, int32_t position) const {
  const auto noted = origins_.find(position);
  // Only a known present origin counts: with 7 noted, 9 is another catalog, but 0 or an unreadable
  // origin is not. If nothing was noted, `origin` is `kNoOrigin`, which keeps the next line from
  // reading `noted`.
  const int32_t origin = noted == origins_.end() ? kNoOrigin : originOf(catalog).value_or(kNoOrigin);
  return origin != kNoOrigin && origin != noted->second;
}

std::optional<int32_t> RecordDates::originAt(int32_t position, const CatalogAt& catalogAt) const {
  // A noted origin is kept even if the catalog says something else now.
  if (const auto noted = origins_.find(position); noted != origins_.end()) return noted->second;
  const auto catalog = catalogAt(position);
  // Another one may have taken the place of that to which the records belong.
  const bool isOwn = catalog && (!areNotedAt(position) || areIn(catalog, position));
  return isOwn ? originOf(catalog) : std::nullopt;
}

bool RecordDates::areIn(ICatalog* catalog, int32_t position) const {
  // One matching date is enough. `haveOthersIn` may hold at the same time, when another date
  // differs.
  return !isOther(catalog, position) && hasAny(catalog, position, std::equal_to());
}

bool RecordDates::haveOthersIn(ICatalog* catalog, int32_t position) const {
  const ErrorSilencer thenItIsUnknown;
  int32_t last = 0;
  if (const auto numbers = assetRecordsOf(catalog).as<IRecordNumbers>()) numbers->getLastID(&last);
  // With 50 as the last ID, a noted record 60 can't come from this catalog. If the last ID is
  // unknown it stays 0 and this test is skipped.
  const bool hasNeverHadThem = last > 0 && std::ranges::any_of(dates_, [&](const auto& date) {
                                 return date.first.catalogID == position && date.first.recordID > last;
                               });
  return hasNeverHadThem || isOther(catalog, position) || hasAny(catalog, position, std::not_equal_to());
}

bool RecordDates::areNotedAt(int32_t position) const {
  return std::ranges::any_of(dates_, [position](const auto& date) { return date.first.catalogID == position; });
}

bool RecordDates::put(IPack* content, std::span<const tRecordRec> records, const CatalogAt& catalogAt) const {
  // Only records without a noted date are looked up; noted dates are written again unchanged.
  const auto present =
      presentDates(records, catalogAt, [this](const tRecordRec& record) { return !dates_.contains(record); });
  std::vector<int32_t> numbers;
  std::set<int32_t> positions;
  for (const tRecordRec& record : records) {
    const Dates& source = dates_.contains(record) ? dates_ : present;
    const auto found = source.find(record);
    // A record without a date is left out, and a catalog without dated records gets no origin
    // either.
    if (found == source.end()) continue;
    numbers.insert(numbers.end(), {record.catalogID, record.recordID, static_cast<int32_t>(found->second)});
    positions.insert(record.catalogID);
  }
  std::vector<int32_t> origins;
  for (const int32_t position : positions) {
    if (const auto origin = originAt(position, catalogAt)) origins.insert(origins.end(), {position, *origin});
  }
  return packs::put(content, kRecordsCreated, std::span<const int32_t>(numbers)) &&
         packs::put(content, kOrigins, std::span<const int32_t>(origins));
}

}  // namespace collection_file
