#include "engine/storage/records/record_store.h"

#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

// The keys of the ID index are (ID, offset). Those of the space index are a tag and two 64-bit numbers.
constexpr uint8_t kGapByEnd = 1;     // end, offset
constexpr uint8_t kGapByStart = 2;   // offset, size
constexpr uint8_t kGapBySize = 3;    // size, offset
constexpr uint8_t kRecoverable = 4;  // ID, offset

struct SpaceEntry {
  uint64_t first;
  uint64_t second;
};

Key spaceKey(uint8_t tag, uint64_t first, uint64_t second) { return makeKey(tag, first, second); }

/// The first entry with the tag whose first number is at least `first`.
std::optional<SpaceEntry> findSpace(const BTree& space, uint8_t tag, uint64_t first) {
  const std::optional<Key> key = space.firstFrom(makeKey(tag, first));
  if (!key || numberAt<uint8_t>(*key, 0) != tag) return std::nullopt;
  return SpaceEntry{numberAt<uint64_t>(*key, sizeof tag), numberAt<uint64_t>(*key, sizeof tag + sizeof first)};
}

// Each index notes whose it is, so that a damaged header cannot make a repair overwrite somebody else's file.
constexpr size_t kOwnerNote = 0, kEndNote = 1, kLiveBytesNote = 2;
enum class Role : uint64_t { kIDs = 1, kSpace = 2 };

uint64_t ownerMark(const LogicalFile& file, Role role) { return static_cast<uint64_t>(role) << 32 | file.number(); }

std::optional<BTree> openIndex(const LogicalFile& owner, int32_t number, Role role) {
  if (number <= 0 || owner.container().pagesOf(number) <= 0) return std::nullopt;
  try {
    BTree tree = BTree::open(LogicalFile(owner.container(), number));
    if (tree.notes()[kOwnerNote] == ownerMark(owner, role)) return tree;
  } catch (const StorageError& error) {
    if (error.fault() != Fault::kDamaged) throw;
  }
  return std::nullopt;
}

BTree makeEmptyIndex(const LogicalFile& owner, int32_t& number, Role role) {
  if (!openIndex(owner, number, role)) number = owner.container().createFile();
  BTree tree = BTree::create(LogicalFile(owner.container(), number));
  tree.setNotes({ownerMark(owner, role)});
  return tree;
}

}  // namespace

RecordStore::RecordStore(BlockFile blocks, const BlockFile::Header& header, BTree ids, BTree space)
    : blocks_(blocks), header_(header), ids_(std::move(ids)), space_(std::move(space)) {}

RecordStore RecordStore::withEmptyIndexes(LogicalFile file, BlockFile::Header header) {
  BTree ids = makeEmptyIndex(file, header.idIndexFile, Role::kIDs);
  BTree space = makeEmptyIndex(file, header.spaceIndexFile, Role::kSpace);
  return RecordStore(BlockFile(file), header, std::move(ids), std::move(space));
}

RecordStore RecordStore::create(LogicalFile file) {
  RecordStore store = withEmptyIndexes(file, {});
  store.clearTail();
  store.save();
  return store;
}

RecordStore RecordStore::open(LogicalFile file) {
  const BlockFile blocks(file);
  const BlockFile::Header header = blocks.readHeader();
  std::optional<BTree> ids = openIndex(file, header.idIndexFile, Role::kIDs);
  std::optional<BTree> space = openIndex(file, header.spaceIndexFile, Role::kSpace);
  require(ids && space && ids->count() == header.recordCount, Fault::kDamaged);
  RecordStore store(blocks, header, std::move(*ids), std::move(*space));
  store.end_ = store.ids_.notes()[kEndNote];
  store.liveBytes_ = store.ids_.notes()[kLiveBytesNote];
  require(store.end_ >= BlockFile::kFirstBlock && store.end_ <= file.size(), Fault::kDamaged);
  return store;
}

bool RecordStore::isStore(LogicalFile file) {
  if (file.pages() == 0) return false;
  const BlockFile::Header header = BlockFile(file).readHeader();
  return openIndex(file, header.idIndexFile, Role::kIDs) && openIndex(file, header.spaceIndexFile, Role::kSpace);
}

void RecordStore::deleteIndexes(LogicalFile file) {
  if (file.pages() == 0) return;
  const BlockFile::Header header = BlockFile(file).readHeader();
  if (openIndex(file, header.idIndexFile, Role::kIDs)) file.container().deleteFile(header.idIndexFile);
  if (openIndex(file, header.spaceIndexFile, Role::kSpace)) file.container().deleteFile(header.spaceIndexFile);
}

std::optional<RecordStore::IndexNote> RecordStore::readIndexNote(Bytes block) {
  const std::optional<BTree::Notes> notes = BTree::notesIn(block);
  if (!notes || (*notes)[kOwnerNote] >> 32 != static_cast<uint64_t>(Role::kIDs)) return std::nullopt;
  return IndexNote{static_cast<int32_t>((*notes)[kOwnerNote]), (*notes)[kEndNote], (*notes)[kLiveBytesNote]};
}

void RecordStore::save() {
  header_.recordCount = ids_.count();
  blocks_.writeHeader(header_);
  ids_.setNotes({ids_.notes()[kOwnerNote], end_, liveBytes_});
}

void RecordStore::markAsChanging(bool changing) {
  if (changing == isMarkedAsChanging()) return;
  header_.flags ^= BlockFile::Header::kChanging;
  blocks_.writeHeader(header_);
}

// ---- Reading

std::optional<uint64_t> RecordStore::offsetOf(int32_t id) const {
  const std::optional<Key> key = ids_.firstFrom(makeKey(id));
  if (key && numberAt<int32_t>(*key, 0) == id) return numberAt<uint64_t>(*key, sizeof id);
  // A change that was broken off half way may have taken out a record that the disk still has.
  require(!blocks_.file().container().isAbandoned(), Fault::kReadFailed);
  return std::nullopt;
}

KeySet::Place RecordStore::find(int32_t id) const {
  return {ids_.find(makeKey(id)).position, offsetOf(id).has_value()};
}

std::optional<int32_t> RecordStore::firstIDFrom(int32_t id) const {
  const std::optional<Key> key = ids_.firstFrom(makeKey(id));
  return key ? std::optional(numberAt<int32_t>(*key, 0)) : std::nullopt;
}

void RecordStore::readIDs(uint32_t position, uint32_t limit, const std::function<void(int32_t)>& take) const {
  ids_.scan(position, limit, [&](Bytes key) { take(numberAt<int32_t>(key, 0)); });
}

Block RecordStore::blockAt(uint64_t offset, BlockState state, int32_t id) const {
  const std::optional<Block> block = blocks_.blockAt(offset);
  require(block && block->state == state && block->id == id, Fault::kDamaged);
  return *block;
}

Block RecordStore::liveBlock(int32_t id) const {
  const std::optional<uint64_t> offset = offsetOf(id);
  require(offset.has_value(), Fault::kNotFound);
  return blockAt(*offset, BlockState::kLive, id);
}

// No checksum covers a block's length. It is right if another block follows just there, or if the data check.
std::optional<Block> RecordStore::soundBlockAt(uint64_t offset, BlockState state, int32_t id) const {
  const std::optional<Block> block = blocks_.blockAt(offset);
  if (!block || block->state != state || block->id != id || block->end() > end_) return std::nullopt;
  const bool certain = block->end() == end_ || blocks_.blockAt(block->end()) || blocks_.readData(*block);
  return certain ? block : std::nullopt;
}

std::vector<uint8_t> RecordStore::dataOf(const Block& block) const {
  std::optional<std::vector<uint8_t>> data = blocks_.readData(block);
  require(data.has_value(), Fault::kDamaged);
  return std::move(*data);
}

std::vector<uint8_t> RecordStore::read(int32_t id) const { return dataOf(liveBlock(id)); }

std::optional<std::vector<uint8_t>> RecordStore::readIfSound(int32_t id) const {
  const std::optional<uint64_t> offset = offsetOf(id);
  const std::optional<Block> block = offset ? blocks_.blockAt(*offset) : std::nullopt;
  const bool isRecord = block && block->state == BlockState::kLive && block->id == id;
  return isRecord ? blocks_.readData(*block) : std::nullopt;
}

uint32_t RecordStore::recoverableCount() const { return space_.count() - space_.find(makeKey(kRecoverable)).position; }

bool RecordStore::agreesWithBlocks() const {
  uint32_t live = 0;
  uint32_t recoverable = 0;
  uint32_t gaps = 0;
  auto gap = findSpace(space_, kGapByStart, 0);
  const auto passGapsBefore = [&](uint64_t offset) {
    for (; gap && gap->first < offset; gap = findSpace(space_, kGapByStart, gap->first + 1)) {
      const auto [start, size] = *gap;
      const bool isListedEachWay = space_.find(spaceKey(kGapByEnd, start + size, start)).found &&
                                   space_.find(spaceKey(kGapBySize, size, start)).found;
      if (size > offset - start || !isListedEachWay) return false;
      ++gaps;
    }
    return true;
  };
  for (auto block = blocks_.nextBlock(BlockFile::kFirstBlock); block; block = blocks_.nextBlock(block->end())) {
    if (block->state == BlockState::kFree) continue;
    if (block->end() > end_ || !blocks_.readData(*block)) return false;
    // A new record would overwrite one that lies where a gap is listed.
    if (!passGapsBefore(block->offset) || (gap && gap->first < block->end())) return false;
    if (block->state == BlockState::kLive) {
      if (offsetOf(block->id) != block->offset) return false;
      ++live;
    } else {
      if (!space_.find(spaceKey(kRecoverable, static_cast<uint32_t>(block->id), block->offset)).found) return false;
      ++recoverable;
    }
  }
  return passGapsBefore(end_) && !gap && live == ids_.count() && recoverable == recoverableCount() &&
         space_.count() == 3 * gaps + recoverable;
}

// ---- Free space

void RecordStore::listGap(uint64_t offset, uint64_t size) {
  blocks_.markFree(offset, size);
  space_.insert(spaceKey(kGapByEnd, offset + size, offset));
  space_.insert(spaceKey(kGapByStart, offset, size));
  space_.insert(spaceKey(kGapBySize, size, offset));
}

void RecordStore::unlistGap(uint64_t offset, uint64_t size) {
  space_.remove(spaceKey(kGapByEnd, offset + size, offset));
  space_.remove(spaceKey(kGapByStart, offset, size));
  space_.remove(spaceKey(kGapBySize, size, offset));
}

/// The smallest gap that the block fills exactly or that leaves room for a free block; else the end of the file.
uint64_t RecordStore::allocate(uint64_t size) {
  std::optional<SpaceEntry> gap = space_.count() == 0 ? std::nullopt : findSpace(space_, kGapBySize, size);
  if (gap && gap->first != size && gap->first < size + Block::kHeaderSize) {
    gap = findSpace(space_, kGapBySize, size + Block::kHeaderSize);
  }
  if (!gap) return std::exchange(end_, end_ + size);
  const auto [gapSize, offset] = *gap;
  require(offset < end_ && gapSize <= end_ - offset, Fault::kDamaged);
  unlistGap(offset, gapSize);
  if (gapSize > size) listGap(offset + size, gapSize - size);
  return offset;
}

void RecordStore::release(uint64_t offset, uint64_t size) {
  blocks_.markFree(offset, size);  // also when it joins the gap before it, or a search could find the record again
  if (const auto after = findSpace(space_, kGapByStart, offset + size); after && after->first == offset + size) {
    unlistGap(after->first, after->second);
    size += after->second;
  }
  if (const auto before = findSpace(space_, kGapByEnd, offset); before && before->first == offset) {
    unlistGap(before->second, offset - before->second);
    size += offset - before->second;
    offset = before->second;
  }
  require(offset < end_ && size <= end_ - offset, Fault::kDamaged);
  listGap(offset, size);
}

// ---- Changing

void RecordStore::reserveFor(size_t length) {
  constexpr uint32_t kMostSpaceInsertions = 7;
  require(length <= BlockFile::kLargestLength, Fault::kBadArgument);
  if (length > 0) blocks_.file().reserve(end_ + Block::kHeaderSize + length);
  ids_.reserve(1);
  space_.reserve(kMostSpaceInsertions);
}

uint64_t RecordStore::place(BlockState state, int32_t id, Bytes data) {
  const uint64_t offset = allocate(Block::kHeaderSize + data.size());
  blocks_.write(offset, state, id, data);
  return offset;
}

void RecordStore::addLive(int32_t id, Bytes data) {
  ids_.insert(makeKey(id, place(BlockState::kLive, id, data)));
  liveBytes_ += Block::kHeaderSize + data.size();
  header_.lastID = std::max(header_.lastID, id);
}

void RecordStore::dropLive(int32_t id, uint64_t offset) {
  ids_.remove(makeKey(id, offset));
  const std::optional<Block> block = soundBlockAt(offset, BlockState::kLive, id);
  if (!block) {
    damageFound_ = true;
    return blocks_.forget(offset);
  }
  liveBytes_ -= std::min(liveBytes_, block->size());
  release(offset, block->size());
}

int32_t RecordStore::newID() {
  require(header_.lastID < INT32_MAX, Fault::kContainerTooLarge);
  ++header_.lastID;
  blocks_.writeHeader(header_);
  return header_.lastID;
}

int32_t RecordStore::continueBehind(int32_t id) {
  if (id > header_.lastID) {
    header_.lastID = id;
    blocks_.writeHeader(header_);
  }
  return header_.lastID;
}

void RecordStore::add(int32_t id, Bytes data) {
  require(!data.empty() && !offsetOf(id), Fault::kBadArgument);
  reserveFor(data.size());
  addLive(id, data);
  save();
}

void RecordStore::replace(int32_t id, Bytes data) {
  require(!data.empty(), Fault::kBadArgument);
  const std::optional<uint64_t> offset = offsetOf(id);
  require(offset.has_value(), Fault::kNotFound);
  const std::optional<Block> old = soundBlockAt(*offset, BlockState::kLive, id);
  if (old && old->length == data.size()) return blocks_.write(*offset, BlockState::kLive, id, data);
  reserveFor(data.size());
  dropLive(id, *offset);
  addLive(id, data);
  save();
}

void RecordStore::remove(int32_t id) {
  const std::optional<uint64_t> offset = offsetOf(id);
  require(offset.has_value(), Fault::kNotFound);
  reserveFor(0);
  dropLive(id, *offset);
  save();
}

void RecordStore::removeRecoverably(int32_t id, std::span<const int32_t> relatedIDs) {
  const std::optional<uint64_t> offset = offsetOf(id);
  require(offset.has_value(), Fault::kNotFound);
  const std::optional<Block> block = soundBlockAt(*offset, BlockState::kLive, id);
  std::optional<std::vector<uint8_t>> data = block ? blocks_.readData(*block) : std::nullopt;
  if (!data) return remove(id);  // nothing worth keeping
  const auto append = [&](int32_t number) {
    data->resize(data->size() + sizeof number);
    store(&*(data->end() - sizeof number), number, blocks_.byteOrder());
  };
  for (const int32_t related : relatedIDs) append(related);
  append(static_cast<int32_t>(relatedIDs.size()));

  reserveFor(data->size());
  dropLive(id, *offset);
  space_.insert(spaceKey(kRecoverable, static_cast<uint32_t>(id), place(BlockState::kRecoverable, id, *data)));
  save();
}

std::optional<std::vector<int32_t>> RecordStore::takeRelatedIDs(std::vector<uint8_t>& data) const {
  const auto takeLast = [&]() -> std::optional<int32_t> {
    if (data.size() <= sizeof(int32_t)) return std::nullopt;
    const auto number = load<int32_t>(&*(data.end() - sizeof(int32_t)), blocks_.byteOrder());
    data.resize(data.size() - sizeof number);
    return number;
  };
  const std::optional<int32_t> count = takeLast();
  if (!count) return std::nullopt;
  std::vector<int32_t> related;
  for (int32_t left = *count; left > 0; --left) {
    const std::optional<int32_t> id = takeLast();
    if (!id) return std::nullopt;
    related.push_back(*id);
  }
  std::ranges::reverse(related);
  return related;
}

std::optional<RecordStore::Recovered> RecordStore::recoverOne() {
  while (const auto entry = findSpace(space_, kRecoverable, 0)) {
    const auto id = static_cast<int32_t>(entry->first);
    const std::optional<Block> block = soundBlockAt(entry->second, BlockState::kRecoverable, id);
    std::optional<std::vector<uint8_t>> data = block ? blocks_.readData(*block) : std::nullopt;
    const auto relatedIDs = data ? takeRelatedIDs(*data) : std::nullopt;

    reserveFor(relatedIDs ? data->size() : 0);
    space_.remove(spaceKey(kRecoverable, entry->first, entry->second));
    if (block) {
      release(block->offset, block->size());
    } else {
      blocks_.forget(entry->second);
    }
    if (!relatedIDs) damageFound_ = true;
    const bool wanted = relatedIDs && !offsetOf(id);  // else it is lost, or a newer record has its ID
    if (wanted) addLive(id, *data);
    save();
    if (wanted) return Recovered{id, *relatedIDs};
  }
  return std::nullopt;
}

// ---- Repair and compaction

RecordStore RecordStore::rebuild(LogicalFile file, const Progress& progress) {
  file.reserve(BlockFile::kFirstBlock);
  RecordStore store = withEmptyIndexes(file, BlockFile(file).readHeader());
  store.header_.lastID = std::max(store.header_.lastID, 0);
  store.blocks_.writeHeader(store.header_);
  store.indexBlocks(progress);
  store.clearTail();
  store.save();
  return store;
}

// The length in a header is trusted only when the data confirm it or another block follows just there.
void RecordStore::indexBlocks(const Progress& progress) {
  for (auto block = blocks_.nextBlock(end_); block;) {
    const bool intact = block->state != BlockState::kFree && blocks_.readData(*block);
    const bool live = block->state == BlockState::kLive;
    if (!intact || (live && offsetOf(block->id))) {
      block = blocks_.nextBlock(intact || blocks_.blockAt(block->end()) ? block->end() : block->offset + 1);
      continue;
    }
    if (block->offset - end_ >= Block::kHeaderSize) listGap(end_, block->offset - end_);
    end_ = block->end();
    header_.lastID = std::max(header_.lastID, block->id);
    if (live) {
      ids_.insert(makeKey(block->id, block->offset));
      liveBytes_ += block->size();
      if (progress) progress();
    } else {
      space_.insert(spaceKey(kRecoverable, static_cast<uint32_t>(block->id), block->offset));
    }
    block = blocks_.nextBlock(end_);
  }
}

void RecordStore::clearTail() {
  const LogicalFile& file = blocks_.file();
  file.setPages(static_cast<int32_t>(divideUp(end_, kPageSize)));
  file.fillWithZeros(end_, file.size() - end_);
}

void RecordStore::releaseRecoverable() {
  while (const auto entry = findSpace(space_, kRecoverable, 0)) {
    const Block block = blockAt(entry->second, BlockState::kRecoverable, static_cast<int32_t>(entry->first));
    reserveFor(0);
    space_.remove(spaceKey(kRecoverable, entry->first, entry->second));
    release(block.offset, block.size());
  }
}

std::optional<Block> RecordStore::blockBehindGap(uint64_t& next) {
  while (next < end_) {
    const auto gap = findSpace(space_, kGapByStart, next);
    if (!gap || gap->first != next) break;
    unlistGap(next, gap->second);
    next += gap->second;
  }
  // A repair lists no gap that is too small for a header.
  const std::optional<Block> block = next < end_ ? blocks_.nextBlock(next) : std::nullopt;
  const bool isNext = block && block->offset < next + Block::kHeaderSize && block->end() <= end_;
  return isNext && block->state == BlockState::kLive && offsetOf(block->id) == block->offset ? block : std::nullopt;
}

// However a portion ends, the rest of the gap is listed again, so the store stays whole.
bool RecordStore::compact(uint64_t mostBytes, const Progress& progress) {
  releaseRecoverable();
  reserveFor(0);
  const auto gap = findSpace(space_, kGapByStart, 0);
  if (!gap) {
    clearTail();
    save();
    return true;
  }
  auto [target, size] = *gap;
  uint64_t next = target + size;
  unlistGap(target, size);
  std::exception_ptr failure;
  for (uint64_t moved = 0; moved < mostBytes;) {
    const std::optional<Block> block = blockBehindGap(next);
    if (!block && next >= end_) break;
    std::optional<std::vector<uint8_t>> data;
    try {
      data = block ? blocks_.readData(*block) : std::nullopt;
      require(data.has_value(), Fault::kDamaged);
      ids_.reserve(1);
    } catch (const StorageError&) {
      failure = std::current_exception();
      break;
    }
    if (progress && !progress()) break;
    blocks_.markFree(block->offset, block->size());  // a search could find the old copy otherwise
    blocks_.write(target, BlockState::kLive, block->id, *data);
    ids_.remove(makeKey(block->id, block->offset));
    ids_.insert(makeKey(block->id, target));
    target += block->size();
    next = block->end();
    moved += block->size();
  }

  const bool finished = next >= end_;
  if (finished) {
    end_ = target;
    clearTail();
  } else {
    listGap(target, next - target);
  }
  save();
  if (failure) std::rethrow_exception(failure);
  return finished;
}

}  // namespace storage
