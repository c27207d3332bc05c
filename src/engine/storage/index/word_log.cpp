/*
 * Turns changes of words into compact batches and appends them to a logical file, from which they
 * can be noted again after a reopening. note() encodes into a buffer in memory, save() writes that
 * buffer as one batch with its length and checksum, and open() checks and replays batch after
 * batch. The kind and record are written only when they change, and anew at the start of each
 * batch, so each can be decoded alone. After a pause the file is replaced by one made from the
 * complete set of words.
 */
#include "engine/storage/index/word_log.h"

#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

constexpr uint32_t kMagic = 0x3157434B;  // "KCW1"
constexpr size_t kMagicAt = 0, kIndexAt = 4, kHeaderSize = 8;
constexpr size_t kLengthAt = 0, kChecksumAt = 4, kBatchHeaderSize = 8;
/// Many words are written in batches of this size, which take less memory than a single one.
constexpr size_t kLongBatch = size_t{1} << 20;

// Numbers have seven bits in each byte, the lowest first; all bytes but the last have the highest bit set.
constexpr int kBitsPerByte = 7;
constexpr uint8_t kMoreFollows = 1 << kBitsPerByte;

/// Stands where a word would begin, and says that the next words are of another kind or record.
constexpr uint32_t kNextGroup = 0;
// Two independent bits, so kinds run from 0 to 3, and 3 means that all suffixes come. kKindEnd is
// the first value that is no kind.
constexpr uint32_t kSuffixes = 1, kComes = 2, kKindEnd = 4;

uint32_t kindOf(PendingWords::Direction direction, PendingWords::Entries entries) {
  return (entries == PendingWords::Entries::kAllSuffixes ? kSuffixes : 0) |
         (direction == PendingWords::Direction::kComes ? kComes : 0);
}

class Reader {
 public:
  explicit Reader(Bytes bytes) : bytes_(bytes) {}
  bool isAtEnd() const { return at_ == bytes_.size(); }
  size_t left() const { return bytes_.size() - at_; }
  // Adds seven bits per byte: 0xAC 0x02 gives 44 + (2 << 7) = 300. A number that goes on after its
  // fifth byte is damage.
  uint32_t next() {
    uint32_t number = 0;
    for (int shift = 0; shift < std::numeric_limits<uint32_t>::digits; shift += kBitsPerByte) {
      require(!isAtEnd(), Fault::kDamaged);
      const uint8_t byte = bytes_[at_++];
      number |= uint32_t{byte & (kMoreFollows - 1U)} << shift;
      if (byte < kMoreFollows) return number;
    }
    throw StorageError(Fault::kDamaged);
  }

 private:
  const Bytes bytes_;
  size_t at_ = 0;
};

}  // namespace

void WordLog::open(Container& container, int32_t file, int32_t index, PendingWords& words) {
  require(container.pagesOf(file) > 0, Fault::kDamaged);
  const LogicalFile content(container, file);
  std::array<uint8_t, kHeaderSize> header;
  content.read(0, header);
  require(load<uint32_t>(&header[kMagicAt]) == kMagic && load<int32_t>(&header[kIndexAt]) == index, Fault::kDamaged);
  // Set before the batches are read, so that discard() can delete the file even if one of them
  // proves damaged.
  file_ = file;
  end_ = kHeaderSize;
  std::vector<uint8_t> batch;
  while (end_ + kBatchHeaderSize <= content.size()) {
    std::array<uint8_t, kBatchHeaderSize> start;
    content.read(end_, start);
    const auto length = load<uint32_t>(&start[kLengthAt]);
    // Zero marks the end, as saveBatch writes no empty batch.
    if (length == 0) break;
    require(length <= content.size() - end_ - kBatchHeaderSize, Fault::kDamaged);
    batch.resize(length);
    content.read(end_ + kBatchHeaderSize, batch);
    // Checked before the replay, so no word of a damaged batch is noted; those of earlier batches
    // already are.
    require(load<uint32_t>(&start[kChecksumAt]) == checksum(batch), Fault::kDamaged);
    repeat(batch, words);
    end_ += kBatchHeaderSize + length;
  }
}

void WordLog::repeat(Bytes batch, PendingWords& words) const {
  Reader reader(batch);
  // No valid kind, so a batch that doesn't begin with a group is refused at its first word.
  uint32_t kind = kKindEnd;
  int32_t record = 0;
  while (!reader.isAtEnd()) {
    const uint32_t start = reader.next();
    if (start == kNextGroup) {
      kind = reader.next();
      record = static_cast<int32_t>(reader.next());
      continue;
    }
    // Each character takes at least one byte, so a length beyond what is left is damage, found
    // before memory is taken for it.
    require(kind < kKindEnd && start - 1 <= reader.left(), Fault::kDamaged);
    std::u16string word(start - 1, 0);
    for (char16_t& unit : word) unit = static_cast<char16_t>(reader.next());
    words.note((kind & kComes) != 0 ? PendingWords::Direction::kComes : PendingWords::Direction::kGoes, std::move(word),
               (kind & kSuffixes) != 0 ? PendingWords::Entries::kAllSuffixes : PendingWords::Entries::kWholeWord,
               record);
  }
}

void WordLog::note(PendingWords::Direction direction, const std::u16string& foldedWord, PendingWords::Entries entries,
                   int32_t recordID) {
  if (isPaused_) return;
  // A 32-bit number takes at most five bytes of seven bits. The four numbers are the group mark,
  // the kind, the record and the length.
  constexpr size_t kMostBytes = 5, kMostNumbersBesideWord = 4;
  const size_t start = unsavedBytes_;
  const size_t mostBytes = start + (kMostNumbersBesideWord + foldedWord.size()) * kMostBytes;
  if (unsaved_.size() < mostBytes) unsaved_.resize(2 * mostBytes);
  // Taken after the resize, which may move the buffer.
  uint8_t* end = unsaved_.data() + start;
  const auto append = [&end](uint32_t number) {
    for (; number >= kMoreFollows; number >>= kBitsPerByte) *end++ = static_cast<uint8_t>(number | kMoreFollows);
    *end++ = static_cast<uint8_t>(number);
  };
  const uint32_t kind = kindOf(direction, entries);
  // An empty buffer begins a new batch, which needs its own group even if kind and record are
  // those of the last word.
  if (start == 0 || kind != kind_ || recordID != record_) {
    append(kNextGroup);
    append(kind_ = kind);
    append(static_cast<uint32_t>(record_ = recordID));
  }
  // One more than the length, since 0 is the group mark: "cat" is written as 4, and an empty word
  // as 1.
  append(static_cast<uint32_t>(foldedWord.size() + 1));
  for (const char16_t unit : foldedWord) append(unit);
  unsavedBytes_ = end - unsaved_.data();
}

void WordLog::dropUnsaved() {
  unsaved_ = {};
  unsavedBytes_ = 0;
}

void WordLog::pause() {
  dropUnsaved();
  isPaused_ = true;
}

void WordLog::save(Container& container, int32_t index, const PendingWords& words) {
  if (!isPaused_) return saveBatch(container, index);
  // Also ends the pause, without which note() would ignore the words repeated below.
  discard(container);
  try {
    words.repeat([&](auto direction, const auto& word, auto entries, uint32_t record) {
      note(direction, word, entries, static_cast<int32_t>(record));
      if (unsavedBytes_ >= kLongBatch) saveBatch(container, index);
    });
    saveBatch(container, index);
  } catch (...) {
    // Part of the words may be in the new file by now. Paused again, the next save starts over
    // with all of them instead of appending.
    pause();
    throw;
  }
}

void WordLog::saveBatch(Container& container, int32_t index) {
  if (unsavedBytes_ == 0) return;
  const Bytes unsaved = Bytes(unsaved_).first(unsavedBytes_);
  if (file_ == 0) file_ = container.createFile();
  const LogicalFile content(container, file_);
  // While end_ is 0 there is no header yet, and the batch goes behind its place. A first batch of
  // 100 bytes has its own header at 8 and its content at 16, and end_ becomes 116.
  const uint64_t start = std::max<uint64_t>(end_, kHeaderSize);
  content.reserve(start + kBatchHeaderSize + unsaved.size());
  if (end_ == 0) {
    std::array<uint8_t, kHeaderSize> header;
    store(&header[kMagicAt], kMagic);
    store(&header[kIndexAt], index);
    content.write(0, header);
  }
  std::array<uint8_t, kBatchHeaderSize> batch;
  store(&batch[kLengthAt], static_cast<uint32_t>(unsaved.size()));
  store(&batch[kChecksumAt], checksum(unsaved));
  content.write(start, batch);
  content.write(start + kBatchHeaderSize, unsaved);
  // Moved only after both writes, so after a failure the next save writes the same notes to the
  // same place.
  end_ = start + kBatchHeaderSize + unsaved.size();
  dropUnsaved();
}

void WordLog::discard(Container& container) {
  if (file_ != 0) container.deleteFile(file_);
  *this = {};
}

}  // namespace storage
