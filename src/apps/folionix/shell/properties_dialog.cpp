/*
 * Shows a catalog's figures in a modal dialog and writes back the settings that were changed.
 * InitDialog reads the present state into old_ and fills the items from it. While the dialog is
 * open, EnableButtons reads the items again through entered() and decides which of them can be
 * used, and ListenForMessage holds back OK when the passwords differ. ExitDialog compares the
 * items with old_ and calls the setters for the differences.
 */
#include "apps/folionix/shell/properties_dialog.h"

#include <cstdlib>

#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/texts.h"
#include "apps/folionix/shell/write_access.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "interfaces/database/database.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/users/permission_names.h"
#include "model/catalog/catalog.h"
#include "model/session/pictara_session.h"
#include "platform/system/file_system.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/dialogs/modal_dialog.h"

namespace shell {
namespace {

// The numbers are those of the items in the dialog's resource, so both must change together.
enum Item : int32_t {
  kName = 11,
  kLocation = 13,
  kFileSizeLabel = 14,
  kFileSize = 15,
  kThumbnailSize = 17,
  kKeepDeleted = 20,
  kUniqueCategories = 21,
  kHasPassword = 22,
  kNewPassword = 23,
  kShared = 25,
  kRepeatedPassword = 27,
  kAdvanced = 30,
};

// Serves for the catalog's state as well as for what the items say. In old_ the new password stays
// empty, since the catalog only tells whether it has one.
struct Settings {
  CXString name;
  uint32_t thumbnailSize = 0;
  bool keepDeleted = false;
  bool uniqueCategories = false;
  bool shared = false;
  bool hasPassword = false;
  CXString newPassword;
};

class PropertiesDialog final : public CUI_Dialog {
 public:
  explicit PropertiesDialog(CCatalog& catalog)
      : CUI_Dialog(nullptr, "Dlg Catalog Properties", &GetModuleRsrcFile()->module), catalog_(catalog) {}

  bool InitDialog() override {
    const auto database = databaseOf(&catalog_);
    // One failed reading is enough to give up, before any item is filled with a half-read state.
    if (!database || FAILED(database->hasWriteAccessPassword(&old_.hasPassword)) || !catalog_.getName(&old_.name) ||
        !catalog_.getNativeThumbnailSize(&old_.thumbnailSize) || !catalog_.getKeepDeleted(&old_.keepDeleted) ||
        !catalog_.getKeepCategoryNamesUnique(&old_.uniqueCategories)) {
      return false;
    }
    // readSharing also fills old_.shared, so it must run before the check box is set from it.
    ShowHideItem(kShared, readSharing());
    for (const Item item : {kFileSizeLabel, kFileSize}) ShowHideItem(item, !isServed(&catalog_));
    // The box is set even when it is hidden, so that ExitDialog finds no difference there.
    SetCheckValue(kShared, old_.shared);
    SetItemText(kName, old_.name);
    SetItemText(kThumbnailSize, CXString::fromNumber(old_.thumbnailSize));
    SetCheckValue(kKeepDeleted, old_.keepDeleted);
    SetCheckValue(kUniqueCategories, old_.uniqueCategories);
    SetCheckValue(kHasPassword, old_.hasPassword);
    CRefPtr<CPictaraSession> session;
    writable_ = catalog_.getPictaraSession(session.out()) &&
                allowsNow(session, catalog_.peekICatalog(), permission::kModifyCatalogSettings);
    for (const Item item : {kName, kThumbnailSize, kKeepDeleted, kUniqueCategories, kHasPassword}) {
      EnableItem(item, writable_);
    }
    const auto remote = database.as<IRemoteDatabase>();
    // Stays false for a database without the remote interface, which leaves the sharing box
    // disabled.
    bool administers = false;
    if (remote) remote->getUserRights(nullptr, &administers, nullptr);
    EnableItem(kShared, administers);
    showFile();
    return true;
  }

  void EnableButtons() override {
    const Settings now = entered();
    const bool sizeFits =
        now.thumbnailSize >= CCatalog::kSmallestThumbnailSize && now.thumbnailSize <= CCatalog::kLargestThumbnailSize;
    // A catalog that gets its first password needs one typed in. If it has one already, an empty
    // field is fine and means that the old one stays.
    const bool lacksPassword = now.hasPassword && !old_.hasPassword && now.newPassword.isEmpty();
    for (const Item item : {kNewPassword, kRepeatedPassword}) EnableItem(item, writable_ && now.hasPassword);
    EnableItem(kDialogOK, !now.name.isEmpty() && sizeFits && !lacksPassword);
  }

  void ListenForMessage(ZT_Message& message) override {
    const int32_t item = clickedItem(message);
    if (item == kAdvanced) {
      // This click is dealt with here and isn't passed to the base class.
      if (const auto database = databaseOf(&catalog_)) database->showPropertiesDialog(0);
    } else if (item != kDialogOK || hasRepeatedPassword()) {
      // When the passwords differ, OK doesn't get this far and the dialog stays open for another
      // try.
      CUI_Dialog::ListenForMessage(message);
    }
  }

  void ExitDialog(bool ok) override {
    if (!ok) return;
    const Settings now = entered();
    if (now.name != old_.name) catalog_.setName(now.name);
    if (now.thumbnailSize != old_.thumbnailSize) catalog_.setNativeThumbnailSize(now.thumbnailSize);
    if (now.keepDeleted != old_.keepDeleted) catalog_.setKeepDeleted(now.keepDeleted);
    if (now.uniqueCategories != old_.uniqueCategories) catalog_.setKeepCategoryNamesUnique(now.uniqueCategories);
    if (now.shared != old_.shared) catalog_.setAllowSharing(now.shared);
    if (old_.hasPassword && !now.hasPassword) catalog_.setWriteAccessPassword({});
    // Runs only with the box ticked, so it never follows the removal above in the same call.
    if (now.hasPassword && !now.newPassword.isEmpty()) catalog_.setWriteAccessPassword(now.newPassword);
  }

 private:
  /// Nobody could see a slip, and nobody could change the catalog after one.
  bool hasRepeatedPassword() {
    const Settings now = entered();
    // Two empty fields match, so a user who leaves the password alone isn't stopped.
    if (!now.hasPassword || now.newPassword == GetItemText(kRepeatedPassword)) return true;
    dlgShowDialog(kDlgIconWarning, moduleString(Text::kPasswordsDiffer), kDlgOK);
    return false;
  }

  bool readSharing() {
    // Asking may fail for lack of rights, which then merely hides the box instead of leaving an
    // error.
    const ErrorSilencer notEverybodyMayKnow;
    return isServed(&catalog_) && catalog_.getAllowSharing(&old_.shared);
  }

  void showFile() {
    const CXString path = pathOf(&catalog_);
    CXString size;
    // Without a file status, the size stays an empty text.
    if (const auto status = platform::fileStatus(path.toUtf8())) size.byteCountToString(status->size);
    SetItemText(kLocation, path);
    SetItemText(kFileSize, size);
  }

  Settings entered() {
    // Text without leading digits gives 0. Where unsigned long has 64 bits, 4294967297 is held at
    // 4294967295 below, while a plain cast would make it 1.
    const auto size = std::strtoul(GetItemText(kThumbnailSize).toUtf8().c_str(), nullptr, 10);
    // The values go in by position, so they must keep the order of the fields in Settings. The
    // name is trimmed, so one of blanks alone counts as empty and keeps OK disabled.
    return {GetItemText(kName).trimmed(),
            static_cast<uint32_t>(std::min<unsigned long>(size, UINT32_MAX)),
            GetCheckValue(kKeepDeleted) == kCheckOn,
            GetCheckValue(kUniqueCategories) == kCheckOn,
            GetCheckValue(kShared) == kCheckOn,
            GetCheckValue(kHasPassword) == kCheckOn,
            GetItemText(kNewPassword)};
  }

  CCatalog& catalog_;
  Settings old_;
  bool writable_ = false;
};

}  // namespace

void editCatalogProperties(CCatalog& catalog) { PropertiesDialog(catalog).DoModalDialog(); }

}  // namespace shell
