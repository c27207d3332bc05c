#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_triggers.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/fields/table_names.h"
#include "services/triggers/catalog_triggers.h"
#include "services/triggers/trigger_manager.h"

namespace {

using PackPtr = CInterfacePtr<IPack>;

PackPtr valuesOf(IRecord* record) {
  PackPtr values;
  if (!record || FAILED(record->getValuesPack(values.out()))) return nullptr;
  return values ? values : newRecordPack();
}

PackPtr triggersOf(IDatabase* catalog, CatalogTriggerKind kind) {
  PackPtr triggers;
  if (const auto source = queryInterface<IDatabaseTriggers>(catalog)) source->getAllTriggers(kind, triggers.out());
  return triggers;
}

PackPtr tableTriggersOf(const TriggerSubject& subject) {
  const bool records = subject.tableName() == table_name::kAssetRecords;
  return triggersOf(subject.catalog, records ? CatalogTriggerKind::kRecords : CatalogTriggerKind::kCategories);
}

PackPtr ownTriggersOf(IPack* values) {
  const auto stored = packs::find<std::vector<uint8_t>>(values, pseudo_field::kTriggers);
  if (!stored || stored->empty()) return newRecordPack();
  const Pack triggers = Pack::fromBytes(*stored);
  return triggers ? newPack(triggers.bytes()) : nullptr;
}

bool process(IPack* triggers, const CXString& userID, CTriggerConditionChecker& checker) {
  if (triggers) CTriggerList(triggers, userID, false).process(&checker);
  return triggers != nullptr;
}

}  // namespace

bool CTriggerManager::recordAdded(IDatabase* catalog, ITable* table, IRecord* record, int32_t recordID,
                                  const CXString& userID) {
  if (!hasHandler()) return true;
  const PackPtr values = valuesOf(record);
  const TriggerSubject subject{catalog, table, recordID, nullptr, values};
  CRecordAddedTrigger checker(subject);
  return values && process(tableTriggersOf(subject), userID, checker);
}

bool CTriggerManager::recordDeleted(IDatabase* catalog, ITable* table, IRecord* record, int32_t recordID,
                                    const CXString& userID) {
  if (!hasHandler()) return true;
  const PackPtr values = valuesOf(record);
  const TriggerSubject subject{catalog, table, recordID, values, nullptr};
  CRecordDeletedTrigger checker(subject);
  return values && process(ownTriggersOf(values), userID, checker) &&
         process(tableTriggersOf(subject), userID, checker);
}

bool CTriggerManager::fieldValueChanged(IDatabase* catalog, ITable* table, IRecord* after, IRecord* before,
                                        int32_t recordID, const CXString& userID) {
  if (!hasHandler()) return true;
  const PackPtr oldValues = valuesOf(before);
  const PackPtr newValues = valuesOf(after);
  const TriggerSubject subject{catalog, table, recordID, oldValues, newValues};
  CFieldValueChangedTrigger checker(subject);
  return oldValues && newValues && process(ownTriggersOf(oldValues), userID, checker) &&
         process(tableTriggersOf(subject), userID, checker);
}

bool CTriggerManager::catalogSettingsChanged(IDatabase* catalog, const CXString& userID) {
  if (!hasHandler()) return true;
  CCatalogSettingsChangedTrigger checker(catalog);
  return process(triggersOf(catalog, CatalogTriggerKind::kCatalog), userID, checker);
}
