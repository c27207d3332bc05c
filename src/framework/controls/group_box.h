// A view with a frame and a title. The title can be a check box, which activates the sub-panes, or a drop-down list;
// both broadcast kMessageType_GroupBox when the user changes them. Main thread only.
#pragma once

#include "framework/messages/broadcaster.h"
#include "framework/panes/view.h"

enum ZT_E_GROUP_BOX_STYLE : int16_t {
  kGroupBox_TextTitle = 160,
  kGroupBox_CheckBoxTitle = 161,
  kGroupBox_PopupTitle = 162,
  kGroupBox_CustomCheckTitle = 165,  ///< A subclass provides the check box.
  kGroupBox_SilentPopupTitle = 166,
};

class ZT_PrimaryGroupBox : public ZT_View, public ZT_M_Broadcaster {
 public:
  ZT_PrimaryGroupBox(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title,
                     int16_t style = kGroupBox_TextTitle)
      : ZT_PrimaryGroupBox(superview, info, nullptr, title, style) {}
  /// The menu, which is not owned, fills the drop-down list.
  ZT_PrimaryGroupBox(ZT_View* superview, const ZT_S_PaneInfo& info, ZT_Menu* menu, CXString title, int16_t style);

  std::string GetText() const { return title_.toUtf8(); }
  CXString GetText_Unicode() const { return title_; }
  void SetText(const std::string& title) { SetText_Unicode(title); }
  void SetText_Unicode(const CXString& title);
  int16_t GetStyle() const { return style_; }
  int32_t GetMessage() const { return message_; }
  void SetMessage(int32_t message) { message_ = message; }
  /// The check state, or the chosen item counted from 1. Setting it tells nobody.
  int16_t GetValue() const { return value_; }
  void SetValue(int16_t value);
  ZT_Menu* GetPopupMenu() const { return menu_; }
  /// Activates or deactivates the sub-panes by the value.
  virtual void OnGroupBoxChecked();

  ZT_Rect GetContentBounds() const override;
  ZT_Rect GetContentInsets() override;
  ZT_Size GetMinSize() override { return GetBestSize(); }
  ZT_Size GetBestSize() override;
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  ZT_Size GetBestSpaceBetween() override { return {10, 10}; }

 protected:
  void ShowSelf() override;
  void EnableSelf() override;
  void DisableSelf() override;
  void OnDrawSelf(ZT_Region& region) override;
  /// An etched frame.
  virtual void DrawFrame(const ZT_Rect& frame);
  /// Draws the title over the frame line, with its middle 3 pixels above the top of `frame`.
  void OnDrawText(const ZT_Rect& frame);

 private:
  bool HasCheckTitle() const { return style_ == kGroupBox_CheckBoxTitle || style_ == kGroupBox_CustomCheckTitle; }
  bool HasPopupTitle() const { return style_ == kGroupBox_PopupTitle || style_ == kGroupBox_SilentPopupTitle; }
  void CreateTitleControl();
  void OnTitleChanged(int16_t value);

  CXString title_;
  const int16_t style_;
  int32_t message_ = 0;
  int16_t value_ = 0;
  ZT_Menu* menu_;
  std::unique_ptr<gui::Widget> titleControl_;
};

/// The same with a raised frame, or with a sunken one for line style 1.
class ZT_SecondaryGroupBox : public ZT_PrimaryGroupBox {
 public:
  ZT_SecondaryGroupBox(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title,
                       int16_t style = kGroupBox_TextTitle, int16_t lineStyle = 0)
      : ZT_PrimaryGroupBox(superview, info, title, style), sunken_(lineStyle == 1) {}
  ZT_SecondaryGroupBox(ZT_View* superview, const ZT_S_PaneInfo& info, ZT_Menu* menu, const CXString& title,
                       int16_t style)
      : ZT_PrimaryGroupBox(superview, info, menu, title, style) {}

 protected:
  void DrawFrame(const ZT_Rect& frame) override;

 private:
  bool sunken_ = false;
};
