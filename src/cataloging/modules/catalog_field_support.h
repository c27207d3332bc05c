// Describes the fields of one table of a catalog in the way that a plug-in describes its own. The record table's first
// field is the categories field. Safe to call from any thread.
#pragma once

#include <mutex>

#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/plugins/field_support.h"
#include "platform/com/com_object.h"

struct CAppEnv;

class CCatalogFieldSupport final : public ComObject<IFieldSupport, ICategoryFieldSupport> {
 public:
  /// `env` is borrowed.
  CCatalogFieldSupport(CAppEnv* env, ICatalog* catalog, LayoutKind table)
      : env_(env), catalog_(catalog), table_(table) {}

  HRESULT GetFieldCount(int32_t* count) override;
  HRESULT GetFieldUID(int32_t index, GUID* uid) override;
  HRESULT GetFieldName(const GUID& uid, uint8_t language, bool* found, CXString* name) override;
  HRESULT GetFieldType(const GUID& uid, BaseType* type) override;
  HRESULT GetFieldValueCount(const GUID& uid, int32_t* count) override;
  HRESULT GetFieldValueName(const GUID& uid, uint8_t language, int32_t index, int32_t* valueID, CXString* name,
                            bool* found) override;

  HRESULT GetCategoryFieldSupport(IFieldSupport** fields) override;

 private:
  CInterfacePtr<IStringListTable> stringListOf(const GUID& uid) const;

  CAppEnv* const env_;
  const CInterfacePtr<ICatalog> catalog_;
  const LayoutKind table_;
  std::once_flag categoryFieldsMade_;
  CInterfacePtr<IFieldSupport> categoryFields_;
};
