/*
 * Lets the user edit one set of presentation parameters and writes them back only on OK. Margins
 * live in two arrays, percent_ for shares of the slide and inches_ for both inches and
 * centimetres, and unit_ says which array and which conversion the fields show at the moment.
 * takeMargins carries typed text into the arrays by comparing the fields with shown_, and
 * showMargins goes the other way and refreshes shown_. isUpdating_ mutes the listener while the
 * dialog itself writes into the fields.
 */
#include "plugins/stores/slides/processor_dialog.h"

#include <algorithm>

#include "base/text/number_text.h"
#include "base/util/scope_guard.h"
#include "base/values/value_objects.h"
#include "framework/controls/combo_popup_menu.h"
#include "framework/text/text_field.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

// Two entries start runs of items: kFirstMargin covers 50 to 53 in the order of Side, and
// kFirstPosition covers 61 to 69 in the order of kPositions. Reordering either list alone would
// attach values to the wrong controls.
enum Item : int32_t {
  kFileName = 11,
  kTakesDecks = 21,
  kFirstSlideOnly = 22,
  kUsesConverter = 31,
  kEditConverter = 32,
  kFirstMargin = 50,
  kFirstPosition = 61,
  kUnit = 71,
  kScaleDown = 81,
  kScaleUp = 82,
  kHelp = 103,
};

// On both axes 0 is the middle; 1 is left or top, 2 is right or bottom.
struct Position {
  int8_t horizontal;
  int8_t vertical;
};
/// In the order of the radio buttons.
constexpr Position kPositions[] = {{1, 1}, {1, 0}, {1, 2}, {0, 1}, {0, 0}, {0, 2}, {2, 1}, {2, 0}, {2, 2}};
// The index of {0, 0} in kPositions, also used for a pair that the table lacks.
constexpr int32_t kCentre = 4;

/// In the order of the menu.
constexpr CPowerPointProcParams::Unit kUnits[] = {CPowerPointProcParams::Unit::kSlide,
                                                  CPowerPointProcParams::Unit::kInches,
                                                  CPowerPointProcParams::Unit::kCentimetres};
constexpr double kCentimetresPerInch = 2.54;

}  // namespace

CPowerPointProcessorDlg::CPowerPointProcessorDlg(CPowerPointProcParams& parameters, IParametersDialog3* converter)
    : PlugInDialog(u"DlgSetupPPProcessor"),
      parameters_(parameters),
      converter_(converter),
      converterPack_(parameters.converterPack),
      unit_(parameters.unit) {
  const Margins margins{parameters.top, parameters.left, parameters.right, parameters.bottom};
  // Fractions become percent and centimetres become inches: 0.25 of the slide is held as 25, and
  // 5.08 cm as 2 inches. The array that is not in use starts at zero.
  const double factor = unit_ == Unit::kSlide ? 100 : unit_ == Unit::kCentimetres ? 1 / kCentimetresPerInch : 1;
  std::ranges::transform(margins, (unit_ == Unit::kSlide ? percent_ : inches_).begin(),
                         [&](double margin) { return margin * factor; });
}

bool CPowerPointProcessorDlg::InitDialog() {
  SetItemText(kFileName, parameters_.fileName);
  SetCheckValue(kTakesDecks, parameters_.takesDecks);
  SetCheckValue(kFirstSlideOnly, parameters_.firstSlideOnly);
  SetCheckValue(kUsesConverter, parameters_.usesConverterPack);
  SetCheckValue(kScaleDown, parameters_.scaleDown);
  SetCheckValue(kScaleUp, parameters_.scaleUp);
  const auto position = std::ranges::find_if(kPositions, [&](const Position& each) {
    return each.horizontal == parameters_.horizontal && each.vertical == parameters_.vertical;
  });
  // Left and bottom, {1, 2}, is found at index 2 and turns on item 63. A pair outside the table
  // turns on the centre, so OK then stores 0 for both.
  const auto place = position == std::end(kPositions) ? kCentre : static_cast<int32_t>(position - kPositions);
  SetRadioValue(kFirstPosition + place, 1);
  if (auto* menu = GetItemPane<ZT_ComboPopupMenu>(kUnit)) {
    menu->SetControlVal(static_cast<int16_t>(std::ranges::find(kUnits, unit_) - kUnits + 1), false);
  }
  for (int32_t side = 0; side < kSideCount; ++side) {
    if (auto* field = GetItemPane<ZT_TextField_SingleLine>(kFirstMargin + side)) field->AddListener(this);
  }
  showMargins(2);
  ShowHideItem(kHelp, false);
  selectAndFocus(kFileName);
  return true;
}

void CPowerPointProcessorDlg::EnableButtons() {
  EnableItem(kFirstSlideOnly, GetCheckValue(kTakesDecks) == kCheckOn);
  EnableItem(kEditConverter, GetCheckValue(kUsesConverter) == kCheckOn);
}

CPowerPointProcessorDlg::Unit CPowerPointProcessorDlg::chosenUnit() {
  const auto* menu = GetItemPane<ZT_ComboPopupMenu>(kUnit);
  // The menu counts from 1 and the table from 0. The clamp keeps the index inside the table, and
  // without a menu the first unit, kSlide, applies.
  return kUnits[std::clamp<int32_t>(menu ? menu->GetControlVal() : 1, 1, std::size(kUnits)) - 1];
}

// shown_ keeps the very text put into each field, so that takeMargins can tell an edit from mere
// rounding. 1.23456 inches appear as 1.23, or as 3.14 in centimetres, and stay 1.23456 until the
// text changes.
void CPowerPointProcessorDlg::showMargins(int decimals) {
  const ScopedValue updating(isUpdating_, true);
  const Margins& margins = unit_ == Unit::kSlide ? percent_ : inches_;
  for (int32_t side = 0; side < kSideCount; ++side) {
    const double value = margins[side] * (unit_ == Unit::kCentimetres ? kCentimetresPerInch : 1);
    shown_[side].floatToString(value, static_cast<uint32_t>(decimals));
    SetItemText(kFirstMargin + side, shown_[side]);
  }
}

/// A number that nobody has edited stays as exact as it was.
void CPowerPointProcessorDlg::takeMargins() {
  Margins& margins = unit_ == Unit::kSlide ? percent_ : inches_;
  for (int32_t side = 0; side < kSideCount; ++side) {
    const CXString typed = GetItemText(kFirstMargin + side);
    // The exchange notes the new text and yields the old one, so a second call without further
    // typing changes nothing.
    if (std::exchange(shown_[side], typed) == typed) continue;
    margins[side] = text::parseDecimal(typed.toUtf8()) / (unit_ == Unit::kCentimetres ? kCentimetresPerInch : 1);
  }
}

// Deals with the first field whose text has changed. A side above 99 falls back to 0; otherwise
// the opposite side gives way. With 70 typed at the top and 40 at the bottom, the bottom becomes
// 29.
void CPowerPointProcessorDlg::limitPercentages() {
  constexpr double kMost = 99;
  // Indexed by Side, so it must follow the order of that enum.
  constexpr Side kOpposite[] = {kBottom, kRight, kLeft, kTop};
  for (int32_t side = 0; side < kSideCount; ++side) {
    const CXString typed = GetItemText(kFirstMargin + side);
    if (typed == shown_[side]) continue;
    takeMargins();
    const ScopedValue updating(isUpdating_, true);
    const auto show = [&](int32_t changed, double value) {
      percent_[changed] = value;
      shown_[changed].floatToString(value, 1);
      SetItemText(kFirstMargin + changed, shown_[changed]);
    };
    const Side opposite = kOpposite[side];
    if (percent_[side] > kMost) {
      show(side, 0);
    } else if (percent_[side] + percent_[opposite] > kMost) {
      show(opposite, kMost - percent_[side]);
    }
    return;
  }
}

void CPowerPointProcessorDlg::editConverter() {
  const auto edited = newRecordPack().as<IPackSDK>();
  // The edited values go into a new pack, which replaces the old one only on success. The caller's
  // parameters receive it in ExitDialog.
  if (edited && SUCCEEDED(converter_->EditParameters3(converterPack_, edited, u"JPEG NoFormat NoCMYK"))) {
    converterPack_ = edited;
  }
}

void CPowerPointProcessorDlg::ListenForMessage(ZT_Message& message) {
  if (isUpdating_) return;
  if (message.GetType() == kMessageType_TextEdit) {
    // Only percentages are limited during typing. Text in the other units waits in the fields
    // until the unit changes or the dialog ends with OK.
    if (unit_ == Unit::kSlide) limitPercentages();
    return;
  }
  if (const Unit chosen = chosenUnit(); chosen != unit_) {
    // The fields still hold numbers in the old unit, so they must be taken before unit_ changes.
    // An entry of 1.00 inch then reappears as 2.54 cm.
    takeMargins();
    unit_ = chosen;
    return showMargins(2);
  }
  if (clickedItem(message) == kEditConverter) return editConverter();
  PlugInDialog::ListenForMessage(message);
}

void CPowerPointProcessorDlg::ExitDialog(bool ok) {
  if (!ok) return;
  takeMargins();
  const Margins& margins = unit_ == Unit::kSlide ? percent_ : inches_;
  // Reverses the factor of the constructor: 25 percent become 0.25, and 2 inches become 5.08 when
  // centimetres are chosen.
  const double factor = unit_ == Unit::kSlide ? 0.01 : unit_ == Unit::kCentimetres ? kCentimetresPerInch : 1;
  parameters_.top = margins[kTop] * factor;
  parameters_.left = margins[kLeft] * factor;
  parameters_.right = margins[kRight] * factor;
  parameters_.bottom = margins[kBottom] * factor;
  parameters_.unit = unit_;
  parameters_.fileName = GetItemText(kFileName);
  parameters_.takesDecks = GetCheckValue(kTakesDecks) == kCheckOn;
  parameters_.firstSlideOnly = GetCheckValue(kFirstSlideOnly) == kCheckOn;
  parameters_.usesConverterPack = GetCheckValue(kUsesConverter) == kCheckOn;
  parameters_.scaleDown = GetCheckValue(kScaleDown) == kCheckOn;
  parameters_.scaleUp = GetCheckValue(kScaleUp) == kCheckOn;
  parameters_.converterPack = converterPack_;
  for (int32_t place = 0; place < std::ssize(kPositions); ++place) {
    // The alignment keeps its old values if no button is on.
    if (GetRadioValue(kFirstPosition + place) == 0) continue;
    parameters_.horizontal = kPositions[place].horizontal;
    parameters_.vertical = kPositions[place].vertical;
  }
}
