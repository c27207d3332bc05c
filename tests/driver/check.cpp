// Reads every record, and asks the indexes for every value that the records hold.
#include <algorithm>
#include <filesystem>
#include <map>
#include <set>

#include "base/pack/pack_types.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/values/record.h"
#include "model/fields/layout_table.h"
#include "operations/catalogs/catalog_helpers.h"
#include "services/databases/catalog_utilities.h"
#include "tests/driver/commands.h"
#include "tests/driver/open_catalog.h"

namespace driver {
namespace {

using Value = std::vector<uint8_t>;

// Compares a catalog's indexes with its records. `check` picks the catalog, a temporary copy of a
// file or the one that is being served, and asks for known damage before anything else.
// `checkRecords` then lists the indexed fields, `readRecords` goes through the records and notes
// in `holders` which ids hold which value, and `agrees` queries the catalog for each noted value.
// The reading must be finished before the first query, since `holders` is complete only then.
struct Index {
  int32_t field;
  FourCC valueType;
  /// Texts are also found by their other spellings, and dates by their day.
  bool exact;
  // The keys are the bytes of a value as the record returns them, and the same bytes later go into
  // the query.
  std::map<Value, std::set<int32_t>> holders;
};

std::vector<Index> indexesOf(ITableLayout* layout) {
  std::vector<Index> indexes;
  GUID field;
  int32_t count = 0;
  layout->getFieldCount(&count);
  for (int32_t position = 0; position < count && SUCCEEDED(layout->getIndFieldGUID(position, &field)); ++position) {
    int32_t id = 0;
    tTypedString type;
    // Fields without an index, or whose id or type cannot be had, are not checked.
    if (!cataloging::isIndexed(layout, field) || FAILED(layout->getFieldID(field, &id)) ||
        FAILED(layout->getFieldType(field, &type))) {
      continue;
    }
    if (type.type == BaseType::kString) indexes.push_back({id, pack_type::kUnicode, false});
    // Dates are queried as whole numbers, like integers, but may find more records than hold the
    // exact value.
    if (type.type == BaseType::kDate) indexes.push_back({id, pack_type::kLong, false});
    if (type.type == BaseType::kInteger) indexes.push_back({id, pack_type::kLong, true});
  }
  return indexes;
}

// Returns false only if reading fails. A value that is absent or empty is fine, but is not noted
// and so not looked up later.
bool noteValue(IRecord* record, int32_t id, Index* index) {
  bool present = false;
  int32_t size = 0;
  if (FAILED(record->hasValue(index->field, &present))) return false;
  if (!present) return true;
  // With no buffer, the call just tells the size, which the next one needs.
  if (FAILED(record->getBytes(index->field, nullptr, &size))) return false;
  Value value(size);
  if (size == 0) return true;
  if (FAILED(record->getBytes(index->field, value.data(), &size))) return false;
  index->holders[value].insert(id);
  return true;
}

bool readRecords(ICatalog* catalog, std::vector<Index>* indexes) {
  CInterfacePtr<IIDList> fields;
  CInterfacePtr<IRecordBrowser> browser;
  int32_t count = 0;
  if (!duCreateRecordLayoutIDList(catalog, fields.out()) ||
      FAILED(catalog->newRecordBrowser(newRecordQuery(QueryType::kAllRecords), fields, browser.out())) ||
      FAILED(browser->browseCount(&count))) {
    return false;
  }
  for (int32_t position = 0; position < count; ++position) {
    CInterfacePtr<IRecord> record;
    int32_t id = 0;
    // The browser hands out records in sequence: the first call starts it, and the later ones move
    // on by one.
    const bool read =
        SUCCEEDED(position == 0 ? browser->browseFirst(record.out()) : browser->browseNext(record.out())) &&
        SUCCEEDED(record->getRecordID(&id)) &&
        std::ranges::all_of(*indexes, [&](Index& index) { return noteValue(record, id, &index); });
    if (!read) return complain("a record cannot be read");
  }
  return true;
}

// Nothing at all means that the query failed, an empty set that no record was found.
std::optional<std::set<int32_t>> lookUp(IAssetTagCollection* records, const Index& index, const Value& value) {
  const auto query = newRecordQuery(QueryType::kByConditions);
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> list;
  if (FAILED(query->addFieldCondition(Combination::kOr, index.field, nullptr, QueryOperator::kEqual, index.valueType,
                                      value.data(), static_cast<int32_t>(value.size()))) ||
      FAILED(records->findByQuery(query)) || FAILED(records->countRecords(&count)) ||
      (count > 0 && FAILED(records->getRecordIDs(0, count, list.out())))) {
    return std::nullopt;
  }
  const auto ids = id_lists::read(list);
  if (!ids) return std::nullopt;
  return std::set(ids->begin(), ids->end());
}

bool agrees(IAssetTagCollection* records, const Index& index) {
  for (const auto& [value, holders] : index.holders) {
    const auto found = lookUp(records, index, value);
    // An exact index must return the very same records; the others may return more, but must not
    // leave one out. If 3 and 7 hold a value, the answer 3, 5, 7 passes for a text and fails for
    // an integer.
    const bool right = found && (index.exact ? *found == holders : std::ranges::includes(*found, holders));
    if (!right) return complain("the index of field " + std::to_string(index.field) + " disagrees with the records");
  }
  return true;
}

bool checkRecords(CCatalogCollection* collection) {
  auto indexes = indexesOf(layoutOf(collection->peekICatalog(), LayoutKind::kRecords));
  return readRecords(collection->peekICatalog(), &indexes) && std::ranges::all_of(indexes, [&](const Index& index) {
           return agrees(collection->peekIAssetTagCollection(), index);
         });
}

bool checkFile(const std::string& path) {
  const auto database = openDatabase(path);
  bool damaged = false;
  bool marked = false;
  if (!database || FAILED(database->queryDamaged(&damaged)) || FAILED(database->getContainerMark(&marked)))
    return false;
  if (damaged || marked) {
    // No collection has been made yet that could close the catalog, so this is done here.
    database->closeCatalog();
    return complain("the catalog is damaged");
  }
  CRefPtr<CCatalogCollection> collection;
  if (!CCatalogCollection::createFromLocalDatabase(database, collection.out())) return false;
  // Declared after `collection`, so it runs first and resets the collection while the reference
  // still holds it.
  const ScopeGuard close([&] { collection->reset(); });
  return checkRecords(collection);
}

// A served catalog is checked in place, through the server and without a copy.
bool checkServed(const std::string& path) {
  const OpenCatalog catalog(path);
  bool damaged = false;
  return catalog && SUCCEEDED(databaseOf(catalog->peekICatalog())->queryDamaged(&damaged)) &&
         (damaged ? complain("the catalog is damaged") : checkRecords(catalog.get()));
}

}  // namespace

/// Works on a copy of a file, since opening a catalog may write to it.
bool check(const std::string& catalog, Arguments) {
  if (isServed(catalog)) return checkServed(catalog);
  namespace fs = std::filesystem;
  std::error_code error;
  std::string folder = fs::temp_directory_path(error) / "catalog-check-XXXXXX";
  // Replaces the X's within the string itself, so `folder` holds the real name from here on.
  if (!mkdtemp(folder.data())) return complain("there is no room for a copy of the catalog");
  // Also clears up after a copy that failed halfway.
  const ScopeGuard remove([&] { fs::remove_all(folder, error); });
  const fs::path original = catalog;
  const std::string name = original.filename();
  // The files that belong to a catalog begin with its name.
  for (const auto& file : fs::directory_iterator(fs::absolute(original).parent_path(), error)) {
    // For c.kcf this also takes files such as c.kcf-x, but no folders.
    if (!file.path().filename().string().starts_with(name) || !file.is_regular_file()) continue;
    if (!fs::copy_file(file, folder / file.path().filename(), error)) return complain(error.message());
  }
  // The copy keeps its name, so the files copied with it still belong to it.
  return checkFile(fs::path(folder) / name);
}

}  // namespace driver
