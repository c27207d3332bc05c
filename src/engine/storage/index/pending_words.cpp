#include "engine/storage/index/pending_words.h"

#include <algorithm>

namespace storage {
namespace {

constexpr size_t kBudget = size_t{32} << 20;
constexpr size_t kBytesPerWord = 128;
constexpr size_t kBytesPerRecord = 2 * sizeof(uint32_t);  // a vector may be half empty

}  // namespace

void PendingWords::add(std::u16string foldedWord, Entries entries, int32_t recordID) {
  const size_t length = foldedWord.size();
  Records& records = (entries == Entries::kWholeWord ? wholeWords_ : suffixedWords_)[std::move(foldedWord)];
  const auto record = static_cast<uint32_t>(recordID);
  if (records.empty()) {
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
  for (const auto& [word, records] : wholeWords_) {
    texts.push_back({std::u16string_view(word).substr(0, keyLength), &records});
  }
  for (const auto& [word, records] : suffixedWords_) {
    for (size_t start = 0; start < word.size(); ++start) {
      texts.push_back({std::u16string_view(word).substr(start, keyLength), &records});
    }
  }
  std::ranges::sort(texts, {}, &Text::characters);
  return texts;
}

void PendingWords::forEachText(size_t keyLength, const Visitor& visit) const {
  const std::vector<Text> texts = sortedTexts(keyLength);
  Records records;
  for (auto text = texts.begin(); text != texts.end();) {
    const std::u16string_view characters = text->characters;
    records.clear();
    for (; text != texts.end() && text->characters == characters; ++text) {
      records.insert(records.end(), text->records->begin(), text->records->end());
    }
    if (!std::ranges::is_sorted(records)) std::ranges::sort(records);
    records.erase(std::unique(records.begin(), records.end()), records.end());
    visit(characters, records);
  }
}

}  // namespace storage
