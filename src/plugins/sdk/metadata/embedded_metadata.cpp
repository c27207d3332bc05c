/*
 * Finds XMP packets and IPTC datasets in pictures and movies: the first bytes tell the container,
 * whose structure is then followed to the block. The functions at the end wrap the stream in a
 * File, whose reads give nothing or 0 outside the file, so the walkers can use stated lengths and
 * offsets with few checks of their own. JPEG segments are joined, TIFF and Photoshop files go
 * through taggedBlock(), and the other containers have a walker each. An empty result stands for
 * absent, damaged and too large alike.
 */
#include "plugins/sdk/metadata/embedded_metadata.h"

#include <zlib.h>

#include <optional>

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/security/md5.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/metadata/iptc_datasets.h"
#include "plugins/sdk/metadata/photoshop_resources.h"

namespace metadata {
namespace {

using namespace std::string_view_literals;
using Bytes = std::vector<uint8_t>;

/// Where the containers keep one kind of metadata.
struct Places {
  uint16_t tiffTag;
  uint16_t photoshopResource;
};
constexpr Places kXmp{700, photoshop_resource::kXmp};
constexpr Places kIptc{33723, photoshop_resource::kIptc};
// Holds a whole block of Photoshop resources, in which findPhotoshopResource() then looks for the
// single one.
constexpr uint16_t kPhotoshopTiffTag = 34377;

constexpr uint8_t kApp1 = 0xE1;

// barePacket() looks for the opening of a packet within these bytes only.
constexpr size_t kHeadSize = 256;
/// Photoshop lists in them from which files it has ever copied something.
constexpr uint64_t kLargestPacket = 128 << 20;
/// How many segments, chunks or resources of one file are looked at.
constexpr int kMostParts = 20000;

// A view, valid only as long as the bytes it was made from.
std::string_view textOf(ByteSpan bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

// Borrows the stream, which must outlive it. The size is taken once, so the stream must not change
// meanwhile.
class File {
 public:
  explicit File(IDataStream* stream) : stream_(stream), size_(streams::size(stream).value_or(0)) {
    head_ = readUpTo(0, kHeadSize);
  }

  uint64_t size() const { return size_; }
  std::string_view head() const { return textOf(head_); }
  bool isJpeg() const { return head().starts_with("\xFF\xD8\xFF"); }
  bool isBigTiff() const { return head().starts_with("II+\0"sv) || head().starts_with("MM\0+"sv); }
  bool isTiff() const { return head().starts_with("II*\0"sv) || head().starts_with("MM\0*"sv) || isBigTiff(); }
  bool isMovie() const {
    // The type follows a size of four bytes. The length is tested first because substr() throws
    // when it starts beyond the end.
    const std::string_view firstBox = head().size() < 8 ? ""sv : head().substr(4, 4);
    return firstBox == "ftyp" || firstBox == "moov" || firstBox == "mdat" || firstBox == "wide";
  }

  /// Empty unless the whole range is there and is not too large.
  Bytes read(uint64_t offset, uint64_t count) const {
    // The offset is tested before the subtraction, which could otherwise wrap; adding offset and
    // count could overflow with numbers from a damaged file.
    if (count > kLargestPacket || offset > size_ || count > size_ - offset) return {};
    return streams::readRange(stream_, offset, count).value_or(Bytes());
  }
  Bytes readUpTo(uint64_t offset, uint64_t count) const {
    // Shortens the range to what the file has. A remainder above kLargestPacket still gives
    // nothing.
    return offset < size_ ? read(offset, std::min(count, size_ - offset)) : Bytes();
  }
  /// 0 beyond the end.
  template <class T>
  T number(uint64_t offset, ByteOrder order = ByteOrder::kBig) const {
    return ByteReader(read(offset, sizeof(T)), order).read<T>();
  }
  bool has(uint64_t offset, std::string_view text) const { return textOf(read(offset, text.size())) == text; }

 private:
  IDataStream* const stream_;
  const uint64_t size_;
  Bytes head_;
};

/// The segments of that marker that start with the signature, joined, without it and the `skipped` bytes after it.
Bytes jpegSegments(const File& file, uint8_t wanted, std::string_view signature, size_t skipped = 0) {
  constexpr uint8_t kFill = 0xFF;
  constexpr uint8_t kStartOfScan = 0xDA;
  const size_t prefix = signature.size() + skipped;
  Bytes joined;
  // Behind the two bytes that start the picture.
  uint64_t position = 2;
  for (int part = 0; part < kMostParts && joined.size() < kLargestBlock; ++part) {
    const Bytes bytes = file.read(position, 4);
    ByteReader header(bytes, ByteOrder::kBig);
    // Ends the walk at the end of the file too, where the reader has only zeros to give.
    if (header.u8() != kFill) break;
    const uint8_t marker = header.u8();
    const size_t length = header.u16();
    if (marker == kStartOfScan) break;
    // The stated length includes its own two bytes. For the XMP signature of 29 bytes, a length of
    // 1031 leaves 1000 bytes of content, 33 bytes behind the segment's start. The comparison keeps
    // that subtraction from wrapping.
    if (marker == wanted && length >= 2 + prefix && file.has(position + 4, signature)) {
      const Bytes content = file.read(position + 4 + prefix, length - 2 - prefix);
      joined.insert(joined.end(), content.begin(), content.end());
    }
    // Of several fill bytes in a row one is skipped at a time, since the last of them introduces
    // the marker.
    position += marker == kFill ? 1 : 2 + length;
  }
  return joined;
}

Bytes photoshopFileResources(const File& file) {
  constexpr uint64_t kColorDataLength = 26;
  // The length of the resources follows the colour data, which state their own length at byte 26.
  // With 768 bytes of colours it stands at 798 and the resources start at 802.
  const uint64_t lengthAt = kColorDataLength + 4 + file.number<uint32_t>(kColorDataLength);
  // Capped and read as far as the file goes, so a cut file still gives the resources it has.
  return file.readUpTo(lengthAt + 4, std::min<uint64_t>(file.number<uint32_t>(lengthAt), kLargestPacket));
}

/// The two forms of TIFF differ in the width of their offsets and of their count of entries.
template <class Offset>
constexpr size_t kTiffEntrySize = 4 + 2 * sizeof(Offset);

ByteOrder tiffOrderOf(const File& file) { return file.head().starts_with("II") ? ByteOrder::kLittle : ByteOrder::kBig; }

/// Those of the first picture.
template <class Offset, class Count>
Bytes tiffEntries(const File& file) {
  const ByteOrder order = tiffOrderOf(file);
  // The place of the first directory is stated at byte 4 in a classic TIFF and at byte 8 in a
  // BigTIFF, which in both is the width of an offset.
  const uint64_t directory = file.number<Offset>(sizeof(Offset), order);
  // An entry takes 12 bytes, or 20 in a BigTIFF. A directory that is cut off gives no entries at
  // all.
  return file.read(directory + sizeof(Count), file.number<Count>(directory, order) * kTiffEntrySize<Offset>);
}

template <class Offset, class Count>
Bytes tiffValueOf(const File& file, uint16_t wanted) {
  constexpr size_t kEntrySize = kTiffEntrySize<Offset>;
  constexpr uint16_t kLongType = 4;
  const ByteOrder order = tiffOrderOf(file);
  const Bytes entries = tiffEntries<Offset, Count>(file);
  for (ByteReader reader(entries, order); reader.has(kEntrySize);) {
    const uint16_t tag = reader.u16();
    // Datasets may be stored as 32-bit numbers: a count of 25 then means 100 bytes, of which the
    // last may be padding. Other types are counted in bytes.
    const uint64_t unit = reader.u16() == kLongType ? 4 : 1;
    const uint64_t length = unit * reader.read<Offset>();
    const auto offset = reader.read<Offset>();
    // A value short enough to stand in the entry holds no metadata.
    if (tag == wanted && length > sizeof offset) return file.read(offset, length);
  }
  return {};
}

template <class Offset, class Count>
bool hasAllTiffValues(const File& file) {
  // Indexed by the type of an entry; 0 marks a type without a known size, which is then counted as
  // one byte.
  constexpr uint8_t kUnitSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 0, 0, 8, 8, 8};
  const Bytes entries = tiffEntries<Offset, Count>(file);
  for (ByteReader reader(entries, tiffOrderOf(file)); reader.has(kTiffEntrySize<Offset>);) {
    reader.u16();
    const uint16_t type = reader.u16();
    const uint64_t count = reader.read<Offset>();
    const uint64_t offset = reader.read<Offset>();
    const uint64_t unit = type < std::size(kUnitSizes) ? kUnitSizes[type] : 0;
    // Divides instead of multiplying, as the product could overflow with a count from a damaged
    // file.
    const bool isInside = offset <= file.size() && count <= (file.size() - offset) / std::max<uint64_t>(unit, 1);
    // In a classic TIFF two 16-bit values fit into the entry, so its last field is no offset and
    // is not tested. Three do not fit and must lie inside the file.
    if (count > sizeof(Offset) / std::max<uint64_t>(unit, 1) && !isInside) return false;
  }
  // No readable directory means no whole picture.
  return !entries.empty();
}

Bytes tiffValue(const File& file, uint16_t wanted) {
  return file.isBigTiff() ? tiffValueOf<uint64_t, uint64_t>(file, wanted)
                          : tiffValueOf<uint32_t, uint16_t>(file, wanted);
}

/// Empty when the data are damaged or grow too large.
Bytes inflated(ByteSpan packed) {
  // The unpacked size is not known beforehand, so the room grows from 64 KB to 256 KB, 1 MB and so
  // on while the data do not fit.
  for (uint64_t room = 64 << 10; room <= kLargestBlock; room *= 4) {
    Bytes bytes(room);
    // Set anew in each round, because uncompress() overwrites it.
    uLongf size = room;
    const int status = uncompress(bytes.data(), &size, packed.data(), packed.size());
    if (status == Z_BUF_ERROR) continue;
    bytes.resize(status == Z_OK ? size : 0);
    return bytes;
  }
  return {};
}

/// From what follows the keyword of an iTXt chunk: compression flag and method, language, translated keyword, text.
Bytes pngText(const Bytes& chunk) {
  // Starts behind the two flag bytes, which may be zero themselves. In 00 00 "en" 00 00 "<" the
  // language ends at 4, the empty keyword at 5, and the text starts at 6.
  const size_t languageEnd = textOf(chunk).find('\0', 2);
  const size_t keywordEnd =
      languageEnd == std::string_view::npos ? languageEnd : textOf(chunk).find('\0', languageEnd + 1);
  if (keywordEnd == std::string_view::npos) return {};
  const ByteSpan text = ByteSpan(chunk).subspan(keywordEnd + 1);
  const bool isCompressed = chunk.front() != 0;
  return isCompressed ? inflated(text) : Bytes(text.begin(), text.end());
}

Bytes pngPacket(const File& file) {
  constexpr auto kStart = "iTXtXML:com.adobe.xmp\0"sv;
  // The length, the type and the checksum, which the stated length leaves out.
  constexpr uint64_t kChunkFrame = 12;
  uint64_t position = 8;
  for (int part = 0; part < kMostParts; ++part) {
    // These 26 bytes are more than the closing chunk of 12 has, so the walk ends there.
    const Bytes header = file.read(position, 4 + kStart.size());
    if (header.empty()) break;
    const uint64_t length = ByteReader(header, ByteOrder::kBig).u32();
    if (textOf(header).ends_with(kStart))
      return pngText(file.read(position + header.size(), length + 4 - kStart.size()));
    position += length + kChunkFrame;
  }
  return {};
}

// An `end` of 0 means that nothing was found.
struct Range {
  uint64_t start = 0;
  uint64_t end = 0;
};

/// What follows the tag (a type, and for an extension box its id) of the first such box; empty when there is none.
Range movieBox(const File& file, Range within, std::string_view tag) {
  constexpr uint32_t kToTheEnd = 0;
  constexpr uint32_t kWideSize = 1;
  constexpr uint64_t kBoxHeader = 8;
  uint64_t position = within.start;
  // An empty range ends the loop at once, so calls can be nested without testing each result.
  for (int part = 0; part < kMostParts && within.end - position >= kBoxHeader; ++part) {
    const uint32_t stated = file.number<uint32_t>(position);
    uint64_t size = stated == kToTheEnd ? within.end - position : stated;
    if (stated == kWideSize) size = file.number<uint64_t>(position + kBoxHeader);
    // A smaller size would not get past the box's own header, and a larger one would make the
    // loop's subtraction wrap.
    if (size < kBoxHeader || size > within.end - position) break;
    // A plain type of four bytes puts the content at byte 8, the extension box's tag of 20 bytes
    // at byte 24. A wide size adds eight.
    const uint64_t header = sizeof stated + tag.size() + (stated == kWideSize ? sizeof size : 0);
    if (size >= header && file.has(position + sizeof stated, tag)) return {position + header, position + size};
    position += size;
  }
  return {};
}

Bytes moviePacket(const File& file) {
  constexpr auto kExtensionBox = "uuid\xBE\x7A\xCF\xCB\x97\xA9\x42\xE8\x9C\x71\x99\x94\x91\xE3\xAF\xAC"sv;
  const Range whole{0, file.size()};
  Range packet = movieBox(file, whole, kExtensionBox);
  // Without the extension box the packet is sought as user data of the movie, one level at a time.
  if (packet.end == 0) packet = movieBox(file, movieBox(file, movieBox(file, whole, "moov"), "udta"), "XMP_");
  return file.read(packet.start, packet.end - packet.start);
}

Bytes webPPacket(const File& file) {
  // Behind "RIFF", the length and "WEBP".
  uint64_t position = 12;
  for (int part = 0; part < kMostParts && position < file.size(); ++part) {
    const uint64_t length = file.number<uint32_t>(position + 4, ByteOrder::kLittle);
    if (file.has(position, "XMP ")) return file.read(position + 8, length);
    // Chunks are padded to an even length: one with 5 bytes of data takes 14 with its header.
    position += 8 + length + length % 2;
  }
  return {};
}

Bytes gifPacket(const File& file) {
  // Writers put the extension before the first picture.
  constexpr uint64_t kReach = 256 << 10;
  constexpr auto kSignature = "XMP DataXMP"sv;
  const Bytes start = file.readUpTo(0, kReach);
  const size_t found = textOf(start).find(kSignature);
  if (found == std::string_view::npos) return {};
  const auto first = start.begin() + found + kSignature.size();
  constexpr uint8_t kTrailerStart = 1;
  // The packet stands there as plain text, and a byte of 1 cannot occur in XML, so the first one
  // ends it. Without one, what was read is taken to its end.
  return {first, std::find(first, start.end(), kTrailerStart)};
}

Bytes barePacket(const File& file) {
  const size_t start = file.head().find('<');
  // A zero byte before the first bracket points to binary data; a byte order mark may stand there.
  if (start == std::string_view::npos || file.head().substr(0, start).find('\0') != std::string_view::npos) return {};
  for (const std::string_view opening : {"<?xpacket begin"sv, "<x:xmpmeta"sv, "<x:xapmeta"sv}) {
    if (file.head().find(opening) != std::string_view::npos) return file.read(start, file.size() - start);
  }
  return {};
}

Bytes photoshopResources(const File& file) {
  constexpr uint8_t kApp13 = 0xED;
  // A block of resources can be spread over several segments and is only readable once they are
  // joined.
  if (file.isJpeg()) return jpegSegments(file, kApp13, "Photoshop 3.0\0"sv);
  if (file.head().starts_with("8BPS")) return photoshopFileResources(file);
  return file.isTiff() ? tiffValue(file, kPhotoshopTiffTag) : Bytes();
}

/// Programs that write both XMP and IPTC leave a digest of the datasets that belong to the packet.
bool belongToXmp(ByteSpan datasets, ByteSpan digest) {
  constexpr int kMostPadding = 3;  // In a TIFF file.
  // Takes off one zero byte per round. If 98 bytes were stored as 25 numbers of four bytes, the
  // digest fits in the third round, with two zeros gone.
  for (int padding = 0; !std::ranges::equal(digest, md5Of(datasets)); ++padding) {
    if (padding == kMostPadding || datasets.empty() || datasets.back() != 0) return false;
    datasets = datasets.first(datasets.size() - 1);
  }
  return true;
}

/// Nothing for a file that is neither TIFF nor Photoshop.
std::optional<Bytes> taggedBlock(const File& file, const Places& places) {
  // An empty block still says that the kind of file was recognised, which keeps findXmpPacket()
  // from trying the other containers.
  if (file.head().starts_with("8BPS"))
    return findPhotoshopResource(photoshopFileResources(file), places.photoshopResource);
  if (!file.isTiff()) return std::nullopt;
  Bytes value = tiffValue(file, places.tiffTag);
  // The file's own tag comes first; Photoshop's resource is asked only where that is missing or
  // empty.
  return value.empty() ? findPhotoshopResource(tiffValue(file, kPhotoshopTiffTag), places.photoshopResource) : value;
}

/// Where only Photoshop's resource has the texts, some programs add the tag with nothing but what they change, and
/// bring the resource up to date.
Bytes fullerThanTag(const File& tiff, Bytes tagged) {
  Bytes resource = findPhotoshopResource(tiffValue(tiff, kPhotoshopTiffTag), kIptc.photoshopResource);
  return IptcDatasets(resource).sayAllOf(IptcDatasets(tagged)) ? std::move(resource) : std::move(tagged);
}

}  // namespace

std::vector<uint8_t> findXmpPacket(IDataStream* stream) {
  const ErrorSilencer silence;
  const File file(stream);
  if (file.isJpeg()) return jpegSegments(file, kApp1, "http://ns.adobe.com/xap/1.0/\0"sv);
  if (auto block = taggedBlock(file, kXmp)) return std::move(*block);
  if (file.head().starts_with("\x89PNG")) return pngPacket(file);
  if (file.head().starts_with("GIF8")) return gifPacket(file);
  // Sound and video files start with "RIFF" too, so the form is tested as well.
  if (file.head().starts_with("RIFF") && file.has(8, "WEBP")) return webPPacket(file);
  if (file.isMovie()) return moviePacket(file);
  // Comes last, since it knows no signature and searches the head for text.
  return barePacket(file);
}

std::vector<uint8_t> findJpegSegments(IDataStream* stream, uint8_t marker, std::string_view signature) {
  const ErrorSilencer silence;
  const File file(stream);
  return file.isJpeg() ? jpegSegments(file, marker, signature) : Bytes();
}

std::vector<uint8_t> findTiffValue(IDataStream* stream, uint16_t tag) {
  const ErrorSilencer silence;
  const File file(stream);
  return file.isTiff() ? tiffValue(file, tag) : Bytes();
}

std::vector<uint8_t> findXmpExtension(IDataStream* stream) {
  // Each piece states the packet's digest and length and its own offset. Writers keep the pieces in order.
  constexpr size_t kPieceHeader = 32 + 4 + 4;
  const ErrorSilencer silence;
  const File file(stream);
  return file.isJpeg() ? jpegSegments(file, kApp1, "http://ns.adobe.com/xmp/extension/\0"sv, kPieceHeader) : Bytes();
}

std::vector<uint8_t> findIptcDatasets(IDataStream* stream) {
  const ErrorSilencer silence;
  const File file(stream);
  // taggedBlock() has no answer for a JPEG file, so its resources are searched here.
  if (file.isJpeg()) return findPhotoshopResource(photoshopResources(file), kIptc.photoshopResource);
  Bytes block = taggedBlock(file, kIptc).value_or(Bytes());
  return file.isTiff() ? fullerThanTag(file, std::move(block)) : block;
}

bool isWholePicture(IDataStream* stream) {
  constexpr uint64_t kRiffHeader = 8;
  const ErrorSilencer silence;
  const File file(stream);
  if (file.head().starts_with("RIFF") && file.has(kRiffHeader, "WEBP")) {
    // The stated length leaves out the first eight bytes: 1000 needs a file of 1008. More bytes
    // behind it do no harm.
    return file.number<uint32_t>(4, ByteOrder::kLittle) + kRiffHeader <= file.size();
  }
  if (file.isBigTiff()) return hasAllTiffValues<uint64_t, uint64_t>(file);
  // A file of another kind is not judged and gives false.
  return file.isTiff() && hasAllTiffValues<uint32_t, uint16_t>(file);
}

bool isXmpPacket(IDataStream* stream) {
  const ErrorSilencer silence;
  return !barePacket(File(stream)).empty();
}

std::vector<uint8_t> findIptcNewerThanXmp(IDataStream* stream) {
  const ErrorSilencer silence;
  const File file(stream);
  const Bytes digest = findPhotoshopResource(photoshopResources(file), photoshop_resource::kIptcDigest);
  // Without a digest nothing tells which of the two is newer, so no datasets are returned.
  Bytes datasets = digest.empty() ? Bytes() : findIptcDatasets(stream);
  // In a TIFF or Photoshop file the digest is compared with taggedBlock()'s datasets, since
  // findIptcDatasets() may have chosen the resource over the tag. A JPEG file has no such block
  // and its datasets are compared themselves. A match means that the packet already covers them.
  return belongToXmp(taggedBlock(file, kIptc).value_or(datasets), digest) ? Bytes() : datasets;
}

}  // namespace metadata
