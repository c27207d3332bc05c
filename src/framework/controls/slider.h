// A slider from 0 to a maximum; it is vertical unless it is made wider than high. Its broadcasts are of
// kMessageType_Slider, with the position as their data. Main thread only.
#pragma once

#include "framework/messages/broadcaster.h"
#include "framework/messages/listener.h"
#include "framework/panes/pane.h"

/// The message that a horizontal slider broadcasts for what the user does.
enum ZT_E_SLIDER_ACTION : int32_t {
  kSlider_LineUp = 0,
  kSlider_LineDown = 1,
  kSlider_PageUp = 2,
  kSlider_PageDown = 3,
  kSlider_ThumbPosition = 4,
  kSlider_ThumbTrack = 5,
  kSlider_End = 8,
};

class ZT_Slider : public ZT_Pane, public ZT_M_Broadcaster, public ZT_M_Listener {
 public:
  ZT_Slider(ZT_View* superview, const ZT_S_PaneInfo& info, int16_t maximum, int16_t position, bool tickMarks = false,
            bool = false, bool = false, bool = false);

  int16_t GetPosition() const { return position_; }
  /// These two broadcast the slider message.
  void SetPosition(int16_t position);
  void SetMaxValue(int16_t maximum);
  int32_t GetSliderMessage() const { return sliderMessage_; }
  void SetSliderMessage(int32_t message) { sliderMessage_ = message; }
  /// Announces the position again when a control has changed.
  void ListenForMessage(ZT_Message& message) override;

  ZT_Size GetMinSize() override { return GetBestSize(); }
  ZT_Size GetBestSize() override;
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  ZT_Size GetBestSpaceBetween() override { return {10, 10}; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  gui::Result On_HSCROLL(const gui::Message& message) override;
  gui::Result On_VSCROLL(const gui::Message& message) override;

 private:
  void ShowState();
  void Announce(int32_t message);

  int16_t position_;
  int16_t maximum_;
  int32_t sliderMessage_ = 0;
  const bool tickMarks_;
};
