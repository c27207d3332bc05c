// The fields of a record table and their properties, which the master table stores.
#include "engine/tables/common_table.h"
#include "interfaces/values/pack.h"

bool CCommonTable::checkField(int32_t field) const {
  return checkOpen() && (field != pseudo_field::kCategories || reportError(TableError::kBadArgument));
}

HRESULT CCommonTable::changeField(int32_t field, LayoutEvent event, const std::function<bool()>& change) {
  return writing([&] { return checkField(field) && change() && updateSource().broadcast(event, field); });
}

HRESULT CCommonTable::updateField(int32_t field, const std::function<HRESULT()>& change) {
  return changeField(field, &INotifyTableLayout::fieldUpdated, [&] { return SUCCEEDED(change()); });
}

HRESULT CCommonTable::addField(int32_t field, const CXString& internalName, const tTypedString& type) {
  return changeField(field, &INotifyTableLayout::fieldAdded, [&] {
    return checkAvailable() && SUCCEEDED(masterTable().addField(name(), field, internalName, type));
  });
}

HRESULT CCommonTable::removeField(int32_t field) {
  return changeField(field, &INotifyTableLayout::fieldDeleted, [&] {
    return storeFieldIndexKind(field, 0) && SUCCEEDED(masterTable().removeField(name(), field));
  });
}

HRESULT CCommonTable::getFieldCount(int32_t* count) {
  return reading([&] {
    return checkAvailable({Activity::kRebuildingIndexes}) && SUCCEEDED(masterTable().getFieldCount(name(), count));
  });
}

HRESULT CCommonTable::getFieldAt(int32_t position, int32_t* field, CXString* internalName, tTypedString* type) {
  return reading([&] {
    return checkAvailable({Activity::kRebuildingIndexes}) &&
           SUCCEEDED(masterTable().getFieldAt(name(), position, field, internalName, type));
  });
}

HRESULT CCommonTable::newFieldID(int32_t* field) {
  return writing([&] { return checkAvailable() && SUCCEEDED(masterTable().newFieldID(name(), field)); });
}

HRESULT CCommonTable::setExternalName(int32_t field, const CXString& displayName, uint8_t language) {
  return updateField(field, [&] { return masterTable().setExternalName(name(), field, language, displayName); });
}

HRESULT CCommonTable::getExternalName(int32_t field, uint8_t language, CXString* displayName, bool* found) {
  return reading([&] { return getExternalNameUnlocked(field, language, displayName, found); });
}

HRESULT CCommonTable::getExternalNameUnlocked(int32_t field, uint8_t language, CXString* displayName, bool* found) {
  return checkField(field) ? masterTable().getExternalName(name(), field, language, displayName, found) : E_FAIL;
}

HRESULT CCommonTable::setFieldGUID(int32_t field, const GUID& id) {
  return updateField(field, [&] {
    // Two clients may be adding the same field.
    bool isTaken = false;
    if (FAILED(masterTable().findFieldByGUID(name(), id, nullptr, &isTaken))) return E_FAIL;
    return isTaken ? fail(TableError::kFieldHasGUID) : masterTable().setFieldGUID(name(), field, id);
  });
}

HRESULT CCommonTable::getFieldGUID(int32_t field, GUID* id, bool* hasGUID) {
  return reading([&] { return getFieldGUIDUnlocked(field, id, hasGUID); });
}

HRESULT CCommonTable::getFieldGUIDUnlocked(int32_t field, GUID* id, bool* hasGUID) {
  return checkField(field) ? masterTable().getFieldGUID(name(), field, hasGUID, id) : E_FAIL;
}

HRESULT CCommonTable::findFieldByGUID(const GUID& id, int32_t* field, CXString* internalName, tTypedString* type,
                                      int32_t* indexKindBits, bool* found) {
  return reading([&] { return findFieldByGUIDUnlocked(id, field, internalName, type, indexKindBits, found); });
}

HRESULT CCommonTable::findFieldByGUIDUnlocked(const GUID& id, int32_t* field, CXString* internalName,
                                              tTypedString* type, int32_t* indexKindBits, bool* found) {
  int32_t match = 0;
  if (!checkOpen() || FAILED(masterTable().findFieldByGUID(name(), id, &match, found))) return E_FAIL;
  if (found && !*found) return S_OK;
  if (field) *field = match;
  if ((internalName || type) && FAILED(masterTable().getFieldInfo(name(), match, internalName, type))) return E_FAIL;
  return indexKindBits ? masterTable().getIndexKind(name(), match, indexKindBits) : S_OK;
}

HRESULT CCommonTable::setFieldProperties(int32_t field, IPack* properties) {
  return updateField(field, [&] { return masterTable().setFieldProperties(name(), field, properties); });
}

HRESULT CCommonTable::getFieldProperties(int32_t field, IPack** properties) {
  return reading([&] { return getFieldPropertiesUnlocked(field, properties); });
}

HRESULT CCommonTable::getFieldPropertiesUnlocked(int32_t field, IPack** properties) {
  return checkField(field) ? masterTable().getFieldProperties(name(), field, properties) : E_FAIL;
}

HRESULT CCommonTable::setTableProperties(IPack* properties) {
  return writing([&] { return masterTable().setTableProperties(name(), properties); });
}

HRESULT CCommonTable::getTableProperties(IPack** properties) {
  return reading([&] { return getTablePropertiesUnlocked(properties); });
}

HRESULT CCommonTable::getTablePropertiesUnlocked(IPack** properties) {
  return checkOpen() ? masterTable().getTableProperties(name(), properties) : E_FAIL;
}

HRESULT CCommonTable::getUsedFieldIDsUnlocked(std::vector<int32_t>* fields) {
  return checkOpen() ? masterTable().getUsedFieldIDs(name(), fields) : E_FAIL;
}

HRESULT CCommonTable::getFieldDescriptionByGUID(const GUID& id, int32_t language, FieldDescription* description) {
  return reading([&] { return masterTable().getFieldDescriptionByGUID(name(), id, language, description); });
}

HRESULT CCommonTable::getFieldDescriptionAt(int32_t position, int32_t language, FieldDescription* description) {
  return reading([&] { return masterTable().getFieldDescriptionAt(name(), position, language, description); });
}

HRESULT CCommonTable::setFieldDescription(int32_t field, const CXString& internalName, uint8_t language,
                                          const CXString& displayName, IPack* names, IPack* properties) {
  return updateField(field, [&] {
    if (!checkAvailable()) return E_FAIL;
    return masterTable().setFieldDescription(name(), field, internalName, language, displayName, names, properties);
  });
}

HRESULT CCommonTable::getFieldList(IPack** fields) {
  return reading([&] { return masterTable().getFieldList(name(), fields); });
}

HRESULT CCommonTable::setRecordRecovery(bool keepDeleted) {
  return writing([&] {
    return checkAvailable() && SUCCEEDED(masterTable().setTableRecordRecovery(name(), keepDeleted)) &&
           SUCCEEDED(recordFile().setRecordRecovery(keepDeleted));
  });
}

HRESULT CCommonTable::getRecordRecovery(bool* keepDeleted) {
  int32_t value = 0;
  const HRESULT result =
      reading([&] { return checkAvailable() && SUCCEEDED(masterTable().getTableRecordRecovery(name(), &value)); });
  *keepDeleted = value != 0;
  return result;
}

HRESULT CCommonTable::copyLayoutFrom(IUnknown* source) {
  const auto table = queryInterface<ITable>(source);
  const auto properties = queryInterface<IFieldPropertiesPrivate>(source);
  const auto descriptions = queryInterface<IFieldProperties2>(source);
  if (!table || !properties || !descriptions) return fail(TableError::kMissingInterface);

  return writing([&] {
    bool keepDeleted = false;
    int32_t count = 0;
    if (!checkReady() || FAILED(table->getRecordRecovery(&keepDeleted)) || FAILED(setRecordRecovery(keepDeleted)) ||
        FAILED(table->getFieldCount(&count))) {
      return false;
    }
    for (int32_t position = 0; position < count; ++position) {
      FieldDescription field;
      if (FAILED(descriptions->getFieldDescriptionAt(position, 0, &field)) || !copyField(field)) return false;
    }
    return copyTableSettings(*properties);
  });
}

bool CCommonTable::copyField(const FieldDescription& field) {
  return SUCCEEDED(masterTable().addField(name(), field.id, field.internalName, field.type)) &&
         (!hasFieldProperties_ || copyFieldProperties(field)) && storeFieldIndexKind(field.id, field.indexKind) &&
         buildMissingIndexes(field.id, true, nullptr) == BuildResult::kBuilt;
}

bool CCommonTable::copyFieldProperties(const FieldDescription& field) {
  return (!field.hasGUID || SUCCEEDED(masterTable().setFieldGUID(name(), field.id, field.guid))) &&
         SUCCEEDED(masterTable().setFieldDescription(name(), field.id, {}, 0, {}, field.names, field.properties));
}

bool CCommonTable::copyTableSettings(IFieldPropertiesPrivate& source) {
  // Records keep the values of removed fields, so a new field of the copy must not get such an ID either.
  std::vector<int32_t> usedIDs;
  if (FAILED(source.getUsedFieldIDsUnlocked(&usedIDs)) || FAILED(masterTable().addUsedFieldIDs(name(), usedIDs))) {
    return false;
  }
  CInterfacePtr<IPack> properties;
  return !hasFieldProperties_ || (SUCCEEDED(source.getTablePropertiesUnlocked(properties.out())) &&
                                  SUCCEEDED(masterTable().setTableProperties(name(), properties)));
}
