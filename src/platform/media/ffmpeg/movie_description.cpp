/*
 * Turns what FFmpeg has read from an opened container into tracks, sizes, orientations and
 * annotations. describeMovie walks the streams once and adds one track for each. largestStream
 * relies on this, as it uses a track's index to find its stream, so the list must not be filtered
 * or sorted in between. A video track's size has the pixel shape and the orientation applied
 * already: it is the size as shown. No state is kept here, and a stream that is handed out still
 * belongs to the container.
 */
#include "platform/media/ffmpeg/movie_description.h"

extern "C" {
#include <libavutil/display.h>
}

#include <cmath>

namespace media {
namespace {

/// FFmpeg's names for an annotation, the best first.
struct AnnotationKeys {
  Annotation annotation;
  // A missing second name is null, which findAnnotation steps over.
  std::array<const char*, 2> keys;
};

constexpr AnnotationKeys kAnnotationKeys[] = {
    {Annotation::kTitle, {"title"}},
    {Annotation::kAuthor, {"artist", "author"}},
    {Annotation::kAlbum, {"album"}},
    {Annotation::kComment, {"comment", "description"}},
    {Annotation::kCopyright, {"copyright"}},
    {Annotation::kDirector, {"director"}},
    {Annotation::kProducer, {"producer"}},
    {Annotation::kPerformers, {"performers", "performer"}},
    {Annotation::kWriter, {"composer", "writer"}},
    {Annotation::kSource, {"original_source"}},
    {Annotation::kInformation, {"comment", "description"}},
    {Annotation::kOriginalFormat, {"original_format"}},
    {Annotation::kRequirements, {"playback_requirements"}},
    {Annotation::kSoftware, {"encoder"}},
};

// A cover picture is a video stream to FFmpeg. Telling it apart keeps largestStream from taking it
// for the movie's picture.
TrackKind kindOf(const AVStream& stream) {
  switch (stream.codecpar->codec_type) {
    case AVMEDIA_TYPE_VIDEO:
      return stream.disposition & AV_DISPOSITION_ATTACHED_PIC ? TrackKind::kCoverArt : TrackKind::kVideo;
    case AVMEDIA_TYPE_AUDIO:
      return TrackKind::kSound;
    case AVMEDIA_TYPE_SUBTITLE:
      return TrackKind::kText;
    default:
      return TrackKind::kOther;
  }
}

// Stretches the width alone, and before the turn, since the pixel shape applies to the picture as
// stored: 1440 by 1080 with pixels of 4:3 becomes 1920 by 1080.
Size shownSize(AVFormatContext* format, AVStream& stream) {
  constexpr double kMostStretch = 4;
  const AVRational aspect = av_guess_sample_aspect_ratio(format, &stream, nullptr);
  // An unknown aspect has a numerator of 0 and counts as square. The limits keep a damaged one
  // from stretching the width more than fourfold.
  const double stretch = aspect.num > 0 ? std::clamp(av_q2d(aspect), 1 / kMostStretch, kMostStretch) : 1;
  const Size size{static_cast<uint32_t>(std::llround(std::max(stream.codecpar->width, 0) * stretch)),
                  static_cast<uint32_t>(std::max(stream.codecpar->height, 0))};
  return turned(size, orientationOf(stream));
}

Track describeTrack(AVFormatContext* format, AVStream& stream) {
  const AVCodecParameters& codec = *stream.codecpar;
  Track track{.kind = kindOf(stream), .codec = avcodec_get_name(codec.codec_id), .bitRate = codec.bit_rate};
  const AVCodecDescriptor* descriptor = avcodec_descriptor_get(codec.codec_id);
  track.codecName = descriptor && descriptor->long_name ? descriptor->long_name : track.codec;
  // An unknown duration is AV_NOPTS_VALUE, which is negative, so the field keeps its default.
  if (stream.duration > 0) track.duration = static_cast<double>(stream.duration) * av_q2d(stream.time_base);
  // Asks for the codec type and not the kind, so that cover art gets a size too.
  if (codec.codec_type == AVMEDIA_TYPE_VIDEO) track.size = shownSize(format, stream);
  if (track.kind == TrackKind::kVideo) {
    // The frames of such a file hold the sound too, which only some versions of FFmpeg leave out.
    if (format->iformat->name == std::string_view("dv")) track.bitRate = 0;
    const AVRational rate = av_guess_frame_rate(format, &stream, nullptr);
    track.frameRate = rate.den > 0 ? av_q2d(rate) : 0;
  }
  if (track.kind == TrackKind::kSound) {
    track.sampleRate = codec.sample_rate;
    track.channels = codec.ch_layout.nb_channels;
    // A raw depth of 0 means that it is unknown, and then the coded depth has to serve.
    track.bitsPerSample = codec.bits_per_raw_sample > 0 ? codec.bits_per_raw_sample : codec.bits_per_coded_sample;
  }
  return track;
}

}  // namespace

MovieInfo describeMovie(const Container& container) {
  const AVInputFormat& format = *container->iformat;
  MovieInfo info{.container = format.long_name ? format.long_name : format.name, .bitRate = container->bit_rate};
  // The container counts in units of AV_TIME_BASE and not in a stream's time base: 2500000 is 2.5
  // seconds.
  if (container->duration > 0) info.duration = static_cast<double>(container->duration) / AV_TIME_BASE;
  for (AVStream* stream : container.streams()) info.tracks.push_back(describeTrack(container.get(), *stream));
  return info;
}

AVStream* largestStream(const Container& container, const MovieInfo& info, TrackKind kind) {
  AVStream* largest = nullptr;
  uint64_t area = 0;
  for (size_t index = 0; index < info.tracks.size(); ++index) {
    const Track& track = info.tracks[index];
    // An area of 0 does not exceed the starting value, so a stream without a size is passed over.
    // Of equal areas the first stays.
    if (track.kind != kind || track.size.area() <= area) continue;
    largest = container.streams()[index];
    area = track.size.area();
  }
  return largest;
}

Orientation orientationOf(const AVStream& stream) {
  constexpr Orientation kByQuarterTurns[] = {Orientation::kUpright, Orientation::kTurnLeft, Orientation::kHalfTurn,
                                             Orientation::kTurnRight};
  // Upside down, and then turned.
  constexpr Orientation kFlippedByQuarterTurns[] = {Orientation::kFlip, Orientation::kTransverse, Orientation::kMirror,
                                                    Orientation::kTranspose};
  const auto data = sideDataOf(stream, AV_PKT_DATA_DISPLAYMATRIX);
  if (data.empty()) return Orientation::kUpright;
  const auto* matrix = reinterpret_cast<const int32_t*>(data.data());
  const double anticlockwise = av_display_rotation_get(matrix);
  // NaN stands for a matrix without a usable angle, and must not reach the rounding below.
  if (std::isnan(anticlockwise)) return Orientation::kUpright;
  // A negative determinant means that the picture is mirrored. The products of two 32-bit entries
  // need 64 bits.
  const bool isFlipped = int64_t{matrix[0]} * matrix[4] < int64_t{matrix[1]} * matrix[3];
  // The mask wraps negative turns round: -90 degrees gives -1, and -1 & 3 is 3, kTurnRight.
  return (isFlipped ? kFlippedByQuarterTurns : kByQuarterTurns)[std::lround(anticlockwise / 90) & 3];
}

// Tries both names in the container before the first stream, so a second-best name there beats the
// best one in the stream. FFmpeg ignores the case of the names here.
std::string findAnnotation(const Container& container, Annotation which) {
  const auto* entry = std::ranges::find(kAnnotationKeys, which, &AnnotationKeys::annotation);
  if (entry == std::end(kAnnotationKeys)) return {};
  // Ogg keeps its comments with the stream.
  for (const AVDictionary* tags : {container->metadata, container.streams().front()->metadata}) {
    for (const char* key : entry->keys) {
      const AVDictionaryEntry* tag = key ? av_dict_get(tags, key, nullptr, 0) : nullptr;
      if (tag) return tag->value;
    }
  }
  return {};
}

}  // namespace media
