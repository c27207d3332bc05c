/*
 * Keeps the links between a table's records and those of other tables in step with what still
 * exists. Asset categories live in the record's own ID list field or, in a legacy catalog that has
 * the table for them, in a separate pair table; keepsCategoriesApart makes that choice for the
 * functions that load, store and look up categories. Other links go through the one relation table
 * that names this table as its left or right side. IDs are checked against the table they point to
 * before they are kept or paired again.
 */
#include "engine/tables/record_relations.h"

#include "base/error/error.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "engine/values/stored_lists.h"
#include "interfaces/database/id_pair_table.h"
#include "interfaces/database/table_browsing.h"

namespace {

/// A relation table as one of its two tables sees it.
struct RelationEnd {
  CXString pairTable;
  CXString otherTable;
  // Decides the direction of each call: a left record asks for its rights, a right record for its
  // lefts.
  bool isLeft;
};

// Takes the first relation that names the table, ignoring case. If a relation has the table on
// both sides, it counts as the left one.
std::optional<RelationEnd> findRelationTable(const TableContext& table) {
  for (const auto& [name, left, right] : table.masterTable->relations()) {
    if (left.equals(table.name, kCompareIgnoreCase)) return RelationEnd{name, right, true};
    if (right.equals(table.name, kCompareIgnoreCase)) return RelationEnd{name, left, false};
  }
  return std::nullopt;
}

// Keeps the order of the IDs: {3, 5, 8} becomes {3, 8} if 5 is gone. An empty result means that
// none exist, while nullopt means that the table or a lookup failed.
std::optional<std::vector<int32_t>> filterExistingIDs(const TableContext& table, const CXString& otherTable,
                                                      std::span<const int32_t> ids) {
  const auto other = table.tables.tableAs<IIDListPrivate>(otherTable);
  if (!other) return std::nullopt;
  std::vector<int32_t> existing;
  for (const int32_t id : ids) {
    bool found = false;
    if (FAILED(other->findIDUnlocked(id, &found, nullptr))) return std::nullopt;
    if (found) existing.push_back(id);
  }
  return existing;
}

bool keepsCategoriesApart(const TableContext& table) {
  return table.isLegacyFormat() && table.holdsAssets() && table.tables.hasTable(table_name::kRecordCategoryRelations);
}

CInterfacePtr<IIDPairTable> categoryRelations(const TableContext& table) {
  return table.tables.tableAs<IIDPairTable>(table_name::kRecordCategoryRelations);
}

bool readLegacyCategories(const TableContext& table, IRecord* record, int32_t id) {
  const auto relations = categoryRelations(table);
  CInterfacePtr<IIDList> list;
  if (!relations || FAILED(relations->getRights(id, list.out()))) return false;
  const auto categories = id_lists::read(list);
  return categories && WriteRecordIDListField(record, *categories);
}

bool dropDeletedCategories(const TableContext& table, IRecord* record) {
  const auto listed = ReadRecordIDListField(record);
  // An empty field needs no lookup, but one that could not be read is a failure.
  if (!listed || listed->empty()) return listed.has_value();
  const auto existing = filterExistingIDs(table, table_name::kCategories, *listed);
  // Filtering can only shorten the list, so equal sizes mean that nothing was dropped and the
  // field need not be written.
  return existing && (existing->size() == listed->size() || WriteRecordIDListField(record, *existing));
}

}  // namespace

bool refreshCategoryField(const TableContext& table, IRecord* record, int32_t id) {
  if (!table.holdsAssets()) return true;
  return keepsCategoriesApart(table) ? readLegacyCategories(table, record, id) : dropDeletedCategories(table, record);
}

// While the catalog lacks some categories, a missing one need not have been deleted, so the field
// is left as it is.
bool leaveOutDeletedCategories(const TableContext& table, IRecord* record) {
  return !table.holdsAssets() || !table.catalog.hasAllCategories() || dropDeletedCategories(table, record);
}

bool checkCategoriesExist(const TableContext& table, std::span<const int32_t> categories) {
  if (categories.empty()) return true;
  const auto existing = filterExistingIDs(table, table_name::kCategories, categories);
  // A failed lookup returns false without reporting kCategoryNotFound, which is kept for
  // categories that are really missing.
  return existing && (existing->size() == categories.size() || reportError(Error::kCategoryNotFound));
}

bool replaceLegacyCategoryRelations(const TableContext& table, IRecord* record, int32_t id) {
  if (!keepsCategoriesApart(table)) return true;
  const auto relations = categoryRelations(table);
  const auto categories = ReadRecordIDListField(record);
  // The new categories are read before the old pairs go, so an unreadable field leaves the
  // relations untouched. Removing must come before adding, or the new pairs would go as well.
  if (!relations || !categories || FAILED(relations->removeLeft(id))) return false;
  return categories->empty() || SUCCEEDED(relations->addRights(id, newIDList(*categories)));
}

// An empty list means that the catalog does not keep categories apart or that the category has no
// records; nullopt is a failure.
std::optional<std::vector<int32_t>> recordsInLegacyCategory(const TableContext& table, int32_t category) {
  if (!keepsCategoriesApart(table)) return std::vector<int32_t>();
  const auto relations = categoryRelations(table);
  CInterfacePtr<IIDList> list;
  return relations && SUCCEEDED(relations->getLefts(category, list.out())) ? id_lists::read(list) : std::nullopt;
}

bool collectRecordRelations(const TableContext& table, int32_t id, IIDList** related) {
  const auto end = findRelationTable(table);
  if (!end) return true;
  const auto pairs = table.tables.tableAs<IIDPairTable>(end->pairTable);
  return pairs && SUCCEEDED(end->isLeft ? pairs->getRights(id, related) : pairs->getLefts(id, related));
}

bool restoreRecordRelations(const TableContext& table, int32_t id, IIDList* related) {
  const auto ids = id_lists::read(related);
  if (!ids || ids->empty()) return ids.has_value();
  const auto end = findRelationTable(table);
  if (!end) return true;
  const auto pairs = table.tables.tableAs<IIDPairTable>(end->pairTable);
  // Records on the other side may have been deleted since the IDs were collected, and pairing with
  // them would leave dangling relations.
  const auto existing = filterExistingIDs(table, end->otherTable, *ids);
  const auto list = pairs && existing ? newIDList(*existing) : nullptr;
  return list && SUCCEEDED(end->isLeft ? pairs->addRights(id, list) : pairs->addLefts(list, id));
}
