// An editor of plain text, on one line or on many. Positions count UTF-16 units. LF, CR and CR LF each become one line
// break, which is read back as CR. Main thread only.
//
// When the user changes the text in the control itself, the handler gets kNotify with kValueChanged; the functions
// here never cause that.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/gui/widget.h"

namespace gui {

struct TextRange {
  int32_t start = 0;
  int32_t end = 0;

  int32_t length() const { return end - start; }
  bool operator==(const TextRange&) const = default;
};

struct TextWidgetOptions {
  bool multiLine = false;
  bool password = false;
  bool border = true;
  int32_t margin = 0;
  bool horizontalScrollBar = false;  ///< Lines are wrapped without it.
  bool verticalScrollBar = false;
};

enum class EditAction { kUndo, kRedo, kCut, kCopy, kPaste, kDelete, kSelectAll };

/// What the key of a message means on this desktop.
std::optional<EditAction> editActionOf(const Message& message);
/// Whether a press with Ctrl is meant for a text, such as the one for the next word, or is Ctrl itself.
bool isTextCommand(const Message& keyPress);
/// With each line break as one CR.
std::u16string clipboardText();
void setClipboardText(std::u16string_view text);
/// With a blank for the line breaks between words, and without those at the ends, which nobody would see in a line.
std::u16string asOneLine(std::u16string_view text);

class TextWidget : public Widget {
 public:
  static std::unique_ptr<TextWidget> make(const TextWidgetOptions& options);

  virtual std::u16string text() const = 0;
  virtual int32_t length() const = 0;
  /// Puts the caret at the start and forgets what could be undone.
  virtual void setText(std::u16string_view text) = 0;
  virtual TextRange selection() const = 0;
  /// The caret goes to the range's end.
  virtual void select(TextRange range) = 0;
  virtual void replaceSelection(std::u16string_view text) = 0;
  /// The selection, or else the character before the caret.
  virtual void deleteBackwards() = 0;
  virtual void copy() = 0;
  virtual bool canUndo() const = 0;
  virtual bool canRedo() const = 0;
  virtual void undo() = 0;
  virtual void redo() = 0;
  virtual bool isReadOnly() const = 0;
  virtual void setReadOnly(bool readOnly) = 0;
  /// For what the user puts in through the control itself.
  virtual void setMaxLength(int32_t length) = 0;
  /// Where each line starts as it is shown; there is always one.
  virtual std::vector<int32_t> lineStarts() const { return {0}; }
  /// What an empty line shows in grey.
  virtual void setPrompt(std::u16string_view /*prompt*/) {}
  virtual void showVerticalScrollBar(bool /*show*/) {}
  virtual void wrapLines(bool /*wrap*/) {}
  /// What the user pastes through the control itself becomes one line, as it always does in a control of one line.
  virtual void pasteAsOneLine() {}
  int32_t lineHeight() const;

 protected:
  using Widget::Widget;
};

}  // namespace gui
