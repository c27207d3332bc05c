/*
 * Keeps texts, or words and their suffixes, in a B-tree whose keys are the folded text, an end
 * byte and the record ID, so that the entries of one text lie side by side. Whole values enter the
 * tree at once. Words are noted in pending_ and its log, move together into entering_, and are
 * merged from there portion by portion; onSaveDeferred saves both logs and names them in the notes
 * of the tree, where onOpen finds them again. findWords and findWordAmong read the tree first and
 * then apply entering_ and pending_, in this order, because the later change has to win.
 */
#include "engine/storage/index/string_index.h"

#include <numeric>
#include <ranges>
#include <unordered_set>

#include "base/error/error.h"
#include "engine/storage/btree/btree.h"
#include "engine/storage/giving_way.h"
#include "engine/storage/index/word_reader.h"
#include "engine/storage/progress_meter.h"

using namespace storage;

namespace {

// A character takes one to three bytes, none of which begins with 0 or 255: those end a text and bound a prefix.
constexpr uint8_t kEndOfText = 0x00, kAboveAllCharacters = 0xFF;
constexpr uint8_t kTwoByteMark = 0x80, kThreeByteMark = 0xC0;
// Character 0x7F already needs two bytes: its short form, the value plus one, would be 0x80 and be
// read as the two-byte mark.
constexpr char16_t kOneByteLimit = kTwoByteMark - 1, kTwoByteLimit = 0x4000;
/// The first note of an index that has all parts of long words. Older ones may have any other value there.
constexpr uint64_t kWordsAreWhole = 0x576F726473556E63;  // "WordsUnc"
constexpr int32_t kBrowseChunk = 1024;
constexpr size_t kSinkBatch = 64;
/// Where each key has a leaf of its own, so many hold others up for some 20 milliseconds.
constexpr size_t kMergedAtOnce = 1024;
/// Changing so many takes some tenths of a second.
constexpr size_t kManyLeaves = size_t{1} << 13;
// An estimate for deferredTakesLong alone; nothing here depends on how full the leaves really are.
constexpr size_t kKeysInALeaf = 256;
/// After so many entries a search looks whether somebody waits to write.
constexpr uint32_t kSearchedAtOnce = 1 << 17;

/// So much of a log is written before the commit, as it would fill the memory during a long change. Where each leaf
/// gets many keys, the log pauses instead: most words enter the index meanwhile, and the commit writes the others.
constexpr size_t kLongLog = size_t{4} << 20;
constexpr size_t kMostKeysForEachNew = 4;

/// Waiting words leave the container so much room below its limit. Otherwise no deletion could be saved any more.
constexpr uint64_t kRoomForLogs = uint64_t{8} << 20;

/// The notes of the tree that name the logical files with waiting words: of those that are entering, and the others.
constexpr size_t kEnteringNote = 1, kPendingNote = 2;
constexpr uint64_t kLogMark = uint64_t{0x576F7264} << 32;  // "Word"

// A note without the mark in its upper half gives 0, so an empty note or a foreign value names no
// log. With the mark, the lower half is the file number: 0x576F726400000007 names file 7.
int32_t logNamedBy(uint64_t note) {
  return (note & ~uint64_t{UINT32_MAX}) == kLogMark ? static_cast<int32_t>(note) : 0;
}
uint64_t noteNaming(const WordLog& log) { return log.file() == 0 ? 0 : kLogMark | static_cast<uint32_t>(log.file()); }

// Comparing keys byte by byte gives the order of the characters, as the lead bytes of the three
// forms lie in rising ranges. The letter a (0x61) becomes 62, U+00E9 becomes 80 E9, and U+4E2D
// becomes C0 4E 2D. What exceeds kKeyLength characters is dropped without a sign, so a key of that
// length may stand for a longer text. Text that is folded already is passed without a map.
Key encodeCharacters(std::u16string_view text, const SortMap* map) {
  Key key;
  for (char16_t unit : text.substr(0, IStringIndex::kKeyLength)) {
    if (map) unit = map->weightOf(unit);
    const auto high = static_cast<uint8_t>(unit >> 8);
    const auto low = static_cast<uint8_t>(unit);
    if (unit < kOneByteLimit) {
      // Adding one keeps character 0 from becoming the byte that ends a text.
      key.add(static_cast<uint8_t>(low + 1));
    } else if (unit < kTwoByteLimit) {
      key.add(static_cast<uint8_t>(kTwoByteMark | high)).add(low);
    } else {
      key.add(kThreeByteMark).add(high).add(low);
    }
  }
  return key;
}

// Reverses encodeCharacters and stops before the record ID. The key must contain the end byte, as
// the loop has no other end. What comes out is the folded and perhaps cut text, not the one that
// was indexed.
void decodeText(Bytes key, std::u16string& text) {
  text.clear();
  size_t at = 0;
  const auto next = [&] { return numberAt<uint8_t>(key, at++); };
  for (uint8_t lead = next(); lead != kEndOfText; lead = next()) {
    if (lead < kTwoByteMark) {
      text += static_cast<char16_t>(lead - 1);
    } else {
      // The high byte is read in a statement of its own, because the operands of | may be
      // evaluated in either order and both would move the reading position.
      const int high = lead < kThreeByteMark ? lead - kTwoByteMark : next();
      text += static_cast<char16_t>(high << 8 | next());
    }
  }
}

/// The entry of a folded text in an index of words or suffixes.
Key keyOf(std::u16string_view foldedText, int32_t recordID) {
  return encodeCharacters(foldedText, nullptr).add(kEndOfText).add(static_cast<uint32_t>(recordID));
}

uint64_t hashOf(Bytes key) {
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(key.data()), key.size()});
}

/// A search through very many entries, portion by portion. Positions change when others write in between, so it goes on
/// behind the last key. An entry that stays is met just once.
class LongScan {
 public:
  // Holds a reference to the pointer of the index, not to the key set itself, so the scan must not
  // outlive the index.
  explicit LongScan(const std::unique_ptr<KeySet>& keys) : keys_(keys) {}

  bool isDone() const { return done_; }

  /// Until somebody waits to write. The range is as it is now.
  template <typename Visit>
  void goOn(uint32_t first, uint32_t end, Visit visit) {
    // If the last key was removed in the meantime, its place is already that of the next entry. If
    // it is still there, one more step passes it, so it is not visited twice.
    if (last_) {
      const auto [position, found] = keys_->find(*last_);
      first = std::max(first, position + (found ? 1 : 0));
    }
    do {
      // The inner minimum keeps the unsigned subtraction from wrapping when the place to go on
      // from lies behind the end. The count is 0 then, and the scan is done.
      const uint32_t count = std::min(end - std::min(first, end), kSearchedAtOnce);
      keys_->scan(first, count, visit);
      first += count;
      done_ = first >= end;
    } while (!done_ && !GivingWay::isDue());
    // Here first is at least 1, since a scan that is not done has just passed a full portion. The
    // key is copied because its position may be another one at the next call.
    if (!done_) keys_->scan(first - 1, 1, [&](Bytes key) { last_ = Key(key); });
  }

 private:
  const std::unique_ptr<KeySet>& keys_;
  std::optional<Key> last_;
  bool done_ = false;
};

/// Whether a text was cut to become this key, or is just as long.
bool isFull(Bytes key) {
  // A full key has at least one byte for each character, then the end byte and four bytes of
  // record ID. Shorter keys are sorted out here without counting characters.
  if (key.size() <= IStringIndex::kKeyLength + sizeof(uint32_t)) return false;
  size_t characters = 0;
  for (size_t at = 0; at < key.size() && key[at] != kEndOfText; ++characters) {
    at += key[at] < kTwoByteMark ? 1 : key[at] < kThreeByteMark ? 2 : 3;
  }
  return characters == IStringIndex::kKeyLength;
}

}  // namespace

void CStringIndex::onEmpty() {
  // The waiting words belong to the former entries. If they stayed, a later merge would bring them
  // into the new tree.
  dropWaiting();
  BTree::create(file()).setNotes({kWordsAreWhole});
  openHasValueList();
  if (hasValueList_) check(hasValueList_->clear());
}

void CStringIndex::onOpen() {
  // Without a sort map encodeCharacters would leave the characters unfolded, and searches would
  // miss the stored keys.
  check(setLanguage(language_));
  openHasValueList();
  keys_ = std::make_unique<BTree>(BTree::open(file()));
  takeUpWaiting();
}

// Needs the open tree, as its notes tell which files hold the words. Those that were entering
// start from their first word again, since the notes do not say how far the merge had come.
void CStringIndex::takeUpWaiting() {
  const BTree::Notes& notes = static_cast<BTree&>(*keys_).notes();
  const int32_t entering = logNamedBy(notes[kEnteringNote]), pending = logNamedBy(notes[kPendingNote]);
  if (entering != 0) {
    PendingWords words;
    enteringLog_.open(file().container(), entering, file().number(), words);
    entering_.emplace(std::move(words), kKeyLength);
  }
  if (pending != 0) pendingLog_.open(file().container(), pending, file().number(), pending_);
  if (entering != 0 || pending != 0) resumeDeferring();
}

// The notes have to agree with the log files: a name left behind after a log was discarded would
// make takeUpWaiting open a file that is gone. Changing a copy of the notes keeps the first one,
// which tells whether long words are whole.
void CStringIndex::nameLogs() {
  auto& tree = static_cast<BTree&>(*keys_);
  BTree::Notes notes = tree.notes();
  notes[kEnteringNote] = noteNaming(enteringLog_);
  notes[kPendingNote] = noteNaming(pendingLog_);
  tree.setNotes(notes, enteringLog_.file() != 0 || pendingLog_.file() != 0);
}

void CStringIndex::onDelete() {
  dropWaiting();
  if (const auto list = std::move(hasValueList_)) check(list->deleteFile());
  hasValueListFile_ = kNoHasValueList;
}

void CStringIndex::dropWaiting() {
  pending_ = {};
  entering_.reset();
  pendingLog_.discard(file().container());
  enteringLog_.discard(file().container());
}

bool CStringIndex::onDoSomeDeferred() { return mergeNext(kRoomForLogs); }

// Merges one portion and tells whether more is waiting. When nothing is entering, all pending
// words take that place together with their log, and pending_ starts empty for new changes. Older
// words thus enter completely before newer ones, which keeps a removal behind the addition that it
// undoes.
bool CStringIndex::mergeNext(uint64_t roomToLeave) {
  if (!entering_) {
    entering_.emplace(std::exchange(pending_, {}), kKeyLength);
    enteringLog_ = std::exchange(pendingLog_, {});
  }
  try {
    mergeSome(*entering_, roomToLeave);
  } catch (...) {
    // Words already taken from entering_ may not have reached the tree when an error interrupts
    // the portion, so the next attempt goes through all of them again.
    entering_->startAgain();
    throw;
  }
  if (entering_->isAtEnd()) {
    entering_.reset();
    enteringLog_.discard(file().container());
    nameLogs();
  }
  return entering_ || !pending_.isEmpty();
}

bool CStringIndex::doesDeferredBeforeCommit() const {
  // Up to kMergedAtOnce keys fit in about one portion, so merging them directly spares the commit
  // writing a log for them.
  const bool isLittle = !entering_ && pending_.keyCount() <= kMergedAtOnce;
  return isLittle && pendingLog_.hasUnsaved();
}

bool CStringIndex::onSaveDeferred() {
  try {
    if (entering_) enteringLog_.save(file().container(), file().number(), entering_->words());
    pendingLog_.save(file().container(), file().number(), pending_);
    nameLogs();
  } catch (const StorageError& error) {
    // These faults mean that a log could not be stored. Any other error is passed on, as merging
    // would not help against it.
    constexpr std::array kNoRoomForLog{Fault::kTooManyLogicalFiles, Fault::kContainerTooLarge, Fault::kFileTooLarge};
    if (std::ranges::find(kNoRoomForLog, error.fault()) == kNoRoomForLog.end()) throw;
    joinWaiting();
    // No room is held back in this case: without a log, the words can only be kept by entering the
    // tree now.
    while (mergeNext(0)) {
    }
  }
  return entering_ || !pending_.isEmpty();
}

/// For a container without room for logs. The index needs none for words that leave it, nor for those that a record has
/// lost again before they had entered.
void CStringIndex::joinWaiting() {
  if (entering_) {
    // The pending changes are repeated on top of the entering ones, because they are newer. In the
    // other order, a word that was added and later removed would come back.
    PendingWords all = entering_->words();
    pending_.repeat([&](auto direction, const auto& word, auto entries, uint32_t record) {
      all.note(direction, word, entries, static_cast<int32_t>(record));
    });
    pending_ = std::move(all);
    entering_.reset();
  }
  enteringLog_.discard(file().container());
  pendingLog_.discard(file().container());
  pendingLog_.pause();
}

bool CStringIndex::deferredTakesLong() const {
  const size_t keys = pending_.keyCount() + (entering_ ? entering_->words().keyCount() : 0);
  // Estimates the leaves that change: no more than there are keys, and no more than the tree has.
  // With 10,000 waiting keys and 1,000,000 stored ones it is 1,010,000 / 256 = 3,945, which is not
  // long. With 4,000,000 stored ones it is 10,000, which exceeds 8,192.
  return std::min(keys, (keys_->count() + keys) / kKeysInALeaf) > kManyLeaves;
}

void CStringIndex::mergeSome(EnteringWords& words, uint64_t roomToLeave) {
  auto& tree = static_cast<BTree&>(*keys_);
  KeyList gone;
  KeyList come;
  PendingWords::Changes changes;
  // The limit is checked between texts only, so a text that many records share may exceed it. The
  // changes of one text are not split over two portions.
  while (!words.isAtEnd() && gone.size() + come.size() < kMergedAtOnce) {
    Key key = encodeCharacters(words.takeText(changes), nullptr).add(kEndOfText);
    const size_t valueSize = key.bytes().size();
    const auto keyOf = [&](uint32_t record) -> const Key& {
      // One key serves all records of the text: the former record ID is cut off and the next one
      // put in its place. The reference is therefore good only until the next call.
      key.truncate(valueSize);
      return key.add(record);
    };
    // A record in both lists has lost the word and got it again, so its entry may stay. With 3 and
    // 5 removed and 5 and 9 added, 3 goes, 9 comes, and 5 comes only if the tree lacks it. The
    // binary searches need both lists in ascending order.
    for (const uint32_t record : changes.removed) {
      if (!std::ranges::binary_search(changes.added, record)) gone.add(keyOf(record));
    }
    for (const uint32_t record : changes.added) {
      const bool mayBeThere = std::ranges::binary_search(changes.removed, record);
      if (!mayBeThere || !tree.find(keyOf(record)).found) come.add(keyOf(record));
    }
  }
  // Removals come before the check for room, so deletions get through even when the additions of
  // the same portion are refused.
  tree.removeSorted(gone);
  if (come.size() > 0) require(file().container().roomToGrow() >= roomToLeave, Fault::kContainerTooLarge);
  tree.insertSorted(come);
}

void CStringIndex::openHasValueList() {
  // Also called when the list is open already, as by onEmpty on an index in use, and then keeps
  // it. An index without such a list has no positive file number.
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

// The end byte separates a text from longer ones that begin with it and puts it in front of them.
Key CStringIndex::valueOf(std::u16string_view text) const { return encodeCharacters(text, sortMap_).add(kEndOfText); }

HRESULT CStringIndex::findFirst(std::u16string_view text, int32_t* position, bool* exact) {
  return findFirstOf(valueOf(text), position, exact);
}

HRESULT CStringIndex::findLast(std::u16string_view text, int32_t* position, bool* exact) {
  return findLastOf(valueOf(text), position, exact);
}

HRESULT CStringIndex::findPrefix(std::u16string_view text, int32_t* first, int32_t* end) {
  return reading([&] {
    // Without the end byte the key lies before all texts that begin like this; with 0xFF behind
    // it, it lies after them, since no character starts with more than 0xC0. For "ab" the range
    // goes from 62 63 to 62 63 FF.
    Key prefix = encodeCharacters(text, sortMap_);
    *first = static_cast<int32_t>(keys_->find(prefix).position);
    *end = static_cast<int32_t>(keys_->find(prefix.add(kAboveAllCharacters)).position);
  });
}

HRESULT CStringIndex::findSpellings(const SoughtText& text, std::vector<std::u16string>* spellings, bool* undecided) {
  return reading([&] {
    SoughtText::Spellings found = spellingsOf(text);
    *spellings = std::move(found.texts);
    *undecided = found.areCut;
  });
}

SoughtText::Spellings CStringIndex::spellingsOf(const SoughtText& text) const {
  std::u16string value;
  // Answers from a single lookup which character comes next. With "caf" as the start and the end
  // allowed, the first key from there on may be "caf" itself, which gives kEnd, or "cafe", which
  // gives e. A key that does not begin with the start shows that nothing follows it.
  const auto follower = [&](std::u16string_view start, int32_t lowest) -> std::optional<int32_t> {
    // Keys are cut at this length, so a longer start would never be found at the beginning of a
    // stored text.
    start = start.substr(0, kKeyLength);
    Key key = encodeCharacters(start, nullptr);
    if (lowest != SoughtText::kEnd) {
      const auto unit = static_cast<char16_t>(lowest);
      key.addBytes(encodeCharacters({&unit, 1}, nullptr));
    }
    const std::optional<Key> found = static_cast<const BTree&>(*keys_).firstFrom(key);
    if (found) decodeText(*found, value);
    if (!found || !value.starts_with(start)) return std::nullopt;
    return value.size() == start.size() ? SoughtText::kEnd : value[start.size()];
  };
  return text.spellingsAmong(follower);
}

HRESULT CStringIndex::findContaining(const SoughtText& part, std::vector<int32_t>* containing,
                                     std::vector<int32_t>* undecided) {
  std::u16string value;
  const auto visit = [&](Bytes key) {
    decodeText(key, value);
    const bool found = part.isIn(value);
    // A text of full length may have lost its end, and the part could have been there. Such
    // records are reported as undecided, for the caller to look at the whole text.
    if (found || value.size() == kKeyLength) (found ? containing : undecided)->push_back(recordOf(key));
  };
  return guarded([&] {
    // Each portion is a reading of its own, and writers get their turn in between. The range is
    // taken anew each time because the number of keys may have changed.
    for (LongScan scan(keys_); !scan.isDone(); GivingWay::toWriters()) {
      check(reading([&] { scan.goOn(0, keys_->count(), visit); }));
    }
  });
}

HRESULT CStringIndex::findCutTexts(int32_t position, int32_t count, std::vector<std::pair<int32_t, int32_t>>* runs) {
  return reading([&] {
    // Collects runs of neighbouring entries with the same full key, as pairs of first position and
    // end. If 10 holds A, 11 and 12 hold B and 13 holds C, the runs are 10 to 11, 11 to 13 and 13
    // to 14. Another A at position 9 then widens the first to 9 to 11, while C is dropped if it
    // stays alone.
    runs->clear();
    const auto valueIn = [](Bytes key) { return key.first(key.size() - sizeof(uint32_t)); };
    Key last;
    last.truncate(0);
    int32_t end = position;
    keys_->scan(position, count, [&](Bytes key) {
      const int32_t at = end++;
      if (!isFull(key)) return;
      const bool goesOn = !runs->empty() && runs->back().second == at && compareKeys(valueIn(key), last) == 0;
      if (goesOn) return static_cast<void>(++runs->back().second);
      // The first may have begun before, so it is kept until that is known.
      if (!runs->empty() && runs->back().first > position && runs->back().second - runs->back().first == 1) {
        runs->pop_back();
      }
      runs->emplace_back(at, end);
      last = Key(valueIn(key));
    });
    if (runs->empty()) return;
    const auto makeWhole = [&](std::pair<int32_t, int32_t>& run) {
      Key bound;
      keys_->scan(run.first, 1, [&](Bytes key) { bound = Key(valueIn(key)); });
      run.first = static_cast<int32_t>(keys_->find(bound).position);
      // The highest record ID with one more byte behind it lies after all entries of this text and
      // before the next text.
      run.second = static_cast<int32_t>(keys_->find(bound.add(UINT32_MAX).add(kAboveAllCharacters)).position);
    };
    // Only the outer runs can reach beyond the scanned positions; those between them are bounded
    // by other entries on both sides.
    makeWhole(runs->front());
    if (runs->size() > 1) makeWhole(runs->back());
    std::erase_if(*runs, [](const auto& run) { return run.second - run.first == 1; });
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

// Whole words are bounded by the end byte and the highest record ID, so "car" does not include
// "card". Otherwise all words with this beginning are in the range.
std::pair<uint32_t, uint32_t> CStringIndex::rangeOf(std::u16string_view text, bool wholeWords) const {
  Key key = encodeCharacters(text, sortMap_);
  if (wholeWords) key.add(kEndOfText);
  const uint32_t first = keys_->find(key).position;
  if (wholeWords) key.add(UINT32_MAX);  // the highest record ID
  return {first, keys_->find(key.add(kAboveAllCharacters)).position};
}

HRESULT CStringIndex::countWords(const SoughtText& text, int64_t* entries) {
  return readingBehind([&] {
    *entries = 0;
    // Counts entries of the tree, not records: a record with two matching words counts twice, and
    // words that still wait are left out. Cut spellings are counted as beginnings, so the number
    // may be too high for them.
    const auto [spellings, areCut] = spellingsOf(text);
    for (const std::u16string& spelling : spellings) {
      const auto [first, end] = rangeOf(spelling, text.isWhole() && !areCut);
      *entries += end - first;
    }
  });
}

HRESULT CStringIndex::findWords(const SoughtText& text, std::vector<int32_t>* records, bool* undecided) {
  records->clear();
  return guarded([&] {
    SoughtText::Spellings spellings;
    size_t next = 0;
    std::optional<LongScan> scan;
    const auto readPortion = [&](std::vector<int32_t>& portion) {
      // The spellings are sought once, in the first portion, and next counts through them. Their
      // ranges are determined again in each portion, as writes in between move the positions.
      if (!scan) {
        spellings = spellingsOf(text);
        scan.emplace(keys_);
      }
      while (next < spellings.texts.size()) {
        const auto [first, end] = rangeOf(spellings.texts[next], text.isWhole() && !spellings.areCut);
        if (portion.empty()) portion.reserve(end - first);
        scan->goOn(first, end, [&](Bytes key) { portion.push_back(recordOf(key)); });
        if (!scan->isDone()) break;
        // The next spelling needs a new scan, since the old one would go on behind the last key of
        // the spelling before.
        scan.emplace(keys_);
        ++next;
      }
      // Done in the same reading as the scan, so that no word can move from the waiting ones into
      // the tree between the two steps. Each portion adds the waiting records again, so a record
      // may be in the result several times.
      addWaiting(text, portion);
    };
    // Runs once even if the tree has no spelling of the text, because matching words may still be
    // waiting.
    do {
      // Words that wait may enter the index between two portions, in front of the next one.
      std::vector<int32_t> portion;
      check(readingBehind([&] { readPortion(portion); }));
      if (records->empty()) {
        records->swap(portion);
      } else {
        records->insert(records->end(), portion.begin(), portion.end());
      }
      GivingWay::toWriters();
    } while (next < spellings.texts.size());
    setOptional(undecided, spellings.areCut);
  });
}

HRESULT CStringIndex::findWordAmong(const SoughtText& word, std::span<const int32_t> among,
                                    std::vector<int32_t>* records, bool* undecided) {
  return readingBehind([&] {
    records->clear();
    const auto [spellings, areCut] = spellingsOf(word);
    for (const std::u16string& spelling : spellings) {
      const auto [first, end] = rangeOf(spelling, !areCut);
      // Takes the cheaper way: 50 entries against 1,000 given records are scanned, while 100,000
      // entries against 20 records take 20 lookups. A scan may also return records that are not
      // among the given ones. Cut spellings have to be scanned, as a lookup needs the whole word.
      if (areCut || end - first <= among.size()) {
        keys_->scan(first, end - first, [&](Bytes key) { records->push_back(recordOf(key)); });
      } else {
        const Key value = valueOf(spelling);
        std::ranges::copy_if(among, std::back_inserter(*records),
                             [&](int32_t id) { return keys_->find(withRecord(value, id)).found; });
      }
    }
    addWaiting(word, *records);
    setOptional(undecided, areCut);
  });
}

/// Brings what a search has found in the tree up to date.
void CStringIndex::addWaiting(const SoughtText& text, std::vector<int32_t>& records) const {
  const auto apply = [&](const PendingWords& words) {
    const auto [removed, added] = words.changesOf(text);
    // A record loses all words of its text at once, so none of those that it still has here counts.
    const auto isRemoved = [&](int32_t id) { return std::ranges::binary_search(removed, static_cast<uint32_t>(id)); };
    if (!removed.empty()) std::erase_if(records, isRemoved);
    records.insert(records.end(), added.begin(), added.end());
  };
  // The entering words are older. If they add record 7 and the pending ones remove it, it is gone
  // at the end, as it should be.
  if (entering_) apply(entering_->words());
  apply(pending_);
}

template <typename Work>
void CStringIndex::forEachWord(std::u16string_view text, Split split, Work work) const {
  const auto nextWord = split == Split::kWords      ? getNextWord
                        : split == Split::kSuffixes ? getNextUncutWord
                                                    : getNextPlatformWord;
  std::u16string_view word;
  for (size_t position = 0; nextWord(text, position, word);) work(foldText(word, sortMap_));
}

/// Changes wait in memory. They are merged when nobody writes, or between the writes when they become many.
HRESULT CStringIndex::changeWords(const std::function<void()>& work) {
  return deferring([&] {
    // Comes before the work, so that the change finds room in pending_. The log is looked at
    // afterwards, when it contains the new notes.
    mergeWhenTooMuchWaits();
    work();
    shortenLog();
    if (pending_.isNearlyFull()) owner()->doDeferredSoon();
  });
}

/// A change that failed here would be half made. Without room the words go on waiting, and the next commit reports it.
void CStringIndex::mergeWhenTooMuchWaits() {
  try {
    while (pending_.isFull() || mayOutgrowContainer()) {
      const bool isLargeChange = pendingLog_.isPaused();
      // A long change with a paused log merges everything at once. Otherwise the loop stops as
      // soon as the pending words have moved on to the entering ones.
      while (onDoSomeDeferred() && isLargeChange) {
      }
      // The merge has replaced the log by a new one, which is not paused yet.
      if (isLargeChange) pendingLog_.pause();
    }
  } catch (const StorageError& error) {
    if (!isLackOfRoom(error.fault())) throw;
  }
}

/// Close to the limit of the container the words enter early, so that the records that it still takes leave it room for
/// deletions.
bool CStringIndex::mayOutgrowContainer() const {
  constexpr uint64_t kShareOfRoom = 4;  // leaves are not full, and other indexes have waiting words too
  const uint64_t bytes = pending_.bytesOfNewKeys() + (entering_ ? entering_->words().bytesOfNewKeys() : 0);
  const uint64_t room = file().container().roomToGrow();
  // With 10 MiB of waiting keys and 30 MiB of room, 40 exceeds 30 and the words enter now. At 8
  // MiB of room or less the answer is no, since merging additions would leave too little and the
  // caller would try in vain.
  return kShareOfRoom * bytes > room && room > kRoomForLogs;
}

/// Keeps the log from filling the memory during a long change.
void CStringIndex::shortenLog() {
  if (pendingLog_.unsavedBytes() < kLongLog) return;
  // With 1,000,000 keys in the tree, the log pauses from 250,000 waiting keys on. Below that, its
  // unsaved part is written now, and the notes name the file only when onSaveDeferred runs.
  if (pending_.keyCount() >= keys_->count() / kMostKeysForEachNew) return pendingLog_.pause();
  try {
    pendingLog_.save(file().container(), file().number(), pending_);
  } catch (const StorageError& error) {
    const bool isLeftToCommit = error.fault() == Fault::kTooManyLogicalFiles || isLackOfRoom(error.fault());
    if (!isLeftToCommit) throw;
  }
}

void CStringIndex::note(PendingWords::Direction direction, std::u16string foldedWord, PendingWords::Entries entries,
                        int32_t recordID) {
  // The log comes first, because the next line moves the word away.
  pendingLog_.note(direction, foldedWord, entries, recordID);
  pending_.note(direction, std::move(foldedWord), entries, recordID);
}

HRESULT CStringIndex::addWordSuffixes(std::u16string_view text, int32_t recordID) {
  return changeWords([&] {
    forEachWord(text, Split::kSuffixes, [&](std::u16string word) {
      note(PendingWords::Direction::kComes, std::move(word), PendingWords::Entries::kAllSuffixes, recordID);
    });
  });
}

HRESULT CStringIndex::removeWordSuffixes(std::u16string_view text, int32_t recordID) {
  // Must see the whole text, as the parts of a long word can be found only before it is split in
  // the present way.
  if (FAILED(removeSuffixesOfCutWords(text, recordID))) return E_FAIL;
  return changeWords([&] {
    forEachWord(text, Split::kSuffixes, [&](std::u16string word) {
      note(PendingWords::Direction::kGoes, std::move(word), PendingWords::Entries::kAllSuffixes, recordID);
    });
  });
}

HRESULT CStringIndex::removeSuffixesOfCutWords(std::u16string_view text, int32_t recordID) {
  bool mayHoldThem = false;
  // The note is read only if the text has a word that would be cut. This also ends the recursion
  // through removeWordSuffixes, once a part needs no further cut.
  if (countWordCuts(text) == 0 || FAILED(lacksPartsOfLongWords(&mayHoldThem)) || !mayHoldThem) return S_OK;
  std::u16string_view part;
  for (size_t position = 0; getNextPlatformWord(text, position, part);) {
    if (FAILED(removeWordSuffixes(part, recordID))) return E_FAIL;
  }
  return S_OK;
}

HRESULT CStringIndex::lacksPartsOfLongWords(bool* lacks) {
  return readingBehind([&] { *lacks = static_cast<const BTree&>(*keys_).notes().front() != kWordsAreWhole; });
}

HRESULT CStringIndex::findLongWords(std::vector<int32_t>* records) {
  return reading([&] {
    // A record may have several long words, or several full suffixes of one, and is to be reported
    // once. The order of the records is not defined.
    std::unordered_set<int32_t> found;
    keys_->scan(0, keys_->count(), [&](Bytes key) {
      if (isFull(key)) found.insert(recordOf(key));
    });
    records->assign(found.begin(), found.end());
  });
}

HRESULT CStringIndex::setHasPartsOfLongWords() {
  return changing([&] {
    auto& tree = static_cast<BTree&>(*keys_);
    // The notes are changed as a whole, so the names of the logs have to be carried over.
    BTree::Notes notes = tree.notes();
    notes.front() = kWordsAreWhole;
    tree.setNotes(notes);
  });
}

HRESULT CStringIndex::addWords(std::u16string_view text, int32_t recordID) {
  return changeWords([&] {
    forEachWord(text, Split::kWords, [&](std::u16string word) {
      note(PendingWords::Direction::kComes, std::move(word), PendingWords::Entries::kWholeWord, recordID);
    });
  });
}

bool CStringIndex::hasWord(const std::u16string& foldedWord, PendingWords::Entries entries, int32_t recordID) const {
  const auto isAddedBy = [&](const PendingWords& words) { return words.isAdded(foldedWord, entries, recordID); };
  if (isAddedBy(pending_) || (entering_ && isAddedBy(entering_->words()))) return true;
  // With suffixes, "tree" needs the four entries tree, ree, ee and e, and a single one that is
  // missing makes the answer no.
  const size_t count = entries == PendingWords::Entries::kWholeWord ? 1 : foldedWord.size();
  return std::ranges::all_of(std::views::iota(size_t{0}, count), [&](size_t start) {
    return keys_->find(keyOf(std::u16string_view(foldedWord).substr(start), recordID)).found;
  });
}

HRESULT CStringIndex::sumUpWords(std::u16string_view text, int32_t recordID, bool suffixes, uint64_t* sum) {
  return readingBehind([&] {
    std::vector<uint64_t> hashes;
    forEachWord(text, suffixes ? Split::kSuffixes : Split::kWords, [&](const std::u16string& word) {
      for (size_t start = 0; start < (suffixes ? word.size() : 1); ++start) {
        // Hashes the very keys that the tree would have for the record, which makes the sum
        // comparable with that of sumUpEntries. Adding does not depend on the order, and an
        // overflow wraps in both sums alike.
        hashes.push_back(hashOf(keyOf(std::u16string_view(word).substr(start), recordID)));
      }
    });
    // Words repeat, and end alike.
    std::ranges::sort(hashes);
    // The tree holds each key once, so equal ones may count only once. "sing" and "ring" give
    // eight suffixes but five different keys, as ing, ng and g are shared.
    hashes.erase(std::unique(hashes.begin(), hashes.end()), hashes.end());
    *sum = std::accumulate(hashes.begin(), hashes.end(), *sum);
  });
}

HRESULT CStringIndex::sumUpEntries(uint64_t* sum, bool* mayDiffer) {
  {
    const ErrorSilencer thereMayBeNoRoom;
    // The result is not checked: if the words cannot enter for lack of room, the sum is still
    // made, and mayDiffer tells that some are waiting.
    checkUsable();  // which also brings the waiting words into the tree
  }
  return readingBehind([&] {
    keys_->scan(0, keys_->count(), [&](Bytes key) { *sum += hashOf(key); });
    const bool isOlder = static_cast<const BTree&>(*keys_).notes().front() != kWordsAreWhole;
    *mayDiffer = isOlder || entering_ || !pending_.isEmpty();
  });
}

HRESULT CStringIndex::hasWords(std::u16string_view text, int32_t recordID, bool suffixes) {
  return readingBehind([&] {
    const auto entries = suffixes ? PendingWords::Entries::kAllSuffixes : PendingWords::Entries::kWholeWord;
    const auto hasAll = [&](Split split) {
      bool allFound = true;
      forEachWord(text, split,
                  [&](const std::u16string& word) { allFound = allFound && hasWord(word, entries, recordID); });
      return allFound;
    };
    // The second way of splitting is tried only if the first one lacks a word, and one of them has
    // to find all words by itself.
    check(hasAll(suffixes ? Split::kSuffixes : Split::kWords) || hasAll(Split::kPlatformWords));
  });
}

HRESULT CStringIndex::removeWords(std::u16string_view text, int32_t recordID) {
  return changeWords([&] {
    bool allFound = true;
    const auto remove = [&](std::u16string word) {
      note(PendingWords::Direction::kGoes, std::move(word), PendingWords::Entries::kWholeWord, recordID);
    };
    // All words are looked up before the first removal is noted. Otherwise a word that occurs
    // twice could be missed the second time because of its own removal.
    forEachWord(text, Split::kWords, [&](const std::u16string& word) {
      allFound = allFound && hasWord(word, PendingWords::Entries::kWholeWord, recordID);
    });
    forEachWord(text, Split::kWords, remove);
    // Older catalogs split their words as the base library does.
    if (!allFound) forEachWord(text, Split::kPlatformWords, remove);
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
      // The position moves past rejected entries too, so a later call goes on exactly behind the
      // last one that was looked at.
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
      // The texts of entries are folded already, as browseEntries delivers them, so no sort map is
      // applied.
      keys.add(withRecord(encodeCharacters(entry.text, nullptr).add(kEndOfText), entry.recordID));
    }
    check(addKeys(keys));
  });
}

HRESULT CStringIndex::copyFrom(ISortedIndex* source) {
  // The list belongs to the former contents, so the index lets go of it and its number before it
  // takes over other entries.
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
  // The map is loaded before anything changes, so a failure leaves language and order as they
  // were. Stored keys are not converted: they keep the weights that they were made with.
  const SortMap* map = loadSortMap(language);
  if (!map) return E_FAIL;
  language_ = language;
  sortMap_ = map;
  return S_OK;
}
