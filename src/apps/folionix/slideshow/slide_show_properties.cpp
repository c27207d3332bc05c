/*
 * Runs the settings dialog on edited_, a copy that replaces the caller's settings only on OK.
 * InitDialog fills the controls, ListenForMessage hands the user's clicks to OnItem, and
 * ExitDialog reads the controls back. The dialogs opened from here change edited_ at once, so a
 * cancel of this dialog drops their results too. While isReacting_ is set, messages from controls
 * that the code itself changes do not reach OnItem.
 */
#include "apps/folionix/slideshow/slide_show_properties.h"

#include "apps/folionix/slideshow/custom_dialogs.h"
#include "apps/folionix/slideshow/sound_file.h"
#include "apps/folionix/slideshow/text_properties.h"
#include "apps/folionix/slideshow/texts.h"
#include "base/resources/module_resources.h"
#include "base/util/scope_guard.h"
#include "platform/system/file_system.h"
#include "ui/dialogs/controls.h"
#include "ui/helpers/file_dialog.h"

using namespace slideshow;

CSlideShowProperties::CSlideShowProperties(ZT_M_Commander* commander, const CCollectionData& data,
                                           CSlideShowPrefs& prefs)
    : SettingsDialog(commander, u"Dlg SlideShow"), prefs_(prefs), edited_(prefs), fields_(data) {}

bool CSlideShowProperties::InitDialog() {
  // Without this, filling in a check box or radio button would run OnItem as if the user had
  // clicked it.
  const ScopedValue reacting(isReacting_, true);
  const Settings& settings = edited_.settings;
  SetHelpID(u"d_slideShowProps");
  ShowFields(kSoundField, fields_.sounds, settings.useSoundField, settings.soundField);
  ShowFields(kCaptionField, fields_.captions, settings.useCaption, settings.captionField);
  ShowNumber(kSeconds, settings.seconds);
  SetCheckValue(kLoop, settings.loop != 0);
  ShowColor(kBackground, settings.background);
  ShowChoice(kScreenSize, MovieSize::kGiven, settings.movieSize);
  ShowNumber(kWidth, settings.width);
  ShowNumber(kHeight, settings.height);
  // Any scaling but kFit is shown unchecked and comes back from ExitDialog as kShrink.
  SetCheckValue(kFitPictures, settings.scaling == Scaling::kFit);
  ShowChoice(kNoCompression, Compression::kCustom, settings.compression);
  ShowChoice(kNoTransitions, Transitions::kCustom, settings.transitions);
  GetItemPane<CUI_StaticText>(kSoundFileName)->SetTruncText();
  GetItemPane<CUI_StaticText>(kSoundFileName)->SetLiteralText();
  ShowSoundFile();
  return true;
}

void CSlideShowProperties::ShowFields(int32_t popup, const std::vector<tViewFieldInfo>& list, bool used,
                                      const GUID& field) {
  for (const tViewFieldInfo& entry : list) Popup(popup).AppendMenuItem_Unicode(entry.displayName);
  // Value 1 is the entry for no field, ahead of the list, so the second field has value 3. A field
  // that is not in the list is shown as none.
  Popup(popup).SetControlVal(static_cast<int16_t>(1 + (used ? FindFieldRecByUID(list, field) : 0)), false);
}

void CSlideShowProperties::ReadField(int32_t popup, const std::vector<tViewFieldInfo>& list, int32_t& used,
                                     GUID& field) {
  // Undoes the shift of ShowFields: value 3 gives place 2, which is list[1].
  const int32_t place = Popup(popup).GetControlVal() - 1;
  // A field that only other catalogs have could not be shown, and nobody has chosen to do without it.
  if (place == 0 && used && FindFieldRecByUID(list, field) == 0) return;
  used = place > 0;
  // With no field chosen, the earlier one stays in the setting, though unused.
  if (used) field = list[place - 1].uid;
}

void CSlideShowProperties::ShowSoundFile() {
  SetCheckValue(kUseSoundFile, edited_.settings.useSoundFile != 0);
  SetItemText(kSoundFileName, CXString(platform::fileName(edited_.soundFilePath.toUtf8())));
}

void CSlideShowProperties::EnableButtons() {
  EnableItem(kWidth, GetRadioValue(kGivenSize));
  EnableItem(kHeight, GetRadioValue(kGivenSize));
  // Value 1 is no caption, which leaves no text to set properties for.
  EnableItem(kChooseTextProperties, Popup(kCaptionField).GetControlVal() > 1);
}

void CSlideShowProperties::ListenForMessage(ZT_Message& message) {
  if (isReacting_) return;
  if (message.GetType() == kMessageType_Control) {
    const ScopedValue reacting(isReacting_, true);
    OnItem(message.GetMessage());
  }
  SettingsDialog::ListenForMessage(message);
}

void CSlideShowProperties::OnItem(int32_t item) {
  Settings& settings = edited_.settings;
  switch (item) {
    case kChooseBackground:
      return ChooseColor(kBackground, settings.background);
    case kNoCompression:
    case kJpegCompression:
      // Only the button that is now on is read, not one that has just gone off.
      if (GetRadioValue(item)) settings.compression = ReadChoice(kNoCompression, Compression::kCustom);
      return;
    case kCustomCompression:
      // A click on the button when custom is already set does not ask again; kChooseCompression is
      // there for that.
      if (GetRadioValue(item) && settings.compression != Compression::kCustom) ChooseCompression();
      return;
    case kChooseCompression:
      return ChooseCompression();
    case kNoTransitions:
    case kRandomTransitions:
      if (GetRadioValue(item)) settings.transitions = ReadChoice(kNoTransitions, Transitions::kCustom);
      return;
    case kCustomTransition:
      if (GetRadioValue(item) && settings.transitions != Transitions::kCustom) ChooseTransition();
      return;
    case kChooseTransition:
      return ChooseTransition();
    case kUseSoundFile:
      // Without a path there is nothing to use yet, so the file is asked for first, and
      // ChooseSoundFile then sets useSoundFile.
      if (IsChecked(item) && edited_.soundFilePath.isEmpty()) return ChooseSoundFile();
      settings.useSoundFile = IsChecked(item);
      return;
    case kChooseSoundFile:
      return ChooseSoundFile();
    case kChooseTextProperties:
      CSlideShowTextProperties(this, settings).DoModalDialog();
      return;
    default:
      return;
  }
}

void CSlideShowProperties::ChooseCompression() {
  if (askForCompression(this, edited_.compressionSettings)) edited_.settings.compression = Compression::kCustom;
  // After a cancel the setting still has the earlier choice, and this puts the buttons back: a
  // click on custom that is cancelled returns to JPEG if that was set.
  ShowChoice(kNoCompression, Compression::kCustom, edited_.settings.compression);
}

void CSlideShowProperties::ChooseTransition() {
  if (askForEffect(this, edited_.effectSettings)) edited_.settings.transitions = Transitions::kCustom;
  ShowChoice(kNoTransitions, Transitions::kCustom, edited_.settings.transitions);
}

void CSlideShowProperties::ChooseSoundFile() {
  const CXString filter = moduleString(Text::kSoundFilter);
  CFileDialogUnicode dialog(true, nullptr, nullptr, 0, &filter, GetWindow());
  dialog.SetWindowTitle(moduleString(Text::kChooseSoundFile));
  if (dialog.DoModal() == CFileDialogUnicode::kConfirmed) {
    // A file that cannot be opened as sound switches the sound file off but leaves the earlier
    // path. A cancel of the file dialog changes neither.
    edited_.settings.useSoundFile = SoundFile::open(dialog.GetPathName()) != nullptr;
    if (edited_.settings.useSoundFile) edited_.soundFilePath = dialog.GetPathName();
  }
  // Needed after a cancel too, as the click that led here may have checked the box.
  ShowSoundFile();
}

void CSlideShowProperties::ExitDialog(bool ok) {
  if (!ok) return;
  Settings& settings = edited_.settings;
  ReadField(kSoundField, fields_.sounds, settings.useSoundField, settings.soundField);
  ReadField(kCaptionField, fields_.captions, settings.useCaption, settings.captionField);
  // Zero seconds are accepted, while a side has at least 16.
  ReadNumber(kSeconds, 0, kLongestSlideSeconds, settings.seconds);
  ReadNumber(kWidth, kSmallestSide, kLargestSide, settings.width);
  ReadNumber(kHeight, kSmallestSide, kLargestSide, settings.height);
  settings.loop = IsChecked(kLoop);
  settings.movieSize = ReadChoice(kScreenSize, MovieSize::kGiven);
  settings.scaling = IsChecked(kFitPictures) ? Scaling::kFit : Scaling::kShrink;
  settings.compression = ReadChoice(kNoCompression, Compression::kCustom);
  settings.transitions = ReadChoice(kNoTransitions, Transitions::kCustom);
  settings.useSoundFile = IsChecked(kUseSoundFile);
  prefs_ = edited_;
  prefs_.Save();
}
