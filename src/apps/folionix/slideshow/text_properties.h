// The dialog for the look and the movement of a slide show's captions. OK changes the settings, without saving them.
// Main thread only.
#pragma once

#include "apps/folionix/slideshow/settings_dialog.h"
#include "apps/folionix/slideshow/slide_show_prefs.h"

class CSlideShowTextProperties final : public slideshow::SettingsDialog {
 public:
  enum Item : int32_t {
    kColor = 4,
    kSmooth = 5,
    kWithShadow = 6,
    kAutoScale = 7,
    kFont = 8,
    kStyle = 9,
    kSize = 10,
    kLines = 11,
    kChooseColor = 12,
    kMoveOut = 13,
    kMoveIn = 14,
    kReverse = 15,
    kHorizontal = 16,
    kVertical = 17,
    kCentered = 18,
    kAtLeft = 19,
    kAtRight = 20,
  };

  CSlideShowTextProperties(ZT_M_Commander* commander, slideshow::Settings& settings);

  bool InitDialog() override;
  void EnableButtons() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  void ShowFonts();
  /// Marks the styles in force. Answers the first marked entry.
  int16_t MarkStyles();
  void ToggleChosenStyle();

  slideshow::Settings& settings_;
  ZT_RGBColor color_;
  uint8_t style_;
  /// One for each entry of the font pop-up, and of the style pop-up.
  std::vector<int16_t> fontNumbers_;
  int16_t shownFont_ = 0;
  std::vector<CXString> styleNames_;
};
