/*
 * Moves settings between dialog controls and the caller's variables, which the dialogs hold by
 * reference. InitDialog fills the controls, and ExitDialog writes them back only when the user
 * accepted. The setup dialog also adjusts, while it is open, which controls are usable.
 * COPIParametersDlg differs: it stores its tick while messages arrive and tells the choice by the
 * number it ends with.
 */
#include "plugins/processors/opi/opi_dialogs.h"

#include "ui/dialogs/modal_dialog.h"

namespace {

// COPISetupDlg and COPIParameters3Dlg share kUseHiRes and kUseLowRes, so a new number for either
// must suit both layouts.
enum SetupItem : int32_t {
  kDontAsk = 3,
  kUseHiRes = 5,
  kUseLowRes = 6,
  kHandlePairs = 8,
  kLayoutExtension = 9,
  kCatalogHiRes = 10,
  kCatalogLowRes = 11,
  kImportComposite = 12,
  kAssignCategory = 13,
  kCategoryName = 14,
};

enum ChoiceItem : int32_t { kDescription = 4, kDontAskAgain = 5 };

}  // namespace

bool COPISetupDlg::InitDialog() {
  SetCheckValue(kDontAsk, parameters_.dontAsk);
  SetRadioValue(parameters_.useHiRes ? kUseHiRes : kUseLowRes, 1);
  SetCheckValue(kHandlePairs, parameters_.handlePairs);
  SetItemText(kLayoutExtension, parameters_.layoutExtension);
  SetRadioValue(parameters_.catalogLowRes ? kCatalogLowRes : kCatalogHiRes, 1);
  SetCheckValue(kImportComposite, parameters_.importComposite);
  SetCheckValue(kAssignCategory, parameters_.assignCategory);
  SetItemText(kCategoryName, parameters_.categoryName);
  // Must come after the ticks are set, because it reads them from the controls and not from
  // `parameters_`.
  enableItems();
  return true;
}

void COPISetupDlg::enableItems() {
  const bool handlesPairs = GetCheckValue(kHandlePairs) == kCheckOn;
  const bool imports = GetCheckValue(kImportComposite) == kCheckOn;
  for (const int32_t item : {kLayoutExtension, kCatalogHiRes, kCatalogLowRes}) EnableItem(item, handlesPairs);
  EnableItem(kAssignCategory, imports);
  // Needs both ticks: with kImportComposite off, the name stays disabled even if kAssignCategory
  // is still ticked.
  EnableItem(kCategoryName, imports && GetCheckValue(kAssignCategory) == kCheckOn);
}

void COPISetupDlg::offerField(int32_t item) {
  const auto* field = GetItemPane<ZT_TextField_SingleLine>(item);
  // The same message arrives when a box is unticked. The field is disabled by then and must not
  // get the focus.
  if (field && field->IsEnabled()) selectAndFocus(item);
}

void COPISetupDlg::ListenForMessage(ZT_Message& message) {
  switch (message.GetMessage()) {
    case kHandlePairs:
      enableItems();
      return offerField(kLayoutExtension);
    case kImportComposite:
    case kAssignCategory:
      enableItems();
      return offerField(kCategoryName);
  }
  CUI_Dialog::ListenForMessage(message);
}

void COPISetupDlg::ExitDialog(bool ok) {
  if (!ok) return;
  parameters_.dontAsk = GetCheckValue(kDontAsk) == kCheckOn;
  // The stored value is an int32_t, and any value but 0 means the fine file. It is written only
  // when the choice really changes, so a stored 2 stays 2 and does not become 1.
  if (const bool useHiRes = GetRadioValue(kUseHiRes) != 0; useHiRes != (parameters_.useHiRes != 0)) {
    parameters_.useHiRes = useHiRes;
  }
  parameters_.handlePairs = GetCheckValue(kHandlePairs) == kCheckOn;
  parameters_.layoutExtension = GetItemText(kLayoutExtension);
  parameters_.catalogLowRes = GetRadioValue(kCatalogLowRes) != 0;
  parameters_.importComposite = GetCheckValue(kImportComposite) == kCheckOn;
  parameters_.assignCategory = GetCheckValue(kAssignCategory) == kCheckOn;
  parameters_.categoryName = GetItemText(kCategoryName);
}

bool COPIParametersDlg::InitDialog() {
  SetMessageText(kDescription, description_);
  SetCheckValue(kDontAskAgain, kCheckOff);
  SetAlwaysOnTop();
  return true;
}

void COPIParametersDlg::ListenForMessage(ZT_Message& message) {
  // Read before anything below can end the dialog, so the caller has the current tick whichever
  // button closes it.
  dontAskAgain_ = GetCheckValue(kDontAskAgain) == kCheckOn;
  if (clickedItem(message) == kLowResolution) return EndDialog(kLowResolution);
  CUI_Dialog::ListenForMessage(message);
}

bool COPIParameters3Dlg::InitDialog() {
  SetRadioValue(useHiRes_ ? kUseHiRes : kUseLowRes, 1);
  SetAlwaysOnTop();
  return true;
}

void COPIParameters3Dlg::ExitDialog(bool ok) {
  if (ok) useHiRes_ = GetRadioValue(kUseHiRes) != 0;
}
