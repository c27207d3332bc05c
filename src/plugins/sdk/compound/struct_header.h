// Compound files, the containers of Office documents, FlashPix images and folder thumbnail caches: a small file system
// of storages and streams in sectors. This is the header, and what can be asked without opening the file.
#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

namespace struct_sector {

inline constexpr uint32_t kLargest = 0xFFFFFFFB;
inline constexpr uint32_t kDifat = 0xFFFFFFFC;
inline constexpr uint32_t kFat = 0xFFFFFFFD;
inline constexpr uint32_t kEndOfChain = 0xFFFFFFFE;
inline constexpr uint32_t kFree = 0xFFFFFFFF;

}  // namespace struct_sector

inline constexpr std::string_view kStructSignature("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1", 8);

struct tStructHeader {
  static constexpr uint64_t kSize = 512;
  static constexpr size_t kFatSectorsInHeader = 109;

  uint32_t sectorShift = 9;
  uint32_t miniSectorShift = 6;
  uint32_t fatSectorCount = 1;
  uint32_t firstDirectorySector = 1;
  uint32_t miniStreamCutoff = 4096;
  uint32_t firstMiniFatSector = struct_sector::kEndOfChain;
  uint32_t miniFatSectorCount = 0;
  uint32_t firstDifatSector = struct_sector::kEndOfChain;
  uint32_t difatSectorCount = 0;
  std::array<uint32_t, kFatSectorsInHeader> fatSectors{};

  uint64_t sectorSize() const { return uint64_t{1} << sectorShift; }
  uint64_t miniSectorSize() const { return uint64_t{1} << miniSectorShift; }
  /// The header takes the place of a first sector.
  uint64_t positionOf(uint32_t sector) const { return (uint64_t{sector} + 1) << sectorShift; }
};

/// Refuses sector sizes that no file can have. The signature is not looked at.
bool StructStgReadHeader(IDataStream* stream, tStructHeader* header);
/// Replaces the content by a file that holds nothing.
bool StructStgWriteEmptyFile(IDataStream* stream, tStructHeader* header);

// These two take a stream or an asset.
bool StructStgIsStorage(IUnknown* asset);
/// The class of the document, which may be null; nothing when it cannot be read.
std::optional<CLSID> StructStgGetRootCLSID(IUnknown* asset);

/// The asset itself when it is a stream, else the data of an asset that is no folder. Empty when there is none.
CInterfacePtr<IDataStream> GetAssetDataStream(IUnknown* asset, bool writable = false);
