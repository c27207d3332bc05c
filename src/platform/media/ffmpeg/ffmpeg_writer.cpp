extern "C" {
#include <libavutil/opt.h>
}

#include <bit>
#include <cmath>
#include <cstring>
#include <deque>

#include "platform/media/ffmpeg/av_objects.h"
#include "platform/media/importers/failure.h"

namespace media {
namespace {

// Durations given to addFrame are in this unit, and those of sound count samples per channel.
constexpr AVRational kFrameTimeBase{1, MovieWriter::kTimeScale};
constexpr AVRational kSoundTimeBase{1, kSoundRate};
/// What the encoders plan for; frames are not held to it.
constexpr AVRational kNominalFrameRate{30, 1};
constexpr int kSampleBits = 16;

// The encoder and the pixel format that belong to a codec a caller can choose.
struct Encoding {
  VideoCodec codec;
  AVCodecID id;
  AVPixelFormat pixels;
};

constexpr Encoding kEncodings[] = {
    {VideoCodec::kNone, AV_CODEC_ID_RAWVIDEO, AV_PIX_FMT_RGB24},
    {VideoCodec::kJpeg, AV_CODEC_ID_MJPEG, AV_PIX_FMT_YUVJ420P},
    {VideoCodec::kPng, AV_CODEC_ID_PNG, AV_PIX_FMT_RGB24},
    {VideoCodec::kMpeg4, AV_CODEC_ID_MPEG4, AV_PIX_FMT_YUV420P},
    {VideoCodec::kH264, AV_CODEC_ID_H264, AV_PIX_FMT_YUV420P},
};

// Maps a quality from 0 to 100 onto the scale of the encoder, where lower numbers are better.
// Quality 50 gives H.264 a rate factor of 29.5. For the others it gives a quantizer of 8.5, which
// FF_QP2LAMBDA, 118, turns into 1003.
void setQuality(AVCodecContext& encoder, const MovieFormat& format) {
  const auto between = [&](double worst, double best) {
    return std::lerp(worst, best, std::clamp(format.quality, 0, 100) / 100.0);
  };
  if (format.codec == VideoCodec::kH264) {
    constexpr double kWorstRateFactor = 45;
    constexpr double kBestRateFactor = 14;
    av_opt_set_double(encoder.priv_data, "crf", between(kWorstRateFactor, kBestRateFactor), 0);
    av_opt_set(encoder.priv_data, "preset", "veryfast", 0);
    // This codec halves the colours only of pictures with even sides.
    if (format.size.width % 2 != 0 || format.size.height % 2 != 0) encoder.pix_fmt = AV_PIX_FMT_YUV444P;
  } else {
    constexpr double kWorstQuantizer = 16;
    constexpr double kBestQuantizer = 1;
    // With this flag the encoder follows the given quality and not a bit rate.
    encoder.flags |= AV_CODEC_FLAG_QSCALE;
    // The usual lower limit is 2, which would keep the best quality out of reach.
    encoder.qmin = static_cast<int>(kBestQuantizer);
    encoder.global_quality = static_cast<int>(between(kWorstQuantizer, kBestQuantizer) * FF_QP2LAMBDA);
  }
}

// All settings have to be made before avcodec_open2, which fixes them. setQuality comes last of
// them because it may replace the pixel format chosen from the table.
CodecPtr openEncoder(const MovieFormat& format) {
  const auto* encoding = std::ranges::find(kEncodings, format.codec, &Encoding::codec);
  const AVCodec* codec = encoding == std::end(kEncodings) ? nullptr : avcodec_find_encoder(encoding->id);
  require(codec != nullptr, Status::kUnsupported);
  require(!format.size.empty() && format.size.area() <= kMaxFramePixels, Status::kTooLarge);
  CodecPtr encoder(avcodec_alloc_context3(codec));
  require(encoder != nullptr, Status::kTooLarge);
  encoder->width = static_cast<int>(format.size.width);
  encoder->height = static_cast<int>(format.size.height);
  encoder->pix_fmt = encoding->pixels;
  // That is what the scaler makes, and players would guess another one for large pictures.
  if (encoding->pixels == AV_PIX_FMT_YUV420P) encoder->colorspace = AVCOL_SPC_SMPTE170M;
  encoder->time_base = kFrameTimeBase;
  encoder->framerate = kNominalFrameRate;
  // Without B-frames the packets come out in the order of the frames, on which the queue of
  // durations relies.
  encoder->max_b_frames = 0;
  // A MOV file keeps the codec's setup once in its header and not in front of the key frames.
  encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
  setQuality(*encoder, format);
  require(avcodec_open2(encoder.get(), codec, nullptr) >= 0, Status::kUnsupported);
  return encoder;
}

// Also runs after finish, which has already closed the file and set pb to null, so that the file
// is not closed twice.
struct CloseOutput {
  void operator()(AVFormatContext* output) const {
    avio_closep(&output->pb);
    avformat_free_context(output);
  }
};

// Runs the work and turns a thrown Failure into the Status that the public calls return.
template <class Work>
Status statusOf(Work&& work) {
  const auto done = catchFailure([&] {
    work();
    return true;
  });
  return done.status();
}

class FFmpegWriter final : public MovieWriter {
 public:
  // The encoder is opened first, so that an unsupported format fails before a file is created. The
  // streams and the muxer's options have to be complete when the header is written.
  FFmpegWriter(const std::string& path, const MovieFormat& format) : size_(format.size), encoder_(openEncoder(format)) {
    AVFormatContext* output = nullptr;
    // The prefix makes FFmpeg take the whole path for a file name, even if it holds a colon.
    require(avformat_alloc_output_context2(&output, nullptr, "mov", ("file:" + path).c_str()) >= 0,
            Status::kUnsupported);
    // Owned from here on, so that any later failure in the constructor closes and frees it.
    output_.reset(output);
    video_ = addStream(kFrameTimeBase);
    require(avcodec_parameters_from_context(video_->codecpar, encoder_.get()) >= 0, Status::kTooLarge);
    if (format.hasSound) addSoundStream();
    // Has the index moved to the front of the file when the trailer is written.
    av_opt_set(output->priv_data, "movflags", "faststart", 0);
    av_opt_set_int(output->priv_data, "video_track_timescale", kTimeScale, 0);
    require(avio_open(&output->pb, output->url, AVIO_FLAG_WRITE) >= 0 && avformat_write_header(output, nullptr) >= 0,
            Status::kCannotWrite);
  }

  Status addFrame(std::span<const uint8_t> pixels, int64_t duration) override {
    return statusOf([&] {
      // convert reads a full picture from the span, so its size is checked here. Frame times have
      // to increase, so a duration of zero is refused.
      require(pixels.size() == size_.area() * Frame::kPixelBytes && duration > 0, Status::kUnsupported);
      const FramePtr frame = convert(pixels);
      // The frame gets the time before the addition. Durations of 20 and 30 give the times 0 and
      // 20, and the next frame starts at 50.
      frame->pts = std::exchange(frameTime_, frameTime_ + duration);
      frame->quality = encoder_->global_quality;
      // Has to come before encode, which asks for packets only while a duration is waiting.
      durations_.push_back(duration);
      encode(frame.get());
    });
  }

  Status addSound(std::span<const int16_t> samples) override {
    if (!sound_) return Status::kNoSound;
    if (samples.empty()) return Status::kOk;
    return statusOf([&] {
      // Sound is stored unpacked, so the samples go into a packet directly and need no encoder.
      const PacketPtr packet = newPacket();
      require(av_new_packet(packet.get(), static_cast<int>(samples.size_bytes())) >= 0, Status::kTooLarge);
      std::memcpy(packet->data, samples.data(), samples.size_bytes());
      packet->duration = std::ssize(samples) / kSoundChannels;
      packet->pts = packet->dts = std::exchange(soundTime_, soundTime_ + packet->duration);
      packet->flags |= AV_PKT_FLAG_KEY;
      write(*packet, *sound_, kSoundTimeBase);
    });
  }

  // Has to be the last call. It gets the remaining packets out of the encoder, after which no
  // frame is accepted, and writes the trailer. The destructor closes the file but writes none.
  Status finish() override {
    return statusOf([&] {
      encode(nullptr);
      // Closing writes out what is still buffered, so its result counts too.
      require(av_write_trailer(output_.get()) >= 0 && avio_closep(&output_->pb) >= 0, Status::kCannotWrite);
    });
  }

 private:
  AVStream* addStream(AVRational timeBase) {
    AVStream* stream = avformat_new_stream(output_.get(), nullptr);
    require(stream != nullptr, Status::kTooLarge);
    // Only a wish: writing the header may put another unit here, which is why write converts every
    // packet.
    stream->time_base = timeBase;
    return stream;
  }

  void addSoundStream() {
    sound_ = addStream(kSoundTimeBase);
    AVCodecParameters& sound = *sound_->codecpar;
    sound.codec_type = AVMEDIA_TYPE_AUDIO;
    // The samples are copied as they lie in memory, so the codec has to match the byte order of
    // the machine.
    sound.codec_id = std::endian::native == std::endian::little ? AV_CODEC_ID_PCM_S16LE : AV_CODEC_ID_PCM_S16BE;
    sound.sample_rate = kSoundRate;
    sound.bits_per_coded_sample = kSampleBits;
    av_channel_layout_default(&sound.ch_layout, kSoundChannels);
  }

  // The caller's rows follow one another without gaps, while those of a frame may be padded, so
  // they are copied one at a time. padded_ is used again for each picture. The converted frame is
  // new each time, because the encoder may still hold the one before.
  FramePtr convert(std::span<const uint8_t> pixels) {
    const size_t rowBytes = size_t{size_.width} * Frame::kPixelBytes;
    if (!padded_) padded_ = newFrame(size_, AV_PIX_FMT_BGRA);
    for (uint32_t y = 0; y < size_.height; ++y) {
      std::copy_n(&pixels[y * rowBytes], rowBytes, padded_->data[0] + ptrdiff_t{padded_->linesize[0]} * y);
    }
    FramePtr frame = newFrame(size_, encoder_->pix_fmt);
    scaleFrame(scaler_, *padded_, *frame, SWS_BICUBIC | SWS_ACCURATE_RND);
    return frame;
  }

  /// Null flushes the encoder.
  void encode(const AVFrame* frame) {
    require(avcodec_send_frame(encoder_.get(), frame) >= 0, Status::kUnsupported);
    const PacketPtr packet = newPacket();
    // Each packet takes the duration of the oldest frame still in the encoder. Having no packet
    // ready is no error; it may come with a later frame or with the flush.
    while (!durations_.empty() && avcodec_receive_packet(encoder_.get(), packet.get()) >= 0) {
      packet->duration = durations_.front();
      durations_.pop_front();
      write(*packet, *video_, kFrameTimeBase);
    }
  }

  void write(AVPacket& packet, const AVStream& stream, AVRational timeBase) {
    // Times are converted from the caller's unit to that of the stream. FFmpeg takes over the
    // contents and leaves the packet blank, so encode can fill the same one again.
    packet.stream_index = stream.index;
    av_packet_rescale_ts(&packet, timeBase, stream.time_base);
    require(av_interleaved_write_frame(output_.get(), &packet) >= 0, Status::kCannotWrite);
  }

  const Size size_;
  const CodecPtr encoder_;
  std::unique_ptr<AVFormatContext, CloseOutput> output_;
  AVStream* video_ = nullptr;
  AVStream* sound_ = nullptr;
  ScalerPtr scaler_;
  FramePtr padded_;
  /// Of the frames that the encoder still holds.
  std::deque<int64_t> durations_;
  // Where the next frame starts, in kFrameTimeBase; soundTime_ is the same for sound, in
  // kSoundTimeBase.
  int64_t frameTime_ = 0;
  int64_t soundTime_ = 0;
};

}  // namespace

std::unique_ptr<MovieWriter> createFFmpegMovie(const std::string& path, const MovieFormat& format) {
  return std::make_unique<FFmpegWriter>(path, format);
}

}  // namespace media
