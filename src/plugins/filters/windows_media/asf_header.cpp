/*
 * Reads the header of an ASF file into one AsfHeader. ReadAsfHeader() checks the outer object and
 * loads a bounded part of it, and AsfParser walks the objects inside, passing the known ones to
 * their handlers. What the handlers learn about single streams gathers in a table by stream
 * number, as it may be spread over several objects in any order. Only after the walk are the video
 * and audio entries copied into the result and missing times worked out.
 */
#include "plugins/filters/windows_media/asf_header.h"

#include <algorithm>
#include <array>

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/text/encoding.h"
#include "base/values/stream_access.h"

namespace {

constexpr GUID kHeader = "75B22630-668E-11CF-A6D9-00AA0062CE6C"_guid;
constexpr GUID kContentDescription = "75B22633-668E-11CF-A6D9-00AA0062CE6C"_guid;
constexpr GUID kExtendedContentDescription = "D2D0A440-E307-11D2-97F0-00A0C95EA850"_guid;
constexpr GUID kFileProperties = "8CABDCA1-A947-11CF-8EE4-00C00C205365"_guid;
constexpr GUID kCodecList = "86D15240-311D-11D0-A3A4-00A0C90348F6"_guid;
constexpr GUID kStreamProperties = "B7DC0791-A9B7-11CF-8EE6-00C00C205365"_guid;
constexpr GUID kStreamBitrates = "7BF875CE-468D-11D1-8D82-006097C9A2B2"_guid;
constexpr GUID kHeaderExtension = "5FBF03B5-A92E-11CF-8EE3-00C00C205365"_guid;
constexpr GUID kMetadata = "C5F8CBEA-5BAF-4877-8467-AA8C44FA4CCA"_guid;
constexpr GUID kExtendedStreamProperties = "14E6A5CB-C672-4332-8399-A96952065B5A"_guid;
constexpr GUID kAudioMedia = "F8699E40-5B4D-11CF-A8FD-00805F5C442B"_guid;
constexpr GUID kVideoMedia = "BC19EFC0-5B4D-11CF-A8FD-00805F5C442B"_guid;

constexpr uint64_t kObjectStart = 24;  ///< An object's id and its size, which counts them too.
constexpr uint64_t kLargestHeader = 16 << 20;
constexpr double kTicksPerSecond = 1e7;
constexpr double kMillisecondsPerSecond = 1e3;

// Reads UTF-16 up to the first zero character; an odd last byte is ignored. The length is passed
// in by pointer, and the one returned by the normalization sets the final size.
CXString textFrom(ByteReader bytes) {
  std::u16string text = bytes.utf16(bytes.remaining() / sizeof(char16_t));
  text.resize(std::min(text.find(u'\0'), text.size()));
  auto count = static_cast<int32_t>(text.size());
  text.resize(umfuNormalizeUnicode(text.data(), &count));
  return text;
}

// One byte outside the printable ASCII range empties the whole result: "WMV3" is kept, while the
// bytes 61 01 give nothing.
CXString printableText(std::string_view bytes) {
  bytes = bytes.substr(0, bytes.find('\0'));
  const bool isText = std::ranges::all_of(bytes, [](char c) { return c >= ' ' && c <= '~'; });
  return isText ? CXString(bytes) : CXString();
}

// Good for one parse, since the header and the stream table are filled step by step and never
// reset.
class AsfParser {
 public:
  /// `objects` are those inside the header.
  AsfHeader parse(ByteReader objects) {
    parseObjects(objects);
    // Copied this late because bit rates, frame counts and frame rates may follow the object that
    // names the stream.
    header_.video = streams_[video_];
    header_.audio = streams_[audio_];
    AsfStream& video = header_.video;
    // Duration and frame rate can each be derived from the other: 300 frames at 25 a second last
    // 12 seconds, and 300 frames in 12 seconds make 25 a second. If both are missing, both stay 0.
    if (header_.duration <= 0 && video.frameRate > 0) header_.duration = video.frameCount / video.frameRate;
    if (video.frameRate <= 0 && header_.duration > 0) video.frameRate = video.frameCount / header_.duration;
    return header_;
  }

 private:
  using Handler = void (AsfParser::*)(ByteReader);
  struct Part {
    GUID id;
    Handler read;
  };

  /// Ends at an object that does not fit into what holds it.
  void parseObjects(ByteReader objects) {
    static constexpr Part kParts[] = {
        {kContentDescription, &AsfParser::readContentDescription},
        {kExtendedContentDescription, &AsfParser::readExtendedContentDescription},
        {kFileProperties, &AsfParser::readFileProperties},
        {kCodecList, &AsfParser::readCodecList},
        {kStreamProperties, &AsfParser::readStreamProperties},
        {kStreamBitrates, &AsfParser::readStreamBitrates},
        {kHeaderExtension, &AsfParser::readHeaderExtension},
        {kMetadata, &AsfParser::readMetadata},
        {kExtendedStreamProperties, &AsfParser::readExtendedStreamProperties},
    };
    while (objects.has(kObjectStart)) {
      const GUID id = objects.guid();
      const uint64_t size = objects.u64();
      // The first test also keeps the subtraction from wrapping round. A size of exactly 24 is an
      // object with an empty body.
      if (size < kObjectStart || !objects.has(size - kObjectStart)) return;
      const ByteReader object = objects.subReader(size - kObjectStart);
      const auto* part = std::ranges::find(kParts, id, &Part::id);
      // Handlers get their reader by value and limited to one object, so whatever they read or
      // leave unread does not shift the walk. Objects with other ids are passed over.
      if (part != std::end(kParts)) (this->*part->read)(object);
    }
  }

  void readContentDescription(ByteReader object) {
    // All five sizes, in bytes, come before the first text. The pointers below must keep the order
    // in which the texts are stored.
    std::array<uint16_t, 5> sizes;
    for (uint16_t& size : sizes) size = object.u16();
    CXString* const texts[] = {&header_.title, &header_.author, &header_.copyright, &header_.description,
                               &header_.rating};
    for (size_t i = 0; i < sizes.size(); ++i) *texts[i] = textFrom(object.subReader(sizes[i]));
  }

  void readExtendedContentDescription(ByteReader object) {
    constexpr uint16_t kText = 0;
    constexpr uint16_t kNumber = 3;
    for (uint16_t left = object.u16(); left > 0 && object.ok(); --left) {
      const CXString name = textFrom(object.subReader(object.u16()));
      const uint16_t type = object.u16();
      // The value is taken out before its type is looked at, so that the next entry starts at the
      // right place even if this one is of no interest.
      ByteReader value = object.subReader(object.u16());
      if (type == kText) {
        if (name == u"Application") header_.application = textFrom(value);
        if (name == u"WMFSDKVersion") header_.runtimeVersion = textFrom(value);
        if (name == u"WMFSDKNeeded") header_.neededRuntime = textFrom(value);
      } else if (type == kNumber) {
        if (name == u"AspectRatioX") header_.aspectX = value.i32();
        if (name == u"AspectRatioY") header_.aspectY = value.i32();
      }
    }
  }

  void readFileProperties(ByteReader object) {
    constexpr size_t kBeforeDuration = 40;
    object.skip(kBeforeDuration);
    const double end = static_cast<double>(object.u64()) / kTicksPerSecond;
    object.skip(sizeof(uint64_t));
    // Players wait for so long before they start.
    const double lead = static_cast<double>(object.u64()) / kMillisecondsPerSecond;
    object.skip(3 * sizeof(uint32_t));
    header_.bitRate = object.u32();
    // The stored time includes the lead, in other units: 630000000 ticks are 63 seconds, and a
    // lead of 3000 milliseconds leaves 60. A lead longer than the whole gives 0.
    header_.duration = std::max(end - lead, 0.0);
  }

  void readCodecList(ByteReader object) {
    constexpr uint16_t kVideo = 1;
    constexpr uint16_t kAudio = 2;
    object.skip(sizeof(GUID));
    for (uint32_t left = object.u32(); left > 0 && object.ok(); --left) {
      const uint16_t type = object.u16();
      AsfCodec codec;
      // These two lengths count characters and are doubled to get bytes, whereas the length of the
      // information is already in bytes.
      codec.name = textFrom(object.subReader(object.u16() * sizeof(char16_t)));
      codec.description = textFrom(object.subReader(object.u16() * sizeof(char16_t)));
      codec.information = printableText(object.text(object.u16()));
      // An entry cut short is dropped whole, while codecs stored before it remain. Of several
      // codecs of one type, the last one wins.
      if (!object.ok()) return;
      if (type == kVideo) header_.videoCodec = codec;
      if (type == kAudio) header_.audioCodec = codec;
    }
  }

  void readStreamProperties(ByteReader object) {
    constexpr size_t kBeforeNumber = 32;
    const GUID type = object.guid();
    object.skip(kBeforeNumber);
    // The number takes up the low seven bits and other flags share the field: 0x8002 is stream 2.
    const size_t number = object.u16() & kNumberMask;
    object.skip(sizeof(uint32_t));
    // Must come before the number is kept, because 0 in video_ or audio_ means that no such stream
    // was found.
    if (!object.ok() || number == 0) return;
    if (type == kAudioMedia) {
      audio_ = number;
      object.skip(sizeof(uint16_t));
      header_.channels = object.u16();
      header_.sampleRate = object.i32();
    } else if (type == kVideoMedia) {
      video_ = number;
      header_.width = object.u32();
      header_.height = object.u32();
    }
  }

  void readStreamBitrates(ByteReader object) {
    for (uint16_t left = object.u16(); left > 0 && object.ok(); --left) {
      AsfStream& stream = streams_[object.u16() & kNumberMask];
      const uint32_t average = object.u32();
      // Fills a gap only. readExtendedStreamProperties() overwrites instead, so its rate wins
      // whichever object comes first.
      if (stream.bitRate == 0) stream.bitRate = average;
    }
  }

  void readHeaderExtension(ByteReader object) {
    constexpr size_t kBeforeSize = 18;
    object.skip(kBeforeSize);
    const uint32_t size = object.u32();
    // An extension within an extension is not entered, which keeps the recursion one level deep
    // whatever the data holds.
    if (isNested_) return;
    isNested_ = true;
    // A stated size beyond the end is cut to what is there, so the objects that did arrive are
    // still read.
    parseObjects(object.subReader(std::min<size_t>(size, object.remaining())));
    isNested_ = false;
  }

  void readMetadata(ByteReader object) {
    constexpr uint16_t kFlag = 2;
    constexpr uint16_t kLargeNumber = 4;
    for (uint16_t left = object.u16(); left > 0 && object.ok(); --left) {
      object.skip(sizeof(uint16_t));
      const uint16_t number = object.u16();
      const uint16_t nameSize = object.u16();
      const uint16_t type = object.u16();
      const uint32_t size = object.u32();
      const CXString name = textFrom(object.subReader(nameSize));
      ByteReader value = object.subReader(size);
      // Tested after name and value have been consumed, so that skipping a record does not upset
      // the next one. The number is not masked here and could lie beyond the table.
      if (number >= streams_.size()) continue;
      if (type == kFlag && name == u"IsVBR") streams_[number].hasVariableBitRate = value.u16() != 0;
      if (type == kLargeNumber && name == u"NumberOfFrames") streams_[number].frameCount = value.u64();
    }
  }

  void readExtendedStreamProperties(ByteReader object) {
    object.skip(2 * sizeof(uint64_t));
    const uint32_t bitRate = object.u32();
    object.skip(7 * sizeof(uint32_t));
    const uint16_t number = object.u16();
    object.skip(sizeof(uint16_t));
    const uint64_t frameTime = object.u64();
    if (!object.ok() || number >= streams_.size()) return;
    if (bitRate > 0) streams_[number].bitRate = bitRate;
    // The frame time is in ticks: 400000 of them make 25 frames a second. A time of 0 is left out,
    // which also avoids dividing by it.
    if (frameTime > 0) streams_[number].frameRate = kTicksPerSecond / static_cast<double>(frameTime);
  }

  static constexpr uint16_t kNumberMask = 0x7F;

  AsfHeader header_;
  /// By number. No stream has the number 0.
  std::array<AsfStream, kNumberMask + 1> streams_{};
  size_t video_ = 0;
  size_t audio_ = 0;
  bool isNested_ = false;
};

}  // namespace

std::optional<AsfHeader> ReadAsfHeader(IDataStream* stream) {
  // The fixed part of the header: id and size, then a count of four bytes and two single bytes, 30
  // in all.
  constexpr uint64_t kStart = kObjectStart + 6;
  constexpr uint8_t kReserved = 2;
  const ErrorSilencer silence;
  const auto fileSize = stream ? streams::size(stream) : std::nullopt;
  if (!fileSize || *fileSize <= kStart) return std::nullopt;
  const auto bytes = streams::readRange(stream, 0, std::min(*fileSize, kLargestHeader));
  if (!bytes) return std::nullopt;
  ByteReader reader(*bytes);
  const GUID id = reader.guid();
  const uint64_t size = reader.u64();
  reader.skip(sizeof(uint32_t) + sizeof(uint8_t));
  // More than 24 bytes must follow the header, enough for the start of another object: in a file
  // of 5000 bytes it may take up 4975 at most. The file is known to be longer than 30 bytes, so
  // the subtraction cannot wrap.
  if (id != kHeader || size < kStart || size >= *fileSize - kObjectStart || reader.u8() != kReserved) {
    return std::nullopt;
  }
  // A header longer than the part loaded is parsed as far as that part goes.
  return AsfParser().parse(reader.subReader(std::min<uint64_t>(size - kStart, reader.remaining())));
}
