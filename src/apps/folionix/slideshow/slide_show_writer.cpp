/*
 * Draws slides, transitions and captions into one reused frame and writes it to a movie, together
 * with the matching stretch of sound. begin comes first, then add for each slide in order, then
 * finish. add leads through addTransition and addHold to addFrame, the one place that moves now_
 * on, so that pictures, captions and sound keep the same time. Being stopped by mayGoOn is no
 * failure: add then returns true with its slide cut short.
 */
#include "apps/folionix/slideshow/slide_show_writer.h"

#include "apps/folionix/slideshow/texts.h"
#include "apps/folionix/slideshow/transitions.h"
#include "base/error/error.h"
#include "platform/gui/image_scaling.h"
#include "platform/gui/port.h"
#include "platform/gui/screen.h"

namespace slideshow {
namespace {

constexpr int64_t kSecond = media::MovieWriter::kTimeScale;
constexpr int64_t kTransition = kSecond;
constexpr int64_t kFrame = kSecond / 30;
constexpr int64_t kSamplesPerUnit = media::kSoundRate / kSecond * media::kSoundChannels;
// A remainder would be lost in kSamplesPerUnit, and the sound would run short of the pictures. For
// example, 48000 a second, 600 units and two channels give 160 samples a unit.
static_assert(media::kSoundRate % kSecond == 0);

gui::Size slideSizeFor(const Settings& settings, int32_t bandHeight) {
  gui::Size size{settings.width, settings.height};
  if (settings.movieSize == MovieSize::kScreen) {
    size = gui::mainScreenSize();
    // The caption band comes below the slide. With a screen of 1080 lines and a band of 80 the
    // slide gets 1000, and both fill the screen together, as far as the clamp allows.
    size.height -= bandHeight;
  }
  return {std::clamp(size.width, kSmallestSide, kLargestSide), std::clamp(size.height, kSmallestSide, kLargestSide)};
}

double secondsOf(int64_t time) { return static_cast<double>(time) / kSecond; }

}  // namespace

// Members are set in the order of their declaration: band_ needs slideSize_, which needs
// bandHeight_. Another order in the class would read unset values.
SlideShowWriter::SlideShowWriter(const CSlideShowPrefs& prefs, bool withCaptions, std::function<bool()> mayGoOn)
    : prefs_(prefs),
      mayGoOn_(std::move(mayGoOn)),
      bandHeight_(withCaptions ? CaptionBand::heightFor(prefs.settings) : 0),
      slideSize_(slideSizeFor(prefs.settings, bandHeight_)),
      band_(prefs.settings, gui::Rect::at({0, slideSize_.height}, {slideSize_.width, bandHeight_})) {}

bool SlideShowWriter::check(media::Status status) {
  return status == media::Status::kOk || reportError(ShowError::kMovieFailed, static_cast<int32_t>(status));
}

bool SlideShowWriter::begin(const std::string& path, bool slidesHaveSound) {
  const Settings& settings = prefs_.settings;
  if (settings.useSoundFile) {
    music_ = SoundFile::open(prefs_.soundFilePath);
    if (!music_) return false;
  }
  hasSound_ = slidesHaveSound || music_;
  frame_ = gui::Image({slideSize_.width, slideSize_.height + bandHeight_}, settings.background);
  if (frame_.isNull()) return check(media::Status::kTooLarge);

  media::MovieFormat format{
      .size = {static_cast<uint32_t>(frame_.size().width), static_cast<uint32_t>(frame_.size().height)},
      .hasSound = hasSound_};
  if (settings.compression == Compression::kNone) format.codec = media::VideoCodec::kNone;
  if (settings.compression == Compression::kCustom) {
    format.codec = prefs_.compressionSettings.codec;
    format.quality = prefs_.compressionSettings.quality;
  }
  auto movie = media::MovieWriter::create(path, format);
  if (movie.status() == media::Status::kUnsupported) return fail(ShowError::kNoCompressor);
  if (movie) movie_ = std::move(*movie);
  return check(movie.status());
}

bool SlideShowWriter::goesOn() {
  isStopped_ = isStopped_ || !mayGoOn_();
  return !isStopped_;
}

bool SlideShowWriter::add(const Slide& slide, bool isLast) {
  const Settings& settings = prefs_.settings;
  // Rounded up, so that the last samples still fit: at 160 a unit, 161 samples take 2 units.
  const Time soundLength = (std::ssize(slide.sound) + kSamplesPerUnit - 1) / kSamplesPerUnit;
  const Time length = std::max({std::min(settings.seconds, kLongestSlideSeconds) * kSecond, soundLength, kFrame});
  const bool withTransitions = settings.transitions != Transitions::kNone;
  // The caption runs from the middle of the transition before to the middle of the next. A slide
  // of 3 seconds between two others has its caption for 0.5 + 3 + 0.5 = 4 seconds. The first slide
  // has no transition in, the last none out.
  const Time leadIn = withTransitions && !shown_.isNull() ? kTransition / 2 : 0;
  const Time leadOut = withTransitions && !isLast ? kTransition / 2 : 0;

  const gui::Image next = compose(slide.picture);
  if (leadIn == 0) {
    startCaption(slide.caption, length + leadOut);
  } else if (!addTransition(next, slide, leadIn + length + leadOut)) {
    return false;
  }
  shown_ = next;
  return addHold(length, slide.sound);
}

gui::Image SlideShowWriter::compose(const gui::Image& picture) const {
  gui::Image slide(slideSize_, prefs_.settings.background);
  if (picture.isNull()) return slide;
  const gui::Size size = scaledPictureSize(picture.size(), slideSize_, prefs_.settings.scaling);
  const gui::Image source = size.width < picture.size().width ? gui::resampled(picture, size) : picture;
  const gui::Point corner{(slideSize_.width - size.width) / 2, (slideSize_.height - size.height) / 2};
  gui::Port(slide).drawImage(source, source.bounds(), gui::Rect::at(corner, size));
  return slide;
}

bool SlideShowWriter::addTransition(const gui::Image& next, const Slide& slide, Time captionLength) {
  const bool atRandom = prefs_.settings.transitions == Transitions::kRandom;
  const Effect& effect = atRandom ? effects()[random_() % effects().size()] : effectFor(prefs_.effectSettings);
  std::span<const int16_t> silence;
  for (Time time = 0; time < kTransition && goesOn(); time += kFrame) {
    // Is met only when half a transition is a whole number of frames: 15 of the 30, given a
    // kSecond divisible by 30.
    if (time == kTransition / 2) startCaption(slide.caption, captionLength);
    gui::Port port(frame_);
    // Progress is taken at the middle of the frame, from about 1/60 to 59/60, so neither end
    // repeats a plain slide.
    effect.draw(port, shown_, next, static_cast<double>(time + kFrame / 2) / kTransition);
    if (!addFrame(kFrame, silence)) return false;
  }
  return true;
}

bool SlideShowWriter::addHold(Time length, std::span<const int16_t> sound) {
  gui::Port(frame_).drawImage(shown_, shown_.bounds(), shown_.bounds());
  for (const Time end = now_ + length; now_ < end && !isStopped_; goesOn()) {
    // A frame lasts until the caption moves. A still caption, or none, gives one long frame for
    // the whole hold; a scrolling one gives a new frame at each change of its offset.
    Time change = now_ + kFrame;
    while (change < end && captionOffsetAt(change) == captionOffsetAt(now_)) change += kFrame;
    if (!addFrame(std::min(change, end) - now_, sound)) return false;
  }
  return true;
}

void SlideShowWriter::startCaption(const CXString& text, Time length) {
  band_.setText(text);
  captionStart_ = now_;
  captionLength_ = length;
}

gui::Point SlideShowWriter::captionOffsetAt(Time time) const {
  return bandHeight_ > 0 ? band_.offsetAt(secondsOf(time - captionStart_), secondsOf(captionLength_)) : gui::Point();
}

bool SlideShowWriter::addFrame(Time length, std::span<const int16_t>& sound) {
  gui::Port port(frame_);
  band_.draw(port, captionOffsetAt(now_));
  now_ += length;
  return check(movie_->addFrame(frame_.pixels(), length)) && addSound(length, sound);
}

bool SlideShowWriter::addSound(Time length, std::span<const int16_t>& sound) {
  constexpr Time kPiece = kSecond / 4;
  // Sound goes out in pieces of a quarter second at most, which keeps the buffer small even for a
  // long still frame.
  for (Time left = hasSound_ ? length : 0; left > 0; left -= kPiece) {
    std::vector<int16_t> mix(static_cast<size_t>(std::min(left, kPiece) * kSamplesPerUnit));
    if (music_) music_->fill(mix);
    const size_t count = std::min(mix.size(), sound.size());
    for (size_t index = 0; index < count; ++index) {
      // Added as int and then limited: 30000 + 10000 becomes 32767 instead of wrapping to a
      // negative value.
      mix[index] = static_cast<int16_t>(std::clamp(mix[index] + sound[index], INT16_MIN, INT16_MAX));
    }
    sound = sound.subspan(count);
    if (!check(movie_->addSound(mix))) return false;
  }
  return true;
}

}  // namespace slideshow
