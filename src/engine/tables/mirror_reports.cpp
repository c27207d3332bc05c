#include "engine/tables/mirror_reports.h"

#include "engine/values/record_values.h"
#include "services/mirroring/db_mirror_manager.h"

bool mirrorAddition(const TableContext& table, int32_t id, IRecord* record) {
  const auto catalog = table.catalog.activeMirroringID();
  return !catalog || CDBMirrorManager::getInstance()->itemAdded(*catalog, MirrorItem::record(table.name, id),
                                                                record_values::packOf(record));
}

bool mirrorChange(const TableContext& table, int32_t id, IRecord* record) {
  const auto catalog = table.catalog.activeMirroringID();
  return !catalog || CDBMirrorManager::getInstance()->itemChanged(*catalog, MirrorItem::record(table.name, id),
                                                                  record_values::packOf(record));
}

bool mirrorDeletion(const TableContext& table, int32_t id) {
  const auto catalog = table.catalog.activeMirroringID();
  return !catalog || CDBMirrorManager::getInstance()->itemDeleted(*catalog, MirrorItem::record(table.name, id));
}
