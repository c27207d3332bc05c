// The indexes of one table: made, opened and deleted as its definition says, and kept in step with its records.
// It takes no lock: the table calls what changes the set under its write access. Every operation stops at its first
// failure, and what it had changed until then stays.
#pragma once

#include "engine/table_files/index_files.h"

/// New indexes of one field, while they are being filled. Those that nobody adopts are deleted with the set.
class CFieldIndexSet {
 public:
  CFieldIndexSet() = default;
  CFieldIndexSet(const CFieldIndexSet&) = delete;
  ~CFieldIndexSet();

  bool isEmpty() const { return entries_.empty(); }

 private:
  friend class CTableIndexFiles;
  CIndexFiles entries_;
};

class CTableIndexFiles {
 public:
  CTableIndexFiles(IMasterTable* masterTable, CXString tableName, ILogicalFileMgr* container)
      : masterTable_(masterTable), tableName_(std::move(tableName)), container_(container) {}

  /// Drops the indexes that are no longer defined and takes up the new ones, which are opened or created only when
  /// the others are open. `*repaired`, which may be null, is set when an impossible definition had to be taken out.
  bool loadDefinitions(bool* repaired);
  /// Only the first half of that: new indexes are left to `newFieldSet`.
  bool dropUndefinedIndexes();
  /// Leaves the indexes that were defined but never made to `newFieldSet` too, and answers their fields.
  std::vector<int32_t> forgetIndexesWithoutFiles();
  /// The kind bits of the indexes that the field really has.
  int32_t builtKindBits(int32_t field) const;
  /// Indexes without a file get one, unless `readOnly`.
  bool openAll(bool readOnly);
  bool emptyAll();
  /// The indexes of older versions that lack parts of long words, by field. Only they need to be open.
  using TextIndexes = std::vector<std::pair<int32_t, CInterfacePtr<IStringIndex>>>;
  bool findIndexesWithoutLongWords(TextIndexes* indexes);
  /// Deletes the files and the definitions.
  bool deleteAll();

  /// Whether the indexes can read the record's values, so that a write can be refused before anything has changed.
  bool checkValues(IRecord* record) const;
  /// These three compare the records with the indexes, as those of CIndexFiles do.
  bool listRecord(IRecord* record, WordSums& words) const;
  bool haveJust(WordSums& words) const;
  bool listWords(IRecord* record, const WordSums& words) const;
  /// `changes`, which may be null, gets a record for each field with kOldPositionKey and kNewPositionKey.
  bool addRecord(IRecord* record, IPack* changes) { return update(entries_, nullptr, record, changes); }
  bool removeRecord(IRecord* record, IPack* changes) { return update(entries_, record, nullptr, changes); }
  /// `newRecord` need hold only the changed values, and marks those that were removed as undefined.
  bool changeRecord(IRecord* oldRecord, IRecord* newRecord, IPack* changes) {
    return update(entries_, oldRecord, newRecord, changes);
  }

  /// Empty indexes for what the field's definition asks for and the table lacks; null on failure. The master table
  /// learns of them only when they are adopted.
  std::unique_ptr<CFieldIndexSet> newFieldSet(int32_t field);
  bool addRecord(IRecord* record, CFieldIndexSet& set) { return update(set.entries_, nullptr, record, nullptr); }
  bool removeRecord(IRecord* record, CFieldIndexSet& set) { return update(set.entries_, record, nullptr, nullptr); }
  bool changeRecord(IRecord* oldRecord, IRecord* newRecord, CFieldIndexSet& set) {
    return update(set.entries_, oldRecord, newRecord, nullptr);
  }
  bool adoptFieldSet(CFieldIndexSet& set);

  /// A missing index is no error. One of another kind, or one that is not open, is error 8010.
  bool getIntegerIndex(int32_t field, int32_t flavour, IIntegerIndex** index, bool* exists) const;
  bool getLongIntegerIndex(int32_t field, int32_t flavour, ILongIntegerIndex** index, bool* exists) const;
  bool getRealIndex(int32_t field, int32_t flavour, IRealIndex** index, bool* exists) const;
  bool getStringIndex(int32_t field, int32_t flavour, IStringIndex** index, bool* exists) const;
  bool getPhonemeIndex(int32_t field, int32_t flavour, IPhonemeIndex** index, bool* exists) const;
  /// The field's content indexer, ready for a search; null, and no error, when it has none.
  bool newCustomIndexer(int32_t field, std::unique_ptr<CCustomIndexer>* indexer) const;

 private:
  /// The indexes that a field's definition asks for, and the kind bits that its type rules out.
  struct Plan {
    std::vector<std::pair<IndexKey, CIndexFile>> indexes;
    int32_t unsupportedBits = 0;
  };

  Plan planFor(int32_t field, int32_t kindBits) const;
  int32_t kindBitsOf(int32_t field) const;
  void syncWithMasterTable();
  void loadFromMasterTable(bool* repaired);
  void readListing(IndexKey key, CIndexFile& entry) const;
  void writeListing(IndexKey key, const CIndexFile& entry);
  void openEntry(IndexKey key, CIndexFile& entry);
  void createEntry(IndexKey key, CIndexFile& entry);
  void openOrCreate(IndexKey key, CIndexFile& entry, bool mayCreate);
  void dropEntry(IndexKey key, CIndexFile& entry);
  bool update(const CIndexFiles& entries, IRecord* oldRecord, IRecord* newRecord, IPack* changes);
  template <typename Interface>
  bool getIndex(IndexKey key, IndexKind kind, Interface** index, bool* exists) const;

  const CInterfacePtr<IMasterTable> masterTable_;
  const CXString tableName_;
  const CInterfacePtr<ILogicalFileMgr> container_;
  CIndexFiles entries_;
  bool indexFilesOpen_ = false;
};
