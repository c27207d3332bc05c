// The definitions of a catalog's tables: their fields, indexes, files and properties. Safe to call from any thread.
// Every operation on a table that has no definition fails with error 8003. Out arguments marked "optional" may be null.
#pragma once

#include <span>
#include <vector>

#include "base/text/cxstring.h"
#include "platform/com/interface_ptr.h"

struct IPack;

/// The stored type of a field's values.
enum class BaseType : int32_t {
  kString = 0,
  kBool = 1,
  kInteger = 2,
  kReal = 3,
  kDate = 4,
  kData = 5,
  kPicture = 6,
  kStringList = 7,
  kAudio = 8,
  kInt64 = 9,
};

struct tTypedString {
  BaseType type = BaseType::kString;
  CXString stringListTable;  ///< Only for BaseType::kStringList.
};

enum class TableKind : uint8_t { kRecords = 0, kRecordsWithFieldProperties = 1, kStringList = 2, kRelation = 3 };

/// The bits of a field's index kind. Each is also the flavour of the index that it asks for.
namespace index_bits {
inline constexpr int32_t kWholeValue = 1;
inline constexpr int32_t kSuffixes = 2;  ///< For a string-list field: its values.
inline constexpr int32_t kWords = 4;
inline constexpr int32_t kCustomIndexer = 0x400;
}  // namespace index_bits

struct IMasterTable : IUnknown {
  static constexpr IID kIID = "D9294A43-4F0E-11D2-A7F1-0000C000CDD3"_guid;

  /// The name is cut to 31 characters and made unique.
  virtual HRESULT addField(const CXString& table, int32_t field, const CXString& name, const tTypedString& type) = 0;
  /// Leaves the field's index entry, and its ID stays used.
  virtual HRESULT removeField(const CXString& table, int32_t field) = 0;
  virtual HRESULT getFieldCount(const CXString& table, int32_t* count) = 0;
  /// Positions change when a field does. The out arguments of these two are optional.
  virtual HRESULT getFieldAt(const CXString& table, int32_t position, int32_t* field, CXString* name,
                             tTypedString* type) = 0;
  virtual HRESULT getFieldInfo(const CXString& table, int32_t field, CXString* name, tTypedString* type) = 0;
  virtual HRESULT hasField(const CXString& table, int32_t field, bool* exists) = 0;
  /// The ID is not reserved until a field is added with it.
  virtual HRESULT newFieldID(const CXString& table, int32_t* field) = 0;
  /// Every ID that the table has ever given out, and a way to carry them into a copy of the table.
  virtual HRESULT getUsedFieldIDs(const CXString& table, std::vector<int32_t>* fields) = 0;
  virtual HRESULT addUsedFieldIDs(const CXString& table, std::span<const int32_t> fields) = 0;
  /// The date fields.
  virtual HRESULT getFieldIDs(const CXString& table, std::vector<int32_t>* fields) = 0;

  virtual HRESULT setExternalName(const CXString& table, int32_t field, uint8_t language, const CXString& name) = 0;
  /// Falls back to the name of language 0. `found` is optional.
  virtual HRESULT getExternalName(const CXString& table, int32_t field, uint8_t language, CXString* name,
                                  bool* found) = 0;
  virtual HRESULT setFieldGUID(const CXString& table, int32_t field, const GUID& id) = 0;
  virtual HRESULT getFieldGUID(const CXString& table, int32_t field, bool* hasID, GUID* id) = 0;
  /// Without `found`, a GUID that no field has is error 8028.
  virtual HRESULT findFieldByGUID(const CXString& table, const GUID& id, int32_t* field, bool* found) = 0;
  virtual HRESULT getFieldProperties(const CXString& table, int32_t field, IPack** properties) = 0;
  virtual HRESULT setFieldProperties(const CXString& table, int32_t field, IPack* properties) = 0;

  /// 0 removes the field's index entry with all its values.
  virtual HRESULT setIndexKind(const CXString& table, int32_t field, int32_t kindBits) = 0;
  virtual HRESULT getIndexKind(const CXString& table, int32_t field, int32_t* kindBits) = 0;
  virtual HRESULT getIndexCount(const CXString& table, int32_t* count) = 0;
  /// An entry moves to the end whenever it changes. The out arguments are optional.
  virtual HRESULT getIndexEntryAt(const CXString& table, int32_t position, int32_t* field, int32_t* kindBits) = 0;
  /// The getters below leave `*value` alone when there is none.
  virtual HRESULT getIndexValue(const CXString& table, int32_t field, FourCC key, int32_t* value, bool* found) = 0;
  virtual HRESULT setIndexValue(const CXString& table, int32_t field, FourCC key, int32_t value) = 0;
  virtual HRESULT removeIndexValue(const CXString& table, int32_t field, FourCC key, bool* found) = 0;
  virtual HRESULT getIndexFileValue(const CXString& table, int32_t field, int32_t kind, int32_t* value,
                                    bool* found) = 0;
  virtual HRESULT setIndexFileValue(const CXString& table, int32_t field, int32_t kind, int32_t value) = 0;
  virtual HRESULT getIndexPartValue(const CXString& table, int32_t field, uint8_t part, int32_t* value,
                                    bool* found) = 0;
  virtual HRESULT setIndexPartValue(const CXString& table, int32_t field, uint8_t part, int32_t value) = 0;
  /// The languages in which a text field is kept sorted.
  virtual HRESULT getSortList(const CXString& table, int32_t field, std::vector<uint8_t>* languages) = 0;
  virtual HRESULT setSortList(const CXString& table, int32_t field, std::span<const uint8_t> languages) = 0;

  /// The numbers of the table's logical files.
  virtual HRESULT getTableFile(const CXString& table, FourCC key, int32_t* number, bool* listed) = 0;
  virtual HRESULT setTableFile(const CXString& table, FourCC key, int32_t number) = 0;
  virtual HRESULT removeTableFile(const CXString& table, FourCC key, bool* listed) = 0;

  virtual HRESULT readTableKind(const CXString& table, TableKind* kind) = 0;
  virtual HRESULT writeTableKind(const CXString& table, TableKind kind) = 0;
  virtual HRESULT setTableRecordRecovery(const CXString& table, int32_t value) = 0;
  virtual HRESULT getTableRecordRecovery(const CXString& table, int32_t* value) = 0;
  virtual HRESULT getTableProperties(const CXString& table, IPack** properties) = 0;
  virtual HRESULT setTableProperties(const CXString& table, IPack* properties) = 0;
  virtual HRESULT getStringList(const CXString& table, IPack** list) = 0;
  virtual HRESULT putStringList(const CXString& table, IPack* list) = 0;
  /// -1 until it is set.
  virtual HRESULT getStringListCounter(const CXString& table, int32_t* value) = 0;
  virtual HRESULT setStringListCounter(const CXString& table, int32_t value) = 0;

  /// Tables are ordered by name.
  virtual HRESULT getTableCount(int32_t* count) = 0;
  virtual HRESULT getTableName(int32_t position, CXString* name) = 0;
  /// Also takes the table out of the relations that name it.
  virtual HRESULT dropTable(const CXString& table) = 0;

  /// Differs after every change of any definition, so that callers can keep what they have worked out from them.
  virtual uint64_t getGeneration() = 0;
};

/// Everything about one field.
struct FieldDescription {
  int32_t id = 0;
  bool hasGUID = false;
  GUID guid;
  tTypedString type;
  CXString internalName;
  uint8_t language = 0;  ///< That of the display name: the one asked for, or 0.
  CXString displayName;
  CInterfacePtr<IPack> names;  ///< The display names, keyed by language.
  CInterfacePtr<IPack> properties;
  int32_t indexKind = 0;
};

struct IMasterTable2 : IUnknown {
  static constexpr IID kIID = "995A168B-3FFB-409F-AEDA-76D864205D45"_guid;
  static constexpr int32_t kLanguageInForce = -1;

  virtual HRESULT getFieldDescriptionAt(const CXString& table, int32_t position, int32_t language,
                                        FieldDescription* description) = 0;
  virtual HRESULT getFieldDescriptionByGUID(const CXString& table, const GUID& id, int32_t language,
                                            FieldDescription* description) = 0;
};

struct IMasterTable3 : IUnknown {
  static constexpr IID kIID = "475ADA63-81EA-4F0A-BD9E-AAADA679201B"_guid;

  /// Empty names and null packs change nothing. The internal name is stored just as it is given.
  virtual HRESULT setFieldDescription(const CXString& table, int32_t field, const CXString& internalName,
                                      uint8_t language, const CXString& displayName, IPack* names,
                                      IPack* properties) = 0;
};

struct IMasterTable4 : IUnknown {
  static constexpr IID kIID = "6D896101-0B5C-4569-87F6-1556ABE8271E"_guid;

  /// The field records keyed by ID, each with its index kind bits under 'IxKd'.
  virtual HRESULT getFieldList(const CXString& table, IPack** fields) = 0;
};
