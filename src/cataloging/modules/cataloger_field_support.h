// Describes the fields that the cataloger itself fills, in the way that a plug-in describes its own. Any thread may
// ask.
#pragma once

#include <span>

#include "interfaces/catalog/table_layout.h"
#include "interfaces/plugins/field_support.h"
#include "platform/com/com_object.h"

class CCatalogerFieldSupport final
    : public ComObject<IFieldSupport, ICategoryFieldSupport, IFieldSupport2, IFieldSupport4> {
 public:
  struct Field;

  explicit CCatalogerFieldSupport(LayoutKind table);

  HRESULT GetFieldCount(int32_t* count) override;
  HRESULT GetFieldUID(int32_t index, GUID* uid) override;
  HRESULT GetFieldName(const GUID& uid, uint8_t language, bool* found, CXString* name) override;
  HRESULT GetFieldType(const GUID& uid, BaseType* type) override;
  HRESULT GetFieldValueCount(const GUID& uid, int32_t* count) override;
  HRESULT GetFieldValueName(const GUID& uid, uint8_t language, int32_t index, int32_t* valueID, CXString* name,
                            bool* found) override;
  HRESULT GetFieldFlags(const GUID& uid, uint32_t* flags) override;
  HRESULT GetFieldValueInterpretation(const GUID& uid, ValueInterpretation* interpretation) override;
  HRESULT GetCategoryFieldSupport(IFieldSupport** fields) override;

 private:
  /// Null, with the error reported, for an unknown field.
  const Field* find(const GUID& uid) const;

  const LayoutKind table_;
  /// Null in the object for the categories, which answers with itself.
  const CInterfacePtr<IFieldSupport> categoryFields_;
};
