// Gives a preview picture its scroll bars, while it needs them, and its keys. Main thread only.
#pragma once

#include "framework/commander/commander.h"
#include "framework/scrolling/scroller.h"

class COrvidPreviewView;
class CPreviewPixmapView;

class CPreviewPixmapScrollView final : public ZT_Scroller, public ZT_M_Commander {
 public:
  CPreviewPixmapScrollView(COrvidPreviewView& previewView, const ZT_S_PaneInfo& info);

  CPreviewPixmapView* GetPixmapView() const { return pixmapView_; }

  /// A picture that fits covers the bars.
  int16_t ContentWidth() const override { return NeedsBars() ? ZT_Scroller::ContentWidth() : Width(); }
  int16_t ContentHeight() const override { return NeedsBars() ? ZT_Scroller::ContentHeight() : Height(); }
  void SubImageChanged(ZT_View* view) override;
  void OnSetSize(const ZT_Size& size) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;

 protected:
  void SetTargetSelf() override;

 private:
  bool NeedsBars() const;
  /// By steps of -1, 0 or 1. False when the picture fits that way.
  bool ScrollBy(int32_t across, int32_t down);

  COrvidPreviewView& previewView_;
  CPreviewPixmapView* pixmapView_ = nullptr;
};
