#include "engine/storage/index/pending_words.h"

#include <algorithm>

namespace storage {
namespace {

constexpr size_t kBudget = size_t{32} << 20;
constexpr size_t kBytesPerWord = 128;
constexpr size_t kBytesPerRecord = 2 * sizeof(uint32_t);  // a vector may be half empty
constexpr size_t kHeadLength = sizeof(uint64_t) / sizeof(char16_t);

uint64_t headOf(std::u16string_view characters) {
  uint64_t head = 0;
  for (size_t i = 0; i < kHeadLength; ++i) head = head << 16 | (i < characters.size() ? characters[i] : 0);
  return head;
}

void append(PendingWords::Changes& all, const PendingWords::Changes& more) {
  all.removed.insert(all.removed.end(), more.removed.begin(), more.removed.end());
  all.added.insert(all.added.end(), more.added.begin(), more.added.end());
}

void sortDistinct(PendingWords::Records& records) {
  if (!std::ranges::is_sorted(records)) std::ranges::sort(records);
  records.erase(std::unique(records.begin(), records.end()), records.end());
}

}  // namespace

PendingWords::Text::Text(const ChangesByWord::value_type& word, size_t start, size_t keyLength)
    : word(&word),
      start(static_cast<uint32_t>(start)),
      length(static_cast<uint32_t>(std::min(word.first.size() - start, keyLength))) {
  head = headOf(characters());
}

bool PendingWords::Text::operator<(const Text& other) const {
  if (head != other.head) return head < other.head;
  const bool isDecided = length <= kHeadLength && other.length <= kHeadLength;
  return isDecided ? length < other.length : characters() < other.characters();
}

bool PendingWords::Text::operator==(const Text& other) const {
  return head == other.head && length == other.length && (length <= kHeadLength || characters() == other.characters());
}

PendingWords::Changes& PendingWords::changesOf(std::u16string foldedWord, Entries entries) {
  const size_t length = foldedWord.size();
  const auto [word, isNew] =
      (entries == Entries::kWholeWord ? wholeWords_ : suffixedWords_).try_emplace(std::move(foldedWord));
  if (isNew) {
    textCount_ += entries == Entries::kWholeWord ? 1 : length;
    bytes_ += kBytesPerWord + length * (sizeof(char16_t) + sizeof(Text));
  }
  return word->second;
}

void PendingWords::note(Direction direction, std::u16string foldedWord, Entries entries, int32_t recordID) {
  const auto record = static_cast<uint32_t>(recordID);
  const size_t keys = entries == Entries::kWholeWord ? 1 : foldedWord.size();
  Changes& changes = changesOf(std::move(foldedWord), entries);
  if (direction == Direction::kGoes) std::erase(changes.added, record);
  Records& records = direction == Direction::kGoes ? changes.removed : changes.added;
  if (!records.empty() && records.back() == record) return;
  records.push_back(record);
  bytes_ += kBytesPerRecord;
  keyCount_ += keys;
}

bool PendingWords::isAdded(const std::u16string& foldedWord, Entries entries, int32_t recordID) const {
  const ChangesByWord& words = entries == Entries::kWholeWord ? wholeWords_ : suffixedWords_;
  const auto word = words.find(foldedWord);
  return word != words.end() &&
         std::ranges::find(word->second.added, static_cast<uint32_t>(recordID)) != word->second.added.end();
}

bool PendingWords::isFull() const { return bytes_ >= kBudget; }

bool PendingWords::isNearlyFull() const { return bytes_ >= kBudget / 4 * 3; }

std::vector<PendingWords::Text> PendingWords::sortedTexts(size_t keyLength) const {
  std::vector<Text> texts;
  texts.reserve(textCount_);
  for (const auto& word : wholeWords_) texts.emplace_back(word, 0, keyLength);
  for (const auto& word : suffixedWords_) {
    for (size_t start = 0; start < word.first.size(); ++start) texts.emplace_back(word, start, keyLength);
  }
  std::sort(texts.begin(), texts.end());
  return texts;
}

PendingWords::Changes PendingWords::changesOf(std::u16string_view folded, size_t keyLength, bool justThatOne) const {
  folded = folded.substr(0, keyLength);
  Changes all;
  for (const auto& [word, changes] : wholeWords_) {
    const std::u16string_view text = std::u16string_view(word).substr(0, keyLength);
    if (justThatOne ? text == folded : text.starts_with(folded)) append(all, changes);
  }
  for (const auto& [word, changes] : suffixedWords_) {
    const bool atEnd = justThatOne && folded.size() < keyLength;
    if (atEnd ? word.ends_with(folded) : word.find(folded) != word.npos) append(all, changes);
  }
  sortDistinct(all.removed);
  sortDistinct(all.added);
  return all;
}

EnteringWords::EnteringWords(PendingWords words, size_t keyLength)
    : words_(std::move(words)), texts_(words_.sortedTexts(keyLength)) {}

std::u16string_view EnteringWords::takeText(PendingWords::Changes& changes) {
  const PendingWords::Text& first = texts_[next_];
  changes.removed.clear();
  changes.added.clear();
  for (; next_ < texts_.size() && texts_[next_] == first; ++next_) append(changes, texts_[next_].changes());
  sortDistinct(changes.removed);
  sortDistinct(changes.added);
  return first.characters();
}

}  // namespace storage
