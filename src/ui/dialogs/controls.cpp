/*
 * Sets up and paints the dialog's own variants of the framework controls. Both drawing methods
 * follow one path: get the port, or give up without one, guard its state, set the text colours
 * with prepareText, then paint. The drawing helpers change the port and restore nothing, so they
 * rely on that guard. Static texts use one Format for measuring and for drawing, and pop-up menus
 * take their numbers from one shared source.
 */
#include "ui/dialogs/controls.h"

#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "framework/menus/menu.h"
#include "framework/text/multi_line_field.h"
#include "framework/text/password_field.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/port.h"
#include "platform/gui/system_colors.h"
#include "ui/dialogs/dialog_item.h"
#include "ui/dialogs/dialog_metrics.h"

namespace {

/// Between the frame of a static text and the text.
constexpr int32_t kTextInset = 2;

// The right and bottom edges lie just outside the rectangle, hence the - 1: for {0, 0, 10, 5} the
// lines run along x = 9 and y = 4.
void drawOutline(gui::Port& port, const gui::Rect& rect, gui::Color topLeft, gui::Color bottomRight) {
  port.state().pen = {topLeft};
  port.moveTo({rect.left, rect.bottom - 1});
  port.lineTo({rect.left, rect.top});
  port.lineTo({rect.right - 1, rect.top});
  port.state().pen = {bottomRight};
  port.lineTo({rect.right - 1, rect.bottom - 1});
  port.lineTo({rect.left, rect.bottom - 1});
}

void prepareText(gui::Port& port, const ZT_Pane& pane) {
  const ZT_TextTrait* trait = pane.GetTextTrait();
  const gui::Color usual = theme::inkFor(trait ? trait->GetColor() : ZT_RGB_BLACK_COLOR);
  port.state().textColor = pane.IsEnabled() ? usual : gui::systemColor(gui::SystemColor::kGrayText);
  port.state().textBackground = gui::TextBackground::kTransparent;
  // Without a trait the text starts from black and the default font; with one, the font already
  // set in the port is kept.
  if (!trait) port.state().font = gui::Font();
}

}  // namespace

// ---- Edit fields

ZT_CharStatus CNumberChecker::IsKeyValid(uint16_t key) const {
  if (key == gui::kKeyBackspace) return kCharStatus_Delete;
  if (key >= '0' && key <= '9') return kCharStatus_Accept;
  // A decimal field takes one separator, point or comma: after "3.5" both are refused. A field for
  // whole numbers refuses them outright.
  if (!decimal_ || (key != '.' && key != ',')) return kCharStatus_Refuse;
  const CXString text = field_->GetTextAsString_Unicode();
  return text.contains(u".") || text.contains(u",") ? kCharStatus_Refuse : kCharStatus_Accept;
}

CUI_EditText::CUI_EditText(ZT_View* parent, ZT_M_Commander* commander, const ZT_S_PaneInfo& info, bool multiLine,
                           bool password, int32_t keyFilter, bool hScroll) {
  // Multi-line is asked first, so `password` counts only for a single line.
  if (multiLine) {
    field_ = new ZT_TextField_MultiLine(parent, commander, info, hScroll);
  } else if (password) {
    field_ = new ZT_TextField_Password(parent, commander, info, true, 1, true, true);
  } else {
    field_ = new ZT_TextField_SingleLine(parent, commander, info, true, 1, true, true);
  }
  // Any other filter value attaches no checker.
  if (keyFilter == kKeyFilter_Number || keyFilter == kKeyFilter_Float) {
    field_->AttachFilter(new CNumberChecker(field_, keyFilter == kKeyFilter_Float));
  }
}

void CUI_EditText::SetText(const CXString& text) {
  field_->SetText_Unicode(text);
  if (auto* multiLine = dynamic_cast<ZT_TextField_MultiLine*>(field_)) multiLine->AdaptEditFieldScrollbar();
}

// ---- Static texts

CUI_StaticText::CUI_StaticText(ZT_View* parent, const ZT_S_PaneInfo& info, const CXString& text, bool frame,
                               int32_t lines)
    : ZT_StaticText(parent, info, text), frame_(frame), lines_(lines) {}

void CUI_StaticText::SetBackgroundColor(const ZT_RGBColor& color) {
  background_ = color;
  DoRefresh();
}

void CUI_StaticText::SetLiteralText() {
  // From here on an ampersand is plain text: Format turns mnemonics off, and Speak passes on the
  // text as it stands, so it is called again at once.
  literal_ = true;
  Speak();
}

void CUI_StaticText::Speak() {
  if (!literal_) return ZT_StaticText::Speak();
  if (GetPlatformWindow()) gui::setAccessibleName(*GetPlatformWindow(), GetText());
}

gui::TextFormat CUI_StaticText::Format() const {
  const ZT_TextTrait* trait = GetTextTrait();
  // Truncation wins over wrapping: with truncate_ set, even a text meant for 3 lines becomes a
  // single one with an ellipsis.
  return {.alignment = ZT_AlignmentOf(trait ? trait->GetJustification() : int16_t{kJustify_Left}),
          .wordBreak = !truncate_ && lines_ > 1,
          .singleLine = truncate_,
          .mnemonics = !literal_,
          .endEllipsis = truncate_};
}

gui::Size CUI_StaticText::GetNeededSize() const {
  const int32_t inset = frame_ ? kTextInset : 0;
  // The inset is taken off once, since drawing leaves it only at the left and the top. Framed and
  // 100 wide, the text is measured for 98, and if it comes to 60 by 13, the control needs 62 by
  // 15.
  const gui::Size text = gui::Font().measure(GetText(), Width() - inset, Format());
  return {text.width + inset, text.height + inset};
}

void CUI_StaticText::OnDrawSelf(ZT_Region&) {
  gui::Port* port = ZT_Canvas::PortOf(GetCanvas());
  if (!port) return;
  const gui::PortStateGuard guard(*port);
  const gui::Rect bounds = GetVisibleBounds();
  const int32_t inset = frame_ ? kTextInset : 0;
  if (background_) port->fill(bounds, {*background_});
  prepareText(*port, *this);
  port->drawText({inset, inset, bounds.right, bounds.bottom}, GetText(), Format());
  if (frame_) drawOutline(*port, bounds, ZT_RGB_GRAY_8_COLOR, ZT_RGB_WHITE_COLOR);
}

// ---- Group boxes

void CUI_PrimaryGroupBox::SetDrawingMetrics(int32_t frameOffset, int32_t titleTop) {
  frameOffset_ = frameOffset;
  titleTop_ = titleTop;
}

void CUI_PrimaryGroupBox::SetValue(int16_t value) {
  ZT_PrimaryGroupBox::SetValue(value);
  if (checkBox_) checkBox_->SetControlVal(value);
}

void CUI_PrimaryGroupBox::OnDrawSelf(ZT_Region&) {
  gui::Port* port = ZT_Canvas::PortOf(GetCanvas());
  if (!port) return;
  const gui::PortStateGuard guard(*port);
  prepareText(*port, *this);
  const CXString title = GetText_Unicode();
  const gui::TextFormat format{.singleLine = true, .mnemonics = true};
  const gui::Size titleSize =
      checkBox_ ? gui::Size(checkBox_->GetSize()) : port->state().font.measure(title, Width(), format);
  const gui::Rect titleBox = gui::Rect::at({dm.gapStandard, titleTop_}, titleSize);
  gui::Rect frame = GetVisibleBounds();
  if (!title.isEmpty()) {
    frame.top = frameOffset_;
    port->drawText(titleBox, title, format);
  }

  // In pieces, since the line is broken where the title stands.
  const gui::Brush line{gui::systemColor(gui::SystemColor::kButtonShadow)};
  // With a gapStandard of 10, a padding of 4, a title 40 wide and a frame 200 wide, the top line
  // runs from 0 to 6 and from 54 to 200. Without a title both pieces meet at 10, which leaves the
  // line whole.
  const int32_t gap = title.isEmpty() ? 0 : dm.padding;
  const int32_t resumeAt = title.isEmpty() ? titleBox.left : titleBox.right + gap;
  for (const gui::Rect& piece :
       {gui::Rect{0, frame.top, titleBox.left - gap, frame.top + 1},
        gui::Rect{resumeAt, frame.top, frame.right, frame.top + 1}, gui::Rect{0, frame.top, 1, frame.bottom},
        gui::Rect{frame.right - 1, frame.top, frame.right, frame.bottom},
        gui::Rect{0, frame.bottom - 1, frame.right, frame.bottom}}) {
    port->fill(piece, line);
  }
}

// ---- Pop-up menus

void CUI_PopupMenu::Init() {
  constexpr int32_t kFirstPopupNumber = 10000;
  // Made on first use and then shared; later calls change nothing, so CreateMenuForPopup can call
  // this each time.
  if (!gUniquePopupNumbers) gUniquePopupNumbers = std::make_unique<CUniqueNumbers>(kFirstPopupNumber);
}

ZT_Menu* CUI_PopupMenu::CreateMenuForPopup() {
  Init();
  auto* menu = new ZT_Menu;
  // The number is narrowed to int16_t, so it must not go beyond 32767.
  menu->CreateNewPlatformMenu(static_cast<int16_t>(gUniquePopupNumbers->GetFreeNumber()), {});
  return menu;
}
