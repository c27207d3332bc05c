/*
 * Shows the scene options as radio buttons, number fields and a check box, and reads them back
 * when the dialog is confirmed. While it is open, the items themselves hold the choices:
 * enableItems derives from the radio buttons what can be edited, and options_ stays as it was
 * until ExitDialog.
 */
#include "plugins/stores/video/store/store_setup_dialog.h"

#include <algorithm>

bool CMPEGAssetStoreSetupDlg::InitDialog() {
  SetRadioValue(options_.autoSceneDetection ? kDetect : kFixed, 1);
  // The level buttons have consecutive numbers, so level 2 is kFirstLevel + 2. ExitDialog
  // subtracts the same base.
  SetRadioValue(kFirstLevel + options_.detectionLevel, 1);
  SetRadioValue(options_.fixedSceneMode == FixedScenes::kSeconds ? kEachSeconds : kEachFrames, 1);
  SetRadioValue(options_.useFrameStep ? kSomeFrames : kEveryFrame, 1);
  SetRadioValue(options_.keepConvertedFile ? kKeepCopy : kDeleteCopy, 1);
  SetItemText(kSeconds, CXString::fromNumber(options_.secondsPerScene));
  SetItemText(kFrames, CXString::fromNumber(options_.framesPerScene));
  SetItemText(kStep, CXString::fromNumber(options_.frameStep));
  SetCheckValue(kCatalogScenes, options_.catalogScenes ? kCheckOn : kCheckOff);
  // Reads the radio buttons back, so they must be set by now; offerField in turn relies on what is
  // enabled here.
  enableItems();
  for (const int32_t field : {kSeconds, kFrames, kStep}) offerField(field);
  return true;
}

void CMPEGAssetStoreSetupDlg::enableItems() {
  const bool detects = GetRadioValue(kDetect) != 0;
  for (int32_t item = kFirstLevel; item <= kLastLevel; ++item) EnableItem(item, detects);
  for (const int32_t item : {kEachSeconds, kEachFrames}) EnableItem(item, !detects);
  EnableItem(kSeconds, !detects && GetRadioValue(kEachSeconds) != 0);
  EnableItem(kFrames, !detects && GetRadioValue(kEachFrames) != 0);
  // The frame step depends on its own pair of buttons only, not on whether cuts are detected.
  EnableItem(kStep, GetRadioValue(kSomeFrames) != 0);
}

void CMPEGAssetStoreSetupDlg::offerField(int32_t item) {
  const auto* field = GetItemPane<ZT_TextField_SingleLine>(item);
  if (field && field->IsEnabled()) selectAndFocus(item);
}

void CMPEGAssetStoreSetupDlg::ListenForMessage(ZT_Message& message) {
  switch (message.GetMessage()) {
    case kDetect:
    case kFixed:
    case kEveryFrame:
      // A button handled here does not reach the base class.
      return enableItems();
    case kEachSeconds:
      // Must come before offerField, which passes over a field that is still disabled.
      enableItems();
      return offerField(kSeconds);
    case kEachFrames:
      enableItems();
      return offerField(kFrames);
    case kSomeFrames:
      enableItems();
      return offerField(kStep);
  }
  CUI_Dialog::ListenForMessage(message);
}

int32_t CMPEGAssetStoreSetupDlg::numberIn(int32_t item, int32_t before, int32_t most) {
  const CXString text = GetItemText(item);
  const bool hasDigit = std::ranges::any_of(text.view(), [](char16_t unit) { return unit >= u'0' && unit <= u'9'; });
  // Text without a digit keeps the former number. Clamping happens before the cast, so 0 becomes
  // 1, 2.7 becomes 2 and 5000000000 becomes the largest allowed value instead of overflowing.
  double number = before;
  if (hasDigit) text.stringToFloat(&number);
  return static_cast<int32_t>(std::clamp<double>(number, 1, most));
}

void CMPEGAssetStoreSetupDlg::ExitDialog(bool ok) {
  if (!ok) return;
  options_.autoSceneDetection = GetRadioValue(kDetect) != 0;
  for (int32_t item = kFirstLevel; item <= kLastLevel; ++item) {
    // If no level is selected, the former one stays.
    if (GetRadioValue(item) != 0) options_.detectionLevel = item - kFirstLevel;
  }
  options_.fixedSceneMode = GetRadioValue(kEachSeconds) != 0 ? FixedScenes::kSeconds : FixedScenes::kFrames;
  options_.useFrameStep = GetRadioValue(kSomeFrames) != 0;
  options_.keepConvertedFile = GetRadioValue(kKeepCopy) != 0;
  // Disabled fields are read too, so a number typed before switching modes is kept.
  options_.secondsPerScene = numberIn(kSeconds, options_.secondsPerScene, INT32_MAX);
  options_.framesPerScene = numberIn(kFrames, options_.framesPerScene, INT32_MAX);
  options_.frameStep = numberIn(kStep, options_.frameStep, kLargestFrameStep);
  options_.catalogScenes = GetCheckValue(kCatalogScenes) == kCheckOn;
}
