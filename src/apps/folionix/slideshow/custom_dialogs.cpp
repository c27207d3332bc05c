/*
 * Two modal dialogs that edit a value of the caller through a reference. It is read when the
 * dialog opens and written only in ExitDialog after OK, so a cancel leaves it as it was. Both map
 * their value to a row of radio buttons with the helpers of SettingsDialog, which count from 1.
 */
#include "apps/folionix/slideshow/custom_dialogs.h"

#include "apps/folionix/slideshow/settings_dialog.h"
#include "apps/folionix/slideshow/transitions.h"

namespace slideshow {
namespace {

class CompressionDialog final : public SettingsDialog {
 public:
  CompressionDialog(ZT_M_Commander* commander, CustomCompression& compression)
      : SettingsDialog(commander, u"Dlg SlideShow Compression"), compression_(compression) {}

  bool InitDialog() override {
    ShowChoice(kFirstCodec, kLastCodec, compression_.codec);
    ShowNumber(kQuality, compression_.quality);
    return true;
  }

  void EnableButtons() override {
    // PNG compresses without loss, so a quality has no meaning for it.
    EnableItem(kQuality, ReadChoice(kFirstCodec, kLastCodec) != media::VideoCodec::kPng);
  }

  void ExitDialog(bool ok) override {
    if (!ok) return;
    compression_.codec = ReadChoice(kFirstCodec, kLastCodec);
    // Read for PNG too, so the number survives a change of codec.
    ReadNumber(kQuality, 0, 100, compression_.quality);
  }

 private:
  enum Item : int32_t { kQuality = 4, kFirstCodec = 10 };
  static constexpr auto kLastCodec = media::VideoCodec::kH264;

  CustomCompression& compression_;
};

class EffectDialog final : public SettingsDialog {
 public:
  EffectDialog(ZT_M_Commander* commander, FourCC& effect)
      : SettingsDialog(commander, u"Dlg SlideShow Effect"), effect_(effect) {}

  bool InitDialog() override {
    // The place in the table is the distance from its start, so effectFor has to return a
    // reference into that same table. The third effect has distance 2, becomes choice 3 and
    // selects item 12; ExitDialog takes the 1 off again.
    ShowChoice(kFirstEffect, std::ssize(effects()), &effectFor(effect_) - effects().data() + 1);
    return true;
  }

  void ExitDialog(bool ok) override {
    if (ok) effect_ = effects()[ReadChoice(kFirstEffect, effects().size()) - 1].code;
  }

 private:
  static constexpr int32_t kFirstEffect = 10;

  FourCC& effect_;
};

}  // namespace

bool askForCompression(ZT_M_Commander* commander, CustomCompression& compression) {
  return CompressionDialog(commander, compression).DoModalDialog() == kDialogOK;
}

bool askForEffect(ZT_M_Commander* commander, FourCC& effect) {
  return EffectDialog(commander, effect).DoModalDialog() == kDialogOK;
}

}  // namespace slideshow
