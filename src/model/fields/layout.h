// The layout of one table of an open catalog: the way to its field definitions and to the catalog's string lists.
// One thread uses it at a time; the catalog may close on any. Operations fail from then on.
#pragma once

#include "model/fields/catalog_binding.h"

class CFieldDefinitions;
class CFieldList;
class CStringEnumList;

class CLayout final : public CObjectHeap {
 public:
  CLayout() : CObjectHeap("Layout") {}

  bool initialize(IRef* parent, CPictaraSession* session, CCatalog* catalog, tLayoutTable table);
  void reset() override { binding_.reset(); }

  bool getPictaraSession(CPictaraSession** session) const { return binding_.getSession(session); }
  bool getParent(IRef** parent) const { return binding_.getParent(parent); }
  uint32_t hashCode() const;
  bool equals(const CLayout* other) const;

  bool getFieldDefinitions(CFieldDefinitions** definitions);
  /// The fields that modules offer for the table.
  bool getAvailableFields(CFieldList** fields);
  bool createNewFieldUID(GUID* uid);
  /// The catalog may choose another name.
  bool createStringEnumList(const CXString& name, CStringEnumList** list);
  bool removeStringEnumList(const CXString& name);

 private:
  CatalogBinding binding_;
  tLayoutTable table_ = LayoutKind::kRecords;
};
