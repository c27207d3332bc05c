#include "plugins/sdk/video/video_reader.h"

#include <cmath>

#include "base/error/error.h"
#include "base/text/code_page.h"
#include "base/text/utf8.h"
#include "base/values/stream_access.h"
#include "platform/media/importers/row_sink.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/media/stream_source.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"
#include "plugins/sdk/video/h263_picture.h"
#include "plugins/sdk/video/mpeg_pixmap.h"

namespace {

/// With this, encoders only say that the rate varies.
constexpr int64_t kVariableBitRate = 104857200;
constexpr int64_t kBitRateUnit = 400;
constexpr double kBytesPerRateUnit = 50;

std::string extensionOf(const CXString& name) {
  const size_t dot = name.view().rfind(u'.');
  CXString extension = dot == name.view().npos ? CXString() : CXString(name.view().substr(dot + 1));
  extension.toLower();
  return extension.toUtf8();
}

const media::Track* mainTrack(const media::MovieInfo& movie, media::TrackKind kind) {
  const media::Track* main = nullptr;
  for (const media::Track& track : movie.tracks) {
    if (track.kind == kind && (!main || track.size.area() > main->size.area())) main = &track;
  }
  return main;
}

std::u16string textOf(std::string_view bytes) {
  return text::isValidUtf8(bytes) ? text::fromUtf8(bytes) : text::fromForeign(bytes);
}

media::Picture stretched(const media::Picture& picture, media::Size size) {
  media::RowSink sink(size, picture.channels);
  sink.begin(picture.size, media::RowLayout::kRgb);
  for (size_t y = 0; y < picture.size.height; ++y) sink.write(picture.row(y));
  return sink.finish();
}

}  // namespace

CVideoReader::CVideoReader(IDataStream* stream, const CXString& name)
    : stream_(stream), name_(name), size_(stream ? streams::size(stream).value_or(0) : 0) {}

CVideoReader::~CVideoReader() = default;

std::unique_ptr<CVideoReader> CVideoReader::open(IAssetAccess* asset) {
  const auto stream = filter::openData(asset);
  CXString name;
  if (!stream || FAILED(asset->GetName(&name))) return nullptr;
  return std::make_unique<CVideoReader>(stream, name);
}

media::Movie* CVideoReader::OpenQuickTimeMovie() {
  if (source_) return movie_.get();
  const ErrorSilencer silence;
  source_ = std::make_unique<StreamSource>(stream_, size_);
  auto opened = media::Movie::open(*source_, extensionOf(name_));
  if (opened) movie_ = std::move(*opened);
  return movie_.get();
}

bool CVideoReader::ReadQuickTimeInfo(VideoInfo& info) {
  const media::Movie* movie = OpenQuickTimeMovie();
  if (!movie) return false;
  const media::MovieInfo& found = movie->info();
  const media::Track* video = mainTrack(found, media::TrackKind::kVideo);
  // Without time stamps the media layer takes the duration from the bit rate, and this one is none.
  const bool isVariable = video && video->bitRate == kVariableBitRate;
  if (!isVariable || found.bitRate < kVariableBitRate / 2) {
    fillIn(info.duration, found.duration);
    fillIn(info.bitRate, found.bitRate);
  }
  fillIn(info.frameRate, found.frameRate);
  fillIn(info.size, found.size);
  if (const media::Track* sound = mainTrack(found, media::TrackKind::kSound)) {
    fillIn(info.audioBitRate, sound->bitRate);
    fillIn(info.sampleRate, sound->sampleRate);
    fillIn(info.channels, sound->channels);
    fillIn(info.bitsPerSample, sound->bitsPerSample);
    fillIn(info.audioCodec, CXString(sound->codecName));
  }
  if (video) {
    const bool isKnown = video->bitRate > 0 && !isVariable;
    fillIn(info.videoBitRate, isKnown ? video->bitRate : std::max<int64_t>(info.bitRate - info.audioBitRate, 0));
    fillIn(info.videoCodec, CXString(video->codecName));
  }
  if (info.frameRate <= 0 && extensionOf(name_) == "flv") info.frameRate = FindFlvFrameRateText(stream_);
  return !found.size.empty();
}

CInterfacePtr<IPixmap> CVideoReader::GetQuickTimeFrame(double seconds, media::Size box) {
  media::Movie* movie = OpenQuickTimeMovie();
  if (!movie) return nullptr;
  const double duration = movie->info().duration;
  auto frame = movie->frameAt(duration > 0 && seconds > duration ? 0 : seconds, box);
  return frame ? makeObject<CGWorldPixmap>(std::move(*frame)) : nullptr;
}

bool CVideoReader::GetMpegVideoFrame(double seconds, double duration) {
  mpeg_ = {};
  startPicture();
  CMpegVideo carrier(stream_);
  if (!carrier.OpenMpegStream()) return false;
  mpeg_.sequence = carrier.sequence();
  if (const auto pack = readPackHeader(stream_)) mpeg_.muxRate = pack->muxRate;
  const uint32_t start = StreamBits(stream_).PeekBits(mpeg::kStartCodeBits);
  const bool isElementary = start == mpeg::startCode(mpeg::kSequence);
  if (!isElementary) mpeg_.audio = FindMpegAudioFrame(stream_);

  mpeg_.duration = duration > 0 ? duration : isElementary ? carrier.measureDuration() : estimateMpegDuration();
  if (mpeg_.duration > 0 && mpeg_.duration < seconds) seconds = std::trunc(mpeg_.duration / 2);
  const auto elementary = isElementary ? stream_ : openElementaryStream(seconds);
  if (!elementary) return false;
  CMpegVideo video(elementary);
  const bool decoded = video.DecodeMpegVideoFrame(seconds);
  mpeg_.userData = CXString(textOf(video.userData()));
  if (!decoded) return false;
  mpeg_.sequence = video.sequence();
  planes_ = video.takePlanes();
  decodedSize_ = {mpeg_.sequence.width, mpeg_.sequence.height};
  return true;
}

double CVideoReader::estimateMpegDuration() const {
  const uint32_t rate = mpeg_.muxRate.value_or(mpeg_.sequence.bitRateValue);
  const bool isKnown = rate > 0 && int64_t{rate} * kBitRateUnit < kVariableBitRate;
  return isKnown ? static_cast<double>(size_) / (rate * kBytesPerRateUnit) : 0;
}

CInterfacePtr<IDataStream> CVideoReader::openElementaryStream(double seconds) const {
  constexpr double kSpare = 1.2;
  constexpr double kLeastBytes = 500000;
  const double needed = mpeg_.sequence.bitRateValue * kBytesPerRateUnit * (seconds + 1) * kSpare;
  const bool isLess = needed > 0 && needed < static_cast<double>(size_);
  const uint64_t budget = isLess ? static_cast<uint64_t>(std::max(needed, kLeastBytes)) : size_;
  return mpeg_.muxRate ? DemuxProgramStream(stream_, budget) : DemuxTransportStream(stream_, budget);
}

void CVideoReader::startPicture() {
  decodedSize_ = {};
  decodedRgb_ = {};
  planes_ = {};
}

bool CVideoReader::GetH263Frame(double seconds) {
  startPicture();
  CH263Picture picture(stream_, SeekH263Picture(stream_, seconds));
  const bool decoded = picture.DecodeH263Picture();
  decodedSize_ = decoded ? picture.size() : media::Size();
  planes_ = std::move(picture.planes());
  return decoded;
}

CInterfacePtr<IPixmap> CVideoReader::MakeFramePixmap(media::Size shown) const {
  if (decodedSize_.empty()) return nullptr;
  const auto frame = makeObject<CMPEGPixmap>();
  if (!decodedRgb_.pixels.empty()) {
    frame->InitFromRgb(decodedRgb_);
  } else if (FAILED(frame->InitFromPlanes(decodedSize_, planes_))) {
    return nullptr;
  }
  if (shown.empty() || shown == decodedSize_) return frame;
  return makeObject<CGWorldPixmap>(stretched(frame->picture(), shown));
}
