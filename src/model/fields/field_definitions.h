// The fields of one table of a catalog. In the record table, position 0 is the categories field. Changes need the right
// to modify the catalog's settings. One thread uses it at a time; the catalog may close on any.
#pragma once

#include "model/fields/catalog_binding.h"

class CFieldDefinition;
class CStringEnumList;

class CFieldDefinitions final : public CObjectHeap {
 public:
  CFieldDefinitions() : CObjectHeap("FieldDefinitions") {}

  bool initialize(IRef* parent, CPictaraSession* session, CCatalog* catalog, ITableLayout* layout, tLayoutTable table);
  void reset() override { binding_.reset(); }

  bool getPictaraSession(CPictaraSession** session) const { return binding_.getSession(session); }
  bool getParent(IRef** parent) const { return binding_.getParent(parent); }
  uint32_t hashCode() const;
  bool equals(const CFieldDefinitions* other) const;

  bool countFieldDefinition(int32_t* count) const;
  bool getFieldDefinition(int32_t index, CFieldDefinition** definition);
  bool getFieldDefinition(const CXString& name, CFieldDefinition** definition);
  bool getFieldDefinitionByID(int32_t shortID, CFieldDefinition** definition);
  bool getFieldDefinitionByID(const GUID& field, CFieldDefinition** definition);

  bool removeFieldDefinition(int32_t index);
  bool removeFieldDefinition(const CXString& name);
  bool removeFieldDefinitionByID(int32_t shortID);
  bool removeFieldDefinitionByID(const GUID& field);

  /// The first is for every type but the string list, the second only for that.
  bool addFieldDefinition(const GUID& field, BaseType type, const CXString& name);
  bool addFieldDefinition(const GUID& field, BaseType type, const CXString& name, CStringEnumList* list);

 private:
  std::shared_ptr<const CatalogReferences> useForWriting() const;
  template <class Key>
  bool get(const Key& key, CFieldDefinition** definition);
  template <class Key>
  bool remove(const Key& key);

  CatalogBinding binding_;
  tLayoutTable table_ = LayoutKind::kRecords;
};
