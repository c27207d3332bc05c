// The row of a sound annotation: buttons to record, play, stop and delete it.
#include <algorithm>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/texts.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "cataloging/assets/audio_field.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/port.h"
#include "services/preferences/application_preferences.h"
#include "ui/buttons/image_button.h"
#include "ui/dialogs/dialog.h"
#include "ui/helpers/drawing.h"

namespace info {
namespace {

// Both timers in this file poll `isBusy` at this rate, so the end of a recording or of playback is
// noticed up to about a tenth of a second late.
constexpr std::chrono::milliseconds kWatchInterval{100};
constexpr int32_t kButtonGap = 4;
constexpr int32_t kSpeakerEdge = 16;
constexpr uint32_t kDefaultSampleRate = 0x2B7745D1;
constexpr int32_t kDefaultSampleSize = 16;
constexpr FourCC kSampleRateKey = "SplR"_fcc;
constexpr FourCC kSampleSizeKey = "SplS"_fcc;
constexpr FourCC kChannelsKey = "ChCt"_fcc;

const osFileSpec* program() { return &GetModuleRsrcFile()->module; }

/// Is open for as long as a sound is being recorded. OK keeps the recording.
class CRecordSoundDialog final : public CUI_Dialog {
 public:
  // `sound` is held by reference and polled until the dialog goes, so it must outlive the dialog.
  CRecordSoundDialog(ZT_M_Commander* commander, CAudioField& sound)
      : CUI_Dialog(commander, "Dlg RecordSound", program()), watcher_([this, &sound] {
          // A recording that ends by itself counts as OK, so what has been recorded by then is
          // kept.
          if (!sound.isBusy()) EndDialog(kDialogOK);
        }) {
    watcher_.start(kWatchInterval);
  }

 private:
  gui::Timer watcher_;
};

// Holds the edited sound in `sound_`, apart from the stored one: recording and deleting change
// just this copy and set `modified_`, and `Write` hands it to the items. `playing_` decides which
// buttons show, so whatever changes it has to call `UpdateSoundButtons` afterwards.
class SoundItem final : public CInfoItem {
 public:
  SoundItem(CInfoContents& contents, const tViewFieldInfo& field)
      : CInfoItem(contents, field),
        record_(MakeButton("SoundRecord.png", Text::kRecordSound)),
        play_(MakeButton("SoundPlay.png", Text::kPlaySound)),
        stop_(MakeButton("SoundStop.png", Text::kStopSound)),
        delete_(MakeButton("SoundDelete.png", Text::kDeleteSound)) {
    SetEditor(record_, std::max<int32_t>(record_->Height(), OneLineEditorHeight()));
  }

  bool IsModified() const override { return modified_; }
  bool IsPlaying() const override { return playing_; }
  bool CheckValue() override { return ConfirmReplacingAll(); }

  std::vector<ZT_M_Commander*> GetTabStops() override { return {record_, play_, stop_, delete_}; }
  /// The first button goes first when the row does.
  bool CanBecomeTarget() override {
    // The row can take the keyboard as soon as one of its buttons can, even if the record button,
    // which is its editor, cannot.
    return GetEditor() && std::ranges::any_of(GetTabStops(), &ZT_M_Commander::CanBecomeTarget);
  }

  // Loads the sound of the single shown item. With no item or several, or without such a field or
  // value, the bytes are empty and the row shows no sound.
  void RevertDisplay() override {
    const auto item = Items().only();
    const auto uid = item ? GetItemFieldUID(item->catalog()) : std::nullopt;
    const auto bytes =
        std::get<BytesValue>((uid ? item->read(*uid, BaseType::kAudio) : std::nullopt).value_or(BytesValue()));
    modified_ = false;
    const auto id = item ? std::optional(item->id()) : std::nullopt;
    const bool isNewItem = std::exchange(loadedItem_, id) != id;
    // The same item with the same bytes needs no reloading, so a refresh does not cut off a sound
    // that is playing.
    if (!isNewItem && bytes == sound_.getData()) return;
    StopSound();
    // Bytes that cannot be taken as a sound are replaced by none, and the silencer covers both
    // attempts, so merely showing an item raises no error.
    if (const ErrorSilencer silence; !sound_.setData(bytes)) sound_.setData({});
    UpdateSoundButtons();
    // The result is ignored here: a sound that fails to start by itself is no error, while a click
    // on the play button reports one.
    if (isNewItem && HasSound() && ReadAutoPlaySetting() && !contents_.AnySoundPlaying()) PlaySound();
  }

  void ListenForMessage(ZT_Message& message) override {
    for (CUI_ImageButton* button : {record_, play_, stop_, delete_}) button->SetValue(false, false);
    if (message.GetSender() == record_) RecordSound();
    if (message.GetSender() == play_ && !PlaySound()) reportError(InfoError::kNoSoundDevice);
    if (message.GetSender() == stop_) StopSound();
    if (message.GetSender() == delete_) DeleteSound();
  }

 private:
  // Runs while the button members are being initialized. `sound_`, `playing_` and the others
  // declared after them do not exist yet and must not be used here.
  CUI_ImageButton* MakeButton(const CXString& picture, Text help) {
    auto* button = new CUI_ImageButton(this, ZT_ZERO_POINT, picture, program());
    button->SetHelpString(moduleString(help), kHelpString_ShowToolTip);
    button->SetSuperCommander(this);
    button->AddListener(this);
    return button;
  }

  bool HasSound() const { return sound_.getSampleDataSize() > 0; }

  bool ReadAutoPlaySetting() const {
    const auto preferences = contents_.GetPreferences();
    return preferences && preferences->getPlayFirstAudioField(contents_.GetViewKind());
  }

  /// Sound is recorded without compression, whatever the preferences name.
  SoundSettings RecordingSettings() const {
    const ErrorSilencer silence;
    const auto preferences = contents_.GetPreferences();
    CInterfacePtr<IPack> wanted;
    if (preferences) {
      Items().areRecords() ? preferences->getRecordAudioSettings(wanted.out())
                           : preferences->getCategoryAudioSettings(wanted.out());
    }
    SoundSettings settings;
    // Each setting falls back by itself. If the preferences give just 2 channels, the recording
    // has 2 channels, the default rate and a sample size of 16.
    settings.sampleRate = packs::find<uint32_t>(wanted, kSampleRateKey).value_or(kDefaultSampleRate);
    settings.sampleSize = packs::find<int16_t>(wanted, kSampleSizeKey).value_or(kDefaultSampleSize);
    settings.channels = packs::find<int16_t>(wanted, kChannelsKey).value_or(1);
    return settings;
  }

  void RecordSound() {
    StopSound();
    // Into another object, so that the old sound stays unless the new one is kept.
    CAudioField recording;
    if (!recording.startRecording(RecordingSettings())) {
      reportError(InfoError::kNoSoundDevice);
      return;
    }
    // The dialog runs its own event loop, in which the window and this row with it may go away.
    // After that only locals may be touched, which is why this path cancels `recording` and
    // returns.
    const auto alive = GetPlatformWindow()->weak();
    if (CRecordSoundDialog(this, recording).DoModalDialog() != kDialogOK || alive.expired()) {
      return recording.cancelRecording();
    }
    recording.stop();
    // An empty recording never reaches `setData`, so the old sound stays. The flag is combined,
    // not assigned, so that a failed attempt does not forget an earlier change.
    modified_ |= recording.getSampleDataSize() > 0 && sound_.setData(recording.getData());
    UpdateSoundButtons();
  }

  bool PlaySound() {
    playing_ = sound_.startPlaying();
    if (playing_) watcher_.start(kWatchInterval);
    UpdateSoundButtons();
    return playing_;
  }

  // May be called at any time, since it does nothing unless a sound is playing. The flag is
  // cleared first because `UpdateSoundButtons` reads it.
  void StopSound() {
    if (!std::exchange(playing_, false)) return;
    watcher_.stop();
    sound_.stopPlaying();
    UpdateSoundButtons();
  }

  // The stored sound stays until `Write` finds `sound_` empty and deletes the value.
  void DeleteSound() {
    StopSound();
    sound_.setData({});
    modified_ = true;
    UpdateSoundButtons();
  }

  void UpdateSoundButtons() {
    record_->EnableDisableButton(!IsReadOnly());
    play_->EnableDisableButton(HasSound());
    delete_->EnableDisableButton(HasSound() && !IsReadOnly());
    // Play and stop share one place, so one of them is shown at a time. If the one that goes is
    // the current target, the other takes over, and the keyboard stays in the row.
    setShown(*play_, !playing_);
    setShown(*stop_, playing_);
    if (playing_ && play_->IsCurrentTarget()) SwitchTarget(stop_);
    if (!playing_ && stop_->IsCurrentTarget()) SwitchTarget(play_);
  }

  // With several items their sounds are not read at all, which spares loading one for each item of
  // a large selection.
  std::optional<FieldValue> Read(const ShownItem& item, const GUID& uid) const override {
    return Items().size() == 1 ? CInfoItem::Read(item, uid) : std::nullopt;
  }
  bool IsSettled(const CommonValue&) const override { return true; }
  CXString DescribeValue(const FieldValue&) const override { return moduleString(Text::kAnotherSound); }
  // No value equals an empty sound. This has to match `Write`, which stores an empty sound as no
  // value.
  bool IsAsEdited(const std::optional<FieldValue>& value) const override {
    return value ? std::get<BytesValue>(*value) == sound_.getData() : !HasSound();
  }

  bool Write(const ShownItem& item, const GUID& uid, const SaveRequest&) override {
    return item.write(uid, HasSound() ? std::optional<FieldValue>(sound_.getData()) : std::nullopt);
  }

  void ShowAccess() override { UpdateSoundButtons(); }

  void HideSelf() override {
    // Otherwise a row that is no longer seen would go on playing, with no button to stop it.
    StopSound();
    CInfoItem::HideSelf();
  }

  void PlaceEditor(const ZT_Rect& area) override {
    // Buttons are spaced by the width of the record button. If that is 20, play and stop both
    // start 24 from the left and delete starts at 48.
    const ZT_Point step(record_->Width() + kButtonGap, 0);
    const ZT_Point first(area.left(), area.top() + (area.Height() - record_->Height()) / 2);
    record_->SetLocation(first, true);
    play_->SetLocation(first + step, true);
    stop_->SetLocation(first + step, true);
    delete_->SetLocation(first + step + step, true);
  }

  int32_t PrintValueHeight(int32_t) const override { return kSpeakerEdge; }

  void PrintValue(gui::Port& port, const gui::Rect& area) const override {
    // The height is taken up by `PrintValueHeight` even without a sound; the area then stays
    // blank.
    if (!HasSound()) return;
    const gui::Image speaker = loadModulePicture("speaker.png", *program());
    port.drawImage(speaker, speaker.bounds(), gui::Rect::at({area.left, area.top}, {kSpeakerEdge, kSpeakerEdge}));
  }

  CUI_ImageButton* const record_;
  CUI_ImageButton* const play_;
  CUI_ImageButton* const stop_;
  CUI_ImageButton* const delete_;
  CAudioField sound_;
  /// A sound plays by itself only when its item is newly shown.
  std::optional<tRecordRec> loadedItem_;
  bool playing_ = false;
  bool modified_ = false;
  // Notices when playback has run to its end. It is declared last and so destroyed first, before
  // the `sound_` that its callback uses.
  gui::Timer watcher_{[this] {
    if (!sound_.isBusy()) StopSound();
  }};
};

}  // namespace

CInfoItem* makeSoundItem(CInfoContents& contents, const tViewFieldInfo& field) {
  return new SoundItem(contents, field);
}

}  // namespace info
