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

}  // namespace

PendingWords::Text::Text(const RecordsByWord::value_type& word, size_t start, size_t keyLength)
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

void PendingWords::add(std::u16string foldedWord, Entries entries, int32_t recordID) {
  const size_t length = foldedWord.size();
  Records& records = (entries == Entries::kWholeWord ? wholeWords_ : suffixedWords_)[std::move(foldedWord)];
  const auto record = static_cast<uint32_t>(recordID);
  if (records.empty()) {
    textCount_ += entries == Entries::kWholeWord ? 1 : length;
    bytes_ += kBytesPerWord + length * (sizeof(char16_t) + sizeof(Text));
  } else if (records.back() == record) {
    return;
  }
  records.push_back(record);
  bytes_ += kBytesPerRecord;
}

bool PendingWords::isFull() const { return bytes_ >= kBudget; }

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

void PendingWords::forEachText(size_t keyLength, const Visitor& visit) const {
  const std::vector<Text> texts = sortedTexts(keyLength);
  Records records;
  for (auto text = texts.begin(); text != texts.end();) {
    const Text& first = *text;
    records.clear();
    for (; text != texts.end() && *text == first; ++text) {
      records.insert(records.end(), text->records().begin(), text->records().end());
    }
    if (!std::ranges::is_sorted(records)) std::ranges::sort(records);
    records.erase(std::unique(records.begin(), records.end()), records.end());
    visit(first.characters(), records);
  }
}

}  // namespace storage
