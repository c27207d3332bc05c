// A small toggle button: an icon on a frame that is one of three sizes. A click flips its value and broadcasts its
// message as kMessageType_Control; with a pop-up menu it shows that and springs back. Space and Return do what a click
// does, which leaves the keyboard where it is. Main thread only.
#pragma once

#include <memory>

#include "framework/commander/commander.h"
#include "framework/messages/broadcaster.h"
#include "framework/panes/view.h"
#include "ui/images/image.h"

class CUI_ImageButton : public ZT_View, public ZT_M_Broadcaster, public ZT_M_Commander {
 public:
  static constexpr int32_t kDefaultMessage = -23;
  static constexpr int32_t kSilent = 0;

  CUI_ImageButton(ZT_View* superview, const ZT_Point& location, std::unique_ptr<CUI_Image> image);
  CUI_ImageButton(ZT_View* superview, const ZT_Point& location, const CXString& name, const osFileSpec* module);
  ~CUI_ImageButton() override;

  /// "Find.png" also loads "FindDisabled.png", if there is one.
  virtual bool SetImage(const CXString& name, const osFileSpec* module);
  /// Loads the frames that suit the icon, and takes their size.
  bool initButton();

  virtual bool GetValue() const { return value_; }
  virtual void SetValue(bool value, bool broadcast);
  virtual int32_t GetMessage() const { return message_; }
  virtual void SetMessage(int32_t message) { message_ = message; }

  void AttachPopupMenu(ZT_Menu* menu);
  /// The item last chosen, counted from 1; -1 at first.
  int32_t GetPopupValue() const { return popupValue_; }
  void SetPopupValue(int32_t item) { popupValue_ = item; }
  void DoPopupMenuClick(bool markLastChoice);

  void EnableDisableButton(bool enable);
  void Enable() override;
  void Disable() override;
  ZT_Size GetMinSize() override { return GetSize(); }
  bool CanBecomeTarget() override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  /// Also for a key.
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) override;
  void SetTargetSelf() override { ShowFocus(true); }
  void StopBeingTargetSelf() override { ShowFocus(false); }

 private:
  void ShowFocus(bool focused);
  void BroadcastClick();

  CUI_Image image_;
  CUI_Image disabledImage_;
  CUI_Image offFrame_;
  CUI_Image onFrame_;
  ZT_Ref<ZT_Menu> popupMenu_;
  int32_t message_ = kDefaultMessage;
  int32_t popupValue_ = -1;
  bool value_ = false;
  bool looksFocused_ = false;
  bool pressedByKey_ = false;
};
