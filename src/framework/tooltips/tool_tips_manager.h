// Shows the help string of the pane that the mouse has entered, one tip at a time. The program makes the one manager;
// without it panes show no tips. Main thread only.
#pragma once

#include <memory>

#include "framework/core/idler.h"
#include "framework/graphics/text_trait.h"
#include "platform/gui/event_loop.h"

class ZT_Pane;

/// One tip. It appears after a delay if the mouse is then over its pane, and goes when it is destroyed.
class ZT_ToolTipsWindow {
 public:
  ZT_ToolTipsWindow(ZT_Pane& pane, const ZT_Point& where, CXString text, bool track);
  ~ZT_ToolTipsWindow();

  /// Without waiting.
  void Show();
  const CXString& GetText() const { return text_; }
  ZT_Point GetLocation() const { return where_; }
  /// Null once the pane is gone.
  ZT_Pane* GetOwnerPane() const;
  bool IsMouseOverPane() const;
  /// Neither waiting nor on screen.
  bool IsOver() const;

 private:
  void ShowAt(gui::Point where);

  const CXString text_;
  const ZT_Point where_;
  const std::weak_ptr<gui::Widget> owner_;
  gui::Timer delay_;
  bool shown_ = false;
};

class ZT_ToolTipsManager : public ZT_M_Idler {
 public:
  ZT_ToolTipsManager();
  ~ZT_ToolTipsManager() override;
  static ZT_ToolTipsManager* Instance() { return gInstance; }

  /// Replaces the tip of another pane, and keeps one of the same pane. `where` is on the screen.
  void ShowToolTip(const CXString& text, const ZT_Point& where, uint32_t delay, ZT_Pane* pane, bool track);
  void ShowTip();
  void HideToolTip() { currentWindow_.reset(); }
  void DestroyToolTipIfMouseOutOfArea();
  /// Null without a tip, and once its pane is gone.
  ZT_ToolTipsWindow* GetToolTipsWindow() const;
  bool IsToolTipShown() const { return GetToolTipsWindow() != nullptr; }

  /// These two are kept for clients: the desktop's theme draws the tips.
  ZT_TextTrait* GetToolTipsTextTrait() const { return textTrait_.get(); }
  void SetToolTipsTextTrait(ZT_TextTrait* trait) { textTrait_ = trait; }
  ZT_RGBColor GetToolTipsBackgroundColor() const { return backgroundColor_; }
  void SetToolTipsBackgroundColor(const ZT_RGBColor& color) { backgroundColor_ = color; }

  static ZT_ToolTipsManager* gInstance;

 protected:
  void OnIdleSelf(ZT_Event&) override {}

 private:
  std::unique_ptr<ZT_ToolTipsWindow> currentWindow_;
  ZT_Ref<ZT_TextTrait> textTrait_;
  ZT_RGBColor backgroundColor_;
};
