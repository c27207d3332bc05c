// The field definitions of a catalog's record table or category table. A field is named by its GUID, which is the same
// in every catalog. Safe to call from any thread. The object also offers IUpdateSource, for INotifyTableLayout and
// INotifyClosing. Errors: for a field that the table lacks 10 when reading and 13 when changing; 25 once closed.
#pragma once

#include "interfaces/engine/master_table.h"

struct IProgress;
struct IStringListTable;

enum class LayoutKind : int32_t { kRecords = 0, kCategories = 1 };

struct ITableLayout : IUnknown {
  static constexpr IID kIID = "AB9D4A20-3BFB-11D2-8CB2-0000C000CDD3"_guid;

  virtual HRESULT hasField(const GUID& field, bool* exists) = 0;
  /// Leaves `*inUse` alone for an ID without a GUID.
  virtual HRESULT isFieldIDInUse(int32_t fieldID, bool* inUse) = 0;
  virtual HRESULT getFieldType(const GUID& field, tTypedString* type) = 0;
  /// `defined`, which may be null, tells whether the language has a name of its own.
  virtual HRESULT getFieldName(const GUID& field, uint8_t language, CXString* name, bool* defined) = 0;
  /// A set of `index_bits`.
  virtual HRESULT getIndexKind(const GUID& field, int32_t* kindBits) = 0;
  /// Both hand out a copy.
  virtual HRESULT getFieldPack(const GUID& field, IPack** pack) = 0;
  virtual HRESULT getLayoutPack(IPack** pack) = 0;

  virtual HRESULT setFieldName(const GUID& field, uint8_t language, const CXString& name) = 0;
  virtual HRESULT setIndexKind(const GUID& field, int32_t kindBits) = 0;
  virtual HRESULT setFieldPack(const GUID& field, IPack* pack) = 0;
  virtual HRESULT setLayoutPack(IPack* pack) = 0;

  virtual HRESULT getFieldID(const GUID& field, int32_t* fieldID) = 0;
  virtual HRESULT getFieldGUID(int32_t fieldID, GUID* field) = 0;

  /// `listName` may be null.
  virtual HRESULT getStringListTable(const GUID& field, CXString* listName, IStringListTable** table) = 0;
  virtual HRESULT createStringList(const CXString& wantedName, CXString* actualName, IStringListTable** table) = 0;
  virtual HRESULT deleteStringList(const CXString& name) = 0;
  /// These two reach only the fields that are indexed.
  virtual HRESULT isStringListValueUsed(const CXString& listName, int32_t value, bool* used) = 0;
  virtual HRESULT replaceStringListValue(const CXString& listName, int32_t oldValue, int32_t newValue) = 0;

  /// The fields that have a GUID, in the order of their GUIDs' bytes.
  virtual HRESULT getFieldCount(int32_t* count) = 0;
  virtual HRESULT getIndFieldGUID(int32_t index, GUID* field) = 0;

  /// Error 84 when the field exists.
  virtual HRESULT createField(const GUID& field, const CXString& internalName, const tTypedString& type) = 0;
  /// Error 9 for a built-in category field.
  virtual HRESULT deleteField(const GUID& field) = 0;
  /// Builds the indexes that `setIndexKind` asked for. `progress` may be null.
  virtual HRESULT buildIndex(const GUID& field, int32_t indexBits, IProgress* progress, bool interruptible) = 0;
  /// S_OK when the caller should make a progress object and call `buildIndex`.
  virtual HRESULT needsIndexProgress(const GUID& field, int32_t indexBits) = 0;
};

struct ITableLayout2 : IUnknown {
  static constexpr IID kIID = "97532055-A700-4082-8F07-84FF752C9198"_guid;

  /// Every out argument may be null. `*language` (null: the one in force) becomes 0 when the neutral name stands in.
  /// `names` is a record of texts keyed by language.
  virtual HRESULT getFieldInfo(const GUID& field, int32_t* fieldID, tTypedString* type, int32_t* indexKind,
                               CXString* internalName, uint8_t* language, CXString* name, IPack** names,
                               IPack** fieldPack) = 0;
  /// By display name in any language, with case.
  virtual HRESULT findFieldByName(const CXString& name, uint8_t language, bool* found, GUID* field) = 0;
};

struct ITableLayout3 : IUnknown {
  static constexpr IID kIID = "892985C9-2E35-47D1-9A63-A23ADAA80C60"_guid;

  /// As `IFieldProperties4::getFieldList`.
  virtual HRESULT getAllFieldsAsPack(IPack** fields) = 0;
};

struct ITest : IUnknown {
  static constexpr IID kIID = "AC226E50-47EA-11D2-A738-0080AD220DB5"_guid;

  virtual HRESULT runSelfTest() = 0;
};
