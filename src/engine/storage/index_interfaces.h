// The indexes of a container: entries of a value and a record ID, ordered by value and then by ID, and addressed by
// position. All are safe from any thread, and readers do not wait for each other. After damage an index refuses
// everything with error 8018 until it is made empty. `position`, `exact`, `existed` and `found` results may be null.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "engine/storage/container_interfaces.h"

class CIndexBase;
class SoughtText;

/// Batch operations of the ID lists that live in a container. The IDs may come in any order.
struct IIDListExtension : IUnknown {
  static constexpr IID kIID = "9CBF6563-7A48-11D2-A741-0000C000CDD3"_guid;

  virtual HRESULT addIDs(std::span<const int32_t> ids) = 0;
  virtual HRESULT removeIDs(std::span<const int32_t> ids) = 0;
};

/// The life of any index. It has no id of its own.
struct IIndexFile : IUnknown {
  virtual HRESULT openIndex(ILogicalFileMgr* container, int32_t number) = 0;
  virtual HRESULT makeEmpty() = 0;
  virtual HRESULT createIndex(ILogicalFileMgr* container, int32_t* number) = 0;
  virtual HRESULT deleteIndex() = 0;
};

/// What the number and string indexes share. It has no id of its own.
struct ISortedIndex : IIndexFile {
  virtual HRESULT count(int32_t* entries) = 0;
  virtual HRESULT getSizeInBytes(int64_t* bytes) = 0;
  virtual HRESULT checkUsable() = 0;
  /// `*count` is cut to the number read.
  virtual HRESULT readRecordIds(int32_t position, int32_t* count, int32_t* ids) = 0;

  /// Walks the entries from `*position` on and adds to `target` those whose record is in `ids`, taking the record
  /// off that list. It stops at the end or after `budgetSeconds` (negative: no limit).
  virtual HRESULT copyListedEntries(IIDList* ids, double budgetSeconds, ISortedIndex* target, int32_t* position,
                                    bool* finished) = 0;
  /// Replaces the entries by those of another index of the same kind, whatever its byte order and format version.
  /// Like `copyListedEntries`, this gives a string index the sort map of its source.
  virtual HRESULT copyFrom(ISortedIndex* source) = 0;

  /// For the storage layer itself.
  virtual CIndexBase& entries() = 0;
};

template <typename Value>
struct INumberIndex : ISortedIndex {
  struct Entry {
    Value key;
    int32_t recordID;
  };

  /// The first position at or above the key, which may be the count; the last one at or below it, which may be -1.
  virtual HRESULT findFirst(Value key, int32_t* position, bool* exact = nullptr) = 0;
  virtual HRESULT findLast(Value key, int32_t* position, bool* exact = nullptr) = 0;
  /// `*position` is where the entry is or would be.
  virtual HRESULT findEntry(Value key, int32_t recordID, int32_t* position, bool* found) = 0;
  virtual HRESULT readKeys(int32_t position, int32_t* count, Value* keys) = 0;
  virtual HRESULT readEntries(int32_t position, int32_t* count, Entry* entries) = 0;

  /// An entry that exists changes nothing.
  virtual HRESULT addValue(Value key, int32_t recordID, int32_t* position = nullptr) = 0;
  /// `*position` is -1 when there was no such entry.
  virtual HRESULT removeValue(Value key, int32_t recordID, int32_t* position = nullptr) = 0;
  /// In any order; much faster than one by one.
  virtual HRESULT addEntries(std::span<const Entry> entries) = 0;
  /// Removes every entry of the key, and adds their records to `removed`, which may be null.
  virtual HRESULT removeKey(Value key, IIDList* removed) = 0;
  virtual HRESULT addForAll(IIDList* ids, Value key) = 0;
  virtual HRESULT removeForAll(IIDList* ids, Value key) = 0;
};

struct IIntegerIndex : INumberIndex<int32_t> {
  static constexpr IID kIID = "2CA7EF81-37FC-11D2-8CB0-0000C000CDD3"_guid;
};
struct ILongIntegerIndex : INumberIndex<int64_t> {
  static constexpr IID kIID = "7405A013-9AFD-4395-AF42-72F3B972FCA5"_guid;
};
struct IRealIndex : INumberIndex<double> {
  static constexpr IID kIID = "2CA7EF82-37FC-11D2-8CB0-0000C000CDD3"_guid;
};

/// Chooses entries by their record while an index is browsed.
struct IndexEntryFilter {
  virtual int32_t wantedCount() = 0;
  virtual bool accepts(int32_t recordID) = 0;

 protected:
  ~IndexEntryFilter() = default;
};

inline constexpr CLSID CLSID_StringIndex = "BE8A3439-3900-11D2-8CB1-0000C000CDD3"_guid;

/// Texts are folded through the sort map of the index's language, and keys hold their first kKeyLength characters.
struct IStringIndex : ISortedIndex {
  static constexpr IID kIID = "5762790E-38F8-11D2-8CB1-0000C000CDD3"_guid;
  static constexpr size_t kKeyLength = 48;
  /// Stands for "no text" in `addValue` and `removeValue`, and sorts after every text.
  static constexpr std::u16string_view kHighestKey{
      u"\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF"
      u"\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF"
      u"\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF\xFFFF"};

  /// The text is the folded one of the key.
  struct Entry {
    int32_t recordID;
    std::u16string text;
  };
  using EntrySink = std::function<bool(std::span<const Entry> batch)>;

  /// The first position at or above the text, which may be the count; the last one at or below it, which may be -1.
  virtual HRESULT findFirst(std::u16string_view text, int32_t* position, bool* exact = nullptr) = 0;
  virtual HRESULT findLast(std::u16string_view text, int32_t* position, bool* exact = nullptr) = 0;
  /// The positions from `*first` to before `*end` hold the entries that begin with the text.
  virtual HRESULT findPrefix(std::u16string_view text, int32_t* first, int32_t* end) = 0;
  /// How the entries of an index of whole values spell the text. Each spelling is one to ask for. If they are
  /// `undecided`, some texts that begin with them are others.
  virtual HRESULT findSpellings(const SoughtText& text, std::vector<std::u16string>* spellings, bool* undecided) = 0;
  /// For an index of whole values, all of which it reads: the records whose text contains `part`. Where a key ends too
  /// early, its record is `undecided`. Both lists are in the order of the keys.
  virtual HRESULT findContaining(const SoughtText& part, std::vector<int32_t>* containing,
                                 std::vector<int32_t>* undecided) = 0;
  /// Runs of entries that are equal only as far as keys reach, so that their whole texts may differ. Those that touch
  /// the given entries are answered, each as its first position and its end.
  virtual HRESULT findCutTexts(int32_t position, int32_t count, std::vector<std::pair<int32_t, int32_t>>* runs) = 0;
  /// The records with a text, in any order: with a whole one in an index of words, with a part in one of suffixes.
  /// Unlike the positions these include changes that wait to enter the index, and nobody waits for their entering. If
  /// `undecided`, others may be among them.
  virtual HRESULT findWords(const SoughtText& text, std::vector<int32_t>* records, bool* undecided = nullptr) = 0;
  /// The same for a whole word and a few records, however many others have it. More than those may be found.
  virtual HRESULT findWordAmong(const SoughtText& word, std::span<const int32_t> among, std::vector<int32_t>* records,
                                bool* undecided = nullptr) = 0;
  /// About how many entries that makes.
  virtual HRESULT countWords(const SoughtText& text, int64_t* entries) = 0;
  /// Fails without an error when the entry is missing.
  virtual HRESULT findEntry(std::u16string_view text, int32_t recordID, int32_t* position) = 0;

  virtual HRESULT addValue(std::u16string_view text, int32_t recordID, bool* existed = nullptr,
                           int32_t* position = nullptr) = 0;
  /// `*position` is -1 when there was no such entry.
  virtual HRESULT removeValue(std::u16string_view text, int32_t recordID, bool* found = nullptr,
                              int32_t* position = nullptr) = 0;
  /// One entry for each suffix of each word, so that a prefix search finds any part of a word.
  virtual HRESULT addWordSuffixes(std::u16string_view text, int32_t recordID) = 0;
  virtual HRESULT removeWordSuffixes(std::u16string_view text, int32_t recordID) = 0;
  /// Whether an older version made the index, which cut words after 256 characters: parts that lie across a cut are
  /// missing until the texts with such words are taken out and added again.
  virtual HRESULT lacksPartsOfLongWords(bool* lacks) = 0;
  /// All records that may have such a word, in any order.
  virtual HRESULT findLongWords(std::vector<int32_t>* records) = 0;
  virtual HRESULT setHasPartsOfLongWords() = 0;
  /// One entry for each word and each separator.
  virtual HRESULT addWords(std::u16string_view text, int32_t recordID) = 0;
  virtual HRESULT removeWords(std::u16string_view text, int32_t recordID) = 0;

  /// To compare an index of words or suffixes with the texts that it was made from: adds what it must hold for a text,
  /// or has, to a sum that doesn't depend on the order. A difference is no damage where `mayDiffer`, since other
  /// versions split words in other ways; then hasWords() tells.
  virtual HRESULT sumUpWords(std::u16string_view text, int32_t recordID, bool suffixes, uint64_t* sum) = 0;
  virtual HRESULT sumUpEntries(uint64_t* sum, bool* mayDiffer) = 0;
  /// Fails without an error when an entry is missing, however the text was split.
  virtual HRESULT hasWords(std::u16string_view text, int32_t recordID, bool suffixes) = 0;

  /// Without a list these two do nothing.
  virtual HRESULT addToHasValueList(int32_t recordID) = 0;
  virtual HRESULT removeFromHasValueList(int32_t recordID) = 0;
  virtual HRESULT getHasValueList(IIDList** list, bool* present) = 0;

  /// Hands the accepted entries from `*position` on to the sink, 64 at most at a time, until the end, until the filter
  /// has enough, or until `timeLimitSeconds` (negative: none) have passed and something was accepted.
  virtual HRESULT browseEntries(IndexEntryFilter& filter, double timeLimitSeconds, const EntrySink& sink,
                                int32_t* position, bool* done) = 0;
  /// The texts are folded already, as `browseEntries` gives them.
  virtual HRESULT addEntries(std::span<const Entry> entries) = 0;

  virtual HRESULT getLogicalFile(ILogicalFile** file) = 0;
  virtual HRESULT getLanguage(uint8_t* language) = 0;
  /// For an empty sort index, which must fold as the index does that it is compared with.
  virtual HRESULT setLanguage(uint8_t language) = 0;
};
