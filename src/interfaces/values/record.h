// The field values of one catalog record, keyed by field ID, and the fields that are marked as having no value.
// One thread uses a record at a time.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CXString;
struct IIDList;
struct IPack;

inline constexpr CLSID CLSID_Record = "64095F44-5C47-11D2-A72C-0000C000CDD3"_guid;

struct IRecord : IUnknown {
  static constexpr IID kIID = "B55CC174-5C42-11D2-A72C-0000C000CDD3"_guid;

  /// A put replaces the field's value and removes its undefined marks.
  virtual HRESULT putBool(int32_t field, bool value) = 0;
  virtual HRESULT putLong(int32_t field, int32_t value) = 0;
  virtual HRESULT putDouble(int32_t field, double value) = 0;
  virtual HRESULT putString(int32_t field, const CXString& text) = 0;
  virtual HRESULT putBytes(int32_t field, const void* data, int32_t size) = 0;

  virtual HRESULT hasValue(int32_t field, bool* present) = 0;
  virtual HRESULT getValueCount(int32_t* count) = 0;
  virtual HRESULT getFieldIDAt(int32_t index, int32_t* field) = 0;

  /// These take a value of any type that fits; a shorter one fills only the start of `*value`.
  virtual HRESULT getBool(int32_t field, bool* value) = 0;
  virtual HRESULT getLong(int32_t field, int32_t* value) = 0;
  virtual HRESULT getDouble(int32_t field, double* value) = 0;
  /// Also converts 8-bit text and 32-bit numbers.
  virtual HRESULT getString(int32_t field, CXString* text) = 0;
  /// Widens 'Bool', 'Byte' and 'Shrt' values.
  virtual HRESULT getLongConverted(int32_t field, int32_t* value) = 0;
  /// Copies what fits the buffer, which may be null, and reports the value's full size.
  virtual HRESULT getBytes(int32_t field, void* buffer, int32_t* size) = 0;
  virtual HRESULT getBoolOrLong(int32_t field, int32_t* value) = 0;
  /// Leaves the field's marks.
  virtual HRESULT deleteValue(int32_t field) = 0;

  /// The binary values of more than 16 bytes. Absent when the record has no values.
  virtual HRESULT getLargeBinaryValues(IPack** values, bool* present) = 0;
  /// The other values. Absent when there is no large one.
  virtual HRESULT getRemainingValues(IPack** values, bool* present) = 0;
  /// The record's own pack, not a copy.
  virtual HRESULT getValuesPack(IPack** values) = 0;
  /// Shares the pack; null removes all values.
  virtual HRESULT setValuesPack(IPack* values) = 0;

  /// Values and marks, without the record ID.
  virtual HRESULT saveRecordToPack(IPack** pack) = 0;
  virtual HRESULT loadRecordFromPack(IPack* pack) = 0;
  virtual HRESULT getMemorySize(int32_t* size) = 0;
  /// Takes over the other's values, and its marks for fields that have no value here.
  virtual HRESULT mergeRecord(IRecord* other) = 0;

  virtual HRESULT setRecordID(int32_t id) = 0;
  /// -1 until set.
  virtual HRESULT getRecordID(int32_t* id) = 0;

  /// Marks the field and leaves its value.
  virtual HRESULT markUndefined(int32_t field) = 0;
  /// Marks the field and removes its value.
  virtual HRESULT setUndefined(int32_t field) = 0;
  /// Replaces the content of `fields`.
  virtual HRESULT getUndefinedFieldIDs(IIDList* fields) = 0;
  virtual HRESULT clearUndefined() = 0;

  // For the field types that are stored as plain numbers, bytes or text.
  HRESULT putLong2(int32_t field, int32_t value) { return putLong(field, value); }
  HRESULT putLong3(int32_t field, int32_t value) { return putLong(field, value); }
  HRESULT putBytes2(int32_t field, const void* data, int32_t size) { return putBytes(field, data, size); }
  HRESULT putBytes3(int32_t field, const void* data, int32_t size) { return putBytes(field, data, size); }
  HRESULT getLong2(int32_t field, int32_t* value) { return getLong(field, value); }
  HRESULT getBytes2(int32_t field, void* buffer, int32_t* size) { return getBytes(field, buffer, size); }
  HRESULT getBytes3(int32_t field, void* buffer, int32_t* size) { return getBytes(field, buffer, size); }
  HRESULT getString2(int32_t field, CXString* text) { return getString(field, text); }
};

struct IRecord2 : IUnknown {
  static constexpr IID kIID = "09089C16-FB10-4968-91C2-1A04A2F92B57"_guid;

  virtual HRESULT putInt64(int32_t field, int64_t value) = 0;
  virtual HRESULT getInt64(int32_t field, int64_t* value) = 0;
};

struct IRecord3 : IUnknown {
  static constexpr IID kIID = "DEB86D56-4194-4C2E-A56A-E1C5334F5044"_guid;

  virtual HRESULT putLongArray(int32_t field, const int32_t* values, int32_t count) = 0;
  /// Copies what fits the buffer, which may be null, and reports the full count.
  virtual HRESULT getLongArray(int32_t field, int32_t* values, int32_t* count) = 0;
};
