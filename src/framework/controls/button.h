// A button that the framework draws itself, which can latch, show its frame only under the mouse, or open a menu whose
// chosen item becomes its value. Main thread only.
#pragma once

#include "framework/commander/commander.h"
#include "framework/controls/control.h"
#include "framework/graphics/text_trait.h"

enum ZT_BUTTON_STYLE : int32_t { kButtonStyle_Plain = 0, kButtonStyle_RollOver = 1, kButtonStyle_Latching = 2 };

/// What a button broadcasts, in place of its own message, for Return and the space bar.
inline constexpr int32_t kButtonMessage_KeyPressed = -1;

class ZT_Button : public ZT_Control, public ZT_M_Commander {
 public:
  /// The title is placed by a ZT_E_JUSTIFICATION and a ZT_E_VERTICAL_ALIGNMENT.
  ZT_Button(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title,
            int16_t titleJustification = kJustify_Center, int16_t titleAlignment = kAlign_Center,
            int16_t titleInset = 0, int16_t value = 0, int16_t minimum = 0, int16_t maximum = 1);
  ~ZT_Button() override;

  bool GetIsPushed() const { return isPushed_; }
  void SetIsPushed(bool pushed);
  ZT_BUTTON_STYLE GetButtonStyle() const { return style_; }
  void SetButtonStyle(ZT_BUTTON_STYLE style);
  bool GetMouseOverButton() const { return mouseOver_; }
  void SetMouseOverButton(bool over) { mouseOver_ = over; }
  /// A click then leaves the keyboard where it is.
  void DenySwitchTargetInOnMouseDown() { takesTarget_ = false; }

  /// Holds a reference to the menu, which opens below the button, or to its right without `arrowDown`.
  virtual void AttachPopupMenu(ZT_Menu* menu, int16_t arrowDown = 1, int16_t largeArrow = 1,
                               bool enableAllItems = false);
  /// The value becomes the chosen item, or 0; then the button broadcasts as for a click.
  virtual void DoPopupMenuClick(bool markCurrent);
  ZT_Menu* GetPopupMenu() const { return popupMenu_.get(); }
  int16_t PopupArrowWidth() const { return popupArea_.Width(); }
  int16_t PopupArrowHeight() const { return popupArea_.Height(); }

  void SetTitle(const CXString& title) override;
  void SetControlVal(int16_t value, bool broadcast = true) override;
  void OnControlClicked(int16_t part) override;
  int16_t OnMouseDown(ZT_Point& point) override;
  void OnMouseUp(ZT_Point& point) override;
  void OnMouseIn() override { FollowMouse(true); }
  void OnMouseOut() override { FollowMouse(false); }
  bool CanBecomeTarget() override { return IsVisible() && IsEnabled(); }

  ZT_Size GetMinSize() override { return {kBestHeight, kBestHeight}; }
  ZT_Size GetBestSize() override;
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  ZT_Size GetBestSpaceBetween() override { return {8, 8}; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  gui::Result On_WM_COMMAND(const gui::Message& message) override;

 protected:
  /// Between the frame and what is drawn inside it.
  static constexpr int16_t kMargin = 3;
  static constexpr int16_t kPadding = 12;
  static constexpr int16_t kBestHeight = 20;

  void ActivateSelf() override { DoRefresh(); }
  void DeactivateSelf() override { DoRefresh(); }
  void EnableSelf() override { DoRefresh(); }
  void DisableSelf() override { DoRefresh(); }
  void OnDrawSelf(ZT_Region& region) override;
  void SetTargetSelf() override;
  void StopBeingTargetSelf() override;

  void DoDrawButtonOn();
  void DoDrawButtonOff();
  void DrawTitle();
  void DrawPopupArrow();
  void DrawFocusFrame();
  void CalcTitleArea();
  void CalcPopupArea();
  /// No more than fits.
  int16_t GetTitleWidth();
  bool HasPopupMenu() const { return bool(popupMenu_); }
  bool HasRightFacingPopup() const { return !arrowDown_; }
  bool LooksPushed() const { return isPushed_ || (style_ == kButtonStyle_Latching && value_ > 0); }

  ZT_Rect titleArea_;
  const int16_t titleJustification_;
  const int16_t titleAlignment_;
  const int16_t titleInset_;

 private:
  bool OnKeyMessage(const gui::Message& message);
  void FollowMouse(bool over);

  ZT_Ref<ZT_Menu> popupMenu_;
  ZT_Rect popupArea_;
  ZT_BUTTON_STYLE style_ = kButtonStyle_Plain;
  bool arrowDown_ = true;
  bool largeArrow_ = true;
  bool isPushed_ = false;
  bool mouseOver_ = false;
  bool takesTarget_ = true;
};
