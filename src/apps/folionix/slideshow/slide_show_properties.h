// The dialog for the settings of a slide show. OK also saves them. Main thread only.
#pragma once

#include "apps/folionix/slideshow/field_lists.h"
#include "apps/folionix/slideshow/settings_dialog.h"
#include "apps/folionix/slideshow/slide_show_prefs.h"

// Lets the user edit the settings of a slide show and hands them back on OK. The caller's settings
// are held by reference and must outlive the dialog; until OK, changes go to a copy. The lists
// behind the two field popups are made once, in the constructor, so a place in a popup means the
// same field when it is shown and when it is read.
class CSlideShowProperties final : public slideshow::SettingsDialog {
 public:
  // The buttons of a group are numbered in a row, in the order of their enum: 13, 14 and 15 stand
  // for the compressions 1, 2 and 3. ShowChoice and ReadChoice get only the first button and the
  // last value.
  enum Item : int32_t {
    kSeconds = 4,
    kLoop = 5,
    kBackground = 6,
    kChooseBackground = 7,
    kScreenSize = 8,
    kGivenSize = 9,
    kWidth = 10,
    kHeight = 11,
    kFitPictures = 12,
    kNoCompression = 13,
    kJpegCompression = 14,
    kCustomCompression = 15,
    kChooseCompression = 16,
    kNoTransitions = 17,
    kRandomTransitions = 18,
    kCustomTransition = 19,
    kChooseTransition = 20,
    kSoundField = 21,
    kUseSoundFile = 22,
    kChooseSoundFile = 23,
    kCaptionField = 24,
    kChooseTextProperties = 25,
    kSoundFileName = 26,
  };

  CSlideShowProperties(ZT_M_Commander* commander, const CCollectionData& data, CSlideShowPrefs& prefs);

  bool InitDialog() override;
  void EnableButtons() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  void ShowFields(int32_t popup, const std::vector<tViewFieldInfo>& list, bool used, const GUID& field);
  /// `used` and `field` are the setting.
  void ReadField(int32_t popup, const std::vector<tViewFieldInfo>& list, int32_t& used, GUID& field);
  void OnItem(int32_t item);
  void ChooseCompression();
  void ChooseTransition();
  void ChooseSoundFile();
  void ShowSoundFile();

  CSlideShowPrefs& prefs_;
  CSlideShowPrefs edited_;
  const slideshow::FieldLists fields_;
  /// Setting a control makes it send its message.
  bool isReacting_ = false;
};
