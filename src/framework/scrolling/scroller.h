// A view that shows one scrolling view with scroll bars, and keeps the bars, the view and the mouse
// wheel in step. The bars and the scrolling view are its sub-panes. Main thread only.
#pragma once

#include "framework/messages/listener.h"
#include "framework/panes/view.h"

class ZT_ScrollBar;

class ZT_Scroller : public ZT_View, public ZT_M_Listener {
 public:
  /// The indents leave room at the ends of the bars.
  ZT_Scroller(ZT_View* superview, const ZT_S_PaneInfo& info, int16_t hLeftIndent, int16_t hRightIndent,
              int16_t vTopIndent, int16_t vBottomIndent, bool hasHorizontal, bool hasVertical, bool framed,
              bool liveTracking, bool smallBars);

  ZT_View* GetScrollingView() const { return scrollingView_; }
  void SetScrollingView(ZT_View* view);
  /// Null when the scroller has no such bar.
  ZT_ScrollBar* GetHScrollBar() const { return horizontalBar_; }
  ZT_ScrollBar* GetVScrollBar() const { return verticalBar_; }

  /// Scroll as that action on the bar does, by whole scroll units.
  virtual void DoVerticalScroll_Win(gui::ScrollCode code, int32_t thumb = 0);
  virtual void DoHorizontalScroll_Win(gui::ScrollCode code, int32_t thumb = 0);
  void SynchScrollBars();

  static int16_t GetNeededTotalWidth(int16_t contentWidth, bool hasHorizontal, bool hasVertical, bool smallBars);
  static int16_t GetNeededTotalHeight(int16_t contentHeight, bool hasHorizontal, bool hasVertical, bool smallBars);

  int16_t ContentWidth() const override { return Width() - (verticalBar_ ? thickness_ : 0); }
  int16_t ContentHeight() const override { return Height() - (horizontalBar_ ? thickness_ : 0); }
  ZT_Rect GetContentBounds() const override { return {0, 0, ContentWidth(), ContentHeight()}; }
  void SetScrollUnit(const ZT_Size& unit) override;
  void SubImageChanged(ZT_View* view) override;
  void ListenForMessage(ZT_Message& message) override;
  bool WantsWheelScrolling() override;
  void OnSetSize(const ZT_Size& size) override;
  void OnSetLocation(const ZT_Point& location, bool refresh) override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

 protected:
  void ShowSelf() override;
  void OnDrawSelf(ZT_Region& region) override;
  void OnSetCursor(const ZT_Point& point) override;
  void OnFinishStreamIn() override;
  void OnSubPaneRemoved(ZT_Pane* pane) override;

 private:
  ZT_ScrollBar* MakeBar(gui::Orientation orientation, const ZT_Rect& frame, const ZT_S_BoolRect& bindings);
  ZT_Rect HorizontalBarFrame(bool hasVertical) const;
  ZT_Rect VerticalBarFrame(bool hasHorizontal) const;
  void SynchScrollBarsToFrame();
  void SetBarUnits(const ZT_Size& unit);
  int32_t ScrollStep(const ZT_ScrollBar* bar, gui::ScrollCode code, int32_t thumb, int16_t unit, int16_t page) const;

  ZT_ScrollBar* horizontalBar_ = nullptr;
  ZT_ScrollBar* verticalBar_ = nullptr;
  ZT_View* scrollingView_ = nullptr;
  const ZT_Rect indents_;
  const int16_t thickness_;
  const bool liveTracking_;
};
