// How a server module approves and follows the changes that one client makes to one table. Texts that are handed out
// are system strings, which the receiver frees.
#pragma once

#include "interfaces/engine/master_table.h"

struct IPixmap;

/// The fields of a table. Safe to call from any thread. The object also answers ITable, with the table itself.
struct ITableFields : IUnknown {
  static constexpr IID kIID = "8E5D91F0-3B9D-11D4-9FE3-0080AD783050"_guid;

  virtual HRESULT getFieldCount(int32_t* count) = 0;
  /// `guid` may be null. Otherwise a field without one is a failure.
  virtual HRESULT getFieldAt(int32_t position, int32_t* field, GUID* guid, BaseType* type) = 0;
  virtual HRESULT findFieldByGUID(const GUID& guid, int32_t* field, BaseType* type) = 0;
  /// `found` and `name` may be null. A language without a name of its own is no failure.
  virtual HRESULT getLocalizedName(int32_t field, uint8_t language, bool* found, char16_t** name) = 0;

  /// These two fail for a field that is no string list.
  virtual HRESULT getStringListCount(int32_t field, int32_t* count) = 0;
  /// `id` may be null. Without `found`, or without a text in that language, `*text` is null and `*found` is left alone.
  virtual HRESULT getStringListEntry(int32_t field, int32_t position, int32_t* id, uint8_t language, bool* found,
                                     char16_t** text) = 0;
};

/// The values of a record, for one thread at a time. The object also answers IRecord, with the record itself.
struct ITableRecord : IUnknown {
  static constexpr IID kIID = "7E54EAA0-3AEC-11D4-9FE3-0080AD783050"_guid;

  virtual HRESULT hasValue(int32_t field, bool* present) = 0;
  virtual HRESULT getValueSize(int32_t field, int32_t* size) = 0;
  virtual HRESULT getBool(int32_t field, bool* value) = 0;
  virtual HRESULT getLong(int32_t field, int32_t* value) = 0;
  /// Widens a value that is stored in fewer bits.
  virtual HRESULT getInteger(int32_t field, int32_t* value) = 0;
  virtual HRESULT getDouble(int32_t field, double* value) = 0;
  virtual HRESULT getLong2(int32_t field, int32_t* value) = 0;
  virtual HRESULT getString(int32_t field, char16_t** text) = 0;
  /// Copies what fits `*size` bytes, and reports the value's full size.
  virtual HRESULT getBytes(int32_t field, void* buffer, int32_t* size) = 0;
  virtual HRESULT getPixmap(int32_t field, IPixmap** pixmap) = 0;

  /// In the values of an update, this removes the stored value too.
  virtual HRESULT removeValue(int32_t field) = 0;
  virtual HRESULT setBool(int32_t field, bool value) = 0;
  virtual HRESULT setLong(int32_t field, int32_t value) = 0;
  virtual HRESULT setLong3(int32_t field, int32_t value) = 0;
  virtual HRESULT setDouble(int32_t field, double value) = 0;
  virtual HRESULT setLong2(int32_t field, int32_t value) = 0;
  virtual HRESULT setString(int32_t field, const char16_t* text) = 0;
  virtual HRESULT setBytes(int32_t field, const void* data, int32_t size) = 0;
  virtual HRESULT setPixmap(int32_t field, IPixmap* pixmap) = 0;
};

/// Called on the thread that makes the change. It has no id of its own.
///
/// The `can` methods accept with S_OK, or with E_NOTIMPL for no opinion; any other answer refuses, S_FALSE too. They
/// may change the record that is to be stored. What the other methods answer is ignored.
struct ITableTransaction : IUnknown {
  virtual HRESULT canAddRecord(ITableRecord* record) = 0;
  virtual HRESULT canUpdateRecord(int32_t id, ITableRecord* values) = 0;
  virtual HRESULT canDeleteRecord(int32_t id) = 0;
  virtual HRESULT recordAdded(int32_t id, ITableRecord* record) = 0;
  virtual HRESULT recordUpdated(int32_t id, ITableRecord* before, ITableRecord* after) = 0;
  virtual HRESULT recordDeleted(int32_t id, ITableRecord* record) = 0;

  /// A rebuild of the table's indexes, whoever has started it.
  virtual HRESULT rebuildStarted() = 0;
  virtual HRESULT rebuildFinished() = 0;
  virtual HRESULT recordRebuilt(int32_t id, ITableRecord* record) = 0;

  virtual HRESULT canAddField(const char16_t* name, BaseType type) = 0;
  virtual HRESULT canModifyField(int32_t field) = 0;
  virtual HRESULT canDeleteField(int32_t field) = 0;
  virtual HRESULT fieldAdded(int32_t field) = 0;
  virtual HRESULT fieldUpdated(int32_t field) = 0;
  virtual HRESULT fieldDeleted(int32_t field) = 0;
};
