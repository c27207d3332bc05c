// The fields of a table that have a GUID, loaded on first use. Safe to call from any thread.
//
// Readers get a snapshot that never changes. The lock is not held while the table is asked, because the table
// announces a change while it keeps everybody else out.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <unordered_map>

#include "access/layout/field_table.h"

struct CCachedField {
  explicit CCachedField(const FieldDescription& description);

  /// The neutral name, which may be empty, stands in for a missing one. Answers whether the language has its own.
  bool getName(uint8_t language, CXString* name) const;
  bool hasName(uint8_t language, const CXString& name) const;
  /// Both make a new pack, since threads cannot share one.
  CInterfacePtr<IPack> namesPack() const;
  CInterfacePtr<IPack> propertiesPack() const;

  GUID guid;
  int32_t fieldID;
  CXString internalName;
  tTypedString type;
  int32_t indexKind;
  std::map<uint8_t, CXString> names;
  std::vector<uint8_t> fieldPack;
};

class CachedFields {
 public:
  using Entry = std::shared_ptr<const CCachedField>;

  /// In the order of their GUIDs' bytes.
  const std::vector<Entry>& all() const { return guidIndex_; }
  Entry find(const GUID& guid) const;
  Entry find(int32_t fieldID) const;

  void put(Entry field);
  void remove(int32_t fieldID);

 private:
  std::vector<Entry>::const_iterator lowerBound(const GUID& guid) const;

  std::vector<Entry> guidIndex_;
  std::unordered_map<int32_t, Entry> idIndex_;
};

class CTableLayoutCache {
 public:
  using Snapshot = std::shared_ptr<const CachedFields>;
  enum class Refresh { kFailed, kWithoutGUID, kAdded, kUpdated };

  explicit CTableLayoutCache(FieldTable table) : table_(std::move(table)) {}

  /// Null when the table cannot be read; the next call tries again.
  Snapshot loadCache();
  Refresh refreshField(int32_t fieldID);
  void removeField(int32_t fieldID);

  /// Asks the table for a field that the snapshot lacks, once until a field changes. Null when there is none.
  bool askTable(const GUID& field, CachedFields::Entry* found);
  /// To be called when a field may be there that no notification has told of yet.
  void forgetMissing();

 private:
  Snapshot current() const;
  Snapshot readTable() const;

  const FieldTable table_;
  mutable std::mutex lock_;
  Snapshot fields_;
  std::set<GUID> missing_;
  uint32_t changes_ = 0;
};
