// The field definitions inside a table's definition record, for the length of one operation of the master table.
// Failures are thrown; a field that does not exist gives error 8028.
#pragma once

#include "engine/storage/master/table_definition.h"
#include "interfaces/engine/master_table.h"

class CTableRecFields {
 public:
  explicit CTableRecFields(storage::TableDefinition& definition);

  /// The field records, keyed by field ID.
  PackView fieldList() const;
  bool hasField(int32_t field) const { return fieldList().has(field); }
  int32_t getFieldAt(int32_t position) const;
  void getFieldInfo(int32_t field, CXString* name, tTypedString* type) const;
  /// The date fields.
  std::vector<int32_t> getFieldIDs() const;
  /// All but the index kind.
  FieldDescription getFieldDescription(int32_t field, uint8_t language) const;
  void setFieldDescription(int32_t field, const CXString& internalName, uint8_t language, const CXString& displayName,
                           IPack* names, IPack* properties);

  void addField(int32_t field, const CXString& name, const tTypedString& type);
  void removeField(int32_t field);
  std::vector<int32_t> getUsedFieldIDs() const;
  void addUsedFieldIDs(std::span<const int32_t> fields);
  std::optional<int32_t> newFieldID() const;

  void setExternalName(int32_t field, uint8_t language, const CXString& name);
  /// Whether the language has a name of its own.
  bool getExternalName(int32_t field, uint8_t language, CXString* name) const;
  void setFieldGUID(int32_t field, const GUID& id);
  std::optional<GUID> getFieldGUID(int32_t field) const;
  std::optional<int32_t> findFieldByGUID(const GUID& id) const;
  CInterfacePtr<IPack> getFieldProperties(int32_t field) const;
  void setFieldProperties(int32_t field, IPack* properties);

 private:
  void loadFieldList();
  PackView fieldRecord(int32_t field) const;
  void storeField(int32_t field, PackView record);
  void storeFieldList(PackView list);
  CXString makeUniqueFieldName(const CXString& wanted) const;

  storage::TableDefinition& definition_;
  Pack converted_;  ///< The field list, while the definition still has it in its earlier form.
};
