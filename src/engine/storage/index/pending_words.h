// Words that wait to enter or to leave a string index. Texts repeat their words, so noting the records of each word and
// merging them later in the order of the keys costs a fraction of one descent of the tree for each suffix.
// It has no lock of its own.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class SoughtText;

namespace storage {

class PendingWords {
 public:
  enum class Entries { kWholeWord, kAllSuffixes };
  enum class Direction { kComes, kGoes };
  using Records = std::vector<uint32_t>;
  /// The records that lose a text, and after that those that get it. Both are distinct and ascend as the unsigned
  /// numbers that keys end in.
  struct Changes {
    Records removed;
    Records added;
  };

  void note(Direction direction, std::u16string foldedWord, Entries entries, int32_t recordID);
  bool isAdded(const std::u16string& foldedWord, Entries entries, int32_t recordID) const;
  /// Calls `visit` as note() would have to be called to get the same words.
  template <typename Visit>
  void repeat(Visit visit) const {
    for (const Word& word : words_) {
      for (const uint32_t record : word.changes.removed) visit(Direction::kGoes, word.characters, word.entries, record);
      for (const uint32_t record : word.changes.added) visit(Direction::kComes, word.characters, word.entries, record);
    }
  }

  /// Whether the memory that it may take is used up, or most of it.
  bool isFull() const;
  bool isNearlyFull() const;
  bool isEmpty() const { return words_.empty(); }
  /// How many keys come or go, at most.
  size_t keyCount() const { return keyCount_; }
  /// How much an index needs for those that come, at a guess.
  size_t bytesOfNewKeys() const { return bytesOfNewKeys_; }
  /// What happens to the words that are the sought text, or that have it as a part, together.
  Changes changesOf(const SoughtText& text) const;

 private:
  friend class EnteringWords;
  struct Word {
    std::u16string characters;
    Entries entries;
    bool mayVary;          ///< It may not have the usual spelling.
    uint32_t bytesOfKeys;  ///< In each record.
    Changes changes;
  };
  /// A word or the end of one.
  struct Text {
    Text(const Word& word, size_t start, size_t keyLength);
    std::u16string_view characters() const { return std::u16string_view(word->characters).substr(start, length); }
    bool operator<(const Text& other) const;
    bool operator==(const Text& other) const;

    uint64_t head;  ///< The first characters as one number, which decides most comparisons.
    const Word* word;
    uint32_t start;
    uint32_t length;
  };
  /// Where a word is, or a free place for one. Words are found millions of times, so a step there looks at little
  /// memory.
  struct Slot {
    uint32_t hash;
    uint32_t wordNumber;  ///< 0 when it is free; they count from 1.
  };

  /// There must be slots.
  size_t findSlot(std::u16string_view foldedWord, Entries entries, uint32_t hash) const;
  Word& findOrAdd(std::u16string foldedWord, Entries entries);
  void addSlots();
  std::vector<Text> sortedTexts(size_t keyLength) const;

  std::vector<Word> words_;
  std::vector<Slot> slots_;  ///< A power of two, at least half of them free.
  /// By the last digits of their IDs, the records that have got words. The others need not be looked for among those.
  std::vector<bool> mayHaveGot_;
  size_t textCount_ = 0;
  size_t keyCount_ = 0;
  size_t bytesOfNewKeys_ = 0;
  size_t bytes_ = 0;  ///< An estimate, which includes what sortedTexts() needs.
};

/// Such words on their way into the index, text by text.
class EnteringWords {
 public:
  EnteringWords(PendingWords words, size_t keyLength);
  EnteringWords(const EnteringWords&) = delete;

  const PendingWords& words() const { return words_; }
  bool isAtEnd() const { return next_ == texts_.size(); }
  /// The next distinct text, cut to the length of keys, in ascending order. It is valid as long as this object.
  std::u16string_view takeText(PendingWords::Changes& changes);
  void startAgain() { next_ = 0; }

 private:
  const PendingWords words_;
  const std::vector<PendingWords::Text> texts_;
  size_t next_ = 0;
};

}  // namespace storage
