// Makes a movie of slides, as they are given. Each slide stands for its time, after a transition of one second from
// the slide before; the caption changes in the middle of that. Failures are reported, and end the movie. Main thread
// only.
#pragma once

#include <functional>
#include <random>

#include "apps/folionix/slideshow/caption_band.h"
#include "apps/folionix/slideshow/slide.h"
#include "apps/folionix/slideshow/sound_file.h"

namespace slideshow {

class SlideShowWriter {
 public:
  /// `mayGoOn` is asked between frames, of which a large movie has few in a minute. False ends the slide at hand.
  SlideShowWriter(
      const CSlideShowPrefs& prefs, bool withCaptions, std::function<bool()> mayGoOn = [] { return true; });

  /// The room for the pictures.
  gui::Size slideSize() const { return slideSize_; }

  /// The sounds of slides need to be announced.
  bool begin(const std::string& path, bool slidesHaveSound);
  bool add(const Slide& slide, bool isLast);
  bool finish() { return check(movie_->finish()); }

 private:
  /// In the movie's units.
  using Time = int64_t;

  static bool check(media::Status status);
  bool goesOn();

  gui::Image compose(const gui::Image& picture) const;
  bool addTransition(const gui::Image& next, const Slide& slide, Time captionLength);
  bool addHold(Time length, std::span<const int16_t> sound);
  void startCaption(const CXString& text, Time length);
  gui::Point captionOffsetAt(Time time) const;
  /// Completes the frame with its caption. Takes from `sound` what is played meanwhile.
  bool addFrame(Time length, std::span<const int16_t>& sound);
  bool addSound(Time length, std::span<const int16_t>& sound);

  const CSlideShowPrefs prefs_;
  const std::function<bool()> mayGoOn_;
  bool isStopped_ = false;
  const int32_t bandHeight_;
  const gui::Size slideSize_;
  CaptionBand band_;
  std::minstd_rand random_{std::random_device()()};

  std::unique_ptr<media::MovieWriter> movie_;
  std::unique_ptr<SoundFile> music_;
  bool hasSound_ = false;
  gui::Image frame_;
  gui::Image shown_;
  Time now_ = 0;
  Time captionStart_ = 0;
  Time captionLength_ = 0;
};

}  // namespace slideshow
