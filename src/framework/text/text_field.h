// An editable line of text, and the base of the other text fields. Every typed character passes its key filter and its
// validator; with SetHandleUndo its edits become commands of its own undo manager. Main thread only.
//
// Positions and lengths count UTF-16 units, 8-bit text is UTF-8, and each line break is read back as one CR.
#pragma once

#include "framework/commander/commander.h"
#include "framework/commander/focus_text_item.h"
#include "framework/core/idler.h"
#include "framework/graphics/text_trait.h"
#include "framework/messages/broadcaster.h"
#include "framework/panes/view.h"
#include "framework/text/key_input_filter.h"
#include "framework/text/text_validator.h"
#include "platform/gui/text_widget.h"

class ZT_HandleBlock;
class ZT_TextFieldCommand_InputChar;
class ZT_UndoManager;
class ZT_UndoableCommand;

/// Broadcast as kMessageType_Control.
inline constexpr int32_t kTextMessage_BecameTarget = -16;
inline constexpr int32_t kTextMessage_StoppedBeingTarget = -17;
inline constexpr int32_t kTextMessage_GotFocus = -18;
inline constexpr int32_t kTextMessage_LostFocus = -19;
/// Broadcast as kMessageType_TextEdit; for Return and Tab that type comes with the pane id instead.
inline constexpr int32_t kTextMessage_Typed = 20;

class ZT_TextField_SingleLine : public ZT_View,
                                public ZT_M_Commander,
                                public ZT_M_Idler,
                                public ZT_M_Broadcaster,
                                public ZT_M_FocusTextItem {
 public:
  static constexpr int32_t kDefaultMaxTextLength = 32000;

  ZT_TextField_SingleLine(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                          bool hasBorder = true, int16_t borderMargin = 0, bool autoScroll = true,
                          bool broadcastSelection = false, bool wantsFocusOnTargetSwitch = true, bool password = false,
                          bool = false);
  ~ZT_TextField_SingleLine() override;

  // ---- Reading
  virtual std::string GetTextAsString() const { return CXString(Editor().text()).toUtf8(); }
  virtual CXString GetTextAsString_Unicode() const { return Editor().text(); }
  /// With a terminating zero.
  std::unique_ptr<ZT_HandleBlock> GetText() const;
  /// Null when the block would be empty.
  std::unique_ptr<ZT_HandleBlock> GetTextRange(int32_t start, int32_t count, bool withZero) const;
  void GetTextRange(ZT_HandleBlock* into, int32_t start, int32_t count) const;
  /// At most `count` bytes, without a terminating zero.
  void CopyText(void* destination, int32_t count) const;
  int32_t GetTextLength() const { return Editor().length(); }
  int32_t GetLineCount() const { return static_cast<int32_t>(Editor().lineStarts().size()); }
  /// Lines count from 0; -1 for one that does not exist.
  int32_t GetLineIndex(int32_t line) const;
  int32_t LineFromChar(int32_t position) const;
  int16_t GetLineHeight() const { return static_cast<int16_t>(Editor().lineHeight()); }
  int16_t GetTextHeight() const { return 0; }
  bool IsMultiStyle() const { return false; }

  // ---- Changing. A text over the maximum length is refused.
  virtual void SetText_Unicode(const CXString& text, bool = true);
  virtual void SetText(const char* text, bool = true) { SetText_Unicode(text); }
  virtual void SetText(ZT_HandleBlock& text, bool = true);
  /// Takes any length, and does not count as an edit.
  virtual void SetText(const std::string& text, bool = true);
  /// Types the character, or deletes for a Backspace, without filter or undo command.
  virtual void AddCharacter(uint16_t code, int32_t keyData = 0);
  /// These two replace the selection, with as much as fits.
  virtual void InsertText(const char* text, int16_t = 0) { InsertText_Unicode(text); }
  void InsertText_Unicode(const CXString& text);
  virtual void DeleteTextRange(int32_t from, int32_t to, std::string* = nullptr);
  int32_t GetMaxTextLength() const { return maxLength_; }
  void SetMaxTextLength(int32_t length);
  void SetReadOnly(bool readOnly) { Editor().setReadOnly(readOnly); }
  bool IsReadOnly() const { return Editor().isReadOnly(); }
  bool IsDirty() const { return dirty_; }
  void ClearDirtyFlag() { dirty_ = false; }

  // ---- The selection
  gui::TextRange GetSelection() const { return Editor().selection(); }
  void GetSelection(int16_t* start, int16_t* end) const;
  /// A negative end is the end of the text.
  virtual void SetSelection(int32_t start, int32_t end);
  bool HasSelection() const { return GetSelection().length() > 0; }
  void SelectAll() { SetSelection(0, GetTextLength()); }

  // ---- Edit commands, as they run without undo handling
  virtual void OnCutCommand();
  virtual void OnCopyCommand() { Editor().copy(); }
  virtual void OnPasteCommand();
  virtual void OnClearCommand();
  virtual void OnSelectAllCommand() { SelectAll(); }
  bool HasTextToPaste() const;
  /// On one line: what is copied from a table or a page often ends with a line break, which nobody would see here.
  virtual CXString TextToPaste() const;

  // ---- Filter, validator and undo
  void AttachFilter(ZT_KeyInputFilter* filter) { filter_ = filter; }
  ZT_KeyInputFilter* GetFilter() const { return filter_.get(); }
  void AttachValidator(ZT_TextValidator* validator);
  ZT_TextValidator* GetValidator() const { return validator_.get(); }
  /// Selects a text that is not valid.
  bool IsValidText();
  /// Whether the validator takes each of the characters.
  bool IsValidText(const CXString& text);
  void SetHandleUndo(bool handleUndo) { handleUndo_ = handleUndo; }
  ZT_UndoManager* GetUndoManager() const { return undoManager_; }
  /// The field takes the manager over, and deletes the one it had.
  void SetUndoManager(ZT_UndoManager* manager);
  ZT_TextFieldCommand_InputChar* GetInputCharCommand() const { return typingCommand_; }
  ZT_TextFieldCommand_InputChar* GetDeleteCharCommand() const { return deletingCommand_; }
  void NullInputCharCommand() { typingCommand_ = nullptr; }
  void NullDeleteCharCommand() { deletingCommand_ = nullptr; }
  virtual void OnFinishInputCharCommand(ZT_UndoableCommand* command);

  // ---- Style
  void SetTextFont(const CXString& name, bool redraw = true);
  void SetTextSize(int16_t points, bool redraw = true);
  void SetTextFace(int16_t face, bool redraw = true);
  void ToggleTextFace(int16_t bits, bool redraw = true) { SetTextFace(face_ ^ bits, redraw); }
  void SetTextColor(const ZT_RGBColor& color, bool redraw = true);
  /// The control always paints its own background.
  void SetTextMode(int16_t /*mode*/, bool redraw = true) { RefreshIf(redraw); }
  /// Only a text trait aligns the text.
  virtual void SetTextAlignment(int16_t /*justification*/, bool redraw = true) { RefreshIf(redraw); }
  bool GetTextFontNumber(int16_t& number) const { return Report(number, int16_t{0}); }
  bool GetTextFontName(CXString& name) const { return Report(name, fontName_); }
  bool GetTextSize(int16_t& points) const { return Report(points, fontSize_); }
  bool GetTextFaceA(int16_t& face) const { return Report(face, face_); }
  bool GetTextAlignment(int16_t& justification) const { return Report(justification, int16_t{kJustify_Left}); }
  bool GetTextColor(ZT_RGBColor& color) const { return Report(color, textColor_); }
  int16_t GetTextMode() const { return 0; }
  int16_t GetBorderMargin() const { return borderMargin_; }

  // ---- As a pane
  void AttachTextTrait(ZT_TextTrait* trait) override;
  void SetFocus(bool focus) override;
  /// Takes the focus from the field that has it, if that allows it and is not `pane`.
  static void ResetFocusItem(ZT_Pane* pane);
  virtual void SetVisibleBounds();
  ZT_Size GetMinSize() override { return {6, 20}; }
  ZT_Size GetBestSize() override;
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  ZT_Size GetBestSpaceBetween() override { return {12, 12}; }
  void CountTiles(ZT_Printer* printer, const ZT_Rect& area, uint16_t* across, uint16_t* down) override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

  // ---- As a commander
  bool WantsFocusOnTargetSwitch() const { return wantsFocus_; }
  void SetWantsFocusOnTargetSwitch(bool wants) { wantsFocus_ = wants; }
  bool CanBecomeTarget() override { return canBecomeTarget_ || (IsVisible() && IsEnabled()); }
  bool CanStopBeingTarget() override;
  int16_t DoMenuCommand(int32_t command) override;
  int16_t DoMenuCommandExternal(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool UpdateMenuStatusExternal(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnTabKey(uint16_t key, const ZT_Event& event) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  /// Answers whether the field used the character.
  virtual bool InputKeystroke(uint16_t code, int32_t keyData = 0);

 protected:
  ZT_TextField_SingleLine(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                          const gui::TextWidgetOptions& options, bool broadcastSelection, bool wantsFocus);

  gui::TextWidget& Editor() const { return static_cast<gui::TextWidget&>(*GetPlatformWindow()); }
  /// False when a listener has deleted the field.
  bool Broadcast(ZT_MESSAGE_TYPE type, int32_t message);
  /// SetFocus without its broadcast.
  void MoveFocus(bool focus);
  /// False, after OnTextToLarge, when one more character would exceed the maximum.
  bool HasRoomForCharacter();

  /// Whether the key hands the target back to the super-commander.
  virtual bool IgnoreKey(uint16_t code) { return code == gui::kKeyReturn || code == gui::kKeyEscape; }
  virtual bool IsFieldExitKey(uint16_t code) { return code == gui::kKeyReturn || code == gui::kKeyTab; }
  virtual void OnTextToLarge(int32_t length);

  void ActivateSelf() override;
  void DeactivateSelf() override;
  void SetTargetSelf() override;
  void StopBeingTargetSelf() override;
  void OnIdleSelf(ZT_Event&) override {}
  void OnSetCursor(const ZT_Point&) override {}
  void OnPrintSelf(ZT_Region& region, uint16_t page) override;

  bool focusResetAllowed_ = false;
  bool handleUndo_ = false;

 private:
  template <class Value>
  static bool Report(Value& out, const Value& value) {
    out = value;
    return true;
  }

  void ReplaceText(const CXString& text);
  void NoteEdit();
  void ApplyFont(bool redraw);
  bool IsEditable() const { return IsEnabled() && !IsReadOnly(); }
  bool AcceptsCharacter(char16_t character);
  void TypeCharacter(uint16_t code);
  void TypeBackspace();
  ZT_TextFieldCommand_InputChar* CurrentRun(ZT_TextFieldCommand_InputChar*& command);
  void EndTypingRuns();
  void ForgetUndoHistory();
  void UndoOrRedo(int32_t command);
  template <class Command>
  void RunEditCommand(const char* name, void (ZT_TextField_SingleLine::*withoutUndo)());
  bool CanDoEditCommand(int32_t command) const;
  gui::Result OnKeyMessage(const gui::Message& message);
  gui::Result OnLeftButtonDown(const gui::Message& message);

  ZT_Ref<ZT_KeyInputFilter> filter_;
  ZT_Ref<ZT_TextValidator> validator_;
  ZT_UndoManager* undoManager_ = nullptr;  // An attachment, which the field deletes as such.
  ZT_TextFieldCommand_InputChar* typingCommand_ = nullptr;
  ZT_TextFieldCommand_InputChar* deletingCommand_ = nullptr;
  int32_t maxLength_ = kDefaultMaxTextLength;
  ZT_RGBColor textColor_;
  CXString fontName_;
  int16_t fontSize_ = 12;
  int16_t face_ = kFace_Plain;
  const int16_t borderMargin_;
  const bool broadcastSelection_;
  bool wantsFocus_;
  bool dirty_ = false;
};
