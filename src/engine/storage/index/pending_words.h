// Words that wait to enter a string index. Texts repeat their words, so noting the records of each word and entering
// them later in the order of the keys costs a fraction of one descent of the tree for each suffix.
// It has no lock of its own.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace storage {

class PendingWords {
 public:
  enum class Entries { kWholeWord, kAllSuffixes };
  /// The records are distinct and ascend as the unsigned numbers that keys end in.
  using Visitor = std::function<void(std::u16string_view text, std::span<const uint32_t> records)>;

  void add(std::u16string foldedWord, Entries entries, int32_t recordID);
  /// Whether the memory that it may take is used up.
  bool isFull() const;
  /// Visits each distinct text, cut to `keyLength`, in ascending order.
  void forEachText(size_t keyLength, const Visitor& visit) const;

 private:
  using Records = std::vector<uint32_t>;
  using RecordsByWord = std::unordered_map<std::u16string, Records>;
  /// A word or the end of one.
  struct Text {
    Text(const RecordsByWord::value_type& word, size_t start, size_t keyLength);
    std::u16string_view characters() const { return std::u16string_view(word->first).substr(start, length); }
    const Records& records() const { return word->second; }
    bool operator<(const Text& other) const;
    bool operator==(const Text& other) const;

    uint64_t head;  ///< The first characters as one number, which decides most comparisons.
    const RecordsByWord::value_type* word;
    uint32_t start;
    uint32_t length;
  };

  std::vector<Text> sortedTexts(size_t keyLength) const;

  RecordsByWord wholeWords_;
  RecordsByWord suffixedWords_;
  size_t textCount_ = 0;
  size_t bytes_ = 0;  ///< An estimate, which includes what forEachText() needs.
};

}  // namespace storage
