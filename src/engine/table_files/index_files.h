// A set of field indexes, and how a change of a record reaches them. It takes no lock. Failures are thrown.
#pragma once

#include <map>

#include "engine/indexers/custom_indexer.h"
#include "interfaces/engine/master_table.h"

/// A flavour names one index of a field: one of the `index_bits`, or one of the two families below.
namespace index_flavour {

constexpr int32_t ofLanguage(uint8_t language) { return (int32_t{language} << 16) + index_bits::kWholeValue; }
constexpr int32_t ofSubIndex(int32_t position) { return index_bits::kCustomIndexer * (position + 1); }
constexpr bool isWholeValue(int32_t flavour) { return (flavour & 0xFFFF) == index_bits::kWholeValue; }
constexpr bool isSubIndex(int32_t flavour) { return flavour % index_bits::kCustomIndexer == 0; }
constexpr uint8_t languageOf(int32_t flavour) {
  return isWholeValue(flavour) ? static_cast<uint8_t>(flavour >> 16) : 0;
}

}  // namespace index_flavour

/// The pseudo-field that holds a record's categories.
inline constexpr int32_t kCategoriesField = -1;
/// The keys of a field's record in a change pack: where its entry in the whole-value index was, and where it is now.
inline constexpr FourCC kOldPositionKey = "oIdx"_fcc;
inline constexpr FourCC kNewPositionKey = "nIdx"_fcc;

bool isCrossReferenceField(const GUID& field);
/// The index in which whole values of the type are sorted; kNone for binary types.
IndexKind indexKindOf(BaseType type);

struct IndexKey {
  int32_t field;
  int32_t flavour;

  /// Unsigned, so that the categories come last.
  friend bool operator<(IndexKey left, IndexKey right) {
    return std::pair<uint32_t, uint32_t>(left.field, left.flavour) <
           std::pair<uint32_t, uint32_t>(right.field, right.flavour);
  }
};

struct CIndexFile {
  static constexpr int32_t kNoFile = -1;

  IndexKind kind = IndexKind::kNone;
  GUID fieldGUID;
  CInterfacePtr<IIndexFile> index;  ///< Null until it is opened.
  int32_t mainFile = kNoFile;
  int32_t hasValueFile = kNoFile;

  /// `Interface` must be that of the kind.
  template <typename Interface>
  Interface* as() const {
    return static_cast<Interface*>(index.get());
  }
};

/// What an index of words or suffixes must hold.
struct WordSum {
  uint64_t entries = 0;          ///< See IStringIndex::sumUpWords().
  std::vector<int32_t> records;  ///< Those that have the field.
};
using WordSums = std::map<IndexKey, WordSum>;

class CIndexFiles : public std::map<IndexKey, CIndexFile> {
 public:
  /// Brings the open indexes from one state of a record to the next; null stands for no record. With both given, the
  /// fields that `newRecord` neither holds nor marks as undefined stay as they are. `changes` may be null.
  void updateRecord(IRecord* oldRecord, IRecord* newRecord, IInterrupt& interrupt, IPack* changes) const;
  /// Throws for a value that its index could not read.
  void checkValues(IRecord* record) const;
  /// Whether the open indexes of values list the record under each of its values. What those of words must hold for it
  /// is added to `words`.
  bool listRecord(IRecord* record, WordSums& words) const;
  /// False when one of those holds anything else. Where older versions may have made the difference, its sum stays in
  /// `words`, and listWords() tells for each record.
  bool haveJust(WordSums& words) const;
  bool listWords(IRecord* record, const WordSums& words) const;
  /// The field's content indexer with its sub-indexes attached; null when the field has none.
  std::unique_ptr<CCustomIndexer> newCustomIndexer(int32_t field) const;
};
