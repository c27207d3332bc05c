// One item of a tool bar: its kind, command, state, size and pictures; and what the pane that shows it can do.
// Main thread only.
#pragma once

#include <array>
#include <functional>
#include <memory>

#include "base/text/cxstring.h"
#include "framework/graphics/icon.h"
#include "ui/images/image.h"

class CUI_AbstractToolbarButton;
class CUI_Toolbar;
class ZT_Pane;

enum tPictureStyle : int32_t { kPicture_Normal = 0, kPicture_Disabled = 1, kPicture_Over = 2, kPicture_Down = 3 };

class CUI_ToolbarButton {
 public:
  /// Bits of the style. A grouped item has no gap after it.
  enum Style : uint32_t { kPushButton = 0, kSeparator = 1, kGrouped = 4, kEdit = 0x10 };
  /// Bits of the state. A button is also "checked" while the mouse is down on it.
  enum State : uint32_t { kChecked = 2, kEnabled = 4, kMouseInside = 0x20 };
  static constexpr int32_t kNone = -1;
  static constexpr int32_t kButtonWidth = 28;
  static constexpr int32_t kHeight = 35;
  static constexpr size_t kPictureStyles = 4;

  /// Also sets the width that is usual for the style.
  bool initialize(uint32_t style, int32_t command, int32_t id);
  /// Lets go of the pictures.
  void finalize();

  /// The button takes the picture over; one picture may stand for several styles. Null removes it.
  void setPicture(tPictureStyle style, ZT_Icon* icon) { icons_[style] = icon; }
  void setPicture(tPictureStyle style, CUI_Image* image);
  /// A style without a picture has the normal one.
  bool getPicture(tPictureStyle style, ZT_Icon** icon) const;
  bool getPicture(tPictureStyle style, CUI_Image** image) const;

  void setTooltip(const CXString& text);
  CXString getTooltip() const;
  void setParent(CUI_AbstractToolbarButton* parent);
  CUI_AbstractToolbarButton* getParent() const { return parent_; }
  /// No other button of the process has it.
  int32_t getSerial() const { return serial_; }

  uint32_t getState() const { return state_; }
  void setState(uint32_t state) { state_ = state; }
  bool hasState(State bit) const { return (state_ & bit) != 0; }
  uint32_t getStyle() const { return style_; }
  bool isSeparator() const { return (style_ & kSeparator) != 0; }
  bool isGroup() const { return (style_ & kGrouped) != 0; }
  bool isEdit() const { return (style_ & kEdit) != 0; }
  bool isButton() const { return !isSeparator() && !isEdit(); }

  int32_t command = kNone;
  /// The program's number for the tool tip; with kNone the tip is the text of the command's menu item.
  int32_t id = kNone;
  int32_t width = kButtonWidth;
  int32_t height = kHeight;
  /// For the program; the tool bar does not read it.
  CXString label;

 private:
  std::array<ZT_Ref<ZT_Icon>, kPictureStyles> icons_;
  std::array<std::shared_ptr<CUI_Image>, kPictureStyles> images_;
  CXString tooltip_;
  static inline int32_t gLastSerial = 0;

  const int32_t serial_ = ++gLastSerial;
  CUI_AbstractToolbarButton* parent_ = nullptr;
  uint32_t state_ = kEnabled;
  uint32_t style_ = kPushButton;
};

/// Owns its button.
class CUI_AbstractToolbarButton {
 public:
  CUI_AbstractToolbarButton(CUI_Toolbar* toolbar, CUI_ToolbarButton* button) : toolbar_(toolbar), button_(button) {}
  virtual ~CUI_AbstractToolbarButton();

  CUI_ToolbarButton* getButton() const { return button_.get(); }
  CUI_Toolbar* getToolbar() const { return toolbar_; }
  virtual ZT_Pane& getPane() = 0;
  ZT_Point getTop();
  ZT_Size getSize();

  virtual bool enableButton() = 0;
  virtual bool disableButton() = 0;
  virtual bool checkButton() = 0;
  virtual bool uncheckButton() = 0;
  /// Takes the image over.
  virtual bool setPicture(tPictureStyle style, CUI_Image* image) = 0;

 protected:
  /// Answers whether that changed the state.
  bool changeState(CUI_ToolbarButton::State bit, bool on);

 private:
  CUI_Toolbar* const toolbar_;
  const std::unique_ptr<CUI_ToolbarButton> button_;
};
