// Where the controls of a movie lie, and how they look: play, stop, the position and the time. A plain value.
#pragma once

#include "base/text/cxstring.h"
#include "platform/gui/types.h"

namespace gui {
class Port;
}

class MovieBar {
 public:
  static constexpr int32_t kHeight = 28;
  static constexpr int32_t kLeastWidth = 240;

  enum class Part { kNone, kPlay, kStop, kSlider };

  struct State {
    bool playing = false;
    bool canStop = false;
    /// Seconds. A length of 0 is not known.
    double elapsed = 0;
    double length = 0;
  };

  MovieBar(const gui::Rect& bounds, const State& state) : bounds_(bounds), state_(state) {}

  /// Controls that cannot be used count as none.
  Part PartAt(gui::Point point) const;
  /// The share of the length that a place on the slider stands for.
  double FractionAt(int32_t x) const;
  void Draw(gui::Port& port) const;

 private:
  gui::Rect ButtonRect(int32_t index) const;
  gui::Rect TimeRect() const;
  gui::Rect TrackRect() const;
  CXString TimeText(double elapsed) const;
  void DrawButtons(gui::Port& port) const;
  void DrawSlider(gui::Port& port) const;

  gui::Rect bounds_;
  State state_;
};

/// To the nearest second, as in "12:05".
CXString movieTimeText(double seconds);
