/*
 * Shows the Macintosh file inside a MacBinary file as an asset with two forks, and can replace it.
 * The header is read when the asset is made and kept in `header_`, which gives the offsets and
 * lengths for reading. Writing builds a complete new file in an AssetReplacement. After a
 * successful commit `header_` and the description change together, so after a failure the object
 * still describes the former file.
 */
#include "plugins/stores/mac_binary/mac_binary_asset.h"

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/asset_replacement.h"

namespace {

std::optional<MacBinaryHeader> headerOf(IAssetAccess* asset) {
  // Being no MacBinary file is an ordinary answer here, not an error to report.
  const ErrorSilencer quiet;
  CInterfacePtr<IDataStream> stream;
  if (!asset || FAILED(asset->OpenDataStream(StreamMode::kRead, stream.out()))) return std::nullopt;
  return MacBinaryHeader::read(stream);
}

AssetDescription describe(const MacBinaryHeader& header) {
  return {header.name, header.created, header.modified, header.type, header.creator};
}

/// Nothing for a fork that is too long for the header.
std::optional<uint32_t> forkLength(IDataStream* fork) {
  // No fork counts as length 0, whereas a fork whose size can't be read gives nothing and so stops
  // the copy.
  const auto size = fork ? streams::size(fork) : 0;
  return size && *size <= UINT32_MAX ? std::optional(static_cast<uint32_t>(*size)) : std::nullopt;
}

std::optional<MacBinaryHeader> headerFor(IAssetAccess* source) {
  MacBinaryHeader header;
  header.name = copyNameOf(source);
  if (header.name.isEmpty() || FAILED(source->GetDates(&header.created, &header.modified)) ||
      FAILED(source->GetMacTypeCreator(&header.type, &header.creator))) {
    return std::nullopt;
  }
  const auto finder = queryInterface<IMacFileAssetAccess2>(source);
  // Keeps the high byte alone: 0x2104 becomes 0x2100. A source that tells no flags leaves the
  // default.
  if (uint16_t flags = 0; finder && SUCCEEDED(finder->GetFinderFlags(&flags))) header.finderFlags = flags & 0xFF00;
  return header;
}

bool appendFork(IDataStream* fork, uint32_t length, platform::File& file) {
  // Copies at most 32 KiB at a time: 70000 bytes go as 32768, 32768 and 4464. With length 0 the
  // loop never runs, so `fork` may then be null.
  std::vector<uint8_t> chunk(std::min<uint32_t>(length, 32 << 10));
  for (uint32_t offset = 0; offset < length;) {
    const MutableByteSpan part(chunk.data(), std::min<size_t>(chunk.size(), length - offset));
    if (!streams::readAt(fork, offset, part) || !file.write(part.data(), part.size())) return false;
    offset += static_cast<uint32_t>(part.size());
  }
  // Forks in a MacBinary file are filled up to a multiple of 128 bytes.
  return file.write(std::string(MacBinaryHeader::paddingAfter(length), '\0'));
}

}  // namespace

bool IsMacBinaryFile(IAssetAccess* asset) { return headerOf(asset).has_value(); }

CInterfacePtr<IAssetAccess> CreateMacBinaryAsset(IAssetAccess* file) {
  const auto header = headerOf(file);
  return header ? makeObject<CMacBinaryAssetAccess>(unwrapped(file), *header) : nullptr;
}

CMacBinaryAssetAccess::CMacBinaryAssetAccess(IAssetAccess* file, MacBinaryHeader header)
    : ComDerived(CLSID_MacBinStore, file, CXString(), describe(header)), header_(std::move(header)) {}

HRESULT CMacBinaryAssetAccess::IsSameAsset(IAssetAccess* other, bool* same) {
  const HRESULT result = CMemberAsset::IsSameAsset(other, same);
  // A failure or a "no" of the base class stands. Its "yes" holds only if the names match too.
  if (FAILED(result) || !*same) return result;
  CXString otherName;
  if (FAILED(other->GetName(&otherName))) return E_FAIL;
  *same = otherName == description().name;
  return S_OK;
}

HRESULT CMacBinaryAssetAccess::GetFinderFlags(uint16_t* flags) {
  *flags = header_.finderFlags;
  return S_OK;
}

HRESULT CMacBinaryAssetAccess::GetForkLengths(uint32_t* data, uint32_t* resources) {
  *data = header_.dataLength;
  *resources = header_.resourceLength;
  return S_OK;
}

CInterfacePtr<IDataStream> CMacBinaryAssetAccess::openPart(uint64_t offset, uint32_t length) {
  CInterfacePtr<IDataStream> file;
  if (FAILED(containerAsset()->OpenDataStream(StreamMode::kRead, file.out()))) return nullptr;
  const auto size = streams::size(file);
  // Refuses a part that a shortened file no longer holds: 1000 bytes at offset 128 need at least
  // 1128. The sum is made in 64 bits, so it doesn't wrap.
  return size && *size >= offset + length ? newSubStream(file, offset, length) : nullptr;
}

HRESULT CMacBinaryAssetAccess::CopyFrom(IAssetAccess* source) {
  CInterfacePtr<IDataStream> data;
  CInterfacePtr<IDataStream> resources;
  if (!source || FAILED(source->OpenDataStream(StreamMode::kRead, data.out()))) return E_FAIL;
  {
    const ErrorSilencer quiet;
    // Many files have no resource fork, so failing to open one means an empty fork.
    if (FAILED(source->OpenForkStream(StreamMode::kRead, resources.out()))) resources = nullptr;
  }
  const auto dataLength = forkLength(data);
  const auto resourceLength = forkLength(resources);
  auto header = headerFor(source);
  if (!dataLength || !resourceLength || !header) return E_FAIL;
  // The lengths have to be in the header before it is turned into bytes, as it is written ahead of
  // the forks.
  header->dataLength = *dataLength;
  header->resourceLength = *resourceLength;

  AssetReplacement content(containerAsset());
  const auto head = header->toBytes();
  if (!content.file() || !content.file().write(head.data(), head.size()) ||
      !appendFork(data, *dataLength, content.file()) || !appendFork(resources, *resourceLength, content.file()) ||
      !content.commit()) {
    return E_FAIL;
  }
  // The object keeps at most 31 characters, the limit of classic Macintosh file names. The bytes
  // were made before this cut.
  header->name = header->name.substring(0, 31);
  header_ = std::move(*header);
  setDescription(describe(header_));
  return S_OK;
}

HRESULT CMacBinaryAssetAccess::Delete() {
  AssetReplacement content(containerAsset());
  // Overwrites the file with zeros the size of a header, instead of removing it.
  if (!content.file() || !content.file().write(std::string(MacBinaryHeader::kSize, '\0')) || !content.commit()) {
    return E_FAIL;
  }
  // Resets all fields but the name to their defaults.
  header_ = {.name = header_.name};
  setDescription(describe(header_));
  return S_OK;
}
