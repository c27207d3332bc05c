// A picture that acts as a button: a click, Return or Space broadcasts kPressed as kMessageType_Control.
// Main thread only.
#pragma once

#include "framework/commander/commander.h"
#include "framework/controls/control.h"
#include "ui/images/picture.h"

class CPicturePane final : public ZT_Control, public ZT_M_Commander {
 public:
  static constexpr int32_t kPressed = -23;

  CPicturePane(ZT_View* superview, const ZT_S_PaneInfo& info, IPixmap* pixmap);

  int16_t OnMouseDown(ZT_Point& point) override;
  void OnMouseUp(ZT_Point&) override { Broadcast(kMessageType_Control, kPressed); }
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  bool CanBecomeTarget() override { return IsVisible() && IsEnabled() && ZT_M_Commander::CanBecomeTarget(); }

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void SetTargetSelf() override;
  void StopBeingTargetSelf() override;

 private:
  void MakePicture();

  /// Until the first drawing.
  CInterfacePtr<IPixmap> pixmap_;
  ZT_Ref<CUI_Picture> picture_;
};
