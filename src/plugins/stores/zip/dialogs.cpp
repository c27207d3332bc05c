#include "plugins/stores/zip/dialogs.h"

#include "plugins/sdk/module/setup_dialog.h"
#include "plugins/sdk/zip/name_encodings.h"
#include "plugins/stores/zip/zip_error.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

class CAskPasswordDlg final : public PlugInDialog {
 public:
  CAskPasswordDlg(const PasswordPrompt& prompt, CXString& password)
      : PlugInDialog("ZipAskPasswordDlg"), prompt_(prompt), password_(password) {}

  static constexpr int32_t kSkip = 3;

  bool InitDialog() override {
    SetAlwaysOnTop();
    SetItemText(kMember, prompt_.member);
    SetItemText(kArchive, prompt_.archive);
    EnableItem(kSkip, prompt_.maySkip);
    FocusItem(kPassword);
    return true;
  }

  void ListenForMessage(ZT_Message& message) override {
    if (clickedItem(message) == kSkip) return EndDialog(kSkip);
    CUI_Dialog::ListenForMessage(message);
  }

  void ExitDialog(bool ok) override {
    if (ok) password_ = GetItemText(kPassword);
  }

 private:
  enum Item : int32_t { kMember = 4, kArchive = 5, kPassword = 6 };

  const PasswordPrompt& prompt_;
  CXString& password_;
};

class CShowLocationDlg final : public PlugInDialog {
 public:
  CShowLocationDlg(const CXString& memberPath, IAssetAccess* archive)
      : PlugInDialog("ZipShowLocationDlg"), memberPath_(memberPath), archive_(archive) {}

  bool InitDialog() override {
    CXString name;
    if (FAILED(archive_->GetName(&name))) return false;
    SetItemText(kMember, memberPath_);
    SetItemText(kArchive, name);
    return true;
  }

  void ListenForMessage(ZT_Message& message) override {
    if (clickedItem(message) == kReveal) archive_->Reveal();
    CUI_Dialog::ListenForMessage(message);
  }

 private:
  enum Item : int32_t { kReveal = 2, kMember = 3, kArchive = 4 };

  const CXString& memberPath_;
  IAssetAccess* const archive_;
};

class CZipSetupDlg final : public PlugInDialog {
 public:
  explicit CZipSetupDlg(ZipStoreOptions& options) : PlugInDialog("DlgSetupZipArchiveStore"), options_(options) {}

  bool InitDialog() override {
    zip::showEncoding(*this, kEncoding, options_.nameEncoding);
    SetCheckValue(kJavaArchives, options_.browsesJavaArchives);
    SetCheckValue(kSkipEncrypted, options_.skipsEncrypted);
    return true;
  }

  void ExitDialog(bool ok) override {
    if (!ok) return;
    options_.nameEncoding = zip::chosenEncoding(*this, kEncoding);
    options_.browsesJavaArchives = GetCheckValue(kJavaArchives) == kCheckOn;
    options_.skipsEncrypted = GetCheckValue(kSkipEncrypted) == kCheckOn;
  }

 private:
  enum Item : int32_t { kEncoding = 10, kJavaArchives = 11, kSkipEncrypted = 12 };

  ZipStoreOptions& options_;
};

}  // namespace

PasswordAnswer askForPassword(const PasswordPrompt& prompt, CXString* password) {
  dlgWaitWhileTyping();
  switch (runModally<CAskPasswordDlg>(prompt, *password)) {
    case kDialogOK:
      return PasswordAnswer::kGiven;
    case kDialogCancel:
      return PasswordAnswer::kCancelled;
    default:
      return PasswordAnswer::kSkipped;
  }
}

void showWrongPassword() {
  const CXString title = plug_in::string(plug_in::kNameString);
  dlgShowDialog(kDlgIconError, plug_in::string(static_cast<int32_t>(ZipError::kLocked)), kDlgOK, {}, {}, {}, &title);
}

void showMemberLocation(const CXString& memberPath, IAssetAccess* archive) {
  runModally<CShowLocationDlg>(memberPath, archive);
}

HRESULT setUpZipStore(IOptions* options, bool* changed) {
  return editOptions<CZipSetupDlg>(kZipStoreOptions, options, changed);
}
