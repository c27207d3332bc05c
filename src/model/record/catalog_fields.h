// The field definitions of a catalog's record or category table, by position or short ID. The first field of the
// record table is the records' categories, which the layout does not list. One thread uses an object at a time.
#pragma once

#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/table_layout.h"
#include "platform/com/interface_ptr.h"

struct CAppEnv;
class CFieldDef;

class CCatalogFields {
 public:
  /// The environment must outlive the object.
  CCatalogFields(CAppEnv* environment, ICatalog* catalog, LayoutKind table);

  /// 0 when the layout cannot be read.
  int32_t countFields() const;
  bool getIndFieldUID(int32_t index, GUID* field) const;
  bool getIndField(int32_t index, CFieldDef* definition) const;
  bool getFieldByShortID(int32_t shortID, CFieldDef* definition) const;
  bool hasField(const GUID& field) const;

 private:
  bool isRecordTable() const { return table_ == LayoutKind::kRecords; }
  bool describe(const GUID& field, CFieldDef* definition) const;

  CAppEnv* environment_;
  CInterfacePtr<ICatalog> catalog_;
  LayoutKind table_;
  CInterfacePtr<ITableLayout> layout_;
};
