// What a record table knows of its fields beyond ID, internal name and type. Safe to call from any thread.
#pragma once

#include "interfaces/database/table.h"

/// Offered only by tables of the kind `kRecordsWithFieldProperties`; the others answer E_NOTIMPL.
struct IFieldProperties : IUnknown {
  static constexpr IID kIID = "F7A18CB0-4734-11D2-8CB4-0000C000CDD3"_guid;

  virtual HRESULT setExternalName(int32_t field, const CXString& name, uint8_t language) = 0;
  /// `found`, which may be null, tells whether the language has a name of its own.
  virtual HRESULT getExternalName(int32_t field, uint8_t language, CXString* name, bool* found) = 0;
  /// A field gets its GUID once.
  virtual HRESULT setFieldGUID(int32_t field, const GUID& id) = 0;
  virtual HRESULT getFieldGUID(int32_t field, GUID* id, bool* hasGUID) = 0;
  /// Each out argument may be null. With `found`, a GUID that no field has is no failure.
  virtual HRESULT findFieldByGUID(const GUID& id, int32_t* field, CXString* internalName, tTypedString* type,
                                  int32_t* indexKindBits, bool* found) = 0;
  virtual HRESULT getFieldProperties(int32_t field, IPack** properties) = 0;
  virtual HRESULT setFieldProperties(int32_t field, IPack* properties) = 0;
  virtual HRESULT getTableProperties(IPack** properties) = 0;
  virtual HRESULT setTableProperties(IPack* properties) = 0;
};

/// The readers of IFieldProperties, for callers that hold access.
struct IFieldPropertiesPrivate : IUnknown {
  static constexpr IID kIID = "3F582C90-A7D6-11D3-9F5C-0080AD783050"_guid;

  virtual HRESULT getExternalNameUnlocked(int32_t field, uint8_t language, CXString* name, bool* found) = 0;
  virtual HRESULT getFieldGUIDUnlocked(int32_t field, GUID* id, bool* hasGUID) = 0;
  virtual HRESULT findFieldByGUIDUnlocked(const GUID& id, int32_t* field, CXString* internalName, tTypedString* type,
                                          int32_t* indexKindBits, bool* found) = 0;
  virtual HRESULT getFieldPropertiesUnlocked(int32_t field, IPack** properties) = 0;
  virtual HRESULT getTablePropertiesUnlocked(IPack** properties) = 0;
  /// Every ID that a field of the table has ever had.
  virtual HRESULT getUsedFieldIDsUnlocked(std::vector<int32_t>* fields) = 0;
};

struct IFieldProperties2 : IUnknown {
  static constexpr IID kIID = "995A168B-3FFB-409F-AEDA-76D864205D45"_guid;

  /// `language` may be `IMasterTable2::kLanguageInForce`. Error 8028 when no field has the GUID.
  virtual HRESULT getFieldDescriptionByGUID(const GUID& id, int32_t language, FieldDescription* description) = 0;
  virtual HRESULT getFieldDescriptionAt(int32_t position, int32_t language, FieldDescription* description) = 0;
};

struct IFieldProperties3 : IUnknown {
  static constexpr IID kIID = "3C9B4F67-B2CE-42BA-A456-F74461D76886"_guid;

  /// Empty names and null packs change nothing. `names` holds display names keyed by language.
  virtual HRESULT setFieldDescription(int32_t field, const CXString& internalName, uint8_t language,
                                      const CXString& displayName, IPack* names, IPack* properties) = 0;
};

struct IFieldProperties4 : IUnknown {
  static constexpr IID kIID = "FD5E0F99-DE41-498A-80CB-A4E30AF32EF6"_guid;

  /// The field records keyed by ID, each with its index kind bits under 'IxKd'.
  virtual HRESULT getFieldList(IPack** fields) = 0;
};

struct IFieldProperties5 : IUnknown {
  static constexpr IID kIID = "A5D7C5DE-9F16-4045-9D6A-1749AF1BC834"_guid;

  /// The languages in which an indexed text field is kept sorted. The indexes of new ones must then be built.
  virtual HRESULT getSortList(int32_t field, std::vector<uint8_t>* languages) = 0;
  virtual HRESULT setSortList(int32_t field, std::span<const uint8_t> languages) = 0;
};
