/*
 * Adds an asset to a ZIP draft, as one member or, in the Mac OS X form, with a second one for its
 * fork. AssetPacker chooses the form and describes each entry. Its add begins the entry, lets a
 * callback feed the bytes to a MemberWriter, and then finishes or drops it, so one member is
 * complete before the next begins. MemberWriter passes packed or plain bytes on while it gathers
 * the check value and size, which the draft receives at the end.
 */
#include "plugins/processors/zip/member_encoding.h"

#include <zlib.h>

#include "base/error/error.h"
#include "base/file/mac_file_type.h"
#include "base/text/utf8.h"
#include "base/time/time_value.h"
#include "base/values/stream_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/values/progress.h"
#include "plugins/sdk/mac/apple_double.h"
#include "plugins/sdk/store/asset_helpers.h"

namespace {

constexpr size_t kChunkSize = 64 << 10;
// ZIP keeps the lengths of names and comments in 16 bits, so longer text is cut to this many
// bytes.
constexpr size_t kLongestText = 0xFFFF;
constexpr uint32_t kArchiveAttribute = 32;

/// Packs the bytes of one member. With method 0 they are stored as they are.
class MemberWriter {
 public:
  MemberWriter(ZipDraft& archive, uint16_t method) : archive_(archive), packed_(kChunkSize) {
    // An empty stream_ marks the stored method for write, finish and the destructor.
    if (method == zip::kStored) return;
    stream_.emplace();
    // Negative window bits make raw deflate data, without the zlib header and trailer, which is
    // what a ZIP member holds.
    if (deflateInit2(&*stream_, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL - 1, Z_DEFAULT_STRATEGY) !=
        Z_OK) {
      throw std::bad_alloc();
    }
  }
  // A copy would end the same deflate stream twice.
  MemberWriter(const MemberWriter&) = delete;
  MemberWriter& operator=(const MemberWriter&) = delete;
  ~MemberWriter() {
    if (stream_) deflateEnd(&*stream_);
  }

  bool write(ByteSpan bytes) {
    if (bytes.empty()) return true;  // Without an address, the check value would start anew.
    // Check value and size both describe the bytes before packing.
    crc_ = static_cast<uint32_t>(crc32_z(crc_, bytes.data(), bytes.size()));
    size_ += bytes.size();
    return stream_ ? deflateAll(bytes, Z_NO_FLUSH) : archive_.write(bytes);
  }
  bool finish() {
    // An empty member needs Z_FINISH too, since deflate data has an end mark even when it holds
    // nothing. A size of 0xFFFFFFFF is refused along with larger ones, because ZIP uses that value
    // in its 32-bit fields to point to ZIP64 data.
    return (!stream_ || deflateAll({}, Z_FINISH)) && size_ < UINT32_MAX &&
           archive_.finish(crc_, static_cast<uint32_t>(size_));
  }

 private:
  bool deflateAll(ByteSpan bytes, int flush) {
    stream_->next_in = const_cast<uint8_t*>(bytes.data());
    stream_->avail_in = static_cast<uInt>(bytes.size());
    // A full output buffer may mean that more is waiting, so this repeats until deflate leaves
    // room.
    do {
      stream_->next_out = packed_.data();
      stream_->avail_out = static_cast<uInt>(packed_.size());
      // Z_BUF_ERROR is let through: it only says that there was nothing left to do, as when the
      // round before filled the buffer exactly.
      if (deflate(&*stream_, flush) == Z_STREAM_ERROR) return false;
      if (!archive_.write(ByteSpan(packed_).first(packed_.size() - stream_->avail_out))) return false;
    } while (stream_->avail_out == 0);
    return true;
  }

  ZipDraft& archive_;
  std::optional<z_stream> stream_;
  std::vector<uint8_t> packed_;
  uint32_t crc_ = 0;
  uint64_t size_ = 0;
};

struct Content {
  CInterfacePtr<IDataStream> stream;  ///< Null for none.
  uint64_t size = 0;
};

// The method pointer lets data and fork share this code. When the size cannot be told the stream
// is given up too, so the caller sees either both or neither.
Content open(HRESULT (IAssetAccess::*method)(StreamMode, IDataStream**), IAssetAccess* asset) {
  Content content;
  if (FAILED((asset->*method)(StreamMode::kRead, content.stream.out())) || !content.stream) return {};
  const auto size = streams::size(content.stream);
  return size ? Content{content.stream, *size} : Content{};
}

PackingResult writeContent(MemberWriter& writer, const Content& content, IProgress* progress) {
  std::vector<uint8_t> chunk(std::min<uint64_t>(content.size, kChunkSize));
  // Content of 100,000 bytes goes in chunks of 65,536 and 34,464. Empty content never enters the
  // loop, so a missing fork with its null stream counts as added.
  for (uint64_t done = 0; done < content.size; done += chunk.size()) {
    if (progress) {
      bool cancelled = false;
      progress->addValue(1);
      // Asked before each chunk. A failure to answer counts as not cancelled.
      if (SUCCEEDED(progress->isCancelled(&cancelled)) && cancelled) return PackingResult::kCancelled;
    }
    chunk.resize(std::min<uint64_t>(content.size - done, kChunkSize));
    if (!streams::readAt(content.stream, done, chunk) || !writer.write(chunk)) return PackingResult::kFailed;
  }
  return PackingResult::kAdded;
}

FinderInfo finderInfoOf(IAssetAccess* asset) {
  FinderInfo info;
  asset->GetMacTypeCreator(&info.type, &info.creator);
  // The flags keep their initial value for an asset that does not offer this interface.
  if (const auto file = queryInterface<IMacFileAssetAccess2>(asset)) file->GetFinderFlags(&info.flags);
  return info;
}

class AssetPacker {
 public:
  AssetPacker(const PackedAsset& source, const CXString& name, const ZipParameters& parameters, ZipDraft& archive)
      : source_(source), parameters_(parameters), archive_(archive), name_(name) {
    // Without dates from the asset, the current time stands for both.
    if (FAILED(source.asset->GetDates(&created_, &modified_))) created_ = modified_ = oiuCurrentTime();
  }

  PackingResult pack() {
    const Content data = open(&IAssetAccess::OpenDataStream, source_.asset);
    if (!data.stream || name_.isEmpty()) return PackingResult::kFailed;
    // An archive goes in unpacked and under its own name, even when MacBinary is in use.
    const bool isArchive = isZipArchive(source_.asset);
    if (!isArchive && parameters_.formatInUse() == MacForkFormat::kMacBinary) return packMacBinary(data);
    const uint16_t method = isArchive ? zip::kStored : zip::kDeflated;
    const PackingResult result = add(
        describe(name_, method), [&](MemberWriter& writer) { return writeContent(writer, data, source_.progress); });
    // The side file follows only a main member that was added, and the result is then that of the
    // side file.
    return result == PackingResult::kAdded && parameters_.formatInUse() == MacForkFormat::kMacOSX ? packSideFile()
                                                                                                  : result;
  }

 private:
  tZipEntry describe(const CXString& name, uint16_t method) const {
    tZipEntry entry;
    const auto encode = [&](const CXString& text) {
      // Text that cannot be encoded becomes empty. For a name this makes add refuse the entry; a
      // comment is merely left out.
      const std::string bytes = zip::encodeName(parameters_.encoding, text).value_or("");
      return std::string(text::utf8Prefix(bytes, kLongestText));
    };
    entry.name = encode(name);
    entry.method = method;
    if (source_.record) {
      const ErrorSilencer quiet;
      CXString comment;
      bool present = false;
      source_.record->hasValue(archive_field_uid::kComments, &present);
      if (present && SUCCEEDED(source_.record->getString(archive_field_uid::kComments, &comment))) {
        entry.comment = encode(comment);
      }
    }
    // The name of a file may be no UTF-8, and some programs refuse a whole archive that claims it of such a name.
    const bool isUtf8 = (parameters_.encoding == kEncodingCodePage || parameters_.encoding == kEncodingUtf8) &&
                        text::isValidUtf8(entry.name) && text::isValidUtf8(entry.comment);
    const auto isForeign = [](char character) { return static_cast<uint8_t>(character) > 0x7F; };
    // ASCII bytes read the same in either case, so the flag is set only when a byte above 0x7F
    // occurs.
    if (isUtf8 && (std::ranges::any_of(entry.name, isForeign) || std::ranges::any_of(entry.comment, isForeign))) {
      entry.flags = zip::kUtf8Flag;
    }
    const auto [time, date] = zip::toDosTime(modified_);
    entry.time = time;
    entry.date = date;
    entry.externalAttributes = kArchiveAttribute;
    return entry;
  }

  /// `write` gives the writer the member's bytes.
  template <class Write>
  PackingResult add(tZipEntry entry, const Write& write) {
    // Read now, because the entry is moved away in the next statement.
    const uint16_t method = entry.method;
    if (entry.name.empty() || !archive_.begin(std::move(entry))) return PackingResult::kFailed;
    MemberWriter writer(archive_, method);
    PackingResult result = write(writer);
    if (result == PackingResult::kAdded && !writer.finish()) result = PackingResult::kFailed;
    // Once begun, an entry that was not completed has to be taken back, whether it failed or was
    // cancelled.
    if (result != PackingResult::kAdded) archive_.drop();
    return result;
  }

  PackingResult packMacBinary(const Content& data) {
    const Content fork = openFork();
    // The MacBinary header has only 32 bits for this length.
    if (data.size > UINT32_MAX) return PackingResult::kFailed;
    tZipEntry entry = describe(name_ + CXString(u".bin"), zip::kDeflated);
    entry.extra = zipItBlock();
    return add(std::move(entry), [&](MemberWriter& writer) {
      if (!writer.write(macBinaryHeader(data.size, fork.size))) return PackingResult::kFailed;
      // Returned as it is, so that a cancellation is not reported as a failure.
      const PackingResult result = writeContent(writer, data, source_.progress);
      if (result != PackingResult::kAdded) return result;
      // Data and fork are each filled up to a multiple of 128 bytes, where MacBinary readers
      // expect the next part. The fork gets no progress object, so it adds no steps and cannot be
      // cancelled.
      const bool written = writePadding(writer, data.size) &&
                           writeContent(writer, fork, nullptr) == PackingResult::kAdded &&
                           writePadding(writer, fork.size);
      return written ? PackingResult::kAdded : PackingResult::kFailed;
    });
  }

  /// Where Mac OS X looks for the other half of the file. An asset without one needs no such member.
  PackingResult packSideFile() {
    const Content fork = openFork();
    if (fork.size == 0) return PackingResult::kAdded;
    const FinderInfo info = finderInfoOf(source_.asset);
    // The header announces the Finder information only when there is some, so the same flag must
    // decide whether its bytes follow the fork.
    const bool hasInfo = !info.type.isEmpty() || !info.creator.isEmpty() || info.flags != 0;
    tZipEntry entry = describe(CXString(u"__MACOSX/._") + name_, zip::kDeflated);
    entry.comment.clear();
    return add(std::move(entry), [&](MemberWriter& writer) {
      const bool written = writer.write(apple_double::headerFor(fork.size, hasInfo)) &&
                           writeContent(writer, fork, nullptr) == PackingResult::kAdded &&
                           (!hasInfo || writer.write(info.toBytes()));
      return written ? PackingResult::kAdded : PackingResult::kFailed;
    });
  }

  Content openFork() const {
    const ErrorSilencer quiet;
    const Content fork = open(&IAssetAccess::OpenForkStream, source_.asset);
    // A fork that cannot be opened, or whose length does not fit the 32-bit fields, is treated as
    // absent and the asset is packed without it.
    return fork.size < UINT32_MAX ? fork : Content{};
  }

  static bool writePadding(MemberWriter& writer, uint64_t size) {
    constexpr size_t kBlock = 128;
    // The outer remainder turns a whole block of padding into none: 300 bytes get 128 - 44 = 84
    // zeros, 256 bytes get 0.
    return writer.write(std::vector<uint8_t>((kBlock - size % kBlock) % kBlock));
  }

  std::string macName(size_t limit) const {
    std::string name = text::encode(kEncodingMacRoman, name_.view()).value_or("");
    // Mac OS Roman has one byte for each character, so a cut cannot split one.
    if (name.size() > limit) name.resize(limit);
    return name;
  }

  std::vector<uint8_t> zipItBlock() const {
    const std::string name = macName(255);
    ByteWriter block;
    // The length covers what follows it: 4 bytes of signature, 1 for the length of the name, the
    // name, and two codes of 4, which makes 13 and the name. The limit of 255 lets the name's
    // length fit its single byte.
    block.u16(0x2605).u16(static_cast<uint16_t>(name.size() + 13)).text("ZPIT");
    return block.u8(static_cast<uint8_t>(name.size())).text(name).text("BINA").text("SITx").take();
  }

  std::vector<uint8_t> macBinaryHeader(uint64_t dataSize, uint64_t forkSize) const {
    // The seconds from the start of 1904, where Mac time begins, to the start of 1970.
    constexpr uint32_t kSecondsFrom1904 = 2'082'844'800;
    const std::string name = macName(31);
    const FinderInfo info = finderInfoOf(source_.asset);
    ByteWriter header(ByteOrder::kBig);
    // The zeros reach up to offset 65, the place of the type. The argument is worked out after the
    // name is written, so a name of 9 bytes gives 65 - 11 = 54 of them.
    header.u8(0).u8(static_cast<uint8_t>(name.size())).text(name).zeros(65 - header.size());
    const auto [type, creator] = typeAndCreator(info);
    // Just the high byte of the flags has its place here, at offset 73; nine zeros then lead to
    // the data length at 83.
    header.text(type).text(creator).u8(static_cast<uint8_t>(info.flags >> 8)).zeros(9);
    header.u32(static_cast<uint32_t>(dataSize)).u32(static_cast<uint32_t>(forkSize));
    header.u32(created_ + kSecondsFrom1904).u32(modified_ + kSecondsFrom1904);
    // The fields end at offset 99, and 29 zeros complete the 128 bytes.
    return header.zeros(128 - header.size()).take();
  }

  /// The codes that the file has, or else those that are usual for its extension.
  std::pair<std::string, std::string> typeAndCreator(FinderInfo info) const {
    constexpr uint32_t kCodeLength = 4;
    const auto isCode = [](const CXString& code) { return code.length() == kCodeLength; };
    // The lookup runs only when neither code is complete, so it cannot replace one that the file
    // has.
    if (!isCode(info.type) && !isCode(info.creator)) {
      CXString extension;
      source_.asset->GetExtension(&extension);
      utlGetMacTypeAndCreator({}, extension, &info.type, &info.creator);
    }
    const auto bytesOfCode = [&](const CXString& code) {
      const std::string bytes = text::encode(kEncodingMacRoman, code.view()).value_or("");
      return bytes.size() == kCodeLength ? bytes : "????";
    };
    return {bytesOfCode(info.type), bytesOfCode(info.creator)};
  }

  // These refer to the caller's objects, so a packer must not outlive them. AddAssetMember uses it
  // within a single statement.
  const PackedAsset& source_;
  const ZipParameters& parameters_;
  ZipDraft& archive_;
  const CXString name_;
  uint32_t created_ = 0;
  uint32_t modified_ = 0;
};

}  // namespace

// Writing reports one step for each chunk begun, which never exceeds this: 100,000 bytes give 1 +
// 1 = 2 for two chunks, 65,536 give 2 for one, and none give 1.
int32_t packingSteps(uint64_t size) { return static_cast<int32_t>(size / kChunkSize + 1); }

CXString memberNameOf(IAssetAccess* asset) {
  CXString name = copyNameOf(asset);
  // Dots alone would name a folder, and a slash separates folders in a ZIP archive, so both are
  // replaced to keep the member a plain file name.
  if (name == u"." || name == u"..") return u"_";
  name.replaceAllSubstrings(u"/", u"_");
  return name;
}

PackingResult AddAssetMember(const PackedAsset& source, const CXString& name, const ZipParameters& parameters,
                             ZipDraft& archive) {
  return AssetPacker(source, name, parameters, archive).pack();
}
