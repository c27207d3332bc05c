// A text field's life, text, selection and look.
#include "framework/text/text_field.h"

#include "base/text/utf8.h"
#include "framework/core/utilities.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/transfer/handle_block.h"
#include "framework/undo/undo_manager.h"

namespace {

// The zero is added before the test for emptiness, so an empty text gives a block of one byte with
// it and null without it.
std::unique_ptr<ZT_HandleBlock> blockOf(std::string bytes, bool withZero) {
  if (withZero) bytes.push_back('\0');
  if (bytes.empty()) return nullptr;
  return std::make_unique<ZT_HandleBlock>(std::span(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()));
}

// Start and count are in units of the text, but the result is UTF-8 and can be longer: one é
// becomes two bytes. A negative start or a count of 0 or less gives an empty string.
std::string rangeOf(const CXString& text, int32_t start, int32_t count) {
  return start < 0 || count <= 0 ? "" : text.substring(start, count).toUtf8();
}

}  // namespace

// The two unnamed flags have no effect; the others are packed into the options of the constructor
// below.
ZT_TextField_SingleLine::ZT_TextField_SingleLine(ZT_View* superview, ZT_M_Commander* superCommander,
                                                 const ZT_S_PaneInfo& info, bool hasBorder, int16_t borderMargin, bool,
                                                 bool broadcastSelection, bool wantsFocusOnTargetSwitch, bool password,
                                                 bool)
    : ZT_TextField_SingleLine(superview, superCommander, info,
                              {.password = password, .border = hasBorder, .margin = borderMargin}, broadcastSelection,
                              wantsFocusOnTargetSwitch) {}

ZT_TextField_SingleLine::ZT_TextField_SingleLine(ZT_View* superview, ZT_M_Commander* superCommander,
                                                 const ZT_S_PaneInfo& info, const gui::TextWidgetOptions& options,
                                                 bool broadcastSelection, bool wantsFocus)
    : ZT_View(superview, info, false),
      ZT_M_Commander(superCommander),
      filter_(new ZT_KeyInputFilter_AlphaNumeric),
      borderMargin_(static_cast<int16_t>(options.margin)),
      broadcastSelection_(broadcastSelection),
      wantsFocus_(wantsFocus) {
  isAContainer_ = false;
  // The widget has to be in place before SetMaxTextLength, which passes the limit on to it.
  AdoptWindow(gui::TextWidget::make(options));
  SetMaxTextLength(kDefaultMaxTextLength);
  SetUndoManager(new ZT_UndoManager);
}

ZT_TextField_SingleLine::~ZT_TextField_SingleLine() {
  ForgetUndoHistory();
  StopIdling();
  MoveFocus(false);
  // The validator may serve another field by now, so the link is cut only if it still leads here;
  // left alone, it would point to a destroyed field.
  if (validator_ && validator_->GetTextField() == this) validator_->SetTextField(nullptr);
}

// A listener may destroy this field during the broadcast. The weak reference is taken beforehand
// and only that local is used afterwards; on false the caller must not touch the field again.
bool ZT_TextField_SingleLine::Broadcast(ZT_MESSAGE_TYPE type, int32_t message) {
  const auto window = Editor().weak();
  BroadcastMessage({this, type, message});
  return !window.expired();
}

// ---- Reading

std::unique_ptr<ZT_HandleBlock> ZT_TextField_SingleLine::GetText() const { return blockOf(GetTextAsString(), true); }

std::unique_ptr<ZT_HandleBlock> ZT_TextField_SingleLine::GetTextRange(int32_t start, int32_t count,
                                                                      bool withZero) const {
  return blockOf(rangeOf(Editor().text(), start, count), withZero);
}

void ZT_TextField_SingleLine::GetTextRange(ZT_HandleBlock* into, int32_t start, int32_t count) const {
  const std::string bytes = rangeOf(Editor().text(), start, count);
  if (into) into->CopyTo(bytes.data(), static_cast<int32_t>(bytes.size()));
}

// Copies at most `count` bytes of UTF-8 and adds no closing zero. The cut is made by bytes, so it
// can fall inside a character.
void ZT_TextField_SingleLine::CopyText(void* destination, int32_t count) const {
  if (destination && count > 0) GetTextAsString().copy(static_cast<char*>(destination), count);
}

int32_t ZT_TextField_SingleLine::GetLineIndex(int32_t line) const {
  const std::vector<int32_t> starts = Editor().lineStarts();
  return line >= 0 && line < std::ssize(starts) ? starts[line] : -1;
}

int32_t ZT_TextField_SingleLine::LineFromChar(int32_t position) const {
  const std::vector<int32_t> starts = Editor().lineStarts();
  const auto next = std::ranges::upper_bound(starts, position < 0 ? GetSelection().start : position);
  return static_cast<int32_t>(next - starts.begin()) - 1;
}

// ---- Changing

void ZT_TextField_SingleLine::ReplaceText(const CXString& text) {
  // The recorded steps belong to the text that is about to go.
  ForgetUndoHistory();
  Editor().setText(text);
}

void ZT_TextField_SingleLine::NoteEdit() {
  dirty_ = true;
  AdjustImageSize();
}

void ZT_TextField_SingleLine::SetText_Unicode(const CXString& text, bool) {
  // A text that is too long is refused whole and the old one stays, whereas InsertText_Unicode
  // shortens what it is given.
  if (int64_t{text.length()} > maxLength_) return OnTextToLarge(static_cast<int32_t>(text.length()));
  ReplaceText(text);
  NoteEdit();
}

void ZT_TextField_SingleLine::SetText(ZT_HandleBlock& text, bool) {
  const std::span<const uint8_t> bytes = text.GetBytes();
  // Takes the bytes up to the first zero, or all of them if there is none.
  SetText_Unicode(std::string(bytes.begin(), std::ranges::find(bytes, 0)));
}

// Does not call NoteEdit, so dirty_ stays as it was.
void ZT_TextField_SingleLine::SetText(const std::string& text, bool) { ReplaceText(text); }

void ZT_TextField_SingleLine::SetMaxTextLength(int32_t length) {
  // Zero or a negative length means no limit.
  maxLength_ = length > 0 ? length : INT32_MAX;
  Editor().setMaxLength(maxLength_);
}

void ZT_TextField_SingleLine::OnTextToLarge(int32_t) { ZT_Beep(); }

bool ZT_TextField_SingleLine::HasRoomForCharacter() {
  // The selection is about to be replaced, so it does not count: with a limit of 10, a full text
  // with 3 characters selected has room.
  if (GetTextLength() - GetSelection().length() < maxLength_) return true;
  OnTextToLarge(GetTextLength());
  return false;
}

void ZT_TextField_SingleLine::AddCharacter(uint16_t code, int32_t) {
  if (code == gui::kKeyReturn || IsReadOnly()) return ZT_Beep();
  // Handled before the test for room, so that a full field can still be shortened.
  if (code == gui::kKeyBackspace) {
    Editor().deleteBackwards();
    NoteEdit();
  } else if (HasRoomForCharacter()) {
    InsertText_Unicode(CXString(static_cast<char16_t>(code)));
  }
}

void ZT_TextField_SingleLine::InsertText_Unicode(const CXString& text) {
  // What remains of the limit once the selection is gone: a limit of 10 with 8 characters, 2 of
  // them selected, leaves 4. The result is negative if the text is already over the limit, hence
  // the floor of 0.
  const int32_t room = std::max(maxLength_ - (GetTextLength() - GetSelection().length()), 0);
  CXString fitting = text.substring(0, room);
  // If the cut falls after the first half of a surrogate pair, that half is dropped too, since
  // alone it is no valid character. With room for 4 units, only 3 are then inserted.
  const bool splitsPair = room > 0 && fitting.length() < text.length() && text::isHighSurrogate(fitting[room - 1]);
  if (splitsPair) fitting = fitting.substring(0, room - 1);
  Editor().replaceSelection(fitting);
  NoteEdit();
}

void ZT_TextField_SingleLine::DeleteTextRange(int32_t from, int32_t to, std::string*) {
  if (from >= to) return;
  // Deleting is replacing the selected range with nothing, so the caret and the dirty mark are
  // handled as for any insertion.
  SetSelection(from, to);
  InsertText_Unicode({});
}

// ---- The selection

void ZT_TextField_SingleLine::GetSelection(int16_t* start, int16_t* end) const {
  // Capped because a plain cast would turn a position such as 40,000 into a negative number.
  if (start) *start = static_cast<int16_t>(std::min<int32_t>(GetSelection().start, INT16_MAX));
  if (end) *end = static_cast<int16_t>(std::min<int32_t>(GetSelection().end, INT16_MAX));
}

void ZT_TextField_SingleLine::SetSelection(int32_t start, int32_t end) {
  // A negative end means the end of the text.
  Editor().select({start, end < 0 ? GetTextLength() : end});
  // Comes last, because a listener may destroy the field.
  if (broadcastSelection_) Broadcast(kMessageType_Selection, 0);
}

// ---- Style

void ZT_TextField_SingleLine::ApplyFont(bool redraw) {
  // Reads the font from the canvas, so the callers hold a ZT_CanvasPrep and change the canvas font
  // first.
  Editor().setFont(GetCanvas()->GetFont()->GetWinFontObject());
  RefreshIf(redraw);
}

void ZT_TextField_SingleLine::SetTextFont(const CXString& name, bool redraw) {
  const ZT_CanvasPrep drawing(this);
  fontName_ = name;
  GetCanvas()->GetFont()->SetName(name);
  ApplyFont(redraw);
}

void ZT_TextField_SingleLine::SetTextSize(int16_t points, bool redraw) {
  const ZT_CanvasPrep drawing(this);
  fontSize_ = points;
  GetCanvas()->GetFont()->SetSize(points);
  ApplyFont(redraw);
}

void ZT_TextField_SingleLine::SetTextFace(int16_t face, bool redraw) {
  const ZT_CanvasPrep drawing(this);
  face_ = face;
  GetCanvas()->GetFont()->SetFace(face);
  ApplyFont(redraw);
}

void ZT_TextField_SingleLine::SetTextColor(const ZT_RGBColor& color, bool redraw) {
  textColor_ = color;
  Editor().setTextColor(color);
  RefreshIf(redraw);
}

void ZT_TextField_SingleLine::AttachTextTrait(ZT_TextTrait* trait) {
  ZT_View::AttachTextTrait(trait);
  if (!trait) return;
  // The name is taken over only if the trait has no font number; otherwise fontName_ keeps its
  // value.
  if (trait->GetFontNumber() == ZT_TextTrait::kNone) fontName_ = trait->GetFontName();
  fontSize_ = trait->GetFontSize();
  face_ = trait->GetFontStyle();
  textColor_ = trait->GetColor();
  SetTextAlignment(trait->GetJustification(), true);
  AdjustImageSize();
}

// ---- Geometry and printing

void ZT_TextField_SingleLine::SetVisibleBounds() {
  Editor().move(location_);
  Editor().resize(size_);
}

ZT_Size ZT_TextField_SingleLine::GetBestSize() {
  constexpr int32_t kEmptyHeight = 22;
  constexpr int32_t kBorders = 2;
  const ZT_CanvasPrep drawing(this);
  const CXString text = Editor().text();
  return {GetCanvas()->GetCurrentFont().width(text), text.isEmpty() ? kEmptyHeight : GetLineHeight() + kBorders};
}

void ZT_TextField_SingleLine::CountTiles(ZT_Printer*, const ZT_Rect& area, uint16_t* across, uint16_t* down) {
  SetPrintSize({area.Width(), area.Height()});  // Pages are filled as they are counted, however small the field is.
  // At least one line, so that the division below is valid even for a very low area. That division
  // rounds up: an area 100 high with lines of 16 holds 6, and 13 lines then need 3 pages.
  const int32_t linesPerPage = std::max(area.Height() / GetLineHeight(), 1);
  *across = 1;
  *down = static_cast<uint16_t>((GetLineCount() + linesPerPage - 1) / linesPerPage);
}

void ZT_TextField_SingleLine::OnPrintSelf(ZT_Region&, uint16_t page) {
  const CXString text = Editor().text();
  std::vector<int32_t> starts = Editor().lineStarts();
  // The end of the text serves as the start of one more line, so that the last real line has an
  // end too.
  starts.push_back(GetTextLength());
  // Has to give the same number as in CountTiles, which sets the print size for this; otherwise
  // pages would repeat or skip lines.
  const int32_t linesPerPage = std::max(Height() / GetLineHeight(), 1);
  const int32_t firstLine = std::max(page - 1, 0) * linesPerPage;
  for (int32_t row = 0, line = firstLine; row < linesPerPage && line + 1 < std::ssize(starts); ++row, ++line) {
    CXString shown = text.substring(starts[line], starts[line + 1] - starts[line]);
    // A line still carries its closing \r, which is drawn as a space.
    shown.replaceAllSubstrings(u"\r", u" ");
    GetCanvas()->GetPlatformPort()->drawText({0, row * GetLineHeight()}, shown);
  }
}
