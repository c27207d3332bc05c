// The index of a text field: whole values, words or word suffixes, as its user fills it.
#pragma once

#include "engine/storage/index/file_id_list.h"
#include "engine/storage/index/index_base.h"
#include "engine/storage/index/pending_words.h"
#include "engine/storage/index/sort_map.h"
#include "engine/storage/index/spellings.h"
#include "engine/storage/index/word_log.h"

// Keeps entries of a folded text and a record ID in order, and beside them the words that still
// wait to enter or leave. Positions refer to the ordered entries alone, while findWords also takes
// in what waits. Waiting words have logs of their own, so that a commit can save them without
// merging them; the private merge steps are there to bring them into the ordered entries. Callers
// come through IStringIndex, from any thread.
class CStringIndex final : public IndexObject<IStringIndex> {
 public:
  // Negative, unlike the 0 with which WordLog says that it has no file. It is the constructor's
  // default, and without a list addToHasValueList and removeFromHasValueList do nothing.
  static constexpr int32_t kNoHasValueList = -1;

  /// The has-value list, in a logical file of the same container, is emptied and deleted with the index.
  explicit CStringIndex(uint8_t language = 0, int32_t hasValueListFile = kNoHasValueList)
      : language_(language), hasValueListFile_(hasValueListFile) {}
  // While this body runs, the members and overrides of this class still exist. By the time a base
  // destructor ran, the waiting words and their logs would be gone.
  ~CStringIndex() override { finishDeferring(); }

  HRESULT findFirst(std::u16string_view text, int32_t* position, bool* exact = nullptr) override;
  HRESULT findLast(std::u16string_view text, int32_t* position, bool* exact = nullptr) override;
  HRESULT findPrefix(std::u16string_view text, int32_t* first, int32_t* end) override;
  HRESULT findSpellings(const SoughtText& text, std::vector<std::u16string>* spellings, bool* undecided) override;
  HRESULT findContaining(const SoughtText& part, std::vector<int32_t>* containing,
                         std::vector<int32_t>* undecided) override;
  HRESULT findCutTexts(int32_t position, int32_t count, std::vector<std::pair<int32_t, int32_t>>* runs) override;
  HRESULT countWords(const SoughtText& text, int64_t* entries) override;
  HRESULT findWords(const SoughtText& text, std::vector<int32_t>* records, bool* undecided = nullptr) override;
  HRESULT findWordAmong(const SoughtText& word, std::span<const int32_t> among, std::vector<int32_t>* records,
                        bool* undecided) override;
  HRESULT findEntry(std::u16string_view text, int32_t recordID, int32_t* position) override;
  HRESULT addValue(std::u16string_view text, int32_t recordID, bool* existed = nullptr,
                   int32_t* position = nullptr) override;
  HRESULT removeValue(std::u16string_view text, int32_t recordID, bool* found = nullptr,
                      int32_t* position = nullptr) override;
  // "cat" makes the entries "cat", "at" and "t", so a prefix search for "at" finds the record.
  // Long words therefore cost far more entries here than in addWords.
  HRESULT addWordSuffixes(std::u16string_view text, int32_t recordID) override;
  HRESULT removeWordSuffixes(std::u16string_view text, int32_t recordID) override;
  // Where a word of 300 characters was cut after 256, the suffixes of the first piece end there,
  // so a part that spans characters 250 to 260 has no entry.
  HRESULT lacksPartsOfLongWords(bool* lacks) override;
  HRESULT findLongWords(std::vector<int32_t>* records) override;
  HRESULT setHasPartsOfLongWords() override;
  // Separators are entries too: getNextWord splits "a-b" into "a", "-" and "b".
  HRESULT addWords(std::u16string_view text, int32_t recordID) override;
  HRESULT removeWords(std::u16string_view text, int32_t recordID) override;
  HRESULT sumUpWords(std::u16string_view text, int32_t recordID, bool suffixes, uint64_t* sum) override;
  HRESULT sumUpEntries(uint64_t* sum, bool* mayDiffer) override;
  HRESULT hasWords(std::u16string_view text, int32_t recordID, bool suffixes) override;
  HRESULT addToHasValueList(int32_t recordID) override;
  HRESULT removeFromHasValueList(int32_t recordID) override;
  HRESULT getHasValueList(IIDList** list, bool* present) override;
  HRESULT browseEntries(IndexEntryFilter& filter, double timeLimitSeconds, const EntrySink& sink, int32_t* position,
                        bool* done) override;
  HRESULT addEntries(std::span<const Entry> entries) override;
  HRESULT copyFrom(ISortedIndex* source) override;
  HRESULT getLogicalFile(ILogicalFile** file) override;
  HRESULT getLanguage(uint8_t* language) override;
  HRESULT setLanguage(uint8_t language) override;

 private:
  // word_reader.h has a reader for each: its own separators, the base library's separators, and
  // uncut words for suffixes. The first two cut a word after 256 characters.
  enum class Split { kWords, kPlatformWords, kSuffixes };

  void onEmpty() override;
  void onOpen() override;
  void onDelete() override;
  bool onDoSomeDeferred() override;
  bool doesDeferredBeforeCommit() const override;
  bool onSaveDeferred() override;
  bool deferredTakesLong() const override;
  void adoptOrderOf(CIndexBase& source) override;
  void openHasValueList();

  // Keys hold 48 characters, so folded texts that differ only after that get the same key, and an
  // equal key doesn't prove an equal text.
  storage::Key valueOf(std::u16string_view text) const;
  /// The positions of the entries that begin with a text, or that are it.
  std::pair<uint32_t, uint32_t> rangeOf(std::u16string_view text, bool wholeWords) const;
  /// Calls `work` with each word, folded.
  template <typename Work>
  void forEachWord(std::u16string_view text, Split split, Work work) const;
  void takeUpWaiting();
  void nameLogs();
  /// Whether there is more.
  bool mergeNext(uint64_t roomToLeave);
  void mergeSome(storage::EnteringWords& words, uint64_t roomToLeave);
  void joinWaiting();
  void dropWaiting();
  void mergeWhenTooMuchWaits();
  bool mayOutgrowContainer() const;
  void shortenLog();
  /// Those in the tree.
  SoughtText::Spellings spellingsOf(const SoughtText& text) const;
  void addWaiting(const SoughtText& text, std::vector<int32_t>& records) const;
  HRESULT changeWords(const std::function<void()>& work);
  // The word must be folded before it comes here: the log stores it as given, and its replay hands
  // it back without folding.
  void note(storage::PendingWords::Direction direction, std::u16string foldedWord,
            storage::PendingWords::Entries entries, int32_t recordID);
  bool hasWord(const std::u16string& foldedWord, storage::PendingWords::Entries entries, int32_t recordID) const;
  /// For an index of an older version.
  HRESULT removeSuffixesOfCutWords(std::u16string_view text, int32_t recordID);

  // Atomic, as is the sort map pointer, so threads may load and store each without a data race.
  // The two are separate, so loading both is not one step.
  std::atomic<uint8_t> language_;
  std::atomic<const SortMap*> sortMap_ = nullptr;
  int32_t hasValueListFile_;
  CInterfacePtr<CFileIDList> hasValueList_;
  storage::PendingWords pending_;
  // Outside a pause, WordLog::save writes just what was noted in the log itself and doesn't look
  // at the waiting set. A word put into the set but not noted here would be missing after a
  // reopening.
  storage::WordLog pendingLog_;
  std::optional<storage::EnteringWords> entering_;  ///< Those that have waited before.
  // A log of its own has a file of its own, so discarding one log leaves the words of the other on
  // disk.
  storage::WordLog enteringLog_;
};
