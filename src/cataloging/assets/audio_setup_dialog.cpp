/*
 * Lets the user choose sample rate, sample width and stereo for a recording. InitDialog fills the
 * controls from the caller's settings, and ExitDialog writes the choices back into the same object
 * when the dialog is confirmed.
 */
#include "base/resources/module_resources.h"
#include "cataloging/assets/audio_field.h"
#include "framework/controls/combo_popup_menu.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

constexpr int32_t kSampleRates[] = {8000, 11025, 22050, 44100, 48000};

class AudioSetupDialog final : public CUI_Dialog {
 public:
  explicit AudioSetupDialog(SoundSettings* settings)
      : CUI_Dialog(nullptr, "Dlg SoundSettings", &GetModuleRsrcFile()->module), settings_(*settings) {}

  bool InitDialog() override {
    rates_ = GetItemPane<ZT_ComboPopupMenu>(kRate);
    if (!rates_) return false;
    for (const int32_t rate : kSampleRates) rates_->AppendMenuItem_Unicode(CXString(rate));
    // A rate outside the list is still shown as text.
    rates_->SetText_Unicode(CXString::fromNumber(settings_.sampleRate >> 16));
    SetCheckValue(kWideSamples, settings_.sampleSize > 8);
    SetCheckValue(kStereo, settings_.channels > 1);
    return true;
  }

  void ExitDialog(bool ok) override {
    if (!ok) return;
    for (const int32_t rate : kSampleRates) {
      // Text that matches no listed rate keeps the former one. The cast comes before the shift
      // because 48000 times 65536 exceeds a signed 32-bit integer.
      if (rates_->GetText_Unicode() == CXString(rate)) settings_.sampleRate = static_cast<uint32_t>(rate) << 16;
    }
    const bool wide = GetCheckValue(kWideSamples) == kCheckOn;
    // The compression must follow the width, as kRaw means unsigned samples only at 8 bits.
    settings_.compression = wide ? sound_compression::kSignedHighFirst : sound_compression::kRaw;
    settings_.sampleSize = wide ? 16 : 8;
    settings_.channels = GetCheckValue(kStereo) == kCheckOn ? 2 : 1;
  }

 private:
  enum Item : int32_t { kRate = 4, kWideSamples = 5, kStereo = 6 };

  // Refers to the caller's object, which must outlive the dialog.
  SoundSettings& settings_;
  ZT_ComboPopupMenu* rates_ = nullptr;
};

}  // namespace

bool CAudioField::showSetupDialog(SoundSettings* settings) {
  return runModally<AudioSetupDialog>(settings) == kDialogOK;
}
