#include "plugins/sdk/compound/sector_table.h"

#include <algorithm>

#include "base/bytes/byte_reader.h"
#include "base/values/stream_access.h"

namespace {

/// The numbers of the sectors that hold the table; nothing when the file cannot hold as many.
std::optional<SectorChain> ReadDIFAT(IDataStream* file, uint64_t fileSize, const tStructHeader& header) {
  const uint64_t sectorSize = header.sectorSize();
  const uint64_t mostSectors = fileSize / sectorSize + 1;
  if (header.fatSectorCount > mostSectors || header.difatSectorCount > mostSectors) return std::nullopt;

  const size_t inHeader = std::min<size_t>(header.fatSectorCount, header.fatSectors.size());
  SectorChain sectors(header.fatSectors.begin(), header.fatSectors.begin() + inHeader);
  uint32_t difat = header.firstDifatSector;
  while (sectors.size() < header.fatSectorCount) {
    if (difat > struct_sector::kLargest) return std::nullopt;
    const auto block = streams::readRange(file, header.positionOf(difat), sectorSize);
    if (!block) return std::nullopt;
    ByteReader reader(*block);
    while (reader.remaining() > sizeof difat && sectors.size() < header.fatSectorCount) sectors.push_back(reader.u32());
    reader.seek(sectorSize - sizeof difat);
    difat = reader.u32();
  }
  return sectors;
}

}  // namespace

CBAT::CBAT(CInterfacePtr<IDataStream> data, uint64_t dataSize, uint64_t firstSector, uint64_t sectorSize)
    : data_(std::move(data)), dataSize_(dataSize), firstSector_(firstSector), sectorSize_(sectorSize) {}

void CBAT::setEntries(ByteSpan table) {
  const uint64_t described = dataSize_ > firstSector_ ? (dataSize_ - firstSector_ + sectorSize_ - 1) / sectorSize_ : 0;
  ByteReader reader(table);
  next_.resize(std::min<uint64_t>(described, table.size() / sizeof(uint32_t)));
  for (uint32_t& next : next_) next = reader.u32();
}

std::shared_ptr<const CBAT> CBAT::InitBig(CInterfacePtr<IDataStream> file, const tStructHeader& header) {
  const auto size = file ? streams::size(file) : std::nullopt;
  const auto sectors = size ? ReadDIFAT(file, *size, header) : std::nullopt;
  if (!sectors) return nullptr;
  const std::shared_ptr<CBAT> table(new CBAT(file, *size, header.positionOf(0), header.sectorSize()));
  std::vector<uint8_t> entries(sectors->size() * header.sectorSize());
  if (!table->Read(*sectors, 0, entries)) return nullptr;
  table->setEntries(entries);
  return table;
}

std::shared_ptr<const CBAT> CBAT::InitMini(CInterfacePtr<IDataStream> miniStream, const tStructHeader& header,
                                           const CBAT& big) {
  const auto size = miniStream ? streams::size(miniStream) : std::nullopt;
  const uint64_t tableSize = header.miniFatSectorCount * header.sectorSize();
  const auto chain = size ? big.BuildChain(header.firstMiniFatSector, tableSize) : std::nullopt;
  if (!chain) return nullptr;
  std::vector<uint8_t> entries(tableSize);
  if (!big.Read(*chain, 0, entries)) return nullptr;
  const std::shared_ptr<CBAT> table(new CBAT(miniStream, *size, 0, header.miniSectorSize()));
  table->setEntries(entries);
  return table;
}

std::optional<uint32_t> CBAT::GetNext(uint32_t sector) const {
  return sector < next_.size() ? std::optional(next_[sector]) : std::nullopt;
}

std::optional<SectorChain> CBAT::BuildChain(uint32_t start, uint64_t bytes) const {
  const uint64_t count = bytes / sectorSize_ + (bytes % sectorSize_ > 0);
  if (count == 0 || count > next_.size() || start >= next_.size()) return std::nullopt;
  SectorChain chain;
  chain.reserve(count);
  for (uint32_t sector = start; chain.size() < count; sector = next_[sector]) {
    if (sector >= next_.size()) return std::nullopt;
    chain.push_back(sector);
  }
  return chain;
}

std::optional<uint32_t> CBAT::ChainLength(uint32_t start) const {
  uint32_t count = 0;
  for (uint32_t sector = start; sector <= struct_sector::kLargest || count == 0; sector = next_[sector]) {
    if (sector >= next_.size() || ++count > next_.size()) return std::nullopt;
  }
  return count;
}

template <class Step>
bool CBAT::forEachRun(const SectorChain& chain, uint64_t offset, uint64_t count, Step step) const {
  for (uint64_t done = 0; done < count;) {
    const size_t first = (offset + done) / sectorSize_;
    const uint64_t within = (offset + done) % sectorSize_;
    if (first >= chain.size()) return false;
    uint64_t run = sectorSize_ - within;
    for (size_t i = first + 1; i < chain.size() && run < count - done && chain[i] == chain[i - 1] + 1; ++i) {
      run += sectorSize_;
    }
    run = std::min(run, count - done);
    if (!step(firstSector_ + chain[first] * sectorSize_ + within, done, run)) return false;
    done += run;
  }
  return true;
}

bool CBAT::Read(const SectorChain& chain, uint64_t offset, MutableByteSpan target) const {
  return forEachRun(chain, offset, target.size(), [&](uint64_t position, uint64_t done, uint64_t count) {
    if (position >= dataSize_) return false;
    const uint64_t present = std::min(count, dataSize_ - position);
    std::ranges::fill(target.subspan(done + present, count - present), 0);
    return streams::readAt(data_, position, target.subspan(done, present));
  });
}

bool CBAT::Write(const SectorChain& chain, uint64_t offset, ByteSpan data) const {
  return forEachRun(chain, offset, data.size(), [&](uint64_t position, uint64_t done, uint64_t count) {
    return position <= dataSize_ && count <= dataSize_ - position && SUCCEEDED(data_->setPosition(position)) &&
           streams::write(data_, data.subspan(done, count));
  });
}
