/*
 * Puts Qt's one-line and many-line editors behind one interface, together with helpers for the
 * clipboard and for keys. BasicTextWidget carries what both share: calls that alter the text run
 * through change, which raises changing_, and the handler set up by reportEditsOn stays silent
 * meanwhile, so that the user's own edits are what gets reported. LineWidget and PageWidget add
 * what differs in Qt, such as limits, selections and lines. asOneLine takes out line breaks where
 * a text must stay on one line.
 */
#include "platform/gui/text_widget.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QScopedValueRollback>
#include <QTextBlock>

#include "platform/gui/application.h"
#include "platform/gui/qt_text.h"

namespace gui {
namespace {

/// What both of Qt's editors do in the same words.
template <class Editor>
class BasicTextWidget : public TextWidget {
 public:
  BasicTextWidget() : TextWidget(std::make_unique<Editor>(), nullptr) { editor()->setAcceptDrops(false); }

  void copy() override { change(&Editor::copy); }
  void undo() override { change(&Editor::undo); }
  void redo() override { change(&Editor::redo); }
  bool isReadOnly() const override { return !editor() || editor()->isReadOnly(); }
  void setReadOnly(bool readOnly) override {
    change([&](Editor& editor) { editor.setReadOnly(readOnly); });
  }

 protected:
  Editor* editor() const { return static_cast<Editor*>(native()); }

  // Does nothing once the Qt editor is gone. The rollback puts changing_ back to its former value,
  // not to false, so a change within another stays silent to the end.
  template <class Change>
  void change(Change apply) {
    if (!editor()) return;
    const QScopedValueRollback quiet(changing_, true);
    std::invoke(apply, *editor());
  }

  // Qt's textChanged also fires for changes made by the program, so changing_ is what tells them
  // apart. The weak handle is checked first, because changing_ may not be read once this object
  // has gone.
  template <class Signal>
  void reportEditsOn(Signal signal) {
    QObject::connect(editor(), signal, [this, alive = weak()] {
      if (alive.expired() || changing_) return;
      send({.code = MessageCode::kNotify, .source = this, .notification = Notification::kValueChanged});
    });
  }

  // In a text of length 5, 9 becomes 5 and -1 becomes 0.
  int32_t clamped(int32_t position) const { return std::clamp(position, 0, length()); }

 private:
  bool changing_ = false;
};

class LineWidget final : public BasicTextWidget<QLineEdit> {
 public:
  explicit LineWidget(const TextWidgetOptions& options) {
    editor()->setFrame(options.border);
    editor()->setTextMargins(options.margin, 0, options.margin, 0);
    if (options.password) editor()->setEchoMode(QLineEdit::Password);
    // Must be connected before reportEditsOn: Qt calls handlers in the order of connection, so the
    // line breaks are out of the text by the time the change is reported.
    keepToOneLine(*editor());
    reportEditsOn(&QLineEdit::textEdited);
  }

  std::u16string text() const override { return editor() ? fromQtText(editor()->text()) : std::u16string(); }
  int32_t length() const override { return editor() ? static_cast<int32_t>(editor()->text().size()) : 0; }
  bool canUndo() const override { return editor() && editor()->isUndoAvailable(); }
  bool canRedo() const override { return editor() && editor()->isRedoAvailable(); }
  void deleteBackwards() override { change(&QLineEdit::backspace); }

  void setPrompt(std::u16string_view prompt) override {
    change([&](QLineEdit& line) { line.setPlaceholderText(toQtText(prompt)); });
  }

  // Raises Qt's limit as far as the text needs: with maxLength_ 10, a text of 15 units sets it to
  // 15, and a later text of 5 sets it back to 10.
  void setText(std::u16string_view text) override {
    change([&](QLineEdit& line) {
      // Qt would cut a longer text silently.
      line.setMaxLength(std::max<int32_t>(maxLength_, text.length()));
      line.setText(toQtText(text));
      line.setCursorPosition(0);
    });
  }

  void setMaxLength(int32_t limit) override {
    maxLength_ = limit;
    // A limit below the present length would make Qt cut the text.
    change([&](QLineEdit& line) { line.setMaxLength(std::max(limit, length())); });
  }

  TextRange selection() const override {
    if (!editor()) return {};
    if (editor()->hasSelectedText()) return {editor()->selectionStart(), editor()->selectionEnd()};
    return {editor()->cursorPosition(), editor()->cursorPosition()};
  }

  void select(TextRange range) override {
    const int32_t start = clamped(range.start);
    change([&](QLineEdit& line) {
      line.setCursorPosition(start);
      // The range may run backwards: 5 to 2 gives a length of -3, and the caret ends at 2.
      line.setSelection(start, clamped(range.end) - start);
    });
  }

  void replaceSelection(std::u16string_view text) override {
    change([&](QLineEdit& line) { line.insert(toQtText(text)); });
  }

 private:
  int32_t maxLength_ = INT16_MAX;
};

class LimitedTextEdit final : public QPlainTextEdit {
 public:
  int32_t maxLength = INT32_MAX;
  bool pastesOneLine = false;

 private:
  /// Themes have one colour for both, so the selection would look as if the keys still went there.
  void focusOutEvent(QFocusEvent* event) override {
    // Touches the inactive group alone, so the normal colours return with the focus and no
    // counterpart is needed. Both values come from the active group, so repeating this does not
    // make them drift.
    QPalette colors = palette();
    colors.setColor(QPalette::Inactive, QPalette::Highlight, colors.color(QPalette::Active, QPalette::Midlight));
    colors.setColor(QPalette::Inactive, QPalette::HighlightedText, colors.color(QPalette::Active, QPalette::Text));
    setPalette(colors);
    QPlainTextEdit::focusOutEvent(event);
  }

  /// While text is selected, Qt moves the mouse for the user now and then. Once the button is up, that would be a drag.
  void timerEvent(QTimerEvent* event) override {
    if (QApplication::mouseButtons() & Qt::LeftButton) QPlainTextEdit::timerEvent(event);
  }

  void insertFromMimeData(const QMimeData* data) override {
    const QTextCursor cursor = textCursor();
    // What remains once the paste has replaced the selection: 8 units with 3 selected leave 5, so
    // a limit of 10 lets in 5 more. The 1 is the end of the last paragraph, which Qt counts as a
    // character.
    const int32_t kept = document()->characterCount() - 1 - (cursor.selectionEnd() - cursor.selectionStart());
    const QString text = pastesOneLine ? toQt(asOneLine(fromQtText(data->text()))) : data->text();
    // For a negative count, left would return the whole text, hence the floor of 0.
    insertPlainText(text.left(std::max(maxLength - kept, 0)));
  }
};

class PageWidget final : public BasicTextWidget<LimitedTextEdit> {
 public:
  explicit PageWidget(const TextWidgetOptions& options) {
    constexpr int32_t kTextMargin = 2;
    if (!options.border) editor()->setFrameShape(QFrame::NoFrame);
    editor()->document()->setDocumentMargin(kTextMargin + options.margin);
    wrapLines(!options.horizontalScrollBar);
    editor()->setHorizontalScrollBarPolicy(options.horizontalScrollBar ? Qt::ScrollBarAsNeeded
                                                                       : Qt::ScrollBarAlwaysOff);
    showVerticalScrollBar(options.verticalScrollBar);
    reportEditsOn(&QPlainTextEdit::textChanged);
  }

  // The raw text keeps no-break spaces as they are.
  std::u16string text() const override {
    return editor() ? fromQtText(editor()->document()->toRawText()) : std::u16string();
  }
  // An empty document counts one character for the end of its paragraph, which is no part of the
  // text.
  int32_t length() const override { return editor() ? editor()->document()->characterCount() - 1 : 0; }
  bool canUndo() const override { return editor() && editor()->document()->isUndoAvailable(); }
  bool canRedo() const override { return editor() && editor()->document()->isRedoAvailable(); }

  void setText(std::u16string_view text) override {
    change([&](QPlainTextEdit& page) { page.setPlainText(toQtText(text)); });
  }

  void setMaxLength(int32_t limit) override {
    change([&](LimitedTextEdit& page) { page.maxLength = limit; });
  }

  TextRange selection() const override {
    if (!editor()) return {};
    return {editor()->textCursor().selectionStart(), editor()->textCursor().selectionEnd()};
  }

  void select(TextRange range) override {
    change([&](QPlainTextEdit& page) {
      QTextCursor cursor(page.document());
      cursor.setPosition(clamped(range.start));
      // The first call moves the anchor as well and this one the caret alone, so a range of 5 to 2
      // leaves the caret at 2.
      cursor.setPosition(clamped(range.end), QTextCursor::KeepAnchor);
      page.setTextCursor(cursor);
    });
  }

  void replaceSelection(std::u16string_view text) override {
    change([&](QPlainTextEdit& page) {
      page.insertPlainText(toQtText(text));
      page.ensureCursorVisible();
    });
  }

  void deleteBackwards() override {
    // textCursor gives a copy, but the deletion happens in the document they share, and Qt moves
    // the editor's own caret along.
    change([](QPlainTextEdit& page) { page.textCursor().deletePreviousChar(); });
  }

  // Lists each paragraph's position, followed by those of its wrapped lines: abcdef broken after 3
  // and then gh give 0, 3 and 7, as the paragraph's end takes one position. textStart counts from
  // the start of the block, so the block's position is added. A document has at least one block,
  // so an empty text gives a single 0.
  std::vector<int32_t> lineStarts() const override {
    if (!editor()) return {0};
    std::vector<int32_t> starts;
    const QTextDocument& document = *editor()->document();
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
      document.documentLayout()->blockBoundingRect(block);  // Lays out a block that has not been shown yet.
      starts.push_back(block.position());
      for (int line = 1; line < block.layout()->lineCount(); ++line) {
        starts.push_back(block.position() + block.layout()->lineAt(line).textStart());
      }
    }
    return starts;
  }

  void setPrompt(std::u16string_view prompt) override {
    if (!editor()) return;
    editor()->setPlaceholderText(toQtText(prompt));
    // Qt doesn't when the new prompt is empty.
    editor()->viewport()->update();
    // Screen readers are told the prompt of a single line by Qt itself.
    editor()->setAccessibleDescription(toQtText(prompt));
  }
  void wrapLines(bool wrap) override {
    if (editor()) editor()->setLineWrapMode(wrap ? QPlainTextEdit::WidgetWidth : QPlainTextEdit::NoWrap);
  }
  void pasteAsOneLine() override {
    if (editor()) editor()->pastesOneLine = true;
  }
  void showVerticalScrollBar(bool show) override {
    if (editor()) editor()->setVerticalScrollBarPolicy(show ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff);
  }
};

}  // namespace

std::unique_ptr<TextWidget> TextWidget::make(const TextWidgetOptions& options) {
  // Qt widgets can be made only once there is a QApplication.
  ensureApplication();
  if (options.multiLine) return std::make_unique<PageWidget>(options);
  return std::make_unique<LineWidget>(options);
}

int32_t TextWidget::lineHeight() const { return native() ? native()->fontMetrics().lineSpacing() : 1; }

std::optional<EditAction> editActionOf(const Message& message) {
  constexpr std::pair<QKeySequence::StandardKey, EditAction> kKeys[] = {
      {QKeySequence::Undo, EditAction::kUndo},
      {QKeySequence::Redo, EditAction::kRedo},
      {QKeySequence::Cut, EditAction::kCut},
      {QKeySequence::Copy, EditAction::kCopy},
      {QKeySequence::Paste, EditAction::kPaste},
      {QKeySequence::Delete, EditAction::kDelete},
      {QKeySequence::SelectAll, EditAction::kSelectAll}};
  // The cast below holds only for key events, hence the check of the type.
  if (!message.nativeEvent || message.nativeEvent->type() != QEvent::KeyPress) return std::nullopt;
  for (const auto& [keys, action] : kKeys) {
    if (static_cast<QKeyEvent*>(message.nativeEvent)->matches(keys)) return action;
  }
  return std::nullopt;
}

bool isTextCommand(const Message& keyPress) {
  constexpr QKeySequence::StandardKey kKeys[] = {QKeySequence::MoveToNextWord,        QKeySequence::MoveToPreviousWord,
                                                 QKeySequence::SelectNextWord,        QKeySequence::SelectPreviousWord,
                                                 QKeySequence::MoveToStartOfDocument, QKeySequence::MoveToEndOfDocument,
                                                 QKeySequence::SelectStartOfDocument, QKeySequence::SelectEndOfDocument,
                                                 QKeySequence::DeleteStartOfWord,     QKeySequence::DeleteEndOfWord};
  if (!keyPress.nativeEvent || keyPress.nativeEvent->type() != QEvent::KeyPress) return false;
  const auto& key = static_cast<const QKeyEvent&>(*keyPress.nativeEvent);
  return key.key() == Qt::Key_Control || editActionOf(keyPress) ||
         std::ranges::any_of(kKeys, [&](QKeySequence::StandardKey each) { return key.matches(each); });
}

std::u16string clipboardText() {
  ensureApplication();
  return fromQtText(QApplication::clipboard()->text());
}

void setClipboardText(std::u16string_view text) {
  ensureApplication();
  QApplication::clipboard()->setText(toQtText(text));
}

// Remembers a break and writes its blank only when another character follows: CR, a, CR, CR, b, CR
// becomes a, blank, b. Just CR counts as a break; other characters, LF included, are copied.
std::u16string asOneLine(std::u16string_view text) {
  std::u16string line;
  bool atBreak = false;
  for (const char16_t character : text) {
    if (character == u'\r') {
      atBreak = !line.empty();
    } else {
      if (std::exchange(atBreak, false)) line += u' ';
      line += character;
    }
  }
  return line;
}

// Listens to textEdited, which setText does not emit, so the handler does not call itself. The
// connection ends with the field, so the captured reference stays valid.
void keepToOneLine(QLineEdit& field) {
  QObject::connect(&field, &QLineEdit::textEdited, [&field](const QString& text) {
    const QString line = toQt(asOneLine(fromQtText(text)));
    // setText would clear the undo history, so a text without breaks is left alone.
    if (line == text) return;
    // The caret is kept by its distance from the end, since breaks before it may shrink. For a,
    // CR, CR, b, caret, c, d the size is 6 and the caret 4, so 2 lie behind; the new line has 5
    // units, which puts the caret at 3, again after b.
    const auto behindCaret = text.size() - field.cursorPosition();
    field.setText(line);
    // Breaks behind the caret can make the difference negative: two CRs behind a caret at 0 leave
    // an empty line and -2.
    field.setCursorPosition(static_cast<int>(std::max<qsizetype>(line.size() - behindCaret, 0)));
  });
}

}  // namespace gui
