/*
 * Turns an opened video into catalog values, a thumbnail and a movie summary. One Describer runs
 * per video: it asks the media layer for measures, picks a method by kind, lets that method add
 * what the headers tell to the shared info_, and collects the results in found_. So info_ must be
 * complete before the store methods read it. VideoDescription::storeIn writes the collected values
 * to the record later, and DecodeStillFrame decodes a single picture without any of this.
 */
#include "plugins/stores/video/filter/video_description.h"

#include <algorithm>
#include <cmath>

#include "plugins/sdk/media/movie_thumbnail.h"
#include "plugins/sdk/media/mpeg_sound_rates.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"
#include "plugins/sdk/video/mpeg_pixmap.h"
#include "plugins/stores/video/video_fields.h"

namespace {

using namespace movie_field_uid;
using namespace record_field_uid;
using namespace sound_field_uid;
using namespace video_field_uid;
using enum tFilterVideoKind;
using PixmapPtr = CInterfacePtr<IPixmap>;

constexpr double kScreenResolution = 72;
constexpr int64_t kKilobit = 1000;
/// In kbit/s, of the units in which MPEG headers count.
constexpr double kRateUnitsPerKilobit = 2.5;
/// With this, encoders only say that the rate varies.
constexpr uint32_t kVariableRate = 0x3FFFF;

// Numbers of texts, some reached by adding a header value to the first of a run. The runs overlap:
// kFirstAudioVersion plus 2 is kMpeg2 and plus 3 is kMpeg1, and kStereo plus 3 is kMono.
// Renumbering one therefore affects others.
enum Text : int32_t {
  kOtherStandard = 329,
  kMpeg1 = 331,
  kMpeg2 = 330,
  kFirstTelevisionSystem = 318,
  kLastTelevisionSystem = 324,
  kFirstAudioVersion = 328,
  kFirstAudioLayer = 332,
  kStereo = 336,
  kMono = 339,
};

constexpr std::pair<int32_t, int32_t> kFlashSounds[] = {{0, 370}, {1, 371}, {2, 372}, {5, 373}, {6, 374}};
constexpr std::pair<int32_t, int32_t> kFlashCodecs[] = {{2, 375}, {3, 376}, {4, 377}, {5, 378}};

// A number without a pair, such as 3 in kFlashSounds, gives an empty text. describeByMeasures then
// takes the codec name from the media layer.
CXString textFor(std::span<const std::pair<int32_t, int32_t>> texts, int32_t number) {
  const auto found = std::ranges::find(texts, number, &std::pair<int32_t, int32_t>::first);
  return found == texts.end() ? CXString() : plug_in::string(found->second);
}

// Judges only 24-bit pictures. A null picture, another depth or a failed read counts as not black,
// so the caller keeps what it has.
bool isBlack(IPixmap* picture) {
  constexpr uint8_t kDarkest = 16;
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  if (!picture || FAILED(picture->getDimensions(&depth, &width, &height)) || depth != 24) return false;
  std::vector<uint8_t> row(packedRowBytes(depth, width));
  for (uint32_t y = 0; y < height; ++y) {
    if (FAILED(picture->getPixels(0, y, width, y + 1, static_cast<uint32_t>(row.size()), row.data()))) return false;
    // One sample above 16 settles it, so a normal picture is given up after its first rows.
    if (std::ranges::any_of(row, [](uint8_t sample) { return sample > kDarkest; })) return false;
  }
  return true;
}

/// Reads one video, format by format. The media layer is always asked first, since it measures where headers guess.
class Describer {
 public:
  Describer(CVideoReader& reader, const FilterVideo& video, const std::optional<ThumbnailWish>& wish)
      : reader_(reader), video_(video), wish_(wish) {}

  // May run only once, since the result is moved out of found_.
  std::optional<VideoDescription> run() {
    // False when either the movie or its measures are missing. Some kinds can still be described
    // from their headers alone.
    const bool isOpen = openMovie() && reader_.ReadQuickTimeInfo(info_);
    if (!describe(isOpen)) return std::nullopt;
    if (const media::Movie* movie = openMovie()) found_.summary.emplace(*movie);
    return std::move(found_);
  }

 private:
  /// Raw pictures can look like anything to the media layer.
  media::Movie* openMovie() { return video_.kind == kRawYuv ? nullptr : reader_.OpenQuickTimeMovie(); }

  bool describe(bool isOpen) {
    if (video_.kind == kRawYuv) return describeRawVideo();
    // Must come before the test of byContent, which is also set for H.263.
    if (video_.kind == kH263) return describeH263();
    // The same streams carry the pictures of newer formats.
    if (video_.byContent) return describeMpegStream() || describeMovie(isOpen);
    // What arrives here was found by its extension. A kMpeg is thus an MP4 file and goes to the
    // media layer by way of the default.
    switch (video_.kind) {
      case kRealMedia:
        // Texts stored here are lost if the measures fail, because run then returns nothing at
        // all.
        describeRealMedia();
        return describeByMeasures(isOpen);
      case kFlashVideo:
        describeFlashVideo();
        // Passes true, as the headers of a Flash video can supply size and rate when the media
        // layer cannot open it.
        return describeByMeasures(true);
      case kDivX:
      case kMxf:
        return describeByMeasures(isOpen);
      default:
        return describeMovie(isOpen);
    }
  }

  // ---- What the media layer opens, with the headers that add to it

  bool describeMovie(bool isOpen) {
    // The headers come before the size check, since they may supply the size that it asks for.
    if (video_.kind == kAvi) reader_.ParseAviHeaders(info_);
    if (video_.kind == kFlash) reader_.ReadSwfInfo(info_);
    // Without an open movie, the headers must have given both a size and a frame rate.
    if (info_.size.empty() || (!isOpen && info_.frameRate <= 0)) return false;
    storeSize(info_.size);
    storeMeasures();
    // Before storeBitRates, which leaves out a total that equals one of its parts.
    balanceBitRates();
    storeBitRates();
    storeSound();
    storeCodecs(info_.videoCodec, info_.audioCodec);
    // The media layer's frame is preferred. Only Flash has a decoder here to fall back on.
    storeThumbnail([&]() -> PixmapPtr {
      if (const auto frame = movieFrame()) return frame;
      return video_.kind == kFlash ? reader_.GetSwfFrame(thumbnailSize()) : nullptr;
    });
    return true;
  }

  /// The parts add up to the total, and one part alone is no total.
  void balanceBitRates() {
    // With total 900 and no parts, video becomes 900 and total 0. Video 800 and audio 128 raise a
    // total of 900 to 928. Audio 128 alone with total 900 makes video 772. If only video is known,
    // nothing changes.
    int64_t& total = info_.bitRate;
    int64_t& video = info_.videoBitRate;
    const int64_t audio = info_.audioBitRate;
    if (video == 0 && audio == 0) {
      video = std::exchange(total, 0);
    } else if (video != 0 && audio != 0 && video + audio > total) {
      total = video + audio;
    } else if (video == 0 && audio < total) {
      video = total - audio;
    }
  }

  // Unlike describeMovie, this takes the bit rates as they are and does not derive a missing one
  // from the others.
  bool describeByMeasures(bool isOpen) {
    if (!isOpen || info_.size.empty()) return false;
    storeSize(info_.size);
    storeMeasures();
    storeBitRates();
    storeSound();
    // Codec names from the Flash headers go first. For other kinds both are empty and the media
    // layer's names are used.
    storeCodecs(flashCodec_.isEmpty() ? info_.videoCodec : flashCodec_,
                flashSound_.isEmpty() ? info_.audioCodec : flashSound_);
    storeThumbnail([&]() -> PixmapPtr {
      if (const auto frame = movieFrame()) return frame;
      // Reached only inside storeThumbnail, so wish_ is set.
      return ownsFlashDecoder_ ? reader_.GetFlvFrame(info_.frameRate, wish_->seconds) : nullptr;
    });
    return true;
  }

  // Both lists follow the order of the texts and must be at least as long, since the loops run to
  // the length of the texts. kComment is in both, so the property is written after the content
  // text.
  void describeRealMedia() {
    constexpr GUID kContentFields[] = {kTitle, kAuthor, kCopyrightNotice, kComment};
    constexpr GUID kPropertyFields[] = {kTargetAudiences, kAudioFormat, kVideoQuality, kGeneratedBy,
                                        kKeywords,        kAbstract,    kFileID,       kRuleBook,
                                        kAudiences,       kAudioMode,   kComment,      kVideoMode};
    RealMediaTexts texts;
    reader_.ReadRealMediaInfo(info_, texts);
    for (size_t i = 0; i < texts.content.size(); ++i) store(kContentFields[i], texts.content[i]);
    for (size_t i = 0; i < texts.properties.size(); ++i) store(kPropertyFields[i], texts.properties[i]);
  }

  void describeFlashVideo() {
    constexpr int32_t kSpark = 2;
    constexpr int32_t kScreenVideo = 3;
    FlvInfo flash;
    reader_.ReadFlvInfo(flash);
    // Drops fractions and bounds the value, so that the casts below stay in range: -5 becomes 0
    // and 640.7 becomes 640.
    const auto whole = [](double value) { return std::clamp<double>(std::trunc(value), 0, INT32_MAX); };
    fillIn(info_.duration, std::max(flash.duration, 0.0));
    fillIn(info_.size,
           media::Size{static_cast<uint32_t>(whole(flash.width)), static_cast<uint32_t>(whole(flash.height))});
    // The header counts in kbit/s, info_ in bit/s: 500 becomes 500000.
    fillIn(info_.videoBitRate, whole(flash.videoDataRate) * kKilobit);
    fillIn(info_.audioBitRate, whole(flash.audioDataRate) * kKilobit);
    fillIn(info_.frameRate, whole(flash.frameRate));
    // Used when neither the media layer nor the header gives a rate. A header rate below 1 has
    // been cut to 0 and counts as none.
    if (info_.frameRate <= 0) info_.frameRate = reader_.GetFlvFrameRate();
    store(kEncoder, flash.encoder);
    store(kMetadataCreator, flash.metadataCreator);
    flashSound_ = textFor(kFlashSounds, flash.audioCodec);
    flashCodec_ = textFor(kFlashCodecs, flash.videoCodec);
    // Codecs 2 and 3 are the ones for which describeByMeasures may call GetFlvFrame.
    ownsFlashDecoder_ = flash.videoCodec == kSpark || flash.videoCodec == kScreenVideo;
  }

  // ---- What is decoded here

  bool describeRawVideo() {
    if (!reader_.ReadYuvInfo(info_)) return false;
    storeSize(info_.size);
    storeMeasures();
    storeBitRates();
    // Needs the size read by ReadYuvInfo. The media layer cannot step in, because openMovie
    // refuses raw video.
    storeThumbnail([&] { return reader_.GetYuvFrame(info_, wish_->seconds); });
    return true;
  }

  bool describeH263() {
    constexpr double kFrameRateOfAll = 29.97;
    // Decodes even when no thumbnail is wished for, because the size is known only from a decoded
    // frame.
    if (!reader_.GetH263Frame(wish_ ? wish_->seconds : 0)) return false;
    storeSize(reader_.decodedSize());
    store(kFrameRate, kFrameRateOfAll);
    // info_.size stays empty for this kind, so the picture keeps its decoded size and
    // storeThumbnail has no black frame to offer.
    storeThumbnail([&] { return reader_.MakeFramePixmap(); });
    return true;
  }

  /// False, with nothing stored, for one without MPEG-1 or MPEG-2 pictures.
  bool describeMpegStream() {
    // Must come first: reader_.mpeg() is read only after this call has gone through the stream.
    const bool hasPicture = reader_.GetMpegVideoFrame(wish_ ? wish_->seconds : 0, info_.duration);
    const MpegInfo& mpeg = reader_.mpeg();
    const MpegSequence& sequence = mpeg.sequence;
    // Nothing has been stored yet, so describeMovie can start afresh if this fails.
    if (sequence.width == 0 || sequence.height == 0) return false;
    fillIn(info_.size, media::Size{sequence.width, sequence.height});
    fillIn(info_.frameRate, sequence.frameRate);
    fillIn(info_.duration, mpeg.duration);
    store(kDescription, mpeg.userData);
    store(kMpegStandard, plug_in::string(sequence.version == 1   ? kMpeg1
                                         : sequence.version == 2 ? kMpeg2
                                                                 : kOtherStandard));
    storeSize(info_.size);
    storeMeasures();
    // A header value of 10000 gives 10000 / 2.5 = 4000 kbit/s. It is stored directly while info_
    // keeps 0, so storeBitRates adds no second value.
    if (info_.videoBitRate == 0 && sequence.bitRateValue != kVariableRate) {
      store(kVideoBitRate, sequence.bitRateValue / kRateUnitsPerKilobit);
    }
    if (info_.bitRate == 0 && mpeg.muxRate) store(kTotalBitRate, *mpeg.muxRate / kRateUnitsPerKilobit);
    if (mpeg.audio) {
      // The product is in bit/s, the unit of info_, and storeBitRates divides it again.
      fillIn(info_.audioBitRate,
             kKilobit * mpegSoundBitRate(mpeg.audio->version, mpeg.audio->layer, mpeg.audio->bitRate));
      fillIn(info_.sampleRate, mpegSoundSampleRate(mpeg.audio->version, mpeg.audio->sampleRate));
    }
    storeBitRates();
    if (sequence.videoFormat) {
      const auto system = static_cast<int32_t>(*sequence.videoFormat);
      store(kTelevisionSystem,
            plug_in::string(std::min<int32_t>(kFirstTelevisionSystem + system, kLastTelevisionSystem)));
    }
    // Takes the place of storeSound, since the header also names version, layer and the finer
    // channel modes.
    if (mpeg.audio) storeMpegSound(*mpeg.audio);
    // If no picture could be decoded, the media layer is asked for one.
    storeThumbnail([&] { return hasPicture ? reader_.MakeFramePixmap(thumbnailSize()) : movieFrame(); });
    return true;
  }

  // The header values are added to the first text of each run, so the order of those enums must
  // match the texts. Channel mode 3 gives 339, which is kMono.
  void storeMpegSound(const MpegAudioHeader& sound) {
    store(kMpegAudioVersion, plug_in::string(kFirstAudioVersion + static_cast<int32_t>(sound.version)));
    store(kAudioLayer, plug_in::string(kFirstAudioLayer + static_cast<int32_t>(sound.layer)));
    store(kSampleRate, info_.sampleRate);
    store(kChannelMode, plug_in::string(kStereo + static_cast<int32_t>(sound.channelMode)));
  }

  // ---- Values. What is unknown is not stored.

  void store(const GUID& field, double value) {
    // Drops zero, negative, infinite and NaN values alike, so callers need no checks of their own.
    if (std::isfinite(value) && value > 0) found_.values.push_back({field, value});
  }
  void store(const GUID& field, int32_t value) {
    if (value > 0) found_.values.push_back({field, value});
  }
  void store(const GUID& field, const CXString& text) {
    if (!text.isEmpty()) found_.values.push_back({field, text});
  }

  // Sizes are stored in inches at 72 pixels each: 720 pixels become 10.
  void storeSize(media::Size size) {
    store(kWidth, size.width / kScreenResolution);
    store(kHeight, size.height / kScreenResolution);
  }
  void storeMeasures() {
    store(kDuration, info_.duration);
    store(kFrameRate, info_.frameRate);
  }
  void storeBitRates() {
    // A total equal to one part says nothing new and is left out. With only a video rate of 900000
    // and total 0, the total equals the missing audio rate and is left out too.
    const bool isOnePart = info_.bitRate == info_.videoBitRate || info_.bitRate == info_.audioBitRate;
    // The division is between integers, so 1999999 bit/s is stored as 1999.
    if (!isOnePart) store(kTotalBitRate, static_cast<double>(info_.bitRate / kKilobit));
    store(kVideoBitRate, static_cast<double>(info_.videoBitRate / kKilobit));
    store(kAudioBitRate, static_cast<double>(info_.audioBitRate / kKilobit));
  }
  void storeSound() {
    store(kSampleRate, info_.sampleRate);
    // Other channel counts, including 0 for unknown, get no channel mode.
    if (info_.channels == 1 || info_.channels == 2) {
      store(kChannelMode, plug_in::string(info_.channels == 1 ? kMono : kStereo));
    }
  }
  void storeCodecs(const CXString& video, const CXString& audio) {
    store(kVideoCodec, video);
    store(kAudioCodec, audio);
  }

  // ---- Thumbnails

  media::Size thumbnailSize() const { return media::fitInside(info_.size, wish_->box); }

  // Reads wish_ without a test, as thumbnailSize does, so both may be called only from
  // storeThumbnail or its draw function.
  PixmapPtr movieFrame() {
    media::Movie* movie = openMovie();
    if (!movie) return nullptr;
    auto frame = ThumbnailFrame(*movie, wish_->seconds, wish_->box);
    return frame ? makeObject<CGWorldPixmap>(std::move(*frame)) : nullptr;
  }

  template <class Draw>
  void storeThumbnail(const Draw& draw) {
    // Draw functions use wish_ freely because they are not called without one.
    if (!wish_) return;
    found_.thumbnail = draw();
    // A video of known size gets a black frame rather than no thumbnail.
    if (!found_.thumbnail && !info_.size.empty()) found_.thumbnail = MakeBlackFramePixmap(thumbnailSize());
    // A black picture stays if a later time was chosen. At the start it is often just a fade-in,
    // so the media layer is asked for another frame.
    if (wish_->seconds > 0 || !isBlack(found_.thumbnail)) return;
    if (const auto poster = movieFrame()) found_.thumbnail = poster;
  }

  CVideoReader& reader_;
  const FilterVideo video_;
  const std::optional<ThumbnailWish> wish_;
  // Bit rates are in bit/s here and become kbit/s when they are stored.
  VideoInfo info_;
  CXString flashCodec_;
  CXString flashSound_;
  // Set only by describeFlashVideo, so it stays false for other kinds.
  bool ownsFlashDecoder_ = false;
  VideoDescription found_;
};

}  // namespace

// Writes in the order of collection, so of two values for one field the later is written last.
void VideoDescription::storeIn(IAssetInformation* record) const {
  for (const auto& [field, value] : values) {
    if (const auto* number = std::get_if<double>(&value)) {
      record->setDouble(field, *number);
    } else if (const auto* whole = std::get_if<int32_t>(&value)) {
      record->setLong(field, *whole);
    } else {
      record->setString(field, std::get<CXString>(value));
    }
  }
  if (thumbnail) record->setPixmap(kThumbnail, thumbnail);
}

std::optional<VideoDescription> DescribeVideo(CVideoReader& reader, const FilterVideo& video,
                                              const std::optional<ThumbnailWish>& wish) {
  return Describer(reader, video, wish).run();
}

// Gives null for kinds that are not decoded here, such as QuickTime and AVI, as well as for a
// failed decode.
CInterfacePtr<IPixmap> DecodeStillFrame(CVideoReader& reader, const FilterVideo& video, double seconds) {
  VideoInfo info;
  switch (video.kind) {
    case kMpeg:
      if (!video.byContent) return nullptr;  // An MP4 file.
      // The result may be ignored: the reading only supplies a duration to seek with and a size
      // for the picture.
      reader.ReadQuickTimeInfo(info);
      return reader.GetMpegVideoFrame(seconds, info.duration) ? reader.MakeFramePixmap(info.size) : nullptr;
    case kRawYuv:
      return reader.ReadYuvInfo(info) ? reader.GetYuvFrame(info, seconds) : nullptr;
    case kMxf:
      if (!reader.ReadQuickTimeInfo(info)) return nullptr;
      if (const auto frame = reader.GetQuickTimeFrame(seconds)) return frame;
      // Only this kind gets a black picture in place of a missing frame, and only once its
      // measures could be read.
      return MakeBlackFramePixmap(info.size);
    case kFlashVideo:
      return reader.GetFlvFrame(reader.GetFlvFrameRate(), seconds);
    case kH263:
      return reader.GetH263Frame(seconds) ? reader.MakeFramePixmap() : nullptr;
    default:
      return nullptr;
  }
}
