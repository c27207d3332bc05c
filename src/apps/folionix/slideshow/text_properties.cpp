/*
 * Edits the text settings of captions in a dialog. InitDialog fills the controls from settings_,
 * and ExitDialog writes them back, only on OK. Colour and style change in color_ and style_
 * meanwhile, so that cancelling leaves settings_ as it was. Pop-up entries count from 1 and the
 * arrays beside them from 0, hence the - 1 at each lookup.
 */
#include "apps/folionix/slideshow/text_properties.h"

#include "apps/folionix/slideshow/caption_band.h"
#include "framework/controls/combo_popup_menu.h"
#include "platform/gui/font_families.h"

using namespace slideshow;

namespace {

using Item = CSlideShowTextProperties::Item;

constexpr int16_t kFontSizes[] = {9, 10, 12, 14, 18, 24, 36, 72};
constexpr int16_t kPlainEntry = 1;

// kAutoScale is not among these, as its box is checked when the flag kNoAutoScale is off;
// InitDialog and ExitDialog treat it apart.
constexpr std::pair<Item, CaptionFlag> kFlagBoxes[] = {
    {Item::kSmooth, kAntiAliased}, {Item::kWithShadow, kDropShadow}, {Item::kMoveOut, kScrollOut},
    {Item::kMoveIn, kScrollIn},    {Item::kReverse, kScrollReverse},
};

// Entry 2 gives 1, entry 3 gives 2, entry 4 gives 4. The plain entry must not get here, as it
// would shift by -1.
uint8_t styleOfEntry(int16_t entry) { return static_cast<uint8_t>(1 << (entry - kPlainEntry - 1)); }

}  // namespace

CSlideShowTextProperties::CSlideShowTextProperties(ZT_M_Commander* commander, Settings& settings)
    : SettingsDialog(commander, u"Dlg SlideShow Textprops"),
      settings_(settings),
      color_(settings.textColor),
      style_(settings.fontStyle) {}

bool CSlideShowTextProperties::InitDialog() {
  SetHelpID(u"d_SlideTextProp");
  const uint32_t flags = settings_.captionFlags;
  for (const auto& [box, flag] : kFlagBoxes) SetCheckValue(box, (flags & flag) != 0);
  SetCheckValue(kAutoScale, !(flags & kNoAutoScale));
  SetRadioValue(flags & kScrollSideways ? kHorizontal : kVertical, 1);
  ShowChoice(kCentered, Justification::kRight, settings_.justification);
  ShowNumber(kLines, settings_.captionLines);
  ShowColor(kColor, color_);
  ShowFonts();

  ZT_ComboPopupMenu& styles = Popup(kStyle);
  // MarkStyles rewrites the entries with a mark in front, so the bare names have to be saved
  // before its first call.
  for (int16_t entry = 1; entry <= styles.CountItemsInMenu(); ++entry) {
    styleNames_.push_back(styles.GetMenuItemText_Unicode(entry));
  }
  styles.SetControlVal(MarkStyles(), false);

  ZT_ComboPopupMenu& sizes = Popup(kSize);
  for (const int16_t size : kFontSizes) {
    sizes.AppendMenuItem_Unicode(CXString::fromNumber(size));
    if (size == settings_.fontSize) sizes.SetControlVal(sizes.CountItemsInMenu(), false);
  }
  return true;
}

void CSlideShowTextProperties::ShowFonts() {
  // The pop-up begins with an entry for the desktop's font.
  ZT_ComboPopupMenu& fonts = Popup(kFont);
  fontNumbers_ = {kDesktopFont};
  fonts.SetControlVal(1, false);
  for (const std::u16string& family : gui::fontFamilies()) {
    const int16_t number = fontNumberOf(family);
    // When families share a number, only the first gets an entry. fontNumbers_ and the pop-up grow
    // together, so entry n is fontNumbers_[n - 1].
    if (std::ranges::count(fontNumbers_, number) > 0) continue;
    fontNumbers_.push_back(number);
    fonts.AppendMenuItem_Unicode(family);
    if (number == settings_.fontNumber) fonts.SetControlVal(fonts.CountItemsInMenu(), false);
  }
  shownFont_ = fonts.GetControlVal();
}

int16_t CSlideShowTextProperties::MarkStyles() {
  int16_t first = kPlainEntry;
  // Runs from the last entry to the first, so that the lowest one that applies is returned. A
  // style of 5 marks entries 2 and 4 and returns 2.
  for (auto entry = static_cast<int16_t>(styleNames_.size()); entry >= kPlainEntry; --entry) {
    const bool applies = entry == kPlainEntry ? style_ == 0 : (style_ & styleOfEntry(entry)) != 0;
    Popup(kStyle).SetMenuItemText_Unicode(entry, CXString(applies ? "> " : "  ") + styleNames_[entry - 1]);
    if (applies) first = entry;
  }
  return first;
}

void CSlideShowTextProperties::ToggleChosenStyle() {
  const int16_t entry = Popup(kStyle).GetControlVal();
  // Choosing a style again takes it away: with style 1, entry 3 gives 3, and then 1 again. The
  // plain entry clears them all.
  style_ = entry > kPlainEntry ? style_ ^ styleOfEntry(entry) : 0;
  MarkStyles();
  Popup(kStyle).SetControlVal(entry, false);
}

// The direction needs text that moves in or out; the alignment is shut off only when it does both.
void CSlideShowTextProperties::EnableButtons() {
  const bool movesIn = IsChecked(kMoveIn);
  const bool movesOut = IsChecked(kMoveOut);
  for (const Item item : {kReverse, kHorizontal, kVertical}) EnableItem(item, movesIn || movesOut);
  for (const Item item : {kCentered, kAtLeft, kAtRight}) EnableItem(item, !(movesIn && movesOut));
}

void CSlideShowTextProperties::ListenForMessage(ZT_Message& message) {
  if (message.GetType() == kMessageType_Control) {
    const int32_t item = message.GetMessage();
    if (item == kChooseColor) ChooseColor(kColor, color_);
    const bool fromStyles = message.GetSender() == static_cast<ZT_Control*>(&Popup(kStyle));
    if (item == kStyle || (item == kComboMessage_Changed && fromStyles)) ToggleChosenStyle();
  }
  SettingsDialog::ListenForMessage(message);
}

void CSlideShowTextProperties::ExitDialog(bool ok) {
  if (!ok) return;
  // Starts from two fixed flags and not from the old value, so a flag that has no control here is
  // dropped.
  uint32_t flags = kClipToBox | kOnBackground;
  for (const auto& [box, flag] : kFlagBoxes) {
    if (IsChecked(box)) flags |= flag;
  }
  if (!IsChecked(kAutoScale)) flags |= kNoAutoScale;
  if (GetRadioValue(kHorizontal)) flags |= kScrollSideways;
  settings_.captionFlags = flags;
  settings_.justification = ReadChoice(kCentered, Justification::kRight);
  ReadNumber(kLines, 1, kMostCaptionLines, settings_.captionLines);
  // A font that is only installed elsewhere could not be shown, and nobody has chosen another one.
  const int16_t font = Popup(kFont).GetControlVal();
  if (font > 0 && font != shownFont_) settings_.fontNumber = fontNumbers_[font - 1];
  // A value of 0 stands for no entry and keeps the old size. The lookup needs the pop-up to hold
  // just these sizes, in this order.
  if (const int16_t size = Popup(kSize).GetControlVal()) settings_.fontSize = kFontSizes[size - 1];
  settings_.fontStyle = style_;
  settings_.textColor = color_;
}
