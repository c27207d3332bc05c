// A progress bar. It is an idler only so that subclasses can animate it. Main thread only.
#pragma once

#include "framework/core/idler.h"
#include "framework/panes/pane.h"

class ZT_ProgressIndicator : public ZT_Pane, public ZT_M_Idler {
 public:
  ZT_ProgressIndicator(ZT_View* superview, const ZT_S_PaneInfo& info);
  ~ZT_ProgressIndicator() override { StopIdling(); }

  /// The position always stays within the range.
  void SetRange(int16_t minimum, int16_t maximum);
  void SetMinimumPosition(int16_t minimum) { SetRange(minimum, maximum_); }
  void SetMaximumPosition(int16_t maximum) { SetRange(minimum_, maximum); }
  void SetCurrentPosition(int16_t position) { MoveTo(position); }
  void Increment(int16_t amount) { MoveTo(position_ + amount); }
  /// Moves on by the step amount, and starts again after the maximum.
  void Step();
  void SetStepAmount(int16_t amount) { step_ = amount; }
  int16_t GetMinimumPosition() const { return minimum_; }
  int16_t GetMaximumPosition() const { return maximum_; }
  int16_t GetCurrentPosition() const { return position_; }
  int16_t GetStepAmount() const { return step_; }

  ZT_Size GetMinSize() override { return GetBestSize(); }
  ZT_Size GetBestSize() override { return {80, 18}; }
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  ZT_Size GetBestSpaceBetween() override { return {10, 10}; }

 protected:
  void OnIdleSelf(ZT_Event&) override {}

 private:
  void MoveTo(int32_t position);

  int16_t minimum_ = 0;
  int16_t maximum_ = 0;
  int16_t position_ = 0;
  int16_t step_ = 1;
};
