// How a plug-in describes the fields that it fills. A UID that it does not list gives E_INVALIDARG.
#pragma once

#include "interfaces/engine/master_table.h"
#include "interfaces/fields/built_in_fields.h"
#include "platform/com/unknown.h"

class CXString;

struct IFieldSupport : IUnknown {
  static constexpr IID kIID = "EF563E80-6A4A-11D2-8F30-0000C0E166DC"_guid;

  virtual HRESULT GetFieldCount(int32_t* count) = 0;
  virtual HRESULT GetFieldUID(int32_t index, GUID* uid) = 0;
  /// A field without a name in that language is not `found`, which is no failure.
  virtual HRESULT GetFieldName(const GUID& uid, uint8_t language, bool* found, CXString* name) = 0;
  virtual HRESULT GetFieldType(const GUID& uid, BaseType* type) = 0;
  /// The entries of a string-list field.
  virtual HRESULT GetFieldValueCount(const GUID& uid, int32_t* count) = 0;
  virtual HRESULT GetFieldValueName(const GUID& uid, uint8_t language, int32_t index, int32_t* valueID, CXString* name,
                                    bool* found) = 0;
};

struct IFieldSupport2 : IUnknown {
  static constexpr IID kIID = "1CE24570-1ED7-11D5-A096-0080AD783050"_guid;

  virtual HRESULT GetFieldFlags(const GUID& uid, uint32_t* flags) = 0;
};

struct IFieldSupport3 : IUnknown {
  static constexpr IID kIID = "9F21513A-7648-4151-8AAF-94F5EDDBF8EE"_guid;

  /// The target of a link to the categories field that names none.
  virtual HRESULT GetFieldString(CXString* text) = 0;
};

struct IFieldSupport4 : IUnknown {
  static constexpr IID kIID = "EF359B07-24A6-4F7B-A35D-A7276145C214"_guid;

  virtual HRESULT GetFieldValueInterpretation(const GUID& uid, ValueInterpretation* interpretation) = 0;
};

struct ICategoryFieldSupport : IUnknown {
  static constexpr IID kIID = "DFE875E8-2B41-11D4-A471-000502BBDBCD"_guid;

  /// The fields that the plug-in sets on categories.
  virtual HRESULT GetCategoryFieldSupport(IFieldSupport** fields) = 0;
};
