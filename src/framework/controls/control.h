// A pane with a value in a range, a title and listeners, whom it tells when the value changes or it
// is clicked. Main thread only.
#pragma once

#include "framework/messages/broadcaster.h"
#include "framework/messages/message.h"
#include "framework/panes/pane.h"

class ZT_RadioButtonGroup;

enum ZT_E_CONTROL_PART : int16_t { kControlPart_None = 0, kControlPart_Inside = 129 };

class ZT_Control : public ZT_Pane, public ZT_M_Broadcaster {
 public:
  ~ZT_Control() override;

  // ---- The value. It is clamped when set, but not when the range changes.
  virtual int32_t GetLongControlValue() const { return value_; }
  virtual int32_t GetLongControlMin() const { return minimum_; }
  virtual int32_t GetLongControlMax() const { return maximum_; }
  virtual void SetLongControlValue(int32_t value, bool broadcast = true);
  virtual void SetLongControlMin(int32_t minimum) { minimum_ = minimum; }
  virtual void SetLongControlMax(int32_t maximum) { maximum_ = maximum; }

  // ---- The 16-bit view of it: relative to the minimum, and scaled when the range is wider.
  virtual int16_t GetControlVal() const { return CalcLongToShortValue(value_); }
  virtual int16_t GetControlMin() const { return CalcLongToShortValue(minimum_); }
  virtual int16_t GetControlMax() const { return CalcLongToShortValue(maximum_); }
  /// Unlike the others, takes the plain value.
  virtual void SetControlVal(int16_t value, bool broadcast = true) {
    ZT_Control::SetLongControlValue(value, broadcast);
  }
  virtual void SetControlMin(int16_t minimum) { SetLongControlMin(CalcShortToLongValue(minimum)); }
  virtual void SetControlMax(int16_t maximum) { SetLongControlMax(CalcShortToLongValue(maximum)); }
  int16_t CalcLongToShortValue(int32_t value) const;
  int32_t CalcShortToLongValue(int16_t value) const;

  virtual CXString GetTitle() const { return title_; }
  virtual void SetTitle(const CXString& title) { title_ = title; }
  /// The number that the control's broadcasts carry.
  virtual int32_t GetMessage() const { return message_; }
  virtual void SetMessage(int32_t message) { message_ = message; }

  /// Null once the group is destroyed.
  ZT_RadioButtonGroup* GetButtonGroup() const { return buttonGroup_.lock().get(); }
  /// Leaves the group that it had; joining the new one is for ZT_RadioButtonGroup::AddButton.
  void SetButtonGroup(ZT_RadioButtonGroup* group);

  // ---- As a default or cancel button. The first two answer whether they used the key.
  virtual bool HandleDefaultKey(bool = true) { return false; }
  virtual bool HandleCancelKey(bool = true) { return false; }
  virtual void MakeDefaultButton(const CXString& /*title*/) {}
  virtual void RemoveDefaultButton(const CXString& /*title*/) {}
  bool GetIsDefaultButton() const { return isDefaultButton_; }
  void SetIsDefaultButton(bool isDefault) { isDefaultButton_ = isDefault; }

  // ---- The mouse. Points are in the control's own window.
  virtual void OnControlClicked(int16_t /*part*/) {}
  virtual int16_t OnMouseDown(ZT_Point&) { return kControlPart_None; }
  virtual void OnMouseUp(ZT_Point& point);
  virtual int16_t HitTestControl(ZT_Point& point);
  virtual int16_t TrackControlMouse(ZT_Point&) { return kControlPart_Inside; }
  bool IsPressed() const { return pressed_; }

  gui::Result HandleWinProcMessage(const gui::Message& message) override;

 protected:
  /// The subclass makes the window.
  ZT_Control(ZT_View* superview, const ZT_S_PaneInfo& info, CXString title, int16_t value, int16_t minimum,
             int16_t maximum);
  ZT_Control(ZT_View* superview, const ZT_Point& location, const ZT_Size& size, CXString title, int16_t value,
             int16_t minimum, int16_t maximum)
      : ZT_Control(superview, {location, size}, std::move(title), value, minimum, maximum) {}

  virtual gui::Result On_WM_LBUTTONDOWN(const gui::Message& message);
  virtual gui::Result On_WM_LBUTTONUP(const gui::Message& message);
  virtual gui::Result On_WM_MOUSEMOVE(const gui::Message&) { return 0; }
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) override;

  bool HasTitle() const { return !title_.isEmpty(); }
  bool TakesClicks() const { return IsEnabled() && IsActive() && IsVisible(); }
  /// A listener may delete the control.
  void Broadcast(ZT_MESSAGE_TYPE type, int32_t message);
  /// Calls OnMouseUp and ends the press. False when that has deleted the control.
  bool ReleaseMouse(const gui::Message& message);

  int32_t value_;
  int32_t minimum_;
  int32_t maximum_;
  bool pressed_ = false;

 private:
  CXString title_;
  std::weak_ptr<ZT_RadioButtonGroup> buttonGroup_;
  int32_t message_ = 0;
  bool isDefaultButton_ = false;
};
