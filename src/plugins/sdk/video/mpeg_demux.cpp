/*
 * Walks the packets of a program or transport stream and notes in a CTransportDataStream where the
 * payload of the video lies in the carrier. Both walks end when the collected size reaches the
 * budget, the list of pieces is full or the data runs out, and give null if nothing was collected.
 * The program walk goes from start code to start code, while the transport walk steps in packets
 * of fixed size and learns the video's pid from two tables. Two smaller readers take the fields of
 * the first sound frame and of the pack header.
 */
#include "plugins/sdk/video/mpeg_demux.h"

#include "base/bytes/byte_reader.h"
#include "plugins/sdk/video/mpeg_codes.h"

namespace {

constexpr uint64_t kAudioSearchBytes = 1000000;
constexpr int kSyncSearchBytes = 100;
/// Of 16 bytes each. They are enough for the first minutes of any video.
constexpr size_t kMostSections = 4 << 20;

constexpr bool isBetween(uint8_t value, uint8_t first, uint8_t last) { return value >= first && value <= last; }

/// Where the payload of a packet starts, which is given from behind its length on. Both generations of the format can
/// follow each other in one file.
void skipPacketHeader(StreamBits& bits) {
  // MPEG-2 starts with the bits 10: two bytes of flags, then a byte that counts the header bytes
  // still to come.
  if (bits.PeekBits(2) == 2) {
    bits.skipBits(16);
    bits.skipBits(8 * uint64_t{bits.ReadBits(8)});
    return;
  }
  while (bits.PeekBits(8) == 0xFF && bits.ok()) bits.skipBits(8);
  if (bits.PeekBits(2) == 1) bits.skipBits(16);  // The size of the buffer.
  const uint32_t times = bits.PeekBits(4);
  // The four bits are part of what is skipped: 2 marks one time of 5 bytes, 3 marks two of them,
  // and otherwise a single byte is left.
  bits.skipBits(times == 2 ? 40 : times == 3 ? 80 : 8);
}

class TransportDemuxer {
 public:
  TransportDemuxer(IDataStream* carrier, uint64_t budget)
      : bits_(carrier), video_(makeObject<CTransportDataStream>(carrier)), budget_(budget) {}

  CInterfacePtr<IDataStream> run() {
    uint64_t size = 0;
    // Packets are taken to lie back to back from the first byte on. The size is asked after each
    // one, so the last may exceed the budget.
    for (uint64_t place = 0; place + kPacketBytes <= bits_.size() && size < budget_; place += kPacketBytes) {
      if (video_->sectionCount() >= kMostSections) break;
      bits_.seek(place);
      readPacket(bytesOf(bits_.readText(kPacketBytes)), place);
      video_->getSize(&size);
    }
    return size > 0 ? video_ : nullptr;
  }

 private:
  static constexpr size_t kPacketBytes = 188;
  static constexpr uint16_t kPidMask = 0x1FFF;
  static constexpr uint16_t kLastTablePid = 0x1F;
  static constexpr uint16_t kNullPid = 0x1FFF;
  static constexpr uint8_t kMpeg2Video = 2;

  void readPacket(ByteSpan packet, uint64_t place) {
    ByteReader reader(packet, ByteOrder::kBig);
    const bool isPacket = reader.u8() == mpeg::kPacketMark;
    const uint16_t start = reader.u16();
    const uint16_t pid = start & kPidMask;
    const bool startsUnit = start & 0x4000;
    const uint8_t control = reader.u8() >> 4 & 3;
    // Once the video's pid is known, other packets are dropped, tables included. A program map
    // without MPEG-2 video sets only knowsVideo_, after which nothing more is collected.
    if (!isPacket || pid == kNullPid || (videoPid_ && pid != *videoPid_) || (knowsVideo_ && !videoPid_)) return;
    if (control & 2) reader.skip(reader.u8());
    if (!(control & 1) || !reader.ok()) return;
    if (pid == 0 || pid == tablePid_) {
      if (startsUnit) readTable(reader, pid == 0);
      return;
    }
    if (pid <= kLastTablePid) return;
    if (startsUnit) {
      // A unit starts with a header of its own: 8 fixed bytes, then the count of the optional
      // ones.
      reader.skip(8);
      reader.skip(reader.u8());
    }
    if (reader.ok()) video_->AddSection(place + reader.position(), reader.remaining());
  }

  void readTable(ByteReader& reader, bool ofPrograms) {
    constexpr uint16_t kSectionHeaderBytes = 5;
    constexpr uint16_t kChecksumBytes = 4;
    reader.skip(reader.u8());
    reader.skip(1);
    const uint16_t length = reader.u16() & 0xFFF;
    if (length < kSectionHeaderBytes + kChecksumBytes) return;
    reader.skip(kSectionHeaderBytes);
    // A longer table goes on in the next packet, which is not looked at.
    const size_t entryBytes = std::min<size_t>(length - kSectionHeaderBytes - kChecksumBytes, reader.remaining());
    ByteReader entries = reader.subReader(entryBytes);
    if (ofPrograms) {
      ParseProgramAssociationSection(entries);
    } else {
      ParseProgramMapSection(entries);
    }
  }

  void ParseProgramAssociationSection(ByteReader& entries) {
    while (entries.has(4)) {
      const bool isProgram = entries.u16() != 0;
      const uint16_t pid = entries.u16() & kPidMask;
      if (isProgram) tablePid_ = pid;
    }
  }

  void ParseProgramMapSection(ByteReader& entries) {
    entries.skip(2);  // The stream with the clock.
    entries.skip(entries.u16() & 0xFFF);
    while (entries.has(5) && !videoPid_) {
      const uint8_t type = entries.u8();
      const uint16_t pid = entries.u16() & kPidMask;
      // Descriptors of any length follow an entry, and the next entry starts behind them.
      entries.skip(entries.u16() & 0xFFF);
      if (type == kMpeg2Video) videoPid_ = pid;
    }
    knowsVideo_ = true;
  }

  StreamBits bits_;
  const CInterfacePtr<CTransportDataStream> video_;
  const uint64_t budget_;
  std::optional<uint16_t> tablePid_;
  std::optional<uint16_t> videoPid_;
  bool knowsVideo_ = false;
};

}  // namespace

std::optional<MpegAudioHeader> FindMpegAudioFrame(IDataStream* carrier) {
  StreamBits bits(carrier);
  if (!bits.FindStartCode(mpeg::kFirstAudio, kAudioSearchBytes)) return std::nullopt;
  bits.skipBits(mpeg::kStartCodeBits);
  for (int i = 0; i < kSyncSearchBytes && bits.ok(); ++i, bits.skipBits(8)) {
    const uint32_t sync = bits.PeekBits(16);
    // Filler of 0xFF bytes would look like a sync too. After FF FD, the last five bits 11101 give
    // version 3, layer 2 and a bit that is skipped.
    if (sync < 0xFFF0 || sync == 0xFFFF) continue;
    bits.skipBits(11);
    MpegAudioHeader header{.version = bits.ReadBits(2), .layer = bits.ReadBits(2)};
    bits.skipBits(1);
    header.bitRate = bits.ReadBits(4);
    header.sampleRate = bits.ReadBits(2);
    bits.skipBits(2);
    header.channelMode = bits.ReadBits(2);
    return bits.ok() ? std::optional(header) : std::nullopt;
  }
  return std::nullopt;
}

std::optional<MpegPackHeader> readPackHeader(IDataStream* carrier) {
  StreamBits bits(carrier);
  if (bits.ReadBits(mpeg::kStartCodeBits) != mpeg::startCode(mpeg::kPack)) return std::nullopt;
  MpegPackHeader header{.isMpeg2 = bits.PeekBits(2) == 1};
  // The count includes the two bits just peeked at. The clock and its markers differ in length
  // between the versions.
  bits.skipBits(header.isMpeg2 ? 48 : 41);
  header.muxRate = bits.ReadBits(22);
  return header;
}

CInterfacePtr<IDataStream> DemuxProgramStream(IDataStream* carrier, uint64_t budget) {
  const auto video = makeObject<CTransportDataStream>(carrier);
  StreamBits bits(carrier);
  bool isMpeg2 = false;
  uint64_t size = 0;
  while (size < budget && video->sectionCount() < kMostSections) {
    const auto code = bits.SkipToNextStartCode();
    if (!code) break;
    bits.skipBits(mpeg::kStartCodeBits);
    if (*code == mpeg::kPack) isMpeg2 = bits.PeekBits(2) == 1;
    if ((*code == mpeg::kSystemEnd || *code == mpeg::kSequenceEnd) && !isMpeg2) break;
    // Smaller codes have no length behind them, so the search goes on at once.
    if (*code < mpeg::kSystemHeader) continue;

    const uint64_t length = bits.ReadBits(16);
    const uint64_t end = bits.position() + length;
    if (*code == mpeg::kFirstVideo) {
      skipPacketHeader(bits);
      const uint64_t start = bits.position();
      // In a carrier that is cut off, the stated length can reach beyond the end.
      if (start < end) video->AddSection(start, std::min(end, bits.size()) - start);
      video->getSize(&size);
    }
    // This jumps over start codes within the payload, which would otherwise be taken for packets.
    bits.seek(end);
  }
  return size > 0 ? video : nullptr;
}

CInterfacePtr<IDataStream> DemuxTransportStream(IDataStream* carrier, uint64_t budget) {
  return TransportDemuxer(carrier, budget).run();
}
