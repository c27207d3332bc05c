// What an action of a Qt slider or scroll bar is reported as. For source files that use Qt themselves.
#pragma once

#include <QAbstractSlider>

#include "platform/gui/message.h"

namespace gui {

inline ScrollCode scrollCodeOf(int action, bool dragging) {
  switch (action) {
    case QAbstractSlider::SliderSingleStepSub:
      return ScrollCode::kLineUp;
    case QAbstractSlider::SliderSingleStepAdd:
      return ScrollCode::kLineDown;
    case QAbstractSlider::SliderPageStepSub:
      return ScrollCode::kPageUp;
    case QAbstractSlider::SliderPageStepAdd:
      return ScrollCode::kPageDown;
    default:
      return dragging ? ScrollCode::kThumbTrack : ScrollCode::kThumbPosition;
  }
}

}  // namespace gui
