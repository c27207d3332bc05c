// The framework's controls as dialogs need them. Each pane belongs to its superview. Main thread only.
#pragma once

#include <memory>
#include <optional>

#include "base/resources/unique_numbers.h"
#include "framework/controls/check_box.h"
#include "framework/controls/combo_popup_menu.h"
#include "framework/controls/group_box.h"
#include "framework/controls/push_button.h"
#include "framework/controls/static_text.h"
#include "framework/controls/up_down_arrows.h"
#include "framework/text/key_input_filter.h"
#include "framework/text/text_field.h"
#include "platform/gui/font.h"

/// Lets digits through, and for decimal numbers one "." or ",".
class CNumberChecker final : public ZT_KeyInputFilter {
 public:
  CNumberChecker(const ZT_TextField_SingleLine* field, bool decimal) : field_(field), decimal_(decimal) {}

  ZT_CharStatus IsKeyValid(uint16_t key) const;
  ZT_CharStatus FilterKey(uint16_t key) override { return IsKeyValid(key); }

 private:
  const ZT_TextField_SingleLine* field_;
  bool decimal_;
};

/// Makes a text field of the right kind. It is only a handle: the field lives on without it.
class CUI_EditText {
 public:
  /// `keyFilter` is a DialogKeyFilter.
  CUI_EditText(ZT_View* parent, ZT_M_Commander* commander, const ZT_S_PaneInfo& info, bool multiLine, bool password,
               int32_t keyFilter, bool hScroll);

  ZT_TextField_SingleLine* GetTextField() const { return field_; }
  void SetText(const CXString& text);
  void AttachTextTrait(ZT_TextTrait* trait) { field_->AttachTextTrait(trait); }

 private:
  ZT_TextField_SingleLine* field_;
};

class CUI_StaticText : public ZT_StaticText {
 public:
  static constexpr uint32_t kMaxLength = 32767;

  CUI_StaticText(ZT_View* parent, const ZT_S_PaneInfo& info, const CXString& text, bool frame, int32_t lines);

  void SetText(const CXString& text) { ZT_StaticText::SetText(text.substring(0, kMaxLength)); }
  void SetBackgroundColor(const ZT_RGBColor& color);
  /// One line, which ends in "..." when it does not fit.
  void SetTruncText() { truncate_ = true; }
  /// For file names and the like, in which "&" marks no access key.
  void SetLiteralText();
  /// The room that the whole text takes at the present width.
  gui::Size GetNeededSize() const;

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void Speak() override;

 private:
  gui::TextFormat Format() const;

  std::optional<ZT_RGBColor> background_;
  bool truncate_ = false;
  bool literal_ = false;
  bool frame_;
  int32_t lines_;
};

/// Only a frame and a title: what it seems to hold are its siblings, which lie on top of it.
class CUI_PrimaryGroupBox : public ZT_PrimaryGroupBox {
 public:
  using ZT_PrimaryGroupBox::ZT_PrimaryGroupBox;

  void SetEraseBackground(bool erase) { eraseOnPaint_ = erase; }
  /// Where the frame and the title begin, below the pane's top.
  void SetDrawingMetrics(int32_t frameOffset, int32_t titleTop);
  /// A sibling that stands in place of the title, and holds the value.
  void SetCheckboxForDrawing(ZT_CheckBox* checkBox) { checkBox_ = checkBox; }
  ZT_CheckBox* GetCheckbox() const { return checkBox_; }

  int16_t GetValue() const { return checkBox_ ? checkBox_->GetControlVal() : ZT_PrimaryGroupBox::GetValue(); }
  void SetValue(int16_t value);

 protected:
  void OnDrawSelf(ZT_Region& region) override;

 private:
  int32_t frameOffset_ = 16;
  int32_t titleTop_ = 0;
  ZT_CheckBox* checkBox_ = nullptr;
};

class CUI_PopupMenu : public ZT_ComboPopupMenu {
 public:
  CUI_PopupMenu(ZT_View* parent, ZT_M_Commander* commander, const ZT_S_PaneInfo& info, bool editable, bool sorted)
      : ZT_ComboPopupMenu(parent, commander, info, editable ? kComboPopup_Editable : kComboPopup_Default, sorted) {}

  static void Init();
  static void Exit() { gUniquePopupNumbers.reset(); }
  /// An empty menu without references, under a number of its own.
  static ZT_Menu* CreateMenuForPopup();
  /// The list fits itself to its entries whenever it opens.
  void ResizeListPart(int32_t /*width*/) {}

  static inline std::unique_ptr<CUniqueNumbers> gUniquePopupNumbers;
};

using CUI_PushButton = ZT_PushButton;

/// A field with arrows that counts from 1 to 100, until it is given another range.
class CUI_UpDownArrows : public ZT_UpDownArrows {
 public:
  CUI_UpDownArrows(ZT_View* parent, ZT_M_Commander* commander, const ZT_S_PaneInfo& info)
      : ZT_UpDownArrows(parent, commander, info, 1, 100, 50, false, 0, true) {}
};
