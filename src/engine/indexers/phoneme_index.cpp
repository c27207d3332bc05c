#include "engine/indexers/phoneme_index.h"

#include <numeric>

#include "engine/indexers/phoneme_data.h"
#include "engine/storage/progress_meter.h"

using namespace storage;

namespace {

constexpr uint32_t kMagic = "pidx"_fcc;
constexpr size_t kWord = sizeof(uint32_t);
constexpr size_t kHeaderWords = 4;
constexpr size_t kBigrams = kPhonemeCodeCount * kPhonemeCodeCount;
/// A table's size and key come before its counts.
constexpr size_t kFirstCountWord = 2;
constexpr int32_t kBrowseRun = 512;
constexpr int32_t kAbsent = -1;

uint64_t entryOffset(int64_t position) { return kHeaderWords * kWord + position * sizeof(IPhonemeIndex::Entry); }

bool areCodes(Bytes codes) { return !codes.empty() && std::ranges::max(codes) < kPhonemeCodeCount; }

std::vector<uint8_t> makeBigramTable(uint32_t key, Bytes codes) {
  const auto bigramAt = [&](size_t i) { return codes[i] * kPhonemeCodeCount + codes[i + 1]; };
  std::vector<uint32_t> positions(codes.size() - 1);
  std::iota(positions.begin(), positions.end(), 0);
  std::ranges::stable_sort(positions, {}, bigramAt);

  std::vector<uint32_t> words(kFirstCountWord + kBigrams);
  for (const uint32_t position : positions) ++words[kFirstCountWord + bigramAt(position)];
  words.insert(words.end(), positions.begin(), positions.end());
  words.push_back(0);  // reserved
  words[0] = static_cast<uint32_t>(words.size() * kWord);
  words[1] = key;

  std::vector<uint8_t> table(words[0]);
  for (size_t i = 0; i < words.size(); ++i) store(&table[i * kWord], words[i]);
  return table;
}

}  // namespace

std::vector<uint32_t> CPhonemeIndex::readWords(uint64_t offset, size_t count) const {
  std::vector<uint8_t> bytes(count * kWord);
  file().read(offset, bytes);
  std::vector<uint32_t> words(count);
  for (size_t i = 0; i < count; ++i) words[i] = load<uint32_t>(&bytes[i * kWord], file().container().byteOrder());
  return words;
}

void CPhonemeIndex::writeWords(uint64_t offset, std::span<const uint32_t> words) {
  std::vector<uint8_t> bytes(words.size_bytes());
  for (size_t i = 0; i < words.size(); ++i) store(&bytes[i * kWord], words[i], file().container().byteOrder());
  file().write(offset, bytes);
}

std::vector<IPhonemeIndex::Entry> CPhonemeIndex::readEntries(int32_t position, int32_t count) const {
  require(position >= 0, Fault::kBadArgument);
  std::vector<Entry> entries(std::max(0, std::min(count, count_ - position)));
  if (entries.empty()) return entries;
  const std::vector<uint32_t> words = readWords(entryOffset(position), 2 * entries.size());
  for (size_t i = 0; i < entries.size(); ++i) entries[i] = {words[2 * i], words[2 * i + 1]};
  return entries;
}

void CPhonemeIndex::writeEntries(int32_t position, std::span<const Entry> entries) {
  std::vector<uint32_t> words;
  for (const Entry& entry : entries) words.insert(words.end(), {entry.key, entry.offset});
  writeWords(entryOffset(position), words);
}

void CPhonemeIndex::saveHeader() {
  writeWords(0, std::array{static_cast<uint32_t>(count_), dataPage_, dataSize_, kMagic});
  file().setPages(static_cast<int32_t>(dataPage_ + divideUp(dataSize_, kPageSize)));
}

void CPhonemeIndex::onEmpty() {
  count_ = 0;
  dataPage_ = 1;
  dataSize_ = 0;
  saveHeader();
}

void CPhonemeIndex::onOpen() {
  const std::vector<uint32_t> header = readWords(0, kHeaderWords);
  require(header.back() == kMagic, Fault::kNotAPhonemeIndex);
  dataPage_ = header[1];
  dataSize_ = header[2];
  require(header[0] <= INT32_MAX && entryOffset(header[0]) <= dataStart() && dataStart() + dataSize_ <= file().size(),
          Fault::kDamaged);
  count_ = static_cast<int32_t>(header[0]);
}

int32_t CPhonemeIndex::countBelow(uint64_t key) const {
  int32_t low = 0;
  for (int32_t high = count_; low < high;) {
    const int32_t middle = std::midpoint(low, high);
    if (readEntries(middle, 1).front().key < key) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low;
}

bool CPhonemeIndex::holdsAt(int32_t position, uint32_t key) const {
  return position >= 0 && position < count_ && readEntries(position, 1).front().key == key;
}

void CPhonemeIndex::placeDataAfter(int32_t entries) {
  const auto page = static_cast<uint32_t>(divideUp(entryOffset(entries), kPageSize));
  if (page == dataPage_) return;
  if (dataSize_ > 0) file().move(dataStart(), dataSize_, (int64_t{page} - dataPage_) * kPageSize);
  dataPage_ = page;
}

HRESULT CPhonemeIndex::getTableSize(int32_t* bytes) {
  return reading([&] { *bytes = static_cast<int32_t>(entryOffset(count_)); });
}

HRESULT CPhonemeIndex::count(int32_t* entries) {
  return reading([&] { *entries = count_; });
}

HRESULT CPhonemeIndex::getDataStartPage(int32_t* page) {
  return reading([&] { *page = static_cast<int32_t>(dataPage_); });
}

HRESULT CPhonemeIndex::findFirstKey(int32_t key, int32_t* position, bool* exact) {
  return reading([&] {
    const int32_t first = countBelow(static_cast<uint32_t>(key));
    setOptional(position, first);
    setOptional(exact, holdsAt(first, key));
  });
}

HRESULT CPhonemeIndex::findLastKey(int32_t key, int32_t* position, bool* exact) {
  return reading([&] {
    const int32_t last = countBelow(uint64_t{static_cast<uint32_t>(key)} + 1) - 1;
    setOptional(position, last);
    setOptional(exact, holdsAt(last, key));
  });
}

HRESULT CPhonemeIndex::findKey(int32_t key, int32_t* position) {
  bool exact = false;
  const HRESULT result = findFirstKey(key, position, &exact);
  if (!exact) setOptional(position, kAbsent);
  return result;
}

HRESULT CPhonemeIndex::readKeys(int32_t position, int32_t* count, Entry* keys) {
  return reading([&] {
    for (const Entry& entry : readEntries(position, std::exchange(*count, 0))) keys[(*count)++] = {entry.key, 0};
  });
}

HRESULT CPhonemeIndex::readTableOffsets(int32_t position, int32_t* count, uint32_t* offsets) {
  return reading([&] {
    for (const Entry& entry : readEntries(position, std::exchange(*count, 0))) offsets[(*count)++] = entry.offset;
  });
}

HRESULT CPhonemeIndex::insertTable(int32_t key, Data table, int32_t* position) {
  return changing([&] {
    require(table.size() >= kWord && load<uint32_t>(table.data()) == table.size(), Fault::kBadArgument);
    require(table.size() <= UINT32_MAX - dataSize_, Fault::kContainerTooLarge);
    const int32_t place = countBelow(static_cast<uint32_t>(key));
    setOptional(position, place);
    if (holdsAt(place, key)) return;

    placeDataAfter(count_ + 1);
    if (place < count_) file().move(entryOffset(place), (count_ - place) * sizeof(Entry), sizeof(Entry));
    file().write(dataStart() + dataSize_, table);
    writeEntries(place, std::array{Entry{static_cast<uint32_t>(key), dataSize_}});
    ++count_;
    dataSize_ += static_cast<uint32_t>(table.size());
    saveHeader();
  });
}

HRESULT CPhonemeIndex::removeKey(int32_t key, int32_t* position) {
  return changing([&] {
    const int32_t place = countBelow(static_cast<uint32_t>(key));
    if (!holdsAt(place, key)) return setOptional(position, kAbsent);
    setOptional(position, place);

    std::vector<Entry> entries = readEntries(0, count_);
    const uint32_t offset = entries[place].offset;
    std::array<uint8_t, kWord> head;
    file().read(dataStart() + offset, head);
    const auto size = load<uint32_t>(head.data());
    const uint64_t end = uint64_t{offset} + size;
    require(end <= dataSize_, Fault::kDamaged);

    entries.erase(entries.begin() + place);
    for (Entry& entry : entries) {
      if (entry.offset > offset) entry.offset -= size;
    }
    writeEntries(0, entries);
    if (end < dataSize_) file().move(dataStart() + end, dataSize_ - end, -int64_t{size});
    dataSize_ -= size;
    placeDataAfter(--count_);
    saveHeader();
  });
}

HRESULT CPhonemeIndex::insertCodes(int32_t key, Data codes, int32_t* position) {
  return areCodes(codes) ? insertTable(key, makeBigramTable(key, codes), position) : E_FAIL;
}

HRESULT CPhonemeIndex::insertData(int32_t key, Data data, int32_t* position) {
  return insertCodes(key, parsePhonemeData(data), position);
}

HRESULT CPhonemeIndex::replaceData(int32_t key, Data oldData, Data newData, int32_t* position) {
  const std::vector<uint8_t> codes = parsePhonemeData(newData);
  if (codes.empty() || parsePhonemeData(oldData).empty()) return E_FAIL;
  if (!dataDiffers(oldData, newData)) return findKey(key, position);
  return FAILED(removeKey(key, nullptr)) ? E_FAIL : insertCodes(key, codes, position);
}

HRESULT CPhonemeIndex::browseEntries(IndexEntryFilter& filter, double timeLimitSeconds, const EntrySink& sink,
                                     int32_t* position, bool* done) {
  return guarded([&] {
    const TimeBudget budget(timeLimitSeconds);
    const int32_t wanted = filter.wantedCount();
    int32_t accepted = 0;
    do {
      std::vector<Entry> run, batch;
      check(reading([&] { run = readEntries(*position, kBrowseRun); }));
      for (size_t i = 0; i < run.size() && accepted < wanted; ++i, ++*position) {
        if (!filter.accepts(static_cast<int32_t>(run[i].offset))) continue;
        batch.push_back(run[i]);
        ++accepted;
      }
      check(batch.empty() || sink(batch));
      *done = accepted >= wanted || run.size() < kBrowseRun;
    } while (!*done && !(accepted > 0 && budget.isSpent()));
  });
}

HRESULT CPhonemeIndex::appendEntries(std::span<const Entry> entries) {
  return changing([&] {
    require(entryOffset(count_ + std::ssize(entries)) <= dataStart(), Fault::kBadArgument);
    writeEntries(count_, entries);
    count_ += static_cast<int32_t>(entries.size());
    saveHeader();
  });
}

HRESULT CPhonemeIndex::sortEntries() {
  return changing([&] {
    std::vector<Entry> entries = readEntries(0, count_);
    std::ranges::sort(entries);
    entries.erase(std::unique(entries.begin(), entries.end()), entries.end());
    writeEntries(0, entries);
    count_ = static_cast<int32_t>(entries.size());
    saveHeader();
  });
}

HRESULT CPhonemeIndex::checkEntries(bool* ascending) {
  return reading([&] {
    const std::vector<Entry> entries = readEntries(0, count_);
    *ascending = std::ranges::adjacent_find(entries, std::greater_equal()) == entries.end();
  });
}

HRESULT CPhonemeIndex::searchData(Data data, int32_t* matches) { return searchCodes(parsePhonemeData(data), matches); }

HRESULT CPhonemeIndex::searchCodes(Data codes, int32_t* matches) {
  *matches = 0;
  return reading([&] { check(areCodes(codes)); });
}

HRESULT CPhonemeIndex::parseData(Data data, std::vector<uint8_t>* codes) {
  *codes = parsePhonemeData(data);
  return toResult(!codes->empty());
}

bool CPhonemeIndex::dataDiffers(Data first, Data second) { return !std::ranges::equal(first, second); }
