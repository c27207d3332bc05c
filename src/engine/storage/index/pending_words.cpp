/*
 * Collects which records gain or lose each word, and later hands the changes out text by text in
 * sorted order. note() finds the word in a hash table of slots that refer to words_ by number, and
 * adds the record to one of the word's two lists. These lists may hold repeats and be out of order
 * until changesOf() or takeText() merges them. EnteringWords takes over a finished collection,
 * sorts pointers to its words and suffixes, and walks through them once. Those pointers need
 * words_ to stay unchanged, so all noting must come before the sorting.
 */
#include "engine/storage/index/pending_words.h"

#include <algorithm>

#include "engine/storage/index/sort_distinct.h"
#include "engine/storage/index/spellings.h"
#include "engine/storage/index_interfaces.h"

namespace storage {
namespace {

constexpr size_t kBudget = size_t{32} << 20;
constexpr size_t kBytesPerWord = 128;
constexpr size_t kBytesPerRecord = 2 * sizeof(uint32_t);  // a vector may be half empty
// One bit stands for all records with the same remainder, so records 5 and 1048581 share one.
constexpr size_t kRecordsToldApart = size_t{1} << 20;
constexpr size_t kHeadLength = sizeof(uint64_t) / sizeof(char16_t);

uint32_t hashOf(std::u16string_view word) { return static_cast<uint32_t>(std::hash<std::u16string_view>()(word)); }

uint64_t headOf(std::u16string_view characters) {
  uint64_t head = 0;
  // The first character lands in the highest bits, so comparing two heads as numbers orders them
  // like the characters. Missing ones count as 0: "ab" gives 0x0061006200000000.
  for (size_t i = 0; i < kHeadLength; ++i) head = head << 16 | (i < characters.size() ? characters[i] : 0);
  return head;
}

/// What an index needs for the entries of a word in one record, at a guess.
uint32_t bytesOfKeys(std::u16string_view word, PendingWords::Entries entries) {
  constexpr size_t kLongest = IStringIndex::kKeyLength;
  const bool isWhole = entries == PendingWords::Entries::kWholeWord;
  // The suffixes of a word are about half its length on average. Five ASCII letters give 3
  // characters for each of 5 suffixes, so 5 * (3 + 4) = 35 bytes, against 5 + 4 = 9 for the whole
  // word.
  const size_t characters = std::min(isWhole ? word.size() : word.size() / 2 + 1, kLongest);
  const size_t bytesOfCharacter = std::ranges::all_of(word, [](char16_t unit) { return unit < 0x80; }) ? 1 : 3;
  return static_cast<uint32_t>((isWhole ? 1 : word.size()) * (characters * bytesOfCharacter + sizeof(uint32_t)));
}

void append(PendingWords::Changes& all, const PendingWords::Changes& more) {
  all.removed.insert(all.removed.end(), more.removed.begin(), more.removed.end());
  all.added.insert(all.added.end(), more.added.begin(), more.added.end());
}

}  // namespace

PendingWords::Text::Text(const Word& word, size_t start, size_t keyLength)
    : word(&word),
      start(static_cast<uint32_t>(start)),
      length(static_cast<uint32_t>(std::min(word.characters.size() - start, keyLength))) {
  // Set in the body because characters() reads word, start and length, which are declared after
  // head.
  head = headOf(characters());
}

bool PendingWords::Text::operator<(const Text& other) const {
  if (head != other.head) return head < other.head;
  // Equal heads settle all of the characters only if both texts fit in them. The length must still
  // decide, as the padding makes a short text look like one that ends in zero characters.
  const bool isDecided = length <= kHeadLength && other.length <= kHeadLength;
  return isDecided ? length < other.length : characters() < other.characters();
}

bool PendingWords::Text::operator==(const Text& other) const {
  return head == other.head && length == other.length && (length <= kHeadLength || characters() == other.characters());
}

// Returns the slot of the word, or the free one where it belongs. The search goes on from slot to
// slot and wraps round at the end, and it stops only because some slots are always free.
size_t PendingWords::findSlot(std::u16string_view foldedWord, Entries entries, uint32_t hash) const {
  for (size_t place = hash;; ++place) {
    place &= slots_.size() - 1;
    const Slot& slot = slots_[place];
    if (slot.wordNumber == 0) return place;
    // Comparing the stored hashes first avoids reading words_ for most other words.
    if (slot.hash != hash) continue;
    const Word& word = words_[slot.wordNumber - 1];
    if (word.entries == entries && word.characters == foldedWord) return place;
  }
}

void PendingWords::addSlots() {
  constexpr size_t kFirstSlots = 64;
  const std::vector<Slot> old = std::exchange(slots_, std::vector<Slot>(std::max(kFirstSlots, 2 * slots_.size())));
  for (const Slot& slot : old) {
    // The kept hash gives the new place without reading the words. No two slots hold the same
    // word, so the first free place will do.
    size_t place = slot.hash;
    while (slots_[place &= slots_.size() - 1].wordNumber != 0) ++place;
    if (slot.wordNumber != 0) slots_[place] = slot;
  }
}

PendingWords::Word& PendingWords::findOrAdd(std::u16string foldedWord, Entries entries) {
  // Must come before the search, since growing would leave the slot reference dangling. It also
  // makes the first slots: with no words and no slots, 0 >= 0 holds. At 32 words the 64 slots
  // become 128.
  if (2 * words_.size() >= slots_.size()) addSlots();
  const uint32_t hash = hashOf(foldedWord);
  Slot& slot = slots_[findSlot(foldedWord, entries, hash)];
  if (slot.wordNumber == 0) {
    // Length, mayVary and bytes are worked out before the word is moved away.
    const size_t length = foldedWord.size();
    const bool mayVary = SoughtText::mayVary(foldedWord);
    const uint32_t bytes = bytesOfKeys(foldedWord, entries);
    words_.push_back({std::move(foldedWord), entries, mayVary, bytes, {}});
    slot = {hash, static_cast<uint32_t>(words_.size())};
    textCount_ += entries == Entries::kWholeWord ? 1 : length;
    bytes_ += kBytesPerWord + length * (sizeof(char16_t) + sizeof(Text));
  }
  // The reference holds only until the next word is added.
  return words_[slot.wordNumber - 1];
}

void PendingWords::note(Direction direction, std::u16string foldedWord, Entries entries, int32_t recordID) {
  const auto record = static_cast<uint32_t>(recordID);
  // Counted here because the word is moved in the next step.
  const size_t keys = entries == Entries::kWholeWord ? 1 : foldedWord.size();
  Word& word = findOrAdd(std::move(foldedWord), entries);
  Changes& changes = word.changes;
  mayHaveGot_.resize(kRecordsToldApart);
  std::vector<bool>::reference mayHaveGot = mayHaveGot_[record % kRecordsToldApart];
  if (direction == Direction::kComes) {
    mayHaveGot = true;
  } else if (mayHaveGot) {
    // A record that came and then goes must not be added again after its removal. If its bit is
    // clear it never came to any word, and the search is spared. One that goes and then comes
    // stays in both lists, which is right because removals are applied first.
    std::erase(changes.added, record);
  }
  Records& records = direction == Direction::kGoes ? changes.removed : changes.added;
  // Catches a word repeated within one record when the notes follow each other. Other repeats stay
  // until sortDistinct(), which is why keyCount_ is an upper limit.
  if (!records.empty() && records.back() == record) return;
  records.push_back(record);
  bytes_ += kBytesPerRecord;
  keyCount_ += keys;
  if (direction == Direction::kComes) bytesOfNewKeys_ += word.bytesOfKeys;
}

bool PendingWords::isAdded(const std::u16string& foldedWord, Entries entries, int32_t recordID) const {
  // Without words there may be no slots, and findSlot() would then have nothing to look at.
  if (isEmpty()) return false;
  const Slot& slot = slots_[findSlot(foldedWord, entries, hashOf(foldedWord))];
  if (slot.wordNumber == 0) return false;
  const Records& added = words_[slot.wordNumber - 1].changes.added;
  return std::ranges::find(added, static_cast<uint32_t>(recordID)) != added.end();
}

bool PendingWords::isFull() const { return bytes_ >= kBudget; }

// From 24 of the 32 MiB.
bool PendingWords::isNearlyFull() const { return bytes_ >= kBudget / 4 * 3; }

std::vector<PendingWords::Text> PendingWords::sortedTexts(size_t keyLength) const {
  std::vector<Text> texts;
  texts.reserve(textCount_);
  for (const Word& word : words_) {
    const size_t count = word.entries == Entries::kWholeWord ? 1 : word.characters.size();
    // "abc" with all suffixes gives "abc", "bc" and "c". This matches how textCount_ was counted,
    // so the reserved room is enough.
    for (size_t start = 0; start < count; ++start) texts.emplace_back(word, start, keyLength);
  }
  std::sort(texts.begin(), texts.end());
  return texts;
}

PendingWords::Changes PendingWords::changesOf(const SoughtText& text) const {
  const std::u16string& usual = text.usual();
  const auto isMeant = [&](const Word& word) {
    // The plain comparison comes first, and the costly one for other spellings runs only for words
    // marked as able to vary.
    if (text.isWhole()) return word.characters == usual || (word.mayVary && text.isAllOf(word.characters));
    return word.characters.find(usual) != usual.npos || (word.mayVary && text.isIn(word.characters));
  };
  Changes all;
  for (const Word& word : words_) {
    if (isMeant(word)) append(all, word.changes);
  }
  // Several matching words can name the same record, so the joined lists need sorting again.
  sortDistinct(all.removed);
  sortDistinct(all.added);
  return all;
}

// words_ is declared before texts_ and so is ready when its texts are sorted. They point into this
// object's own words, which a copied texts_ would not.
EnteringWords::EnteringWords(PendingWords words, size_t keyLength)
    : words_(std::move(words)), texts_(words_.sortedTexts(keyLength)) {}

std::u16string_view EnteringWords::takeText(PendingWords::Changes& changes) {
  // Must not be called at the end, as it reads the next text at once.
  const PendingWords::Text& first = texts_[next_];
  changes.removed.clear();
  changes.added.clear();
  // Equal texts come from different words, as "ana" from "banana" and "nana", or from one word
  // once cut: "aaaa" at key length 2 gives "aa" three times.
  for (; next_ < texts_.size() && texts_[next_] == first; ++next_) append(changes, texts_[next_].word->changes);
  sortDistinct(changes.removed);
  sortDistinct(changes.added);
  return first.characters();
}

}  // namespace storage
