/*
 * Edits one format through a dialog that works on its own copy of the sample picture. InitDialog
 * fills the fields, ListenForMessage hands events to their handlers, and OK reaches the base class
 * only after validate agrees. ExitDialog then copies fields and sample into the caller's format,
 * which is held by reference and must outlive the dialog.
 */
#include "plugins/filters/any_file/setup_dialog.h"

#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "framework/files/file_dialogs.h"
#include "framework/text/text_field.h"
#include "platform/gui/file_types.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/images/image_well.h"

namespace {

enum Item : int32_t {
  kExtension = 4,
  kName = 5,
  kMacType = 6,
  kUseSample = 8,
  kChooseSample = 9,
  kSample = 10,
  kNoSample = 11,
};

enum Text : int32_t { kJpegFilter = 300, kNameMissing = 301, kBadMacType = 302, kExtensionMissing = 303 };

constexpr uint32_t kMacTypeLength = 4;

// Tests only the marker FF D8 that opens a JPEG, not whether the rest can be decoded.
bool isJpeg(const std::vector<uint8_t>& bytes) { return bytes.size() >= 2 && bytes[0] == 0xFF && bytes[1] == 0xD8; }

}  // namespace

bool CAnyFileReaderSetupDlg::InitDialog() {
  SetItemText(kName, format_.name);
  SetItemText(kExtension, format_.extension);
  SetItemText(kMacType, format_.macType);
  const bool hasSample = !sample_.empty();
  SetRadioValue(hasSample ? kUseSample : kNoSample, true);
  useSample(hasSample);
  EnableItem(kDelete, !isNew_);
  if (auto* field = GetItemPane<ZT_TextField_SingleLine>(kExtension)) field->AddListener(this);
  FocusItem(kExtension);
  return true;
}

void CAnyFileReaderSetupDlg::ListenForMessage(ZT_Message& message) {
  if (message.GetType() == kMessageType_TextEdit) return proposeName();
  switch (message.GetMessage()) {
    case kDialogOK:
      // Returning here keeps OK from the base class, so the user goes on in the field that
      // complain has focused.
      if (!validate()) return;
      break;
    case kDelete:
      return EndDialog(kDelete);
    case kUseSample:
    case kNoSample:
      return useSample(GetRadioValue(kUseSample));
    case kChooseSample:
      return chooseSample();
  }
  CUI_Dialog::ListenForMessage(message);
}

void CAnyFileReaderSetupDlg::ExitDialog(bool ok) {
  if (!ok) return;
  const CXString extension = GetItemText(kExtension);
  // Turns ".sco" into "sco"; just one leading dot goes.
  format_.extension = extension.startsWith(u".") ? extension.substring(1) : extension;
  format_.name = GetItemText(kName);
  format_.macType = GetItemText(kMacType);
  // An empty picture stands for no sample, even while sample_ still holds one.
  format_.samplePicture = GetRadioValue(kUseSample) ? sample_ : std::vector<uint8_t>();
}

bool CAnyFileReaderSetupDlg::validate() {
  if (GetItemText(kExtension).isEmpty()) return complain(kExtensionMissing, kExtension);
  if (GetItemText(kName).isEmpty()) return complain(kNameMissing, kName);
  const uint32_t typeLength = GetItemText(kMacType).length();
  // A type is either left out or exactly four characters long.
  return typeLength == 0 || typeLength == kMacTypeLength || complain(kBadMacType, kMacType);
}

bool CAnyFileReaderSetupDlg::complain(int32_t text, int32_t item) {
  dlgMessageBox(GetWindow(), plug_in::resources(), text);
  FocusItem(item);
  return false;
}

void CAnyFileReaderSetupDlg::proposeName() {
  const CXString typed = GetItemText(kExtension);
  // lastExtension_ starts as the format's own extension, so a message that brings no change leaves
  // the name alone.
  if (std::exchange(lastExtension_, typed) == typed) return;
  // A proposal gives way to the next: on the way to "pdf", "p" is a type too.
  if (const CXString name = GetItemText(kName); !name.isEmpty() && name != proposedName_) return;
  // Only the part behind the last dot counts: "tar.gz" is described as "gz".
  proposedName_ = gui::fileTypeDescription(typed.substring(typed.lastIndexOf(u'.') + 1));
  SetItemText(kName, proposedName_);
}

void CAnyFileReaderSetupDlg::useSample(bool use) {
  EnableItem(kChooseSample, use);
  ShowHideItem(kSample, use);
  if (!use) return;
  // Without a sample the built-in picture becomes one, and OK then saves it with the format.
  // Turning the sample off keeps sample_, so turning it on again brings the same picture back.
  if (sample_.empty()) sample_ = filter::builtInJpeg(CGenericFormat::kBuiltInPicture);
  if (auto* well = GetItemPane<CUI_ImageWell>(kSample)) well->SetPixmap(filter::pixmapFromJpeg(sample_));
}

void CAnyFileReaderSetupDlg::chooseSample() {
  ZT_SelectFile_Dialog chooser;
  if (!chooser.AskForFile(plug_in::string(plug_in::kNameString), GetWindow(), u"jpg", 0,
                          plug_in::string(kJpegFilter))) {
    return;
  }
  const auto stream = openFileStream(chooser.GetNthFileSpec(1)->GetFullPath());
  auto bytes = stream ? streams::readAll(stream) : std::nullopt;
  // A file that cannot be read or is no JPEG leaves the former sample in place.
  if (!bytes || !isJpeg(*bytes)) return;
  sample_ = std::move(*bytes);
  useSample(true);
}
