#include "plugins/sdk/compound/struct_header.h"

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset_access.h"
#include "plugins/sdk/compound/struct_directory.h"

namespace {

using HeaderBytes = std::array<uint8_t, tStructHeader::kSize>;

/// A directory entry is the least that a sector can hold.
constexpr uint32_t kLeastShift = 7;
constexpr uint32_t kMostShift = 20;
constexpr uint32_t kLeastMiniShift = 3;

bool readBytes(IDataStream* stream, HeaderBytes& bytes) {
  const auto size = stream ? streams::size(stream) : std::nullopt;
  return size && *size >= bytes.size() && streams::readAt(stream, 0, bytes);
}

bool parse(const HeaderBytes& bytes, tStructHeader& header) {
  ByteReader reader(bytes);
  reader.seek(30);
  header.sectorShift = reader.u16();
  header.miniSectorShift = reader.u16();
  reader.seek(44);
  header.fatSectorCount = reader.u32();
  header.firstDirectorySector = reader.u32();
  reader.skip(4);
  header.miniStreamCutoff = reader.u32();
  header.firstMiniFatSector = reader.u32();
  header.miniFatSectorCount = reader.u32();
  header.firstDifatSector = reader.u32();
  header.difatSectorCount = reader.u32();
  for (uint32_t& sector : header.fatSectors) sector = reader.u32();
  return header.sectorShift >= kLeastShift && header.sectorShift <= kMostShift &&
         header.miniSectorShift >= kLeastMiniShift && header.miniSectorShift <= header.sectorShift;
}

}  // namespace

bool StructStgReadHeader(IDataStream* stream, tStructHeader* header) {
  HeaderBytes bytes;
  return readBytes(stream, bytes) && parse(bytes, *header);
}

bool StructStgWriteEmptyFile(IDataStream* stream, tStructHeader* header) {
  *header = {};
  header->fatSectors.fill(struct_sector::kFree);
  header->fatSectors[0] = 0;

  ByteWriter file;
  file.text(kStructSignature).zeros(16).u16(0x3E).u16(3).u16(0xFFFE).u16(9).u16(6).zeros(10);
  file.u32(header->fatSectorCount).u32(header->firstDirectorySector).u32(0).u32(header->miniStreamCutoff);
  file.u32(header->firstMiniFatSector).u32(0).u32(header->firstDifatSector).u32(0);
  for (const uint32_t sector : header->fatSectors) file.u32(sector);

  file.u32(struct_sector::kFat).u32(struct_sector::kEndOfChain);
  while (file.size() < 2 * tStructHeader::kSize) file.u32(struct_sector::kFree);

  tStructEntry root;
  root.name = u"Root Entry";
  root.type = StructEntryType::kRoot;
  root.startSector = struct_sector::kEndOfChain;
  root.writeTo(file);
  while (file.size() < 3 * tStructHeader::kSize) tStructEntry().writeTo(file);

  return SUCCEEDED(stream->setPosition(0)) && SUCCEEDED(stream->setSize(0)) && streams::write(stream, file.view());
}

bool StructStgIsStorage(IUnknown* asset) {
  const ErrorSilencer silence;
  HeaderBytes bytes;
  if (!readBytes(GetAssetDataStream(asset), bytes)) return false;
  ByteReader reader(bytes);
  if (!reader.consume(kStructSignature)) return false;
  const auto reserved = [&](uint64_t position) { return reader.seek(position) && reader.u32() != 0; };
  return reader.seek(34) && reader.u16() == 0 && !reserved(36) && !reserved(40);
}

std::optional<CLSID> StructStgGetRootCLSID(IUnknown* asset) {
  const ErrorSilencer silence;
  const auto stream = GetAssetDataStream(asset);
  tStructHeader header;
  std::array<uint8_t, tStructEntry::kSize> bytes;
  if (!StructStgReadHeader(stream, &header) || header.firstDirectorySector > struct_sector::kLargest) return {};
  const uint64_t position = header.positionOf(header.firstDirectorySector);
  const auto size = streams::size(stream);
  if (!size || *size < position + bytes.size() || !streams::readAt(stream, position, bytes)) return {};
  return tStructEntry::readFrom(bytes).classID;
}

CInterfacePtr<IDataStream> GetAssetDataStream(IUnknown* asset, bool writable) {
  // An asset is asked first for what it surely has: some make a copy of their file in search of other interfaces.
  const auto access = queryInterface<IAssetAccess>(asset);
  if (!access) return queryInterface<IDataStream>(asset);
  CInterfacePtr<IDataStream> data;
  if (access->IsContainer()) return nullptr;
  const StreamMode mode = writable ? StreamMode::kReadWrite : StreamMode::kRead;
  return SUCCEEDED(access->OpenDataStream(mode, data.out())) ? data : nullptr;
}
