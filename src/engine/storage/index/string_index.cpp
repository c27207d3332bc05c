#include "engine/storage/index/string_index.h"

#include "base/text/case_folding.h"
#include "engine/storage/btree/btree.h"
#include "engine/storage/index/word_reader.h"
#include "engine/storage/progress_meter.h"

using namespace storage;

namespace {

// A character takes one to three bytes, none of which begins with 0 or 255: those end a text and bound a prefix.
constexpr uint8_t kEndOfText = 0x00, kAboveAllCharacters = 0xFF;
constexpr uint8_t kTwoByteMark = 0x80, kThreeByteMark = 0xC0;
constexpr char16_t kOneByteLimit = kTwoByteMark - 1, kTwoByteLimit = 0x4000;
constexpr int32_t kBrowseChunk = 1024;
constexpr size_t kSinkBatch = 64;
constexpr size_t kInsertionBatch = 8192;
constexpr uint64_t kAllCharacters = ~uint64_t{0};

uint64_t bitOf(char16_t weight) { return uint64_t{1} << weight % 64; }

/// The characters of a key that hide more than the case of the text's, such as an accent.
uint64_t hidingCharacters(std::u16string_view text, const SortMap& map) {
  uint64_t characters = 0;
  for (const char16_t unit : text.substr(0, IStringIndex::kKeyLength)) {
    if (map.weightOf(unit) != text::upper(unit)) characters |= bitOf(map.weightOf(unit));
  }
  return characters;
}

Key encodeCharacters(std::u16string_view text, const SortMap* map) {
  Key key;
  for (char16_t unit : text.substr(0, IStringIndex::kKeyLength)) {
    if (map) unit = map->weightOf(unit);
    const auto high = static_cast<uint8_t>(unit >> 8);
    const auto low = static_cast<uint8_t>(unit);
    if (unit < kOneByteLimit) {
      key.add(static_cast<uint8_t>(low + 1));
    } else if (unit < kTwoByteLimit) {
      key.add(static_cast<uint8_t>(kTwoByteMark | high)).add(low);
    } else {
      key.add(kThreeByteMark).add(high).add(low);
    }
  }
  return key;
}

void decodeText(Bytes key, std::u16string& text) {
  text.clear();
  size_t at = 0;
  const auto next = [&] { return numberAt<uint8_t>(key, at++); };
  for (uint8_t lead = next(); lead != kEndOfText; lead = next()) {
    if (lead < kTwoByteMark) {
      text += static_cast<char16_t>(lead - 1);
    } else {
      const int high = lead < kThreeByteMark ? lead - kTwoByteMark : next();
      text += static_cast<char16_t>(high << 8 | next());
    }
  }
}

}  // namespace

void CStringIndex::onEmpty() {
  pending_ = {};
  BTree::create(file()).setNotes({kAllCharacters});
  openHasValueList();
  if (hasValueList_) check(hasValueList_->clear());
}

void CStringIndex::onOpen() {
  check(setLanguage(language_));
  openHasValueList();
  keys_ = std::make_unique<BTree>(BTree::open(file()));
}

void CStringIndex::onDelete() {
  pending_ = {};
  if (const auto list = std::move(hasValueList_)) check(list->deleteFile());
  hasValueListFile_ = kNoHasValueList;
}

void CStringIndex::onCatchUp() {
  KeyList keys;
  pending_.forEachText(kKeyLength, [&](std::u16string_view folded, std::span<const uint32_t> records) {
    Key key = encodeCharacters(folded, nullptr).add(kEndOfText);
    const size_t valueSize = key.bytes().size();
    for (const uint32_t record : records) {
      key.truncate(valueSize);
      keys.add(key.add(record));
      if (keys.size() == kInsertionBatch) keys_->insertSorted(std::exchange(keys, {}));
    }
  });
  keys_->insertSorted(keys);
  pending_ = {};
}

void CStringIndex::onForeignKeys() { dropPlainCharacters(kAllCharacters); }

uint64_t CStringIndex::plainCharacters() const { return static_cast<const BTree&>(*keys_).notes().front(); }

void CStringIndex::dropPlainCharacters(uint64_t characters) {
  if (plainCharacters() & characters) static_cast<BTree&>(*keys_).setNotes({plainCharacters() & ~characters});
}

void CStringIndex::openHasValueList() {
  if (hasValueList_ || hasValueListFile_ <= 0) return;
  const auto list = makeObject<CFileIDList>();
  check(list->open(owner(), hasValueListFile_));
  hasValueList_ = list;
}

void CStringIndex::adoptOrderOf(CIndexBase& source) {
  const auto* other = dynamic_cast<CStringIndex*>(&source);
  require(other != nullptr, Fault::kBadArgument);
  check(setLanguage(other->language_));
}

Key CStringIndex::valueOf(std::u16string_view text) const { return encodeCharacters(text, sortMap_).add(kEndOfText); }

HRESULT CStringIndex::findFirst(std::u16string_view text, int32_t* position, bool* exact) {
  return findFirstOf(valueOf(text), position, exact);
}

HRESULT CStringIndex::findLast(std::u16string_view text, int32_t* position, bool* exact) {
  return findLastOf(valueOf(text), position, exact);
}

HRESULT CStringIndex::findPrefix(std::u16string_view text, int32_t* first, int32_t* end) {
  return reading([&] {
    Key prefix = encodeCharacters(text, sortMap_);
    *first = static_cast<int32_t>(keys_->find(prefix).position);
    *end = static_cast<int32_t>(keys_->find(prefix.add(kAboveAllCharacters)).position);
  });
}

HRESULT CStringIndex::findContaining(std::u16string_view part, std::vector<int32_t>* containing,
                                     std::vector<int32_t>* undecided) {
  return reading([&] {
    const std::u16string folded = foldText(part, sortMap_);
    const bool keysDecide = folded == text::upper(part) &&
                            std::ranges::all_of(folded, [&](char16_t unit) { return plainCharacters() & bitOf(unit); });
    std::u16string value;
    keys_->scan(0, keys_->count(), [&](Bytes key) {
      decodeText(key, value);
      const bool found = value.find(folded) != value.npos;
      if (found || value.size() == kKeyLength) (found && keysDecide ? containing : undecided)->push_back(recordOf(key));
    });
  });
}

HRESULT CStringIndex::findEntry(std::u16string_view text, int32_t recordID, int32_t* position) {
  return reading([&] {
    const KeySet::Place place = keys_->find(withRecord(valueOf(text), recordID));
    check(place.found);
    setOptional(position, place.position);
  });
}

HRESULT CStringIndex::addValue(std::u16string_view text, int32_t recordID, bool* existed, int32_t* position) {
  return changing([&] {
    dropPlainCharacters(hidingCharacters(text, *sortMap_));
    const KeySet::Place place = keys_->insert(withRecord(valueOf(text), recordID));
    setOptional(existed, place.found);
    setOptional(position, place.position);
  });
}

HRESULT CStringIndex::removeValue(std::u16string_view text, int32_t recordID, bool* found, int32_t* position) {
  return changing([&] {
    const KeySet::Place place = keys_->remove(withRecord(valueOf(text), recordID));
    setOptional(found, place.found);
    setOptional(position, place.found ? static_cast<int32_t>(place.position) : -1);
  });
}

KeyList CStringIndex::keysOf(std::u16string_view text, int32_t recordID, Split split) const {
  const auto nextWord = split == Split::kWords ? getNextWord : getNextPlatformWord;
  KeyList keys;
  std::u16string_view word;
  for (size_t position = 0; nextWord(text, position, word);) {
    const size_t starts = split == Split::kSuffixes ? word.size() : 1;
    for (size_t start = 0; start < starts; ++start) keys.add(withRecord(valueOf(word.substr(start)), recordID));
  }
  keys.sort();
  keys.dropRepeats();
  return keys;
}

HRESULT CStringIndex::addLater(std::u16string_view text, int32_t recordID, Split split) {
  using enum PendingWords::Entries;
  const auto nextWord = split == Split::kWords ? getNextWord : getNextPlatformWord;
  return deferring([&] {
    if (pending_.isFull()) onCatchUp();
    std::u16string_view word;
    for (size_t position = 0; nextWord(text, position, word);) {
      pending_.add(foldText(word, sortMap_), split == Split::kSuffixes ? kAllSuffixes : kWholeWord, recordID);
    }
  });
}

bool CStringIndex::removeKeys(const KeyList& keys) {
  bool allFound = true;
  for (size_t i = 0; i < keys.size(); ++i) allFound &= keys_->remove(keys[i]).found;
  return allFound;
}

HRESULT CStringIndex::addWordSuffixes(std::u16string_view text, int32_t recordID) {
  return addLater(text, recordID, Split::kSuffixes);
}

HRESULT CStringIndex::removeWordSuffixes(std::u16string_view text, int32_t recordID) {
  return changing([&] { removeKeys(keysOf(text, recordID, Split::kSuffixes)); });
}

HRESULT CStringIndex::addWords(std::u16string_view text, int32_t recordID) {
  return addLater(text, recordID, Split::kWords);
}

HRESULT CStringIndex::removeWords(std::u16string_view text, int32_t recordID) {
  return changing([&] {
    // Older catalogs split their words as the base library does.
    if (!removeKeys(keysOf(text, recordID, Split::kWords))) removeKeys(keysOf(text, recordID, Split::kPlatformWords));
  });
}

HRESULT CStringIndex::addToHasValueList(int32_t recordID) {
  return hasValueList_ ? hasValueList_->addID(recordID, nullptr, nullptr) : S_OK;
}

HRESULT CStringIndex::removeFromHasValueList(int32_t recordID) {
  return hasValueList_ ? hasValueList_->removeID(recordID, nullptr, nullptr) : S_OK;
}

HRESULT CStringIndex::getHasValueList(IIDList** list, bool* present) {
  setOptional(present, hasValueList_ != nullptr);
  *list = CInterfacePtr<IIDList>(hasValueList_).detach();
  return S_OK;
}

HRESULT CStringIndex::browseEntries(IndexEntryFilter& filter, double timeLimitSeconds, const EntrySink& sink,
                                    int32_t* position, bool* done) {
  return guarded([&] {
    const TimeBudget budget(timeLimitSeconds);
    const int32_t wanted = filter.wantedCount();
    int32_t accepted = 0;
    std::vector<Entry> batch;
    do {
      const KeyList chunk = readKeyList(*position, kBrowseChunk);
      for (size_t i = 0; i < chunk.size() && accepted < wanted; ++i, ++*position) {
        if (!filter.accepts(recordOf(chunk[i]))) continue;
        ++accepted;
        batch.push_back({recordOf(chunk[i]), {}});
        decodeText(chunk[i], batch.back().text);
        if (batch.size() == kSinkBatch) check(sink(std::exchange(batch, {})));
      }
      *done = accepted >= wanted || chunk.size() < kBrowseChunk;
    } while (!*done && !(accepted > 0 && budget.isSpent()));
    if (!batch.empty()) check(sink(batch));
  });
}

HRESULT CStringIndex::addEntries(std::span<const Entry> entries) {
  return guarded([&] {
    KeyList keys;
    for (const Entry& entry : entries) {
      keys.add(withRecord(encodeCharacters(entry.text, nullptr).add(kEndOfText), entry.recordID));
    }
    check(addKeys(keys));
  });
}

HRESULT CStringIndex::copyFrom(ISortedIndex* source) {
  hasValueList_.release();
  hasValueListFile_ = kNoHasValueList;
  return copyAllFrom(source);
}

HRESULT CStringIndex::getLogicalFile(ILogicalFile** logicalFile) {
  return guarded([&] {
    check(checkUsable());  // which also brings the pending words into the file
    const int32_t number = file().number();
    check(owner()->openLogicalFile(number, logicalFile));
  });
}

HRESULT CStringIndex::getLanguage(uint8_t* language) {
  *language = language_;
  return S_OK;
}

HRESULT CStringIndex::setLanguage(uint8_t language) {
  const SortMap* map = loadSortMap(language);
  if (!map) return E_FAIL;
  language_ = language;
  sortMap_ = map;
  return S_OK;
}
