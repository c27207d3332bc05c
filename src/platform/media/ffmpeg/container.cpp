#include "platform/media/ffmpeg/container.h"

#include "platform/media/ffmpeg/flash_source.h"
#include "platform/media/importers/failure.h"

namespace media {
namespace {

constexpr char kDemuxers[] =
    "aac,ac3,aiff,amr,asf,au,avi,caf,dv,eac3,flac,flic,flv,h264,hevc,m4v,matroska,mov,mp3,mpeg,mpegts,mpegvideo,mxf,"
    "ogg,qcp,rm,swf,w64,wav";
constexpr int kBufferBytes = 1 << 16;
/// In damaged headers FFmpeg can look for the next part without end, or read a table far beyond its entries. The index
/// of a film of many hours fits in.
constexpr uint64_t kMostBytesOfHeaders = 128 << 20;
/// FFmpeg keeps in memory whatever it reads in search of a packet's end, which damaged files may not have. Frames of
/// the usual sizes fit in, even when they are not packed.
constexpr uint64_t kMostBytesPerPacket = 64 << 20;

}  // namespace

Container::Container(ByteSource& source, std::string_view extension)
    : unpacked_(unpackFlash(source)), source_(unpacked_ ? *unpacked_ : source) {
  openInput();
  AVFormatContext* format = avformat_alloc_context();
  require(format != nullptr, Status::kTooLarge);
  format->pb = input_.get();
  format->io_open = [](AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) { return AVERROR(EPERM); };
  AVDictionary* options = nullptr;
  av_dict_set(&options, "format_whitelist", kDemuxers, 0);
  av_dict_set(&options, "protocol_whitelist", "none", 0);
  const std::string name = "asset." + std::string(extension);
  allowance_ = kMostBytesOfHeaders;
  const int opened = avformat_open_input(&format, name.c_str(), nullptr, &options);
  av_dict_free(&options);
  require(opened >= 0, Status::kUnknownFormat);
  format_.reset(format);

  // Finding the streams' properties decodes some frames.
  std::vector<AVDictionary*> limits(format->nb_streams);
  for (AVDictionary*& limit : limits) av_dict_set_int(&limit, "max_pixels", kMaxFramePixels, 0);
  const int described = searchPackets(static_cast<uint64_t>(format->probesize), [&] {
    return avformat_find_stream_info(format, limits.empty() ? nullptr : limits.data());
  });
  for (AVDictionary*& limit : limits) av_dict_free(&limit);
  require(described >= 0 && format->nb_streams > 0);
}

void Container::seekBefore(const AVStream& stream, int64_t timestamp) {
  const int64_t start = stream.start_time == AV_NOPTS_VALUE ? 0 : stream.start_time;
  const auto seekTo = [&](int64_t place, int flags) { return av_seek_frame(get(), stream.index, place, flags) >= 0; };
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
  allowance_ = kMostBytesPerPacket;
  const int result = search();
  // Formats without an index of their own are read from front to back, and nobody need look there again.
  const bool isInOrder = (format_->iformat->flags & AVFMT_GENERIC_INDEX) != 0;
  if (allowance_ == 0 && isInOrder) end_ = std::min(end_, start + bytesOfOthers);
  return result;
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

int Container::read(void* opaque, uint8_t* buffer, int count) {
  auto& self = *static_cast<Container*>(opaque);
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
  if (origin == AVSEEK_SIZE) return static_cast<int64_t>(self.source_.size());
  const uint64_t base = origin == SEEK_CUR ? self.position_ : origin == SEEK_END ? self.source_.size() : 0;
  const auto position = static_cast<int64_t>(base + static_cast<uint64_t>(offset));
  if (position < 0) return AVERROR(EINVAL);
  self.position_ = static_cast<uint64_t>(position);
  return position;
}

}  // namespace media
