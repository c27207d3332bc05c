// Flash video: its metadata, its tags, and the two codecs that are decoded here.
#include <map>

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/text/utf8.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/video/h263_picture.h"
#include "plugins/sdk/video/mpeg_pixmap.h"
#include "plugins/sdk/video/video_reader.h"

namespace {

// Type 1, size 3, time 4 and stream number 3 bytes, just as Tags::next reads them.
constexpr uint64_t kTagHeaderBytes = 11;
/// With the size that follows each tag.
constexpr uint64_t kTagOverhead = kTagHeaderBytes + 4;

enum VideoCodec : int32_t { kSpark = 2, kScreenVideo = 3, kScreenVideo2 = 6 };

struct Tag {
  enum Type : uint8_t { kSound = 8, kVideo = 9 };

  uint8_t type = 0;
  uint32_t size = 0;
  uint32_t time = 0;  ///< Milliseconds.
  uint64_t data = 0;  ///< The position of the first byte.
};

/// Walks over the tags of a file.
class Tags {
 public:
  // Flag 1 announces video and flag 4 sound. hasSound_ doesn't depend on the signature, so
  // hasVideo() has to be asked first.
  explicit Tags(IDataStream* stream) : bits_(stream) {
    const bool isFlv = bits_.ReadBits(24) == 0x464C56;
    bits_.skipBits(8);
    const uint32_t flags = bits_.ReadBits(8);
    const uint32_t headerSize = bits_.ReadBits(32);
    hasVideo_ = isFlv && (flags & 1) && headerSize > 8 && bits_.ok();
    hasSound_ = flags & 4;
    // A size field of 4 bytes stands between the header and the first tag: a header of 9 bytes
    // puts that tag at 13.
    next_ = uint64_t{headerSize} + 4;
  }

  bool hasVideo() const { return hasVideo_; }
  bool hasSound() const { return hasSound_; }

  std::optional<Tag> next() {
    // Seeks each time, because enter() moves the same reader into a tag's data.
    bits_.seek(next_);
    Tag tag;
    tag.type = static_cast<uint8_t>(bits_.ReadBits(8));
    tag.size = bits_.ReadBits(24);
    tag.time = bits_.ReadBits(24);
    // The highest byte of the time comes after the lower three.
    tag.time |= bits_.ReadBits(8) << 24;
    bits_.skipBits(24);
    tag.data = bits_.position();
    // A tag at 13 with 100 bytes of data is followed by one at 13 + 100 + 15 = 128.
    next_ += tag.size + kTagOverhead;
    return bits_.ok() ? std::optional(tag) : std::nullopt;
  }
  std::optional<Tag> nextVideo() {
    std::optional<Tag> tag = next();
    while (tag && tag->type != Tag::kVideo) tag = next();
    return tag;
  }

  /// Reads what the tag holds.
  StreamBits& enter(const Tag& tag) {
    bits_.seek(tag.data);
    return bits_;
  }

 private:
  StreamBits bits_;
  uint64_t next_ = 0;
  bool hasVideo_ = false;
  bool hasSound_ = false;
};

/// The size that the first picture tells, from behind its codec on. False for a size that has no meaning.
bool readPictureSize(StreamBits& bits, int32_t codec, FlvInfo& info) {
  if (codec == kScreenVideo || codec == kScreenVideo2) {
    bits.skipBits(4);
    info.width = bits.ReadBits(12);
    bits.skipBits(4);
    info.height = bits.ReadBits(12);
  } else if (codec == kSpark) {
    // These are 17, 5 and 8 bits.
    bits.skipBits(30);  // The start code, the version and the time.
    const media::Size size = SparkPictureSize(bits);
    info.width = size.width;
    info.height = size.height;
    return !size.empty();
  }
  // For other codecs nothing is read, and the size stays what the metadata made it.
  return bits.ok();
}

// kStop ends the walk but keeps what was gathered; kFailed makes the metadata as a whole unusable.
enum class Read { kOn, kStop, kFailed };

/// Goes over the value of an entry that nobody asks for.
Read skipValue(ByteReader& reader) {
  enum : uint8_t { kNumber = 0, kBoolean = 1, kString = 2, kDate = 11 };
  switch (reader.u8()) {
    case kNumber:
      reader.skip(8);
      return Read::kOn;
    case kBoolean:
      reader.skip(1);
      return Read::kOn;
    case kString:
      reader.skip(reader.u16());
      return Read::kOn;
    // A number of 8 bytes and a time zone of 2.
    case kDate:
      reader.skip(10);
      return Read::kOn;
    // The length of other values isn't known here, so the next entry can't be found.
    default:
      return Read::kStop;
  }
}

/// The entries that are wanted, each once.
class Metadata {
 public:
  // Most names lead straight to a field of `info`. The codecs go through doubles of their own,
  // because the destructor has to check them before they become integers.
  explicit Metadata(FlvInfo& info)
      : numbers_{{"duration", &info.duration},
                 {"width", &info.width},
                 {"height", &info.height},
                 {"videodatarate", &info.videoDataRate},
                 {"audiodatarate", &info.audioDataRate},
                 {"framerate", &info.frameRate},
                 {"audiocodecid", &audioCodec_},
                 {"videocodecid", &videoCodec_}},
        texts_{{"encoder", &info.encoder}, {"metadatacreator", &info.metadataCreator}},
        info_(info) {}

  // Hands over the codecs when the walk is over, however it ended. The range test comes before the
  // cast, so -1 (not told), NaN and huge numbers leave `info` alone.
  ~Metadata() {
    constexpr double kMostCodecs = 16;
    if (audioCodec_ >= 0 && audioCodec_ < kMostCodecs) info_.audioCodec = static_cast<int32_t>(audioCodec_);
    if (videoCodec_ >= 0 && videoCodec_ < kMostCodecs) info_.videoCodec = static_cast<int32_t>(videoCodec_);
  }

  Read readEntry(ByteReader& reader) {
    constexpr uint8_t kString = 2;
    const std::string_view name = reader.text(reader.u16());
    if (name.empty()) return Read::kStop;
    // extract takes the name out of the map, so a second entry of the same name is skipped and
    // can't overwrite the first.
    if (const auto number = numbers_.extract(name)) {
      // A wanted entry of another type is a failure, unlike an unwanted one, which is skipped.
      if (reader.u8() != 0) return Read::kFailed;
      *number.mapped() = reader.f64();
      return Read::kOn;
    }
    if (const auto text = texts_.extract(name)) {
      if (reader.u8() != kString) return Read::kFailed;
      *text.mapped() = text::fromUtf8(reader.text(reader.u16()));
      return Read::kOn;
    }
    return skipValue(reader);
  }

 private:
  std::map<std::string_view, double*> numbers_;
  std::map<std::string_view, CXString*> texts_;
  double audioCodec_ = -1;
  double videoCodec_ = -1;
  FlvInfo& info_;
};

}  // namespace

bool CVideoReader::ReadFlvInfo(FlvInfo& info) { return readFlvMetadata(info) && readFlvTags(info); }

bool CVideoReader::readFlvMetadata(FlvInfo& info) const {
  // The 9 bytes of the usual header, 4 of a size field, 11 of a tag header and 3 for the type and
  // length of the name.
  constexpr uint64_t kStart = 27;
  constexpr uint64_t kLongest = 1 << 18;
  constexpr std::string_view kName = "onMetaData";
  const ErrorSilencer silence;
  if (size_ <= kStart) return false;
  const auto bytes = streams::readRange(stream_, kStart, std::min(size_ - kStart, kLongest));
  if (!bytes) return false;
  ByteReader reader(*bytes, ByteOrder::kBig);
  // A file without metadata is no failure: readFlvTags can still find the codecs and the size.
  if (!reader.consume(kName)) return true;
  reader.skip(1);
  Metadata metadata(info);
  Read state = Read::kOn;
  // Ends at the stated count, at an empty name, at a value that can't be skipped, or when the
  // bytes run out; the last of these is a failure.
  for (uint32_t left = reader.u32(); left > 0 && state == Read::kOn && reader.ok(); --left) {
    state = metadata.readEntry(reader);
  }
  return state != Read::kFailed && reader.ok();
}

// Runs after the metadata and overwrites its codecs with what the first tag of each kind says. If
// sound is announced but absent, the walk goes to the end of the file and still succeeds.
bool CVideoReader::readFlvTags(FlvInfo& info) const {
  Tags tags(stream_);
  bool needsVideo = tags.hasVideo();
  bool needsSound = tags.hasSound();
  if (!needsVideo) return false;
  while (needsVideo || needsSound) {
    const auto tag = tags.next();
    if (!tag) break;
    // The type is tested first, so the flag is cleared by the first video tag alone; later ones do
    // nothing.
    if (tag->type == Tag::kVideo && std::exchange(needsVideo, false)) {
      StreamBits& bits = tags.enter(*tag);
      bits.skipBits(4);
      info.videoCodec = static_cast<int32_t>(bits.ReadBits(4));
      if (!readPictureSize(bits, info.videoCodec, info)) return false;
    } else if (tag->type == Tag::kSound && std::exchange(needsSound, false)) {
      info.audioCodec = static_cast<int32_t>(tags.enter(*tag).ReadBits(4));
    }
  }
  return true;
}

double CVideoReader::GetFlvFrameRate() {
  Tags tags(stream_);
  if (!tags.hasVideo()) return 0;
  const auto first = tags.nextVideo();
  const auto second = tags.nextVideo();
  // Times of 0 and 40 ms give 25. Equal or falling times give 0, which also keeps the unsigned
  // difference from wrapping.
  return second && first->time < second->time ? 1000.0 / (second->time - first->time) : 0;
}

// Decodes the key frame nearest to `seconds`, with time counted in frames, not taken from the
// tags. Without a picture that can be decoded, the answer is a black one of the first size found.
CInterfacePtr<IPixmap> CVideoReader::GetFlvFrame(double frameRate, double seconds) {
  struct KeyFrame {
    int32_t codec = 0;
    uint64_t position = 0;
    double time = 0;
  };
  constexpr uint32_t kKeyFrame = 1;
  const double period = frameRate > 0 ? 1 / frameRate : 0;
  startPicture();
  Tags tags(stream_);
  KeyFrame found;
  FlvInfo first;
  for (double time = 0; tags.hasVideo(); time += period) {
    const auto tag = tags.nextVideo();
    // Stops once the key frame in hand is nearer than any later one could be. With one at 1.0 and
    // `seconds` at 1.8, the walk ends past 2.6.
    if (!tag || seconds - found.time < time - seconds) break;
    StreamBits& bits = tags.enter(*tag);
    const uint32_t type = bits.ReadBits(4);
    const auto codec = static_cast<int32_t>(bits.ReadBits(4));
    if (first.width == 0) readPictureSize(bits, codec, first);
    if (type != kKeyFrame) continue;
    // The byte with the frame type and the codec is left out, as the decoders start behind it.
    found = {codec, tag->data + 1, time};
    if (time + period >= seconds) break;
  }

  bool decoded = false;
  if (found.codec == kSpark) {
    CH263Picture picture(stream_, found.position);
    decoded = picture.DecodeSparkPicture();
    decodedSize_ = picture.size();
    planes_ = std::move(picture.planes());
  } else if (found.codec == kScreenVideo) {
    decoded = DecodeScreenVideoFrame(found.position);
  }
  if (decoded) return MakeFramePixmap();
  return MakeBlackFramePixmap({static_cast<uint32_t>(first.width), static_cast<uint32_t>(first.height)});
}

bool CVideoReader::DecodeScreenVideoFrame(uint64_t position) {
  constexpr uint32_t kChannels = 3;
  constexpr uint32_t kUnit = 16;
  StreamBits bits(stream_, position);
  // The 4 bits count units of 16 less one, so blocks measure 16 to 256 pixels.
  const uint32_t blockWidth = (bits.ReadBits(4) + 1) * kUnit;
  const uint32_t width = bits.ReadBits(12);
  const uint32_t blockHeight = (bits.ReadBits(4) + 1) * kUnit;
  const uint32_t height = bits.ReadBits(12);
  const auto codec = newZLibCodec();
  if (!bits.ok() || width == 0 || height == 0 || !codec) return false;

  media::Picture picture{{width, height}, kChannels, std::vector<uint8_t>(size_t{width} * height * kChannels)};
  std::vector<uint8_t> block(size_t{blockWidth} * blockHeight * kChannels);
  // Blocks and the rows in them go upwards.
  for (uint32_t bottom = 0; bottom < height; bottom += blockHeight) {
    // Blocks at the top and right edges are cut: with a height of 100 and blocks of 64, the second
    // has 36 rows.
    const uint32_t rows = std::min(blockHeight, height - bottom);
    for (uint32_t left = 0; left < width; left += blockWidth) {
      const uint32_t columns = std::min(blockWidth, width - left);
      const std::string packed = bits.readText(bits.ReadBits(16));
      auto packedSize = static_cast<uint32_t>(packed.size());
      // Goes in as the room in `block` and is then compared with the exact size of this block, so
      // it has to be set anew each time.
      auto size = static_cast<uint32_t>(block.size());
      const ErrorSilencer silence;
      if (packed.empty() || !bits.ok() || FAILED(codec->decompress(packed.data(), &packedSize, block.data(), &size)) ||
          size != columns * rows * kChannels) {
        return false;
      }
      const uint8_t* source = block.data();
      for (uint32_t row = 0; row < rows; ++row) {
        // With a height of 100, the first row of the block at `bottom` 64 lands in row 35, and its
        // 36th in row 0.
        uint8_t* target = picture.row(height - 1 - bottom - row) + size_t{left} * kChannels;
        for (uint32_t column = 0; column < columns; ++column, source += kChannels) {
          // Turns the order of the three channels round; the returned end is where the next pixel
          // goes.
          target = std::reverse_copy(source, source + kChannels, target);
        }
      }
    }
  }
  // The size is copied before the picture is moved away. A failed frame never gets here, so it
  // leaves both members alone.
  decodedSize_ = picture.size;
  decodedRgb_ = std::move(picture);
  return true;
}

// Searches the raw first 4096 bytes instead of walking the metadata; a file no longer than that
// gets 0.
double FindFlvFrameRateText(IDataStream* stream) {
  constexpr uint64_t kHeadBytes = 4096;
  constexpr std::string_view kName = "framerate";
  const ErrorSilencer silence;
  if (streams::size(stream).value_or(0) <= kHeadBytes) return 0;
  const auto head = streams::readRange(stream, 0, kHeadBytes);
  if (!head) return 0;
  const std::string_view text(reinterpret_cast<const char*>(head->data()), head->size());
  const size_t found = text.find(kName);
  if (found == text.npos) return 0;
  ByteReader reader(*head, ByteOrder::kBig);
  reader.seek(found + kName.size() + 1);  // The type comes first.
  return reader.f64();
}
