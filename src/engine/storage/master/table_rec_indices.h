// The index entries inside a table's definition record, for the length of one operation of the master table.
// An entry moves to the end of the list whenever it changes. Failures are thrown.
#pragma once

#include "engine/storage/master/table_definition.h"

class CTableRecIndices {
 public:
  struct Entry {
    int32_t field;
    int32_t kindBits;
  };

  explicit CTableRecIndices(storage::TableDefinition& definition) : definition_(definition) {}

  int32_t count() const { return indexList().count(); }
  Entry getIndexEntryAt(int32_t position) const;
  int32_t getIndexKind(int32_t field) const;
  void setIndexKind(int32_t field, int32_t kindBits);

  std::optional<int32_t> getIndexValue(int32_t field, FourCC key) const { return findIndexEntry(field).getLong(key); }
  /// Error 8030 for a field without an entry.
  void setIndexValue(int32_t field, FourCC key, int32_t value);
  /// Whether there was one.
  bool removeIndexValue(int32_t field, FourCC key);
  /// Also gives the field a whole-value index, and with that an entry.
  void setIndexPartValue(int32_t field, uint8_t part, int32_t value);

  std::vector<uint8_t> getSortList(int32_t field) const;
  void setSortList(int32_t field, std::span<const uint8_t> languages);

 private:
  PackView indexList() const;
  /// No pack when the field has no entry.
  PackView findIndexEntry(int32_t field) const;
  Pack entryWithKind(int32_t field, int32_t kindBits) const;
  /// No pack removes the entry.
  void replaceEntry(int32_t field, PackView entry);

  storage::TableDefinition& definition_;
};
