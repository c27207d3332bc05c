/*
 * Answers what may be changed in a catalog and gets a locked one unlocked before a change. The
 * questions go to CPermissionHelper and combine two conditions: the catalog is writable, and the
 * user holds the permission. The unlocking runs a modal password dialog until the catalog accepts
 * the password or the user cancels. Nothing is remembered here: whether a catalog is locked is
 * asked of the catalog itself on each call.
 */
#include "apps/folionix/shell/write_access.h"

#include <algorithm>
#include <array>
#include <set>

#include "apps/folionix/shell/texts.h"
#include "base/error/error.h"
#include "base/error/error_codes.h"
#include "base/resources/module_resources.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/users/permission_names.h"
#include "platform/gui/typing_guard.h"
#include "services/permissions/permission_helper.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/generic_dialogs.h"

namespace shell {
namespace {

class PasswordDialog final : public CUI_Dialog {
 public:
  explicit PasswordDialog(const CXString& catalogName)
      : CUI_Dialog(nullptr, "Dlg Catalog Password", &GetModuleRsrcFile()->module), catalogName_(catalogName) {}

  bool InitDialog() override {
    SetItemText(kExplanation, CXString::formatted(moduleString(Text::kCatalogIsLocked), catalogName_));
    return true;
  }
  void EnableButtons() override { EnableItem(kDialogOK, !GetItemText(kPassword).isEmpty()); }
  // The caller reads `password` after the dialog has closed, so the text is copied out of its item
  // here.
  void ExitDialog(bool ok) override {
    if (ok) password = GetItemText(kPassword);
  }

  CXString password;

 private:
  enum Item : int32_t { kExplanation = 10, kPassword = 11 };

  const CXString catalogName_;
};

// Null and a failing query both count as not locked, so unlockForEditing lets the change go on and
// report the trouble itself.
bool isLocked(ICatalog* catalog) {
  bool locked = false;
  return catalog && SUCCEEDED(catalog->getIsLocked(&locked)) && locked;
}

// Needs a catalog that isn't null, which isLocked has made sure of. Each round builds a new
// dialog, and a refused password leads to a warning and another round, so the only ways out are
// the right password and a cancel.
bool askForPassword(ICatalog* catalog) {
  CXString name;
  catalog->getCatalogName(&name);
  while (true) {
    PasswordDialog dialog(name);
    if (dialog.DoModalDialog() != kDialogOK) return false;
    const ErrorSilencer silence;
    if (SUCCEEDED(catalog->unlock(dialog.password))) return true;
    dlgShowDialog(kDlgIconWarning, moduleString(Text::kWrongPassword), kDlgOK);
  }
}

}  // namespace

bool allowsNow(CPictaraSession* session, ICatalog* catalog, const CXString& permission) {
  const ErrorSilencer silence;
  return CPermissionHelper::isWritable(catalog) && CPermissionHelper::hasPermission(session, catalog, permission);
}

bool allows(CPictaraSession* session, ICatalog* catalog, const CXString& permission) {
  const ErrorSilencer silence;
  return CPermissionHelper::isWritable(catalog, true) && CPermissionHelper::hasPermission(session, catalog, permission);
}

// Built on allows and not on allowsNow, so a catalog that merely waits for its password counts as
// editable. The search ends at the first permission that is granted.
bool isEditable(CPictaraSession* session, ICatalog* catalog) {
  using namespace permission;
  return std::ranges::any_of(std::array{kModifyRecords, kCreateRecords, kDeleteRecords, kModifyCategories,
                                        kCreateCategories, kDeleteCategories},
                             [&](const char16_t* change) { return allows(session, catalog, change); });
}

bool unlockForEditing(ICatalog* catalog) {
  // The change itself tells what else is wrong.
  if (!isLocked(catalog) || !CPermissionHelper::isWritable(catalog, true)) return true;
  bool isUnlocked = false;
  // Whoever goes on to the next record has typed its text, and no password.
  gui::runBeforeWaitingKeys([&] { isUnlocked = askForPassword(catalog); });
  if (isUnlocked) return true;
  // The keys still waiting were typed for a change that now won't happen, so they must not reach
  // whatever has the focus next.
  gui::dropWaitingKeys();
  return fail(Error::kUserCancel);
}

bool unlockForEditing(IAssetTagSuperCollection& collection, std::span<const tRecordRec> records) {
  // The set holds each catalog once, however many records come from it, so nobody is asked twice
  // for the same one. No records give true.
  std::set<int32_t> ids;
  for (const tRecordRec& record : records) ids.insert(record.catalogID);
  // Stops at the first refusal; catalogs unlocked before it stay unlocked. An id that yields no
  // catalog is passed over.
  return std::ranges::all_of(ids, [&](int32_t id) {
    CInterfacePtr<ICatalog> catalog;
    return FAILED(collection.getCatalogByID(id, catalog.out(), nullptr, nullptr)) || unlockForEditing(catalog);
  });
}

}  // namespace shell
