/*
 * Passes the addition, change or deletion of a record to the mirror manager, identified by
 * catalog, table name and record ID. Each function supplies only its own call, and `report`
 * decides whether it is made.
 */
#include "engine/tables/mirror_reports.h"

#include "engine/values/record_values.h"
#include "services/mirroring/db_mirror_manager.h"

namespace {

template <class Tell>
bool report(const TableContext& table, Tell tell) {
  std::optional<GUID> catalog;
  // False when the preparation or the manager fails. A catalog without a GUID gives true, and the
  // manager is not even fetched.
  return table.catalog.prepareMirroring(&catalog) && (!catalog || tell(*CDBMirrorManager::getInstance(), *catalog));
}

}  // namespace

bool mirrorAddition(const TableContext& table, int32_t id, IRecord* record) {
  return report(table, [&](CDBMirrorManager& mirrors, const GUID& catalog) {
    return mirrors.itemAdded(catalog, MirrorItem::record(table.name, id), record_values::packOf(record));
  });
}

bool mirrorChange(const TableContext& table, int32_t id, IRecord* record) {
  return report(table, [&](CDBMirrorManager& mirrors, const GUID& catalog) {
    return mirrors.itemChanged(catalog, MirrorItem::record(table.name, id), record_values::packOf(record));
  });
}

bool mirrorDeletion(const TableContext& table, int32_t id) {
  return report(table, [&](CDBMirrorManager& mirrors, const GUID& catalog) {
    return mirrors.itemDeleted(catalog, MirrorItem::record(table.name, id));
  });
}
