#include "engine/storage/io/journal.h"

#include <array>
#include <random>

#include "engine/storage/io/disk_patience.h"
#include "engine/storage/io/state_mark.h"

namespace storage {
namespace {

// The header, the frames and the commit marks all begin with a checksum of the rest of their bytes.
constexpr size_t kChecksumSize = 4;

constexpr uint32_t kMagic = 0x314A434B;  // "KCJ1"
constexpr size_t kMagicAt = 4, kSaltAt = 8, kBaseSizeAt = 16, kFingerprintAt = 24, kOwnerAt = 32;
constexpr size_t kSectorSize = 512;
constexpr size_t kHeaderSize = Journal::kEmptyLength;

constexpr size_t kBlockNumberAt = 4, kDataAt = 8;
constexpr size_t kFrameSize = kDataAt + kBlockSize;

constexpr uint32_t kCommitMark = 0xFFFFFFFF;
constexpr size_t kSizeAt = 8, kDigestAt = 16;
constexpr size_t kCommitSize = 20;

/// As many as a small change of a catalog with many indexes takes.
constexpr size_t kMostWaiting = 64 * kFrameSize;

/// A larger file is cut back at a restart; a smaller one is reused, since overwriting syncs faster than growing.
constexpr uint64_t kKeptLength = uint64_t{64} << 20;

using Sector = std::array<uint8_t, kSectorSize>;

/// Turns back the one bit whose damage keeps the sector from having any of these fingerprints. The page count, the
/// flags and the mark of the state must be right as they are: a journal of another state would ruin the container.
bool mendBit(Sector& sector, std::span<const uint32_t> fingerprints) {
  constexpr size_t kPageCountAt = 16, kFlagsEnd = 21;
  for (size_t at = 0; at < sector.size(); ++at) {
    if (StateMark::covers(at) || (at >= kPageCountAt && at < kFlagsEnd)) continue;
    for (int bit = 0; bit < 8; ++bit) {
      const auto mask = static_cast<uint8_t>(1 << bit);
      sector[at] ^= mask;
      if (std::ranges::find(fingerprints, checksum(sector)) != fingerprints.end()) return true;
      sector[at] ^= mask;
    }
  }
  return false;
}

/// A frame may be overwritten while its transaction is open, so the commit mark vouches for the final ones.
uint32_t digestOf(const std::vector<uint32_t>& checksums) {
  uint32_t digest = 0;
  for (const uint32_t value : checksums) {
    std::array<uint8_t, sizeof value> bytes;
    store(bytes.data(), value);
    digest = checksum(bytes, digest);
  }
  return digest;
}

/// The salt and the position make the frames of an earlier round through the file invalid.
uint32_t saltedChecksum(uint64_t salt, uint64_t position, Bytes frame) {
  std::array<uint8_t, 2 * sizeof(uint64_t)> place;
  store(&place[0], salt);
  store(&place[sizeof salt], position);
  return checksum(frame.subspan(kChecksumSize), checksum(place));
}

bool belongsTo(File& container, std::span<const uint32_t> fingerprints, bool hasTransactions) {
  Sector sector;
  container.read(0, sector);
  if (std::ranges::find(fingerprints, checksum(sector)) != fingerprints.end()) return true;
  // An empty journal may be left of a recovery, after which the container differs from it rightly.
  if (!hasTransactions || !mendBit(sector, fingerprints)) return false;
  if (container.isWritable()) container.write(0, sector);
  return true;
}

}  // namespace

Journal::Journal(std::unique_ptr<File> file, File& container, uint64_t containerSize)
    : file_(std::move(file)), containerSize_(containerSize), end_(kHeaderSize), transactionStart_(kHeaderSize) {
  waitingAt_ = end_;
  waiting_.resize(kMostWaiting + kCommitSize);
  std::random_device random;
  salt_ = uint64_t{random()} << 32 | random();
  writeHeader(container, salt_);
}

std::unique_ptr<Journal> Journal::recover(std::unique_ptr<File> file, File& container) {
  std::unique_ptr<Journal> journal(new Journal(std::move(file)));
  return journal->replay(container) ? std::move(journal) : nullptr;
}

uint64_t Journal::ownerOf(File& file) {
  std::array<uint8_t, kHeaderSize> header;
  file.read(0, header);
  const auto salt = load<uint64_t>(&header[kSaltAt]);
  const bool isHeader =
      load<uint32_t>(&header[kMagicAt]) == kMagic && load<uint32_t>(&header[0]) == saltedChecksum(salt, 0, header);
  return isHeader ? load<uint64_t>(&header[kOwnerAt]) : 0;
}

bool Journal::isIn(File& file) const {
  std::array<uint8_t, kHeaderSize> header;
  file.read(0, header);
  return load<uint64_t>(&header[kSaltAt]) == salt_;
}

uint32_t Journal::fingerprintOf(File& container) {
  Sector sector;
  DiskPatience::read([&] { container.read(0, sector); });
  return checksum(sector);
}

void Journal::setOwner(File& file, uint64_t identity) {
  if (!file.isWritable()) return;  // then only the mark of the state tells
  std::array<uint8_t, kHeaderSize> header;
  file.read(0, header);
  store(&header[kOwnerAt], identity);
  store(&header[0], saltedChecksum(load<uint64_t>(&header[kSaltAt]), 0, header));
  file.write(0, header);
  file.sync();
}

uint32_t Journal::frameChecksum(uint64_t position, Bytes frame) const { return saltedChecksum(salt_, position, frame); }

bool Journal::replay(File& container) {
  std::array<uint8_t, kFrameSize> buffer;
  const MutableBytes header = MutableBytes(buffer).first(kHeaderSize);
  file_->read(0, header);
  salt_ = load<uint64_t>(&header[kSaltAt]);
  if (load<uint32_t>(&header[kMagicAt]) != kMagic || load<uint32_t>(&header[0]) != frameChecksum(0, header)) {
    return false;
  }
  containerSize_ = baseSize_ = load<uint64_t>(&header[kBaseSizeAt]);
  // A crash during copyInto() may have brought any version of the first sector into the container.
  std::vector<uint32_t> fingerprints{load<uint32_t>(&header[kFingerprintAt])};

  std::vector<std::pair<uint32_t, uint64_t>> frames;
  std::vector<uint32_t> checksums;
  const uint64_t length = file_->size();
  for (uint64_t position = kHeaderSize; position < length;) {
    file_->read(position, buffer);
    const auto block = load<uint32_t>(&buffer[kBlockNumberAt]);
    const Bytes frame = Bytes(buffer).first(block == kCommitMark ? kCommitSize : kFrameSize);
    const auto stored = load<uint32_t>(&frame[0]);
    if (stored != frameChecksum(position, frame)) break;
    if (block == kCommitMark) {
      if (load<uint32_t>(&frame[kDigestAt]) != digestOf(checksums)) break;
      for (const auto& [number, place] : frames) positions_[number] = place;
      containerSize_ = load<uint64_t>(&frame[kSizeAt]);
      end_ = position + kCommitSize;
      frames.clear();
      checksums.clear();
    } else {
      if (block == 0) fingerprints.push_back(checksum(frame.subspan(kDataAt, kSectorSize)));
      frames.emplace_back(block, position);
      checksums.push_back(stored);
    }
    position += frame.size();
  }
  // What a transaction adds behind the former end is in the container before the mark. Without it, this is an earlier
  // copy of the file, which somebody has put back.
  const uint64_t size = container.size();
  if (size >= baseSize_ && size < containerSize_) return false;
  return belongsTo(container, fingerprints, end_ > 0);
}

bool Journal::read(uint32_t block, uint32_t offset, MutableBytes bytes) const {
  const auto found = positions_.find(block);
  if (found == positions_.end()) return false;
  readFrame(found->second, offset, bytes);
  return true;
}

void Journal::readFrame(uint64_t position, uint32_t offset, MutableBytes bytes) const {
  if (position < waitingAt_) return file_->read(position + kDataAt + offset, bytes);
  std::memcpy(bytes.data(), &waiting_[position - waitingAt_ + kDataAt + offset], bytes.size());
}

uint32_t Journal::writeFrame(uint64_t position, uint32_t block, Bytes bytes) {
  std::array<uint8_t, kFrameSize> frame;
  store(&frame[kBlockNumberAt], block);
  std::memcpy(&frame[kDataAt], bytes.data(), kBlockSize);
  const uint32_t sum = frameChecksum(position, frame);
  store(&frame[0], sum);
  if (position < waitingAt_) {
    file_->write(position, frame);
  } else {
    std::ranges::copy(frame, &waiting_[position - waitingAt_]);
  }
  return sum;
}

std::optional<uint64_t> Journal::write(uint32_t block, Bytes bytes) {
  const auto found = positions_.find(block);
  if (found != positions_.end() && found->second >= transactionStart_) {
    openChecksums_[(found->second - transactionStart_) / kFrameSize] = writeFrame(found->second, block, bytes);
    return std::nullopt;
  }
  const uint32_t sum = writeFrame(end_, block, bytes);
  const uint64_t waiting = end_ + kFrameSize - waitingAt_;
  isWaitingWritten_ = waiting % kMostWaiting == 0 && writeIfThereIsRoom(waiting);
  openChecksums_.push_back(sum);
  if (found != positions_.end()) committedPositions_[block] = found->second;
  return std::exchange(end_, end_ + kFrameSize);
}

/// Failing here would break off a change half way. The commit meets a full disk again, and reports it.
bool Journal::writeIfThereIsRoom(uint64_t length) {
  try {
    file_->write(waitingAt_, Bytes(waiting_).first(length));
    return true;
  } catch (const StorageError& error) {
    if (!isLackOfRoom(error.fault())) throw;
    return false;
  }
}

void Journal::enter(uint32_t block, uint64_t position) {
  positions_[block] = position;
  if (std::exchange(isWaitingWritten_, false)) waitingAt_ = end_;
  waiting_.resize(std::max(waiting_.size(), end_ - waitingAt_ + kFrameSize + kCommitSize));
}

void Journal::writeWaiting() {
  const size_t length = end_ - waitingAt_;
  std::ranges::fill(MutableBytes(waiting_).subspan(length, kCommitSize), 0);
  file_->write(waitingAt_, Bytes(waiting_).first(length + kCommitSize));
}

void Journal::endTransaction(uint64_t containerSize) {
  static_assert(std::tuple_size_v<decltype(mark_)> == kCommitSize);
  store(&mark_[kBlockNumberAt], kCommitMark);
  store(&mark_[kSizeAt], containerSize);
  store(&mark_[kDigestAt], digestOf(openChecksums_));
  store(&mark_[0], frameChecksum(end_, mark_));
  startAt_ = transactionStart_;
  keptAt_ = waitingAt_;
  markAt_ = end_;
  kept_.assign(waiting_.begin(), waiting_.begin() + static_cast<ptrdiff_t>(markAt_ - keptAt_));

  end_ += kCommitSize;
  transactionStart_ = waitingAt_ = end_;
  openChecksums_.clear();
  committedPositions_.clear();
  containerSize_ = containerSize;
}

void Journal::writeMark() { file_->write(markAt_, mark_); }

bool Journal::writeAgain() {
  if (waitingAt_ != transactionStart_) return false;
  std::vector<uint32_t> checksums;
  std::array<uint8_t, kFrameSize> frame;
  for (uint64_t position = startAt_; position < markAt_; position += kFrameSize) {
    if (position < keptAt_) {
      file_->read(position, frame);
    } else {
      std::memcpy(frame.data(), &kept_[position - keptAt_], kFrameSize);
    }
    checksums.push_back(frameChecksum(position, frame));
    store(&frame[0], checksums.back());
    file_->write(position, frame);
  }
  return digestOf(checksums) == load<uint32_t>(&mark_[kDigestAt]);
}

std::vector<Journal::Place> Journal::placesOf(uint64_t from, uint64_t end) const {
  std::vector<Place> places;
  for (const auto* const positions : {&positions_, &committedPositions_}) {
    std::ranges::copy_if(*positions, std::back_inserter(places),
                         [&](const auto& entry) { return entry.second >= from && entry.second < end; });
  }
  return places;
}

std::optional<Journal::Place> Journal::placeOf(uint32_t block) const {
  for (const auto* const positions : {&committedPositions_, &positions_}) {
    const auto found = positions->find(block);
    if (found != positions->end() && found->second < transactionStart_) return *found;
  }
  return std::nullopt;
}

std::optional<uint32_t> Journal::copy(std::vector<Place> places, File& container, uint64_t containerSize) const {
  // The first block comes last, as a StateMark asks for.
  std::ranges::sort(places, std::greater());
  std::optional<uint32_t> fingerprint;
  std::array<uint8_t, kBlockSize> buffer;
  for (const auto& [block, position] : places) {
    const uint64_t offset = uint64_t{block} * kBlockSize;
    if (offset >= containerSize) continue;
    DiskPatience::read([&] { file_->read(position + kDataAt, buffer); });
    container.write(offset, buffer);
    if (block == 0) fingerprint = checksum(Bytes(buffer).first(kSectorSize));
  }
  return fingerprint;
}

void Journal::copyInto(File& container) const {
  copy(placesOf(0, end_), container, containerSize_);
  if (container.size() != containerSize_) container.resize(containerSize_);
  container.sync();
}

void Journal::writeHeader(File& container, uint64_t salt) {
  std::array<uint8_t, kHeaderSize> header{};
  store(&header[kMagicAt], kMagic);
  store(&header[kSaltAt], salt);
  store(&header[kBaseSizeAt], containerSize_);
  store(&header[kFingerprintAt], fingerprintOf(container));
  store(&header[kOwnerAt], container.identity());
  store(&header[0], saltedChecksum(salt, 0, header));
  file_->write(0, header);
  // Before any old frame goes: replaying only the first transactions of the old round would turn blocks back.
  file_->sync();
}

void Journal::restart(File& container) { writeHeader(container, salt_ + 1); }

void Journal::moveToFront() {
  const bool oversized = end_ > kKeptLength;
  std::erase_if(positions_, [&](const auto& entry) { return entry.second < transactionStart_; });
  std::vector<std::pair<uint64_t, uint32_t>> open;
  for (const auto& [block, position] : positions_) open.emplace_back(position, block);
  std::ranges::sort(open);

  ++salt_;
  committedPositions_.clear();
  openChecksums_.clear();
  // What waits goes on waiting: the disk may be too full for it, and then only the next commit may fail.
  waitingAt_ -= transactionStart_ - kHeaderSize;
  end_ = transactionStart_ = kHeaderSize;
  std::array<uint8_t, kBlockSize> bytes;
  for (const auto& [position, block] : open) {
    if (end_ < waitingAt_) {
      DiskPatience::read([&] { file_->read(position + kDataAt, bytes); });
    } else {
      readFrame(end_, 0, bytes);
    }
    openChecksums_.push_back(writeFrame(end_, block, bytes));
    positions_[block] = std::exchange(end_, end_ + kFrameSize);
  }
  if (oversized) file_->resize(kKeptLength);
}

}  // namespace storage
