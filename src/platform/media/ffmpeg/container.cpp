#include "platform/media/ffmpeg/container.h"

#include "platform/media/ffmpeg/flash_source.h"
#include "platform/media/importers/movie_boxes.h"

namespace media {
namespace {

constexpr char kDemuxers[] =
    "aac,ac3,aiff,amr,asf,au,avi,caf,dv,eac3,flac,flic,flv,h264,hevc,m4v,matroska,mov,mp3,mpeg,mpegts,mpegvideo,mxf,"
    "ogg,qcp,rm,swf,w64,wav";
constexpr int kBufferBytes = 1 << 16;
/// In damaged headers FFmpeg can look for the next part without end, or read a table far beyond its entries. The index
/// of a film of many hours fits in, and so does the largest tag with pictures, of 256 MB.
constexpr uint64_t kMostBytesOfHeaders = 300 << 20;
/// FFmpeg keeps in memory whatever it reads in search of a packet's end, which damaged files may not have. Frames of
/// the usual sizes fit in. Larger ones get room for their pixels.
constexpr uint64_t kMostBytesPerPacket = 64 << 20;
constexpr uint64_t kMostBytesPerPixel = 8;

/// No packed sound or picture consists of zeros.
bool isPacked(const AVStream& stream) { return av_get_bits_per_sample(stream.codecpar->codec_id) == 0; }

bool isQuickTime(const AVFormatContext& format) { return std::string_view(format.iformat->name).starts_with("mov,"); }

/// AV_NOPTS_VALUE when the header doesn't tell it, or only that of a movie's first fragment.
int64_t durationInHeader(ByteSource& source) {
  int64_t duration = AV_NOPTS_VALUE;
  const auto note = [&](std::span<const uint8_t> type, SourceReader& reader, uint64_t) {
    if (startsWith(type, "mvex")) duration = AV_NOPTS_VALUE;
    if (startsWith(type, "mvhd")) {
      const bool isLong = reader.u8() != 0;
      reader.skip(isLong ? 19 : 11);
      const uint32_t unitsPerSecond = reader.u32();
      const uint64_t high = isLong ? reader.u32() : 0;
      const uint64_t units = high << 32 | reader.u32();
      const bool isKnown = units > 0 && units < (isLong ? INT64_MAX : UINT32_MAX) && unitsPerSecond > 0;
      if (isKnown) duration = av_rescale(static_cast<int64_t>(units), AV_TIME_BASE, unitsPerSecond);
    }
    return startsWith(type, "mvex");
  };
  try {
    visitBoxes(source, note);
  } catch (const Failure&) {
    // The boxes behind it can be cut off.
  }
  return duration;
}

}  // namespace

Container::Container(ByteSource& source, std::string_view extension)
    : unpacked_(unpackFlash(source)), source_(unpacked_ ? *unpacked_ : source) {
  openInput();
  openFormat(extension);
  // The length of many such files is found from their end. Recovered and preallocated ones have zeros there.
  const bool hasNoLength = std::ranges::all_of(
      streams(), [](const AVStream* stream) { return stream->duration == AV_NOPTS_VALUE && isPacked(*stream); });
  if (isInOrder() && hasNoLength && leaveOutZeros()) openFormat(extension);

  AVFormatContext* const format = get();
  // From version 7 on, FFmpeg adds up the frames instead, and leaves out a pause before the last ones.
  if (format->duration == AV_NOPTS_VALUE && isQuickTime(*format)) format->duration = durationInHeader(source_);
  // Finding the streams' properties decodes some frames.
  std::vector<AVDictionary*> limits(format->nb_streams);
  for (AVDictionary*& limit : limits) av_dict_set_int(&limit, "max_pixels", kMaxFramePixels, 0);
  const int described = searchPackets(static_cast<uint64_t>(format->probesize), [&] {
    return avformat_find_stream_info(format, limits.empty() ? nullptr : limits.data());
  });
  for (AVDictionary*& limit : limits) av_dict_free(&limit);
  require(described >= 0 && format->nb_streams > 0);
}

void Container::openFormat(std::string_view extension) {
  require(avio_seek(input_.get(), 0, SEEK_SET) == 0);
  AVFormatContext* format = avformat_alloc_context();
  require(format != nullptr, Status::kTooLarge);
  format->pb = input_.get();
  format->io_open = [](AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) { return AVERROR(EPERM); };
  AVDictionary* options = nullptr;
  av_dict_set(&options, "format_whitelist", kDemuxers, 0);
  av_dict_set(&options, "protocol_whitelist", "none", 0);
  const std::string name = "asset." + std::string(extension);
  allowance_ = kMostBytesOfHeaders;
  opening_ = format;
  const int opened = avformat_open_input(&format, name.c_str(), nullptr, &options);
  opening_ = nullptr;
  av_dict_free(&options);
  require(opened >= 0, Status::kUnknownFormat);
  format_.reset(format);
}

void Container::readOnly(const AVStream& wanted) {
  // Formats without a table of all packets pass over those of others one by one. That is no search for a packet's end,
  // so each has to be handed out.
  if (!isQuickTime(*format_)) return;
  for (AVStream* stream : streams()) {
    if (stream != &wanted) stream->discard = AVDISCARD_ALL;
  }
}

void Container::seekBefore(const AVStream& stream, int64_t timestamp) {
  const int64_t start = stream.start_time == AV_NOPTS_VALUE ? 0 : stream.start_time;
  const auto seekTo = [&](int64_t place, int flags) {
    // Without an index, FFmpeg reads on to the place and keeps nothing.
    allowance_ = isInOrder() ? mostBytesPerPacket() : source_.size();
    return av_seek_frame(get(), stream.index, place, flags) >= 0;
  };
  // A stream that was cut from a longer one has packets before its first presentation time.
  const bool byBytes = timestamp <= start && (format_->iformat->flags & AVFMT_TS_DISCONT);
  if (byBytes && seekTo(0, AVSEEK_FLAG_BYTE)) return;
  if (!seekTo(timestamp, AVSEEK_FLAG_BACKWARD) && !seekTo(start, 0)) seekTo(0, AVSEEK_FLAG_BYTE);
}

bool Container::readPacket(AVPacket& packet) {
  return searchPackets(0, [&] { return av_read_frame(get(), &packet); }) >= 0;
}

template <class Search>
int Container::searchPackets(uint64_t bytesOfOthers, const Search& search) {
  const uint64_t start = position_;
  allowance_ = mostBytesPerPacket();
  const int result = search();
  // Nobody need look there again.
  if (allowance_ == 0 && isInOrder()) end_ = std::min(end_, start + bytesOfOthers);
  return result;
}

bool Container::isInOrder() const { return (format_->iformat->flags & AVFMT_GENERIC_INDEX) != 0; }

uint64_t Container::mostBytesPerPacket() const {
  uint64_t most = kMostBytesPerPacket;
  for (const AVStream* stream : streams()) {
    const auto& [width, height] = std::pair(stream->codecpar->width, stream->codecpar->height);
    const int64_t area = int64_t{std::max(width, 0)} * std::max(height, 0);
    if (area <= kMaxFramePixels) most = std::max(most, static_cast<uint64_t>(area) * kMostBytesPerPixel);
  }
  return most;
}

bool Container::leaveOutZeros() {
  constexpr uint64_t kBlockBytes = 1 << 14;  // Longer than any packet.
  constexpr uint64_t kMostSteps = 1024;
  std::vector<uint8_t> block(kBlockBytes);
  const auto isZero = [&](uint64_t index) {
    const size_t count = source_.readAt(index * kBlockBytes, block);
    return std::ranges::all_of(std::span(block).first(count), [](uint8_t byte) { return byte == 0; });
  };
  uint64_t blocks = (source_.size() + kBlockBytes - 1) / kBlockBytes;
  if (blocks == 0 || !isZero(blocks - 1)) return false;
  // From the end, as there can be holes further ahead.
  for (uint64_t step = std::max<uint64_t>(blocks / kMostSteps, 1); step > 0; step /= 2) {
    while (blocks > step && isZero(blocks - step)) blocks -= step;
  }
  end_ = blocks * kBlockBytes;
  return true;
}

void Container::openInput() {
  auto* buffer = static_cast<uint8_t*>(av_malloc(kBufferBytes));
  if (buffer) input_.reset(avio_alloc_context(buffer, kBufferBytes, 0, this, read, nullptr, seek));
  if (!input_) av_free(buffer);
  require(input_ != nullptr, Status::kTooLarge);
}

void Container::FreeInput::operator()(AVIOContext* input) const {
  av_freep(&input->buffer);
  avio_context_free(&input);
}

/// The headers of a fragmented movie lie all over the file. They are worth reading while they bring frames.
bool Container::hasFoundFrames() {
  if (!opening_) return false;
  int64_t count = 0;
  for (const AVStream* stream : std::span(opening_->streams, opening_->nb_streams)) {
    count += avformat_index_get_entries_count(stream);
  }
  return std::exchange(framesFound_, count) < count;
}

int Container::read(void* opaque, uint8_t* buffer, int count) {
  auto& self = *static_cast<Container*>(opaque);
  if (self.allowance_ == 0 && self.hasFoundFrames()) self.allowance_ = kMostBytesOfHeaders;
  const uint64_t left = self.end_ - std::min(self.position_, self.end_);
  const size_t allowed = std::min({static_cast<uint64_t>(count), self.allowance_, left});
  const size_t done = self.source_.readAt(self.position_, {buffer, allowed});
  self.position_ += done;
  self.allowance_ -= done;
  return done > 0 ? static_cast<int>(done) : AVERROR_EOF;
}

int64_t Container::seek(void* opaque, int64_t offset, int origin) {
  auto& self = *static_cast<Container*>(opaque);
  origin &= ~AVSEEK_FORCE;
  if (origin == AVSEEK_SIZE) return static_cast<int64_t>(std::min(self.source_.size(), self.end_));
  const uint64_t base = origin == SEEK_CUR ? self.position_ : origin == SEEK_END ? self.source_.size() : 0;
  const auto position = static_cast<int64_t>(base + static_cast<uint64_t>(offset));
  if (position < 0) return AVERROR(EINVAL);
  self.position_ = static_cast<uint64_t>(position);
  return position;
}

}  // namespace media
