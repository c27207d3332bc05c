// A table of a catalog, seen as its field definitions. A plain value, safe to use from any thread. Failures are left
// in the thread's error state.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "interfaces/database/database.h"
#include "interfaces/database/field_properties.h"

/// The installed languages in their order, then the neutral one.
std::vector<uint8_t> nameLanguages();

struct FieldTable {
  static std::optional<FieldTable> open(IDatabase* database, const CXString& name);

  /// In table order, also those without a GUID.
  std::optional<std::vector<FieldDescription>> describeAll() const;
  /// These two leave `*field` empty when there is no such field, or it has no GUID.
  bool describe(const GUID& guid, std::optional<FieldDescription>* field) const;
  bool describe(int32_t fieldID, std::optional<FieldDescription>* field) const;

  /// Error 26 when none is left.
  std::optional<int32_t> newFieldID() const;
  /// Adds the field with its GUID, or not at all.
  bool addField(int32_t fieldID, const GUID& guid, const CXString& name, const tTypedString& type) const;
  /// Sets the field's index kind and builds what it lacks. With `isNew` no record has a value for it.
  bool setIndexes(int32_t fieldID, int32_t kindBits, bool isNew) const;
  bool buildIndexes(int32_t fieldID, bool isNew) const;

  /// Finds the records whose indexed field holds the number.
  CInterfacePtr<IQuery> queryEqual(int32_t fieldID, int32_t value) const;
  CInterfacePtr<IRecordBrowser> browse(IQuery* query, std::initializer_list<int32_t> fieldIDs) const;
  /// These two look at all records of a string-list field that has no index.
  bool isListValueUsed(int32_t fieldID, int32_t value, bool* used) const;
  /// Without `newValue` the old one is removed. A record's other values stay.
  bool replaceListValue(int32_t fieldID, int32_t oldValue, std::optional<int32_t> newValue) const;

  /// By its whole value. Nothing on failure.
  std::optional<bool> isIndexed(int32_t fieldID) const;

  CXString name;
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<ITable> table;
  CInterfacePtr<IFieldProperties> properties;
};

/// Visits the records until `visit` fails. False also for a null browser.
bool forEachRecord(IRecordBrowser* browser, const std::function<bool(IRecord*)>& visit);

/// A new string-list table, under a free name that resembles `wanted`.
bool createValueTable(IDatabase* database, const CXString& wanted, CXString* name, IStringListTable** table);
/// Reports nothing.
bool hasListValue(IStringListTable* values, int32_t id);
