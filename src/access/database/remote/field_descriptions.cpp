#include "access/database/remote/field_descriptions.h"

#include "access/remote/field_protocol.h"
#include "base/values/pack_access.h"
#include "interfaces/database/field_properties.h"

namespace {

/// For tables that do not describe a field in one call.
bool describeStepwise(ITable* table, IFieldProperties* properties, int32_t position, uint8_t language,
                      FieldDescription* field) {
  bool isNamed = false;
  if (!properties || FAILED(table->getFieldAt(position, &field->id, &field->internalName, &field->type)) ||
      FAILED(properties->getFieldGUID(field->id, &field->guid, &field->hasGUID)) ||
      FAILED(properties->getExternalName(field->id, language, &field->displayName, &isNamed))) {
    return false;
  }
  field->language = isNamed ? language : 0;
  if (!isNamed && FAILED(properties->getExternalName(field->id, 0, &field->displayName, &isNamed))) return false;
  if (!isNamed) field->displayName = field->internalName;
  return SUCCEEDED(properties->getFieldProperties(field->id, field->properties.out())) &&
         SUCCEEDED(table->getFieldIndexKind(field->id, &field->indexKind));
}

CInterfacePtr<IPack> describe(const FieldDescription& field) {
  using namespace field_key;
  auto description =
      packs::record(kGUID, field.guid, kID, field.id, kDisplayName, field.displayName, kLanguage, field.language, kType,
                    field.type.type, kListTable, field.type.stringListTable, kIndexKind, field.indexKind, kName,
                    field.internalName, kProperties, field.properties ? field.properties : newRecordPack());
  return description && (!field.names || packs::put(description, kNames, field.names)) ? description : nullptr;
}

CInterfacePtr<IPack> describeAll(ITable* table, int32_t language) {
  const auto list = newListPack();
  const auto atOnce = queryInterface<IFieldProperties2>(table);
  const auto stepwise = queryInterface<IFieldProperties>(table);
  int32_t count = 0;
  if (!list || FAILED(table->getFieldCount(&count))) return nullptr;
  for (int32_t position = 0; position < count; ++position) {
    FieldDescription field;
    const bool read = atOnce ? SUCCEEDED(atOnce->getFieldDescriptionAt(position, language, &field))
                             : describeStepwise(table, stepwise, position, static_cast<uint8_t>(language), &field);
    const auto description = read ? describe(field) : nullptr;
    if (!description || FAILED(list->listAppendPack(description))) return nullptr;
  }
  return list;
}

}  // namespace

CInterfacePtr<IPack> FieldDescriptions::get(ITable* table, const CXString& tableName, int32_t language) {
  const Key key(tableName, language);
  uint32_t clearingsBefore = 0;
  {
    const std::scoped_lock guard(lock_);
    if (const auto known = lists_.find(key); known != lists_.end()) return packs::clone(known->second);
    clearingsBefore = clearings_;
  }
  auto list = describeAll(table, language);
  if (!list) return nullptr;
  const std::scoped_lock guard(lock_);
  if (clearings_ == clearingsBefore) lists_[key] = packs::clone(list);
  return list;
}

void FieldDescriptions::clear(const CXString& tableName) {
  const std::scoped_lock guard(lock_);
  ++clearings_;
  std::erase_if(lists_, [&](const auto& entry) { return entry.first.first == tableName; });
}

void FieldDescriptions::clearAll() {
  const std::scoped_lock guard(lock_);
  ++clearings_;
  lists_.clear();
}
