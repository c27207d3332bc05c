/*
 * Lets the user edit the parameters of a conversion and hands them back on OK. The size form holds
 * sides, resolution and crops and works out how they depend on each other. A typed number or a
 * chosen unit goes into the form, and showNumbers then writes the form's answer back into the
 * items. While the dialog fills its own fields and marks, isUpdating_ keeps the resulting messages
 * from being taken for the user's. Most other choices stay in the items until ExitDialog collects
 * them.
 */
#include "plugins/processors/pixel/parameters_dialog.h"

#include "framework/controls/combo_popup_menu.h"
#include "framework/text/text_field.h"

namespace {

// The item numbers of the dialog's layout. The four rotation buttons must stay consecutive, as
// their distance from kFirstRotation counts the quarter turns.
enum Item : int32_t {
  kHelp = 103,
  kKeepPaperSize = 113,
  kKeepPixels = 114,
  kWidthField = 122,
  kWidthUnit = 123,
  kHeightField = 131,
  kHeightUnit = 132,
  kLinkMark = 139,
  kResolutionField = 141,
  kResolutionUnit = 142,
  kConstrain = 150,
  kFitBox = 151,
  kEnlarge = 152,
  kUseSourceResolution = 160,
  kSourceResolutionField = 161,
  kCropUnit = 211,
  kCropLeft = 221,
  kCropTop = 231,
  kCropRight = 241,
  kCropBottom = 251,
  kFilter = 311,
  kFilterSize = 321,
  kFirstRotation = 333,
  kLastRotation = 336,
  kFlipHorizontally = 341,
  kFlipVertically = 342,
  kFormat = 511,
  kCompression = 521,
  kQuality = 531,
  kColorSpace = 551,
  kStoreIptc = 560,
};

// Each field here also needs its case in takeNumber and its line in showNumbers, or typing in it
// would have no effect.
constexpr int32_t kNumberFields[] = {kWidthField, kHeightField, kResolutionField, kSourceResolutionField,
                                     kCropLeft,   kCropTop,     kCropRight,       kCropBottom};

// The entries of the pop-up menus, the first of which is number 1.
constexpr SizeUnit kUnits[] = {SizeUnit::kPixels, SizeUnit::kInches, SizeUnit::kCentimetres, SizeUnit::kPercent,
                               SizeUnit::kPicas};
constexpr ResolutionMode kResolutionUnits[] = {ResolutionMode::kPerInch, ResolutionMode::kPerCentimetre,
                                               ResolutionMode::kPercent};
constexpr ColorSpace kSpaces[] = {ColorSpace::kKeep, ColorSpace::kGrey, ColorSpace::kRgb, ColorSpace::kCmyk};

template <class T, size_t kCount>
int32_t entryOf(const T (&entries)[kCount], T value) {
  const auto found = std::ranges::find(entries, value);
  return found == std::end(entries) ? 1 : static_cast<int32_t>(found - entries) + 1;
}

template <class T, size_t kCount>
T valueOf(const T (&entries)[kCount], int32_t entry) {
  // popup() gives 0 when the item is missing, and the limits turn that into the first entry
  // instead of reading before the table.
  return entries[std::clamp<int32_t>(entry, 1, kCount) - 1];
}

int decimalsOf(SizeUnit unit) { return unit == SizeUnit::kPixels ? 0 : unit == SizeUnit::kInches ? 3 : 2; }

bool takesInk(OutputFormat format) {
  return format != OutputFormat::kBmp && format != OutputFormat::kPng && format != OutputFormat::kPcx;
}

}  // namespace

// Only the copy in parameters_ is edited, so Cancel needs no undoing. The request itself is kept
// by reference and must outlive the dialog.
CPixParamsDlg::CPixParamsDlg(ParameterRequest& request)
    : PlugInDialog(u"DlgSetupPixConvert"),
      request_(request),
      parameters_(request.parameters),
      sizes_(request.isEditing ? SizeForm(request.parameters, request.view) : SizeForm(request.picture, request.view)) {
  SetHelpID(u"d_pixConvert");
}

int32_t CPixParamsDlg::popup(int32_t item) {
  const auto* menu = GetItemPane<ZT_ComboPopupMenu>(item);
  return menu ? menu->GetControlVal() : 0;
}

void CPixParamsDlg::setPopup(int32_t item, int32_t value) {
  if (auto* menu = GetItemPane<ZT_ComboPopupMenu>(item)) menu->SetControlVal(static_cast<int16_t>(value), false);
}

// Must run before showChoices, which shows what is changed here. A word counts by its beginning,
// in any case of letters. "JPEG" only chooses the format, and it takes "NoFormat" as well to keep
// the user from changing it.
void CPixParamsDlg::applyLimits() {
  std::u16string_view rest = request_.limits;
  while (!rest.empty()) {
    const size_t end = std::min(rest.find(u' '), rest.size());
    const CXString word = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    if (word.startsWith(u"JPEG", kCompareIgnoreCase)) parameters_.format = OutputFormat::kJpeg;
    if (word.startsWith(u"NoFormat", kCompareIgnoreCase)) isFormatLocked_ = true;
    if (word.startsWith(u"NoCMYK", kCompareIgnoreCase)) parameters_.excludedSpaces |= excluded_space::kCmyk;
  }
}

bool CPixParamsDlg::InitDialog() {
  applyLimits();
  isUpdating_ = true;
  showChoices();
  isUpdating_ = false;
  showNumbers();
  // The dialog listens to the fields only after their texts are filled in. The enabling steps
  // follow because they read the marks and menus just set.
  for (const int32_t field : kNumberFields) {
    if (auto* pane = GetItemPane<ZT_TextField_SingleLine>(field)) pane->AddListener(this);
  }
  enableSizes();
  enableForFormat();
  selectAndFocus(kWidthField);
  return true;
}

void CPixParamsDlg::showChoices() {
  constexpr int32_t kUsualQuality = 8;
  SetRadioValue(sizes_.isPercentOfPixels() ? kKeepPixels : kKeepPaperSize, 1);
  SetCheckValue(kConstrain, request_.view.constrain && sizes_.isPictureKnown());
  SetCheckValue(kFitBox, parameters_.isBox);
  SetCheckValue(kEnlarge, parameters_.enlarge);
  SetCheckValue(kUseSourceResolution, request_.isEditing && parameters_.sourceResolution > 1);
  setPopup(kFilter, static_cast<int32_t>(parameters_.filter) + 1);
  setPopup(kFilterSize, static_cast<int32_t>(parameters_.filterSize) + 1);
  // Brings any angle into 0 to 359 and counts whole quarters: -90 becomes 270 and button 3, 450
  // becomes 90 and button 1, and 89 falls to button 0.
  const int32_t quarters = (parameters_.rotation % 360 + 360) % 360 / 90;
  SetRadioValue(kFirstRotation + quarters, 1);
  SetCheckValue(kFlipHorizontally, parameters_.flipHorizontally);
  SetCheckValue(kFlipVertically, parameters_.flipVertically);
  // GIF is not offered, so a request for it comes back as JPEG unless the user picks another
  // format.
  if (parameters_.format == OutputFormat::kGif) parameters_.format = OutputFormat::kJpeg;
  setPopup(kFormat, static_cast<int32_t>(parameters_.format) + 1);
  setPopup(kCompression, parameters_.compression == Compression::kFlate ? 2 : 1);
  const bool isUsable = parameters_.jpegQuality >= 0 && parameters_.jpegQuality <= CParameters::kBestQuality;
  setPopup(kQuality, (isUsable ? parameters_.jpegQuality : kUsualQuality) + 1);
  setPopup(kColorSpace, entryOf(kSpaces, parameters_.colorSpace));
}

void CPixParamsDlg::showNumbers(int32_t exceptField) {
  isUpdating_ = true;
  const auto show = [&](int32_t field, double value, int decimals) {
    // The field being typed in is left alone, since formatting it anew would overwrite the user's
    // text at each key.
    if (field == exceptField) return;
    CXString& text = shown_[field];
    text.floatToString(value, static_cast<uint32_t>(decimals));
    SetItemText(field, text);
  };
  constexpr int kResolutionDecimals = 2;
  show(kWidthField, sizes_.side(SizeForm::kWidth), decimalsOf(sizes_.sideUnit(SizeForm::kWidth)));
  show(kHeightField, sizes_.side(SizeForm::kHeight), decimalsOf(sizes_.sideUnit(SizeForm::kHeight)));
  show(kResolutionField, sizes_.resolution(), kResolutionDecimals);
  show(kSourceResolutionField, sizes_.sourceResolution(), kResolutionDecimals);
  const int cropDecimals = sizes_.cropUnit() == SizeUnit::kPercent ? 1 : sizes_.cropUnit() == SizeUnit::kPixels ? 0 : 2;
  show(kCropLeft, sizes_.crop(SizeForm::kLeft), cropDecimals);
  show(kCropTop, sizes_.crop(SizeForm::kTop), cropDecimals);
  show(kCropRight, sizes_.crop(SizeForm::kRight), cropDecimals);
  show(kCropBottom, sizes_.crop(SizeForm::kBottom), cropDecimals);
  setPopup(kWidthUnit, entryOf(kUnits, sizes_.sideUnit(SizeForm::kWidth)));
  setPopup(kHeightUnit, entryOf(kUnits, sizes_.sideUnit(SizeForm::kHeight)));
  setPopup(kResolutionUnit, entryOf(kResolutionUnits, sizes_.resolutionUnit()));
  setPopup(kCropUnit, entryOf(kUnits, sizes_.cropUnit()));
  isUpdating_ = false;
}

// Finds the typed field by comparing each text with the one last shown. If the width goes from
// "1024" to "512", the form gets 512 and showNumbers rewrites the other fields and records their
// texts in shown_, so the later rounds of the loop see no change in them.
void CPixParamsDlg::readTypedNumber() {
  for (const int32_t field : kNumberFields) {
    const CXString typed = GetItemText(field);
    if (std::exchange(shown_[field], typed) == typed) continue;
    double value = 0;
    typed.stringToFloat(&value);
    takeNumber(field, value);
    showNumbers(field);
  }
}

void CPixParamsDlg::takeNumber(int32_t field, double value) {
  switch (field) {
    case kWidthField:
      return sizes_.setSide(SizeForm::kWidth, value);
    case kHeightField:
      return sizes_.setSide(SizeForm::kHeight, value);
    case kResolutionField:
      return sizes_.setResolution(value);
    case kSourceResolutionField:
      return sizes_.setSourceResolution(value);
    case kCropLeft:
      return sizes_.setCrop(SizeForm::kLeft, value);
    case kCropTop:
      return sizes_.setCrop(SizeForm::kTop, value);
    case kCropRight:
      return sizes_.setCrop(SizeForm::kRight, value);
    case kCropBottom:
      return sizes_.setCrop(SizeForm::kBottom, value);
  }
}

void CPixParamsDlg::takeUnits() {
  const bool hadOneLength = sizes_.givesPicturesOneLength();
  sizes_.setSideUnit(SizeForm::kWidth, valueOf(kUnits, popup(kWidthUnit)));
  sizes_.setSideUnit(SizeForm::kHeight, valueOf(kUnits, popup(kHeightUnit)));
  sizes_.setResolutionUnit(valueOf(kResolutionUnits, popup(kResolutionUnit)));
  sizes_.setCropUnit(valueOf(kUnits, popup(kCropUnit)));
  sizes_.setPercentOfPixels(GetRadioValue(kKeepPixels) != 0);
  // Otherwise pictures of other proportions would be squashed. Whoever wants that can take the mark away again.
  const bool hasOneLength = sizes_.givesPicturesOneLength();
  isUpdating_ = true;
  // Only the step from no common length to one sets the mark, so a mark the user has taken away
  // does not come back with the next unit. isBoxImplied_ records that the dialog set it, and only
  // then is it removed again when the common length goes.
  if (hasOneLength && !hadOneLength && !isChecked(kFitBox)) {
    SetCheckValue(kFitBox, kCheckOn);
    isBoxImplied_ = true;
  } else if (!hasOneLength && std::exchange(isBoxImplied_, false)) {
    SetCheckValue(kFitBox, kCheckOff);
  }
  // This also ends isUpdating_, which was set above so that the new mark is not taken for the
  // user's click.
  showNumbers();
}

void CPixParamsDlg::enableSizes() {
  const bool isBox = isChecked(kFitBox);
  const bool canConstrain = sizes_.isPictureKnown() && !isBox;
  const bool isConstrained = canConstrain && isChecked(kConstrain);
  EnableItem(kConstrain, canConstrain);
  EnableItem(kEnlarge, isBox);
  ShowHideItem(kLinkMark, isConstrained);
  sizes_.setConstrained(isConstrained);
  EnableItem(kSourceResolutionField, isChecked(kUseSourceResolution));
  EnableItem(kFilterSize, popup(kFilter) > 1);
}

void CPixParamsDlg::enableForFormat() {
  const auto format = static_cast<OutputFormat>(popup(kFormat) - 1);
  const bool isJpeg = format == OutputFormat::kJpeg;
  const bool isTiff = format == OutputFormat::kTiff;
  const bool takesIptc = isJpeg || isTiff;
  EnableItem(kFormat, !isFormatLocked_);
  EnableItem(kQuality, isJpeg || format == OutputFormat::kPdf);
  EnableItem(kCompression, isTiff);
  EnableItem(kStoreIptc, takesIptc);
  // A gray mark would tell that the description is always stored.
  isUpdating_ = true;
  // Formats that take no description show an empty mark, while parameters_.storeIptc keeps the
  // user's choice and returns it with JPEG or TIFF. isUpdating_ prevents a message for the mark
  // from overwriting that choice.
  SetCheckValue(kStoreIptc, takesIptc && parameters_.storeIptc);
  isUpdating_ = false;
  chooseAllowedSpace();
}

void CPixParamsDlg::chooseAllowedSpace() {
  const ColorSpace chosen = valueOf(kSpaces, popup(kColorSpace));
  const uint8_t flag = chosen == ColorSpace::kGrey   ? excluded_space::kGrey
                       : chosen == ColorSpace::kRgb  ? excluded_space::kRgb
                       : chosen == ColorSpace::kCmyk ? excluded_space::kCmyk
                                                     : 0;
  // An excluded space falls back to keeping the picture's own. CMYK gives way to RGB when, for
  // instance, the format changes from TIFF to PNG.
  if (parameters_.excludedSpaces & flag) {
    setPopup(kColorSpace, entryOf(kSpaces, ColorSpace::kKeep));
  } else if (chosen == ColorSpace::kCmyk && !takesInk(static_cast<OutputFormat>(popup(kFormat) - 1))) {
    setPopup(kColorSpace, entryOf(kSpaces, ColorSpace::kRgb));
  }
}

void CPixParamsDlg::ListenForMessage(ZT_Message& message) {
  if (isUpdating_) return;
  if (message.GetType() == kMessageType_TextEdit) return readTypedNumber();
  // A menu may report the common message or its own item number. Neither path looks at which menu
  // it was, so units, sizes and format are all gone through again.
  if (message.GetMessage() == kComboMessage_Changed || GetItemPane<ZT_ComboPopupMenu>(message.GetMessage())) {
    takeUnits();
    enableSizes();
    return enableForFormat();
  }
  switch (message.GetMessage()) {
    case kHelp:
      return ShowDialogHelp();
    case kKeepPaperSize:
    case kKeepPixels:
      return takeUnits();
    case kUseSourceResolution:
      sizes_.setSourceResolution(isChecked(kUseSourceResolution) ? sizes_.sourceResolution() : 0);
      showNumbers();
      return enableSizes();
    case kFitBox:
      // Once the user has clicked the box it is theirs, and takeUnits no longer removes it.
      isBoxImplied_ = false;
      return enableSizes();
    case kConstrain:
      return enableSizes();
    case kStoreIptc:
      parameters_.storeIptc = isChecked(kStoreIptc);
      return;
  }
  CUI_Dialog::ListenForMessage(message);
}

void CPixParamsDlg::EnableButtons() {
  EnableItem(kDialogOK, sizes_.side(SizeForm::kWidth) > 0 && sizes_.side(SizeForm::kHeight) > 0);
}

void CPixParamsDlg::ExitDialog(bool ok) {
  if (!ok) return;
  // isBox is settled before writeTo gets the parameters, because a side of a box that nobody chose
  // may be written as 0.
  parameters_.isBox = isChecked(kFitBox);
  sizes_.writeTo(parameters_, request_.view);
  // For unknown pictures the mark was forced off at the start, and storing it would lose the
  // user's setting.
  if (sizes_.isPictureKnown()) request_.view.constrain = isChecked(kConstrain);
  parameters_.enlarge = isChecked(kEnlarge);
  parameters_.filter = static_cast<PictureFilter>(popup(kFilter) - 1);
  parameters_.filterSize = static_cast<FilterSize>(popup(kFilterSize) - 1);
  for (int32_t item = kFirstRotation; item <= kLastRotation; ++item) {
    if (GetRadioValue(item) != 0) parameters_.rotation = 90 * (item - kFirstRotation);
  }
  parameters_.flipHorizontally = isChecked(kFlipHorizontally);
  parameters_.flipVertically = isChecked(kFlipVertically);
  parameters_.format = static_cast<OutputFormat>(popup(kFormat) - 1);
  parameters_.compression = popup(kCompression) == 2 ? Compression::kFlate : Compression::kNone;
  // These two formats fix the compression whatever the menu says, so they come after it is read.
  if (parameters_.format == OutputFormat::kJpeg) parameters_.compression = Compression::kJpeg;
  if (parameters_.format == OutputFormat::kPcx) parameters_.compression = Compression::kRunLength;
  parameters_.jpegQuality = popup(kQuality) - 1;
  parameters_.colorSpace = valueOf(kSpaces, popup(kColorSpace));
  parameters_.interlace = false;
  request_.parameters = parameters_;
}
