// The allocation table of a compound file, which says which sectors belong together. There is one for the sectors of
// the file, and one for the small sectors that lie in one of its streams. It is read once, and never larger than the
// file can fill. Not for several threads at once, since the file's position is shared.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "base/bytes/byte_order.h"
#include "plugins/sdk/compound/struct_header.h"

using SectorChain = std::vector<uint32_t>;

class CBAT {
 public:
  /// These are null when the table is damaged.
  static std::shared_ptr<const CBAT> InitBig(CInterfacePtr<IDataStream> file, const tStructHeader& header);
  static std::shared_ptr<const CBAT> InitMini(CInterfacePtr<IDataStream> miniStream, const tStructHeader& header,
                                              const CBAT& big);

  /// Nothing for a sector that the table lacks.
  std::optional<uint32_t> GetNext(uint32_t sector) const;
  /// The sectors for that many bytes; nothing when there are none, or when the chain is shorter.
  std::optional<SectorChain> BuildChain(uint32_t start, uint64_t bytes) const;
  /// Nothing for a chain that never ends.
  std::optional<uint32_t> ChainLength(uint32_t start) const;
  uint64_t GetSectorSize() const { return sectorSize_; }

  /// `offset` counts in the chain, which must be long enough. What the end of a cut file lacks reads as zero.
  bool Read(const SectorChain& chain, uint64_t offset, MutableByteSpan target) const;
  /// Never makes the file longer.
  bool Write(const SectorChain& chain, uint64_t offset, ByteSpan data) const;

 private:
  CBAT(CInterfacePtr<IDataStream> data, uint64_t dataSize, uint64_t firstSector, uint64_t sectorSize);

  void setEntries(ByteSpan table);
  template <class Step>
  bool forEachRun(const SectorChain& chain, uint64_t offset, uint64_t count, Step step) const;

  const CInterfacePtr<IDataStream> data_;
  const uint64_t dataSize_;
  const uint64_t firstSector_;  ///< The position of sector 0.
  const uint64_t sectorSize_;
  std::vector<uint32_t> next_;
};
